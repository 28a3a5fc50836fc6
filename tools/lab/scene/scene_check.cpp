/*
 * Plays the cut-scenes of the library and measures whether they are well cast, staged and filmed.
 * First come two separate matches, in which scenes are skipped or left halfway and whatever stays
 * behind is counted. Then one match plays each script for both sides and both ends, with full
 * teams and with small ones, while a SceneWatch looks at the camera, the bodies and the ball after
 * each step. All findings are added up in one SceneTally, and checkScenes() compares the sums with
 * limits to give a single verdict.
 */
#include "lab/scene/scene_check.h"

#include "geom2d/measure.h"
#include "lab/camera/projection.h"
#include "lab/expect.h"
#include "lab/match/headless_match.h"
#include "lab/match/leftovers.h"
#include "lab/scene/staged_scene.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/player_frame.h"
#include "match/core/search.h"
#include "match/flow/cut_scene_choice.h"
#include "match/line_up/line_up.h"
#include "pres/camera/camera.h"
#include "render/match/scene_update.h"
#include "system/print.h"

#include <set>

namespace Lab
{
namespace
{

// Lengths in the units of the match. A head is taken to be 92 units above the place of its body,
// which is about 1.75 m.
constexpr float kMetre = 52.49f, kHead = 92;

// The sums over all scenes played. Most are faults, but `closeShots` and `ballsInHand` also show
// that there was something to measure.
struct SceneTally
{
    int scripts = 0, frames = 0, framesWithHead = 0;
    int closeShots = 0,
        headlessShots = 0; // `headless`: the head is missing in more than a tenth of the frames
    int eyesInBodies = 0, eyesUnderGround = 0, eyesInStands = 0, closeBodies = 0;
    int ballsInHand = 0, ballsInTheAir = 0; // frames; in the air: held by nothing
    int unfinished = 0, leftBehind = 0, wrongCards = 0, wronglyCast = 0;
    int elsewhere = 0; // shots that take place far from the first one of their scene
};

// Tells whether the body is the one that the role asks for, after stageScene(), and plays for the role's
// side. A man plays one role only: as captain, the goalkeeper leaves his own to another.
bool isRightMan(const SceneMoment& moment, const ScenePerson& role, int body)
{
    const StagedMoment staged = stagedMoment();
    // A role that is tied to no side gives -1, and isOfSide() then accepts either team.
    const int side = role.side == SceneSide::own     ? moment.side
                     : role.side == SceneSide::other ? 1 - moment.side
                     : role.side == SceneSide::home  ? 0
                     : role.side == SceneSide::away  ? 1
                                                     : -1;
    const auto isOfSide = [&](PlayerRef player) { return side < 0 || player->team->index == side; };
    // Asks whether the expected man is anywhere in the cast, not whether he is this body. If he
    // already plays another role, somebody else stands in for him here, and that is right.
    const auto is = [&](PlayerRef player)
    { return std::ranges::count(moment.cast, player.number()) > 0 && isOfSide(player); };
    switch (role.casting)
    {
    case SceneCasting::referee:
        return body == MatchActors::kReferee;
    case SceneCasting::firstLinesman:
        return body == MatchActors::kFirstLinesman;
    case SceneCasting::secondLinesman:
        return body == MatchActors::kFirstLinesman + 1;
    case SceneCasting::charged:
    case SceneCasting::offender:
    case SceneCasting::taker:
    case SceneCasting::substituted:
        return is(staged.subject);
    case SceneCasting::fouled:
    case SceneCasting::injured:
        return is(staged.opponent);
    case SceneCasting::goalkeeper:
        return is(TEAM_getGoalkeeper(side));
    // The other roles name no particular man, so any player of the right side will do.
    default:
        return isOfSide(PlayerRef::fromNumber(body));
    }
}

// Watches one scene from its first step to its last. observe() must follow each step of the match,
// and finish() must come after the last one, or the last shot is never summed up.
class SceneWatch
{
public:
    SceneWatch(SceneTally& tally, std::string name) : m_tally(tally), m_name(std::move(name)) {}

