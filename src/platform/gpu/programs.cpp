/*
 * Translates fixed-function settings into GLSL text and the uniform data that goes with it.
 * GPU_pipelineOf() packs what changes the text into a small key, and GPU_vertexText() and
 * GPU_pixelText() write the shaders from that key and an optional body. Values that vary without a
 * new program go through GPU_sceneBlock() and GPU_pixelBlock() instead. The two sides have to
 * agree: the blocks' structures with the uniform blocks declared in the text, and the packing of a
 * stage with get().
 */
#include "platform/gpu/programs.h"

#include "platform/gpu/rules.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{

// Bits of GpuPipeline::switches.
enum : std::uint32_t
{
    // The bit ranges must not overlap. Flat shading with comparison 5 and fog 3 gives 1 + 5 * 8 +
    // 3 * 128 = 425.
    kFlat = 1,
    kSpecular = 2,
    kLit = 4,
    kAlphaCompareShift = 3, // 4 bits: GpuCompare
    kFogShift = 7           // 3 bits: GpuFog, or kFogGiven
};
// Lies outside the modes 1 to 3, so the shader's chain of FOG tests ends in its #else branch.
constexpr std::uint32_t kFogGiven = 4; // the vertex shader computes the fog itself

// Where a stage's setting lies in the stage's 64-bit word.
struct Field
{
    GpuStageState state;
    int shift, bits;
};
// The fields follow each other without overlap and fill 61 of the 64 bits. A stage setting that is
// to change the shader text needs a field here, or programs that differ in it would share a key.
constexpr Field kFields[] = {{GpuStageState::colourOperation, 0, 5},
                             {GpuStageState::colourArgument0, 5, 6},
                             {GpuStageState::colourArgument1, 11, 6},
                             {GpuStageState::colourArgument2, 17, 6},
                             {GpuStageState::alphaOperation, 23, 5},
                             {GpuStageState::alphaArgument0, 28, 6},
                             {GpuStageState::alphaArgument1, 34, 6},
                             {GpuStageState::alphaArgument2, 40, 6},
                             {GpuStageState::result, 46, 3},
                             {GpuStageState::coordinates, 49, 3},
                             {GpuStageState::coordinateTransform, 52, 9}};

// Undoes the packing in GPU_pipelineOf(): colourArgument1, for example, is bits 11 to 16. A state
// without a field yields 0.
std::uint32_t get(std::uint64_t stage, GpuStageState state)
{
    for (const Field& field : kFields)
        if (field.state == state)
            return std::uint32_t(stage >> field.shift) & ((1u << field.bits) - 1);
    return 0;
}

// An all-zero word counts as off too, so the stages that GPU_pipelineOf() leaves empty end the
// chain.
bool isOn(std::uint64_t stage)
{
    return get(stage, GpuStageState::colourOperation) > std::uint32_t(GpuOperation::disable);
}

bool isProgram(std::uint32_t vertexShader)
{
    return vertexShader & 1; // vertex formats are even
}

// Has to match GpuSceneBlock byte for byte under the std140 rules. The matrices are stored by rows
// but GLSL reads columns, so `toClip * v0` here equals the row vector times the matrix there.
// `lights` holds pairs of colour and direction, and ambient.w the number of pairs in use.
constexpr const char* kVertexHead = R"(
layout(std140) uniform Scene
{
    mat4 toClip;
    mat3 toWorld;
    mat4 textureMatrices[8];
    vec4 lights[16];
    vec4 ambient, material;
    vec2 centre, fogByDepth;
    vec4 screen, depth;
};
SHADING out vec4 diffuse;
SHADING out vec4 specular;
out vec4 coordinates[8];
out vec2 fogged; // distance, and how much of the picture's own colour the fog leaves (0..1)
)";

