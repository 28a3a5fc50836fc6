/*
 * Compiles the text of one event into a record template and a program of steps that work on the
 * record. The head line lays out the fixed start of the record; each further line is read by a
 * small recursive parser, which emits steps as it goes and passes on a Value that says where the
 * number will be found. Blocks, slots and kept numbers are allocated in the template, and steps
 * name them by offset. Steps run in the order in which they were emitted, so a name can be used
 * from the line after its definition. The end of the program destroys the record once nothing
 * keeps it alive.
 */
#include "forge/module/patch.h"

#include "forge/forge.h"
#include "forge/text/words.h"
#include "snd/module/blocks.h"
#include "snd/module/services.h"
#include "snd/module/sound_slot.h"
#include "system/number.h"

#include <set>

namespace Forge
{

using namespace SndBlocks;

namespace
{

constexpr Word kFull = 32767; // of a volume

// Where a number comes from while a program runs.
struct Value
{
    // A constant is written into the template and costs no step. A word is copied by a step of its
    // own each time it is used. A result can be bound to one place, because its step has a single
    // target.
    enum class Kind
    {
        constant,
        word,  // at an offset in the record
        result // of an earlier step, which has no place in the record yet
    };
    Kind kind = Kind::constant;
    Word constant = 0;
    std::size_t place = 0; // the offset, or the step's number
};

struct ParameterKey
{
    std::string_view name;
    SndParameter parameter;
};
constexpr ParameterKey kParameterKeys[] = {
    {"volume", SndParameter::volume},       {"azimuth", SndParameter::azimuth},
    {"pitch", SndParameter::pitch},         {"tempo", SndParameter::tempo},
    {"low_pass", SndParameter::lowPass},    {"high_pass", SndParameter::highPass},
    {"send", SndParameter::effectSend},     {"level", SndParameter::playLevel},
    {"elevation", SndParameter::elevation},
};

class PatchCompiler
{
public:
    PatchCompiler(std::span<const PatchLine> lines, const PlayableSounds& sounds)
        : m_lines(lines), m_sounds(sounds)
    {
    }
    ModuleObject compile();

private:
    // Needs m_line, so that is set before a line is read.
    [[noreturn]] void fail(const std::string& what) const { throw Error(m_line->place + ": " + what); }

    void readHead();
    void addVariables();
    void readLine();
    void readHold(std::span<const std::string> words);
    void readPlay(std::span<const std::string> words, const std::string& result);
    void readSet(std::string_view text);
    void finish();

    // Formulas, from the weakest operator to the strongest
    Value formula(std::string_view text);
    Value comparison();
    Value sum();
    Value product();
    Value factor();
    Value call(const std::string& name);
    Value name(const std::string& name) const;
    bool skip(char letter);
    std::string word();

    // Program
    Value constant(Word value) const { return {Value::Kind::constant, value}; }
    std::size_t allocate(const void* data, std::size_t size);
    void bind(const Value& value, std::size_t word);
    // Turns a result into a word; constants and words come back unchanged. Whatever is used twice,
    // or gets a name, has to pass through here, since binding a result again would redirect its
    // step and leave the first user without its number.
    Value keep(const Value& value); // in a word that can be read often
    struct Input
    {
        std::size_t offset;
        Value value;
    };
    template<class Block>
    Value emit(SndService service, const Block& block, const std::vector<Input>& inputs,
               const std::vector<Value>& more = {});
    Value two(SndService service, const Value& a, const Value& b)
    {
        return emit(service, PairBlock{}, {{0, a}, {4, b}});
    }
    Value any(const std::vector<Value>& values)
    {
        return emit(SndService::anyActive, Values{std::uint8_t(values.size()), {}}, {}, values);
    }
    Value inverse(const Value& value)
    {
        // One minus the flag, not below 0: a value that is not zero becomes 1 by `any` and gives
        // 0, and zero gives 1.
        return emit(SndService::flooredDifference, BoundBlock{0, 1, 0}, {{8, any({value})}});
    }
    Value choose(const Value& condition, const Value& yes, const Value& no)
    {
        // The selection counts from 1. `any` turns the condition into 0 or 1, so a false one gives
        // index 1, which is `no`, and a true one gives 2, which is `yes`. Both values are computed
        // in either case.
        const Value index = two(SndService::sumOfTwo, any({condition}), constant(1));
        return emit(SndService::select, SelectBlock{2, {}, 0}, {{4, index}}, {no, yes});
    }
    Value glide(const Value& target, const Value& milliseconds)
    {
        GlideBlock block{};
        block.lastTarget = INT32_MIN;
        block.rate = 4096;
        return emit(SndService::glide, block,
                    {{offsetof(GlideBlock, time), milliseconds}, {offsetof(GlideBlock, target), target}});
    }
    Value first(); // 1 at the record's first tick
    Value once(const Value& value);
    Value released();
    Value mix(const std::vector<Value>& volumes);
    Value curve(const std::vector<Value>& values);
    Value drawTake(std::size_t takes);
    void writeVariable(const std::string& variable, const Value& value, Word low);
    std::vector<std::byte> soundList(std::span<const std::string> names, std::size_t& takes) const;

