// The scene that is on, as the engine's files share it: placement.cpp decides where it takes place,
// people.cpp moves those who play in it, scene_camera.cpp looks at them, and engine.cpp leads from shot to
// shot.
#pragma once

#include "match/core/actors.h"
#include "pres/cut_scene/casting.h"
#include "pres/cut_scene/script_library.h"
#include "pres/cut_scene/shot_ball.h"
#include "render/match/camera_view.h"

namespace Animation
{

enum class SceneStage
{
    idle,
    preparing,
    waiting, // for the match's flow to start it
    playing
};

// What a person does until the next cue.
struct SceneOrder
{
    enum class Kind
    {
        none, // stands, or plays a move
        go,
        join
    };
    Kind kind = Kind::none;
    Vector3 point; // on the pitch; of `join` relative to the other person
    int other = kNoScenePerson;
    float speed = 0;
    std::optional<float> facing;
    int facedPerson = kNoScenePerson, watchedPerson = kNoScenePerson;
    std::optional<int> moveEnd; // frame at which a move that would repeat itself is left
};

struct SceneEngine
{
    ScriptLibrary library;
    SceneStage state = SceneStage::idle;
    SceneScript* script = nullptr;
    bool hold = false;
    std::vector<const SceneNode*> selection;
    std::size_t nextNode = 0;
    SceneRoles roles;
    std::optional<ScenePlacement> occasion; // the place of the whole scene, which its first shot settles

    // The shot that is on.
    const SceneShot* shot = nullptr;
    int side = 0; // which the shot is about
    ScenePlacement placement;
    std::string shotName;
    bool sameHeight = false; // as the last shot has it, since the camera stays with it for some steps
    int frame = 0, lastFrame = 0;
    std::size_t nextCue = 0;
    SceneCast cast;
    std::vector<SceneOrder> orders;
    std::optional<std::size_t> cupHolder;
    ShotBall ball;
    std::vector<int> lastingSounds;
    std::vector<Vector3> followed; // the people's places, smoothed for the camera
    std::optional<CameraView> view;
};
inline std::unique_ptr<SceneEngine> g_scene; // null outside a match

// `person` is a place in the shot's list of people. Only for somebody who is cast.
inline VORNActor& NIS_bodyOf(std::size_t person)
{
    return match().actors->all[g_scene->cast.actors[person]];
}
inline bool NIS_isCast(int person)
{
    return person >= 0 && g_scene->cast.actors[person] != kNobodyCast;
}

// --- placement.cpp

// Chooses the side that the shot is about: one scene can show the man who is hurt and then the one who is
// sent off.
void NIS_settleSide(const SceneShot& shot, CutSceneKind kind);
void NIS_placeShot(const SceneShot& shot, CutSceneKind kind);

// --- people.cpp

// Clears the pitch, and puts everybody of the shot where he begins.
void NIS_enterPeople(const SceneShot& shot);
void NIS_applyCue(const SceneCue& cue);
void NIS_movePeople();
void NIS_carryCup();
// Takes the cup away and ends the lasting sounds.
void NIS_endShot();

// --- scene_camera.cpp

void NIS_updateView();

} // namespace Animation