// On-screen positions are turned back into clip space: in a view port 640 wide at 0, x = 320
// becomes 320 * 2 / 640 - 1 = 0. Their w is a reciprocal, so multiplying by 1 / w keeps the place
// on the screen but lets OpenGL interpolate with perspective; a w of 0 or less counts as 1. Light
// directions point away from the light, hence the minus sign. A zero normal can't be normalised
// and gets the ambient light only.
constexpr const char* kFixedVertices = R"(
void main()
{
#if ON_SCREEN
    vec4 clip = vec4((v0.xy - screen.xy) * screen.zw * vec2(1, -1) + vec2(-1, 1), (v0.z - depth.x) * depth.y, 1);
    clip *= v0.w > 0.0 ? 1.0 / v0.w : 1.0;
#else
    vec4 clip = toClip * v0;
#endif
    diffuse = v5;
    specular = v6;
#if LIT
    vec4 base = HAS_DIFFUSE ? v5 : material;
    vec3 sum = vec3(0);
    vec3 normal = toWorld * v3.xyz;
    if (dot(normal, normal) > 0.0)
        for (int i = 0; i < int(ambient.w); i++)
            sum += lights[2 * i].rgb * max(0.0, -dot(normalize(normal), lights[2 * i + 1].xyz));
    diffuse = clamp(vec4(ambient.rgb + base.rgb * sum, base.a), 0.0, 1.0);
#endif
COORDINATES
    fogged = vec2(dot(fogByDepth, clip.zw), specular.a);
    gl_Position = toScreen(clip, centre);
}
)";

// The outputs get defaults first, because a body needn't write them all. The braces around BODY
// give it a scope of its own for its variables. Colours are clamped before they are interpolated,
// and position.w serves as the distance for the fog.
constexpr const char* kProgramVertices = R"(
layout(std140) uniform Constants { vec4 c[256]; };
void main()
{
    vec4 position = vec4(0, 0, 0, 1);
    float fog = 1.0;
    diffuse = vec4(1);
    specular = vec4(0);
    for (int i = 0; i < 8; i++)
        coordinates[i] = vec4(0, 0, 0, 1);
    {
BODY
    }
    diffuse = clamp(diffuse, 0.0, 1.0);
    specular = clamp(specular, 0.0, 1.0);
    fogged = vec2(position.w, fog);
    gl_Position = toScreen(position, centre);
}
)";

// Ends inside an open brace, which kPixelTail closes; what comes between has to set `result`. FOG
// 1 is exponential, 2 exponential squared, 3 linear, and any other value takes the share from the
// vertex shader. Linear fog from 10 to 30 has fogRange.y = 0.05, so at distance 15 the share is 1
// - 5 * 0.05 = 0.75.
constexpr const char* kPixelHead = R"(
layout(std140) uniform Pixel
{
    vec4 factor, fogColour;
    vec4 fogRange; // start, 1 / range, density; w is the reference value of the alpha test
    vec4 k[8];
};
uniform sampler2D stage0, stage1, stage2, stage3, stage4, stage5, stage6, stage7;
SHADING in vec4 diffuse;
SHADING in vec4 specular;
in vec4 coordinates[8];
in vec2 fogged;
out vec4 picture;

float fogShare(float distance)
{
#if FOG == 1
    return exp(-distance * fogRange.z);
#elif FOG == 2
    return exp(-distance * fogRange.z * distance * fogRange.z);
#elif FOG == 3
    return 1.0 - (distance - fogRange.x) * fogRange.y;
#else
    return fogged.y;
#endif
}

void main()
{
    vec4 result = vec4(0);
    {
)";

// The order matters: the specular colour is added before the fog so that the fog covers it too,
// and the fog leaves alpha alone. The alpha test compares whole numbers from 0 to 255, so that
// "equal" isn't spoilt by rounding: an alpha of 0.5 counts as 128.
constexpr const char* kPixelTail = R"(
    }
#if SPECULAR
    result.rgb = min(result.rgb + specular.rgb, 1.0);
#endif
#if ALPHA_TEST == 1 // comparison "never": no pixel passes
    discard;
#elif ALPHA_TEST
    if (!(int(result.a * 255.0 + 0.5) COMPARE int(fogRange.w)))
        discard;
#endif
#if FOG
    result.rgb = mix(fogColour.rgb, result.rgb, clamp(fogShare(fogged.x), 0.0, 1.0));
#endif
    picture = result;
}
)";