    void observe()
    {
        constexpr int kSettling = 3;
        constexpr float kClosest = 0.3f * kMetre, kNearEye = 0.5f * kMetre;
        const SceneMoment moment = NIS_currentMoment();
        if (std::exchange(m_shot, moment.shot) != moment.shot)
            beginShot(moment);
        // The first three frames of a shot are not judged, which gives bodies and camera time to
        // settle after the cut.
        if (moment.shot.empty() || moment.frame < kSettling)
            return;
        const CameraView& view = *CAMERA_state();
        m_tally.frames++;
        m_tally.eyesUnderGround += view.position.y < 10;
        m_tally.eyesInStands += !isOverThePitch(view.position);
        bool headShown = false;
        std::vector<Vector3> places;
        // Roles that nobody fills have a negative body and are left out. The number of a person in
        // a complaint therefore counts the filled roles.
        for (const int body : moment.cast)
            if (body >= 0)
                places.push_back(match().actors->all[body].getPosition());
        for (std::size_t i = 0; i < places.size(); i++)
        {
            // One head in the picture is enough for the frame to count.
            headShown |= isInPicture(view, places[i] + Vector3{0, kHead, 0});
            // The distance is measured on the ground and ignores height, so a camera high above a
            // man must be ruled out by its own height first.
            if (view.position.y < 100 && MATCHMATH_planarDistance(places[i], view.position) < kNearEye)
                complain(moment, "the eye is in", i, m_tally.eyesInBodies);
            // Compares with earlier bodies alone, so that a pair counts once: three bodies give
            // the pairs 1-0, 2-0 and 2-1.
            for (std::size_t other = 0; other < i; other++)
                if (MATCHMATH_planarDistance(places[i], places[other]) < kClosest)
                    complain(moment, "somebody stands in", i, m_tally.closeBodies);
        }
        m_tally.framesWithHead += headShown;
        observeBall(moment);
        if (moment.watched != kNoScenePerson && moment.cast[moment.watched] >= 0)
            observeHead(view, match().actors->all[std::size_t(moment.cast[moment.watched])]);
    }
    // An empty moment stands for the end, so that the last shot is summed up like those before it.
    void finish() { beginShot({}); }

private:
    // The boards stand closer to the lines than any stand.
    static bool isOverThePitch(Vector3 eye)
    {
        constexpr float kToBoards = 200;
        return std::fabs(eye.x) < match().pitch.halfWidth + kToBoards &&
               std::fabs(eye.z) < match().pitch.halfLength + kToBoards;
    }

    // Sums up the last shot, and checks the cast of the new one.
    void beginShot(const SceneMoment& moment)
    {
        constexpr float kFewest = 0.9f;
        // A shot counts as close if at least one of its frames was, as decided by observeHead().
        if (m_closeFrames > 0)
            m_tally.closeShots++;
        // With 20 close frames, his head must be in 18 of them, and 17 are reported. A shot
        // without close frames passes, because 0 is not less than 0.
        if (float(m_framesWithHisHead) < kFewest * float(m_closeFrames))
        {
            m_tally.headlessShots++;
            std::printf("%s, before %s: his head is in %d of %d frames\n", m_name.c_str(),
                        moment.shot.empty() ? "the end" : moment.shot.c_str(), m_framesWithHisHead,
                        m_closeFrames);
        }
        // The counters belong to a single shot and start again for the next one.
        m_closeFrames = m_framesWithHisHead = 0;
        for (std::size_t i = 0; i < moment.cast.size(); i++)
            if (moment.cast[i] >= 0 && !isRightMan(moment, moment.people[i], moment.cast[i]))
            {
                m_tally.wronglyCast++;
                std::printf("%s, %s: body %d plays %s\n", m_name.c_str(), moment.shot.c_str(), moment.cast[i],
                            moment.people[i].role.data());
            }
        comparePlace(moment);
    }

