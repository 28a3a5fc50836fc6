// The scene "scene": a small cut-scene. The scripted ball rolls up to a player, is thrown in and lobbed back,
// while a camera flies past on a scene track.

#include "anim/scene/ball_prop.h"
#include "lab/actors/actor_lab.h"

namespace Lab
{

using namespace Animation;

namespace
{

constexpr int kThrowStart = 70, kSceneFrames = 420;

// The ball is where the thrower's own sequence says that his hands hold it, and leaves them as a kick would.
BankItem2 makeBallScript(const Animation::Sequence& throwIn)
{
    BankItem2 script;
    script.keys = {{.keyFrame = 0, .endFrame = 0, .distance = 300, .angle = 0.1f},
                   {.keyFrame = 1, .endFrame = 55, .distance = 20},
                   {.keyFrame = 55, .endFrame = kThrowStart, .distance = 12, .height = 60, .lob = true},
                   {.keyFrame = 300, .endFrame = 390, .distance = 60, .angle = -0.1f, .lob = true}};
    const SequenceEvent* const inLeftHand = throwIn.findEvent(EventKind::ballInHand);
    SequenceEvent hold = inLeftHand ? *inLeftHand : *throwIn.findEvent(EventKind::ballInOtherHand);
    hold.frame += kThrowStart;
    hold.hold.lastFrame += kThrowStart;

    SequenceEvent release{.kind = EventKind::ballKick, .frame = hold.hold.lastFrame};
    release.part = {
        .normal = {0, 0.6f, 0.8f}, .direction = {0, 0.2f, 0.98f}, .speed = 6, .restitution = 0.1f, .grip = 1};
    script.events = {hold, release};
    return script;
}

SceneKeys makeCameraKeys()
{
    SceneKeys camera;
    const auto add = [&](std::uint16_t channel, std::uint16_t frame, float value, float slope) {
        camera.keys.push_back({frame, 0, channel, 0, value, value, slope, slope});
    };
    add(0, 0, 200, 0);
    add(0, 200, -250, 0);
    add(0, kSceneFrames, -100, 0);
    add(2, 0, -100, -2);
    add(2, kSceneFrames, 700, 2);
    return camera;
}

void playScene(Drill& drill, Trace& trace)
{
    const ScenePlacement stage{.origin = {-1000, 0, 0}, .rotation = 0.05f};
    const Animation::Sequence& throwIn = *ANIM_findSequence("KI_THROW_IN");
    const BankItem2 script = makeBallScript(throwIn);
    const SceneKeys cameraKeys = makeCameraKeys();
    const BallConstants& physics = match().ball.constants;
    BallProp ball;
    ball.begin(script, {.keys = stage},
               {physics.dragXZ, physics.dragY, physics.gravity, 1 - physics.rolling});
    SceneTrack camera(&cameraKeys, stage);

    MatchPlayer& player = match().players[5];
    VORNActor& actor = ACTOR_of(player);
    drill.place(player, stage.origin, stage.rotation);
    for (int frame = 0; frame < kSceneFrames; frame++)
    {
        if (frame == kThrowStart)
            actor.playSequence(throwIn, stage.rotation, 8);
        drill.step();
        ball.update(1, actor);
        camera.advance(1);
        trace.record(player);
        trace.showBall(ball.position());
        trace.addToSidePath({camera.evaluate(0, camera.time()), 0, camera.evaluate(2, camera.time())});
    }
}

const ActorScene kScene("scene", "a scripted ball and a camera's track (purple)", playScene);

} // namespace

} // namespace Lab
