// lab camera: draws every shot of a style, and measures how well the styles follow whole matches.

#include "pres/camera/camera.h"
#include "audio/position.h"
#include "lab/camera/projection.h"
#include "lab/camera/stands.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/play/script.h"
#include "lab/view/shown_match.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/flow/flow.h"
#include "pres/camera/shots.h"
#include "pres/cut_scene/engine.h"
#include "pres/replay/replay_store.h"
#include "render/frame/renderer.h"
#include "system/settings.h"

namespace Lab
{
namespace
{

// A shot, and where the ball lies for it as a share of the half width and half length. Team 0 attacks +z.
struct StagedShot
{
    const char* name;
    CameraShot shot;
    float x, z;
};
constexpr StagedShot kStagedShots[] = {{"open play", CameraShot::openPlay, 0, 0.05f},
                                       {"near wing", CameraShot::openPlay, 0.97f, 0.6f},
                                       {"far corner", CameraShot::openPlay, -0.95f, 0.95f},
                                       {"in the box", CameraShot::openPlay, 0.1f, 0.85f},
                                       {"picking a pass", CameraShot::walk, 0.2f, 0.3f},
                                       {"kick-off", CameraShot::kickOff, 0, 0},
                                       {"near throw-in", CameraShot::throwInNear, 1, 0.4f},
                                       {"far throw-in", CameraShot::throwInFar, -1, 0.4f},
                                       {"goal kick", CameraShot::goalKickRightNear, 0.2f, -0.91f},
                                       {"near corner", CameraShot::cornerNear, 0.99f, 0.99f},
                                       {"corner's receiver", CameraShot::cornerFarEnd, 0.1f, 0.85f},
                                       {"direct free kick", CameraShot::freeKickRight, 0.3f, 0.62f},
                                       {"short free kick", CameraShot::shortFreeKickRight, -0.5f, -0.2f},
                                       {"crossed free kick", CameraShot::freeKickToReceiver, 0.8f, 0.6f},
                                       {"penalty", CameraShot::penalty, 0, 0.82f}};

// Places the ball, its taker behind it and the others around it, and lets the shot settle.
void stageShot(const StagedShot& staged, int team)
{
    constexpr int kSettlingSteps = 200;
    const float forward = match().teams[team].defendedEnd ? -1 : 1;
    const Vector3 ball{staged.x * match().pitch.halfWidth, 0, staged.z * match().pitch.halfLength * forward};
    for (MatchPlayer& player : match().players)
    {
        const float number = float(PlayerRef(player).number());
        ACTOR_of(player).setPosition(
            FIELD_clampToPitch(ball * 0.8f + MATCHMATH_fromHeading(number * 0.382f, 300 + 55 * number)));
    }
    const PlayerRef taker = match().teams[team].players[5];
    ACTOR_of(*taker).setPosition(ball - Vector3{0, 0, 60 * forward});
    match().ball.position = ball;
    match().ball.possessor = match().state.marker.taker = taker;
    CAMERA_setParam(CameraParam::followedPlayer, taker.number() + 1);
    CAMERA_setShot(staged.shot, ShotChange::cut);
    for (int step = 0; step < (staged.shot == CameraShot::kickOff ? 1 : kSettlingSteps); step++)
        CAMERA_step(kCameraStepTime);
    REPLAY_recordStep();
}

bool drawShots(const Arguments& arguments, CameraStyle style)
{
    constexpr int kStepsToKickOff = 60, kColumns = 4, kWidth = 640, kHeight = 360,
                  kTiles = 2 * std::size(kStagedShots);
    std::vector<std::string> settings = arguments.settings();
    settings.insert(settings.end(),
                    {"DISPLAY/WIDTH=" + std::to_string(kWidth), "DISPLAY/HEIGHT=" + std::to_string(kHeight),
                     "OPTIONS/VISUALINDICATORS=0"});
    const auto shown = startMatchRenderer(settings) ? ShownMatch::enter(settings) : nullptr;
    if (!shown)
        return false;
    shown->step(kStepsToKickOff);
    CAMERA_setStyle(style);
    Forge::Picture sheet{kColumns * kWidth, (kTiles + kColumns - 1) / kColumns * kHeight};
    sheet.pixels.resize(std::size_t(sheet.width * sheet.height));
    for (int tile = 0; tile < kTiles; tile++)
    {
        stageShot(kStagedShots[tile / 2], tile % 2);
        std::printf("row %d, column %d: %s\n", tile / kColumns + 1, tile % kColumns + 1,
                    kStagedShots[tile / 2].name);
        Forge::pastePicture(sheet, shown->picture(), tile % kColumns * kWidth, tile / kColumns * kHeight);
    }
    return Forge::writePicture(sheet, arguments.value("--png"));
}

int countMissingEntries()
{
    int missing = 0;
    for (int style = 0; style < kCameraStyles; style++)
        for (int shot = 0; shot <= int(CameraShot::walk); shot++)
            if (const auto recipe = CAMERA_findRecipe(CameraStyle(style), CameraShot(shot)))
                for (const std::string_view name : {recipe->entryA, recipe->entryB, recipe->waypoint})
                    missing += !name.empty() && PRES_findEntry(name) == kNoPresEntry;
    return missing;
}

// What is counted over the matches of one style.
class CameraTally
{
public:
    // With stands, also looks for subjects behind them.
    explicit CameraTally(const Stands* stands) : m_stands(stands) {}

