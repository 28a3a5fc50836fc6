// lab view: pictures of a running match, as the game draws them.

#include "lab/lab.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "match/core/match.h"
#include "pres/camera/camera.h"
#include "qvgl/display/device_state.h"
#include "render/frame/renderer.h"

#include <set>

namespace Lab
{

namespace
{

constexpr int kDefaultSteps = 1200;

std::uint32_t seedOf(const Arguments& arguments)
{
    return std::uint32_t(arguments.number("--seed", ShownMatch::kSeed));
}

std::unique_ptr<ShownMatch> playUntilShot(const Arguments& arguments, LightCode light)
{
    auto shown = ShownMatch::enter(settingsForLight(light, arguments.settings()), seedOf(arguments));
    if (shown)
        shown->step(std::max(arguments.number("--steps", kDefaultSteps), 1));
    return shown;
}

// Prints what a frame of the shot costs. The time is the processor's, that of a software driver included.
Forge::Picture takeShot(ShownMatch& shown, const ReferenceShot& shot, int timedFrames)
{
    const std::optional<FixedView> view = shot.view();
    shown.draw(view); // the first frame also compiles shaders
    const std::clock_t before = std::clock();
    for (int frame = 0; frame < timedFrames; ++frame)
        shown.draw(view);
    Forge::Picture picture = shown.picture(view);
    const double milliseconds = double(std::clock() - before) * 1000 / CLOCKS_PER_SEC / (timedFrames + 1);
    std::printf("%-10s %6u triangles, %3u draws, %5.1f ms\n", std::string(shot.name).c_str(),
                QVGL::GetStatPolygons(), QVGL::GetStatDrawCalls(), milliseconds);
    return picture;
}

Forge::Picture halvePicture(const Forge::Picture& picture)
{
    constexpr std::uint32_t kUpperSixBits = 0xFCFCFCFC, kOpaque = 0xFF000000;
    Forge::Picture half = {picture.width / 2, picture.height / 2, {}};
    const auto quarter = [&](int x, int y)
    { return (picture.pixels[std::size_t(y * picture.width + x)] & kUpperSixBits) >> 2; };
    for (int y = 0; y < 2 * half.height; y += 2)
        for (int x = 0; x < 2 * half.width; x += 2)
            half.pixels.push_back(
                kOpaque | (quarter(x, y) + quarter(x + 1, y) + quarter(x, y + 1) + quarter(x + 1, y + 1)));
    return half;
}

Forge::Picture makeSheet(const std::vector<Forge::Picture>& tiles)
{
    constexpr int kColumns = 3;
    const int width = tiles[0].width, height = tiles[0].height, rows = (int(tiles.size()) - 1) / kColumns + 1;
    Forge::Picture sheet = {kColumns * width, rows * height, {}};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    for (int i = 0; i < int(tiles.size()); ++i)
        Forge::pastePicture(sheet, tiles[std::size_t(i)], i % kColumns * width, i / kColumns * height);
    return sheet;
}

// Every shot in each of its lights, at half size.
std::optional<Forge::Picture> takeAllShots(const Arguments& arguments)
{
    std::vector<Forge::Picture> tiles;
    for (const ReferenceShot& shot : referenceShots())
        for (const LightCode light : shot.lights)
        {
            const auto shown = playUntilShot(arguments, light);
            if (!shown)
                return std::nullopt;
            tiles.push_back(halvePicture(takeShot(*shown, shot, 0)));
        }
    return makeSheet(tiles);
}

// Plays a match to its end, and takes a picture when the camera has first held each of its shots for a
// moment.
std::optional<Forge::Picture> takeCameraShots(const Arguments& arguments)
{
    constexpr int kHeldSteps = 40;
    const auto shown = ShownMatch::enter(arguments.settings(), seedOf(arguments));
    if (!shown)
        return std::nullopt;
    std::vector<Forge::Picture> tiles;
    std::set<CameraShot> taken;
    CameraShot held = CameraShot::hold;
    for (int step = 1, heldSteps = 0; match().flow.screen != MatchScreen::fullTime; ++step)
    {
        shown->step();
        const CameraShot shot = *CAMERA_getShot();
        heldSteps = std::exchange(held, shot) == shot ? heldSteps + 1 : 0;
        if (heldSteps != kHeldSteps || !taken.insert(shot).second)
            continue;
        std::printf("shot %2d at step %d\n", int(shot), step);
        tiles.push_back(halvePicture(shown->picture()));
    }
    return makeSheet(tiles);
}

int runView(const Arguments& arguments)
{
    if (arguments.has("--check"))
        return !runViewChecks(arguments.has("--brief") ? ViewCheck::Form::brief : ViewCheck::Form::whole,
                              arguments.value("--only"));
    const std::string name = arguments.words().empty() ? "game" : arguments.words()[0];
    std::optional<Forge::Picture> picture;
    if (name == "all")
        picture = takeAllShots(arguments);
    else if (name == "cameras")
        picture = takeCameraShots(arguments);
    else if (const ReferenceShot* const shot = findReferenceShot(name))
    {
        if (const auto shown = playUntilShot(arguments, shot->lights[0]))
            picture = takeShot(*shown, *shot, arguments.number("--frames", 0));
    }
    else
    {
        std::fprintf(stderr, "%s: there is no such shot\n", name.c_str());
        return kUsageError;
    }
    return !picture || (arguments.has("--png") && !Forge::writePicture(*picture, arguments.value("--png")));
}

int showView(const Arguments& arguments)
{
    const int result = startMatchRenderer(arguments.settings()) ? runView(arguments) : 1;
    SGR_shutdown();
    return result;
}

const Subject kSubject(
    "view", "pictures of a running match, as the game draws them",
    {{"SHOT", "game (the match camera), broadcast, box, bowl, goal, player, face, stand; all of these on one "
              "sheet; or cameras, a sheet of the shots that the camera chooses in a whole match"},
     {"--png FILE", "writes the picture"},
     {"--steps N", "how far the match is played before; 1200 otherwise"},
     {"--seed N", "of the match"},
     {"--frames N", "draws so many more frames, for a better figure of their time"},
     {"--check", "fails unless the pictures, and what is loaded for them, are as they should be"},
     {"--brief", "with --check: fewer lights, grounds and sides"},
     {"--only TEXT", "with --check: only the checks with this in their name"},
     kSettingsOption},
    showView);

} // namespace

} // namespace Lab
