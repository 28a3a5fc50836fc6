// The families of options that a decision (decide.h) chooses from, and what they share. Each builder returns
// its best option, with a score. The weights come from the tuning files (ai/team/tuning.h).
#pragma once

#include "ai/team/decide/state.h"
#include "ai/team/tuning.h"
#include "match/core/player.h"
#include "match/line_up/positions.h"
#include "match/pitch/pitch.h"

#include <algorithm>

using enum CpuOptionKind;
using enum DribbleKind;

// Above this height the ball is played with head or chest.
inline constexpr float kHighBallHeight = 96;
// Taken off the score of a pass back to the player from whom the ball came.
inline constexpr OptionScore kReturnPassPenalty = 100000;
// Players of this lane (LINEUP_laneOf) are valued for going down the line, all others for coming inside.
inline constexpr int kOverlappingLane = 4;

// The player who decides, and what the builders need to know of him.
struct OptionContext
{
    OptionContext(const MatchPlayer& player, bool isFirstTime);

    const MatchPlayer& holder;
    const bool firstTime; // the ball is not under his control yet
    const CpuSnapshot& view;
    const CpuOptionSet& liking;
    const CpuTeamValues& values;
    const double maxScore; // MAX_OPTION_VALUE: the score of a sure thing
    const Vector3 position;
    const float facing;
    const Vector3 goal; // the centre of the one that he attacks
    const Third third;
    const PositionGroup line;
    const PlayerRef challenger; // the opponent in whose region he stands
    const float challengerDistance;

    bool isJostled() const;
    // Tells whether the challenger could reach the ball with a standing tackle now.
    bool canBeTackled() const;
    // Return by how much the point is nearer than the reference point to the goal line, and to the middle.
    float forwardGain(Vector3 point) const;
    float inwardGain(Vector3 point) const;
};

// The options of one phase.
class OptionList
{
public:
    void add(const CpuOption& option)
    {
        VORN_ASSERT(m_count < m_options.size());
        m_options[m_count++] = option;
    }
    void add(const std::optional<CpuOption>& option)
    {
        if (option)
            add(*option);
    }
    CpuOption* begin() { return m_options.data(); }
    CpuOption* end() { return begin() + m_count; }

private:
    std::array<CpuOption, 16> m_options; // a cross to each of ten team-mates, and one of six other kinds
    std::size_t m_count = 0;
};

// Scores are computed in double precision. This truncates one, within limits that leave room for adding.
inline OptionScore CPUAI_toScore(double value)
{
    constexpr double limit = 1e15;
    return OptionScore(std::clamp(value, -limit, limit));
}

// Angles enter the scores as whole 1024ths of a turn.
inline int CPUAI_angleSteps(float turns)
{
    return int(turns * 1024);
}

// Returns a family's raw score, raised to at least 100, weighted by the player's liking for passes or
// dribbles and by the family's share of these. Both are percentages.
inline OptionScore CPUAI_weigh(double score, int liking, int share = 100)
{
    constexpr double least = 100;
    return CPUAI_toScore(double(OptionScore(liking) * share / 100) * std::max(score, least) / 100);
}

// Returns a factor from 1 for a pass straight ahead to 0 for one straight back. The turn is from the passer's
// facing.
float CPUAI_passFacingFactor(float turn);
// Returns a factor from 0 to 1 that keeps a player with a clear run at the goal from passing to the point.
float CPUAI_clearShotPassFactor(const OptionContext& context, Vector3 point);
bool CPUAI_isWidePlayer(const MatchPlayer& player);

// Which opponents are nearer than a point to the goal that the team attacks.
struct GoalApproach
{
    float distance = 0; // from the point to the goal
    bool keeperAhead = false;
    int defendersAhead = 0;
};
GoalApproach CPUAI_goalApproach(const MatchTeam& team, Vector3 point);

// Return the options of one phase of a decision, before the player's skills are applied.
OptionList CPUAI_buildOptions(const OptionContext& context, DecisionPhase phase);
OptionList CPUAI_buildFirstTimeOptions(const OptionContext& context, DecisionPhase phase, bool contested);
// Scales the score by up to a quarter either way, by the skills that the option needs.
void CPUAI_applyAttributeEffect(const MatchPlayer& holder, CpuOption& option);
