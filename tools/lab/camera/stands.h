// The grounds' stands, roofs and crowds, to find out what they hide from a camera.
#pragma once

#include "pres/camera/view.h"

#include <vector>

namespace Lab
{

class Stands
{
public:
    Stands(); // reads content/grounds

    // Tells whether anything that is drawn of one of the grounds lies before the point. The shot of open play
    // leaves out what stands in its way.
    bool hide(const CameraView& view, bool openPlay, Vector3 point) const;

private:
    struct Triangle
    {
        Vector3 corner, edge1, edge2;
        bool hiddenInOpenPlay;
    };
    std::vector<Triangle> m_triangles;
};

} // namespace Lab