// Returns the GLSL expression for an operation, in which x, y and z stand for the arguments 1, 2 and 0.
const char* formulaOf(GpuOperation operation)
{
    // The expressions have no brackets around them and may leave 0..1. operationText() puts them
    // into a clamp(), which takes care of both.
    switch (operation)
    {
    case GpuOperation::first:
        return "x";
    case GpuOperation::second:
        return "y";
    case GpuOperation::modulate2x:
        return "x * y * 2.0";
    case GpuOperation::modulate4x:
        return "x * y * 4.0";
    case GpuOperation::add:
        return "x + y";
    // 0.5 is the neutral value: x = 0.7 and y = 0.4 give 0.6.
    case GpuOperation::addSigned:
        return "x + y - 0.5";
    case GpuOperation::addSigned2x:
        return "(x + y - 0.5) * 2.0";
    case GpuOperation::subtract:
        return "x - y";
    case GpuOperation::addSmooth:
        return "x + y - x * y";
    // mix(y, x, a) is x * a + y * (1 - a), so an alpha of 1 yields argument 1 alone.
    case GpuOperation::blendDiffuseAlpha:
        return "mix(y, x, diffuse.a)";
    case GpuOperation::blendTextureAlpha:
        return "mix(y, x, texel.a)";
    case GpuOperation::blendFactorAlpha:
        return "mix(y, x, factor.a)";
    case GpuOperation::blendTextureAlphaPremultiplied:
        return "x + y * (1.0 - texel.a)";
    case GpuOperation::blendCurrentAlpha:
        return "mix(y, x, current.a)";
    case GpuOperation::multiplyAdd:
        return "z + x * y";
    case GpuOperation::lerp:
        return "mix(y, x, z)";
    // Serves plain modulation and whatever has no case above.
    default:
        return "x * y";
    }
}

// The low four bits choose the register, and numbers above 5 count as the temporary one. Code 2
// with both flags set gives "(1.0 - texel.aaa)" for the colour channels. For the alpha channel
// ".a" is right with or without the first flag.
std::string argument(std::uint32_t code, const char* channels)
{
    static constexpr const char* kNames[] = {"diffuse", "current",  "texel",
                                             "factor",  "specular", "temporary"};
    std::string text = kNames[std::min(code & 15, 5u)];
    const bool onlyAlpha = code & std::uint32_t(GpuArgument::alphaInAllChannels);
    text += onlyAlpha && std::string_view(channels) == "rgb" ? ".aaa" : std::string(".") + channels;
    return code & std::uint32_t(GpuArgument::complement) ? "(1.0 - " + text + ")" : text;
}

// Returns the GLSL block for one operation, such as:
//     { vec3 x = texel.rgb, y = diffuse.rgb, z = current.rgb; made.rgb = clamp(x * y, 0.0, 1.0); }
std::string operationText(std::uint64_t stage, GpuStageState operation, const char* type,
                          const char* channels)
{
    // Without a block for it, `made` keeps the value that stageText() has given it, so the channel
    // passes through unchanged.
    const auto code = GpuOperation(get(stage, operation));
    if (code <= GpuOperation::disable)
        return "";
    // Relies on GpuStageState listing arguments 0, 1 and 2 directly after their operation, for
    // colour and alpha alike.
    const auto value = [&](int place)
    { return argument(get(stage, GpuStageState(int(operation) + 1 + place)), channels); };
    return std::string("{ ") + type + " x = " + value(1) + ", y = " + value(2) + ", z = " + value(0) +
           "; made." + channels + " = clamp(" + formulaOf(code) + ", 0.0, 1.0); }\n";
}

// `made` starts as a copy of the target and is written back only at the end. So the alpha
// operation still sees the old `current`, not the colour just computed.
std::string stageText(std::uint64_t stage, int number)
{
    const std::string n = std::to_string(number), place = "coordinates[" + n + "]";
    const std::uint32_t transform = get(stage, GpuStageState::coordinateTransform);
    std::string divided = place + ".xy";
    // The low byte is the number of coordinates, and the last of them is the divisor: 256 + 3 in
    // stage 0 gives "coordinates[0].xy / coordinates[0].z". The clamp keeps the index within
    // "xyzw".
    if (transform & 256)
        divided += std::string(" / ") + place + "." + "xyzw"[std::clamp(int(transform & 255), 1, 4) - 1];
    // A result other than the temporary register goes to `current`.
    const bool kept = get(stage, GpuStageState::result) == std::uint32_t(GpuArgument::temporary);
    const std::string target = kept ? "temporary" : "current";
    return "{\nvec4 texel = texture(stage" + n + ", " + divided + "), made = " + target + ";\n" +
           operationText(stage, GpuStageState::colourOperation, "vec3", "rgb") +
           operationText(stage, GpuStageState::alphaOperation, "float", "a") + target + " = made;\n}\n";
}

std::string define(const char* name, std::uint32_t value)
{
    return std::string("#define ") + name + " " + std::to_string(value) + "\n";
}

