#include "lab/hud/hud_check.h"

#include "db/select.h"
#include "db/texts.h"
#include "file/files.h"
#include "lab/expect.h"
#include "lab/hud/popup_stage.h"
#include "lab/play/script.h"
#include "match/control/cues.h"
#include "match/core/actors.h"
#include "match/core/hooks.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "match/rules/state.h"
#include "platform/gpu/fake.h"
#include "platform/typeface.h"
#include "pres/hud/hud.h"
#include "pres/popups/popups.h"
#include "render/frame/projection.h"
#include "render/frame/renderer.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"

#include <set>

namespace Lab
{
namespace
{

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

// Returns the longest texts of a column, the longest first.
std::vector<std::string> longestTexts(std::string_view table, std::string_view column, std::size_t count)
{
    const DB::RowSet1 rows = DB::Select(table, {});
    std::set<std::string> texts;
    for (std::size_t row = 0; row < rows.Count(); row++)
        texts.insert(rows.GetStringByName(row, column));
    std::vector<std::string> sorted(texts.begin(), texts.end());
    std::ranges::stable_sort(sorted, std::greater(), &std::string::size);
    sorted.resize(std::min(sorted.size(), count));
    return sorted;
}

void giveLongestNames()
{
    const std::vector<std::string> teams = longestTexts("teams", "_teamname5", 2),
                                   players = longestTexts("players", "_name", 2 * TeamSheet::kPlayers);
    std::size_t next = 0;
    for (const int team : {0, 1})
    {
        TEAMSHEET_get(team).name5 = teams[team];
        for (TeamSheetPlayer& player : TEAMSHEET_get(team).players)
            player.displayName = players[next++ % players.size()];
    }
}

// The width of texts in the HUD's type, in pixels.
class Ruler
{
public:
    explicit Ruler(int pixelSize)
        : m_font(*FILE_readtext("data/fonts/RobotoCondensed-Bold.ttf")),
          m_typeface(Typeface::open(std::as_bytes(std::span(m_font)), pixelSize))
    {
    }

    float measure(std::string_view text)
    {
        int width = 0;
        while (const char32_t character = System::utf8Decode(text))
            width += m_typeface->draw(character).advance;
        return float(width);
    }

private:
    std::string m_font;
    std::unique_ptr<Typeface> m_typeface;
};

struct HudFaults
{
    int frames = 0, clocks = 0, names = 0, marks = 0, gauges = 0;
    int wrongScore = 0, wrongClock = 0, wrongName = 0, wrongGauge = 0, strayMark = 0, lostPlayer = 0,
        offScreen = 0, overlaps = 0, restarts = 0, hiddenTaker = 0;
    std::set<std::string> squeezed;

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
        constexpr float kHeadHeight = 90, kAboveHead = 25; // units
        if (const Drawn* name = findDrawn(HudElementId::nameBarLeft + (player.team->defendedEnd == 0), 2))
        {
            names++;
            wrongName += name->text != TEAMSHEET_findById(player.team->index, player.id).displayName;
        }
        const bool marked =
            findDrawn(HudElementId::playerMark, 2) || findDrawn(HudElementId::playerMarkWithBall, 2);
        const MatchState& state = match().state;
        if (!marked && state.playState == PlayState::open)
        {
            lostPlayer++;
            std::printf("    no mark in frame %d: team %d, slot %d\n", state.clock.frame, player.team->index,
                        player.slot);
        }
        for (const HudElementId element : {HudElementId::playerMark, HudElementId::playerMarkWithBall})
            if (const Drawn* mark = findDrawn(element, 2); mark && !findDrawn(element, 3))
            {
                const auto project = [&](float height) {
                    return SGR_projectToScreen(PLAYER_getPosition(player) + Vector3{0, height, 0});
                };
                const Vector4 head = project(kHeadHeight);
                const float reach =
                    std::max(float(SGR_getScreenHeight()) / 8, head.y - project(kHeadHeight + kAboveHead).y);
                marks++;
                strayMark +=
                    mark->box.y > head.y || std::hypot(mark->box.x - head.x, mark->box.y - head.y) > reach;
            }
    }

