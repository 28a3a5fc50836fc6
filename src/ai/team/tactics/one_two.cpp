#include "ai/team/tactics/one_two.h"

#include "ai/player/receive/kick_starters.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/forward_run.h"
#include "ai/team/tactics/view.h"
#include "match/assist/pass.h"
#include "match/control/cues.h"
#include "match/core/events.h"
#include "system/settings.h"

namespace
{

constexpr int kOneTwoPatience = 100; // frames, for the first pass; the return pass may take twice as long

// The faster the runner is going, the farther ahead of him the ball is played.
void ONETWO_setRunTarget(OneTwoRecord& record)
{
    constexpr float unitsPerYard = 48;
    const MatchPlayer& runner = *record.runner;
    const bool ground = record.kind == OneTwoRecord::Kind::ground;
    const float least = VAR_getfloat(ground ? VAR_name("ONETWO/WALLPASS_MIN_ONETWO_RUN_DIST")
                                            : VAR_name("ONETWO/LOBWALLPASS_MIN_ONETWO_RUN_DIST"));
    const float extra = VAR_getfloat(ground ? VAR_name("ONETWO/WALLPASS_MAX_ONETWO_RUN_DIST")
                                            : VAR_name("ONETWO/LOBWALLPASS_MAX_ONETWO_RUN_DIST"));
    const float way = unitsPerYard * (least + extra * PLAYER_getSpeed(runner) / AI_maxSpeed(runner));
    record.runTarget = PLAYER_getPosition(runner);
    record.runTarget.z += GoalEnd::attackedBy(*runner.team).stepFrom(record.runTarget, way).z;
}

void ONETWO_steerRunner(OneTwoRecord& record)
{
    if (!record.runner)
        return;
    MatchPlayer& runner = *record.runner;
    ONETWO_setRunTarget(record);
    if (runner.task == Task::runToPoint)
        runner.runTarget = record.runTarget;
    // He is still on the ball when the one-two starts, so his run begins once he has played the pass.
    else if (record.state == OneTwoRecord::State::start || runner.task == Task::openPlay)
        AI_cpuRunOffside(runner, record.runTarget);
    if (!TACTICS_isPlayingBall(runner))
        AI_setSteerTarget(runner, record.runTarget);
}

void enterState(OneTwoRecord& record, OneTwoRecord::State state)
{
    record.state = state;
    record.startFrame = match().state.clock.frame;
}

void playReturnPass(OneTwoRecord& record, MatchPlayer& partner)
{
    constexpr float longestFrames = 150, framesAtRest = 100, apex = 192;
    const float speed = PLAYER_getSpeed(*record.runner);
    const float frames =
        speed > 0 ? std::min(PLAYER_distanceTo(*record.runner, record.runTarget) / speed, longestFrames)
                  : framesAtRest;
    record.partner = partner;
    record.returnMade = true;
    if (record.kind == OneTwoRecord::Kind::ground)
        AI_startGroundPass(partner, record.runTarget, int(frames), record.runner);
    else
        AI_startLoftedKick(partner, record.runTarget,
                           BALL_framesForLob(match().ball.position, record.runTarget, apex), 0,
                           record.runner);
}

void waitForPartner(OneTwoRecord& record)
{
    constexpr float inReach = 96;
    const PlayerRef holder = match().ball.possessor, receiver = match().ball.controlPlayer;
    if (receiver && !record.returnMade)
    {
        if (receiver->team != record.runner->team)
            return enterState(record, OneTwoRecord::State::ended);
        if (receiver != record.runner && holder != record.runner && TACTICS_ballDistance(*receiver) < inReach)
            playReturnPass(record, *receiver);
    }
    if (match().state.clock.frame - record.startFrame > kOneTwoPatience)
        enterState(record, OneTwoRecord::State::ended);
    else if (record.returnMade && holder)
        enterState(record, OneTwoRecord::State::returning);
}

bool isReturnOver(const OneTwoRecord& record)
{
    constexpr float arrived = 48;
    const PlayerRef holder = match().ball.possessor;
    return (holder && holder != record.partner) || TACTICS_ballDistance(*record.runner) < arrived ||
           record.cancelled || match().state.clock.frame - record.startFrame > 2 * kOneTwoPatience;
}

void AI_noteEvent71(GameEvent, const EventPayload&)
{
    match().tactics.oneTwo.cancelled = true;
}

} // namespace

void ONETWO_start(MatchPlayer& player, OneTwoRecord::Kind kind)
{
    const bool lofted = kind == OneTwoRecord::Kind::lofted;
    match().tactics.oneTwo = {.runner = player,
                              .kind = kind,
                              .state = OneTwoRecord::State::start,
                              .value = lofted ? match().gauges[player.team->index].value : 0};
    ASSIST_chooseUserPassTarget(player, PassMode::plain);
    AI_oneTwoUpdate();
}

void ONETWO_onLoftedKick(PlayerRef kicker, PlayerRef receiver)
{
    OneTwoRecord& record = match().tactics.oneTwo;
    if (record.state != OneTwoRecord::State::start)
        return;
    record.runner = kicker;
    record.partner = receiver;
    if (!receiver)
        record = {};
}

void AI_oneTwoUpdate()
{
    OneTwoRecord& record = match().tactics.oneTwo;
    if (!record.runner || match().state.playState != PlayState::open)
        return;
    switch (record.state)
    {
    case OneTwoRecord::State::start:
        ONETWO_steerRunner(record);
        enterState(record, OneTwoRecord::State::waitingForPartner);
        break;
    case OneTwoRecord::State::waitingForPartner:
        waitForPartner(record);
        break;
    case OneTwoRecord::State::returning:
        if (isReturnOver(record))
            enterState(record, OneTwoRecord::State::ended);
        break;
    case OneTwoRecord::State::ended:
        record.runner = record.partner = nullptr;
    }
    ONETWO_steerRunner(record);
}

void ONETWO_registerEvents()
{
    EVENT_register(GameEvent::bodyContact, AI_noteEvent71);
}
