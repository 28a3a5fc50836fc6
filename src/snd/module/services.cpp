/*
 * Runs one step of a module program's routine: SND_runService picks the function by number and
 * reads the operand block as the type that belongs to it. Routines with a memory keep it in the
 * block, so the same block has to come back on the next run and nothing is shared between two
 * blocks. Integer results are mostly computed in 64 bits and wrapped to 32, while float results
 * are clamped and rounded. Times advance by the control period of the output configuration per
 * run.
 */
#include "snd/module/services.h"

#include "snd/core/config.h"
#include "snd/core/library.h"
#include "snd/module/blocks.h"
#include "snd/module/module.h"
#include "snd/module/sound_slot.h"
#include "system/angle.h"

using namespace SndBlocks;

static float period()
{
    return SND_outputConfig().controlPeriod;
}

// Clamps before converting, because a float outside the range of Word has no defined conversion.
// In the default rounding mode halves go to the even neighbour, so 2.5 gives 2 and 3.5 gives 4.
static Word round(float value)
{
    constexpr float kLimit = 2147483520.0f; // the largest below 2^31
    return Word(std::nearbyint(std::clamp(value, -kLimit, kLimit)));
}

// The distance counts bytes from the start of the block and is unsigned, so the operand may lie
// elsewhere in the record but not before the block.
template<class Block>
static Word& at(Block& block, std::uint16_t distance)
{
    return *reinterpret_cast<Word*>(reinterpret_cast<std::byte*>(&block) + distance);
}

// Keeps the low 32 bits: 2147483647 + 1 becomes -2147483648. Callers compute in 64 bits first,
// since signed overflow in 32 would be undefined.
static Word wrap(std::int64_t value)
{
    return Word(value);
}

static Word runMessage(MessageBlock& block)
{
    const auto parameters = block.parameters.clamp(1);
    // The first parameter word doubles as the trigger; while it stays nonzero, the message is
    // posted again on every run.
    if (block.parameters.words()[0] != 0)
        SND_postMessage(block.message, parameters);
    return 0;
}

static Word runCounter(CounterBlock& block)
{
    // An input inside the limits is passed straight through and not stored, so counting later goes
    // on from the old value.
    if (block.input >= block.low && block.input <= block.high)
        return block.input;
    if (block.enable > 0)
    {
        block.value = wrap(std::int64_t(block.value) + block.step);
        // Leaving the range jumps to the opposite limit without carrying the excess over: with
        // limits 0 and 7, a value of 6 and a step of 3 give 0, not 1.
        if (block.value > block.high)
            block.value = block.low;
        else if (block.value < block.low)
            block.value = block.high;
    }
    return block.value;
}

static Word draw(std::uint32_t range)
{
    // The result lies in 0 to range - 1. An empty range gives 0 instead of a division by zero.
    return range ? Word(SND_random() % range) : 0;
}

static Word runRandom(RandomBlock& block)
{
    // A base of 10 and a range of 5 draw from 10 to 14. While disabled, the last draw is returned.
    if (block.enable)
        block.value = wrap(std::int64_t(block.base) + draw(std::uint32_t(block.range)));
    return block.value;
}

template<class Element>
static Word drawElement(ShuffleBlock& block)
{
    Element* const elements = reinterpret_cast<Element*>(&block + 1);
    // Elements before position are already used in this round. Right after a round wrapped is 1
    // and leaves out the last element, which is the one just played: with 4 elements the first
    // draw picks from indices 0 to 2, the second from 1 to 3. The minimum of 1 lets a list of one
    // element repeat.
    const std::uint32_t rest = std::uint32_t(std::max(block.count - block.wrapped - block.position, 1));
    const std::size_t drawn = block.position + std::size_t(draw(rest));
    // Moves the drawn element into the used part, so the rest of the round can't draw it again.
    std::swap(elements[drawn], elements[block.position]);
    return elements[block.position];
}

// One step of a shuffle. The element played last can't be the first of the next round.
static Word runShuffle(ShuffleBlock& block)
{
    if (!at(block, block.trigger))
        return block.value;
    const Word element =
        block.elementSize == 1 ? drawElement<std::uint8_t>(block) : drawElement<std::uint16_t>(block);
    block.value = wrap(std::int64_t(block.base) + element);
    // Set for the first draw of the next round only; that draw evaluates this again and clears it,
    // unless the list has a single element.
    block.wrapped = ++block.position == block.count;
    if (block.wrapped)
        block.position = 0;
    return block.value;
}

