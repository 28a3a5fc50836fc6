// lab model lists what a model file holds, and draws a model from four sides as the game would.

#include "file/config.h"
#include "lab/lab.h"
#include "lab/render/checks.h"
#include "lab/render/exhibit.h"
#include "qvgl/display/device_state.h"
#include "render/frame/font_buffers.h"
#include "render/frame/projection.h"
#include "render/frame/shader_constants.h"
#include "render/scene/model_light.h"

namespace
{

// The size of one view, which is also the size the renderer is started with. The sheet holds two
// by two of them, so the written picture measures 1440 by 1080.
constexpr int kViewWidth = 720, kViewHeight = 540;

struct ModelView
{
    const char* caption;
    // Whole turns, not degrees: a heading of 0.25 is 90°, and the last view's elevation of 0.11 is
    // about 40°.
    float heading, elevation; // turns
};
// The order decides the place on the sheet: the first two views share one row, the last two the
// next.
constexpr ModelView kModelViews[] = {{"front, from +z", 0, 0.015f},
                                     {"side, from +x", 0.25f, 0.015f},
                                     {"back, from -z", 0.5f, 0.015f},
                                     {"above, from -x", 0.83f, 0.11f}};

// Needs a loaded model, which showModelFile has checked. It runs after the options are applied, so
// "(hidden)" already reflects --show and --hide.
void listModel(const Lab::Exhibit& exhibit)
{
    const Model& model = *exhibit.model();
    const SGR::ModelFile& file = *exhibit.sceneModel().file;
    std::printf("%zu models in the file, %s\n", file.models.size(),
                file.skeleton ? "with a skeleton" : "no skeleton");
    const Vector4 least = model.boundsMin, most = model.boundsMax;
    std::printf("bounds   %.1f %.1f %.1f to %.1f %.1f %.1f, culled by a radius of %.1f\n", least.x, least.y,
                least.z, most.x, most.y, most.z, model.sphereRadius);
    // The states have one entry more at the front than the names, so name 0 goes with state 1.
    for (std::uint32_t group = 0; group < model.groupCount; ++group)
        std::printf("group    %s%s\n", model.groupNames[group].get(),
                    model.groupStates[1 + group].shown ? "" : " (hidden)");
    model.ForEachNamedEntry([](const NamedTextures& entry)
                            { std::printf("texture  %s\n", std::string(entry.name).c_str()); });
    for (const ModelSymbol& symbol : model.GetSymbols())
        std::printf("variable %s\n", symbol.name.get());
}

// Returns false, with a message, if an option names something that does not exist.
bool applyModelOptions(Lab::Exhibit& exhibit, const Lab::Arguments& arguments)
{
    // Returns false so that a failed option can print its message and end applyModelOptions in one
    // statement.
    const auto lacks = [](const char* what, const std::string& name)
    {
        std::fprintf(stderr, "there is no %s %s\n", what, name.c_str());
        return false;
    };
    // Goes through every --show before the first --hide, whatever their order on the command line.
    // A group named by both therefore ends up hidden.
    for (const auto& [option, shown] : {std::pair("--show", true), {"--hide", false}})
        for (const std::string& group : arguments.values(option))
        {
            if (!exhibit.model()->FindGroupState(group))
                return lacks("group", group);
            SGR_setModelGroupEnabled(exhibit.sceneModel(), group, shown);
        }
    // Runs without the option too, and then selects variant 0. The cast turns a negative number
    // into a huge one: -1 becomes 4294967295.
    if (!exhibit.model()->SetVariant(std::uint32_t(arguments.number("--variant", 0))))
        return lacks("variant", arguments.value("--variant"));
    // --frame is read only together with --move; alone it changes nothing.
    if (arguments.has("--move") &&
        !Lab::poseFromBank(exhibit.set(), arguments.value("--move"), float(arguments.number("--frame", 0))))
        return lacks("move", arguments.value("--move"));

    const std::string light = arguments.value("--light", "sun");
    const auto found = std::ranges::find(kLightNames, light, &LightName::name);
    if (found == std::end(kLightNames))
        return lacks("light", light);
    // The position of the name in kLightNames is used as the LightCode, so that table must keep
    // the order of the enumeration.
    gStadiumLighting = Lab::loadLight(LightCode(found - std::begin(kLightNames)));
    return exhibit.addTextures(arguments.values("--textures"));
}

Forge::Picture drawModelView(Lab::Exhibit& exhibit, const ModelView& view, float zoom, float height)
{
    // At 5.8 radii the sphere spans about 9.9° to each side of its centre. Half the field of view
    // is 15°, and still about 11.4° along the shorter side of the picture if the 30° are meant for
    // the longer one.
    constexpr float kFieldOfView = 30, kRadiiAway = 5.8f; // so that the bounds' sphere fits the picture
    constexpr Vector4 kShadowColour = {0, 0, 0, 0.5f};
    const Vector4 least = exhibit.model()->boundsMin, most = exhibit.model()->boundsMax;
    // A height of 0 aims at the lowest point of the bounds and 1 at the highest: with bounds from
    // 0 to 180, 0.5 aims at 90.
    const Vector3 target = {(least.x + most.x) / 2, std::lerp(least.y, most.y, height),
                            (least.z + most.z) / 2};
    // Half the diagonal of the bounds, so the sphere encloses the box from whichever side it is
    // seen: a box of 6 by 8 by 0 has a diagonal of 10 and a radius of 5.
    const float radius = VEC3_length({most.x - least.x, most.y - least.y, most.z - least.z}) / 2;
    return Lab::captureFrame(
        [&]
        {
            // The least radius of 1 keeps the camera off its target when the bounds are tiny or
            // empty. Zoom narrows the field of view instead of moving the camera, so the
            // perspective stays: a zoom of 2 leaves 15°.
            Lab::aimCamera(target, std::max(radius, 1.0f) * kRadiiAway, view.heading, view.elevation,
                           kFieldOfView / zoom);
            SGR_getShaderConstants().shadowColour = kShadowColour;
            SGR_getShaderConstants().shadowFade = {kShadowColour.w};
            SGR_setModelLight(exhibit.set(), LIGHTS_applyToModel(gStadiumLighting, {}),
                              gStadiumLighting.irradianceScale);
            exhibit.draw();
            // Put together after the model is drawn and before the text is, so the counts include
            // the model but not the caption itself.
            const std::string caption = std::string(view.caption) + ": " +
                                        std::to_string(QVGL::GetStatPolygons()) + " triangles, " +
                                        std::to_string(QVGL::GetStatDrawCalls()) + " draws";
            RMFONTBUFFER_drawScreenText(caption, 0xFFFFFFFF, 10, 8);
        });
}

bool showModelFile(const Lab::Arguments& arguments)
{
    Lab::Exhibit exhibit(arguments.words().front(), arguments.number("--model", 0));
    // The order matters: applyModelOptions uses the model without checking it for null.
    if (!exhibit.model() || !applyModelOptions(exhibit, arguments))
        return false;
    listModel(exhibit);
    if (!arguments.has("--png"))
        return true;

    // At least 1, because drawModelView divides the field of view by it.
    const float zoom = float(std::max(arguments.number("--zoom", 1), 1));
    const float height = float(arguments.number("--height", 50)) / 100;
    Forge::Picture sheet = {2 * kViewWidth, 2 * kViewHeight, {}};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    SGR_setClearColour(0.30f, 0.36f, 0.40f);
    // The remainder picks the column and the quotient the row: view 3 lands at 720, 540.
    for (int i = 0; i < int(std::size(kModelViews)); ++i)
        Forge::pastePicture(sheet, drawModelView(exhibit, kModelViews[i], zoom, height), i % 2 * kViewWidth,
                            i / 2 * kViewHeight);
    return Forge::writePicture(sheet, arguments.value("--png"));
}

int showModel(const Lab::Arguments& arguments)
{
    // Checked before the renderer starts; showModelFile takes the first word without looking
    // whether there is one.
    if (arguments.words().empty())
    {
        std::fprintf(stderr, "lab model needs a file, such as data/lab/models/figure.o\n");
        return Lab::kUsageError;
    }
    CONFIG_load({});
    WINDOW_useNoScreen();
    // If the renderer fails to start, the file isn't opened. The exhibit lives inside
    // showModelFile, so it is gone before the shutdown below, which runs after success and failure
    // alike.
    const bool succeeded =
        Lab::startRenderer("lab model", kViewWidth, kViewHeight) && showModelFile(arguments);
    SGR_shutdown();
    return succeeded ? 0 : 1;
}

// The names of the lights are written out here by hand, while applyModelOptions looks them up in
// kLightNames. A new light has to be added in both places.
const Lab::Subject kModelSubject("model", "lists a model file and draws a model from four sides",
                                 {{"FILE", "the model file, such as data/lab/models/figure.o"},
                                  {"--png FILE", "draws the four views"},
                                  {"--model N", "which of the file's models, from 0"},
                                  {"--textures FILE", "binds the pages of a shape file; may be repeated"},
                                  {"--light NAME", "overcast, sun, rain, night, sunset or night_rain"},
                                  {"--move NAME", "poses the model by a move of the bank"},
                                  {"--frame N", "the frame of that move"},
                                  {"--show GROUP", "shows a group; may be repeated"},
                                  {"--hide GROUP", "hides a group; may be repeated"},
                                  {"--variant N", "the model's variant"},
                                  {"--zoom N", "magnifies so many times"},
                                  {"--height N", "looks at this per cent of the model's height"}},
                                 showModel);

} // namespace