// GLSL wants the version before anything else. Both shaders take SHADING from the same switches,
// since an output and its input have to agree on flat or smooth.
std::string head(const GpuPipeline& pipeline)
{
    return std::string("#version 330 core\n#define SHADING ") +
           (pipeline.switches & kFlat ? "flat" : "smooth") + "\n";
}

// Replaces the line that consists of `mark` with `lines`.
std::string insert(std::string text, std::string_view mark, std::string_view lines)
{
    // The mark must be in the text, or replace() throws, and its first occurrence is the one
    // replaced. The search is case-sensitive, so "coordinates" isn't mistaken for COORDINATES.
    return text.replace(text.find(mark), mark.size(), lines);
}

// With row vectors, `a` is applied first and `b` second. `result` must be a different array from
// both, because they are still read while it is written.
void multiply(const float (&a)[4][4], const float (&b)[4][4], float (&result)[4][4])
{
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            result[row][column] = a[row][0] * b[0][column] + a[row][1] * b[1][column] +
                                  a[row][2] * b[2][column] + a[row][3] * b[3][column];
}

// States are 32-bit words; those that hold a float hold its bits, not a converted number.
float asFloat(const GpuSettings& settings, GpuState state)
{
    return std::bit_cast<float>(settings[state]);
}

} // namespace

// Settings that have no effect in a combination are left out of the key. Otherwise they would
// cause identical programs to be linked more than once.
GpuPipeline GPU_pipelineOf(const GpuSettings& settings)
{
    GpuPipeline pipeline;
    pipeline.vertexShader = std::uint32_t(settings.vertexShader);
    pipeline.pixelShader = std::uint32_t(settings.pixelShader);
    std::uint32_t& switches = pipeline.switches;
    if (settings[GpuState::shade] == std::uint32_t(GpuShade::flat))
        switches |= kFlat;
    if (settings[GpuState::specular] && !pipeline.pixelShader)
        switches |= kSpecular;
    // Only vertices that still have to be transformed by the fixed function are lit.
    if (settings[GpuState::lighting] && !isProgram(pipeline.vertexShader) &&
        !GpuVertexFormat::isOnScreen(pipeline.vertexShader))
        switches |= kLit;
    // With the test off the field stays 0, which GPU_pixelText() takes as no test.
    if (settings[GpuState::alphaTest])
        switches |= (settings[GpuState::alphaCompare] & 15) << kAlphaCompareShift;
    if (settings[GpuState::fog])
    {
        // The table mode goes first. The vertex mode is a fallback for fixed-function vertices; if
        // neither gives a mode, the share comes from the vertex shader.
        std::uint32_t fog = settings[GpuState::fogTableMode];
        if (!fog && !isProgram(pipeline.vertexShader))
            fog = settings[GpuState::fogVertexMode];
        switches |= (fog ? fog & 3 : kFogGiven) << kFogShift;
    }
    for (std::size_t i = 0; i < pipeline.stages.size(); ++i)
    {
        const auto& states = settings.stages[i].states;
        std::uint64_t stage = 0;
        // Masking keeps an oversized value from spilling into the next field.
        for (const Field& field : kFields)
            stage |= std::uint64_t(states[std::size_t(field.state)] & ((1u << field.bits) - 1))
                     << field.shift;
        // With both shaders, the texture stages have no effect. With a pixel shader alone, they still select
        // the texture coordinates.
        const bool counts = pipeline.pixelShader ? !isProgram(pipeline.vertexShader) : isOn(stage);
        // Stages after the first that doesn't count stay 0, so leftovers in them don't change the
        // key.
        if (!counts)
            break;
        pipeline.stages[i] = stage;
    }
    return pipeline;
}

std::size_t GpuPipelineHash::operator()(const GpuPipeline& pipeline) const
{
    // Covers the shaders, switches and stages, mixing each word into what came before, so that the
    // order of the stages matters. The final fold brings the high half, where multiplication
    // gathers the differences, down into the low bits.
    std::uint64_t hash = pipeline.vertexShader * 0x9E3779B97F4A7C15u + pipeline.pixelShader;
    const auto add = [&](std::uint64_t word) { hash = (hash ^ word ^ hash >> 29) * 0x9E3779B97F4A7C15u; };
    add(pipeline.switches);
    for (const std::uint64_t stage : pipeline.stages)
        add(stage);
    return std::size_t(hash ^ hash >> 32);
}

