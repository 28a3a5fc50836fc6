// A model file on show without a scene, for `lab model` and the checks of `lab render`. The renderer must be
// up, with its render methods. Destroying an exhibit deletes all the renderer's objects.
#pragma once

#include "render/scene/model_set.h"
#include "render/scene/stadium_lighting.h"

namespace Lab
{

class Exhibit
{
public:
    // Shows the file's model of this number, at rest. model() is null, with a message, if there is none.
    explicit Exhibit(const std::string& file, int modelNumber = 0);
    ~Exhibit();
    Exhibit(const Exhibit&) = delete;
    Exhibit& operator=(const Exhibit&) = delete;

    Model* model() const { return m_model->model; }
    SGR::SceneModel& sceneModel() const { return *m_model; }
    SGR::ModelSet& set() const { return m_set; }

    bool addTextures(std::span<const std::string> shapeFiles); // returns false if one is missing
    void draw();                                               // inside a frame

    Matrix44 transform;

private:
    SGR::ModelSet& m_set;
    SGR::SceneModel* m_model;
    std::array<Matrix44, kScenePoseBones> m_pose;
};

// Opens the main archive and the display, and links the render methods. Returns false, with a message, if one
// of them fails. The caller ends with SGR_shutdown either way.
bool startRenderer(std::string_view title, int width, int height);

// Gives the set the pose that a move of the bank has at this frame. Returns false if there is no such move.
bool poseFromBank(SGR::ModelSet& set, const std::string& move, float frame);

// Returns the common light of a light code, as a match loads it.
LightingRecord loadLight(LightCode code);

// Sets the view and the perspective of a camera that looks at the target. Angles are in turns: heading 0
// stands at +z and 0.25 at +x, and a positive elevation above the target.
void aimCamera(Vector3 target, float distance, float heading, float elevation, float fieldOfViewDegrees);

} // namespace Lab
