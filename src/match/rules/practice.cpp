#include "match/rules/practice.h"

#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/play_state.h"
#include "match/pitch/zones.h"
#include "match/rules/state.h"
#include "system/random.h"

MatchTeam& RULES_practiceTeam()
{
    return match().teams[match().teams[1].humanControllers > 0];
}

static void markSituationSet()
{
    match().state.lastKickFrame = match().state.clock.frame;
    match().referee.practiceSituationSet = true;
}

void RULES_setUpPracticeCorner(bool post)
{
    constexpr float towardsFlag = 1200; // only the signs of the out point matter
    if (match().referee.practiceSituationSet)
        return;
    const MatchTeam& team = RULES_practiceTeam();
    const bool left = match().state.practiceMode == PracticeMode::leftCorner;
    const float forward = team.defendedEnd == 0 ? towardsFlag : -towardsFlag;
    match().ball.outPoint = {left ? forward : -forward, 0, forward};
    match().state.marker.taker =
        TEAM_findRoleTaker(team.index, left ? Taker::leftCorner : Taker::rightCorner);
    markSituationSet();
    if (post)
        EVENT_post(GameEvent::outForCorner, AwardEvent{.kind = AwardKind::corner, .team = team.index});
}

static float drawBetween(float from, float to)
{
    const float extent = std::fabs(to - from);
    return from + std::copysign(std::fmod(float(RAND_next16()), extent), to - from);
}

// Returns a random point in the mode's area, for a team that attacks the goal at +z.
static Vector3 drawPracticeSpot(PracticeMode mode)
{
    constexpr int areas = 6;
    const auto area = AI_pitchZoneExtent((int(mode) - int(PracticeMode::firstFreeKick)) % areas + 1);
    // The central zones reach a little across the middle of the pitch.
    const float x = std::copysign(drawBetween(area.minX, area.maxX), area.maxX);
    return {x, 0, drawBetween(area.minZ, area.maxZ)};
}

void RULES_setUpPracticeFreeKick(bool post)
{
    MatchState& state = match().state;
    FoulRecord& foul = match().foul;
    if (match().referee.practiceSituationSet || foul.offender)
        return;
    const MatchTeam& team = RULES_practiceTeam();
    const Vector3 spot = drawPracticeSpot(state.practiceMode);
    foul = {.setPlay = PRACTICE_isSetPlay(state.practiceMode),
            .position = team.defendedEnd == 0 ? spot : Vector3{-spot.x, 0, -spot.z},
            .offender = team.opponent->players[0],
            .victim = TEAM_findRoleTaker(team.index, Taker::freeKick)};
    match().referee.setPlay = foul.setPlay;
    state.marker.taker = foul.victim;
    state.focus = {.point = foul.position};
    markSituationSet();
    if (post)
        EVENT_post(GameEvent::foulAwarded);
}
