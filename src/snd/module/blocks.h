// The operand blocks of the service routines (services.h), as they lie in a module's records, and the tables
// that blocks refer to. "Distance" is the number of bytes from a block's start to an input word elsewhere in
// the record.
#pragma once

#include "snd/core/events.h"

namespace SndBlocks
{

using Word = std::int32_t;

// Signed bytes, 16-bit or 32-bit words, between which the routine interpolates.
struct Curve
{
    enum class Type : std::uint8_t
    {
        longs,
        bytes,
        words
    };
    Type type;
    std::byte unused;
    std::uint16_t count;
    Word lowest, highest; // of the input
    float scale;          // elements for each unit of the input
    const std::byte* elements() const { return reinterpret_cast<const std::byte*>(this + 1); }
};
static_assert(sizeof(Curve) == 16);

struct Weights
{
    std::byte unused[16];
    const std::int8_t* percent() const { return reinterpret_cast<const std::int8_t*>(this + 1); }
};

struct Values
{
    std::uint8_t count;
    std::byte unused[3];
    std::span<Word> values() { return {reinterpret_cast<Word*>(this + 1), count}; }
};

struct PairBlock
{
    Word a, b;
};

// The parameters that a message or an event is given. When they are clamped, their ranges lie before them.
struct ClampedValues
{
    std::uint8_t isClamped, count;
    std::byte unused[2];

    Word* words() { return reinterpret_cast<Word*>(this + 1) + (isClamped ? 2 * count : 0); }
    // Returns the words that follow the first `others` words.
    std::span<const Word> clamp(std::size_t others)
    {
        const std::span<Word> values(words() + others, count);
        const Word* range = reinterpret_cast<Word*>(this + 1);
        for (std::size_t i = 0; isClamped && i < values.size(); ++i, range += 2)
            values[i] = std::min(std::max(values[i], range[0]), range[1]);
        return values;
    }
};

struct MessageBlock
{
    SndHandle message;
    ClampedValues parameters; // behind a trigger word
};

struct CounterBlock
{
    Word low, high, value;
    std::int8_t step;
    std::byte unused[3];
    Word enable, input;
};

struct RandomBlock
{
    Word base, range, value, enable;
};

struct ShuffleBlock
{
    std::uint16_t trigger; // the distance to this word
    std::uint8_t elementSize, wrapped;
    Word base;
    std::uint16_t position, count;
    Word value;
};

struct ChoiceBlock
{
    Ref<const Weights> table;
    Word base, count, value, enable;
};

struct RangeBlock
{
    Word onLow, onHigh, offLow, offHigh;
    std::uint8_t state, edge;
    std::byte unused[2];
    Word input;
};

struct TimerBlock
{
    float elapsed;
    std::uint8_t done;
    std::byte unused[3];
    Word restart, duration;
};

struct FirstActiveBlock
{
    std::uint16_t flags; // the distance to the first
    std::uint8_t count;
    std::byte unused;
    Word value;
    Word* values() { return &value + 1; }
};

struct EnvelopeSegment
{
    float time, level;
};
struct EnvelopeBlock
{
    std::uint16_t gate; // the distance to this word
    std::uint8_t previousGate, segment;
    float remaining, step, value;
    std::uint8_t count;
    std::byte unused;
    std::int16_t releaseSegment;
    float startValue;
    EnvelopeSegment* segments() { return reinterpret_cast<EnvelopeSegment*>(this + 1); }
};

struct CurveBlock
{
    Ref<const Curve> curve;
    Word lastInput, output, input;
};

struct DelayBlock
{
    std::uint16_t input; // the distance to this word; the delay in ms follows it
    std::uint16_t length, writeIndex, readIndex;
    Word lastDelay;
    Word* line() { return &lastDelay + 1; }
};

struct SelectBlock
{
    std::uint8_t count;
    std::byte unused[3];
    Word index;
    Word* values() { return &index + 1; }
};

struct RouteBlock
{
    std::uint8_t count;
    std::byte unused;
    std::int16_t current;
    Word requested, value;
    Word& output(int number) { return (&value)[number]; } // from 1
};

struct ScaledBlock
{
    std::uint8_t count;
    std::byte unused[3];
    float scale;
    std::span<Word> values() { return {reinterpret_cast<Word*>(this + 1), count}; }
};

struct OscillatorBlock
{
    enum class Wave : std::uint8_t
    {
        sine,
        square,
        saw
        // All others are triangles.
    };
    Wave wave;
    std::byte unused[3];
    float phase;
    Word period, amplitude;
};

struct GlideBlock
{
    float current, step;
    Word lastTarget, lastTime, time, rate, target; // a rate of 4096 is 1
};

struct LimitedSumBlock
{
    std::uint8_t count;
    std::byte unused[3];
    Word limit;
    std::span<Word> values() { return {&limit + 1, count}; }
};

struct BoundBlock
{
    Word bound, a, b;
};

struct ThreeBlock
{
    float a;
    Word b, c;
};

struct InstanceBlock
{
    SndHandle event;
    Ref<SndInstance> instance;
    ClampedValues parameters; // behind the words that start and stop it
};

struct VariableBlock
{
    SndHandle variable;
    Word low, high, lastInput, input;
};

} // namespace SndBlocks
