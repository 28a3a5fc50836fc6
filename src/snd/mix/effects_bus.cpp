/*
 * Builds a network of filters, adders and splitters from a big-endian image and runs the effects
 * sends through it into the output's channels. The constructor chooses one section of the image to
 * suit the number of channels, makes its units, connects them and checks the result, throwing an
 * EffectFault if the image is unusable. Processing then pulls: each output asks its unit for a
 * block, which asks the units upstream, down to the input that reads the sends. The mixer has only
 * a plain pointer to the bus, so installing and removing happen under the mixer lock.
 */
#include "snd/mix/effects_bus.h"

#include "snd/core/config.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/core/result.h"
#include "snd/mix/engine.h"
#include "snd/mix/filters.h"
#include "snd/mix/graph.h"
#include "snd/voice/output.h"
#include "system/byte_order.h"
#include "system/print.h"

namespace
{

// The values are the type bytes of the image and index kUnitBytes, so their order is fixed. The
// last one serves as the limit.
enum class UnitType : std::uint8_t
{
    plain, // the first one is the input
    onePole,
    lowPass,
    highPass,
    bandPass,
    resonator,
    gain,
    allPass,
    adder,
    splitter,
    count
};
constexpr std::size_t kUnitBytes[] = {4, 8, 4, 4, 8, 8, 4, 8, 4, 4};
// The head ends after two tables of six 4-byte counts: 8 + 24 = 32, and 32 + 24 = 56.
constexpr std::size_t kHeadBytes = 56, kConnectionBytes = 12;
// Where the head counts the units and the connections of each section.
constexpr std::size_t kUnitCounts = 8, kConnectionCounts = 32;

// Thrown while a bus is being built and caught in SND_installEffects, where the text completes a
// message. Only the pointer is kept, so it must be a literal.
struct EffectFault
{
    const char* what;
};

// A node of the network. Connections point to the stage itself, which stays in place when the
// vector of units grows.
struct Unit
{
    UnitType type;
    std::uint8_t route;
    std::unique_ptr<SndStage> stage;
    bool hasSecondInput = false;
    // How many outputs and connected inputs pull this unit.
    int consumers = 0;
};

// Which output channel a route feeds, from 1; 0 drops it. Rows are sections, columns numbers of output
// channels.
constexpr std::string_view kRoutes[6][6] = {
    {"1", "1", "1", "1", "1", "1"},       {"", "12", "13", "13", "14", "14"},
    {"", "", "123", "103", "214", "214"}, {"", "", "", "1234", "1345", "1345"},
    {"", "", "", "", "12345", "12345"},   {"", "", "", "", "", "123456"}};

// The further output channels that receive what a channel receives, both from 0.
std::span<const std::size_t> alsoTo(std::size_t section, std::size_t channels, std::size_t channel)
{
    static constexpr std::size_t kFollowing[] = {1, 2, 3, 4, 5};
    // Takes the channels right after the given one: channel 2 with a count of 1 gives channel 3.
    const auto next = [&](std::size_t count) { return std::span(kFollowing).subspan(channel, count); };
    if (section == 1 && channel == 0)
        return next(channels - 1);
    if (section == 2 && channel == 0)
        return next(channels < 3 ? 0 : channels < 5 ? 1 : 2);
    // The second of two outputs sits on channel 2 of 4 or on channel 3 of more, as kRoutes places
    // it, and is doubled on its neighbour.
    if (section == 2 && ((channels == 4 && channel == 2) || (channels > 4 && channel == 3)))
        return next(1);
    if (section == 3 && ((channels == 4 && channel % 2 == 0) || (channels > 4 && channel % 2 == 1)))
        return next(channel < 4 ? 1 : 0);
    if (section == 4 && channels > 4 && channel == 0)
        return next(1);
    return {};
}

// The network and the state it keeps between blocks. The image is read only during construction
// and may go away afterwards.
class EffectsBus : public SndEffects
{
public:
    explicit EffectsBus(std::span<const std::byte> image);
    void process(std::span<const float> sends, std::span<float* const> channels) override;

private:
    std::size_t countOf(std::size_t table, std::size_t section) const;
    std::span<const std::byte> take(std::size_t size);
    void addUnit(std::span<const std::byte> record);
    void connect(std::span<const std::byte> record);
    void route(Unit& unit, int number);
    void checkUnit(std::size_t unit, std::size_t depth) const;

