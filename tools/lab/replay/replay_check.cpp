#include "lab/replay/replay_check.h"

#include "gui/screens/replays/replay_files.h"
#include "gui/screens/replays/replay_viewer.h"
#include "input/controllers.h"
#include "lab/camera/projection.h"
#include "lab/expect.h"
#include "lab/match/headless_match.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "pres/camera/camera.h"
#include "pres/replay/director.h"
#include "pres/replay/highlights.h"
#include "pres/replay/replay_store.h"
#include "render/match/frame_capture.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/random.h"

#include <deque>
#include <set>

namespace Lab
{
namespace
{

struct ReplayTally
{
    int wrongKeys = 0; // viewers whose keys wind the wrong way, or not at the right pace
    int compared = 0, wrongPoses = 0;
    float farthestPlace = 0; // units
    int shortestRing = INT_MAX;
    int goals = 0, goalReplays = 0, incompleteReplays = 0;
    int pictures = 0, picturesWithBall = 0;
    std::set<int> goalScripts;
    int sketchedReplays = 0; // of goals, with the passes drawn on the pitch
    int refusedFiles = 0;
    int missingGoals = 0; // that the reel should have kept
    int keptMoments = 0, repeatedMoments = 0, goalsNotInClip = 0;
};

class ReplayWatch
{
public:
    ReplayWatch(ReplayTally& tally, std::uint32_t seed) : m_tally(tally) { m_random.seed(seed); }

    void observe()
    {
        if (REPLAY_isPlaying())
            return observeReplay();
        if (std::exchange(m_replaying, false))
            endReplay();
        m_live.push_back(RM_chooseStates().newer);
        if (m_live.size() > kRemembered)
            m_live.pop_front();
        m_recorded = REPLAY_isRecording() ? m_recorded + 1 : 0;
        if (m_recorded > kRemembered)
            m_tally.shortestRing = std::min(m_tally.shortestRing, REPLAY_getFrameCount());
        if (m_recorded > 0 && m_recorded % kStepsBetweenComparisons == 0)
            compareAfterSeeks();
    }

private:
    static constexpr std::size_t kRemembered = 900, kStepsBetweenComparisons = 1000;

    void compareAfterSeeks()
    {
        constexpr int kSeeks = 40, kFarthest = 300;
        ReplayClip clip;
        if (!FEREPLAY::restoreClip(FEREPLAY::packRunningMatch(), clip) || clip.dirt != KITDIRT_copy())
            m_tally.refusedFiles++;
        ReplayPosition position(clip);
        for (int i = 0; i < kSeeks; i++)
        {
            position.seek(std::int64_t(m_random.next() % (2 * kFarthest) - kFarthest) * 0x10000 +
                          m_random.next());
            compare(position.older());
            compare(position.newer());
        }
    }

    void compare(const ReplayFrameState& replayed)
    {
        const auto live = std::ranges::find(m_live, replayed.frame, &ReplayFrameState::frame);
        // A file has the players in their present slots, which change when somebody is sent off.
        if (live == m_live.end() || live->playerCounts != m_live.back().playerCounts)
            return;
        m_tally.compared++;
        for (std::size_t actor = 0; actor < replayed.poses.size(); actor++)
        {
            const auto &was = live->poses[actor], &is = replayed.poses[actor];
            m_tally.wrongPoses += std::memcmp(&was, &is, sizeof was) != 0;
            const Vector3 apart = live->placements[actor].position - replayed.placements[actor].position;
            if (std::fabs(live->placements[actor].position.x) < 8000)
                m_tally.farthestPlace = std::max(
                    {m_tally.farthestPlace, std::fabs(apart.x), std::fabs(apart.y), std::fabs(apart.z)});
        }
    }

    void observeReplay()
    {
        const int script = HIGHLIGHT_currentScript();
        const DirectorScript& shown = HIGHLIGHT_scripts()[script];
        if (shown.key != DirectorKey::goal)
            return;
        if (!std::exchange(m_replaying, true))
        {
            m_tally.goalScripts.insert(script);
            m_tally.sketchedReplays += std::ranges::count(shown.commands, DirectorOperation::sketch,
                                                          &DirectorCommand::operation) > 0;
            m_kickShown = m_goalShown = false;
            m_settling = 0;
        }
        const ReplayPosition& position = *REPLAY_position();
        const Vector3 ball = position.older().ballPosition;
        if (m_settling++ == 0)
            return; // the camera follows in the next step
        m_tally.pictures++;
        m_tally.picturesWithBall += isInPicture(*CAMERA_state(), ball);
        const auto chain = HIGHLIGHT_events().events();
        const auto kick =
            std::ranges::find_if(chain.rbegin(), chain.rend(),
                                 [](const HighlightEvent& event)
                                 {
                                     return event.hasAny(maskOf(MomentKind::shot, MomentKind::header,
                                                                MomentKind::lob, MomentKind::groundPass));
                                 });
        m_kickShown |= kick == chain.rend() || position.older().frame <= kick->frame;
        m_goalShown |= std::fabs(ball.z) > match().pitch.halfLength;
    }

