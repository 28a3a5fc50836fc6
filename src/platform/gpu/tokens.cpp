/*
 * Translates the words of vertex and pixel shaders into GLSL statements, and a vertex declaration
 * into a list of elements. Translator goes through a shader one instruction at a time and writes
 * each as a block of its own, between the head and the tail of a Language, which holds the
 * differences between the two kinds of shader. Whatever can't be translated ends up in `problem`,
 * and translation ends with that instruction. The body is then incomplete, so `problem` has to be
 * looked at first.
 */
#include "platform/gpu/tokens.h"

#include <algorithm>
#include <cstdio>

namespace
{

using namespace GpuToken;

// These are bits, so that one & tells whether an instruction belongs to a language.
enum Users
{
    kVertices = 1,
    kPixels = 2,
    kBoth = 3
};

struct Instruction
{
    Code code;
    int users;
    // The number of source words behind the target's word; the whole instruction takes 2 + reads
    // words.
    std::size_t reads;
    const char* formula; // in GLSL; x, y and z are the arguments
};
// Formulas give a vec4 even for a single number, because assignment() selects parts of the result.
// inversesqrt() and pow() are undefined for negative numbers, hence abs() in rsq and the test of
// x.y in lit. In lrp, x is the weight: x = 1 gives y, and x = 0 gives z.
constexpr Instruction kInstructions[] = {
    {mov, kBoth, 1, "x"},
    {add, kBoth, 2, "x + y"},
    {sub, kBoth, 2, "x - y"},
    {mad, kBoth, 3, "x * y + z"},
    {mul, kBoth, 2, "x * y"},
    {rcp, kVertices, 1, "vec4(1.0 / x.w)"},
    {rsq, kVertices, 1, "vec4(inversesqrt(abs(x.w)))"},
    {dp3, kBoth, 2, "vec4(dot(x.xyz, y.xyz))"},
    {dp4, kBoth, 2, "vec4(dot(x, y))"},
    {min, kVertices, 2, "min(x, y)"},
    {max, kVertices, 2, "max(x, y)"},
    {slt, kVertices, 2, "vec4(lessThan(x, y))"},
    {sge, kVertices, 2, "vec4(greaterThanEqual(x, y))"},
    {lit, kVertices, 1,
     "vec4(1, max(x.x, 0.0), x.x > 0.0 && x.y > 0.0 ? pow(x.y, clamp(x.w, -128.0, 128.0)) : 0.0, 1)"},
    {lrp, kPixels, 3, "mix(z, y, x)"},
    {tex, kPixels, 0, nullptr}};

// A kind of register: how many there are, and the GLSL text, in which # stands for the register's number.
struct Registers
{
    std::uint32_t count;
    const char* text;
    bool readable, writable;
};

struct Language
{
    Users user;
    std::uint32_t oldest, newest; // the shader versions that are accepted
    // The index is the kind in a register's word. Kinds left out of a list have a count of 0 and
    // can be neither read nor written, so registerOf() refuses them.
    std::array<Registers, 8> kinds;
    const char *head, *tail;
};
// The head loads the outputs into arrays and the tail stores them back, so an output that the
// shader doesn't write keeps the value it had before. The 12 in the head must match the count of
// r.
constexpr Language kVertexLanguage = {
    kVertices,
    kVertexVersion + 0x0100,
    kVertexVersion + 0x0101,
    {{{12, "r[#]", true, true},
      {16, "v#", true, false},
      {kGpuVertexConstants, "c[#]", true, false},
      {1, "a0", false, true},
      {2, "raster[#]", false, true},
      {2, "colour[#]", false, true},
      {kGpuStages, "coordinates[#]", false, true}}},
    "vec4 r[12], a0 = vec4(0), raster[2] = vec4[](position, vec4(fog));\n"
    "vec4 colour[2] = vec4[](diffuse, specular);\n"
    "for (int i = 0; i < 12; i++) r[i] = vec4(0);\n",
    "position = raster[0]; fog = raster[1].x; diffuse = colour[0]; specular = colour[1];\n"};
// The colour of the pixel is what r[0] holds at the end. t is both readable and writable, since
// tex puts its texel there.
constexpr Language kPixelLanguage = {
    kPixels,
    kPixelVersion + 0x0100,
    kPixelVersion + 0x0103,
    {{{2, "r[#]", true, true},
      {2, "colour[#]", true, false},
      {kGpuPixelConstants, "k[#]", true, false},
      {4, "t[#]", true, true}}},
    "vec4 r[2] = vec4[](vec4(0), vec4(0)), t[4] = vec4[](r[0], r[0], r[0], r[0]);\n"
    "vec4 colour[2] = vec4[](diffuse, specular);\n",
    "result = clamp(r[0], 0.0, 1.0);\n"};

std::string fill(std::string text, const std::string& value)
{
    // Continuing behind the inserted value leaves a # inside it alone; otherwise such a value
    // would be replaced without end.
    for (std::size_t at = 0; (at = text.find('#', at)) != text.npos; at += value.size())
        text.replace(at, 1, value);
    return text;
}

std::string unknown(std::uint32_t word)
{
    char text[40];
    std::snprintf(text, sizeof text, "the word %08x is not understood", word);
    return text;
}

// Writes the GLSL body, and remembers the first word that it can't translate.
class Translator
{
public:
    Translator(const Language& language, GpuProgramText& program) : m_language(language), m_program(program)
    {
    }

