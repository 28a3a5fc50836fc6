// lab hud: shows the HUD's elements over a match, and compares what it draws with the match.

#include "pres/hud/hud.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/view/shown_match.h"
#include "match/control/handover.h"
#include "match/core/actors.h"
#include "match/line_up/sheet.h"
#include "platform/gpu/fake.h"
#include "pres/hud/sketch_pad.h"
#include "render/frame/projection.h"
#include "render/scene/match_setup.h"
#include "system/print.h"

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
}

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
        for (MatchTeam& team : match().teams)
            team.humanControllers = 1;
        stage();
        Forge::pastePicture(sheet, shown->picture(), tile % 2 * width, tile / 2 * height);
        tile++;
    }
    return Forge::writePicture(sheet, arguments.value("--png"));
}

struct Drawn
{
    HudElementId element;
    int id;
    std::string text;
    HudBox box;
};
std::vector<Drawn> g_drawn;

const Drawn* findDrawn(HudElementId element, int id)
{
    const auto found =
        std::ranges::find_if(g_drawn, [&](const Drawn& d) { return d.element == element && d.id == id; });
    return found == g_drawn.end() ? nullptr : &*found;
}

struct HudFaults
{
    int frames = 0, clocks = 0, names = 0, marks = 0;
    int wrongScore = 0, wrongClock = 0, wrongName = 0, strayMark = 0, offScreen = 0, overlaps = 0;

    void compareClock()
    {
        const Drawn* time = findDrawn(HudElementId::clock, 6);
        if (!time)
            return;
        clocks++;
        const int seconds = STATS_getMatchClock().seconds;
        wrongClock +=
            time->text != std::to_string(seconds / 60) + ":" + std::to_string(100 + seconds % 60).substr(1);
        for (const int team : {0, 1})
            wrongScore += findDrawn(HudElementId::clock, team ? 11 : 4)->text !=
                          std::to_string(match().statistics.teams[team].goals);
    }

    void comparePlayer(const MatchPlayer& player)
    {
        constexpr float kHeadHeight = 90;
        if (const Drawn* name = findDrawn(HudElementId::nameBarLeft + (player.team->defendedEnd == 0), 2))
        {
            names++;
            wrongName += name->text != TEAMSHEET_findById(player.team->index, player.id).displayName;
        }
        for (const HudElementId element : {HudElementId::playerMark, HudElementId::playerMarkWithBall})
            if (const Drawn* mark = findDrawn(element, 2); mark && !findDrawn(element, 3))
            {
                const Vector4 head =
                    SGR_projectToScreen(PLAYER_getPosition(player) + Vector3{0, kHeadHeight, 0});
                const float reach = float(SGR_getScreenHeight()) / 8;
                marks++;
                strayMark +=
                    mark->box.y > head.y || std::hypot(mark->box.x - head.x, mark->box.y - head.y) > reach;
            }
    }

    // Marks over players aside, different elements must not cover each other.
    void comparePlates()
    {
        const auto isPlate = [](const Drawn& d)
        { return d.element >= HudElementId::caption && d.element <= HudElementId::clock; };
        for (const Drawn& a : g_drawn | std::views::filter(isPlate))
        {
            offScreen += a.box.x < 0 || a.box.y < 0 || a.box.x + a.box.width > float(SGR_getScreenWidth()) ||
                         a.box.y + a.box.height > float(SGR_getScreenHeight());
            for (const Drawn& b : g_drawn | std::views::filter(isPlate))
                overlaps += a.element < b.element &&
                            std::min(a.box.x + a.box.width, b.box.x + b.box.width) >
                                std::max(a.box.x, b.box.x) + 0.5f &&
                            std::min(a.box.y + a.box.height, b.box.y + b.box.height) >
                                std::max(a.box.y, b.box.y) + 0.5f;
        }
    }

    bool report() const
    {
        const auto percent = [&](int count) { return 100 * float(count) / float(frames); };
        return expectWithin("  frames with a clock, %", percent(clocks), 30, 100) &
               expectWithin("  frames with the player's name, %", percent(names), 30, 100) &
               expectWithin("  frames with his mark, %", percent(marks), 30, 100) &
               expectWithin("  wrong scores, times and names", float(wrongScore + wrongClock + wrongName), 0,
                            0) &
               expectWithin("  marks that are not above his head", float(strayMark), 0, 0) &
               expectWithin("  plates off the screen or on each other", float(offScreen + overlaps), 0, 0);
    }
};

// Plays a match in which a pad that lies still has the home side.
bool checkAtSize(std::vector<std::string> settings, int width, int height, int steps)
{
    constexpr int kStepsBetweenFrames = 23;
    std::printf("%d x %d\n", width, height);
    settings.insert(settings.begin(), {"DISPLAY/WIDTH=" + std::to_string(width),
                                       "DISPLAY/HEIGHT=" + std::to_string(height), "HALF_SECONDS=60"});
    HudFaults faults;
    if (startMatchRenderer(settings, std::make_unique<FakeGpuSystem>()))
        if (const auto shown = ShownMatch::enter(settings))
        {
            shown->step(kStepsToOpenPlay); // a person would keep the kick-off waiting
            CONTROL_assignController(0, 0);
            for (;
                 faults.frames < steps / kStepsBetweenFrames && match().flow.screen != MatchScreen::fullTime;
                 faults.frames++)
            {
                shown->step(kStepsBetweenFrames);
                g_drawn.clear();
                shown->draw();
                faults.compareClock();
                faults.comparePlayer(*match().controllers[0].player);
                faults.comparePlates();
            }
        }
    SGR_shutdown();
    return faults.frames > 0 && faults.report();
}

int showHud(const Arguments& arguments)
{
    bool good = true;
    if (arguments.has("--check"))
    {
        const int steps = arguments.number("--steps", 20000);
        gHudObserver = [](HudElementId element, const HudItem& item, HudBox box) {
            g_drawn.push_back({element, item.id, std::string(item.text), box});
        };
        for (const auto& [width, height] : {std::pair(640, 480), {1280, 720}, {1920, 1080}})
            good &= checkAtSize(arguments.settings(), width, height, steps);
        gHudObserver = nullptr;
    }
    if (arguments.has("--png"))
    {
        good &= startMatchRenderer(arguments.settings()) && drawElements(arguments);
        SGR_shutdown();
    }
    return good ? 0 : 1;
}

const Subject kSubject("hud", "score, clock, marks, name bars and the panels of set pieces",
                       {{"--png FILE", "four pictures that together show every element"},
                        {"--check", "fails if what is drawn differs from the match, at three sizes"},
                        {"--steps N", "ends each match of the check early"},
                        kSettingsOption},
                       showHud);

} // namespace
} // namespace Lab
