/*
 * Translates shader instructions, one statement at a time, into GPU tokens. add() looks up the
 * instruction, destination() and source() encode its operands, and both find their registers
 * through findRegister(), which knows the method's own names as well as the fixed ones. The tokens
 * gather behind a version token that the constructor sets, and finish() returns them with an end
 * token. Ordinary instructions are also run through the device's translator one by one, so an
 * operand that the stage doesn't allow fails at its own statement.
 */
#include "forge/method/shader.h"

#include "platform/gpu/tokens.h"

namespace Forge
{

namespace
{

using namespace GpuToken;

constexpr std::uint32_t kVersion11 = 0x0101;
// The write mask takes four bits from bit 16 on: x is bit 16 and w is bit 19.
constexpr std::uint32_t kMaskShift = 16, kAllComponents = 15;

struct Mnemonic
{
    std::string_view name;
    Code code;
    // The number of operands after the destination; tex has none, so its statement is just the
    // keyword and a register.
    std::size_t sources;
};
constexpr Mnemonic kMnemonics[] = {{"mov", mov, 1}, {"add", add, 2}, {"sub", sub, 2}, {"mad", mad, 3},
                                   {"mul", mul, 2}, {"rcp", rcp, 1}, {"rsq", rsq, 1}, {"dp3", dp3, 2},
                                   {"dp4", dp4, 2}, {"min", min, 2}, {"max", max, 2}, {"slt", slt, 2},
                                   {"sge", sge, 2}, {"lit", lit, 1}, {"lrp", lrp, 3}, {"tex", tex, 0}};

struct Modifier
{
    std::string_view name;
    std::uint32_t bits;
};
constexpr Modifier kResultModifiers[] = {
    {"sat", kSaturated}, {"x2", kTwice}, {"x4", kFourTimes}, {"half", kHalf}};
// source() tries these once each in this order, so prefixes combine only in the same order:
// `-bias:r0` is read as negated and biased, but in `bias:-r0` the minus would stay in the
// register's name and fail.
constexpr Modifier kSourcePrefixes[] = {
    {"1-", kComplement}, {"-", kNegated}, {"bias:", kBiased}, {"signed:", kSigned}};

struct FixedRegister
{
    std::string_view name;
    Kind kind;
    std::uint32_t number;
};
constexpr FixedRegister kVertexRegisters[] = {{"a0", address, 0},
                                              {"out_position", raster, 0},
                                              {"out_fog", raster, 1},
                                              {"out_colour", colour, 0},
                                              {"out_specular", colour, 1}};
constexpr FixedRegister kPixelRegisters[] = {{"colour", input, 0}, {"specular", input, 1}};
// These are followed by their number.
constexpr FixedRegister kNumberedRegisters[] = {{"r", temporary}, {"t", texture}, {"out_uv", coordinates}};

// Splits "name.xyz" at the dot.
std::pair<std::string_view, std::string_view> splitComponents(std::string_view text)
{
    const std::size_t dot = text.find('.');
    return {text.substr(0, dot), dot == text.npos ? "" : text.substr(dot + 1)};
}

std::uint32_t componentOf(char letter)
{
    // Both spellings share one number through the remainder: g is at index 5 and gives 1, as y
    // does.
    const std::size_t index = std::string_view("xyzwrgba").find(letter);
    if (index == std::string_view::npos)
        throw Error(std::string("'") + letter + "' is no component");
    return std::uint32_t(index % 4);
}

} // namespace

// `relative` means that the address register a0 is added to `number` when the shader runs.
struct ShaderAssembler::Register
{
    Kind kind;
    std::uint32_t number;
    bool relative = false;
};

ShaderAssembler::ShaderAssembler(Stage stage, std::vector<NamedRegisters> inputs,
                                 std::vector<NamedRegisters> constants)
    : m_stage(stage), m_inputs(std::move(inputs)),
      m_constants(std::move(constants)), m_tokens{(stage == Stage::vertex ? kVertexVersion : kPixelVersion) +
                                                  kVersion11}
{
}

// `rows` registers from this one on will be read.
ShaderAssembler::Register ShaderAssembler::findRegister(std::string_view text, std::uint32_t rows) const
{
    // Names are tried from the most specific: loaded parameters, vertex elements, the stage's
    // fixed registers, then numbered ones. A parameter thus hides a register of the same name.
    const std::string_view name = text.substr(0, text.find('['));
    if (const NamedRegisters* constants = findNamed(m_constants, name))
    {
        // Takes what stands between the brackets; a bare name means index 0. For `m[a0+3]` this is
        // `a0+3`, which becomes relative with offset 3, so if m starts at constant 10 the register
        // is 13.
        std::string_view index =
            name == text ? "0" : text.substr(name.size() + 1, text.size() - name.size() - 2);
        const bool relative = index.starts_with("a0");
        if (relative)
            index = index == "a0" ? "0" : index.substr(std::string_view("a0+").size());
        const auto offset = NUMBER_read<std::uint32_t>(index);
        // The whole run must fit: in a parameter of 4 registers, offset 0 with 4 rows passes, but
        // offset 1 with 4 rows reaches 5 and fails.
        if (!offset || *offset + rows > constants->count)
            throw Error("'" + std::string(text) + "' lies outside its parameter");
        return {constant, constants->first + *offset, relative};
    }
    if (const NamedRegisters* element = findNamed(m_inputs, text))
        return {input, element->first};
    if (const FixedRegister* fixed =
            m_stage == Stage::vertex ? findNamed(kVertexRegisters, text) : findNamed(kPixelRegisters, text))
        return {fixed->kind, fixed->number};
    // A family's name must be followed by a number alone, so `r12` is temporary register 12, while
    // a word that merely starts with r falls through to the error.
    for (const FixedRegister& family : kNumberedRegisters)
        if (text.starts_with(family.name))
            if (const auto number = NUMBER_read<std::uint8_t>(text.substr(family.name.size())))
                return {family.kind, *number};
    throw Error("'" + std::string(text) + "' is no register, element or loaded parameter");
}

std::uint32_t ShaderAssembler::destination(std::string_view text) const
{
    const auto [name, components] = splitComponents(text);
    const Register target = findRegister(name, 1);
    // Without components the whole register is written. Letters set bits, so their order doesn't
    // matter: `.xz` gives 1 + 4 = 5.
    std::uint32_t mask = components.empty() ? kAllComponents : 0;
    for (const char letter : components)
        mask |= 1 << componentOf(letter);
    return written(target.kind, target.number, mask);
}

// A swizzle of fewer than four letters repeats its last one.
std::uint32_t ShaderAssembler::source(std::string_view text, std::uint32_t rows) const
{
    std::uint32_t bits = 0;
    for (const Modifier& prefix : kSourcePrefixes)
        if (text.starts_with(prefix.name))
        {
            bits |= prefix.bits;
            text.remove_prefix(prefix.name.size());
        }
    auto [name, components] = splitComponents(text);
    if (components.empty())
        components = "xyzw";
    std::uint32_t swizzle = 0;
    // Each component takes two bits, x lowest. `.xy` is read as x, y, y, y, which gives 0 + 4 + 16
    // + 64 = 84.
    for (std::size_t i = 0; i < 4; ++i)
        swizzle |= componentOf(components[std::min(i, components.size() - 1)]) << 2 * i;
    const Register from = findRegister(name, rows);
    return read(from.kind, from.number, swizzle) | bits | (from.relative ? kRelative : 0);
}

// Expands to one dot product for each component written: x takes the matrix's first register, y
// the second, and so on. The check asks for row + 1 registers, so a target of `.xyz` needs a
// matrix of just three.
void ShaderAssembler::addMatrixProduct(const MethodStatement& statement, std::uint32_t dotProduct)
{
    statement.expectWords(4);
    const std::uint32_t target = destination(statement.word(1));
    // The first dot product would overwrite a component of the vector that the following ones
    // still read.
    if (splitComponents(statement.word(1)).first == splitComponents(statement.word(2)).first)
        throw Error("'" + statement.keyword() + "' can't write the register that it reads");
    for (std::uint32_t row = 0; row < 4; ++row)
        if (const std::uint32_t component = 1 << (kMaskShift + row); target & component)
            m_tokens.insert(m_tokens.end(),
                            {dotProduct, (target & ~(kAllComponents << kMaskShift)) | component,
                             source(statement.word(2)), source(statement.word(3), row + 1) + row});
}

bool ShaderAssembler::add(const MethodStatement& statement)
{
    std::string_view keyword = statement.keyword();
    if (keyword == "transform" || keyword == "rotate")
    {
        addMatrixProduct(statement, keyword == "transform" ? dp4 : dp3);
        return true;
    }
    // The part before the first underscore is the instruction, and the loop below takes off the
    // modifiers one by one: `mul_x2_sat` is mul with kTwice and kSaturated.
    const Mnemonic* mnemonic = findNamed(kMnemonics, keyword.substr(0, keyword.find('_')));
    if (!mnemonic)
        return false;
    statement.expectWords(2 + mnemonic->sources);
    std::uint32_t target = destination(statement.word(1));
    while (keyword.find('_') != keyword.npos)
    {
        keyword.remove_prefix(keyword.find('_') + 1);
        target |= lookUpNamed(kResultModifiers, keyword.substr(0, keyword.find('_')), "modifier").bits;
    }
    // A complete program of this one instruction, led by the version token, for the translator to
    // judge. The version is left out when the tokens are copied to the shader.
    std::vector<std::uint32_t> alone{m_tokens[0], mnemonic->code, target};
    for (std::size_t i = 0; i < mnemonic->sources; ++i)
        alone.push_back(source(statement.word(2 + i)));
    m_tokens.insert(m_tokens.end(), alone.begin() + 1, alone.end());

    // The device's own translator says what this kind of shader may do.
    alone.push_back(kEnd);
    if (!(m_stage == Stage::vertex ? GPU_readVertexProgram({}, alone) : GPU_readPixelProgram(alone))
             .problem.empty())
        throw Error("this kind of shader can't run '" + statement.keyword() + "' with these operands");
    return true;
}

std::vector<std::uint32_t> ShaderAssembler::finish() const
{
    // Works on a copy, so the end token doesn't get into m_tokens.
    std::vector<std::uint32_t> tokens = m_tokens;
    tokens.push_back(kEnd);
    return tokens;
}

} // namespace Forge
