// The grounds' stands, roofs and crowds, to find out what they hide from a camera.
#pragma once

#include "render/match/camera_view.h"

#include <vector>

namespace Lab
{

class Stands
{
public:
    Stands(); // reads content/grounds

    // Returns the model of a ground whose stands, as they are drawn, lie before the point; 0 if none do. The
    // shot of open play leaves out what stands in its way.
    int findObstacle(const CameraView& view, bool openPlay, Vector3 point) const;

private:
    struct Triangle
    {
        Vector3 corner, edge1, edge2;
        bool hiddenInOpenPlay;
        int ground; // its model
    };
    std::vector<Triangle> m_triangles;
};

} // namespace Lab