    // Compares the place of the first filled role with that in the scene's first shot that had
    // one, and not with the shot before. A scene that moves away in small steps is therefore
    // noticed too. It is measured once, when a shot begins.
    void comparePlace(const SceneMoment& moment)
    {
        constexpr float kFar = 40 * kMetre;
        const auto first = std::ranges::find_if(moment.cast, [](int body) { return body >= 0; });
        if (first == moment.cast.end())
            return;
        const Vector3 place = match().actors->all[std::size_t(*first)].getPosition();
        if (!m_firstPlace)
            m_firstPlace = place;
        else if (MATCHMATH_planarDistance(*m_firstPlace, place) > kFar)
        {
            m_tally.elsewhere++;
            std::printf("%s, %s: it takes place elsewhere\n", m_name.c_str(), moment.shot.c_str());
        }
    }

    void observeHead(const CameraView& view, const Animation::VORNActor& watched)
    {
        constexpr float kWidestClose = 4 * kMetre;
        const float distance = VEC3_distance(view.position, watched.getPosition());
        // The left side is how wide the picture is at the man's distance. With a field of view of
        // 30 degrees it is about 2.7 m from 5 m away, which is close, and about 5.4 m from 10 m,
        // which is not.
        if (2 * distance * std::tan(view.fieldOfView / 2) > kWidestClose)
            return;
        m_closeFrames++;
        // Uses the head bone and not a fixed height, so that a man who bends down or lies on the
        // ground is judged by where his head really is.
        m_framesWithHisHead += isInPicture(view, watched.getBoneWorldPosition(Animation::kHeadBone).position);
    }

    // Above the ground a ball is either in somebody's hands or moves.
    void observeBall(const SceneMoment& moment)
    {
        constexpr float kResting = 3, kInReach = 0.5f * kMetre, kStill = 0.3f;
        // The place is remembered before any return, so that `before` is that of the last frame
        // observed, even if the ball lay on the ground then.
        const Vector3 ball = match().ball.position, before = std::exchange(m_ball, ball);
        // A ball that lies on the ground needs no explanation, and one that is farther out in x
        // than the pitch is long is not on the field at all.
        if (ball.y < kResting || ball.x > match().pitch.length)
            return;
        // The position of the ball is its lowest point, so its centre lies one radius higher.
        const Vector3 centre = ball + Vector3{0, BallState::kRadius, 0};
        for (const int body : moment.cast)
            for (const int hand : {Animation::kLeftHandBone, Animation::kRightHandBone})
                if (body >= 0 && VEC3_distance(match().actors->all[body].getBoneWorldPosition(hand).position,
                                               centre) < kInReach)
                {
                    m_tally.ballsInHand++;
                    return;
                }
        // A ball that nobody holds must move by at least 0.3 units from one frame to the next.
        if (VEC3_distance(ball, before) < kStill)
            complain(moment, "the ball hangs in the air near", 0, m_tally.ballsInTheAir);
    }

    // Counts every frame, and names the first one of a shot.
    void complain(const SceneMoment& moment, const char* fault, std::size_t person, int& count)
    {
        // The caller chooses the counter, but the memory of what was printed is shared by all
        // faults. A shot with two kinds of fault prints the first and still counts both.
        count++;
        if (std::exchange(m_complained, moment.shot) != moment.shot)
            std::printf("%s, %s, frame %d: %s person %zu\n", m_name.c_str(), moment.shot.c_str(),
                        moment.frame, fault, person + 1);
    }

