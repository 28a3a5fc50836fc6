// The ball of a cut-scene's shot, while somebody carries it, puts it down or kicks it.
#pragma once

#include "anim/bank/sequence.h"
#include "anim/scene/ball_prop.h"
#include "pres/cut_scene/script_library.h"

namespace Animation
{

// The move with which the ball is put on the ground, and the stance in which people walk with it.
inline constexpr std::string_view kPlaceBallMove = "SCENE_PLACE_BALL", kCarryStance = "KEEPER_WITH_BALL_MG";

class ShotBall
{
public:
    // Works out the ball's way through the shot from its cues. `actors` holds the actor's number for each
    // person, negative for nobody.
    void begin(const SceneShot& shot, const ScenePlacement& placement, std::span<const int> actors,
               int firstFrame, int lastFrame);
    // Takes the ball one frame further. Without cues for it, the ball lies where it is.
    void update();

private:
    struct Holder
    {
        int frame = 0, actor = 0; // from this frame on the ball is his
    };

    void hold(const Sequence& move, int from, std::optional<int> until);
    void kick(const SceneCue& cue);
    void show(Vector3 position) const;

    BankItem2 m_script;
    BallProp m_prop;
    std::vector<Holder> m_holders;
    int m_frame = 0;
};

} // namespace Animation
