// lab view: pictures of a running match, as the game draws them.

#include "lab/lab.h"
#include "lab/view/reference_shots.h"
#include "lab/view/view_checks.h"
#include "lab/view/view_sheets.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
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
    else if (const ViewSheet* const sheet = findViewSheet(name))
    {
        if (const std::vector<Forge::Picture> tiles = sheet->take(arguments); !tiles.empty())
            picture = makeSheet(tiles);
    }
    else
    {
        std::fprintf(stderr, "%s: there is no such shot. These are sheets:\n", name.c_str());
        listViewSheets();
        return kUsageError;
    }
    return !picture || (arguments.has("--png") && !Forge::writePicture(*picture, arguments.value("--png")));
}

int showView(const Arguments& arguments)
{
    if (arguments.has("--check"))
        return !runViewChecks(ViewCheck::Subject::view, arguments);
    const int result = startMatchRenderer(arguments.settings()) ? runView(arguments) : 1;
    SGR_shutdown();
    return result;
}

const Subject kSubject(
    "view", "pictures of a running match, as the game draws them",
    {{"SHOT",
      "game (the match camera), broadcast, box, bowl, goal, player, face, stand; all of these on one "
      "sheet; cameras, a sheet of the shots that the camera chooses in a whole match; or another sheet, "
      "such as rain"},
     {"--png FILE", "writes the picture"},
     {"--steps N", "how far the match is played before; 1200 otherwise"},
     {"--seed N", "of the match"},
     {"--pictures N", "for the sheet course: how many; 30 otherwise"},
     {"--apart N", "for the sheet course: the steps between two pictures; 30 otherwise"},
     {"--stoppages", "for the sheet course: no pictures of open play"},
     {"--frames N", "draws so many more frames, for a better figure of their time"},
     {"--check", "fails unless the pictures, and what is loaded for them, are as they should be"},
     {"--brief", "with --check: fewer lights, grounds and sides"},
     {"--only TEXT", "with --check: only the checks with this in their name"},
     kSettingsOption},
    showView);

} // namespace

} // namespace Lab
