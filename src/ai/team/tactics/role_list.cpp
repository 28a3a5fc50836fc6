// The first frame of the defenders' cycle: who can take a role, and which roles there are.

#include "ai/team/decide/snapshot.h"
#include "ai/team/manager/manager.h"
#include "ai/team/tactics/roles.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/tactics.h"
#include "ai/team/tactics/view.h"

namespace
{

// Keeps its entries sorted by a key; of equal keys the earlier entry stays first.
template<class Entry, float Entry::*key>
struct SortedList
{
    // Sized for the role list: the owner adds up to three roles and every other attacker two,
    // which makes 2 * (n - 1) + 3 = 2n + 1 for n players.
    std::array<Entry, 2 * MatchTeam::kPlayers + 1> entries;
    int count = 0;

    // Shifts larger entries back until the new one fits. The strict comparison keeps equal keys in
    // order: 0.5 added to 0.2, 0.5, 0.7 lands just before 0.7. Nothing checks the capacity, so
    // callers must stay within it.
    void add(const Entry& entry)
    {
        int place = count++;
        for (; place > 0 && entry.*key < entries[place - 1].*key; place--)
            entries[place] = entries[place - 1];
        entries[place] = entry;
    }
};
using RoleList = SortedList<TacticalRole, &TacticalRole::weight>;

// Orders the outfield players by how well they suit defending near the ball. The stored distance
// is a sort key and not a measurement once a factor has been applied.
void listDefenders(const MatchTeam& team, RoleAssignment& assignment)
{
    constexpr float near = 800;
    SortedList<DefenderEntry, &DefenderEntry::distance> list;
    for (const PlayerRef player : TACTICS_outfield(team))
    {
        const PositionGroup group = LINEUP_groupOf(player->positionCode);
        const float distance = TACTICS_ballDistance(*player);
        // Beyond 800 the line-up position weighs in: at a distance of 900 a forward counts as 1800
        // and a back as 450, which puts the back ahead of a midfielder at 700. Closer in, the real
        // distance decides.
        const float factor = group == PositionGroup::attack ? 2 : group == PositionGroup::defence ? 0.5f : 1;
        list.add({.player = player, .distance = distance > near ? distance * factor : distance});
    }
    assignment.defenderCount = list.count;
    // The whole block is copied whatever the count, so readers must stop at `defenderCount`.
    std::copy_n(list.entries.begin(), RoleAssignment::kSize, assignment.defenders.begin());
}

// Returns the first holder, or null if nobody has the role. While the list is being built, these
// are still the roles from the previous assignment.
PlayerRef findRoleHolder(const MatchTeam& team, RoleKind kind)
{
    for (const PlayerRef player : TACTICS_outfield(team))
        if (TACTICS_roleOf(*player).kind == kind)
            return player;
    return nullptr;
}

// Returns 0 for the most dangerous attacker possible and 1 for a harmless one.
float threatWeight(const MatchPlayer& attacker, Vector3 ballTarget)
{
    constexpr float farFromGoal = 2000, farBehindBall = 800, widthShare = 0.25f, alreadyWatched = 0.7f;
    const TacticsState& tactics = match().tactics;
    const PitchModel& pitch = match().pitch;
    const GoalEnd goal = GoalEnd::attackedBy(*attacker.team);
    const Vector3 position = PLAYER_getPosition(attacker);
    const float depth = goal.depthOf(position), ballDepth = goal.depthOf(ballTarget);
    // Far from goal and well behind the ball: with the ball at depth 1500, an attacker at 2400 is
    // ruled out and one at 2200 is not.
    if (depth > farFromGoal && ballDepth + farBehindBall < depth)
        return kRoleOutOfRange;

    // Runs from 1 in the middle of the goal line to 0 at the far corner of the pitch. Width counts
    // a quarter as much as depth.
    float danger = ((pitch.halfWidth - std::fabs(position.x)) * widthShare + pitch.length - depth) /
                   (pitch.halfWidth * widthShare + pitch.length);
    if (tactics.settings.marksOffsideLine)
    {
        constexpr float lineRange = 1600;
        // Adds 0.5 on the offside line and nothing 1600 away from it. Farther off the term turns
        // negative and lowers the danger.
        danger += (lineRange - std::fabs(position.z - tactics.offsideLine)) / (2 * lineRange);
    }
    // The depth part is signed, so an attacker ahead of the ball gains danger, while one behind it
    // loses some.
    const float fromBall = std::fabs(position.x - match().ball.position.x) * widthShare + depth - ballDepth;
    danger -= 0.1f * fromBall / pitch.halfLength;
    // An attacker who already figures in a role gets a lower weight, which is more urgent: 0.5
    // becomes 0.35. This steadies the list from one cycle to the next.
    const bool watched =
        std::ranges::find(tactics.roles, PlayerRef(attacker), &TacticalRole::attacker) != tactics.roles.end();
    return (1 - std::clamp(danger, 0.0f, 1.0f)) * (watched ? alreadyWatched : 1);
}

// The owner is dangerous within a cone that opens from the goal.
bool isOwnerDangerous(const MatchPlayer& owner)
{
    struct Cone
    {
        float radius, spread;
    };
    const Vector3 position = PLAYER_getPosition(owner);
    const float halfLength = match().pitch.halfLength;
    // The narrowest cone stands for a team with humans whose defenders block the shot. The cases
    // below replace it when the computer defends or the line to goal is open.
    Cone cone{1200, 3};
    if (!owner.team->opponent->humanControllers)
        cone = CONTROL_isAction11Active(owner) ? Cone{halfLength, 7} : Cone{1500, 3};
    else if (AI_shotLineBlockers(owner, position).blockers == 0)
        cone = {halfLength / 2, 5};
    const GoalEnd goal = GoalEnd::attackedBy(*owner.team);
    // The spread is the width allowed per unit of depth: at depth 400 with a spread of 3 the owner
    // may be up to 1200 from the middle.
    return goal.distanceTo(position) <= cone.radius &&
           std::fabs(goal.depthOf(position)) * cone.spread >= std::fabs(position.x);
}

// The presser counts as beaten once the owner is nearer to the goal, or once their bearings from
// it differ too much for him to be in the way. Without a presser nobody has been beaten.
bool hasBeatenPresser(const MatchPlayer& owner)
{
    const PlayerRef presser = findRoleHolder(*owner.team->opponent, RoleKind::press);
    if (!presser)
        return false;
    const GoalEnd goal = GoalEnd::attackedBy(*owner.team);
    const Vector3 attacker = PLAYER_getPosition(owner), defender = PLAYER_getPosition(*presser);
    return goal.distanceTo(attacker) < goal.distanceTo(defender) ||
           MATCHMATH_absWrapTurn(goal.bearingOf(attacker) - goal.bearingOf(defender)) > 0.25f;
}

bool needsSecondDefender(const MatchPlayer& owner, bool dangerous)
{
    const MatchTeam& defenders = *owner.team->opponent;
    const bool human = defenders.humanControllers;
    // Without a possessor there is no second defender. A computer team keeps the one it has, but
    // appoints one only against a dangerous owner who has beaten the presser. A team with humans
    // keeps him only while the owner is dangerous, but gets one whenever the presser is beaten.
    return match().ball.possessor &&
           (((dangerous || !human) && findRoleHolder(defenders, RoleKind::secondDefender)) ||
            ((dangerous || human) && hasBeatenPresser(owner)));
}

float ownerWeight(const MatchPlayer& owner, Vector3 ballTarget)
{
    // Lower weights are more urgent, so these factors pull the owner forward in the list. The
    // patience works as a divisor: at level 1 it reaches 2 * 120 / 240 = 1 after 120 frames, and
    // it is held between 0.75 and 1.5.
    constexpr float byThird[] = {1.0f / 3, 0.4f, 2.0f / 3}, afterTurnover = 0.25f, patienceFrames = 240;
    const BallState& ball = match().ball;
    const Third third = GoalEnd::defendedBy(*owner.team).thirdOf(PLAYER_getPosition(owner));
    float weight = threatWeight(owner, ballTarget) * byThird[int(third)];
    if (ball.previousPossessor && ball.previousPossessor->team != owner.team)
        weight *= afterTurnover;
    // The longer a human keeps the ball, the more urgent it is to get at him.
    if (owner.controller && ball.possessor)
        weight /= std::clamp(float((match().tactics.level + 1) * TACTICS_possessionAge()) / patienceFrames,
                             0.75f, 1.5f);
    return weight;
}

// A higher factor makes pressing less urgent. It is highest while the owner is in his own half;
// past halfway it depends on the defenders' mentality and on the danger.
float pressFactor(const MatchPlayer& owner, bool dangerous)
{
    const GoalEnd ownGoal = GoalEnd::defendedBy(*owner.team);
    const Vector3 position = PLAYER_getPosition(owner);
    if (ownGoal.isInHalf(position))
        return 1.5f;
    if (match().tactics.plans[owner.team->opponent->index].mentality != Mentality::attack &&
        ownGoal.thirdOf(position) == Third::middle)
        return dangerous ? 1 : 1.4f;
    return 1.2f;
}

void addOwnerRoles(RoleList& list, const MatchPlayer& owner, Vector3 ballTarget)
{
    constexpr float secondDefenderFactor = 2 * 2.0f / 3;
    const Vector3 position = PLAYER_getPosition(owner);
    const float weight = ownerWeight(owner, ballTarget);
    const bool dangerous = isOwnerDangerous(owner);
    // The factors decide which role on the ball comes first. A weight of 0.3 gives the second
    // defender 0.4, behind a press at 0.36 (factor 1.2) but ahead of one at 0.45 (factor 1.5).
    list.add({RoleKind::press, weight * pressFactor(owner, dangerous), position, owner});
    if (needsSecondDefender(owner, dangerous))
        list.add({RoleKind::secondDefender, weight * secondDefenderFactor, position, owner});
    // This weight sorts the cover role behind those with a real weight, so it is the first to go
    // when the list is cut.
    list.add({RoleKind::cover, kRoleOutOfRange, position, owner});
}

// The computer defends with fewer roles at the easier levels, and eases off when it is not behind.
int mostRoles(const MatchTeam& team)
{
    // Indexed by the difficulty level, which must be 0 to 3.
    constexpr int forHumans = 8, fewest = 3, byLevel[] = {fewest, 5, 7, 10};
    if (team.humanControllers)
        return forHumans;
    const int level = DIFFICULTY_getLevel(team.index), most = byLevel[level];
    const auto& statistics = match().statistics.teams;
    const int lead = statistics[team.index].goals - statistics[1 - team.index].goals;
    if (lead < 0)
        return most;
    // Two goals ahead, level 3 drops from 10 roles to 8, while levels 0 and 1 end at the minimum
    // of 3.
    if (lead >= 2)
        return std::max(most - 2, fewest);
    // Reached when level or one goal ahead. Level 1 goes from 5 roles to 4 after a third of the
    // match and to 3 after two thirds, and level 2 from 7 to 6; the other levels stay as they are.
    const float played = TEAMMGR_matchFraction();
    if (level == 1 && played >= 0.33f)
        return played >= 0.66f ? fewest : 4;
    return level == 2 && played >= 0.4f ? 6 : most;
}

void listRoles(const MatchTeam& team, RoleAssignment& assignment)
{
    const Vector3 ballTarget = AI_ballTargetPoint();
    const bool standsOff = TACTICS_isHighPressZone(team.index);
    RoleList list;
    for (const PlayerRef attacker : team.opponent->onPitch())
    {
        // A keeper is nobody's man to mark unless he has come to play the ball.
        if (attacker->isKeeper() && !TACTICS_isPlayingBall(*attacker))
            continue;
        if (attacker == TACTICS_ballOwner())
        {
            addOwnerRoles(list, *attacker, ballTarget);
            continue;
        }
        const Vector3 position = PLAYER_getPosition(*attacker);
        const float threat = threatWeight(*attacker, ballTarget);
        // When the team stands off, marking has the same weight for every attacker. Otherwise a
        // threat of 0.3 gives 0.6 for marking and 0.45 for the zone, so an attacker's zone role
        // sorts ahead of his mark.
        list.add({RoleKind::mark, standsOff ? 1 : 2 * threat, position, attacker});
        list.add({RoleKind::zone, 1.5f * threat, position, attacker});
    }
    // The fill comes first, so that columns beyond the copied roles are plain zones without an
    // attacker. As the list is sorted, the cut below drops the least urgent roles.
    assignment.roles.fill({.kind = RoleKind::zone});
    std::copy_n(list.entries.begin(), std::min(list.count, mostRoles(team)), assignment.roles.begin());
}

} // namespace

// Must run before TACTICS_applyRoles replaces the players' roles, since the weights and the test
// for a second defender look at who holds what now.
void TACTICS_buildRoles(const MatchTeam& team)
{
    RoleAssignment& assignment = match().tactics.assignment;
    assignment.team = team.index;
    listDefenders(team, assignment);
    listRoles(team, assignment);
}
