// Photographs one person at a time, through the match's own scene objects and render modules but without a
// match. The renderer must be up, with its render methods, and the databases loaded.
#pragma once

#include "forge/shape/picture.h"
#include "lab/motion/motion_play.h"
#include "render/scene/scene.h"

namespace Lab
{

std::vector<std::pair<int, int>> listKits(); // the database's, by team and type

struct StudioView
{
    int width = 240, height = 480;         // pixels, cut from the screen's middle
    float metres = 2.2f;                   // that the height shows
    Vector3 target = {0, 0.98f, 0};        // metres
    float heading = 0, elevation = 0.012f; // turns; heading 0 looks at the person's front
    int level = 0;                         // of detail, 0 to 3
};

class Studio
{
public:
    explicit Studio(LightCode light);
    ~Studio();
    bool ready() const { return m_scene && m_moves.ready(); }

    // Returns the person in a plain outfit and this kit of the database, to be changed at will.
    ScenePlayer& dress(int team, int kitType);
    // Throws std::runtime_error for a name that the bank lacks. `share` runs from 0 to 1 through the move.
    void pose(const std::string& move, float share);
    // Turns a bone of the present pose further, about the person's own left axis.
    void bend(int bone, float turns);

    const Animation::Pose& presentPose() const;

    void load(); // the files that the person now needs; also prints his name and number
    Forge::Picture shoot(const StudioView& view);
    const SGR::ModelSet& modelSet() const;
    SGSM::Scene& scene() { return *m_scene; }

private:
    MovePlayer m_moves;
    std::unique_ptr<SGSM::Scene> m_scene;
};

} // namespace Lab