    std::span<const std::byte> m_image, m_rest;
    std::size_t m_section = 0, m_channels;
    std::vector<Unit> m_units;
    // Belongs to a unit in m_units, as do the stages in m_outputs.
    SndBufferReader* m_input = nullptr;
    std::array<SndStage*, 6> m_outputs{};
    int m_silentBlocks = 0;
    // The second is a copy of the first, for its size, and so must be declared after it.
    std::vector<float> m_work = std::vector<float>(kSndScratch), m_samples = m_work;
};

} // namespace

std::size_t EffectsBus::countOf(std::size_t table, std::size_t section) const
{
    // Sections count from 1: the units of section 2 are counted at 8 + 4 = 12.
    return BYTES_readBig<std::uint32_t>(&m_image[table + 4 * (section - 1)]);
}

std::span<const std::byte> EffectsBus::take(std::size_t size)
{
    // All records pass through here, so an exaggerated count in the head ends in a fault and not
    // in a read past the image.
    if (size > m_rest.size())
        throw EffectFault{"is cut"};
    const auto taken = m_rest.first(size);
    m_rest = m_rest.subspan(size);
    return taken;
}

EffectsBus::EffectsBus(std::span<const std::byte> image)
    : m_image(image), m_channels(std::size_t(SND_outputConfig().channels))
{
    if (image.size() < kHeadBytes)
        throw EffectFault{"is cut"};
    // The highest section that has units and needs no more channels than there are wins: with 4
    // channels and units in sections 1, 2 and 5, it is 2.
    for (std::size_t section = 1; section <= m_channels; ++section)
        if (countOf(kUnitCounts, section))
            m_section = section;
    m_rest = image.subspan(kHeadBytes);
    // The sections lie one after the other without offsets, so the earlier ones must be walked
    // through to find the chosen one.
    for (std::size_t section = 1; section <= m_section; ++section)
    {
        const bool isChosen = section == m_section;
        for (std::size_t i = 0; i < countOf(kUnitCounts, section); ++i)
        {
            // The type byte gives the record's size, so it is looked at before the record is
            // taken. At the end of the image it counts as unknown.
            const auto type = m_rest.empty() ? std::size_t(UnitType::count) : std::size_t(m_rest[0]);
            if (type >= std::size_t(UnitType::count))
                throw EffectFault{"has an unknown unit"};
            const auto record = take(kUnitBytes[type]);
            if (isChosen)
                addUnit(record);
        }
        for (std::size_t i = 0; i < countOf(kConnectionCounts, section); ++i)
            if (const auto record = take(kConnectionBytes); isChosen)
                connect(record);
    }
    // Also catches an image without a usable section. process relies on the input being there.
    if (!m_input)
        throw EffectFault{"has no input"};
    // Done last, when all connections are known. Units that nothing pulls are left alone, since
    // they never run.
    for (std::size_t i = 0; i < m_units.size(); ++i)
        if (m_units[i].consumers > 0)
            checkUnit(i, 0);
}

