// Primitive states as object files describe them.

#include "qvgl/display/device_caps.h"
#include "qvgl/display/display.h"
#include "qvgl/object/symbols.h"
#include "qvgl/state/param_text.h"
#include "qvgl/state/prim_state.h"
#include "system/memory.h"

namespace QVGL
{

namespace
{

// clang-format off
constexpr Enumerator kEnumerators[] = {
    {"PT_POINTLIST", 1}, {"PT_LINELIST", 2}, {"PT_LINESTRIP", 3},
    {"PT_TRIANGLELIST", 4}, {"PT_TRIANGLESTRIP", 5}, {"PT_TRIANGLEFAN", 6},
    {"PT_LINELOOP", -1}, {"PT_QUADLIST", -1}, {"PT_QUADSTRIP", -1}, {"PT_POLYGON", -1}, {"PT_SPRITE", -1},
    {"S_FLAT", 0}, {"S_GOURAUD", 1}, {"S_SPECULAR", 2},
    {"ABM_OFF", 0}, {"ABM_BLEND", 1}, {"ABM_ADD", 2}, {"ABM_ATTENUATE", 3},
    {"ABM_MODULATE", 4}, {"ABM_SUBTRACT", 5}, {"ABM_CUSTOM", 6},
    {"ATM_NEVER", 1}, {"ATM_LESS", 2}, {"ATM_EQUAL", 3}, {"ATM_LEQUAL", 4},
    {"ATM_GREATER", 5}, {"ATM_NOTEQUAL", 6}, {"ATM_GEQUAL", 7}, {"ATM_ALWAYS", 8},
    {"TM_OPAQUE", 0}, {"TM_ALPHA", 1}, {"TM_CHROMAKEY", 2},
    {"DTM_NEVER", 1}, {"DTM_LESS", 2}, {"DTM_EQUAL", 3}, {"DTM_LEQUAL", 4},
    {"DTM_GREATER", 5}, {"DTM_NOTEQUAL", 6}, {"DTM_GEQUAL", 7}, {"DTM_ALWAYS", 8},
    {"TCT_STQ", 0}, {"TCT_UV", 1},
    {"CD_CLOCKWISE", 2}, {"CD_COUNTERCLOCKWISE", 3},
    {"DBT_NONE", 0}, {"DBT_Z", 1}, {"DBT_W", 2}};

// The numbers are cast straight to the enumerations of GeoPrimState and the device, so they must
// match those: PCCD_CW is 0, as is CullDirection::clockwise. A lookup searches the whole table and
// does not check that the name is of the kind that the statement expects.
constexpr Enumerator kPCValues[] = {
    {"PCFM_POINT", 1}, {"PCFM_WIREFRAME", 2}, {"PCFM_SOLID", 3},
    {"PCCD_CW", 0}, {"PCCD_CCW", 1},
    {"PCBO_ADD", 1}, {"PCBO_SUBTRACT", 2}, {"PCBO_REVSUBTRACT", 3}, {"PCBO_MIN", 4}, {"PCBO_MAX", 5},
    {"PCBF_ZERO", 1}, {"PCBF_ONE", 2}, {"PCBF_SRCCOLOR", 3}, {"PCBF_INVSRCCOLOR", 4},
    {"PCBF_SRCALPHA", 5}, {"PCBF_INVSRCALPHA", 6}, {"PCBF_DESTALPHA", 7}, {"PCBF_INVDESTALPHA", 8},
    {"PCBF_DESTCOLOR", 9}, {"PCBF_INVDESTCOLOR", 10}, {"PCBF_SRCALPHASAT", 11},
    {"PCBF_BOTHSRCALPHA", 12}, {"PCBF_BOTHINVSRCALPHA", 13}};
// clang-format on

std::uint32_t ParseEnum(const std::string& text)
{
    // Names listed with -1 count as known, so they print nothing and come back as 0xFFFFFFFF,
    // whereas an unknown name prints the message and gives 0.
    return ParseEnumerator(kEnumerators, text,
                           "INTERNAL ERROR: Invalid GeoPrimState function parameter '%s'\n");
}

std::uint32_t ParsePCValue(const std::string& text)
{
    return ParseEnumerator(kPCValues, text, "INTERNAL ERROR: Invalid GeoPrimState value %s\n");
}

// "SetChromaColour" is known too, and changes nothing.
void ApplyStatement(GeoPrimState& state, const ParamStatement& statement)
{
    // Parse gives each statement at least one argument, so this element exists even for
    // "SetShading=", where it is empty. The count in each test below then skips a known name that
    // has too many arguments.
    const std::string& value = statement.arguments[0];
    if (statement.Is("SetPrimitiveType", 1))
        state.SetPrimitiveType(GpuPrimitive(ParseEnum(value)));
    else if (statement.Is("SetShading", 1))
        state.SetShading(Shading(ParseEnum(value)));
    else if (statement.Is("SetCullEnable", 1))
        state.SetCullEnable(ParseBool(value));
    else if (statement.Is("SetTextureEnable", 1))
        state.SetTextureEnable(ParseBool(value));
    else if (statement.Is("SetTextureCoordType", 1))
        ParseEnum(value); // both kinds are drawn alike
    else if (statement.Is("SetDepthTestMethod", 1))
        state.SetDepthTestMethod(GpuCompare(ParseEnum(value)));
    else if (statement.Is("SetTransparencyMethod", 1))
        state.SetTransparencyMethod(Transparency(ParseEnum(value)));
    else if (statement.Is("SetAlphaBlendMode", 1))
        state.SetAlphaBlendMode(AlphaBlendMode(ParseEnum(value)));
    else if (statement.Is("SetAlphaTestEnable", 1))
        state.SetAlphaTestEnable(ParseBool(value));
    else if (statement.Is("SetAlphaCompareValue", 1))
        state.SetAlphaCompareValue(std::uint32_t(ParseInteger(value).value_or(0)));
    else if (statement.Is("SetAlphaTestMethod", 1))
        state.SetAlphaTestMethod(GpuCompare(ParseEnum(value)));
}

// False as well while there are no capabilities to ask. The statement that depends on this then
// matches no branch, and the state keeps the operation it had.
bool hasBlendOperations()
{
    const DeviceCaps* caps = PCDisplay::GetCaps();
    return caps && caps->abilities.blendOperation;
}

// Handles the names that begin with PCEXTOBJ. Some members are written directly because
// GeoPrimState has no setter for them. The operation given to PCEXTOBJ_SetAlphaBlend is stored
// without asking hasBlendOperations, unlike that of PCEXTOBJ_SetBlendOperation. With PCBF_ONE,
// PCBF_ONE and PCBO_ADD the three values are 2, 2 and 1. A statement for depth writes replaces
// kAsDisplay by 0 or 1, after which the display's setting no longer matters to this state.
void applyPCStatement(GeoPrimState& state, const ParamStatement& statement)
{
    const std::vector<std::string>& values = statement.arguments;
    if (statement.Is("PCEXTOBJ_SetCullDirection", 1))
        state.SetCullDirection(CullDirection(ParsePCValue(values[0])));
    else if (statement.Is("PCEXTOBJ_SetFillMode", 1))
        state.fillMode = GpuFill(ParsePCValue(values[0]));
    else if (statement.Is("PCEXTOBJ_SetBlendOperation", 1) && hasBlendOperations())
        state.blendOperation = GpuBlendOperation(ParsePCValue(values[0]));
    else if (statement.Is("PCEXTOBJ_SetAlphaBlend", 3))
        state.SetAlphaBlend(GpuBlend(ParsePCValue(values[0])), GpuBlend(ParsePCValue(values[1])),
                            GpuBlendOperation(ParsePCValue(values[2])));
    else if (statement.Is("PCEXTOBJ_SetNumPatchSegments", 1))
        state.patchSegments = ParseFloat(values[0]);
    else if (statement.Is("PCEXTOBJ_SetZWritesEnable", 1))
        state.SetZWritesEnable(ParseBool(values[0]));
}

// Makes an object from its description alone, which is why the loader goes unused. The parsed
// state is a temporary that initialises the allocated one.
RuntimeType::Made construct(std::string_view description, DynamicLoader&)
{
    return {MEM_new<GeoPrimState>("QVGL::GeoPrimState", 0, GeoPrimState::CreateFromText(description))};
}

// Ties the type's name to its creation and its disposal. GeoPrimState has only plain members and
// no destructor to run, so giving back the memory is enough.
const SymbolEntry kType(gRuntimeTypes, "QVGL::GeoPrimState",
                        {construct, [](void* state, std::uint32_t) { MEM_free(state); }});

} // namespace

// Statements take effect in the order of the text, and later ones win. SetAlphaBlendMode with
// ABM_ADD followed by PCEXTOBJ_SetAlphaBlend ends with the explicit factors; the other way round,
// sourceAlpha and one replace them.
GeoPrimState GeoPrimState::CreateFromText(std::string_view text)
{
    // Whatever the text does not mention keeps the defaults of the members, so an empty text gives
    // the default state.
    GeoPrimState state;
    for (const ParamStatement& statement : ParamText::Parse(text))
        if (statement.name.starts_with("PCEXTOBJ"))
            applyPCStatement(state, statement);
        else
            ApplyStatement(state, statement);
    return state;
}

} // namespace QVGL