    SceneTally& m_tally;
    std::string m_name, m_shot, m_complained;
    int m_closeFrames = 0, m_framesWithHisHead = 0;
    Vector3 m_ball;
    std::optional<Vector3> m_firstPlace;
};

constexpr int kReferee = 22;

// A booking shows the yellow card, a dismissal the red one.
bool isCardRight(std::string_view script)
{
    // Scripts without a card in their name have nothing to show and pass.
    if (script.find("card") == script.npos)
        return true;
    const ScenePlayer& referee = RM_getPersonOfActor(kReferee);
    const bool red = script.find("red") != script.npos;
    // Exactly one card must be out. Both cards, or none, fail for either colour.
    return bool(referee.bRedCardRight) == red && bool(referee.bYellowCardRight) != red;
}

void playScene(HeadlessMatch& played, SceneTally& tally, const std::string& name, int side, int end)
{
    constexpr int kLongest = 3000;
    // Also ends the scene before this one if it was still playing after its 3000 steps.
    MATCH_hooks.cutScenes.stop();
    if (!stageScene(name, side, end))
        return;
    tally.scripts++;
    // Takes away the cards of earlier scenes, which would otherwise make this one pass.
    for (ScenePlayer& person : gMatchSetup.player)
        person.bRedCardRight = person.bYellowCardRight = 0;
    SceneWatch watch(tally, name);
    int step = 0;
    for (; step < kLongest && MATCH_hooks.cutScenes.isPlaying(); step++)
    {
        played.step();
        watch.observe();
    }
    watch.finish();
    if (!isCardRight(name))
    {
        tally.wrongCards++;
        std::printf("%s: the card is missing or has the wrong colour\n", name.c_str());
    }
    // The loop reaches its limit if the scene does not end by itself. One that ends earlier leaves
    // `step` below it.
    tally.unfinished += step == kLongest;
    tally.leftBehind += (match().state.flags & kMatchFrozen) != 0;
}

// Returns how many different celebrations eight goals show.
int countCelebrations()
{
    constexpr int kGoals = 8;
    std::set<std::string_view> shown;
    for (int goal = 0; goal < kGoals; goal++)
        if (const CutSceneEntry* const script = FLOW_findCutScene(CutSceneKind::goalCelebration))
        {
            // A set keeps each name once, so a celebration that is repeated does not raise the
            // result.
            shown.insert(script->name);
            MATCH_hooks.cutScenes.queue(*script); // the next choice prefers what was shown less often
            MATCH_hooks.cutScenes.stop();
        }
    return int(shown.size());
}

// Counts the occasions that the match can ask a cut-scene for and get none (see FLOW_cutSceneKey).
int countBareOccasions()
{
    // The keys run from the first to the last, both included. Without any, the kind is asked for
    // with key 0 alone.
    struct Occasion
    {
        CutSceneKind kind;
        int firstKey = 0, lastKey = 0;
    };
    // A kind is listed twice where its keys have a gap: the end of the match is asked for with key
    // 0 and with 2 to 12, but not with 1.
    constexpr Occasion kOccasions[] = {{CutSceneKind::walkOut, 0, 1},
                                       {CutSceneKind::walkOut, 3, 4},
                                       {CutSceneKind::periodEnd},
                                       {CutSceneKind::beforePenalty},
                                       {CutSceneKind::beforePenalty, 3, 3},
                                       {CutSceneKind::matchEnd},
                                       {CutSceneKind::matchEnd, 2, 12},
                                       {CutSceneKind::goalCelebration, 0, 2},
                                       {CutSceneKind::foul, 0, 11},
                                       {CutSceneKind::substitutionProtest, 0, 1},
                                       {CutSceneKind::substitutionProtest, 3, 3},
                                       {CutSceneKind::corner, 0, 3},
                                       {CutSceneKind::substitution},
                                       {CutSceneKind::injury}};
    int bare = 0;
    for (const Occasion& occasion : kOccasions)
        for (int key = occasion.firstKey; key <= occasion.lastKey; key++)
            if (!NIS_chooseCutScene(occasion.kind, key))
            {
                bare++;
                std::printf("nothing is shown for kind %d with key %d\n", int(occasion.kind), key);
            }
    return bare;
}

// What skipScenes() found in one match. If no match could be entered, `skips` stays 0 and misses
// the lower limit in checkScenes().
struct SkipTally
{
    int skips = 0, longest = 0; // frames from the button to the scene's end
    int leftovers = 0;
};

int printLeftovers(LeftoverWatch& watch)
{
    const std::vector<std::string> leftovers = watch.afterStep();
    for (const std::string& leftover : leftovers)
        std::printf("left over: %s\n", leftover.c_str());
    return int(leftovers.size());
}

// Plays a match in which somebody presses the button as soon as a scene has lasted 50 frames, and again until
// it ends: the match ignores the button for so long after each step of its flow.
SkipTally skipScenes(const std::vector<std::string>& settings)
{
    constexpr int kWatched = 50, kLongestMatch = 100'000;
    SkipTally tally;
    const auto played = HeadlessMatch::enter(settings, Presentation::full);
    if (!played)
        return tally;
    played->start(2);
    LeftoverWatch watch;
    for (int step = 0, shown = 0; step < kLongestMatch && !played->isOver(); step++)
    {
        played->step();
        tally.leftovers += printLeftovers(watch);
        if (!MATCH_hooks.cutScenes.isPlaying())
        {
            // Measured when the scene is over: one that lasted 120 frames took 70 from the first
            // press. A scene of 50 frames or fewer was never skipped and does not count.
            if (shown > kWatched)
                tally.longest = std::max(tally.longest, shown - kWatched);
            // Starts again at the next scene. Two scenes without a frame between them are measured
            // as one.
            shown = 0;
        }
        else if (++shown % (kWatched + 1) == 0)
        {
            // The button is pressed in frames 51, 102, 153 and so on, for as long as the scene
            // goes on.
            EVENT_post(GameEvent::skipRequested);
            tally.skips++;
        }
    }
    return tally;
}

// Leaves a match in the middle of its walk-out, and starts the next one in the middle of that as well.
// Returns what is left over when it is played at last.
int leaveScenes(const std::vector<std::string>& settings)
{
    constexpr int kLongestWait = 5000, kIntoScene = 200, kGuardFrames = 51, kPlayed = 300;
    const auto playIntoScene = [](HeadlessMatch& match)
    {
        // Steps until a scene has been on for 200 frames in all, or gives up after 5000 steps.
        for (int step = 0, shown = 0; step < kLongestWait && shown < kIntoScene; step++)
        {
            match.step();
            shown += MATCH_hooks.cutScenes.isPlaying();
        }
    };
    // The match lives as long as this block, so it is destroyed in the middle of its scene and
    // before the next one is entered.
    if (const auto left = HeadlessMatch::enter(settings, Presentation::full))
    {
        left->start(3);
        playIntoScene(*left);
    }
    const auto played = HeadlessMatch::enter(settings, Presentation::full);
    if (!played)
        return 1;
    played->start(4);
    playIntoScene(*played);
    // Starts again on the same object, which has to clear away the scene that is still playing.
    played->start(5);
    LeftoverWatch watch;
    int leftovers = 0, framesPlayed = 0;
    for (int step = 0; step < kLongestWait && framesPlayed < kPlayed; step++)
    {
        // Presses again after 51 frames, just longer than the time for which the match ignores the
        // button.
        if (step % kGuardFrames == 0 && MATCH_hooks.cutScenes.isPlaying())
            EVENT_post(GameEvent::skipRequested);
        played->step();
        leftovers += printLeftovers(watch);
        framesPlayed += match().state.playState == PlayState::open;
    }
    // A match that does not reach 300 frames of open play counts as one more thing left over.
    return leftovers + (framesPlayed < kPlayed);
}

void removePlayers(int left)
{
    for (MatchTeam& team : match().teams)
        while (team.playerCount > left)
        {
            // The reference is taken before the removal, because the man must still be parked
            // afterwards, when the team no longer counts him.
            MatchPlayer& last = *team.players[team.playerCount - 1];
            LINEUP_removePlayer(team, last);
            PLAYER_parkOffPitch(last);
        }
}

} // namespace

bool checkScenes(const std::vector<std::string>& settings)
{
    constexpr int kStepsBefore = 300, kFewestPlayers = 7;
    // These two enter matches of their own and are done before the one below is entered.
    const SkipTally skipped = skipScenes(settings);
    const int leftovers = skipped.leftovers + leaveScenes(settings);
    const auto played = HeadlessMatch::enter(settings, Presentation::full);
    if (!played)
        return false;
    PRINT_enablechannel(PrintChannel::general, false);
    played->start(1);
    for (int step = 0; step < kStepsBefore; step++)
    {
        played->step();
        // Stops scenes in every step, so that the match gets past its opening without showing any.
        MATCH_hooks.cutScenes.stop();
    }
    std::vector<std::string> names;
    for (const CutSceneEntry& entry : MATCH_hooks.cutScenes.library())
        names.emplace_back(entry.name);
    SceneTally tally;
    int celebrations = 0;
    // The full teams must come first, because men can be taken away here but not brought back.
    // Each script is played up to eight times: two sizes of team, two sides and two ends.
    for (const int men : {MatchTeam::kPlayers, kFewestPlayers})
    {
        removePlayers(men);
        for (const std::string& name : names)
            for (const int side : {0, 1})
                for (const int end : {0, 1})
                    playScene(*played, tally, name, side, end);
        if (men == MatchTeam::kPlayers)
            celebrations = countCelebrations();
    }
    // Uses at least one frame, so that a run in which nothing was observed gives 0 and not a
    // division by zero.
    const auto percent = [&](int count) { return 100 * float(count) / float(std::max(tally.frames, 1)); };
    std::printf("%zu scripts, played %d times\n", names.size(), tally.scripts);
    bool good =
        expectWithin("frames with somebody's head in the picture, %", percent(tally.framesWithHead), 90, 100);
    // The lower limit matters here: without close shots, the next check would pass for lack of
    // anything to judge. The upper one is merely too large to be reached.
    good &= expectWithin("close shots", float(tally.closeShots), 100, 1e9f);
    good &= expectWithin("of these without the man's head", float(tally.headlessShots), 0, 0);
    good &= expectWithin("roles with the wrong man", float(tally.wronglyCast), 0, 0);
    good &= expectWithin("shots far from the first one of their scene", float(tally.elsewhere), 0, 0);
    good &= expectWithin("frames with the eye in a stand", float(tally.eyesInStands), 0, 0);
    good &= expectWithin("frames with the eye under the ground", float(tally.eyesUnderGround), 0, 0);
    good &= expectWithin("frames with the eye in a body", float(tally.eyesInBodies), 0, 0);
    // Counts pairs and not frames: 40 pairs in 10,000 frames are 0.4 % and pass, 60 are too many.
    good &=
        expectWithin("pairs of bodies in one another, % of the frames", percent(tally.closeBodies), 0, 0.5f);
    good &= expectWithin("frames with the ball in somebody's hands", float(tally.ballsInHand), 1000, 1e9f);
    good &= expectWithin("frames with the ball hanging in the air", float(tally.ballsInTheAir), 0, 0);
    good &= expectWithin("scenes that never end", float(tally.unfinished), 0, 0);
    good &= expectWithin("things left over from scenes that were skipped or left", float(leftovers), 0, 0);
    good &= expectWithin("matches left frozen", float(tally.leftBehind), 0, 0);
    good &= expectWithin("wrong cards", float(tally.wrongCards), 0, 0);
    good &= expectWithin("occasions without a scene", float(countBareOccasions()), 0, 0);
    good &= expectWithin("different celebrations of eight goals", float(celebrations), 4, 8);
    // At least one skip is needed, or the longest time below would be 0 and pass without a test.
    good &= expectWithin("scenes skipped in a match", float(skipped.skips), 1, 1000);
    good &= expectWithin("longest from the button to a scene's end, frames", float(skipped.longest), 0, 120);
    return good;
}

} // namespace Lab