    void observe()
    {
        const CameraView& view = *CAMERA_state();
        const CameraShot shot = *CAMERA_getShot();
        const MatchState& state = match().state;
        m_broken += !std::isfinite(VEC3_distance(view.position, view.target) + view.fieldOfView + view.near);
        const bool changed = CAMERA_takeCutFlag() | (std::exchange(m_shot, shot) != shot);
        m_stepsInShot = changed ? 0 : m_stepsInShot + 1;
        if (state.playState < PlayState::shootoutKickInPlay && changed && shot != CameraShot::openPlay)
            observeRestart(view);
        if (state.playState == PlayState::open && shot == CameraShot::openPlay)
            observeOpenPlay(view);
        constexpr int kStepsBetweenLooks = 20;
        if (m_stands && ++m_allSteps % kStepsBetweenLooks == 0)
            lookForHiddenSubjects(view, shot);
        m_previous = view;
    }

    bool report(CameraStyle style, bool defaultLevels) const
    {
        const auto percent = [&](int count) { return 100 * float(count) / float(std::max(m_steps, 1)); };
        const bool forPlaying = style == CameraStyle::tele || style == CameraStyle::broadcast;
        bool good = expectWithin("  views that are not numbers", float(m_broken), 0, 0);
        good &= expectWithin("  players missing at a restart", float(m_missingPlayers), 0, 0);
        good &= expectWithin("  views with a subject behind the stands", float(m_hiddenSubjects), 0, 0);
        if (style < CameraStyle::demo)
            good &= expectWithin("  restarts that begin without their taker", float(m_hiddenTakers), 0, 0);
        good &= expectWithin("  ball in the picture or above 12 m, % of open play", percent(m_ballSeen),
                             isInMenu(style) ? 99 : 0, 100);
        good &= expectWithin("  jumps of the picture", float(m_jumps), 0, 0);
        good &=
            expectWithin("  steps in which the ball is heard on the wrong side", float(m_heardWrongly), 0, 0);
        if (forPlaying && defaultLevels)
        {
            good &= expectWithin("  player at the ball 3.5 to 12 % high, %", percent(m_wellSized), 90, 100);
            good &= expectWithin("  players seen", percent(m_playersSeen) / 100, 10, 22);
            good &= expectWithin("  steps with a jerk, %", percent(m_jerks), 0, 0.1f);
        }
        return good;
    }

    static bool isInMenu(CameraStyle style)
    {
        using enum CameraStyle;
        return style == tele || style == action || style == endToEnd || style == broadcast || style == side;
    }

private:
    void lookForHiddenSubjects(const CameraView& view, CameraShot shot)
    {
        constexpr Vector3 kChest{0, 70, 0};
        const MatchState& state = match().state;
        const BallState& ball = match().ball;
        const PlayerRef subject = state.playState == PlayState::open ? ball.possessor : state.marker.taker;
        if (state.playState > PlayState::open || !AI_isInsidePitch(ball.position, 0))
            return;
        const auto findObstacle = [&](Vector3 point) {
            return isInPicture(view, point)
                       ? m_stands->findObstacle(view, shot == CameraShot::openPlay, point)
                       : 0;
        };
        int ground = findObstacle(ball.position);
        if (!ground && subject)
            ground = findObstacle(PLAYER_getPosition(*subject) + kChest);
        m_hiddenSubjects += ground != 0;
        if (ground)
            std::printf("    shot %d from %.0f %.0f %.0f: ground %d hides %.0f %.0f\n", int(shot),
                        double(view.position.x), double(view.position.y), double(view.position.z), ground,
                        double(ball.position.x), double(ball.position.z));
    }

