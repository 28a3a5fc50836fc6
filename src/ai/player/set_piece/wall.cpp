// The wall at a free kick (Task::setPiecePhase). It stands, jumps as the ball is struck, and shuffles
// sideways when a person pushes the stick.

#include "ai/player/receive/reception.h"
#include "ai/player/set_piece/roles.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/set_piece/state.h"
#include "match/control/controllers.h"
#include "match/control/restart_aim.h"
#include "match/core/search.h"
#include "system/random.h"

namespace
{

constexpr float kWallBlend = 6;
// All of these go left; a step to the right plays one of them mirrored.
constexpr std::array kWallSteps = {"SP_WALL_LEFT", "SP_WALL_LEFT_B", "SP_WALL_LEFT_1", "SP_WALL_LEFT_2",
                                   "SP_WALL_LEFT_3"};

enum class WallStep
{
    forming,
    standing,
    acting
};

struct WallTask
{
    WallAction action;
    int actionFrame; // in which the action starts, or ends once it has started
    int leaveFrame;  // 0 until the free kick has been taken
    int steps;       // to the right; negative to the left
};

template<class Test>
bool anyInWall(Test test)
{
    bool found = false;
    SETPIECE_forEachInTask(Task::setPiecePhase, [&](MatchPlayer& player) { found = found || test(player); });
    return found;
}

bool SETPIECE_wallHasHuman()
{
    return anyInWall([](const MatchPlayer& player) { return bool(player.controller); });
}

// A lone defender is needed for the receiver's marker as soon as a cross has been decided on.
bool SETPIECE_wallMayTakeControl(const MatchTeam& team)
{
    return team.humanControllers > 1 ||
           (team.humanControllers == 1 &&
            (match().setPiece.play.kind == SetPlayKind::directFreeKick || SETPIECE_isChoosingReceiver()));
}

bool SETPIECE_isWallCentre(const MatchPlayer& player)
{
    constexpr float kFarthest = 960;
    const Vector3 centre = match().state.wall[1];
    const float distance = PLAYER_distanceTo(player, centre);
    // The comparison is strict, so the player does not rule himself out, and two at the same
    // distance both count as the centre.
    return distance < kFarthest &&
           !anyInWall([&](const MatchPlayer& other) { return PLAYER_distanceTo(other, centre) < distance; });
}

// Returns the mean displacement of a step to the left, for a player with this facing.
Vector3 meanWallStep(float facing)
{
    Vector3 sum;
    for (const char* name : kWallSteps)
        if (const Animation::Sequence* step = Animation::ANIM_findSequence(name))
        {
            const PlaneHeading way = step->getDisplacement(0, step->length(), 0, false);
            sum = PLANE_offset(sum, way.distance, facing + way.heading);
        }
    return sum / float(kWallSteps.size());
}

bool isKickImminent(const MatchPlayer& player)
{
    // At 0.025 frames a unit, a player 400 units from the kick point allows 10 frames for the
    // ball's flight. He therefore jumps once fewer than 14 frames are left before the strike, to
    // be at the top as the ball gets to him.
    constexpr float kFramesPerUnit = 0.025f, kFramesToTopOfJump = 24;
    const auto kick = AI_pendingReception();
    return kick && kick->receiver == match().state.marker.taker &&
           PLAYER_distanceTo(player, kick->point) * kFramesPerUnit +
                   float(kick->arrivalFrame - SETPIECE_now()) <
               kFramesToTopOfJump;
}

// Called in each frame in which the player stands idle. The stick comes first: if it sets off a
// step, the jump below is refused, because SETPIECE_wallAction ignores a request while a player in
// the wall has an action.
void SETPIECE_wallDecide(const MatchPlayer& player)
{
    constexpr float kFirmStick = 0.5f;
    if (const StickSide side = CONTROL_getStickSide(player.controller, PLAYER_getFacing(player));
        side != StickSide::none && player.controller->stickMagnitude > kFirmStick)
        SETPIECE_wallAction(side == StickSide::left ? WallAction::stepLeft : WallAction::stepRight, player);
    // The wall jumps by itself if no person plays for the team, or at an indirect free kick if no
    // person controls a player in the wall. Otherwise this function leaves the jump out.
    const bool automatic =
        player.team->humanControllers == 0 ||
        (match().setPiece.play.kind == SetPlayKind::indirectFreeKick && !SETPIECE_wallHasHuman());
    if (automatic && isKickImminent(player))
        SETPIECE_wallAction(WallAction::jump, player);
}

void startWallAction(MatchPlayer& player, WallTask& task)
{
    constexpr int kMostSteps = 5;
    const bool jump = task.action == WallAction::jump, right = task.action == WallAction::stepRight;
    const int steps = task.steps + (jump ? 0 : right ? 1 : -1);
    const Animation::Sequence* const move =
        Animation::ANIM_findSequence(jump ? "SP_WALL_JUMP" : kWallSteps[RAND_next16() % kWallSteps.size()]);
    // With steps at 5, another one to the right would make 6 and is dropped. The count is stored
    // only after this test, so a refused step does not shift the place that endWallAction works
    // out.
    if (!move || std::abs(steps) > kMostSteps)
    {
        task.action = WallAction::none;
        return;
    }
    task.steps = steps;
    task.actionFrame = SETPIECE_now() + int(move->length());
    ACTOR_of(player).playSequence(*move, SETPIECE_positionOf(player).facing, kWallBlend,
                                  {.mirror = jump ? bool(RAND_next16() & 1) : right});
    AITASK_goToStep(player, WallStep::acting);
}

// The steps differ a little in length, so each player is put back in line after one.
void endWallAction(MatchPlayer& player, WallTask& task)
{
    const SetPiecePosition& place = SETPIECE_positionOf(player);
    // `steps` counts to the right while the mean step goes left, hence the minus. With -2 he
    // belongs two mean steps to the left of his place, with 3 three to the right. The correction
    // closes the gap during the blend.
    const Vector3 gap =
        place.point - meanWallStep(place.facing) * float(task.steps) - PLAYER_getPosition(player);
    ACTOR_of(player).playSequence(SETPIECE_moveOf(player), place.facing, kWallBlend);
    ACTOR_of(player).setPositionCorrection(gap.x, gap.z, kWallBlend);
    task.action = WallAction::none;
    AITASK_goToStep(player, WallStep::standing);
}

// Runs once from SETPIECE_startWall and then in each frame until the set piece is ready. The check
// of the current node keeps the stand from being restarted every time.
void formWall(MatchPlayer& player)
{
    const Animation::Sequence& stand = SETPIECE_moveOf(player);
    if (ACTOR_of(player).currentNode().getItem() != &stand)
    {
        // A random start and mirroring keep the players from moving in unison. The lower bound of
        // 1 avoids a remainder by zero for a stand shorter than a frame.
        const float start = float(RAND_next16() % std::max(int(stand.length()), 1));
        ACTOR_of(player).playSequence(stand, SETPIECE_positionOf(player).facing, kWallBlend,
                                      {.start = start, .mirror = bool(RAND_next16() & 1)});
    }
    if (SETPIECE_isReady())
        AITASK_goToStep(player, WallStep::standing);
}

// Runs each frame. While the free kick is pending, the player nearest the wall's centre goes to a
// person's controller if the team may take control and no person is in the wall yet. After that
// the wall's own steps are played.
void AITASK_setPiecePhase(MatchPlayer& player)
{
    constexpr int kFramesAfterKick = 10;
    WallTask& task = AITASK_data<WallTask>(player);
    const WallStep step = AITASK_step<WallStep>(player);
    const int now = SETPIECE_now();
    if (match().state.playState != PlayState::freeKick)
    {
        // Set once, in the first frame after play has left the free kick, so he stays 10 frames
        // more. A player in the middle of a jump stays until it has ended.
        if (task.leaveFrame == 0)
            task.leaveFrame = now + kFramesAfterKick;
        const bool inTheAir = step == WallStep::acting && task.action == WallAction::jump;
        if (now >= task.leaveFrame && !inTheAir)
            return AITASK_finish(player);
    }
    else if (SETPIECE_wallMayTakeControl(*player.team) && !SETPIECE_wallHasHuman() &&
             SETPIECE_isWallCentre(player))
        CONTROL_switchToTeamController(player, player.team->restartController + 1);

    if (step == WallStep::forming)
        return formWall(player);
    // Deciding comes before the test of the action, so the player who sets one off, whose
    // actionFrame is the present frame, moves without losing a frame.
    if (step == WallStep::standing && task.action == WallAction::none)
        SETPIECE_wallDecide(player);
    if (task.action == WallAction::none || now < task.actionFrame)
        return;
    if (step == WallStep::standing)
        startWallAction(player, task);
    else
        endWallAction(player, task);
}

const TaskRegistration kWallTask(Task::setPiecePhase,
                                 {.run = AITASK_setPiecePhase, .leave = SETPIECE_returnToPhase});

} // namespace

