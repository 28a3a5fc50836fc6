#include "match/officials/signals.h"

#include "anim/match_animation.h"

void OFFICIAL_playSignal(Animation::VORNActor& actor, std::string_view move, float heading, bool mirrored)
{
    constexpr float blendFrames = 8;
    if (const Animation::Sequence* sequence = Animation::ANIM_findSequence(move))
        actor.playSequence(*sequence, heading, blendFrames, {.mirror = mirrored});
}

void OFFICIAL_jumpToTarget(Animation::VORNActor& actor, float heading)
{
    if (const Animation::BankItem* locomotion = Animation::MOVEGROUP_find("PHASE_MOVEGROUP"))
        actor.playMoveGroup(*locomotion, 0);
    actor.resetDampers();
    actor.setPosition(actor.getMoveTarget());
    actor.setFacing(heading);
}