    // The gauge of the home side, while its player holds a button.
    void compareGauge()
    {
        constexpr int kPassFill = 3, kShotFill = 2;
        constexpr float kWidth = 224;
        const TeamGaugeRecord& gauge = match().gauges[0];
        const HudElementId element = HudElementId::powerLeft + (match().teams[0].defendedEnd == 0);
        const Drawn* fill = findDrawn(element, kPassFill);
        if (!fill)
            fill = findDrawn(element, kShotFill);
        if (!fill || !gauge.active || gauge.value == 0)
            return;
        gauges++;
        const float scale = HUD_getScreen().scale;
        wrongGauge += std::fabs(fill->box.width - gauge.value * kWidth * scale) > 2 * scale;
    }

    // Asks where a popup would stand, as content/movies/pause/dial.movie does for its own. The stage of 640 x
    // 480 units is as high as the picture.
    void comparePopupPlace()
    {
        constexpr int kLeft = 130, kUsualTop = 346, kWidth = 380, kHeight = 62;
        constexpr float kChestHeight = 65; // units of the pitch
        const PlayerRef taker = match().state.restartPlayer;
        if (!taker || match().state.playState > PlayState::shootoutKick || MATCH_hooks.cutScenes.isPlaying())
            return;
        FeReply band;
        for (const auto& [name, value] :
             {std::pair("x", kLeft), {"y", kUsualTop}, {"width", kWidth}, {"height", kHeight}})
            FEREPLY_addInt(band, name, value);
        const int top =
            FEARGS_getInt(FEARGS_parse("?" + KIVINTEGRATION_getData("data_popup_room?" + band)), "top");
        const float unit = float(SGR_getScreenHeight()) / 480;
        const auto isHidden = [&](Vector3 point)
        {
            const Vector4 pixel = SGR_projectToScreen(point);
            const float x = (pixel.x - float(SGR_getScreenWidth()) / 2) / unit + 320, y = pixel.y / unit;
            return x > kLeft && x < kLeft + kWidth && y > float(top) && y < float(top + kHeight);
        };
        restarts++;
        hiddenTaker += isHidden(PLAYER_getPosition(*taker) + Vector3{0, kChestHeight, 0}) ||
                       isHidden(match().ball.position);
    }

    // Marks over players aside, different elements must not cover each other.
    void comparePlates(Ruler& ruler)
    {
        constexpr float kNarrowest = 0.8f; // a text that is condensed further is hard to read
        const auto isPlate = [](const Drawn& d)
        {
            return d.element == HudElementId::notice ||
                   (d.element >= HudElementId::caption && d.element <= HudElementId::clock);
        };
        for (const Drawn& a : g_drawn | std::views::filter(isPlate))
        {
            if (!a.text.empty() && a.box.width < kNarrowest * ruler.measure(a.text))
                squeezed.insert(a.text);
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
        for (const std::string& text : squeezed)
            std::printf("    too long: %s\n", text.c_str());
        return expectWithin("  frames with a clock, %", percent(clocks), 30, 100) &
               expectWithin("  frames with the player's name, %", percent(names), 30, 100) &
               expectWithin("  frames with his mark, %", percent(marks), 30, 100) &
               expectWithin("  frames with his gauge", float(gauges), 1, float(frames)) &
               expectWithin("  wrong scores, times, names and gauges",
                            float(wrongScore + wrongClock + wrongName + wrongGauge), 0, 0) &
               expectWithin("  marks that are not above his head", float(strayMark), 0, 0) &
               expectWithin("  frames of open play without mark or arrow", float(lostPlayer), 0, 0) &
               expectWithin("  frames of restarts", float(restarts), 1, float(frames)) &
               expectWithin("  of them, a popup would hide taker or ball", float(hiddenTaker), 0, 0) &
               expectWithin("  plates off the screen or on each other", float(offScreen + overlaps), 0, 0) &
               expectWithin("  texts too long for their plates", float(squeezed.size()), 0, 0);
    }
};

// Compares the popups that the match raises with its records.
class PopupFaults
{
public:
    PopupFaults()
    {
        s_raised.clear();
        s_wrong = 0;
        gRequestObserver = [this](HandlerKind, std::string_view name)
        {
            if (name == "data_popup") // a new popup has come
                m_stepsShown = 0;
        };
        MATCH_hooks.popups.enqueue = [](Popup popup, const PopupSubject& subject)
        {
            POPUP_enqueue(popup, subject);
            if (popup == Popup::playerOff && SUBST_findSwap(subject.team, subject.playerId))
                return; // he refuses to leave, and will have another one when he goes
            s_raised.push_back({popup, POPUP_buildText(popup, subject)});
            s_wrong += !isRight(s_raised.back());
        };
    }

