#include "ai/player/receive/feints.h"

#include "ai/player/receive/receive_plan.h"
#include "ai/player/tackle/duel_moves.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

struct FeintRow
{
    std::string_view name; // of the defender's move; the dribbler's is the second of its chain
    float side;
    int level;
    bool nutmeg = false;
};

// In the order of FeintId.
constexpr FeintRow kFeintRows[] = {
    {"FAKE_45_L", -0.25f, 1},
    {"FAKE_45_R", 0.25f, 1},
    {"FAKE_45_BASIC_CUT_2_L", -0.25f, 0},
    {"FAKE_45_BASIC_CUT_2_R", 0.25f, 0},
    {"FAKE_90_SPIN_L", 0.25f, 2},
    {"FAKE_90_SPIN_R", -0.25f, 2},
    {"FAKE_45_BASIC_CUT_1_L", 0.25f, 0},
    {"FAKE_45_BASIC_CUT_1_R", -0.25f, 0},
    {"FAKE_0_NUTMEG_L", 0.25f, 2, true},
    {"FAKE_0_NUTMEG_R", -0.25f, 2, true},
    {"FAKE_45_ROLL_CUT_2_L", 0.25f, 1},
    {"FAKE_45_ROLL_CUT_2_R", -0.25f, 1},
    {"FAKE_0_LARGE_NUTMEG_L", 0.25f, 1, true},
    {"FAKE_0_LARGE_NUTMEG_R", -0.25f, 1, true},
    {"FAKE_135_CROSS_L", 0.25f, 1},
    {"FAKE_135_CROSS_R", -0.25f, 1},
    {"FAKE_45_SHOT_L_1", 0.25f, 1},
    {"FAKE_45_SHOT_R_1", 0.25f, 1},
};

void FEINT_add(FeintId id, const FeintRow& row)
{
    const Animation::Sequence* const reaction = Animation::ANIM_findSequence(row.name);
    const Animation::Sequence* const feint = reaction ? DUEL_chainEntry(*reaction, 1) : nullptr;
    if (!feint || !feint->findEvent(Animation::EventKind::ballContact))
        return;
    const std::span<const Animation::ItemLink> exits = DUEL_exitLinks(*reaction);
    AI_feintTable().push_back(
        {.id = id,
         .sequence = feint,
         .partner = reaction,
         .partnerExitFrame = exits.empty() ? int(reaction->length()) : exits.front().time,
         .partnerOffset = feint->bank->getDisplacementBetween(feint->id, reaction->id),
         .partnerTurn = MATCHMATH_wrapTurn(feint->bank->getTurnBetween(feint->id, reaction->id)),
         .side = row.side,
         .level = row.level,
         .reactRange = VAR_getfloat(row.nutmeg ? "NUTMEG_RANGE_REACT" : "DEKE_RANGE_REACT"),
         .actRange = VAR_getfloat(row.nutmeg ? "NUTMEG_RANGE_ACT" : "DEKE_RANGE_ACT")});
}

} // namespace

void AI_loadFeintTuning()
{
    AI_feintTable().clear();
    for (std::size_t row = 0; row < std::size(kFeintRows); row++)
        FEINT_add(FeintId(row + 1), kFeintRows[row]);
}

std::vector<Feint>& AI_feintTable()
{
    static std::vector<Feint> s_feints;
    return s_feints;
}

const Feint* ANIM_findMoveEntry(FeintId id)
{
    const auto found = std::ranges::find(AI_feintTable(), id, &Feint::id);
    return found != AI_feintTable().end() ? &*found : nullptr;
}

void AI_scheduleFeintCue(const Feint& feint, MatchPlayer& dribbler, const MatchPlayer& defender,
                         float defenderFacing)
{
    if (dribbler.task != Task::receiveBall)
        return;
    const int now = match().state.clock.frame;
    AITASK_data<ReceivePlan>(dribbler).feint = {.active = true,
                                                .entry = feint.id,
                                                .frame = now + feint.partnerExitFrame,
                                                .startFrame = now,
                                                .direction = defenderFacing,
                                                .defender = defender,
                                                .retime = false,
                                                .defenderBeaten = bool(RAND_next16() & 1)};
}

bool AI_defenderBeaten(const MatchPlayer& dribbler)
{
    const ReceivePlan* const plan = AI_receivePlan(dribbler);
    return plan && plan->feint.defenderBeaten;
}

bool AI_feintFollowedByStick(MatchPlayer& dribbler, ControllerRef defender)
{
    constexpr int kWindow = 100;
    constexpr float kTolerance = 0.125f;
    ReceivePlan* const plan = AI_receivePlan(dribbler);
    const Feint* const feint = plan ? ANIM_findMoveEntry(plan->feint.entry) : nullptr;
    const std::optional<float> stick = CONTROL_getRunDirection(defender);
    if (!feint || !stick || DUEL_now() > plan->feint.startFrame + kWindow ||
        MATCHMATH_absWrapTurn(*stick - plan->feint.direction - feint->side) > kTolerance)
        return false;
    return plan->feint.defenderBeaten = true;
}

bool AI_feintBeatsDefender(MatchPlayer& dribbler)
{
    constexpr int kEvenChance = 50, kRecentFrames = 300, kRecentBonus = 20;
    const MatchPlayerAttributes& skills =
        TEAMSHEET_store().attributes[dribbler.team->index][dribbler.sheetIndex];
    const int chance = kEvenChance + skills[std::size_t(Attribute::tackling)] -
                       skills[std::size_t(Attribute::ballControl)] +
                       (DUEL_now() - dribbler.lastFeintFrame < kRecentFrames ? kRecentBonus : 0);
    if (ReceivePlan* plan = AI_receivePlan(dribbler))
        plan->feint.defenderBeaten = true;
    return RAND_next16() % 100 < chance;
}
