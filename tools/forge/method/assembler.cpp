// Assembles method texts: what a method declares before its techniques.

#include "forge/method/method.h"
#include "forge/method/states.h"
#include "forge/method/technique.h"

namespace Forge
{

namespace
{

using ParameterKind = MethodParameter::Kind;

// `input` is the element's input register and also sets the order in which a stream must list its
// elements; `size` is in bytes. The `format` values of a stream are added up, so palette holds
// just the difference that turns kPosition into kWeightedPosition, and uv and uv2 both count
// although they share kTexture. colour and light share input 5, so a method can't have both.
struct ElementName
{
    std::string_view name;
    VertexElement element;
    std::uint32_t input;
    GpuElement::Type type;
    std::uint32_t size, format;
};
constexpr ElementName kElements[] = {
    {"position", VertexElement::position, 0, GpuElement::float3, 12, GpuVertexFormat::kPosition},
    {"palette", VertexElement::palette, 2, GpuElement::bytes4, 4,
     GpuVertexFormat::kWeightedPosition - GpuVertexFormat::kPosition},
    {"normal", VertexElement::normal, 3, GpuElement::float3, 12, GpuVertexFormat::kNormal},
    {"colour", VertexElement::colour, 5, GpuElement::colour, 4, GpuVertexFormat::kDiffuse},
    {"light", VertexElement::light, 5, GpuElement::colour, 4, GpuVertexFormat::kDiffuse},
    {"uv", VertexElement::uv, 7, GpuElement::float2, 8, GpuVertexFormat::kTexture},
    {"uv2", VertexElement::uv2, 8, GpuElement::float2, 8, GpuVertexFormat::kTexture}};

struct ParameterKindName
{
    std::string_view name;
    ParameterKind kind;
};
constexpr ParameterKindName kParameterKinds[] = {
    {"import", ParameterKind::import},     {"variable", ParameterKind::variable},
    {"state", ParameterKind::state},       {"texture", ParameterKind::texture},
    {"selector", ParameterKind::selector}, {"given", ParameterKind::given},
    {"mixtures", ParameterKind::mixtures}};

// `floats` is both how many values the variable stores and the most that its declaration may give.
struct VariableType
{
    std::string_view name;
    std::size_t floats;
};
constexpr VariableType kVariableTypes[] = {
    {"Coordinate4", 4}, {"Matrix", 16}, {"Light", 28}, {"IrradLight", 40}};

MethodParameter readParameter(const MethodStatement& statement)
{
    MethodParameter parameter{statement.word(1),
                              lookUpNamed(kParameterKinds, statement.word(2), "kind of parameter").kind};
    if (parameter.kind == ParameterKind::import)
    {
        parameter.symbol = statement.word(3);
        parameter.count = statement.words.size() > 4 ? statement.number<std::uint32_t>(4) : 1;
    }
    else if (parameter.kind == ParameterKind::variable)
    {
        // Words 0 to 3 are the keyword, name, kind and type, so the numbers start at 4. Values
        // that are left out stay 0: `parameter tint variable Coordinate4 1 0.5` gives 1, 0.5, 0,
        // 0, and a fifth number would be refused.
        constexpr std::size_t kFirstValue = 4;
        parameter.symbol = statement.word(3);
        parameter.values.resize(lookUpNamed(kVariableTypes, parameter.symbol, "type of variable").floats);
        if (statement.words.size() > kFirstValue + parameter.values.size())
            throw Error("too many numbers for a " + parameter.symbol);
        for (std::size_t i = kFirstValue; i < statement.words.size(); ++i)
            parameter.values[i - kFirstValue] = statement.number<float>(i);
    }
    return parameter;
}

// Builds one method from its statements in order. Declarations come first: from the first
// `technique` on, add() hands the other statements to the open technique, so the streams and
// parameters are complete before a technique gets them. finish() is for one call at the end.
class MethodAssembler
{
public:
    explicit MethodAssembler(const std::string& name)
    {
        m_method.name = name;
        // This takes index 0, so the text's own parameters count from 1, and none of them can be
        // called `Parameters`.
        m_method.parameters.push_back({"Parameters", ParameterKind::counts});
        m_method.state.SetCullEnable(true);
        m_method.state.SetCullDirection(QVGL::CullDirection::clockwise);
        m_method.state.SetAlphaTestEnable(false);
    }

