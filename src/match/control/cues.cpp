#include "match/control/cues.h"

#include "match/core/actors.h"
#include "match/core/besim.h"
#include "match/core/match.h"

float POWERUP_takeShownValue(int team)
{
    TeamGaugeRecord& gauge = match().gauges[team];
    return std::exchange(gauge.consumed, true) ? 0 : gauge.shownValue;
}

const TeamCueState& AIMSG_teamCue(int team)
{
    return match().cues[team];
}

void AIMSG_resetTeamCues()
{
    for (const MatchTeam& team : match().teams)
        match().cues[team.index] = {.human = team.humanControllers > 0, .end = team.defendedEnd};
}

// Hysteresis: the zone is 144 units deeper once the holder is inside, so that the cue does not flicker.
static bool isNearOtherGoal(const TeamCueState& cue, const MatchTeam& team)
{
    if (!cue.human || !BESIM_isTeamInPossession(team.index))
        return false;
    const float z = PLAYER_getPosition(*match().ball.possessor).z;
    return (z >= 0) != (cue.end == 1) &&
           match().pitch.halfLength - std::fabs(z) < (cue.attackingZone ? 1824 : 1680);
}

static CueMode cueModeOf(GaugeKind kind)
{
    if (kind == GaugeKind::highBall)
        return CueMode::highBallGauge;
    return kind == GaugeKind::pass ? CueMode::passGauge : CueMode::pulse;
}

static void showGauge(TeamCueState& cue, GaugeKind kind, float value)
{
    cue.gauge = value;
    cue.flash = 1;
    cue.mode = cueModeOf(kind);
    cue.pulse = cue.mode == CueMode::pulse ? 0.125f : 0;
}

void BESIM_updatePadFeedback()
{
    for (const MatchTeam& team : match().teams)
    {
        TeamCueState& cue = match().cues[team.index];
        cue.human = team.humanControllers > 0;
        cue.end = team.defendedEnd;
        if (const float value = POWERUP_takeShownValue(team.index); value > 0.0001f)
            showGauge(cue, match().gauges[team.index].kind, value);
        else if (cue.flash = std::max(cue.flash - 0.01f, 0.0f); cue.flash < 0.0001f)
        {
            cue.gauge = 0;
            cue.attackingZone = isNearOtherGoal(cue, team);
            cue.mode = cue.attackingZone ? CueMode::pulse : CueMode::none;
            cue.pulse = cue.attackingZone ? 0.125f : 0;
        }
        cue.ramp = std::clamp(cue.ramp + (cue.attackingZone ? 0.015f : -0.015f), 0.0f, 1.0f);
    }
}