void EffectsBus::addUnit(std::span<const std::byte> record)
{
    const auto rate = float(SND_outputConfig().rate);
    // Reads a big-endian 16-bit value at an offset in the record. Values divided by 256 below are
    // fractions: 384 is 1.5.
    const auto word = [&](std::size_t at) { return int(BYTES_readBig<std::uint16_t>(&record[at])); };
    const auto make = [&]<class Stage>(std::unique_ptr<Stage> stage, auto setUp) -> std::unique_ptr<SndStage>
    {
        if (!stage)
            throw EffectFault{"needs more memory than there is"};
        setUp(*stage);
        return stage;
    };
    const auto nothing = [](auto&) {};
    constexpr auto kPlace = SndOrder::lowPass;

    Unit unit{UnitType(record[0]), std::uint8_t(record[1]), nullptr};
    switch (unit.type)
    {
    case UnitType::onePole:
        unit.stage = make(std::unique_ptr<SndOnePole>(new SndOnePole(kPlace)),
                          [&](SndOnePole& stage) { stage.set(float(word(4)), rate, float(word(6)) / 256); });
        break;
    case UnitType::lowPass:
    case UnitType::highPass:
    case UnitType::bandPass:
        unit.stage = make(std::unique_ptr<SndFir>(new SndFir(kPlace)),
                          [&](SndFir& stage)
                          {
                              if (unit.type == UnitType::lowPass)
                                  stage.designLowPass(float(word(2)), rate);
                              else if (unit.type == UnitType::highPass)
                                  stage.designHighPass(float(word(2)), rate);
                              else
                                  stage.designBandPass(float(word(4)), float(word(6)), rate);
                          });
        break;
    case UnitType::resonator:
        unit.stage = make(std::unique_ptr<SndResonator>(new SndResonator(kPlace)), [&](SndResonator& stage)
                          { stage.set(word(2), int(rate), float(word(4)), float(word(6)) / 256); });
        break;
    case UnitType::gain:
        unit.stage = make(std::unique_ptr<SndGain>(new SndGain(float(word(2)) / 256)), nothing);
        break;
    case UnitType::allPass:
        // 128 gives 64/127, about 0.5. The cap at 126/127 keeps the factor below 1, so that the
        // echo dies away.
        unit.stage = make(
            std::unique_ptr<SndAllPass>(new SndAllPass(kPlace)), [&](SndAllPass& stage)
            { stage.set(float(std::min(word(2) / 2, 126)) / 127, int(rate), std::clamp(word(4), 1, 2000)); });
        break;
    case UnitType::adder:
        unit.stage = make(std::unique_ptr<SndAdder>(new SndAdder), nothing);
        break;
    case UnitType::splitter:
        unit.stage = make(std::unique_ptr<SndSplitter>(new SndSplitter), nothing);
        break;
    default:
        // The first plain unit reads the sends. Further ones pass their input on unchanged.
        if (m_input)
            unit.stage = make(std::unique_ptr<SndGain>(new SndGain(1)), nothing);
        else
        {
            auto input = std::unique_ptr<SndBufferReader>(new SndBufferReader);
            // Taken before the unit becomes the owner.
            m_input = input.get();
            unit.stage = make(std::move(input), nothing);
        }
    }
    constexpr int kSplitRoutes = 10; // versions above this give a splitter two routes, four bits each
    // In version 11, a route byte of 0x21 means routes 1 and 2.
    if (unit.type == UnitType::splitter && int(m_image[2]) > kSplitRoutes)
    {
        route(unit, unit.route & 15);
        route(unit, unit.route >> 4);
    }
    else
        route(unit, unit.route);
    // The outputs set above stay valid, because moving the unit doesn't move its stage.
    m_units.push_back(std::move(unit));
}

void EffectsBus::route(Unit& unit, int number)
{
    // Section 3 on 5 channels has "214": route 1 feeds channel 2, route 2 channel 1 and route 3
    // channel 4. The section never exceeds the channels, so the empty entries aren't used.
    const std::string_view routes = kRoutes[m_section - 1][m_channels - 1];
    if (number < 1 || std::size_t(number) > routes.size())
        return;
    const int slot = routes[number - 1] - '0';
    // The first unit to claim a channel keeps it. A refused route isn't counted as a consumer,
    // since nothing will pull the unit through it.
    if (slot == 0 || m_outputs[slot - 1])
        return;
    m_outputs[slot - 1] = unit.stage.get();
    ++unit.consumers;
}

void EffectsBus::connect(std::span<const std::byte> record)
{
    const std::size_t from = BYTES_readBig<std::uint32_t>(record.data()),
                      to = BYTES_readBig<std::uint32_t>(&record[4]);
    // Nothing may lead into the input, which takes its samples from the sends.
    if (from >= m_units.size() || to >= m_units.size() || m_units[to].stage.get() == m_input)
        throw EffectFault{"connects units that it doesn't have"};
    Unit& target = m_units[to];
    SndStage* const source = m_units[from].stage.get();
    // Only an adder has a second input. For another type such a connection is ignored.
    const bool isSecond = record[9] == std::byte(2);
    if (isSecond && target.type == UnitType::adder && !target.hasSecondInput)
    {
        static_cast<SndAdder*>(target.stage.get())->second = source;
        target.hasSecondInput = true;
    }
    else if (!isSecond && !target.stage->upstream)
        target.stage->upstream = source;
    else
        return; // the input is taken
    // Counted only for a connection that was made, because checkUnit compares this with the real
    // number of pulls.
    ++m_units[from].consumers;
}

