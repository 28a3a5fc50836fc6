#include "match/body/ball_control_moves.h"

#include "match/body/dribble_tables.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace Animation
{

namespace
{

// Each list has the feints for a turn to the left, then those for a turn to the right.
constexpr FeintId kFakeShots[] = {FeintId::fakeShotLeft, FeintId::fakeShotRight};
constexpr FeintId kNutmegs[] = {FeintId::nutmegLeft, FeintId::nutmegRight};
constexpr FeintId kWingNutmegs[] = {FeintId::largeNutmegLeft, FeintId::nutmegLeft, FeintId::largeNutmegRight,
                                    FeintId::nutmegRight};
constexpr FeintId kTurningFeints[] = {
    FeintId::fakeLeft,       FeintId::rollCutLeft, FeintId::basicCut2Left, FeintId::basicCut1Left,
    FeintId::spinLeft,       FeintId::fakeRight,   FeintId::rollCutRight,  FeintId::basicCut2Right,
    FeintId::basicCut1Right, FeintId::spinRight};

using FeintIds = std::span<const FeintId>;

// Whom a feint can be played against.
enum class FeintVictim
{
    anyOpponent,
    closingDefender, // one who closes the dribbler down and can react with his part of the feint
};

int ballSkillOf(const MatchPlayer& player)
{
    return (PLAYER_getAttribute(player, Attribute::ballControl) +
            PLAYER_getAttribute(player, Attribute::dribbling)) /
           2;
}

FeintIds feintsToSide(FeintIds both, float turn)
{
    return turn < 0 ? both.last(both.size() / 2) : both.first(both.size() / 2);
}

PlayerRef ANIM_moveFitsOpponent(const MatchPlayer& player, const Feint& feint, FeintVictim victim)
{
    constexpr float kFacingTolerance = 1 / 12.0f;
    const bool reacts = victim == FeintVictim::closingDefender;
    if (!reacts && std::ranges::count(kWingNutmegs, feint.id))
        return nullptr;
    const Vector3 spot = ANIM_getOpponentSpot(player, feint);
    const float range = MATCHMATH_feetToUnits(reacts ? feint.reactRange : feint.actRange);
    for (const PlayerRef opponent : player.team->opponent->onPitch())
    {
        const Vector3 offset = spot - PLAYER_getPosition(*opponent);
        if (std::abs(offset.x) > range || std::abs(offset.z) > range)
            continue;
        const float turn = PLAYER_getFacing(*opponent) - PLAYER_getFacing(player);
        if (!reacts || (opponent->task == Task::organicDefence &&
                        MATCHMATH_absWrapTurn(turn - feint.partnerTurn) <= kFacingTolerance))
            return opponent;
    }
    return nullptr;
}

// Draws one of the feints whose level lies in the range and that fit an opponent.
BallControlChoice ANIM_gatherFittingMoves(const MatchPlayer& player, FeintIds ids, int lowestLevel,
                                          int highestLevel, FeintVictim victim)
{
    std::array<BallControlChoice, std::size(kTurningFeints) / 2> fitting;
    std::size_t count = 0;
    for (const FeintId id : ids)
        if (const Feint* feint = ANIM_findMoveEntry(id);
            feint && feint->level >= lowestLevel && feint->level <= highestLevel)
            if (const PlayerRef opponent = ANIM_moveFitsOpponent(player, *feint, victim))
                fitting[count++] = {feint, opponent};
    return count ? fitting[std::size_t(RAND_next16()) % count] : BallControlChoice();
}

const Feint* ANIM_pickMoveById(FeintIds ids)
{
    return ANIM_findMoveEntry(ids[std::size_t(RAND_next16()) % ids.size()]);
}

} // namespace

BallControlChoice ANIM_chooseBallControlMove(const MatchPlayer& player, float turn, bool fallback,
                                             FeintId kind)
{
    constexpr int kSkillForLevel1 = 70, kSkillForLevel2 = 90;
    constexpr float kStraight = 1 / 24.0f;
    const int skill = ballSkillOf(player);
    int level = skill > kSkillForLevel2 ? 2 : skill > kSkillForLevel1 ? 1 : 0;

    if (player.controller && std::ranges::count(kFakeShots, kind))
    {
        const FeintIds ids = feintsToSide(kFakeShots, turn);
        const BallControlChoice choice =
            ANIM_gatherFittingMoves(player, ids, level, level, FeintVictim::anyOpponent);
        return choice.feint || !fallback ? choice : BallControlChoice{ANIM_pickMoveById(ids)};
    }

    FeintIds ids = feintsToSide(kTurningFeints, turn);
    if (std::abs(turn) < kStraight)
    {
        const AttackZone zone = ANIM_pitchZone(player);
        const bool onWing = zone == AttackZone::leftWing || zone == AttackZone::rightWing;
        ids = onWing ? feintsToSide(kWingNutmegs, turn) : feintsToSide(kNutmegs, turn);
    }
    else if (level == 2 && RAND_next16() % 100 > 50)
        level = 1;
    const BallControlChoice choice =
        ANIM_gatherFittingMoves(player, ids, level, level, FeintVictim::closingDefender);
    if (choice.feint || !fallback)
        return choice;
    return {ANIM_gatherFittingMoves(player, ids, 0, level, FeintVictim::closingDefender).feint};
}

const Sequence* ANIM_fakeCutGroup(const MatchPlayer& player, float turn)
{
    constexpr int kSkillForBetterCut = 85;
    const DribbleTables::SkilledVariant& cut = ANIM_getDribbleTables().basicCuts[turn > 0 ? 0 : 1];
    return ballSkillOf(player) > kSkillForBetterCut ? cut.skilled : cut.plain;
}

Vector3 ANIM_getOpponentSpot(const MatchPlayer& player, const Feint& feint)
{
    const float facing = PLAYER_getFacing(player);
    return PLANE_offset(ANIM_getContactStart(*feint.sequence->findEvent(EventKind::ballContact), facing),
                        feint.partnerOffset.distance, facing + feint.partnerOffset.heading);
}

AttackZone ANIM_pitchZone(const MatchPlayer& player)
{
    constexpr float kCentreHalfWidth =
        (PitchModel::kPenaltyAreaHalfWidth + PitchModel::kGoalAreaHalfWidth) / 2;
    constexpr float kOwnHalfMargin = 160, kBeforeGoalMargin = 32;
    const PitchModel& pitch = match().pitch;
    // Turned so that the team attacks towards +z; +x is then on its left.
    const Vector3 at = PLAYER_getPosition(player) * (player.team->defendedEnd == 0 ? 1.0f : -1.0f);
    if (at.z < -kOwnHalfMargin)
        return AttackZone::ownHalf;
    if (std::abs(at.x) < kCentreHalfWidth)
        return at.z > pitch.halfLength - PitchModel::kPenaltyAreaDepth - kBeforeGoalMargin
                   ? AttackZone::beforeGoal
                   : AttackZone::centre;
    if (at.z > pitch.halfLength - PitchModel::kPenaltySpotDistance)
        return at.x > 0 ? AttackZone::leftCorner : AttackZone::rightCorner;
    return at.x > 0 ? AttackZone::leftWing : AttackZone::rightWing;
}

} // namespace Animation