    ~PopupFaults() { gRequestObserver = nullptr; }

    void observe()
    {
        m_stepsShown = POPUP_isShowing() ? m_stepsShown + 1 : 0;
        m_longest = std::max(m_longest, m_stepsShown);
    }

    bool report() const
    {
        constexpr float kLongestShown = 60 * 3.6f; // steps, with the time to slide in and out
        const MatchStatistics& statistics = match().statistics;
        const auto difference = [&](Popup popup, int events)
        { return std::abs(int(std::ranges::count(s_raised, popup, &Raised::popup)) - events); };
        const int missing = difference(Popup::goal, statistics.goals.count) +
                            difference(Popup::card, countCardsShown()) +
                            difference(Popup::playerOff, statistics.substitutions.count) +
                            difference(Popup::playerOn, statistics.substitutions.count);
        std::printf("  %d goals, %d cards, %d substitutions\n", statistics.goals.count,
                    statistics.bookings.count, statistics.substitutions.count);
        return expectWithin("  events without their popup, or with two", float(missing), 0, 0) &
               expectWithin("  popups with a wrong name or minute", float(s_wrong), 0, 0) &
               expectWithin("  steps for which one popup shows", float(m_longest), 1, kLongestShown);
    }

private:
    // A second yellow card is logged as a red one as well, and shown as that alone.
    static int countCardsShown()
    {
        const auto& bookings = match().statistics.bookings;
        return int(std::ranges::count(std::span(bookings.entries).first(std::size_t(bookings.count)), false,
                                      &BookingEntry::secondYellow));
    }

    struct Raised
    {
        Popup popup;
        std::string text;
    };

    // Compares name and minute of a goal or a card with the match's logs.
    static bool isRight(const Raised& raised)
    {
        const GoalEntry* const goal = match().statistics.goals.newest();
        const BookingEntry* const booking = match().statistics.bookings.newest();
        const bool isGoal = raised.popup == Popup::goal;
        if (!isGoal && raised.popup != Popup::card)
            return true;
        if (isGoal ? !goal : !booking)
            return false;
        const int team = isGoal ? goal->team ^ int(goal->ownGoal) : booking->team;
        const int id = isGoal ? goal->scorerId : booking->playerId;
        const int minute = ((isGoal ? goal->seconds : booking->seconds) + 30) / 60;
        const std::string expected =
            "text1=" + TEAMSHEET_findById(team, id).displayName + "&text2=" + std::to_string(minute) + "'";
        if (raised.text.find(expected) != std::string::npos)
            return true;
        std::printf("    %s instead of %s\n", raised.text.c_str(), expected.c_str());
        return false;
    }

