// A sound slot plays one sound at a time out of a list, in whatever state its program asks for, and passes on
// the parameters that the program changes. Players do the work: one for bank sounds, two for streams.
#pragma once

#include "snd/core/play_params.h"
#include "snd/module/image.h"

// What a program can control. Volumes, sends and levels are 0 to 32767, pitch and tempo 4096 for 1, cutoffs
// in Hz.
enum class SndParameter : std::uint8_t
{
    pitch,
    tempo,
    volume,
    azimuth,
    elevation,
    effectSend,
    lowPass,
    highPass,
    playLevel,
    count
};

struct SndSoundEntry
{
    std::uint8_t player;
    std::uint8_t priority; // of a stream
    std::byte unused[2];
    std::int32_t first, second; // the sound's number in the bank; or offsets in the stream file
};
static_assert(sizeof(SndSoundEntry) == 12);

struct SndSoundList
{
    std::int32_t count;
    const SndSoundEntry* entries() const { return reinterpret_cast<const SndSoundEntry*>(this + 1); }
};

struct SndSlotParameter
{
    SndParameter parameter;
    std::byte unused[3];
    std::int32_t applied, requested;
};
static_assert(sizeof(SndSlotParameter) == 12);

struct SndSlotTimes
{
    std::int32_t remaining, position; // ms
};

struct SndSoundSlot
{
    enum class State : std::int8_t
    {
        stopped,
        playing,
        paused
    };
    static constexpr std::int8_t kNoPlayer = -1;

    Ref<SndModuleImage> module;
    Ref<const SndSoundList> sounds;
    std::int32_t playing; // the player's handle
    State state, previousState;
    std::uint8_t parameterCount;
    std::uint8_t reportsTimes; // an SndSlotTimes follows the parameters
    std::int8_t player;
    std::byte unused[3];
    std::int32_t requestedEntry, requestedState;

    std::span<SndSlotParameter> parameters()
    {
        return {reinterpret_cast<SndSlotParameter*>(this + 1), parameterCount};
    }
    SndSlotTimes* times()
    {
        return reportsTimes ? reinterpret_cast<SndSlotTimes*>(parameters().data() + parameterCount) : nullptr;
    }
    std::int32_t requested(SndParameter parameter, std::int32_t otherwise);
    void reset();
};
static_assert(sizeof(SndSoundSlot) == 28);

// Plays sounds of one kind for the slots. Calls come with the mixer lock held.
class SndPlayer
{
public:
    virtual int start(SndSoundSlot& slot, const SndSoundEntry& entry) = 0; // a handle, or an error
    virtual void stop(SndSoundSlot& slot) = 0;
    virtual void pause(SndSoundSlot& slot) = 0;
    virtual void resume(SndSoundSlot& slot) = 0;
    // Passes on changed parameters. False when the sound has ended; the slot is reset then.
    virtual bool poll(SndSoundSlot& slot) = 0;

protected:
    ~SndPlayer() = default;
};
// Bank sounds are player 0. The streams' players are 1 (once) and 2 (an intro, then a loop).
inline constexpr int kSndPlayers = 3;
void SND_setPlayer(int kind, SndPlayer* player); // null: sounds of the kind don't start

int SND_runSoundSlot(SndSoundSlot& slot); // 0 when nothing plays
void SND_stopSoundSlot(SndSoundSlot& slot);
// Puts a parameter where a sound that is about to start finds it.
void SND_applyParameter(SndPlayParams& options, SndParameter parameter, std::int32_t value);