static Word runChoice(ChoiceBlock& block)
{
    if (!block.enable)
        return block.value;
    const Word drawn = draw(100);
    Word sum = 0;
    // Finds the slice of the running sum that holds the draw. With 20, 30 and 50 percent, a draw
    // of 20 is not below the first sum of 20 but is below 50, so the result is base + 1. If the
    // percentages add up to less than 100, a draw beyond them keeps the previous value.
    for (Word i = 0; i < block.count; ++i)
        if ((sum += block.table->percent()[i]) > drawn)
            return block.value = wrap(std::int64_t(block.base) + i);
    return block.value;
}

static Word runRange(RangeBlock& block)
{
    // Two windows give hysteresis: after firing once, the trigger stays quiet until the input has
    // been in the off window. With on 80 to 100 and off 0 to 50, the inputs 90, 60, 90, 40, 90
    // give 1, 0, 0, 0, 1.
    const bool enters = block.input >= block.onLow && block.input <= block.onHigh;
    if (enters && !block.state)
        return block.state = block.edge = 1;
    block.edge = 0;
    if (block.input >= block.offLow && block.input <= block.offHigh)
        block.state = 0;
    return 0;
}

static Word runTimer(TimerBlock& block)
{
    if (block.restart)
        block.elapsed = 0;
    // A negative elapsed time marks a timer that has finished and waits for a restart.
    if (block.elapsed < 0)
        return 0;
    // Compares before adding the period, so a duration of 0 is done on the very run that restarts
    // it. With a duration of 1 and a period of 0.25, the fifth run returns 1, counting the restart
    // as the first.
    block.done = float(block.duration) <= block.elapsed;
    block.elapsed = block.done ? -1 : block.elapsed + period();
    return block.done;
}

static Word runFirstActive(FirstActiveBlock& block)
{
    const Word* const flags = &at(block, block.flags);
    // The lowest index wins when several flags are set.
    for (int i = 0; i < block.count; ++i)
        if (flags[i])
            return block.value = block.values()[i];
    return block.value;
}

static void startSegment(EnvelopeBlock& block, int segment)
{
    block.segment = std::uint8_t(segment);
    // A segment number equal to count marks the envelope as finished, and its value drops to 0
    // whatever level came last.
    if (segment >= block.count)
    {
        block.value = 0;
        return;
    }
    const EnvelopeSegment& next = block.segments()[segment];
    block.remaining = next.time;
    // The change per run, measured from the present value: from 0 to 100 in a time of 1 with a
    // period of 0.25 it is 25. A segment without time gets no step, and the next run takes it
    // directly to its level.
    block.step = next.time > 0 ? (next.level - block.value) / next.time * period() : 0;
}

// Advances the envelope by one period as its gate directs. Going from off to run starts it over,
// release jumps from the present value to the release segment unless that is already reached, and
// hold matches no branch, so value and segment stand still. Run after hold therefore continues
// where it stopped. Other gate values silence it.
static Word runEnvelope(EnvelopeBlock& block)
{
    enum Gate
    {
        off,
        run,
        hold,
        release
    };
    const Word gate = at(block, block.gate);
    if (gate == run && block.previousGate == off)
    {
        block.value = block.startValue;
        startSegment(block, 0);
    }
    else if (gate == release && block.previousGate != release && block.segment < block.releaseSegment)
        startSegment(block, block.releaseSegment);
    else if ((gate == run || gate == release) && block.segment < block.count)
    {
        block.remaining -= period();
        if (block.remaining > 0)
            block.value += block.step;
        else
        {
            // Setting the exact level drops the rounding error of the added steps, and the next
            // segment's step is derived from it.
            block.value = block.segments()[block.segment].level;
            startSegment(block, block.segment + 1);
        }
    }
    else if (gate != hold && gate != run && gate != release)
        block.value = 0;
    block.previousGate = std::uint8_t(gate);
    return round(block.value);
}

static float elementOf(const Curve& curve, int i)
{
    const std::byte* const elements = curve.elements();
    switch (curve.type)
    {
    case Curve::Type::bytes:
        return reinterpret_cast<const std::int8_t*>(elements)[i];
    case Curve::Type::words:
        return reinterpret_cast<const std::int16_t*>(elements)[i];
    default:
        return float(reinterpret_cast<const Word*>(elements)[i]);
    }
}

static Word runCurve(CurveBlock& block)
{
    // The table is read only when the input changes; otherwise the stored output is still valid.
    if (block.input == block.lastInput)
        return block.output;
    block.lastInput = block.input;
    const Curve& curve = *block.curve;
    // The subtraction is done in 64 bits, as the distance between two Words can exceed 32.
    const auto x = float(std::int64_t(std::clamp(block.input, curve.lowest, curve.highest)) - curve.lowest);
    const float place = x * curve.scale;
    const int last = curve.count - 1, i = int(std::min(place, float(last)));
    // Interpolates between neighbouring elements: a place of 2.5 between 10 and 20 gives 15. At
    // the last element both ends are the same, so a place beyond it changes nothing.
    const float from = elementOf(curve, i), to = elementOf(curve, std::min(i + 1, last));
    return block.output = round(from + (place - float(i)) * (to - from));
}