    void observeRestart(const CameraView& view)
    {
        const PlayerRef taker = match().state.marker.taker;
        m_hiddenTakers += taker && !isInPicture(view, PLAYER_getPosition(*taker) + Vector3{0, 70, 0});
        for (const MatchTeam& team : match().teams)
            for (const PlayerRef player : team.onPitch())
                m_missingPlayers += !AI_isInsidePitch(PLAYER_getPosition(*player), -1000);
    }

    void observeOpenPlay(const CameraView& view)
    {
        // A view that shows the players from near enough loses a ball that flies higher.
        constexpr float kHighBall = 12 * kMetre;
        constexpr float kPlayerHeight = 95, kLargestJerk = 0.004f, kLargestSlide = 0.05f;
        constexpr int kLongestBlend = 90;
        const Vector3 ball = match().ball.position, ground{ball.x, 0, ball.z};
        m_steps++;
        m_ballSeen += ball.y > kHighBall || isInPicture(view, ball);
        const auto foot = project(view, ground), head = project(view, ground + Vector3{0, kPlayerHeight, 0});
        const double height = foot && head ? (head->y - foot->y) / 2 : 0;
        m_wellSized += height >= 0.035 && height <= 0.12;
        if (foot)
            compareSound(ball, *foot);
        for (const MatchPlayer& player : match().players)
            m_playersSeen += isInPicture(view, PLAYER_getPosition(player) + Vector3{0, kPlayerHeight / 2, 0});

        // The slide is how far the last picture's centre has moved, as a share of the picture's width.
        const Point centre = project(view, m_previous.target).value_or(Point{});
        const Point slide{centre.x / 2, centre.y * 0.375}, last = std::exchange(m_slide, slide);
        const double length = std::hypot(slide.x, slide.y),
                     change = std::hypot(slide.x - last.x, slide.y - last.y);
        m_jerks += m_stepsInShot > kLongestBlend && change >= kLargestJerk;
        // A camera that follows a hard shot may slide as far, but not all of a sudden.
        m_jumps += std::min(length, change) > kLargestSlide && isSameSight(m_previous, view);
    }

    // The ball must be heard from the half of the picture in which it is seen.
    void compareSound(const Vector3& ball, const Point& seen)
    {
        constexpr float kNearMiddle = 0.1f; // of half the picture's width
        constexpr int kHalfTurn = 32768;
        const bool isHeardRight = AUDIO_positionfromcamera(ball).angle < kHalfTurn;
        m_heardWrongly += std::fabs(seen.x) > kNearMiddle && isHeardRight != (seen.x > 0);
    }

    // Tells whether both views look down on the pitch from about the same side, so that a cut from one to the
    // other seems to be a fault.
    static bool isSameSight(const CameraView& one, const CameraView& other)
    {
        constexpr float kHigh = 10 * kMetre, kLargestTurn = 1 / 12.0f;
        return std::min(one.position.y, other.position.y) > kHigh &&
               MATCHMATH_absWrapTurn((one.heading - other.heading) * kTurnsPerRadian) < kLargestTurn;
    }

