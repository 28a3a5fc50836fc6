/*
 * Computes where each player of both teams stands and keeps the result in the match state. Once a
 * step the reference points are updated, then the attacking team, and the slots are rebuilt only
 * if one of these changed enough or the caller insists. Open play mixes two complete placements
 * per team by a weight for each slot, while kick-offs, corners, penalties and shoot-outs take
 * their positions from elsewhere. Other code reads the stored slots, asks for a target for one
 * player, or has a team ranked by nearness to the play.
 */
#include "ai/team/formation/slots.h"

#include "ai/scales.h"
#include "ai/team/formation/formation_names.h"
#include "ai/team/formation/penalty_slots.h"
#include "ai/team/formation/reference.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/tactics.h"
#include "match/ball/possession.h"
#include "match/core/actors.h"
#include "match/rules/offside.h"

static SlotPositions& positionsOf(int team)
{
    return match().slots.positions[team];
}

// The result refers into the match state, so assigning to it moves the slot. The index is the
// player's place in the formation, not his `slot` number.
static Vector3& positionOf(const MatchPlayer& player)
{
    return positionsOf(player.team->index)[player.formationSlot];
}

static Shape shapeOf(int team, int attackingTeam)
{
    return team == attackingTeam ? Shape::attacking : Shape::defending;
}

static Vector3 restartSpot(int team, const FormationSpots& spots)
{
    return FORMATION_toPitch(team == match().state.restartTeam ? spots.own : spots.other);
}

// The spots are those for a corner from the attackers' right.
static Vector3 cornerSpot(int team, const FormationSlot& slot)
{
    const Vector3 corner = match().ball.restartSpot, spot = restartSpot(team, slot.corner);
    // A corner where x and z have the same sign is the mirror image of the one the spots describe,
    // so x changes sign. Both teams use the same corner and are mirrored together.
    return {corner.x * corner.z > 0 ? -spot.x : spot.x, 0, spot.z};
}

static void placeOnSpots(auto spotOf)
{
    // The positions are written in the order of the formation's slots, so that a slot's number
    // also finds its position.
    for (const int team : {0, 1})
        std::ranges::transform(match().formations[team].slots, positionsOf(team).begin(),
                               [&](const FormationSlot& slot) { return spotOf(team, slot); });
}

void FORMATION_kickOffSlots()
{
    placeOnSpots([](int team, const FormationSlot& slot) { return restartSpot(team, slot.kickOff); });
}

Vector3 FORMATION_scaleToward(Vector3 centre, Vector3 position, float factorX, float factorZ)
{
    const float widest = match().pitch.halfWidth - 96;
    // Only x is limited; z may end up anywhere. Height is dropped.
    return {std::clamp(centre.x + (position.x - centre.x) * factorX, -widest, widest), 0,
            centre.z + (position.z - centre.z) * factorZ};
}

void FORMATION_placeBoth(Vector3 homePoint, Vector3 awayPoint, int attackingTeam)
{
    positionsOf(0) = FORMATION_placePlayers(homePoint, shapeOf(0, attackingTeam), 0);
    positionsOf(1) = FORMATION_placePlayers(awayPoint, shapeOf(1, attackingTeam), 1);
}

static void gatherRound(Vector3 point, int attackingTeam, float factor)
{
    // The teams are first placed in full for this point and then drawn towards it: with a factor
    // of 0.5, a slot 800 units away ends 400 away.
    FORMATION_placeBoth(point, point, attackingTeam);
    for (const int team : {0, 1})
        for (Vector3& position : positionsOf(team))
            position = FORMATION_scaleToward(point, position, factor, factor);
}

static void placeForShootout()
{
    // Team 0 counts as attacking here, whoever is about to kick. Slot 0 of each side is then put
    // on the centre spot.
    gatherRound({}, 0, 0.5f);
    for (const int team : {0, 1})
        positionsOf(team)[0] = {};
}