    void endReplay()
    {
        m_tally.goalReplays++;
        m_tally.incompleteReplays += !m_kickShown || !m_goalShown;
    }

    ReplayTally& m_tally;
    Random16 m_random;
    std::deque<ReplayFrameState> m_live;
    std::size_t m_recorded = 0;
    bool m_replaying = false, m_kickShown = false, m_goalShown = false;
    int m_settling = 0;
};

bool showsBallInGoal(const ReplayClip& clip)
{
    ReplayPosition position(clip);
    do
        if (std::fabs(position.older().ballPosition.z) > match().pitch.halfLength)
            return true;
    while (!position.seek(-ReplayPosition::kFrame));
    return false;
}

// Two moments are the same if more than half of the shorter one is in the other as well.
bool showSameMoment(const ReplayClip& one, const ReplayClip& other)
{
    const int from = std::max(one.newest.frame - one.records, other.newest.frame - other.records);
    return std::min(one.newest.frame, other.newest.frame) - from > std::min(one.records, other.records) / 2;
}

// Looks at each moment of the reel when it is stored.
void observeReel(ReplayTally& tally, int& newestFrame)
{
    const std::vector<StoredHighlight>& reel = REPLAY_highlights();
    if (reel.empty() || reel.back().clip.newest.frame == newestFrame)
        return;
    const StoredHighlight& newest = reel.back();
    newestFrame = newest.clip.newest.frame;
    tally.keptMoments++;
    tally.repeatedMoments += std::any_of(reel.begin(), reel.end() - 1,
                                         [&](const StoredHighlight& earlier)
                                         { return showSameMoment(earlier.clip, newest.clip); });
    tally.goalsNotInClip += newest.kind == HighlightKind::goal && !showsBallInGoal(newest.clip);
}

// The reel drops a goal only for ten moments that are worth more.
int countMissingGoals(int goals)
{
    const auto kept = std::ranges::count(REPLAY_highlights(), HighlightKind::goal, &StoredHighlight::kind);
    return REPLAY_highlights().size() < kMostHighlights ? std::max(goals - int(kept), 0) : 0;
}

struct MatchPlaces
{
    std::array<Vector3, 22> players;
    Vector3 ball, eye;