    static constexpr float kMetre = 52.5f; // units of the match
    const Stands* m_stands;
    CameraView m_previous;
    CameraShot m_shot = CameraShot::openPlay;
    Point m_slide{};
    int m_stepsInShot = 0, m_steps = 0, m_ballSeen = 0, m_wellSized = 0, m_playersSeen = 0, m_jerks = 0,
        m_jumps = 0;
    int m_allSteps = 0, m_broken = 0, m_hiddenTakers = 0, m_missingPlayers = 0, m_hiddenSubjects = 0,
        m_heardWrongly = 0;
};

// A scripted person plays, by keys and by pad in turn.
bool checkStyle(Seat& seat, CameraStyle style, int level, int matches, const Stands* stands)
{
    constexpr int kLongestMatch = 150000, kDefaultLevel = 5;
    CameraTally tally(stands);
    for (int number = 0; number < matches; number++)
    {
        // The match reads the options when it starts, and after each replay.
        VAR_setint("OPTIONS/CAMERA", int(style));
        VAR_setint("OPTIONS/CAMERA_HEIGHT", level);
        VAR_setint("OPTIONS/CAMERA_ZOOM", level);
        seat.start({.seed = std::uint32_t(number + 1), .device = Device(number % 2)});
        Script script(seat);
        for (int step = 0; step < kLongestMatch && !seat.isOver(); step++)
        {
            seat.step(script.play());
            tally.observe();
        }
    }
    std::printf("style %d, height and zoom %d\n", int(style), level);
    return tally.report(style, level == kDefaultLevel);
}

bool isAnybodyInPicture(const CameraView& view)
{
    constexpr Vector3 kChest{0, 70, 0};
    return std::ranges::any_of(match().actors->all, [&](const Animation::VORNActor& actor)
                               { return isInPicture(view, actor.getPosition() + kChest); });
}

// Plays matches as the game shows them, with cut-scenes, and looks for steps without anybody in the picture.
// Replays and the view of the stadium before the match may do without people.
bool checkShownMatches(const std::vector<std::string>& settings, int matches)
{
    constexpr const char* kStadiumShot = "stadium";
    const auto played = HeadlessMatch::enter(settings, Presentation::full);
    if (!played)
        return false;
    int empty = 0, emptyAtCorners = 0;
    for (int number = 0; number < matches; number++)
    {
        played->start(std::uint32_t(number + 1));
        while (!played->isOver())
        {
            played->step();
            if (REPLAY_isPlaying() || !FLOW_isSceneShown() || NIS_currentMoment().shot == kStadiumShot ||
                isAnybodyInPicture(*CAMERA_state()))
                continue;
            empty++;
            emptyAtCorners += match().state.restartKind == PlayState::cornerKick;
        }
    }
    std::puts("matches with scenes");
    return expectWithin("  steps with nobody in the picture, a match", float(empty) / float(matches), 0, 5) &
           expectWithin("  of these at corners, in all matches", float(emptyAtCorners), 0, 0);
}

int showCamera(const Arguments& arguments)
{
    const int chosen = arguments.number("--style", int(CameraStyle::tele));
    if (chosen < 0 || chosen >= kCameraStyles)
        return std::puts("lab camera: the styles are 0 to 11"), kUsageError;
    if (arguments.has("--png"))
    {
        const bool drawn = drawShots(arguments, CameraStyle(chosen));
        SGR_shutdown();
        if (!drawn)
            return 1;
    }
    const int matches = arguments.number("--matches", 10);
    bool good = !arguments.has("--check") || checkShownMatches(arguments.settings(), matches);
    const std::unique_ptr<Seat> seat = Seat::enter(arguments.settings());
    if (!seat)
        return 1;
    const std::optional<Stands> stands =
        arguments.has("--check") ? std::optional<Stands>(std::in_place) : std::nullopt;
    good &=
        expectWithin("entries that a shot names and the library lacks", float(countMissingEntries()), 0, 0);
    for (int number = 0; arguments.has("--check") && number < kCameraStyles; number++)
    {
        const auto style = CameraStyle(number);
        if (arguments.has("--style") && number != chosen)
            continue;
        const bool inMenu = CameraTally::isInMenu(style);
        good &= checkStyle(*seat, style, 5, inMenu ? matches : 1, &*stands);
        if (inMenu)
            for (const int level : {0, 10})
                good &= checkStyle(*seat, style, level, 1, nullptr);
    }
    return good ? 0 : 1;
}

const Subject kSubject("camera", "the match camera's shots and styles",
                       {{"--style N", "the style, 0 to 11; --check takes all if none is given"},
                        {"--png FILE", "draws every shot of the style, at both ends"},
                        {"--check",
                         "plays matches and fails if a style loses the play or jerks, or if a match "
                         "with its scenes has pictures without anybody"},
                        {"--matches COUNT", "how many for each of the menu's styles, and with scenes (10)"},
                        kSettingsOption},
                       showCamera);

} // namespace
} // namespace Lab
