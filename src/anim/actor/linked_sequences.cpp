/*
 * Starts the leader's sequence, then goes down its chain: each further actor starts the next
 * sequence and slides to the place that the bank's layout gives him relative to the leader. The
 * list must not be empty, and its first actor must not be null.
 */
#include "anim/actor/linked_sequences.h"

#include "anim/bank/bank.h"

namespace Animation
{

void ANIM_playLinkedSequences(std::span<VORNActor* const> actors, const Sequence& first,
                              const LinkedPlayback& playback)
{
    const SequenceBank& bank = *first.bank;
    VORNActor& leader = *actors.front();
    const auto play = [&](VORNActor& actor, const Sequence& sequence, float facing)
    { actor.playSequence(sequence, facing, playback.blend, {.mirror = playback.mirror}, playback.followUp); };
    if (!playback.skipFirst)
        play(leader, first, leader.getFacing());

    const float side = playback.mirror ? -1 : 1;
    for (std::size_t i = 1; i < actors.size() && actors[i]; i++)
    {
        const BankItem* const part = bank.getChainEntry(first.id, i);
        if (!part || part->type != ItemType::sequence)
            return;
        VORNActor& actor = *actors[i];
        // With the leader facing 0.25 and a layout heading of 0.1, the place lies at heading 0.35,
        // or at 0.15 when mirrored. `offset` is added as it is, neither turned nor mirrored.
        const PlaneHeading layout = bank.getDisplacementBetween(first.id, part->id);
        const Vector3 place =
            PLANE_offset(leader.getPosition(), layout.distance, leader.getFacing() + side * layout.heading);
        const Vector3 correction = place - actor.getPosition() + playback.offset;

        // The move fades in from a dribbler's present stride or touch, without the dribble's own cross-fade.
        actor.setNodeAtOnce(actor.currentNode().copyDominantInput());
        play(actor, static_cast<const Sequence&>(*part),
             MATCHMATH_wrapTurn(leader.getFacing() + side * bank.getTurnBetween(first.id, part->id)));
        actor.setPositionCorrection(correction.x, correction.z, playback.correctionFrames);
    }
}

} // namespace Animation
