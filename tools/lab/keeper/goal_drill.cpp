/*
 * Plays single attempts against a goalkeeper, frame by frame, and measures how each one ends. An
 * attempt begins in setUp, which brings match, ball and keeper to a known state; then a shot,
 * cross, loose ball or distribution is started and step is called for every frame. For shots and
 * crosses playOut watches those frames and fills the result. Saves are noticed through a listener
 * that the constructor registers: it writes a variable of the file, which setUp empties and
 * playOut reads. Points are worked out in the keeper's team frame and go through turned to reach
 * the pitch.
 */
#include "lab/keeper/goal_drill.h"

#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/placement.h"
#include "ai/player/move_groups.h"
#include "ai/player/tasks/tasks.h"
#include "ai/team/decide/shot_target.h"
#include "ai/team/space/partition.h"
#include "lab/motion/motion_check.h"
#include "lab/motion/motion_play.h"
#include "match/ball/ball.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/body/ball_hits.h"
#include "match/core/events.h"
#include "match/core/player_frame.h"
#include "match/core/search.h"
#include "system/print.h"

namespace Lab
{

// What the listener has seen of the present attempt; there is one match at a time.
static std::optional<Vector3> g_savedBall;

GoalDrill::GoalDrill(const std::vector<std::string>& settings) : m_match(HeadlessMatch::enter(settings))
{
    if (!m_match)
        ERROR_report("lab keeper - the match cannot be entered\n");
    m_match->start(1);
    EVENT_clearAll();
    // The listener captures nothing and writes to the file's variable, so it holds no pointer to
    // this drill. It is registered after the clearing, which would otherwise remove it too.
    EVENT_register(GameEvent::keeperContest, [](GameEvent, const EventPayload& payload)
                   { g_savedBall = EVENT_read<PlayEvent>(payload).position; });
}

GoalDrill::~GoalDrill() = default;

// Takes the last player in the other team's list on the pitch. It goes through m_keeper, so it can
// be used only after setUp, as can turned.
MatchPlayer& GoalDrill::opponent() const
{
    return *m_keeper->team->opponent->onPitch().back();
}

Vector3 GoalDrill::turned(Vector3 point) const
{
    return GOALIE_toTeamFrame(*m_keeper, point);
}

// Scales a 16-bit number: 0 gives `least`, 65535 gives `most`, and 32768 in draw(20, 32) gives
// about 26.
float GoalDrill::draw(float least, float most)
{
    return least + (most - least) * float(m_random.next()) / 65535;
}

void GoalDrill::setUp(int team, Vector3 ball)
{
    constexpr int settlingFrames = 20, usualShots = 3;
    // Comes first, because turned, keeper and opponent all depend on it in the lines below.
    m_keeper = TEAM_getGoalkeeper(team);
    match().state.playState = PlayState::open;
    match().state.expected = {};
    match().keepers = {};
    match().statistics.teams[0].shots = usualShots;
    match().statistics.shots = {};
    for (MatchPlayer& player : match().players)
        PLAYER_resetForSituation(player, turned({0, 0, -match().pitch.quarterLength}));
    BALL_reset(turned(ball), KeepHolder::no);
    match().ball.ballFlags = 0;
    match().ball.controlPlayer = nullptr;
    // He is put in the middle of the goal before his place is chosen, so the choice starts from
    // the same position in every attempt and not from where the last one left him.
    AI_placeStanding(keeper(), GOALIE_goalCentre(keeper()), 0);
    const Vector3 place = GOALIE_chooseTarget(keeper(), {nullptr, turned(ball)}).point;
    AI_placeStanding(keeper(), place, MATCHMATH_heading(place, turned(ball)));
    // His goal is at +z, so taking from z puts the opponent on the far side of the ball, facing
    // the goal.
    constexpr float behindBall = 24;
    AI_placeStanding(opponent(), turned(ball - Vector3{0, 0, behindBall}),
                     MATCHMATH_heading(turned(ball), place));
    BALL_setPossessor(opponent(), Touch::plain);
    AISPACE_rebuildAll();
    // The opponent has the ball during these frames, so the keeper can settle into his stance
    // before anything is kicked. Possession is cleared only afterwards.
    for (int frame = 0; frame < settlingFrames; frame++)
        step();
    BALL_clearPossessor(opponent());
    opponent().noStrikeFrame = std::numeric_limits<int>::max();
    // Last, so that nothing the listener heard while he settled counts as a save in the new
    // attempt.
    g_savedBall.reset();
}

// Advances one frame for the keeper and the ball alone. The clock moves before the ball, and
// contacts are checked at the end, when both have their new positions. The clock must gain exactly
// one per call, since the frames of a save plan are compared with it.
void GoalDrill::step()
{
    ACTOR_of(keeper()).advance(1);
    match().state.clock.framesThisStep = 1;
    match().state.clock.frame++;
    BALL_update(1);
    PLAYER_updatePhysics(keeper());
    keeper().subStateFrames++;
    PLAYER_updateFrame(keeper());
    if (!BALL_stepHeld())
        BODY_checkBallContacts();
}

BodyShot GoalDrill::pose() const
{
    // Both ends are shown alike.
    const auto seen = [&](Vector3 point)
    {
        const Vector3 own = turned(point);
        // Turning x and z together is a half turn and not a mirror image, so left and right stay
        // true. A point 100 units in front of the goal line gets z = 100.
        return Vector3{-own.x, own.y, match().pitch.halfLength - own.z};
    };
    Animation::WorldBones bones = ACTOR_of(keeper()).getPoseMatrices();
    // Builds as a matrix what `seen` does to points, from the images of the origin and of one step
    // along x. It relies on x and z changing sign together, which is why one number serves both
    // diagonal entries.
    const Vector3 origin = seen({}), across = seen({1, 0, 0}) - origin;
    Matrix44 view;
    view.m[0][0] = view.m[2][2] = across.x;
    view.m[3][2] = origin.z;
    for (Matrix44& bone : bones)
        bone = MAT4_multiply(bone, view);
    BodyShot body =
        shotOfBones(bones, Animation::ANIM_getPoseEngine().defaultPose, seen(PLAYER_getPosition(keeper())));
    // The ball's position is at its underside, so the radius lifts it to the centre before the
    // change to metres.
    body.ball = (seen(match().ball.position) + Vector3{0, BallState::kRadius, 0}) * kMetres;
    return body;
}

// Plays until the keeper is free again after a move, or for that many frames.
void GoalDrill::playOut(DrillResult& result, int frames, bool filmed)
{
    const BallState& ball = match().ball;
    constexpr float slow = 3;
    constexpr int afterwards = 20; // frames that a film goes on
    bool scored = false;
    for (int frame = 0; frame < frames && !result.recovered; frame++)
    {
        step();
        const bool locked = AI_isMoveLocked(keeper());
        // Keeps the first save move he is locked in; a negative index means that the plan has
        // none.
        if (const int move = GOALIE_stateOf(keeper()).plan.saveMove;
            locked && move >= 0 && result.move.empty())
            result.move = GOALIE_moves().all[move].sequence->name;
        if (filmed)
            result.film.emplace_back(pose()).time = float(frame);
        // Until a save, this follows the last frame in which the ball is still up the pitch from
        // him, so a shot that he misses also gets a moment to centre the film on. Turning a
        // difference is enough here, as only its direction counts.
        if (!result.touched && !(ball.ballFlags & kBallOut) && !scored &&
            turned(ball.position - PLAYER_getPosition(keeper())).z < 0)
            result.contactFrame = frame;
        // The exchange sets `touched` and lets this block run once. It is reached only when the
        // listener has stored a ball, so `touched` cannot become true earlier.
        if (g_savedBall && !std::exchange(result.touched, true))
        {
            BodyShot body = pose();
            // A caught ball has moved to his hand by now.
            const Vector3 moved = turned(ball.position - *g_savedBall) * kMetres;
            // Puts the ball back to where the save happened. The pose has x and z reversed but not
            // y, so undoing the movement adds x and z and subtracts y. A negative gap, with the
            // ball inside the body, counts as 0, and the division returns from metres to units.
            result.gap =
                std::max(gapToBall(body, *body.ball + Vector3{moved.x, -moved.y, moved.z}), 0.0f) / kMetres;
            result.contactFrame = frame;
        }
        // Latched, because the flag need not still be set when the loop ends.
        scored |= bool(ball.ballFlags & kBallOutFromNet);
        const bool settled = result.touched || ball.ballFlags & kBallOut || ball.horizontalSpeed < slow;
        // A settled ball is not enough: he must also be out of his move and of the save task.
        // Otherwise the loop runs to its limit and `recovered` stays false.
        result.recovered = settled && !locked && keeper().task != Task::keeperSave;
    }
    for (int frame = 0; filmed && frame < afterwards; frame++)
    {
        step();
        result.film.push_back(pose());
        result.film.back().time = float(result.film.size() - 1);
    }
    scored |= !ball.possessor && BALL_isSecondPathMarkValid();
    // The order decides. A ball that he touches and that still goes in is a goal, with `touched`
    // left true; only one that he holds at the end is caught.
    result.outcome = ball.possessor == keeper() ? DrillOutcome::caught
                     : scored                   ? DrillOutcome::goal
                     : result.touched           ? DrillOutcome::parried
                                                : DrillOutcome::blocked;
}

DrillShot GoalDrill::drawShot(float distance)
{
    // Angles are in full turns: 0.5 points from the goal straight up the pitch, and the shot comes
    // from up to an eighth of a turn to either side.
    constexpr float widestAngle = 45.0f / 360, widestAim = 180, highestAim = 118;
    const Vector3 goal = {0, 0, match().pitch.halfLength};
    // Squared below, so that low shots are more frequent: a draw of 0.5 gives 0.25 * 118 = 29.5
    // units.
    const float height = draw(0, 1);
    return {.from = PLANE_offset(goal, distance, 0.5f + draw(-widestAngle, widestAngle)),
            .aim = goal + Vector3{draw(-widestAim, widestAim), height * height * highestAim, 0},
            .speed = draw(20, 32),
            .power = draw(0.5f, 0.95f)};
}

void GoalDrill::launch(const DrillShot& shot)
{
    constexpr float runSpeed = 5;
    constexpr int touches = 3;
    // The kick takes a flight time and not a speed: 1000 units at a speed of 25 become 40 frames.
    // The fraction is dropped.
    const int frames = int(MATCHMATH_planarDistance(shot.from, shot.aim) / shot.speed);
    CPUAI_setShotTarget(opponent(), runSpeed, PLAYER_getFacing(opponent()), touches, shot.power);
    BALL_kickWithCurl(turned(shot.aim), frames, opponent(), kKickShot, {.corrects = true});
    match().ball.controlPlayer = nullptr;
}

DrillResult GoalDrill::shoot(int team, const DrillShot& shot, bool filmed)
{
    constexpr int longest = 500;
    setUp(team, shot.from);
    launch(shot);
    // The path is recorded before the keeper is asked, since steering may change it and the shift
    // is measured against the old one.
    std::array<Vector3, KeeperMoves::kFrames> path;
    for (int frame = 0; frame < KeeperMoves::kFrames; frame++)
        path[frame] = BALL_predictPosition(frame, Extend::yes);
    GOALIE_logShot(LoggedShot::good); // stands if he is not asked, because he has already gone for the ball
    BALL_steerShotToKeeper(opponent(), ShotKick::plain, shot.power, 1);
    DrillResult result{.decision = GOALIE_lastLoggedShot()};
    // Without a pending save, or with one whose start is delayed, the shift stays 0.
    if (const SavePlan& plan = GOALIE_stateOf(keeper()).plan; plan.savePending && !plan.delayedStartArmed)
    {
        const Vector3 aimed =
            BALL_predictPosition(plan.meetingFrame() - match().state.clock.frame, Extend::yes);
        // The contact frame counts on the match clock, so the present frame is subtracted to get
        // an index into the path. Only x and y enter the shift: 3 units sideways and 4 up give 5.
        const Vector3 before = path[plan.contactFrame - match().state.clock.frame];
        result.aimShift = std::hypot(aimed.x - before.x, aimed.y - before.y);
    }
    playOut(result, longest, filmed);
    return result;
}

bool GoalDrill::collectsLooseBall(int team)
{
    constexpr int longest = 600;
    constexpr float nearest = 60, margin = 120;
    const float line = match().pitch.halfLength, width = PitchModel::kPenaltyAreaHalfWidth - margin;
    const Vector3 to = {draw(-width, width), 0, line - draw(nearest, PitchModel::kPenaltyAreaDepth - margin)};
    // Starts 100 to 400 units outside the penalty area, so the ball has to roll in across its
    // line.
    const Vector3 from = {to.x + draw(-400, 400), 0, match().pitch.penaltyAreaLine - draw(100, 400)};
    setUp(team, from);
    // It slows to a walking pace at that point.
    BALL_kickToTarget(turned(to), int(MATCHMATH_planarDistance(from, to) / draw(4, 7)), opponent(),
                      kKickPass);
    match().ball.controlPlayer = nullptr;
    // Ends with a possessor, a ball that is out, or the limit. Running out of frames counts as not
    // collected.
    for (int frame = 0; frame < longest && !match().ball.possessor && !(match().ball.ballFlags & kBallOut);
         frame++)
        step();
    return match().ball.possessor == keeper();
}

DrillResult GoalDrill::cross(int team, bool filmed)
{
    constexpr int longest = 400;
    const float line = match().pitch.halfLength;
    // The second draw gives only the sign, so crosses come from both wings.
    setUp(team, {std::copysign(draw(1300, 1900), draw(-1, 1)), 0, line - draw(200, 800)});
    BALL_kickWithCurl(turned({draw(-200, 200), 100, line - draw(120, 400)}), int(draw(55, 90)), opponent(),
                      kKickPass, {.corrects = true});
    match().ball.controlPlayer = nullptr;
    opponent().team->mostAdvancedOutfield = opponent();
    DrillResult result;
    playOut(result, longest, filmed);
    return result;
}

GoalDrill::Distribution GoalDrill::distribute(int team, bool filmed)
{
    constexpr int tenSeconds = 600, afterRelease = 30;
    const PitchModel& pitch = match().pitch;
    setUp(team, {});
    const auto place = [&](MatchPlayer& player, float width, float nearest, float farthest)
    {
        AI_placeStanding(player, turned({draw(-width, width), 0, pitch.halfLength - draw(nearest, farthest)}),
                         0);
    };
    for (MatchPlayer& player : match().players)
        place(player, pitch.halfWidth - 200, player.team == keeper().team ? 500 : 1300, 4200);
    // The loop above has placed him among the field players as well, so he is put back near his
    // goal after it. The space has to be rebuilt then, as setUp built it with everyone elsewhere.
    place(keeper(), 900, 40, 800);
    AISPACE_rebuildAll();
    BALL_reset(PLAYER_getPosition(keeper()), KeepHolder::no);
    GOALIE_takeBallInHands(keeper());

    Distribution result;
    for (int frame = 0; frame < tenSeconds && match().ball.possessor == keeper(); frame++)
    {
        step();
        // Waiting is neither filmed nor counted, so the film begins with his move. Name and
        // contact frame are overwritten every frame, and the last ones stand.
        if (!AI_isMoveLocked(keeper()))
            continue;
        result.shown.move = ACTOR_of(keeper()).getCurrentSequence().name;
        result.shown.contactFrame = int(result.shown.film.size());
        if (filmed)
            result.shown.film.emplace_back(pose()).time = float(result.shown.contactFrame);
    }
    constexpr float leastSpeed = 5;
    const BallState& ball = match().ball;
    result.kind = GOALIE_stateOf(keeper()).distributionChoice;
    // The speed keeps a ball that merely drops from his hands from counting as released.
    result.released = !ball.possessor && !ball.holder && ball.horizontalSpeed > leastSpeed;
    const bool rolls = ball.velocity.y == 0;
    // A ball in the air without a landing mark gets a point a whole pitch width from the middle,
    // which is off the pitch and so counts as a miss.
    result.landsOnPitch = FIELD_isOnPitch(
        rolls ? ball.landingPoint
              : BALL_getPathMarkPoint(PathPoint::landing).value_or(Vector3{pitch.width, 0, 0}));
    for (int frame = 1; filmed && frame <= afterRelease; frame++)
    {
        step();
        result.shown.film.emplace_back(pose()).time = float(result.shown.contactFrame + frame);
    }
    return result;
}

} // namespace Lab