    // The lines and sounds belong to the caller and must outlive the compiler.
    const std::span<const PatchLine> m_lines;
    const PlayableSounds& m_sounds;
    const PatchLine* m_line = nullptr;
    std::string_view m_rest; // of the formula that is being read

    ModuleObject m_object;
    std::map<std::string, Value> m_names;
    // Each of these is made at its first use and then shared. m_holds is set by a \"hold\" line
    // and becomes the default state of the plays that follow it.
    std::optional<Value> m_first, m_released, m_holds;
    // Values that keep the record from ending while one of them is not zero.
    std::vector<Value> m_alive;
    int m_plays = 0;
};

} // namespace

static std::string takeVariable(const std::string& event, int play)
{
    // patchVariables and drawTake both build the name here, and it has to come out the same in
    // both: the second play of \"goal\" gives \"goal.take1\".
    return event + ".take" + std::to_string(play);
}

std::size_t PatchCompiler::allocate(const void* data, std::size_t size)
{
    // Returns an offset, since the template may move when it grows. The size is rounded up to
    // whole words, so the next item starts on one.
    const std::size_t at = m_object.record.size();
    const auto* const bytes = static_cast<const std::byte*>(data);
    m_object.record.insert(m_object.record.end(), bytes, bytes + size);
    m_object.record.resize((m_object.record.size() + 3) / 4 * 4);
    // Steps hold offsets in 16 bits, and 65532 is the last multiple of four that fits.
    if (m_object.record.size() > 65532)
        fail("the event needs too much memory");
    return at;
}

void PatchCompiler::bind(const Value& value, std::size_t target)
{
    // A constant changes the template itself, a result sets the target of the step that makes it,
    // and a word adds a copy step. The copy is appended here, so bind must be called before the
    // step that reads the target is added.
    if (value.kind == Value::Kind::constant)
        std::memcpy(&m_object.record[target], &value.constant, sizeof value.constant);
    else if (value.kind == Value::Kind::result)
        m_object.program[value.place].result = std::uint16_t(target);
    else
        m_object.program.push_back(
            {SndStep::kCopy, {}, std::uint16_t(value.place), std::uint16_t(target), {}});
}

Value PatchCompiler::keep(const Value& value)
{
    if (value.kind != Value::Kind::result)
        return value;
    // The word is 0 in the template, so that is what a reader finds before the step has first
    // written it.
    const Word empty = 0;
    const std::size_t at = allocate(&empty, sizeof empty);
    bind(value, at);
    return {Value::Kind::word, 0, at};
}

// Adds a step with its block. `inputs` go to words of the block, `more` to those behind it.
template<class Block>
Value PatchCompiler::emit(SndService service, const Block& block, const std::vector<Input>& inputs,
                          const std::vector<Value>& more)
{
    // The block and the words behind it are allocated in one go, so they are adjacent. The values
    // to be bound were compiled before this call; compiling them in between would put their own
    // blocks in the gap.
    const std::size_t at = allocate(&block, sizeof block);
    const std::vector<Word> words(more.size());
    allocate(words.data(), words.size() * sizeof(Word));
    for (const Input& input : inputs)
        bind(input.value, at + input.offset);
    for (std::size_t i = 0; i < more.size(); ++i)
        bind(more[i], at + sizeof block + i * sizeof(Word));
    // Added after the inputs are bound, so that their copies run first. The returned step number
    // stays valid because the program is only appended to.
    m_object.program.push_back({std::uint8_t(service), {}, std::uint16_t(at), 0, {}});
    return {Value::Kind::result, 0, m_object.program.size() - 1};
}

Value PatchCompiler::first()
{
    if (!m_first)
    {
        // The template holds 1, so each new record starts with the flag set. The step stands where
        // the flag was first needed, ahead of all its users, and its result is kept in a word as
        // several formulas may read it.
        const Word one = 1;
        const std::size_t at = allocate(&one, sizeof one);
        m_object.program.push_back({std::uint8_t(SndService::takeWord), {}, std::uint16_t(at), 0, {}});
        m_first = keep({Value::Kind::result, 0, m_object.program.size() - 1});
    }
    return *m_first;
}

// Keeps the value that the formula had when its flag was last set.
static constexpr std::size_t kFlagBehind = sizeof(FirstActiveBlock) + sizeof(Word);

Value PatchCompiler::once(const Value& value)
{
    // The block gives the offset of its flags, counted from its own start. One value lies directly
    // behind the block and the flag one word further, which is what kFlagBehind adds up to.
    FirstActiveBlock block{};
    block.flags = kFlagBehind;
    block.count = 1;
    return keep(emit(SndService::firstActive, block, {}, {value, first()}));
}

Value PatchCompiler::released()
{
    if (!m_released)
    {
        // The operand is the release slot, which readHead puts directly behind SndRecord.
        m_object.program.push_back(
            {std::uint8_t(SndService::takeReleased), {}, std::uint16_t(sizeof(SndRecord)), 0, {}});
        const Value now{Value::Kind::result, 0, m_object.program.size() - 1};
        // The moment of release becomes a lasting state: the kept word starts at 0 and takes the
        // constant 1 when the flag comes.
        FirstActiveBlock block{};
        block.flags = kFlagBehind;
        block.count = 1;
        m_released = keep(emit(SndService::firstActive, block, {}, {constant(1), now}));
    }
    return *m_released;
}

Value PatchCompiler::mix(const std::vector<Value>& volumes)
{
    // Brings a product of volumes back to the range of one volume. For two volumes the scale is
    // 1/32767, so 16384 and 16384 give about 8192, and two full ones stay full. For a single
    // volume it is 1.
    const float scale = std::pow(1.0f / kFull, float(volumes.size()) - 1);
    return emit(SndService::scaledProduct, ScaledBlock{std::uint8_t(volumes.size()), {}, scale}, {}, volumes);
}

// curve(x, low, high, y0, y1, ...): the last ones lie evenly between low and high.
Value PatchCompiler::curve(const std::vector<Value>& values)
{
    // The points go into a table that is built now, so they can't depend on numbers that are known
    // when the program runs.
    for (std::size_t i = 1; i < values.size(); ++i)
        if (values[i].kind != Value::Kind::constant)
            fail("a curve's points are plain numbers");
    const std::size_t count = values.size() - 3;
    const Word low = values[1].constant, high = values[2].constant;
    if (count < 2 || high <= low)
        fail("a curve is curve(X, LOW, HIGH, Y, Y, ...)");
    // The last field is the number of table steps for one unit of input. For curve(x, 0, 100, 0,
    // 50, 200) there are 3 points and the factor is 2 / 100, so x = 50 lies at step 1, whose value
    // is 50. The check above keeps the divisor positive.
    const Curve head{
        Curve::Type::longs, {}, std::uint16_t(count), low, high, float(count - 1) / float(high - low)};
    std::vector<std::byte> table(sizeof head + count * sizeof(Word));
    std::memcpy(table.data(), &head, sizeof head);
    for (std::size_t i = 0; i < count; ++i)
        std::memcpy(&table[sizeof head + i * sizeof(Word)], &values[3 + i].constant, sizeof(Word));
    CurveBlock block{};
    block.lastInput = INT32_MIN;
    const Value result = emit(SndService::curve, block, {{offsetof(CurveBlock, input), values[0]}});
    // The step just emitted is the last of the program, and its operand is the block's offset; the
    // block's first word is to point to the table.
    m_object.references.push_back({m_object.program.back().operand, std::move(table)});
    return result;
}

bool PatchCompiler::skip(char letter)
{
    // Blanks go even when the letter does not match. If nothing but blanks is left, the search
    // finds nothing and the minimum takes the whole rest.
    m_rest.remove_prefix(std::min(m_rest.find_first_not_of(" \t\r"), m_rest.size()));
    if (m_rest.empty() || m_rest[0] != letter)
        return false;
    m_rest.remove_prefix(1);
    return true;
}

std::string PatchCompiler::word()
{
    // Called for the blanks alone: no text is expected to hold this letter, so nothing else is
    // taken.
    skip('\0');
    std::size_t length = 0;
    while (length < m_rest.size() && (std::isalnum(std::uint8_t(m_rest[length])) || m_rest[length] == '_'))
        ++length;
    const std::string found(m_rest.substr(0, length));
    m_rest.remove_prefix(length);
    return found;
}

Value PatchCompiler::name(const std::string& text) const
{
    // Numbers are tried first. Other names must already be known: variables and parameters from
    // the head, the rest from earlier lines.
    if (const auto number = NUMBER_read<Word>(text))
        return constant(*number);
    const auto known = m_names.find(text);
    if (known == m_names.end())
        fail("nothing is called \"" + text + "\"");
    return known->second;
}

Value PatchCompiler::factor()
{
    if (skip('('))
    {
        const Value value = comparison();
        if (!skip(')'))
            fail("a \")\" is missing");
        return value;
    }
    // A minus sign is a step, so -5 is worked out as 0 - 5 while the program runs and does not
    // count as a constant. It binds tighter than the operators between two factors.
    if (skip('-'))
        return two(SndService::difference, constant(0), factor());
    const std::string text = word();
    if (text == "released")
        return released();
    return skip('(') ? call(text) : name(text);
}

Value PatchCompiler::call(const std::string& function)
{
    // The opening bracket is already taken. Each argument is kept, because a function may use it
    // more than once, as `random` does with its lower bound.
    std::vector<Value> values;
    do
        values.push_back(keep(comparison()));
    while (skip(','));
    if (!skip(')'))
        fail("a \")\" is missing");
    const auto need = [&](std::size_t count)
    {
        if (values.size() != count)
            fail(function + " takes " + std::to_string(count) + " values");
    };
    // Building the table emits nothing. Steps arise when an entry is called, so that happens for
    // the chosen function alone, after its number of values has been checked. Functions with a
    // varying number of values are handled before the lookup.
    const std::map<std::string, std::pair<std::size_t, std::function<Value()>>> functions = {
        {"min", {2, [&] { return two(SndService::minimumOfTwo, values[0], values[1]); }}},
        {"max", {2, [&] { return two(SndService::maximumOfTwo, values[0], values[1]); }}},
        {"not", {1, [&] { return inverse(values[0]); }}},
        {"if", {3, [&] { return choose(values[0], values[1], values[2]); }}},
        {"once", {1, [&] { return once(values[0]); }}},
        {"glide", {2, [&] { return glide(values[0], values[1]); }}},
        {"random", // between two numbers, drawn once
         {2,
          [&]
          {
              // Both ends can be drawn: random(3, 5) has a range of 1 + (5 - 3) = 3 numbers from 3
              // on. The draw is enabled at the first tick, and the kept word holds its number
              // afterwards.
              const Value range =
                  two(SndService::sumOfTwo, constant(1), two(SndService::difference, values[1], values[0]));
              return keep(
                  emit(SndService::random, RandomBlock{}, {{0, values[0]}, {4, range}, {12, first()}}));
          }}},
        {"wave", // from 0 to an amplitude and back in so many milliseconds
         {2,
          [&]
          {
              OscillatorBlock block{};
              block.wave = OscillatorBlock::Wave(3);
              return emit(SndService::oscillator, block,
                          {{offsetof(OscillatorBlock, period), values[0]},
                           {offsetof(OscillatorBlock, amplitude), values[1]}});
          }}},
        {"after", // 1 once so many milliseconds have passed
         {1,
          [&]
          {
              const Value now = emit(
                  SndService::timer, TimerBlock{},
                  {{offsetof(TimerBlock, restart), first()}, {offsetof(TimerBlock, duration), values[0]}});
              // Turns the timer's signal into a lasting 1, in the same way as in `released`.
              FirstActiveBlock block{};
              block.flags = kFlagBehind;
              block.count = 1;
              return emit(SndService::firstActive, block, {}, {constant(1), now});
          }}},
    };
    if (function == "mix" && !values.empty())
        return mix(values);
    if (function == "any")
        return any(values);
    if (function == "curve" && values.size() > 4)
        return curve(values);
    const auto found = functions.find(function);
    if (found == functions.end())
        fail("there is no function \"" + function + "\" of so many values");
    need(found->second.first);
    return found->second.second();
}

Value PatchCompiler::product()
{
    // Operators of equal strength group from the left: 12 / 3 * 2 is 8. Each turn binds the old
    // value once, so it needs no word of its own.
    Value value = factor();
    while (true)
        if (skip('*'))
            value = two(SndService::product, value, factor());
        else if (skip('/'))
            value = two(SndService::quotient, value, factor());
        else if (skip('%'))
            value = two(SndService::remainder, value, factor());
        else
            return value;
}

Value PatchCompiler::sum()
{
    Value value = product();
    while (true)
        if (skip('+'))
            value = two(SndService::sumOfTwo, value, product());
        else if (skip('-'))
            value = two(SndService::difference, value, product());
        else
            return value;
}

// a > b is 1 or 0.
Value PatchCompiler::comparison()
{
    const Value value = sum();
    // At most one comparison is read; the rest of \"a > b > c\" is refused by `formula`.
    const bool more = skip('>'), less = !more && skip('<');
    if (!more && !less)
        return value;
    const Value other = sum();
    // The difference is cut off at 0 and then made a flag: 5 > 3 gives 2 and so 1, while 3 > 5 and
    // 3 > 3 give 0. For \"<\" the operands change places.
    return any({emit(SndService::flooredDifference, BoundBlock{},
                     {{4, more ? value : other}, {8, more ? other : value}})});
}

Value PatchCompiler::formula(std::string_view text)
{
    // The rest is a view, so the text must live until the formula is read.
    m_rest = text;
    const Value value = comparison();
    skip('\0');
    if (!m_rest.empty())
        fail("\"" + std::string(m_rest) + "\" is not understood");
    return value;
}

static std::vector<std::string> identifiersOf(std::string_view text)
{
    std::vector<std::string> found;
    std::string current;
    // The added blank ends a word that reaches the end of the text.
    for (const char letter : std::string(text) + " ")
        if (std::isalnum(std::uint8_t(letter)) || letter == '_')
            current += letter;
        else if (!current.empty())
            found.push_back(std::exchange(current, ""));
    return found;
}

static bool isVariable(const std::string& word)
{
    // \"gScore\" and \"gsfx_rain\" are variables, \"gain\" is not.
    return word.size() > 1 && word[0] == 'g' &&
           (std::isupper(std::uint8_t(word[1])) || word.starts_with("gsfx_") || word.starts_with("gcrowd_"));
}

static bool isPlay(const PatchLine& line)
{
    const std::vector<std::string> words = splitWords(line.text);
    // The two forms must match those that readLine treats as a play, or the numbers of the take
    // variables drift apart.
    return !words.empty() &&
           (words[0] == "play" || (words.size() > 2 && words[1] == "=" && words[2] == "play"));
}

std::vector<std::string> patchVariables(std::span<const PatchLine> lines)
{
    // The set gives each variable once, however often it is used, so it gets one slot in the
    // record.
    std::set<std::string> variables;
    const std::vector<std::string> head = splitWords(lines[0].text);
    int plays = 0;
    for (const PatchLine& line : lines)
    {
        for (const std::string& word : identifiersOf(line.text))
            if (isVariable(word))
                variables.insert(word);
        // Counts every play, also one whose sound has a single take, as readPlay does with
        // m_plays. The sounds are not known here, so the variable is listed in either case.
        if (isPlay(line) && head.size() > 1)
            variables.insert(takeVariable(head[1], plays++));
    }
    return {variables.begin(), variables.end()};
}

// "event NAME PARAMETER ... records=4"
void PatchCompiler::readHead()
{
    m_line = &m_lines[0];
    SoundLine line(m_line->text, m_line->place);
    if (line.name.empty() || exportId(line.name) == 0)
        fail("an event needs its name");
    m_object.event = line.name;
    m_object.mostLive = int(line.takeNumber("records", 1, 1, 64));
    line.finish();

    // The record begins with SndRecord, the release slot, the variable slots and the parameter
    // slot, in this order. The object passes on just their number or presence, not their offsets,
    // so nothing may be allocated between them.
    const SndRecord record{};
    allocate(&record, sizeof record);
    const SndReleaseSlot release{};
    allocate(&release, sizeof release);
    addVariables();
    // The first of the names is the event's own.
    const std::size_t parameters = line.names.size() - 1;
    m_object.hasParameterSlot = parameters > 0;
    if (parameters == 0)
        return;
    SndParameterSlot slot{};
    slot.count = std::uint8_t(parameters);
    const std::size_t at = allocate(&slot, sizeof slot) + sizeof slot;
    const std::vector<Word> values(parameters);
    allocate(values.data(), parameters * sizeof(Word));
    for (std::size_t i = 0; i < parameters; ++i)
        m_names[line.names[i + 1]] = {Value::Kind::word, 0, at + i * sizeof(Word)};
}

void PatchCompiler::addVariables()
{
    for (const std::string& name : patchVariables(m_lines))
    {
        // The import fills in the handle at the start of the slot, while formulas read the slot's
        // value word.
        const SndVariableSlot slot{};
        const std::size_t at = allocate(&slot, sizeof slot);
        m_object.imports.push_back({at, SndModuleImport::Kind::variable, name});
        m_names[name] = {Value::Kind::word, 0, at + offsetof(SndVariableSlot, value)};
        ++m_object.variableSlots;
    }
}

// "hold in=MS out=MS": the record stays until the event is released, and `held` follows it from 0 to full and
// back.
void PatchCompiler::readHold(std::span<const std::string> words)
{
    std::string text;
    for (const std::string& word : words)
        text += word + " ";
    SoundLine line(text, m_line->place);
    const Value in = constant(Word(line.takeNumber("in", 0, 0, 60'000))),
                out = constant(Word(line.takeNumber("out", 0, 0, 60'000)));
    line.finish();
    // Before the release the level glides to full in the time `in`, afterwards to 0 in the time
    // `out`. It is kept, as `held` and the flag below both read it.
    const Value isOver = released();
    const Value level = keep(glide(choose(isOver, constant(0), constant(kFull)), choose(isOver, out, in)));
    m_names["held"] = level;
    // The first part holds while the level is still 0 at the start, the second during the fade.
    // With out=500 the flag drops when the level reaches 0, some 500 milliseconds after the
    // release.
    m_holds = keep(any({inverse(isOver), level}));
    m_alive.push_back(*m_holds);
}

// The numbers of the sounds and streams in the order of their names, and how many takes each name has.
std::vector<std::byte> PatchCompiler::soundList(std::span<const std::string> names, std::size_t& takes) const
{
    std::vector<SndSoundEntry> entries;
    for (const std::string& name : names)
    {
        // All takes of a name lie together, samples before streams. Every name needs as many takes
        // as the first, because readPlay finds an entry by multiplying; `takes` must come in as 0,
        // which means not yet known.
        const std::size_t before = entries.size();
        for (std::size_t i = 0; i < m_sounds.bank.soundNames.size(); ++i)
            if (m_sounds.bank.soundNames[i] == name)
                entries.push_back({0, 0, {}, Word(i), 0});
        for (std::size_t i = 0; i < m_sounds.bank.streamNames.size(); ++i)
            if (m_sounds.bank.streamNames[i] == name)
            {
                // A stream is identified by its offset, a sample by its index in the bank.
                const auto offset = Word(m_sounds.streamOffsets[i]);
                const bool loops = m_sounds.bank.streams[i].loopEnd > 0;
                entries.push_back(
                    {std::uint8_t(loops ? 2 : 1), std::uint8_t(loops ? 100 : 50), {}, offset, offset});
            }
        const std::size_t found = entries.size() - before;
        if (found == 0 || (takes && found != takes))
            fail(found ? "the sounds of a line have the same number of takes"
                       : "there is no sound \"" + name + "\"");
        takes = found;
    }
    std::vector<std::byte> list(4 + entries.size() * sizeof entries[0]);
    const auto count = Word(entries.size());
    std::memcpy(list.data(), &count, sizeof count);
    std::memcpy(&list[4], entries.data(), entries.size() * sizeof entries[0]);
    return list;
}

void PatchCompiler::writeVariable(const std::string& variable, const Value& value, Word low)
{
    VariableBlock block{};
    block.low = low;
    block.high = INT32_MAX;
    block.lastInput = INT32_MIN;
    emit(SndService::writeVariable, block, {{offsetof(VariableBlock, input), value}});
    // The handle is the first word of the block, and the block is the operand of the step that was
    // just emitted.
    m_object.imports.push_back({m_object.program.back().operand, SndModuleImport::Kind::variable, variable});
}

// Any take but the last one, which a shared variable remembers.
Value PatchCompiler::drawTake(std::size_t takes)
{
    const std::string variable = takeVariable(m_object.event, m_plays);
    // Needs at least two takes. The step is 1 to takes - 1, so the sum modulo takes can't be the
    // last take again: with 3 takes and 2 as the last one, steps 1 and 2 lead to 0 and 1.
    RandomBlock block{};
    block.base = 1;
    block.range = Word(takes) - 1;
    const Value step = emit(SndService::random, block, {{offsetof(RandomBlock, enable), first()}});
    // Taken once, because the variable is overwritten below. Without that, the next tick would add
    // the step to the new take and change the sound.
    const Value take = once(
        two(SndService::remainder, two(SndService::sumOfTwo, step, name(variable)), constant(Word(takes))));
    writeVariable(variable, take, 0);
    return take;
}

// "play SOUND ... choice=FORMULA on=FORMULA volume=FORMULA ..."
void PatchCompiler::readPlay(std::span<const std::string> words, const std::string& result)
{
    std::vector<std::string> names;
    std::vector<std::pair<std::string, std::string>> settings;
    // A word with an equals sign is a setting, so a formula here is written without blanks.
    for (const std::string& word : words)
        if (const std::size_t equals = word.find('='); equals != word.npos)
            settings.emplace_back(word.substr(0, equals), word.substr(equals + 1));
        else
            names.push_back(word);
    std::size_t takes = 0;
    std::vector<std::byte> list = soundList(names, takes);
    if (takes == 0)
        fail("what is to be played?");

    // A hold line acts on plays below it, as m_holds is looked up now. A setting `on` replaces
    // this state and is not combined with it.
    Value entry = takes > 1 ? drawTake(takes) : constant(0), isOn = m_holds ? *m_holds : constant(1);
    std::vector<std::pair<SndParameter, Value>> parameters;
    for (const auto& [key, text] : settings)
    {
        const auto known = std::ranges::find(kParameterKeys, key, &ParameterKey::name);
        const Value value = keep(formula(text));
        // Entries are grouped by name: with 3 takes for each name, choice 1 and take 2 give entry
        // 1 * 3 + 2 = 5.
        if (key == "choice")
            entry = keep(
                two(SndService::sumOfTwo, entry, two(SndService::product, value, constant(Word(takes)))));
        else if (key == "on")
            isOn = value;
        else if (known != std::end(kParameterKeys))
            parameters.emplace_back(known->parameter, value);
        else
            fail("\"" + key + "\" means nothing to a sound");
    }

    // The slot states the number of its parameters, and their records follow it directly. All
    // formulas were compiled above, so their blocks can't fall in between.
    SndSoundSlot slot{};
    slot.playing = -1;
    slot.player = SndSoundSlot::kNoPlayer;
    slot.parameterCount = std::uint8_t(parameters.size());
    const std::size_t at = allocate(&slot, sizeof slot);
    m_object.soundSlots.push_back(std::uint32_t(at));
    m_object.references.push_back({at + offsetof(SndSoundSlot, sounds), std::move(list)});
    for (const auto& [parameter, value] : parameters)
    {
        const SndSlotParameter record{parameter, {}, 0, 0};
        bind(value, allocate(&record, sizeof record) + offsetof(SndSlotParameter, requested));
    }
    bind(entry, at + offsetof(SndSoundSlot, requestedEntry));
    bind(isOn, at + offsetof(SndSoundSlot, requestedState));
    m_object.program.push_back({std::uint8_t(SndService::soundSlot), {}, std::uint16_t(at), 0, {}});
    // Kept because a later line may read it by name, and the end of the event reads it too.
    const Value plays = keep({Value::Kind::result, 0, m_object.program.size() - 1});
    if (!result.empty())
        m_names[result] = plays;
    m_alive.push_back(plays);
    ++m_plays;
}

// "set VARIABLE = FORMULA"
void PatchCompiler::readSet(std::string_view text)
{
    const std::size_t equals = text.find('=');
    // Without an equals sign the whole text is split, and the check below refuses it.
    const std::vector<std::string> words = splitWords(text.substr(0, std::min(equals, text.size())));
    if (words.size() != 2 || equals == text.npos || !isVariable(words[1]))
        fail("a variable is set by: set VARIABLE = FORMULA");
    writeVariable(words[1], formula(text.substr(equals + 1)), INT32_MIN);
}

void PatchCompiler::readLine()
{
    // A line needs a word in front of its comment, since the first word decides what it is. The
    // keywords are tested before \"NAME = FORMULA\", so hold, play and set can't name a value.
    const std::string_view text = std::string_view(m_line->text).substr(0, m_line->text.find("//"));
    const std::vector<std::string> words = splitWords(text);
    const std::span<const std::string> all = words;
    if (words[0] == "hold")
        readHold(all);
    else if (words[0] == "play")
        readPlay(all.subspan(1), "");
    else if (words[0] == "set")
        readSet(text);
    else if (words.size() > 2 && words[1] == "=" && words[2] == "play")
        readPlay(all.subspan(3), words[0]);
    else if (words.size() > 2 && words[1] == "=")
        m_names[words[0]] = keep(formula(text.substr(text.find('=') + 1)));
    else
        fail("a line of an event is \"NAME = FORMULA\", \"hold\", \"play\" or \"set\"");
}

// The record ends when nothing holds it and nothing plays.
void PatchCompiler::finish()
{
    const SndOwner owner{};
    m_object.owner = allocate(&owner, sizeof owner);
    // An event without a hold or a play is over from the start: the template gets 1, and the
    // program runs once to set its variables.
    const Value isOver = m_alive.empty() ? constant(1) : inverse(any(m_alive));
    bind(keep(isOver), m_object.owner + offsetof(SndOwner, destroy));
    // Comes after all other steps, so they have done their work before the record goes.
    m_object.program.push_back(
        {std::uint8_t(SndService::destroyRecord), {}, std::uint16_t(m_object.owner), 0, {}});
    m_object.program.push_back({SndStep::kEnd, {}, 0, 0, {}});
}

ModuleObject PatchCompiler::compile()
{
    readHead();
    for (const PatchLine& line : m_lines.subspan(1))
    {
        m_line = &line;
        readLine();
    }
    finish();
    // The object is moved out, so a compiler serves for one event.
    return std::move(m_object);
}

ModuleObject compilePatch(std::span<const PatchLine> lines, const PlayableSounds& sounds)
{
    return PatchCompiler(lines, sounds).compile();
}

} // namespace Forge