static Word runDelay(DelayBlock& block)
{
    const Word* const input = &at(block, block.input);
    if (input[1] != block.lastDelay)
    {
        block.lastDelay = input[1];
        const float ticks = float(std::max(input[1], 0)) / period();
        // A new delay moves the write index ahead of the read index, by at most length - 1. With a
        // length of 8, a read index of 6 and 3 ticks this is 9, which wraps to 1 below; the value
        // written there is read three runs later.
        block.writeIndex = std::uint16_t(std::min(round(ticks), Word(block.length) - 1) + block.readIndex);
    }
    if (block.writeIndex >= block.length)
        block.writeIndex = std::uint16_t(block.writeIndex - block.length);
    if (block.readIndex >= block.length)
        block.readIndex = 0;
    // Writing comes before reading, so a delay of 0 returns the input on the same run.
    block.line()[block.writeIndex++] = input[0];
    return block.line()[block.readIndex++];
}

static Word runSelect(SelectBlock& block)
{
    return block.index >= 1 && block.index <= block.count ? block.values()[block.index - 1] : 0;
}

static Word runRoute(RouteBlock& block)
{
    // Clearing comes first, so that a change of route leaves 0 behind and an unchanged route still
    // ends up with the value. A request out of range leaves the old output at 0.
    block.output(block.current) = 0;
    if (block.requested >= 1 && block.requested <= block.count)
    {
        block.output(block.requested) = block.value;
        block.current = std::int16_t(block.requested);
    }
    return block.output(1);
}

static Word sumOf(std::span<const Word> values)
{
    std::int64_t sum = 0;
    for (const Word value : values)
        sum += value;
    return wrap(sum);
}

static Word runScaled(ScaledBlock& block)
{
    float product = block.scale;
    for (const Word value : block.values())
        product *= float(value);
    return round(product);
}

static Word runOscillator(OscillatorBlock& block)
{
    if (block.period <= 0)
        return 0;
    // Folds the phase into one cycle, which keeps it small and thus precise however long the
    // oscillator runs.
    block.phase -= std::floor(block.phase);
    const float phase = block.phase, amplitude = float(block.amplitude);
    block.phase += period() / float(block.period);
    switch (block.wave)
    {
    case OscillatorBlock::Wave::sine:
        return round(amplitude * MATH_sin(phase));
    case OscillatorBlock::Wave::square:
        return phase >= 0.5f ? block.amplitude : 0;
    case OscillatorBlock::Wave::saw:
        return round(amplitude * phase);
    default:
        // A triangle from 0 up to the amplitude and back: an amplitude of 100 gives 50, 100 and 50
        // at phases 0.25, 0.5 and 0.75.
        return round(2 * amplitude * (phase < 0.5f ? phase : 1 - phase));
    }
}

static Word runGlide(GlideBlock& block)
{
    const auto target = float(block.target);
    if (target == block.current)
        return block.target;
    if (block.target != block.lastTarget || block.time != block.lastTime)
    {
        block.lastTarget = block.target;
        block.lastTime = block.time;
        if (block.time <= 0)
        {
            block.current = target;
            return block.target;
        }
        // The division by 4096 makes a rate of 4096 normal speed. Going from 0 to 100 in a time of
        // 2 with a period of 0.5 then moves 25 per run; the rate can change on the way without a
        // new step.
        block.step = (target - block.current) / float(block.time) * period() / 4096;
    }
    block.current += float(block.rate) * block.step;
    // Stops exactly on the target, which the equality test at the top needs to end the glide.
    block.current = block.step > 0 ? std::min(block.current, target) : std::max(block.current, target);
    return round(block.current);
}

static Word runInstance(InstanceBlock& block)
{
    const Word start = block.parameters.words()[0], stop = block.parameters.words()[1];
    SndInstance* const instance = block.instance.get();
    if (stop)
    {
        // Stop wins over start. The reference is cleared before the release, so nothing that runs
        // during it finds the instance through this block.
        block.instance = nullptr;
        if (instance)
            SND_releaseInstance(instance);
    }
    else if (start && !instance)
        block.instance = SND_startEvent(block.event, block.parameters.clamp(2)).instance;
    else if (!start && instance)
        SND_updateInstance(instance, block.parameters.clamp(2));
    return block.instance ? block.instance->references : 0;
}

static Word runVariable(VariableBlock& block)
{
    if (block.input != block.lastInput)
    {
        block.lastInput = block.input;
        // The high limit wins if the limits are crossed, a case that std::clamp does not define.
        // The variable is written only when the input changes, so values set elsewhere survive in
        // between.
        SND_setVariable(block.variable, std::min(std::max(block.input, block.low), block.high));
    }
    return 0;
}

