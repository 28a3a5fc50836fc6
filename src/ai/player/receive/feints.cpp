#include "ai/player/receive/feints.h"

#include "ai/player/receive/receive_plan.h"
#include "match/core/match.h"
#include "system/random.h"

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