    static MatchPlaces present()
    {
        MatchPlaces places{.ball = match().ball.position, .eye = CAMERA_state()->position};
        for (std::size_t i = 0; i < places.players.size(); i++)
            places.players[i] = PLAYER_getPosition(match().players[i]);
        return places;
    }
    bool operator==(const MatchPlaces&) const = default;
};

// Holds a key of the keyboard in the viewer. Returns how far that moved the replay, as a share of its length.
float holdViewerKey(std::size_t scanCode)
{
    constexpr int kStepsHeld = 10;
    static DeviceState s_keyboard; // the last reading is kept by reference
    const float before = REPLAY_position()->share();
    CONTROLLERS_setdevices([]() -> const DeviceState& { return s_keyboard; });
    for (const int steps : {kStepsHeld, 1})
    {
        s_keyboard.keys[scanCode] = steps == kStepsHeld;
        CONTROLLERS_read();
        for (int step = 0; step < steps; step++)
            FEREPLAY::updatePanel();
    }
    CONTROLLERS_setdevices(nullptr);
    return REPLAY_position()->share() - before;
}

// Opens the viewer in the middle of play, winds back and forth, and closes it. Then it closes by itself when
// the replay ends.
bool isLeftAsBefore(HeadlessMatch& played, ReplayTally& tally)
{
    constexpr std::size_t kQ = 16, kW = 17, kA = 30, kS = 31; // scan codes
    constexpr int kStepsAMode = 50;
    const MatchPlaces before = MatchPlaces::present();
    FEREPLAY::enterViewer();
    if (!FEREPLAY::isActive())
        return false;
    const float fastRewind = holdViewerKey(kQ), slowRewind = holdViewerKey(kW),
                slowForward = holdViewerKey(kA), fastForward = holdViewerKey(kS);
    tally.wrongKeys +=
        !(fastRewind < slowRewind && slowRewind < 0 && slowForward > 0 && fastForward > slowForward);
    for (const char* const command : {"game_replay_frewind", "game_replay_play", "game_replay_next_cam"})
    {
        KIVINTEGRATION_doCommand(command, "");
        for (int step = 0; step < kStepsAMode; step++)
        {
            FEREPLAY::updatePanel();
            played.step();
        }
    }
    FEREPLAY::exitViewer();
    FEREPLAY::enterViewer();
    REPLAY_endPlayback();
    if (FEREPLAY::isActive())
        return false;
    return MatchPlaces::present() == before && !REPLAY_isPlaying() && !(match().state.flags & kMatchHalted);
}

} // namespace

bool checkReplays(const std::vector<std::string>& settings, int matches)
{
    constexpr int kLongestMatch = 200000, kStepBeforeViewer = 3000;
    ReplayTally tally;
    int disturbed = 0;
    for (int seed = 1; seed <= matches; seed++)
    {
        const auto played = HeadlessMatch::enter(settings, Presentation::full);
        if (!played)
            return false;
        PRINT_enablechannel(PrintChannel::general, false);
        played->start(std::uint32_t(seed));
        ReplayWatch watch(tally, std::uint32_t(seed));
        int missing = 0, goals = 0, newestMoment = -1;
        bool viewed = false;
        for (int step = 0; step < kLongestMatch && !played->isOver(); step++)
        {
            played->step();
            watch.observe();
            observeReel(tally, newestMoment);
            if (step > kStepBeforeViewer && match().state.playState == PlayState::open &&
                !std::exchange(viewed, true))
                disturbed += !isLeftAsBefore(*played, tally);
            const auto& teams = match().statistics.teams;
            goals = teams[0].goals + teams[1].goals;
            if (match().state.playState == PlayState::open)
                missing = countMissingGoals(goals);
        }
        tally.goals += goals;
        tally.missingGoals += missing;
    }
    std::printf("%d matches, %d goals, %d replayed, %d states compared\n", matches, tally.goals,
                tally.goalReplays, tally.compared);
    bool good = expectWithin("poses that differ from the live ones", float(tally.wrongPoses), 0, 0);
    good &= expectWithin("saved replays that cannot be loaded", float(tally.refusedFiles), 0, 0);
    good &= expectWithin("farthest a replayed player stands from his place", tally.farthestPlace, 0, 0.25f);
    good &= expectWithin("least that the recording holds, seconds", float(tally.shortestRing) / 60, 6, 1e9f);
    good &= expectWithin("goals without a replay", float(tally.goals - tally.goalReplays), 0,
                         0.1f * float(tally.goals));
    good &= expectWithin("replays without the kick or the goal", float(tally.incompleteReplays), 0, 0);
    good &= expectWithin("pictures of goals with the ball in them, %",
                         100 * float(tally.picturesWithBall) / float(std::max(tally.pictures, 1)),
                         tally.goalReplays ? 90.0f : 0, 100);
    const bool areManyGoals = tally.goals >= 15; // enough to judge how often something happens
    good &= expectWithin("different scripts for goals", float(tally.goalScripts.size()), areManyGoals ? 4 : 0,
                         50);
    good &= expectWithin("goals whose passes are drawn, %",
                         100 * float(tally.sketchedReplays) / float(std::max(tally.goalReplays, 1)),
                         areManyGoals ? 5 : 0, areManyGoals ? 50 : 100);
    good &= expectWithin("matches that the viewer disturbed", float(disturbed), 0, 0);
    good &= expectWithin("viewers whose keys wind the wrong way or pace", float(tally.wrongKeys), 0, 0);
    good &= expectWithin("goals that the reel lacks", float(tally.missingGoals), 0, 0);
    good &= expectWithin("moments that the reel keeps", float(tally.keptMoments), 1, 1e9f);
    good &= expectWithin("of these, kept before", float(tally.repeatedMoments), 0, 0);
    good &=
        expectWithin("goals in it that do not show the ball in the goal", float(tally.goalsNotInClip), 0, 0);
    return good;
}

} // namespace Lab
