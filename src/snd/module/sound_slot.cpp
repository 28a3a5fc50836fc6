/*
 * Brings a sound slot to the state its program requests and forwards changed parameters to the
 * sound. SND_runSoundSlot compares the requested state with the current one, starts, pauses,
 * resumes or stops through the player that the list entry names, then polls a playing sound.
 * Players are looked up in a table by kind; the one for bank sounds is installed here and keeps
 * its state in the slot. Parameters go into the play options before a start and to the voice after
 * it, in both cases limited to what the receiver takes.
 */
#include "snd/module/sound_slot.h"

#include "snd/bank/bank.h"
#include "snd/voice/output.h"
#include "snd/voice/sound.h"
#include "snd/voice/voice.h"

std::int32_t SndSoundSlot::requested(SndParameter parameter, std::int32_t otherwise)
{
    // A slot lists only the parameters its program controls, so the caller supplies the value for
    // one that is missing.
    for (const SndSlotParameter& entry : parameters())
        if (entry.parameter == parameter)
            return entry.requested;
    return otherwise;
}

void SndSoundSlot::reset()
{
    // The state fields stay as they are. A sound that ended by itself therefore doesn't start
    // again while the program keeps requesting playing.
    player = kNoPlayer;
    if (times())
        *times() = {};
}

static std::uint8_t levelOf(std::int32_t value)
{
    // Maps 0 to 32767 onto 0 to 127; 16384 gives 64.
    return std::uint8_t(std::clamp(value, 0, 32767) / 256);
}
static std::uint16_t wordOf(std::int32_t value)
{
    // Saturates, where a bare conversion would turn 70000 into 4464.
    return std::uint16_t(std::clamp(value, 0, 65535));
}
static SndAngle elevationOf(std::int32_t value)
{
    return SndAngle(std::clamp(value, -16384, 16383));
}

void SND_applyParameter(SndPlayParams& options, SndParameter parameter, std::int32_t value)
{
    switch (parameter)
    {
    case SndParameter::pitch:
        options.pitch = wordOf(value);
        break;
    case SndParameter::tempo:
        options.tempo = wordOf(value);
        break;
    case SndParameter::volume:
        options.volume = levelOf(value);
        break;
    case SndParameter::azimuth:
        options.azimuth = SndAngle(value);
        break;
    case SndParameter::elevation:
        options.elevation = elevationOf(value);
        break;
    case SndParameter::effectSend:
        options.effectSend = levelOf(value);
        break;
    case SndParameter::lowPass:
        options.lowPass = wordOf(value);
        break;
    case SndParameter::highPass:
        options.highPass = wordOf(value);
        break;
    case SndParameter::playLevel:
        options.playLevel = levelOf(value);
        break;
    case SndParameter::count:
        break;
    }
}

static void applyToVoice(SndSoundSlot& slot, SndParameter parameter, std::int32_t value)
{
    const int voice = slot.playing;
    switch (parameter)
    {
    case SndParameter::pitch: // on top of the take's own tuning
        SND_setVoicePitchFactor(voice, value);
        break;
    case SndParameter::tempo:
        SND_setTempo(voice, wordOf(value));
        break;
    case SndParameter::volume:
        // Keeps the full resolution of the value, up to 32767 * 256 = 8388352, while the options
        // at the start take only a byte.
        SND_setFineVolume(voice, std::clamp(value, 0, 32767) * 256);
        break;
    case SndParameter::azimuth:
    case SndParameter::elevation:
        // The voice takes both angles in one call, so a change of either sends the other along, or
        // 0 if the slot doesn't list it.
        SND_setDirection(voice, SndAngle(slot.requested(SndParameter::azimuth, 0)),
                         elevationOf(slot.requested(SndParameter::elevation, 0)));
        break;
    case SndParameter::effectSend:
        SND_setParamByte(voice, levelOf(value));
        break;
    case SndParameter::lowPass:
        SND_setLowPassAll(voice, wordOf(value));
        break;
    case SndParameter::highPass:
        SND_setHighPassAll(voice, wordOf(value));
        break;
    case SndParameter::playLevel:
        SND_setPlayLevel(voice, levelOf(value));
        break;
    case SndParameter::count:
        break;
    }
}

