// lab hud: shows the HUD's elements over a match, and compares what it draws with the match.

#include "ai/team/messages.h"
#include "lab/hud/hud_check.h"
#include "lab/hud/popup_stage.h"
#include "lab/lab.h"
#include "lab/play/script.h"
#include "match/control/cues.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/restarts/kick_displays.h"
#include "match/rules/state.h"
#include "pres/camera/camera.h"
#include "pres/hud/sketch_pad.h"
#include "render/frame/renderer.h"

namespace Lab
{
namespace
{

constexpr int kStepsToOpenPlay = 900;

void post(int player, AiMessageType type, float p1 = 0, float p2 = 0, float p3 = 0, float p4 = 0)
{
    AIMSG_post(PlayerRef::fromNumber(player), 1, type, p1, p2, p3, p4);
}

int holderOrNearest(int team)
{
    return match().teams[team].focusPlayer.number();
}

void stageOpenPlay()
{
    post(holderOrNearest(0), AiMessageType::controlledWithBall, 0);
    post(holderOrNearest(1), AiMessageType::controlled, 1);
    post(0, AiMessageType::controlled, 2);
    post(holderOrNearest(0), AiMessageType::playerPanel, 0.8f, 1, 1, 0.9f);
    post(holderOrNearest(1), AiMessageType::playerPanel, 0.4f, 1, 0, 0.1f);
    match().cues[0] = {
        .flash = 1, .gauge = 0.93f, .pulse = 0.125f, .mode = CueMode::pulse, .human = true, .end = 1};
    match().cues[1] = {.flash = 1, .gauge = 0.5f, .mode = CueMode::highBallGauge, .human = true};
}

void stageSetPlay()
{
    for (const int candidate : {0, 1, 2})
    {
        post(5 + candidate, AiMessageType::passChoice, float(candidate));
        post(16 + candidate, AiMessageType::passChoiceSelected, float(candidate), candidate == 1);
    }
    match().flow.setPlayTexts = {10108, 6392, 10111, 9072};
    post(-1, AiMessageType::setPlayChoice1, 1);
    post(-1, AiMessageType::tacticsMenu2, 2, 3);
    post(-1, AiMessageType::aimPoint, match().ball.position.x + 300, match().ball.position.z);
    match().kickCountdown = {CountdownOwner::team0, 60};
}

void stageFreeKick()
{
    const Vector3 ball = match().ball.position;
    post(-1, AiMessageType::freeKickAim);
    post(-1, AiMessageType::offsideLine, ball.z + 500);
    match().freeKickAim = {
        MeterPhase::falling, 0, ball + Vector3{0, 100, -400}, 40, 78, 0, 5, 8, 85, 1, 50, 30};
    using enum SGSM::SketchKind;
    for (float x = -900; const SGSM::SketchKind kind : {curvedArrow, ring, raisedArrow, dashedLine})
    {
        SGSM::gSketchPad.AddSketch({kind, 1, false, ball + Vector3{x, 0, 300}, ball + Vector3{x, 0, -500}});
        x += 500;
    }
    SGSM::gSketchPad.Update(60);
}

void stageShootout()
{
    using enum KickMark;
    match().state.clock.kind = PeriodKind::shootout;
    match().state.playState = PlayState::shootoutKick;
    match().shootout.marks = {{{scored, missed, scored, next}, {scored, scored, missed}}};
    match().shootout.goals = {2, 2};
}

// Four scenes, two in a row, and below them the popups.
bool drawElements(const Arguments& arguments)
{
    const int width = SGR_getScreenWidth(), height = SGR_getScreenHeight();
    Forge::Picture sheet{2 * width, 2 * height, std::vector<std::uint32_t>(std::size_t(4 * width * height))};
    for (int tile = 0; void (*const stage)() : {stageOpenPlay, stageSetPlay, stageFreeKick, stageShootout})
    {
        const auto shown = ShownMatch::enter(arguments.settings());
        if (!shown)
            return false;
        shown->step(kStepsToOpenPlay);
        shown->draw();
        if (tile == 0)
        {
            const Forge::Picture popups = drawPopups(*shown, sheet.width);
            sheet.height += popups.height;
            sheet.pixels.insert(sheet.pixels.end(), popups.pixels.begin(), popups.pixels.end());
        }
        for (MatchTeam& team : match().teams)
            team.humanControllers = 1;
        stage();
        Forge::pastePicture(sheet, shown->picture(), tile % 2 * width, tile / 2 * height);
        tile++;
    }
    return Forge::writePicture(sheet, arguments.value("--png"));
}

// Twelve pictures of a match that a scripted person plays, as the game draws them.
bool drawFilm(const Arguments& arguments)
{
    constexpr int kColumns = 3, kPictures = 12;
    const std::unique_ptr<Seat> seat = Seat::enter(arguments.settings());
    const auto shown = seat ? ShownMatch::show() : nullptr;
    if (!shown)
        return false;
    PopupStage popups;
    seat->start({.seed = std::uint32_t(arguments.number("--seed", 1))});
    Script script(*seat);
    const auto play = [&](int steps)
    {
        for (int i = 0; i < steps; i++)
        {
            const auto shot = CAMERA_getShot();
            seat->step(script.play());
            shown->takeStep();
            popups.step();
            if (CAMERA_getShot() != shot)
                std::printf("step %d: camera shot %d\n", match().state.clock.frame, int(*CAMERA_getShot()));
        }
    };
    play(arguments.number("--from", 600));
    const int width = SGR_getScreenWidth(), height = SGR_getScreenHeight();
    Forge::Picture sheet{kColumns * width, kPictures / kColumns * height, {}};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    for (int i = 0; i < kPictures; i++, play(arguments.number("--every", 30)))
        Forge::pastePicture(sheet, shown->picture(), i % kColumns * width, i / kColumns * height);
    return Forge::writePicture(sheet, arguments.value("--film"));
}

bool drawHintPictures(const Arguments& arguments)
{
    return drawHints(arguments.settings(), arguments.value("--hint-pictures"));
}

int showHud(const Arguments& arguments)
{
    bool good = true;
    if (arguments.has("--hints") || arguments.has("--check"))
        good &= checkHints(arguments.settings());
    if (arguments.has("--check"))
        good &= checkHud(arguments.settings(), arguments.number("--steps", 60000));
    for (const auto& [option, draw] :
         {std::pair("--png", &drawElements), {"--film", &drawFilm}, {"--hint-pictures", &drawHintPictures}})
        if (arguments.has(option))
        {
            good &= startMatchRenderer(arguments.settings()) && draw(arguments);
            SGR_shutdown();
        }
    return good ? 0 : 1;
}

const Subject kSubject(
    "hud", "score, clock, marks, name bars, the panels of set pieces, and the popups",
    {{"--png FILE", "four pictures that together show every element, and all popups"},
     {"--film FILE", "twelve pictures of a match that a scripted person plays"},
     {"--from N", "the film's first step (600)"},
     {"--every COUNT", "steps between its pictures (30)"},
     {"--seed N", "which match it shows"},
     {"--hints", "what a person is told at each restart, by keys and by pad"},
     {"--hint-pictures FILE", "the same, in pictures of the match, each with a popup over it"},
     {"--check", "fails if a hint is missing, or what is drawn differs from the match, at three sizes"},
     {"--steps COUNT", "ends each match of the check early"},
     kSettingsOption},
    showHud);

} // namespace
} // namespace Lab