void SETPIECE_startWall(MatchPlayer& player)
{
    AITASK_start(player, Task::setPiecePhase);
    SETPIECE_placeAtPosition(player);
    formWall(player);
}

void SETPIECE_wallAction(WallAction action, const MatchPlayer& initiator)
{
    const int longestDelay = action == WallAction::jump ? 5 : 24;
    // The wall acts as a whole: a request is dropped while even one player has an action, whether
    // he is still waiting for his delay or already moving.
    if (anyInWall([](MatchPlayer& player)
                  { return AITASK_data<WallTask>(player).action != WallAction::none; }))
        return;
    SETPIECE_forEachInTask(Task::setPiecePhase,
                           [&](MatchPlayer& player)
                           {
                               WallTask& task = AITASK_data<WallTask>(player);
                               task.action = action;
                               task.actionFrame = SETPIECE_now();
                               // The initiator moves at once; the others follow 0 to 5 frames
                               // later in a jump and 0 to 24 in a step.
                               if (&player != &initiator)
                                   task.actionFrame += RAND_next16() % (longestDelay + 1);
                           });
}

bool SETPIECE_isWallStepping()
{
    return anyInWall(
        [](MatchPlayer& player)
        {
            // The action is set at the request, so this also holds for players who are still
            // waiting for their delay.
            const WallAction action = AITASK_data<WallTask>(player).action;
            return action == WallAction::stepLeft || action == WallAction::stepRight;
        });
}
