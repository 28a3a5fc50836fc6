/*
 * Tells which of the goalkeeper's move groups is playing and moves him between them. The queries
 * compare the name in his current node with fixed names and keep no record of their own. Both
 * update functions go through changeStance, and on leaving they send him to the run group only if
 * he is in a stance of their own kind.
 */
#include "ai/player/keeper/stance.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/move_groups.h"

// By KeeperStance.
static constexpr std::array<std::string_view, 4> kNoBallStances = {
    "KEEPER_NO_BALL_MG", "KEEPER_NO_BALL_AGGRESSIVE_MG", "KEEPER_NO_BALL_SET_MG", kKeeperAlertGroups};
static constexpr std::string_view kWithBallStance = "KEEPER_WITH_BALL_MG";

std::optional<KeeperStance> MOVEGROUP_keeperNoBallStance(const MatchPlayer& keeper)
{
    for (std::size_t i = 0; i < kNoBallStances.size(); i++)
        if (MOVEGROUP_isPlaying(keeper, kNoBallStances[i]))
            return KeeperStance(i);
    return {};
}

bool MOVEGROUP_isKeeperNoBall(const MatchPlayer& keeper)
{
    return MOVEGROUP_keeperNoBallStance(keeper).has_value();
}

bool MOVEGROUP_isKeeperWithBall(const MatchPlayer& keeper)
{
    return MOVEGROUP_isPlaying(keeper, kWithBallStance);
}

bool MOVEGROUP_isKeeperStance(const MatchPlayer& keeper)
{
    return match().keepers[keeper.team->index].ballInHands ? MOVEGROUP_isKeeperWithBall(keeper)
                                                           : MOVEGROUP_isKeeperNoBall(keeper);
}

bool MOVEGROUP_isAggressiveStand(const MatchPlayer& player)
{
    return MOVEGROUP_isPlaying(player, "PLAYER_AGRO_1_MG");
}

static void changeStance(const MatchPlayer& keeper, std::string_view group)
{
    constexpr float blend = 4;
    const Animation::VORNActor& actor = ACTOR_of(keeper);
    // The last test keeps a repeated request from starting the same group and its blend over
    // again.
    if ((actor.isInLocomotion() || actor.isIdling()) && !MOVEGROUP_isPlaying(keeper, group))
        MOVEGROUP_start(keeper, group, blend);
}

void MOVEGROUP_keeperUpdate(const MatchPlayer& keeper, StanceChange change)
{
    // A shielding keeper is left as he is, for entering and leaving alike.
    if (keeper.task == Task::shield)
        return;
    // keeperStance is the index here, so a new enumerator needs an entry at the same place in the
    // table.
    if (change == StanceChange::enter)
        changeStance(keeper, kNoBallStances[std::size_t(keeper.keeperStance)]);
    else if (MOVEGROUP_isKeeperNoBall(keeper))
        changeStance(keeper, kRunGroup);
}

void MOVEGROUP_keeperWithBallUpdate(const MatchPlayer& keeper, StanceChange change)
{
    if (change == StanceChange::enter)
        changeStance(keeper, kWithBallStance);
    else if (MOVEGROUP_isKeeperWithBall(keeper))
        changeStance(keeper, kRunGroup);
}