    void translate(GpuTokens words)
    {
        if (words.empty() || words[0] < m_language.oldest || words[0] > m_language.newest)
            return refuse("its version is not known");
        m_program.body = m_language.head;
        std::size_t at = 1;
        // instruction() returns at least 1, so the loop moves on. An instruction that is cut off,
        // or a comment longer than the rest, takes `at` to the end or beyond, and is reported
        // below as a missing end.
        while (at < words.size() && words[at] != kEnd && m_program.problem.empty())
            at += instruction(words.subspan(at));
        if (at >= words.size())
            refuse("it has no end");
        m_program.body += m_language.tail;
    }

private:
    void refuse(const std::string& why)
    {
        if (m_program.problem.empty())
            m_program.problem = why;
    }

    // Translates one instruction and returns its length in words.
    std::size_t instruction(GpuTokens words)
    {
        // A comment has its length in the upper 16 bits: with 3 there, 4 words are skipped.
        if (words[0] == nop || (words[0] & 0xFFFF) == comment)
            return 1 + (words[0] >> 16);
        // The whole word is compared, so an instruction with additional bits set is refused.
        const Instruction* known = std::ranges::find(kInstructions, Code(words[0]), &Instruction::code);
        if (known == std::end(kInstructions) || !(known->users & m_language.user))
        {
            refuse(unknown(words[0]));
            return 1;
        }
        if (words.size() < 2 + known->reads)
            return words.size();
        // Sources are copied before the target is written, so a register can be both. Adding v1 to
        // r0 gives "{ vec4 x = r[0].xyzw; vec4 y = v1.xyzw; r[0].xyzw = (x + y).xyzw; }". The
        // braces let the next instruction use the same names.
        std::string line = "{ ";
        for (std::size_t i = 0; i < known->reads; ++i)
            line += std::string("vec4 ") + "xyz"[i] + " = " + source(words[2 + i]) + "; ";
        m_program.body +=
            line + assignment(words[1], known->formula ? known->formula : texel(words[1])) + " }\n";
        return 2 + known->reads;
    }

    // The target's number chooses both the stage and the coordinates: for t1 the text is
    // texture(stage1, coordinates[1].xy).
    std::string texel(std::uint32_t word)
    {
        if (kindOf(word) != texture)
            refuse(unknown(word));
        return fill("texture(stage#, coordinates[#].xy)", std::to_string(numberOf(word)));
    }

    std::string source(std::uint32_t word)
    {
        static constexpr const char* kChanges[16] = {
            "#", "-#", "(# - 0.5)", "(0.5 - #)", "(2.0 * # - 1.0)", "(1.0 - 2.0 * #)", "(1.0 - #)"};
        std::string text = registerOf(word, &Registers::readable) + ".";
        // From bit 16 on, two bits choose the component for each place: 0xE4 gives xyzw, 0xFF
        // gives wwww.
        for (int part = 0; part < 4; ++part)
            text += "xyzw"[word >> (16 + 2 * part) & 3];
        return changed(word, kChanges, text);
    }