static bool haveReferencePointsMoved()
{
    const auto hasMoved = [](std::size_t team)
    {
        // The comparison is with the points of the last rebuild, not those of the last step. Slow
        // movement therefore adds up until it passes 8 units, and cannot escape notice by staying
        // small in each step.
        return MATCHMATH_octagonalDistance(match().slots.builtFor[team],
                                           match().tactics.reference.points[team]) > 8;
    };
    return hasMoved(0) || hasMoved(1);
}

// In open play the news that the ball has changed sides reaches those near it first.
static void updateAttackWeights(PlayState state)
{
    const bool gradually = state == PlayState::open && !BALL_isInKeepersHands();
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
        {
            const float distance =
                MATCHMATH_planarDistance(PLAYER_getPosition(*player), match().ball.position);
            // Within 100 units the weight jumps to its target. At 400 units the share is 0.25, so
            // a weight of 0 rises to 0.25 and at the next update to 0.4375. In other states, or
            // with the ball in the keeper's hands, all switch at once.
            const float share = gradually ? 100 / std::max(distance, 100.0f) : 1;
            const float target = team.index == match().tactics.attackingTeam;
            float& weight = match().slots.attackWeights[team.index][player->formationSlot];
            weight = share * target + (1 - share) * weight;
            // What fades for ever would end in numbers so small that processors crawl over them.
            weight = weight < 1e-6f ? 0 : weight;
        }
}

void FORMATION_blendSlots()
{
    for (const int team : {0, 1})
    {
        // Using the stored points rather than the current reference keeps a repeated blend
        // consistent with the last rebuild. A weight of 0.25 puts the slot a quarter of the way
        // from its defending to its attacking position.
        const Vector3 point = match().slots.builtFor[team];
        const auto& weights = match().slots.attackWeights[team];
        const SlotPositions attacking = FORMATION_placePlayers(point, Shape::attacking, team);
        const SlotPositions defending = FORMATION_placePlayers(point, Shape::defending, team);
        for (std::size_t slot = 0; slot < weights.size(); slot++)
            positionsOf(team)[slot] = defending[slot] + (attacking[slot] - defending[slot]) * weights[slot];
    }
}

// It waits between a last line, which its mentality sets, and the edge of the far third.
static void waitInBand(const MatchTeam& team)
{
    const float forward = team.defendedEnd == 0 ? 1.0f : -1.0f;
    const float boldness = float(match().tactics.plans[team.index].mentality);
    const float lastLine = 240 * boldness - match().pitch.penaltyAreaLine, front = match().pitch.length / 6;
    // Both limits start at the halfway line, so the range includes it: a team wholly in its own
    // half does not have its foremost player pushed up to the front.
    float deepest = 0, highest = 0;
    for (const PlayerRef player : team.onPitch())
        if (!player->isKeeper())
        {
            deepest = std::min(deepest, forward * positionOf(*player).z);
            highest = std::max(highest, forward * positionOf(*player).z);
        }
    // The limits must be complete before any slot moves. If all slots lie on the halfway line the
    // range is empty, and the team is left alone, since there is nothing to scale.
    for (const PlayerRef player : team.onPitch())
        if (float& z = positionOf(*player).z; !player->isKeeper() && deepest < highest)
            z = forward * TACTICS_remap(forward * z, deepest, highest, lastLine, front);
}

static void placeForPlay(PlayState state)
{
    const int defending = 1 - match().tactics.attackingTeam;
    // This must be set before blending, which reads it, and also records what the next steps
    // compare their reference points with.
    match().slots.builtFor = match().tactics.reference.points;
    updateAttackWeights(state);
    // With a factor of 1 the offsets stay as they are, but the limit at the touch lines still
    // applies. The throwing side takes its attacking shape.
    if (state == PlayState::throwIn)
        gatherRound(match().ball.outPoint, match().state.restartTeam, 1);
    else if (state == PlayState::cornerKick)
        placeOnSpots(cornerSpot);
    else if (state == PlayState::penaltyKick)
        match().slots.positions = FORMATION_placeForPenalty();
    else
        FORMATION_blendSlots();
    // This alters the positions just blended. As each rebuild blends afresh, the stretching does
    // not build up from step to step.
    if (state == PlayState::open && TACTICS_isHighPressZone(defending))
        waitInBand(match().teams[defending]);
}