    static inline std::vector<Raised> s_raised;
    static inline int s_wrong = 0;
    int m_stepsShown = 0, m_longest = 0;
};

void replaceAPlayer(int team)
{
    const TeamSheet& sheet = TEAMSHEET_get(team);
    SUBST_swapPlayers(team, sheet.players[8].playerId, sheet.players[12].playerId);
}

bool checkAtSize(std::vector<std::string> settings, int width, int height, int steps, std::uint32_t seed)
{
    constexpr int kStepsBetweenFrames = 23, kSubstitutionStep = 2000;
    std::printf("%d x %d\n", width, height);
    settings.insert(settings.begin(),
                    {"DISPLAY/WIDTH=" + std::to_string(width), "DISPLAY/HEIGHT=" + std::to_string(height)});
    if (!startMatchRenderer(settings, std::make_unique<FakeGpuSystem>()))
        return false;
    const std::unique_ptr<Seat> seat = Seat::enter(settings);
    if (!seat)
        return false;
    giveLongestNames();
    const auto shown = ShownMatch::show();
    if (!shown)
        return false;
    HudFaults faults;
    PopupStage popups;
    PopupFaults popupFaults;
    seat->start({.seed = seed});
    Script script(*seat);
    std::optional<Ruler> ruler;
    PlayerRef steered;
    for (int step = 0; step < steps && !seat->isOver(); step++)
    {
        steered = match().controllers[0].player;
        seat->step(script.play());
        shown->takeStep();
        popups.step();
        popupFaults.observe();
        if (step == kSubstitutionStep)
            replaceAPlayer(0);
        if (step % kStepsBetweenFrames)
            continue;
        g_drawn.clear();
        shown->draw();
        if (!ruler)
            ruler.emplace(int(std::lround(float(VAR_getint("HUD_PTSIZE")) * HUD_getScreen().scale)));
        faults.frames++;
        faults.compareClock();
        if (steered == match().controllers[0].player) // the HUD follows a change in the next step
            faults.comparePlayer(*steered);
        faults.compareGauge();
        faults.comparePlates(*ruler);
        faults.comparePopupPlace();
    }
    return faults.report() & popupFaults.report();
}

// Compares the panel of shoot-outs with the log of their kicks, until one has gone beyond five rounds.
bool checkShootout(std::vector<std::string> settings)
{
    constexpr int kMatches = 20, kStepsBetweenFrames = 23;
    std::printf("shoot-outs\n");
    settings.push_back("FRIENDLY_MODE=" + std::to_string(int(MatchMode::shootoutOnly)));
    if (!startMatchRenderer(settings, std::make_unique<FakeGpuSystem>()))
        return false;
    int frames = 0, framesBeyond = 0, wrong = 0;
    for (std::uint32_t seed = 1; seed <= kMatches && framesBeyond == 0; seed++)
        for (const auto shown = ShownMatch::enter(settings, seed); !shown->isOver();)
        {
            shown->step(kStepsBetweenFrames);
            g_drawn.clear();
            shown->draw();
            const Drawn *home = findDrawn(HudElementId::shootoutTeams, 14),
                        *away = findDrawn(HudElementId::shootoutTeams, 21);
            if (!home || !away)
                continue;
            std::array goals{0, 0};
            const auto& kicks = match().statistics.shootoutKicks;
            for (const ShootoutKickEntry& kick : std::span(kicks.entries).first(std::size_t(kicks.count)))
                goals[std::size_t(kick.team)] += kick.scored;
            frames++;
            framesBeyond += match().shootout.round >= ShootoutState::kKicks;
            wrong += home->text != std::to_string(goals[0]) || away->text != std::to_string(goals[1]);
        }
    return expectWithin("  frames after the fifth round", float(framesBeyond), 1, float(frames)) &
           expectWithin("  wrong scores", float(wrong), 0, 0);
}

} // namespace

bool checkHud(const std::vector<std::string>& settings, int steps)
{
    bool good = true;
    std::uint32_t seed = 0;
    gHudObserver = [](HudElementId element, const HudItem& item, HudBox box) {
        g_drawn.push_back({element, item.id, std::string(item.text), box});
    };
    for (const auto& [width, height] : {std::pair(640, 480), {1280, 720}, {1920, 1080}})
    {
        good &= checkAtSize(settings, width, height, steps, ++seed);
        SGR_shutdown();
    }
    good &= checkShootout(settings);
    SGR_shutdown();
    gHudObserver = nullptr;
    return good;
}

} // namespace Lab