    void add(const MethodStatement& statement)
    {
        const std::string& keyword = statement.keyword();
        if (keyword == "technique")
        {
            // The open technique must write its PCode before emplace destroys it.
            finishTechnique();
            m_technique.emplace(m_method, m_inputs, statement);
        }
        else if (m_technique)
            m_technique->add(statement);
        else if (keyword == "stream")
            addStream(statement);
        else if (keyword == "parameter")
        {
            if (findNamed(m_method.parameters, statement.word(1)))
                throw Error("there is a parameter '" + statement.word(1) + "' already");
            m_method.parameters.push_back(readParameter(statement));
        }
        else if (keyword == "default")
        {
            // The word carries the offset of its value within the state. A later default for the
            // same offset therefore replaces an earlier one, or a setting from the constructor.
            const StateWord word = readStateWord(statement);
            std::memcpy(reinterpret_cast<std::byte*>(&m_method.state) + word.offset, &word.value,
                        sizeof word.value);
        }
        else
            throw Error("'" + keyword + "' is no declaration of a method");
    }

    Method finish()
    {
        if (!m_technique)
            throw Error("the method " + m_method.name + " has no technique");
        // Writes the last technique into m_pcode, so it has to come before m_pcode.finish().
        finishTechnique();
        m_method.effect.declaration.push_back(GpuToken::kDeclarationEnd);
        m_method.pcode = m_pcode.finish();
        return m_method;
    }

private:
    // Adds a stream to the vertex declaration and lays out its vertex. For example, `stream
    // position normal uv` has the inputs 0, 3 and 7 and a stride of 12 + 12 + 8 = 32 bytes.
    void addStream(const MethodStatement& statement)
    {
        std::vector<std::uint32_t>& declaration = m_method.effect.declaration;
        // The number of streams before this one is added is its own index, from 0.
        declaration.push_back(GpuToken::stream(std::uint32_t(m_method.streams.size())));
        VertexStream& stream = m_method.streams.emplace_back();
        for (const std::string& name : std::span(statement.words).subspan(1))
        {
            const ElementName& element = lookUpNamed(kElements, name, "element of a vertex");
            // m_inputs runs on across streams, so the inputs must rise across them too: after uv
            // (7) a second stream may hold uv2 (8) but not normal (3). This also refuses an
            // element that is listed twice.
            if (!m_inputs.empty() && m_inputs.back().first >= element.input)
                throw Error("'" + name + "' is out of order");
            declaration.push_back(GpuToken::element(element.input, element.type));
            m_inputs.push_back({name, element.input, 1});
            stream.elements.push_back(element.element);
            stream.stride += element.size;
            stream.format += element.format;
        }
    }

    void finishTechnique()
    {
        if (m_technique)
            m_technique->finish(m_pcode);
        m_technique.reset();
    }

    Method m_method;
    std::vector<NamedRegisters> m_inputs;
    QVGL::PCodeWriter m_pcode;
    std::optional<TechniqueAssembler> m_technique;
};

} // namespace

Methods assembleMethods(std::string_view text, std::string_view file)
{
    // Stays outside the try below, because these errors name the file and line already and would
    // get a second prefix.
    const std::vector<MethodStatement> statements = readMethodStatements(text, file);
    Methods methods;
    std::optional<MethodAssembler> assembler;
    const auto finishMethod = [&]
    {
        if (!assembler)
            return;
        const Method method = assembler->finish();
        if (!methods.emplace(method.name, method).second)
            throw Error("two methods are called " + method.name);
    };
    int line = 0;
    try
    {
        for (const MethodStatement& statement : statements)
        {
            line = statement.line;
            if (statement.keyword() == "method")
            {
                // Has to come before emplace, which destroys the assembler of the previous method.
                finishMethod();
                assembler.emplace(statement.word(1));
            }
            else if (assembler)
                assembler->add(statement);
            else
                throw Error("'" + statement.keyword() + "' stands outside a method");
        }
        // No further `method` statement ends the last method, so it is finished here.
        finishMethod();
    }
    catch (const Error& error)
    {
        throw Error(std::string(file) + ":" + std::to_string(line) + ": " + error.what());
    }
    return methods;
}

} // namespace Forge