void FORMATION_buildSlots(PlayState state, bool force)
{
    // The old value has to be read before the update below, or a change of the attacking team
    // would go unnoticed.
    const int attackedBefore = match().tactics.attackingTeam;
    TACTICS_updateReferencePoints(state);
    const bool turnedOver = TACTICS_updateAttackingTeam(state) != attackedBefore;
    // Kick-offs and shoot-outs are placed on each call, whatever `force` says. They leave the
    // attack weights and the stored reference points untouched.
    if (state == PlayState::kickOff)
        FORMATION_kickOffSlots();
    else if (state == PlayState::shootoutKick || match().state.clock.kind == PeriodKind::shootout)
        placeForShootout();
    else if (force || turnedOver || haveReferencePointsMoved())
        placeForPlay(state);
}

void FORMATION_clearAndLoadNames()
{
    match().slots.positions = {};
    FORMATION_loadNames();
}

Vector3 FORMATION_slotPosition(const MatchPlayer& player)
{
    return positionOf(player);
}

static Vector3 placeAt(const MatchPlayer& player, PlayState state)
{
    const int team = player.team->index;
    switch (state)
    {
    case PlayState::kickOff:
        return restartSpot(team, FORMATION_slotOf(player).kickOff);
    case PlayState::cornerKick:
        return cornerSpot(team, FORMATION_slotOf(player));
    case PlayState::goalKick:
        return restartSpot(team, FORMATION_slotOf(player).goalKick);
    case PlayState::penaltyKick:
    case PlayState::shootoutKick:
        return positionOf(player);
    default:
        // Open play, throw-ins and free kicks end here. The position is computed from the current
        // reference point in one pure shape, so it can differ from the blended slot.
        return FORMATION_slotGridPosition(match().tactics.reference.points[team], player,
                                          shapeOf(team, match().tactics.attackingTeam));
    }
}

Vector3 FORMATION_slotTarget(const MatchPlayer& player, PlayState state)
{
    // The points are refreshed for the state the match is in, while the `state` argument only
    // selects the kind of position.
    TACTICS_updateReferencePoints(match().state.playState);
    const Vector3 place = placeAt(player, state);
    return state == PlayState::shootoutKick ? place : TEAM_keepTargetOnside(player, place);
}

static float scoreOf(const MatchPlayer& player, float depth)
{
    const PlayState state = match().state.playState;
    if (match().state.restartPlayer == player)
        return 0;
    // At these restarts the slots are rated against the given depth alone; otherwise the mean also
    // takes in the play's own position.
    return state == PlayState::throwIn || state == PlayState::cornerKick || state == PlayState::freeKick
               ? TACTICS_slotWeightDepth(positionOf(player), depth)
               : TACTICS_slotWeightMean(positionOf(player), depth);
}

PlayerRanking FORMATION_rankPlayers(int team, float depth)
{
    PlayerRanking ranking;
    std::size_t count = 0;
    for (const PlayerRef player : match().teams[team].onPitch())
    {
        // The ranking has room for outfield players only, so this one must be left out.
        if (player->slot == 0)
            continue;
        const float score = scoreOf(*player, depth);
        std::size_t place = count++;
        // An insertion sort, highest score first. The strict comparison keeps players with equal
        // scores in the order in which they were visited.
        for (; place > 0 && ranking.scores[place - 1] < score; place--)
        {
            ranking.players[place] = ranking.players[place - 1];
            ranking.scores[place] = ranking.scores[place - 1];
        }
        ranking.players[place] = player;
        ranking.scores[place] = score;
        // As the scores fall, the first `scoring` entries are exactly those above 0: scores of 0,
        // 1 and 0.5 are stored as 1, 0.5, 0 and give 2.
        ranking.scoring += score > 0;
    }
    return ranking;
}