std::string GPU_vertexText(const GpuPipeline& pipeline, std::string_view body)
{
    std::string text = head(pipeline);
    // Input vN gets location N, the number that GpuElement entries use for it.
    for (int i = 0; i < 16; ++i)
        text += "layout(location = " + std::to_string(i) + ") in vec4 v" + std::to_string(i) + ";\n";
    text += kVertexHead;
    text += GpuRules::kToScreen;
    if (isProgram(pipeline.vertexShader))
        return insert(text + kProgramVertices, "BODY", body);

    // These have to precede kFixedVertices, which tests them. HAS_DIFFUSE is the word true or
    // false because it stands in an expression, not in an #if.
    text += define("ON_SCREEN", GpuVertexFormat::isOnScreen(pipeline.vertexShader)) +
            define("LIT", (pipeline.switches & kLit) != 0) + "#define HAS_DIFFUSE " +
            (pipeline.vertexShader & GpuVertexFormat::kDiffuse ? "true" : "false") + "\n";
    std::string lines;
    // Stages that are off get a line too, so that no output is left undefined. Stage 1 with a
    // transform and coordinate set 0 gives "coordinates[1] = textureMatrices[1] * vec4(v7.xy, 1,
    // 0);". The 1 in third place makes the matrix's third row act as the shift of two-dimensional
    // coordinates.
    for (std::size_t i = 0; i < pipeline.stages.size(); ++i)
    {
        const std::uint64_t stage = pipeline.stages[i];
        const std::string n = std::to_string(i),
                          set = "v" + std::to_string(7 + get(stage, GpuStageState::coordinates));
        lines += "coordinates[" + n + "] = ";
        lines += get(stage, GpuStageState::coordinateTransform)
                     ? "textureMatrices[" + n + "] * vec4(" + set + ".xy, 1, 0);\n"
                     : set + ";\n";
    }
    return insert(text + kFixedVertices, "COORDINATES", lines);
}

std::string GPU_pixelText(const GpuPipeline& pipeline, std::string_view body)
{
    // Indexed by the comparison. Entry 1 is empty because ALPHA_TEST == 1 discards without
    // comparing; 0 and values from 8 on switch the test off.
    static constexpr const char* kCompares[] = {"", "", "<", "==", "<=", ">", "!=", ">="};
    const std::uint32_t compare = pipeline.switches >> kAlphaCompareShift & 15;
    const bool tests = compare && compare < std::size(kCompares);
    std::string text = head(pipeline) + define("SPECULAR", (pipeline.switches & kSpecular) != 0) +
                       define("FOG", pipeline.switches >> kFogShift & 7) +
                       define("ALPHA_TEST", tests ? compare : 0) + "#define COMPARE " +
                       kCompares[tests ? compare : 0] + "\n" + kPixelHead;
    if (pipeline.pixelShader)
        return text + std::string(body) + kPixelTail;

    // The first stage finds the diffuse colour in `current`. If no stage is on, that colour is the
    // result.
    text += "vec4 current = diffuse, temporary = vec4(0);\n";
    for (std::size_t i = 0; i < pipeline.stages.size() && isOn(pipeline.stages[i]); ++i)
        text += stageText(pipeline.stages[i], int(i));
    return text + "result = current;\n" + kPixelTail;
}