namespace
{

class BankSoundPlayer : public SndPlayer
{
    int start(SndSoundSlot& slot, const SndSoundEntry& entry) override
    {
        SndPlayParams options{.effectSend = 0};
        for (SndSlotParameter& parameter : slot.parameters())
        {
            SND_applyParameter(options, parameter.parameter, parameter.requested);
            // The sound starts with these values, so the first poll has nothing to send again.
            parameter.applied = parameter.requested;
        }
        return SND_playBankSound(slot.module->bankNumbers[0], entry.first, options);
    }
    void stop(SndSoundSlot& slot) override { SND_stopVoice(slot.playing); }
    void pause(SndSoundSlot& slot) override
    {
        // The voice is kept rather than stopped, so that resume can bring it back by restoring
        // these two settings.
        SND_setVoiceVolume(slot.playing, 0);
        SND_setVoicePitchFactor(slot.playing, 0);
    }
    void resume(SndSoundSlot& slot) override
    {
        // Uses what is requested now, which may have changed during the pause. Other parameters
        // changed meanwhile follow with the next poll, since a paused slot isn't polled.
        applyToVoice(slot, SndParameter::pitch, slot.requested(SndParameter::pitch, kSndUnity));
        applyToVoice(slot, SndParameter::volume, slot.requested(SndParameter::volume, 32767));
    }
    bool poll(SndSoundSlot& slot) override
    {
        const int index = SND_checkVoice(slot.playing);
        if (index < 0)
        {
            slot.reset();
            return false;
        }
        for (SndSlotParameter& parameter : slot.parameters())
            if (std::exchange(parameter.applied, parameter.requested) != parameter.requested)
                applyToVoice(slot, parameter.parameter, parameter.requested);
        if (SndSlotTimes* const times = slot.times())
            *times = timesOf(index);
        return true;
    }

    static SndSlotTimes timesOf(int index)
    {
        const SndVoice& voice = SND_voice(index);
        const auto milliseconds = [&](int samples)
        { return std::int32_t(std::int64_t(samples) * 1000 / std::max(voice.rate, 1)); };
        const int position = SND_playPosition(voice);
        // A looping voice has no end and reports 0 remaining. At a rate of 48000, a length of
        // 96000 and a position of 24000 give 1500 and 500 ms.
        return {voice.loops ? 0 : milliseconds(voice.length - position), milliseconds(position)};
    }
};

} // namespace

static BankSoundPlayer s_bankSounds;
// The index is the player number of a list entry. Kinds without a player stay null until
// SND_setPlayer fills them.
static std::array<SndPlayer*, kSndPlayers> s_players = {&s_bankSounds};

void SND_setPlayer(int kind, SndPlayer* player)
{
    s_players[kind] = player;
}

static SndPlayer* playerOf(const SndSoundSlot& slot)
{
    // Null stands both for an idle slot and for a kind without a player, and callers treat the two
    // alike.
    return slot.player < 0 ? nullptr : s_players[slot.player];
}

void SND_stopSoundSlot(SndSoundSlot& slot)
{
    if (SndPlayer* const player = playerOf(slot))
        player->stop(slot);
    // Comes after the stop, because the player must still find the slot in use.
    slot.reset();
}

static void startSound(SndSoundSlot& slot)
{
    const SndSoundList& sounds = *slot.sounds;
    // Also keeps the clamp below valid, whose upper limit would be -1 for an empty list.
    if (sounds.count == 0)
        return;
    const SndSoundEntry& entry = sounds.entries()[std::clamp(slot.requestedEntry, 0, sounds.count - 1)];
    slot.player = std::int8_t(entry.player);
    SndPlayer* const player = playerOf(slot);
    // A missing player counts as a failed start, and either one leaves the slot idle again.
    slot.playing = player ? player->start(slot, entry) : -1;
    if (slot.playing < 0)
        slot.reset();
}

int SND_runSoundSlot(SndSoundSlot& slot)
{
    using State = SndSoundSlot::State;
    const auto wanted = State(std::clamp(slot.requestedState, 0, int(State::paused)));
    SndPlayer* player = playerOf(slot);
    // Acts on a change of state only. Pausing a slot without a player just records the state. If a
    // sound ended and the program then goes from playing to paused and back, previousState still
    // says playing, so nothing starts until it has asked for stopped; from stopped through paused
    // to playing, the sound does start.
    if (wanted != slot.state)
    {
        if (wanted == State::stopped)
            SND_stopSoundSlot(slot);
        else if (wanted == State::paused && player)
            player->pause(slot);
        else if (wanted == State::playing && player)
            player->resume(slot);
        else if (wanted == State::playing &&
                 !(slot.state == State::paused && slot.previousState == State::playing))
            startSound(slot); // unless it ended while it was paused
        slot.previousState = slot.state;
        slot.state = wanted;
        // Looked up again, because the stop clears the slot's player and a start sets it.
        player = playerOf(slot);
    }
    if (!player)
        return 0;
    // A sound started above is polled in the same run already. The result is 1 while it plays, 0
    // once it has ended and 2 while it is paused.
    return wanted == State::playing ? player->poll(slot) : int(wanted);
}
