/*
 * Moves a ball along a script of keys and events. After begin(), each update advances the script's
 * time, ends a hold that has run out, reads the script for the frames just passed if the ball is
 * free, and then takes the position from the flight path, the carrying sequence or the actor's
 * hand. Keys and contacts change the path, while holds change the mode.
 */
#include "anim/scene/ball_prop.h"

#include "anim/actor/actor.h"
#include "anim/bank/bank.h"

namespace Animation
{

// Returns the accepted entry with the greatest frame in [from, to), or null.
template<class Entry, class Accepts>
static const Entry* latestBetween(const std::vector<Entry>& entries, std::int16_t Entry::*frame, float from,
                                  float to, Accepts accepts)
{
    // Counting `from` but not `to` lets successive updates meet each frame number once. Among
    // entries of the same frame the first wins.
    const Entry* latest = nullptr;
    for (const Entry& entry : entries)
        if (accepts(entry) && from <= entry.*frame && entry.*frame < to &&
            (!latest || entry.*frame > latest->*frame))
            latest = &entry;
    return latest;
}

void BallProp::begin(const BankItem2& script, const Staging& staging, const PropDragConstants& constants)
{
    m_script = &script;
    m_staging = staging;
    m_time = staging.time;
    m_path.constants = constants;
    m_path.spin = 0;
    placeAt(staging.keys.origin);
}

void BallProp::placeAt(Vector3 point)
{
    m_mode = Mode::free;
    m_releaseDelay = 0;
    m_position = point;
    ANIM_computePropPath(m_path, point, {});
}

void BallProp::update(float frames, const Actor& actor)
{
    if (!m_script)
        return;
    const float before = std::exchange(m_time, m_time + frames);
    // A release leaves the ball at rest where it was last held and sets the mode to free, so the
    // script is read again in this same update and a new hold can follow at once. Keys and events
    // that passed during the hold are skipped.
    if (m_mode != Mode::free && (m_releaseDelay -= frames) <= 0)
        placeAt(m_position);
    if (m_mode == Mode::free)
        runScript(before, m_time);

    constexpr Vector3 kToCentre = {0, kPropBallRadius, 0};
    switch (m_mode)
    {
    case Mode::free:
        ANIM_advancePropPath(m_path, frames);
        m_position = ANIM_samplePropPathPosition(m_path);
        break;
    case Mode::heldBySequence:
    {
        const Sequence& carrier = *m_script->bank->getSequence(m_script->heldSequence);
        // The script's time is also the carrier's time. Past the carrier's end the ball stays at
        // its last point.
        const Vector3 ball =
            carrier.getSecondPointPosition(std::min(m_time, carrier.length()), m_staging.keys.mirror);
        m_position = ScenePlacement{m_staging.heldBase, m_staging.heldFacing}.place(ball) - kToCentre;
        break;
    }
    case Mode::heldByHand:
        m_position = actor.getBoneWorldPosition(m_hand.bone, m_hand.point).position - kToCentre;
        break;
    }
}

// Of several things that happen in one update only one acts: a key, or else the event of the lowest kind.
void BallProp::runScript(float from, float to)
{
    if (const auto* key = latestBetween(m_script->keys, &BankItem2::Key::keyFrame, from, to,
                                        [](const auto&) { return true; }))
        return goToKey(*key);
    const auto latest = [&](EventKind kind)
    {
        return latestBetween(m_script->events, &SequenceEvent::frame, from, to,
                             [kind](const SequenceEvent& event) { return event.kind == kind; });
    };
    if (const SequenceEvent* const event = latest(EventKind::ballCarried))
        return hold(Mode::heldBySequence, *event, to);
    for (const EventKind kind : {EventKind::ballPath, EventKind::ballKick})
        if (const SequenceEvent* const event = latest(kind))
            return meetBody(*event);
    for (const EventKind kind : {EventKind::ballInHand, EventKind::ballInOtherHand})
        if (const SequenceEvent* const event = latest(kind))
        {
            m_hand = EVENT_handHold(*event, m_staging.keys.mirror);
            return hold(Mode::heldByHand, *event, to);
        }
}

void BallProp::goToKey(const BankItem2::Key& key)
{
    const Vector3 target = m_staging.keys.place(MATCHMATH_fromHeading(key.angle, key.distance, key.height));
    const int frames = key.endFrame - key.keyFrame;
    // The flight is solved to last from the key to its end frame: 30 to 55 gives 25 frames. When
    // there is no solution, the ball jumps to the target and rests there.
    if (!(key.lob ? ANIM_solveAirKick(m_path, target, frames) : ANIM_solveGroundPass(m_path, target, frames)))
        placeAt(target);
}

void BallProp::hold(Mode mode, const SequenceEvent& event, float now)
{
    m_mode = mode;
    // Counts from the event's frame, or from one frame before the update's end if that is later.
    // For an event from 10 to 20, an update from 8 to 12 gives 20 - 11 = 9 frames; one from 10 to
    // 11 gives 10.
    m_releaseDelay = event.lastFrame - std::max(float(event.frame), now - 1);
}

void BallProp::meetBody(const SequenceEvent& event)
{
    // These are directions, so they are turned with the staging but not moved to its origin.
    const auto staged = [&](const float(&xyz)[3]) { return m_staging.keys.turn({xyz[0], xyz[1], xyz[2]}); };
    const PropContact contact{staged(event.part.normal), staged(event.part.direction) * event.part.speed,
                              event.part.restitution, event.part.grip};
    if (event.kind == EventKind::ballKick)
        ANIM_propPlaneResponse(m_path, contact);
    else
        ANIM_propSpinResponse(m_path, contact);
}

} // namespace Animation