GpuSceneBlock GPU_sceneBlock(const GpuSettings& settings)
{
    GpuSceneBlock block = {};
    const auto matrix = [&](GpuTransform which) -> const float(&)[4][4]
    { return settings.transforms[std::size_t(which)]; };
    const auto& world = matrix(GpuTransform::world);
    const auto& projection = matrix(GpuTransform::projection);
    // A vertex goes through world, view and projection in this order.
    float toView[4][4];
    multiply(world, matrix(GpuTransform::view), toView);
    multiply(toView, projection, block.toClip);

    // Normals must stay perpendicular to the surface when the matrix stretches it, so they need the cofactor
    // matrix. The shader normalises them.
    for (int row = 0; row < 3; ++row)
    {
        // Taking the next two rows and columns in a circle gives the cofactors their signs without
        // extra code. A world matrix that doubles x yields the diagonal (1, 2, 2), so the normal
        // (1, 1, 0) becomes (1, 2, 0) and leans away from the stretched axis.
        const float *const a = world[(row + 1) % 3], *const b = world[(row + 2) % 3];
        for (int column = 0; column < 3; ++column)
            block.toWorld[row][column] =
                a[(column + 1) % 3] * b[(column + 2) % 3] - a[(column + 2) % 3] * b[(column + 1) % 3];
    }
    // This is the determinant, expanded along the first row. Mirroring x gives the cofactor
    // diagonal (1, -1, -1) and -1 here; after the change of sign, the normal (0, 1, 0) stays as it
    // is.
    const float volume = world[0][0] * block.toWorld[0][0] + world[0][1] * block.toWorld[0][1] +
                         world[0][2] * block.toWorld[0][2];
    if (volume < 0) // the matrix mirrors, which would turn the normals inside out
        for (auto& row : block.toWorld)
            for (float& value : row)
                value = -value;

    // Copies all texture matrices in one go, which needs them to follow texture0 without a gap.
    std::memcpy(block.textures, settings.transforms[std::size_t(GpuTransform::texture0)],
                sizeof block.textures);

    int lights = 0;
    for (std::size_t i = 0; i < settings.lights.size(); ++i)
    {
        const GpuLight& light = settings.lights[i];
        const auto [x, y, z] = light.direction;
        const float length = std::sqrt(x * x + y * y + z * z);
        // A direction of length 0 would lead to a division by zero below.
        if (!settings.lit[i] || length == 0)
            continue;
        std::copy(light.colour.begin(), light.colour.end(), block.lights[lights][0]);
        for (int axis = 0; axis < 3; ++axis)
            block.lights[lights][1][axis] = light.direction[axis] / length;
        // The lights in use are packed to the front, because the shader loops from 0 up to their
        // number.
        ++lights;
    }
    const auto ambient = GPU_channelsOf(settings[GpuState::ambient]);
    // This part is the same for the whole draw, so it is computed once here and the shader just
    // adds it.
    for (std::size_t i = 0; i < 3; ++i)
        block.ambient[i] = ambient[i] * settings.material.ambient[i] + settings.material.emissive[i];
    block.ambient[3] = float(lights);
    std::copy(settings.material.diffuse.begin(), settings.material.diffuse.end(), block.diffuse);

    const GpuViewPort& port = settings.viewPort;
    block.centre[0] = GpuRules::centreShift(port.width);
    block.centre[1] = GpuRules::centreShift(port.height);
    // If one of these is not 0, w depends on the position, as in a perspective projection, and the
    // fog uses clip.w as the distance. Otherwise w tells nothing about distance and clip.z is
    // used.
    const bool perspective = projection[0][3] != 0 || projection[1][3] != 0 || projection[2][3] != 0;
    block.fogByDepth[perspective ? 1 : 0] = 1;
    block.screen[0] = float(port.x);
    block.screen[1] = float(port.y);
    block.screen[2] = 2 / float(port.width);
    block.screen[3] = 2 / float(port.height);
    // On-screen depths are mapped from the view port's range to 0..1: with a range of 0.25 to
    // 0.75, 0.5 becomes 0.25 * 2 = 0.5. An empty range gives the factor 0 instead of a division by
    // zero.
    const float range = port.maxDepth - port.minDepth;
    block.depth[0] = port.minDepth;
    block.depth[1] = range != 0 ? 1 / range : 0;
    return block;
}

GpuPixelBlock GPU_pixelBlock(const GpuSettings& settings)
{
    // The members have to lie as the uniform block in kPixelHead declares them; `fog` and
    // `alphaReference` together form its fogRange.
    GpuPixelBlock block = {};
    block.factor = GPU_channelsOf(settings[GpuState::textureFactor]);
    block.fogColour = GPU_channelsOf(settings[GpuState::fogColour]);
    const float start = asFloat(settings, GpuState::fogStart),
                range = asFloat(settings, GpuState::fogEnd) - start;
    block.fog[0] = start;
    // If start and end are equal, the factor 0 gives a share of 1, which means no linear fog at
    // all.
    block.fog[1] = range != 0 ? 1 / range : 0;
    block.fog[2] = asFloat(settings, GpuState::fogDensity);
    // Stays a whole number from 0 to 255, the scale on which the shader compares alpha.
    block.alphaReference = float(settings[GpuState::alphaReference] & 255);
    std::memcpy(block.constants, settings.pixelConstants, sizeof block.constants);
    return block;
}