template<class Flag>
static Word take(Flag& flag)
{
    return std::exchange(flag, Flag(0));
}

template<class Block>
static Block& as(std::byte* block)
{
    return *reinterpret_cast<Block*>(block);
}

// The caller must pair the service with a block of its type, because the cast checks nothing. A
// value without a case returns 0.
std::int32_t SND_runService(SndService service, std::byte* block)
{
    using enum SndService;
    switch (service)
    {
    case takeReleased:
        return take(as<SndReleaseSlot>(block).released);
    case readParameter:
        return as<SndParameterSlot>(block).values()[0];
    case readVariable:
        return as<SndVariableSlot>(block).value;
    case takeWord:
        return take(as<Word>(block));
    case destroyRecord:
        // The block may be gone after this call, so it is not read again.
        SND_destroyRecord(as<SndOwner>(block));
        return 0;
    case postMessage:
        return runMessage(as<MessageBlock>(block));
    case stepCounter:
        return runCounter(as<CounterBlock>(block));
    case random:
        return runRandom(as<RandomBlock>(block));
    case shuffle:
        return runShuffle(as<ShuffleBlock>(block));
    case weightedChoice:
        return runChoice(as<ChoiceBlock>(block));
    case rangeTrigger:
        return runRange(as<RangeBlock>(block));
    case timer:
        return runTimer(as<TimerBlock>(block));
    case firstActive:
        return runFirstActive(as<FirstActiveBlock>(block));
    case anyActive:
        return std::ranges::any_of(as<Values>(block).values(), [](Word value) { return value != 0; });
    case envelope:
        return runEnvelope(as<EnvelopeBlock>(block));
    case curve:
        return runCurve(as<CurveBlock>(block));
    case delay:
        return runDelay(as<DelayBlock>(block));
    case select:
        return runSelect(as<SelectBlock>(block));
    case route:
        return runRoute(as<RouteBlock>(block));
    case minimum:
        // Needs at least one value, as does maximum; an empty range has no minimum.
        return std::ranges::min(as<Values>(block).values());
    case maximum:
        return std::ranges::max(as<Values>(block).values());
    case scaledProduct:
        return runScaled(as<ScaledBlock>(block));
    case sum:
        return sumOf(as<Values>(block).values());
    case difference:
        return wrap(std::int64_t(as<PairBlock>(block).a) - as<PairBlock>(block).b);
    case product:
        return wrap(std::int64_t(as<PairBlock>(block).a) * as<PairBlock>(block).b);
    case quotient:
        // The 64-bit division also covers -2147483648 / -1, which overflows in 32 bits; here it
        // wraps. A divisor of 0 gives 0.
        return as<PairBlock>(block).b ? wrap(std::int64_t(as<PairBlock>(block).a) / as<PairBlock>(block).b)
                                      : 0;
    // The sign follows the dividend: -7 and 3 give -1.
    case remainder:
        return as<PairBlock>(block).b ? wrap(std::int64_t(as<PairBlock>(block).a) % as<PairBlock>(block).b)
                                      : 0;
    case soundSlot:
        return SND_runSoundSlot(as<SndSoundSlot>(block));
    case oscillator:
        return runOscillator(as<OscillatorBlock>(block));
    case glide:
        return runGlide(as<GlideBlock>(block));
    case limitedSum:
        return std::min(as<LimitedSumBlock>(block).limit, sumOf(as<LimitedSumBlock>(block).values()));
    case flooredDifference:
        // With a bound of 0, 7 - 10 gives 0 instead of -3.
        return std::max(as<BoundBlock>(block).bound,
                        wrap(std::int64_t(as<BoundBlock>(block).a) - as<BoundBlock>(block).b));
    case cappedProduct:
        return std::min(as<BoundBlock>(block).bound,
                        wrap(std::int64_t(as<BoundBlock>(block).a) * as<BoundBlock>(block).b));
    case minimumOfTwo:
        return std::min(as<PairBlock>(block).a, as<PairBlock>(block).b);
    case maximumOfTwo:
        return std::max(as<PairBlock>(block).a, as<PairBlock>(block).b);
    case productOfThree:
        // Multiplied as floats, so a result too large for a Word is clamped by round, where
        // product wraps.
        return round(float(as<ThreeBlock>(block).c) * float(as<ThreeBlock>(block).b) *
                     as<ThreeBlock>(block).a);
    case sumOfTwo:
        return wrap(std::int64_t(as<PairBlock>(block).a) + as<PairBlock>(block).b);
    case takeReceived:
        return take(as<SndMessageSlot>(block).received);
    case subInstance:
        return runInstance(as<InstanceBlock>(block));
    case writeVariable:
        return runVariable(as<VariableBlock>(block));
    case count:
        break;
    }
    return 0;
}
