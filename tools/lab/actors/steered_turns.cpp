// The check of a player whom a person steers without the ball, and who changes his mind during a sharp turn.

#include "ai/player/tasks/tasks.h"
#include "lab/actors/actor_lab.h"
#include "match/ball/possession.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/core/actors.h"

namespace Lab
{
namespace
{

struct Changes
{
    float first, second; // headings; the run before them is towards 0
    int framesBetween;
};

struct Outcome
{
    float frames = 0; // from the second change until he runs that way
    float hips = 0;   // the farthest that they turn in a frame, in degrees
    float slide = 0;  // the farthest that a sole is dragged along the ground, in centimetres
};

float headingOfHips(const BodyShot& body)
{
    constexpr std::size_t kLeftHip = 18, kRightHip = 22;
    return MATCHMATH_heading(body.joints[kRightHip], body.joints[kLeftHip]);
}

Outcome changeTwice(Drill& drill, MatchPlayer& player, Changes changes, int runUp)
{
    constexpr int kFrames = 90, kKeepsWay = 3;
    constexpr float kNearStick = 30 / 360.0f, kOnGround = 0.01f;
    Animation::VORNActor& actor = ACTOR_of(player);
    drill.place(player, {}, 0);
    const auto step = [&](float heading)
    {
        CONTROL_forceDirection(*player.controller, heading, 2);
        drill.step(player);
    };
    for (int frame = 0; frame < runUp; frame++)
        step(0);
    for (int frame = 0; frame < changes.framesBetween; frame++)
        step(changes.first);

    Outcome outcome{.frames = kFrames};
    std::array<float, 4> dragged{};
    BodyShot before = bodyOf(actor);
    for (int frame = 1, obeyed = 0; frame <= kFrames; frame++)
    {
        step(changes.second);
        const BodyShot body = bodyOf(actor);
        obeyed =
            MATCHMATH_absWrapTurn(MATCHMATH_heading(before.root, body.root) - changes.second) < kNearStick
                ? obeyed + 1
                : 0;
        if (obeyed == kKeepsWay)
            outcome.frames = std::min(outcome.frames, float(frame - kKeepsWay + 1));
        outcome.hips =
            std::max(outcome.hips, 360 * MATCHMATH_absWrapTurn(headingOfHips(body) - headingOfHips(before)));
        const auto solesOf = [](const BodyShot& shot) {
            return std::array{shot.heels[0], shot.heels[1], shot.ballsOfFeet[0], shot.ballsOfFeet[1]};
        };
        const auto from = solesOf(before), to = solesOf(body);
        for (std::size_t i = 0; i < to.size(); i++)
        {
            const bool drags = std::max(from[i].y, to[i].y) <= kOnGround;
            dragged[i] = drags ? dragged[i] + 100 * MATCHMATH_planarDistance(from[i], to[i]) : 0;
            outcome.slide = std::max(outcome.slide, dragged[i]);
        }
        before = body;
    }
    return outcome;
}

void checkChangesOfMind(Drill& drill, Findings& findings)
{
    CONTROL_assignController(0, 0);
    drill.step();
    MatchPlayer& player = *match().controllers[0].player;
    player.controller->lockedGroups.fill(true); // it stays with him
    // An opponent far away has the ball, or the player would run to it.
    constexpr Vector3 kFarAway = {2000, 0, 3000};
    MatchPlayer& holder = *match().teams[1].players[9];
    drill.place(holder, kFarAway, 0);
    BALL_reset(kFarAway, KeepHolder::no);
    BALL_setPossessor(holder, Touch::plain);
    AITASK_start(player, Task::openPlay);
    std::vector<float> frames, hips, slides;
    for (int number = 0; number < findings.cases(400); number++)
    {
        const float first = drill.draw(0.25f, 0.75f), second = first + drill.draw(0.25f, 0.75f);
        const Outcome outcome =
            changeTwice(drill, player, {first, second, int(drill.draw(3, 30))}, int(drill.draw(60, 80)));
        frames.push_back(outcome.frames);
        hips.push_back(outcome.hips);
        slides.push_back(outcome.slide);
    }
    const auto shareOf = [](std::vector<float>& figures, float share)
    {
        std::ranges::sort(figures);
        return double(figures[std::size_t(share * float(figures.size() - 1))]);
    };
    findings.atMost("frames until a second change of direction is obeyed, median", shareOf(frames, 0.5f), 20);
    findings.atMost("the same, nine of ten", shareOf(frames, 0.9f), 35);
    findings.atMost("turn of the hips in a frame, degrees, nine of ten", shareOf(hips, 0.9f), 17);
    findings.atMost("drag of a sole on the ground, cm, median", shareOf(slides, 0.5f), 16);
}

const ActorCheck kChangesOfMind("turns", checkChangesOfMind);

} // namespace
} // namespace Lab