    std::string assignment(std::uint32_t word, const std::string& formula)
    {
        // The index is a power of two in four bits with a sign, so 15 means -1 and halves the
        // value. The brackets are needed because the selected parts are appended to the text.
        static constexpr const char* kScales[16] = {
            "(#)",   "((#) * 2.0)", "((#) * 4.0)", nullptr, nullptr, nullptr, nullptr, nullptr,
            nullptr, nullptr,       nullptr,       nullptr, nullptr, nullptr, nullptr, "((#) * 0.5)"};
        std::string value = changed(word, kScales, formula), parts = ".";
        if (word & kSaturated)
            value = "clamp(" + value + ", 0.0, 1.0)";
        // Bits 16 to 19 stand for x, y, z and w. Both sides get the same parts, so with bits 16
        // and 18 set, x and z are written from x and z.
        for (int part = 0; part < 4; ++part)
            if (word >> (16 + part) & 1)
                parts += "xyzw"[part];
        if (parts == ".")
            refuse(unknown(word));
        return registerOf(word, &Registers::writable) + parts + " = " + value + parts + ";";
    }

    std::string changed(std::uint32_t word, const char* const (&changes)[16], const std::string& value)
    {
        // Used for the changes of sources and the scales of results alike: bits 24 to 27 are the
        // index, and an empty entry is refused.
        const char* change = changes[word >> 24 & 15];
        if (!change)
            refuse(unknown(word));
        return fill(change ? change : "", value);
    }

    std::string registerOf(std::uint32_t word, bool Registers::*allowed)
    {
        const Registers& kind = m_language.kinds[kindOf(word)];
        const bool mayBeRelative = m_language.user == kVertices && kindOf(word) == constant;
        // `allowed` points to either `readable` or `writable`, so one test serves sources and
        // targets. Only a vertex shader's constants can be addressed relative to a0.
        if (!(kind.*allowed) || numberOf(word) >= kind.count || (word & kRelative && !mayBeRelative))
        {
            refuse(unknown(word));
            return {};
        }
        const std::string number = std::to_string(numberOf(word));
        // The mask keeps a relative index within the 256 constants: with a0.x = -1 and the number
        // 0 it is 255.
        return fill(kind.text, word & kRelative ? "(int(floor(a0.x)) + " + number + ") & 255" : number);
    }

    // Three bits give 0 to 7, which fits the eight entries of Language::kinds.
    static Kind kindOf(std::uint32_t word) { return Kind(word >> 28 & 7); }
    static std::uint32_t numberOf(std::uint32_t word) { return word & 0x7FF; }

    const Language& m_language;
    GpuProgramText& m_program;
};

void readDeclaration(GpuTokens words, GpuProgramText& program)
{
    static constexpr std::uint16_t kSizes[] = {4, 8, 12, 16, 4, 4, 4, 8}; // in bytes, by GpuElement::Type
    // Holds the stream and the offset at which the next element begins.
    GpuElement next = {};
    for (const std::uint32_t word : GpuTokens(words.begin(), std::ranges::find(words, kDeclarationEnd)))
    {
        const std::uint32_t low = word & 15, middle = word >> 16 & 15;
        // Here and below, the word is built anew from its parts and compared as a whole, so a
        // stray bit makes it unknown. Choosing a stream sets the offset back to 0.
        if (word == stream(low))
            next = {.stream = std::uint8_t(low)};
        else if (word == skip(middle))
            next.offset = std::uint16_t(next.offset + 4 * middle);
        else if (middle < std::size(kSizes) && word == element(low, GpuElement::Type(middle)))
        {
            program.elements.push_back(
                {next.stream, std::uint8_t(low), GpuElement::Type(middle), next.offset});
            next.offset = std::uint16_t(next.offset + kSizes[middle]);
        }
        else if (word != nop)
            program.problem = unknown(word);
    }
}

} // namespace

GpuProgramText GPU_readVertexProgram(GpuTokens declaration, GpuTokens function)
{
    GpuProgramText program;
    readDeclaration(declaration, program);
    // If the declaration had a problem, the translator's loop doesn't start, and that message is
    // kept.
    Translator(kVertexLanguage, program).translate(function);
    return program;
}

GpuProgramText GPU_readPixelProgram(GpuTokens function)
{
    GpuProgramText program;
    Translator(kPixelLanguage, program).translate(function);
    return program;
}
