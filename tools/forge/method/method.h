// Render methods as the assembler makes them from the texts in content/methods/, whose README describes the
// language. `forge method` writes them to data/qvglrm.o; the model writer gives each draw a copy of its
// method's PCode.
#pragma once

#include "forge/forge.h"
#include "forge/object/object_writer.h"
#include "qvgl/program/effect_block.h"
#include "qvgl/state/prim_state.h"

namespace Forge
{

// What a vertex holds, in the order in which a stream must list it.
enum class VertexElement
{
    position,
    palette, // the index of the vertex's skinning entry
    normal,
    colour,
    light, // the colour with red, green and blue halved, for shaders that double them
    uv,
    uv2
};

struct VertexStream
{
    std::vector<VertexElement> elements;
    std::uint32_t stride = 0;
    std::uint32_t format = 0; // GpuVertexFormat bits
};

struct MethodParameter
{
    enum class Kind
    {
        counts,   // parameter 0
        import,   // a variable of the program
        variable, // numbers in the model, which lists them among its symbols
        state,
        texture,
        selector,
        mixtures, // the skinning entries
        given     // the caller binds it at run time; no model can
    };
    std::string name;
    Kind kind;
    std::string symbol;        // an import's name, or a variable's type
    std::uint32_t count = 1;   // of an import's items
    std::vector<float> values; // a variable's default
};

struct Method
{
    std::string name;
    std::vector<MethodParameter> parameters;
    std::vector<VertexStream> streams;
    QVGL::GeoPrimState state;          // for materials that have none of their own
    std::uint32_t paletteCapacity = 0; // 0 if the method does not skin
    std::vector<std::uint32_t> pcode;  // its streams have no data
    EffectBlock effect;
};
using Methods = std::map<std::string, Method, std::less<>>;

inline constexpr std::string_view kMethodFolder = "content/methods";

// Throws an Error that names the file and the line.
Methods assembleMethods(std::string_view text, std::string_view file);
// Assembles the game's methods. A format that calls this lists kMethodFolder among its sources.
Methods readMethods(const Place& place);

// Returns an object file with a "RenderMethod" symbol for each method.
std::vector<std::byte> writeMethods(const Methods& methods);
// Adds the table of the method's parameter names and returns its place.
ObjectWriter::At addParameterNames(ObjectWriter& file, const Method& method);
std::int32_t selectorOf(const Method& method);

} // namespace Forge