// Every unit that is heard has its inputs, and none feeds itself. Only a splitter can be pulled twice a
// block, and must be.
void EffectsBus::checkUnit(std::size_t number, std::size_t depth) const
{
    const Unit& unit = m_units[number];
    // A path without a loop can't be longer than the number of units, so a greater depth proves a
    // loop and ends the recursion.
    if (depth > m_units.size())
        throw EffectFault{"has a unit that feeds itself"};
    // A filter pulled twice would advance two blocks in the time of one.
    if (unit.consumers != (unit.type == UnitType::splitter ? 2 : 1))
        throw EffectFault{"has a unit with a wrong number of outputs"};
    if (unit.stage.get() == m_input)
        return;
    const auto follow = [&](const SndStage* input)
    {
        // Turns the stage back into the number of its unit. A missing input is caught just below.
        const auto found =
            std::ranges::find(m_units, input, [](const Unit& other) { return other.stage.get(); });
        if (!input || found == m_units.end())
            throw EffectFault{"has a unit without an input"};
        checkUnit(std::size_t(found - m_units.begin()), depth + 1);
    };
    follow(unit.stage->upstream);
    if (unit.type == UnitType::adder)
        follow(static_cast<const SndAdder*>(unit.stage.get())->second);
}

void EffectsBus::process(std::span<const float> sends, std::span<float* const> channels)
{
    constexpr int kRest = 3000; // blocks without a send, after which nothing rings any more
    const bool isSilent = std::ranges::all_of(sends, [](float sample) { return sample == 0; });
    // Stops counting at kRest, so it can't overflow. Any sample other than 0 starts it again, and
    // the network runs in that same block.
    m_silentBlocks = isSilent ? std::min(m_silentBlocks + 1, kRest) : 0;
    if (m_silentBlocks == kRest)
        return;
    // Must come before the outputs are pulled, since they read this block through the input.
    m_input->set(sends.data());
    for (std::size_t channel = 0; channel < channels.size(); ++channel)
    {
        if (!m_outputs[channel] ||
            m_outputs[channel]->process(int(sends.size()), m_work.data(), m_samples.data()) < 1)
            continue;
        const auto add = [&](std::size_t target)
        {
            // m_samples is reused for the next output, so it is added to all its channels before
            // that one runs.
            for (std::size_t i = 0; i < sends.size() && target < channels.size(); ++i)
                channels[target][i] += m_samples[i];
        };
        add(channel);
        for (const std::size_t other : alsoTo(m_section, channels.size(), channel))
            add(other);
    }
}

static std::unique_ptr<EffectsBus> s_bus;

void SND_removeEffects()
{
    const std::lock_guard guard(SND_mixerLock());
    // The mixer must let go of the bus before it is destroyed.
    SND_mixSetEffects(nullptr);
    s_bus = nullptr;
}

int SND_installEffects(std::span<const std::byte> image, std::string_view source)
{
    if (!SND_isStarted())
        return SND_ERR_NOTSTARTED;
    const std::lock_guard guard(SND_mixerLock());
    // The old bus goes first, so an image with a fault leaves no effects at all. The lock is held
    // here and taken again inside, so it must allow that to the same thread.
    SND_removeEffects();
    try
    {
        s_bus = std::make_unique<EffectsBus>(image);
    }
    catch (const EffectFault& fault)
    {
        PRINT_message("SND_installEffects - %.*s %s\n", int(source.size()), source.data(), fault.what);
        return SND_ERR_FAILED;
    }
    // Reached only with a bus that has passed its checks. The lock is held throughout, so the
    // mixer doesn't meet a half-built one.
    SND_mixSetEffects(s_bus.get());
    return SND_OK;
}

int SND_setEffect(int level, std::span<const std::byte> image, std::string_view source)
{
    // An empty image means no effect and sets the level to 0. If installing fails, the level stays
    // as it was.
    if (image.empty())
        SND_removeEffects();
    else if (const int result = SND_installEffects(image, source); result < 0)
        return result;
    const std::lock_guard guard(SND_mixerLock());
    SND_setEffectLevel(image.empty() ? 0 : std::clamp(level, 0, 127));
    return SND_OK;
}
