#include "match/ball/kick.h"

#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/keeper_state.h"
#include "ai/player/move_groups.h"
#include "ai/team/messages.h"
#include "geom2d/measure.h"
#include "match/ball/flight.h"
#include "match/ball/goal_frame.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/ball/tables.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/core/search.h"
#include "system/random.h"
#include "system/settings.h"

static const Vector3 kUpwards{0, 1, 0};

static std::optional<float> facingOf(PlayerRef player)
{
    return player ? std::optional(PLAYER_getFacing(*player)) : std::nullopt;
}

// --- the launch

// The ball turns backwards about its way; a kicker who stands askew tilts the axis, and so does spin.
static Quaternion visibleSpin(Vector3 velocity, float spin, float lift, std::optional<float> facing)
{
    const Vector3 direction = VEC3_normalize({velocity.x + 1e-7f, 0, velocity.z});
    float tilt = spin * -4.3690667f;
    if (tilt == 0 && facing)
        tilt = -0.04f * MATCHMATH_wrapTurn(MATH_atan2(velocity.x, velocity.z) - *facing);
    const SineCosine lean = MATH_sincos(std::clamp(tilt, -0.25f, 0.25f));
    const Vector3 across = VEC3_cross(kUpwards, direction);
    const Vector3 axis = across * lean.cosine + VEC3_cross(direction, across) * lean.sine;
    const float turns = std::clamp(std::fabs(2 * spin) + lift, 0.0f, 0.4f) +
                        VAR_getfloat("BALL_ROTATION_BACKSPIN_ADDITION_ON_MIN_KICK");
    return QUAT_rotation(axis, -turns); // rolling is the other way round
}

void BALL_launch(Vector3 velocity, float spin, float lift, int frames, std::optional<float> facing)
{
    BallState& ball = match().ball;
    BALL_updateDragOverride(ball);
    if (velocity.y > 0)
    {
        lift = std::clamp(lift * 0.16f, 0.0f, 0.2f);
        ball.spinRotation = visibleSpin(velocity, spin, lift, facing);
    }
    else
        ball.spinRotation = {};

    ball.kickCount++;
    if (!ball.drivenFromOutside)
        BALL_setFlightWindows({}, {});
    AIMSG_cancel({}, AiMessageType::flightNote);
    ball.pathBase = 0;
    ball.apexHeight = -1;
    ball.landingFrame = ball.headerFrame = -1;
    ball.bouncesConsumed = 0;
    ball.ballFlags &= ~kBallInOtherGoal;
    ball.velocity = velocity;
    ball.horizontalSpeed = MATCHMATH_planarLength(velocity);
    ball.spin = spin;
    ball.lift = lift;

    BallPath& path = ball.path;
    path.ringStart = path.count = path.simFrames = path.groundContacts = 0;
    path.ringLast = path.firstEventFrame = -1;
    path.budget = BallPath::kFrames;
    path.launchFrame = match().state.clock.frame;
    path.launchPosition = path.position = ball.position;
    path.launchVelocity = path.velocity = velocity;
    path.launchSpin = path.spin = spin;
    path.launchLift = path.lift = lift;
    path.netMode = NetMode::free;
    path.netPart = 0;
    path.marks.clear();
    path.crossings.count = path.bounces.count = path.apexes.count = 0;
    path.atRest = velocity == Vector3{} && ball.position.y == 0;
    if (!path.atRest)
        BALL_extendPath(ball, std::min(frames, BallPath::kFrames));
}

void BALL_recordKicker(const MatchPlayer& player, std::uint32_t flags)
{
    BallState& ball = match().ball;
    MatchState& state = match().state;
    if (state.restartPlayer != player)
        state.restartPlayer = nullptr;
    ball.lastToucher[player.team->index] = ball.lastKicker = player;
    ball.kickFlags = flags;
    STATS_recordBallTouch(player, flags);
}

float BALL_liftFromVelocity(float verticalSpeed, float horizontalSpeed)
{
    return 4 * verticalSpeed > horizontalSpeed ? std::clamp(2 * verticalSpeed / horizontalSpeed, 0.0f, 0.8f)
                                               : 0;
}

// What every kick does between putting the ball at rest and launching it.
static void noteKick(PlayerRef player, std::uint32_t flags, int context = 0)
{
    BallState& ball = match().ball;
    ball.ballFlags &= ~kBallControlled;
    ball.kickContext = context;
    if (player)
        BALL_recordKicker(*player, flags);
}

static void prepareKick(PlayerRef player, std::uint32_t flags, int context = 0)
{
    BALL_reset(match().ball.position, KeepHolder::no);
    noteKick(player, flags, context);
}

void BALL_kickWithVelocity(Vector3 velocity, const MatchPlayer& player, std::uint32_t flags, float spin,
                           int context)
{
    prepareKick(player, flags, context);
    if (flags & kKickPass)
        match().ball.ballFlags |= kBallKeepsLandingPoint;
    const float speed = MATCHMATH_octagonalDistance(velocity.x, velocity.z);
    BALL_launch(velocity, spin, BALL_liftFromVelocity(velocity.y, speed), kLaunchFrames, facingOf(player));
}

// --- kicks to a point

void BALL_kickToTarget(Vector3 target, int frames, PlayerRef player, std::uint32_t flags)
{
    prepareKick(player, flags);
    BallState& ball = match().ball;
    float speed = BALL_speedForDistanceInTime(MATCHMATH_planarDistance(ball.position, target), float(frames));
    if (speed > 2 * ball.constants.maxSpeedXZ)
        speed = 35;
    BALL_launch(MATCHMATH_fromHeading(MATCHMATH_heading(ball.position, target), speed), 0, 0, kLaunchFrames,
                facingOf(player));
    ball.landingPoint = {target.x, 0, target.z};
    ball.landingFrame = frames;
}

// Where the kick really takes the ball by its frame, as it is seen from the start; nothing when it meets
// something on the way.
static std::optional<Vector3> missOf(Vector3 target, int frames, float allowed)
{
    const BallState& ball = match().ball;
    const BallForecast then = BALL_predictPositionEx(frames, Extend::yes);
    const int event = ball.path.firstEventFrame;
    if (!then.known || (event >= 0 && event <= frames) ||
        MATCHMATH_planarDistance(then.position, target) <= allowed)
        return {};
    return then.position;
}

void BALL_kickByFlightTime(Vector3 target, int frames, PlayerRef player, float spin, std::uint32_t flags)
{
    if (frames < 15)
        return BALL_kickToTarget(target, frames, player, flags);
    prepareKick(player, flags);
    BallState& ball = match().ball;
    const Vector3 from = ball.position;
    const KickRecord& record = ball.tables.kicks[std::min(frames, BallTables::kFrames) - 1];
    const float distance = MATCHMATH_planarDistance(from, target);
    const float speed =
        std::min(record.reach == 0 ? 10 : 12 * distance / record.reach, 2 * ball.constants.maxSpeedXZ);
    const float turn = spin >= -kCurlSpin  ? -record.curlDirection
                       : spin <= kCurlSpin ? record.curlDirection
                                           : 0;
    const Vector3 velocity =
        MATCHMATH_fromHeading(MATCHMATH_heading(from, target) + turn, speed, record.verticalSpeed);
    BALL_launch(velocity, spin, 0.1f, kLaunchFrames, facingOf(player));

    if (const auto reached = missOf(target, frames, 8))
    {
        const float share = distance / std::max(MATCHMATH_planarDistance(from, *reached), 1.0f);
        BALL_launch({velocity.x * share, velocity.y, velocity.z * share}, spin, 0.1f, 30, facingOf(player));
    }
}

void BALL_kickWithCurl(Vector3 target, int frames, PlayerRef player, std::uint32_t flags, CurledKick kick)
{
    prepareKick(player, flags, kick.context);
    const Vector3 from = match().ball.position;
    const float spin = kick.bounces ? 0 : kick.spin;
    std::optional<Vector3> velocity;
    if (kick.bounces)
        velocity = BALL_solveBounceKick(from, target, frames);
    if (!velocity)
        velocity = BALL_velocityFromTable(from, target, spin, frames).value_or(Vector3{});
    const float lift =
        kick.bounces ? 0 : BALL_liftFromVelocity(velocity->y, MATCHMATH_planarLength(*velocity));
    BALL_launch(*velocity, spin, lift, frames, facingOf(player));

    if (const auto reached = kick.corrects ? missOf(target, frames, 1.6f) : std::nullopt)
    {
        const float turn = MATCHMATH_heading(from, target) - MATCHMATH_heading(from, *reached);
        const float share =
            MATCHMATH_planarDistance(from, target) / std::max(MATCHMATH_planarDistance(from, *reached), 1.0f);
        BALL_launch(MATCHMATH_fromHeading(MATH_atan2(velocity->x, velocity->z) + turn,
                                          MATCHMATH_planarLength(*velocity) * share, velocity->y),
                    spin, lift, 30, facingOf(player));
    }
}

void BALL_placeAndKick(Vector3 target, float speed, PlayerRef player, float spin, std::uint32_t flags)
{
    prepareKick(player, flags);
    const BallState& ball = match().ball;
    if (const auto kick = BALL_solveTrajectory(ball.position, target, spin, speed, ball.constants.maxSpeedY))
        BALL_launch(kick->velocity, spin, 0, kLaunchFrames, facingOf(player));
}

std::optional<Vector3> BALL_solveLob(Vector3 from, Vector3 to, float apexHeight, float spin, bool late)
{
    const float apex = apexHeight < from.y ? from.y + 4 : apexHeight;
    const float framesUp = BALL_framesToApexHeight(from.y, apex);
    late = late && framesUp >= 0;
    float rise = BALL_speedForApexIn(framesUp);
    const auto times = BALL_timesAtHeight(from.y, to.y, rise);
    if (!times)
        return {};
    const float wanted = late ? times->late : times->early, other = late ? times->early : times->late;
    const int frames = int((wanted < 0 && other > 0 ? other : wanted) + 0.5f);
    const auto flat = BALL_velocityFromTable(from, to, spin, frames);
    if (!flat)
        return {};
    // The kicker's strength limits the whole; the height of the lob goes first.
    const BallConstants& limits = match().ball.constants;
    const float speed = MATCHMATH_planarLength(*flat);
    const float most = std::sqrt(limits.maxSpeedXZ * limits.maxSpeedXZ + limits.maxSpeedY * limits.maxSpeedY);
    const float share = std::min(1.0f, most / std::sqrt(speed * speed + rise * rise));
    rise = std::clamp(rise * share, -limits.maxSpeedY, limits.maxSpeedY);
    return Vector3{flat->x * share, rise, flat->z * share};
}

void BALL_kickLob(Vector3 target, float apexHeight, PlayerRef player, float spin, bool late)
{
    prepareKick(player, 0);
    if (const auto velocity = BALL_solveLob(match().ball.position, target, apexHeight, spin, late))
        BALL_launch(*velocity, spin, 0, kLaunchFrames, facingOf(player));
}

// --- kicks by contact

static Vector3 turnAboutUp(Vector3 v, float turns)
{
    const SineCosine by = MATH_sincos(turns);
    return {v.x * by.cosine + v.z * by.sine, v.y, v.z * by.cosine - v.x * by.sine};
}

std::optional<ContactKick> BALL_kickFromContact(const BodyContact& part, const Swing& swing)
{
    const BallState& ball = match().ball;
    const auto place = [&](Vector3 v, float turns)
    {
        v.x = swing.mirrored ? -v.x : v.x;
        return turnAboutUp(v, turns);
    };
    const Vector3 normal = place(part.normal, -swing.turn + swing.normalTurn);
    const Vector3 partVelocity = place(part.velocity, -swing.turn) * swing.power;

    // A spinning ball's surface moves sideways at the contact.
    const float spinSpeed = VAR_getfloat("SPIN_EFFECT_MULTIPLIER") * ball.spin * 10 * -5.85f;
    const Vector3 surface{-spinSpeed * normal.z, 0, spinSpeed * normal.x};
    const Vector3 relative = ball.velocity - partVelocity - surface;
    const float approach = VEC3_dot(relative, normal);
    if (approach > 0)
        return {};
    const Vector3 along = relative - approach * normal;
    Vector3 velocity = ball.velocity - (1 + part.restitution) * approach * normal - (1 - part.grip) * along;
    if (swing.heading)
        velocity = MATCHMATH_fromHeading(*swing.heading, MATCHMATH_planarLength(velocity), velocity.y);
    const float made = VAR_getfloat("SPIN_CREATION_MULTIPLIER") * (normal.z * along.x - normal.x * along.z) *
                       (1 - part.grip) * 0.0015f;
    return ContactKick{velocity, std::clamp(ball.spin - made, -0.04f, 0.04f)};
}

bool BALL_kickComputed(const MatchPlayer& player, const BodyContact& part, const Swing& swing)
{
    const auto kick = BALL_kickFromContact(part, swing);
    if (!kick)
        return false;
    BALL_recordKicker(player, 0);
    BALL_launch(kick->velocity, kick->spin, 0, kLaunchFrames, facingOf(player));
    return true;
}

static bool isWelcome(const ContactKick& kick, const KickAssistance& help)
{
    const float heading = MATH_atan2(kick.velocity.x, kick.velocity.z);
    return kick.velocity.y > 10 || (MATCHMATH_absWrapTurn(heading - help.heading) <= help.tolerance &&
                                    MATCHMATH_absWrapTurn(heading - help.otherHeading) > help.otherTolerance);
}

static std::optional<ContactKick> findAssistedKick(const BodyContact& part, Swing swing,
                                                   const KickAssistance& help)
{
    const bool helped = RAND_next16() % 101 <= help.percent;
    std::optional<ContactKick> fallback;
    for (int trial = 0; trial < 39; trial++)
    {
        const int side = trial % 2 ? -1 : 1;
        swing.normalTurn = float(side * ((trial + 1) / 2)) * 0.05f * help.accuracy;
        const auto kick = BALL_kickFromContact(part, swing);
        if (kick && (!helped || isWelcome(*kick, help)))
            return kick;
        if (!fallback)
            fallback = kick;
    }
    return fallback;
}

bool BALL_kickAssisted(const MatchPlayer& player, const BodyContact& part, const Swing& swing,
                       const KickAssistance& help)
{
    auto kick = findAssistedKick(part, swing, help);
    if (!kick)
        return false;
    kick->velocity.y = std::min(kick->velocity.y, help.maxRise);
    BALL_recordKicker(player, 0);
    BALL_launch(kick->velocity, kick->spin, 0, kLaunchFrames, facingOf(player));
    return true;
}

static constexpr float kUsualGrip = 0.8f;

bool BALL_kickFromPart(const MatchPlayer& player, Vector3 normal, Vector3 partVelocity, float restitution,
                       int context, const KickAssistance& help)
{
    match().ball.kickContext = context;
    return BALL_kickAssisted(player, {normal, partVelocity, restitution, kUsualGrip}, {}, help);
}

bool BALL_spinFromContact(Vector3 normal, Vector3 partVelocity)
{
    const auto kick = BALL_kickFromContact({normal, partVelocity, kUsualGrip, kUsualGrip}, {});
    if (kick)
        match().ball.spin = kick->spin;
    return kick.has_value();
}

void BALL_deflectOffPart(const MatchPlayer& player, const BodyContact& part, float turn, float power)
{
    BallState& ball = match().ball;
    MatchState& state = match().state;
    const float approach = VEC3_dot(ball.velocity, part.normal);
    const Vector3 along = ball.velocity - approach * part.normal;
    Vector3 velocity = turnAboutUp(part.velocity, -turn) * power;
    velocity.y = -part.restitution * approach * part.normal.y + (1 - part.grip) * along.y;
    state.earliestTouchFrame = std::max(state.earliestTouchFrame, state.clock.frame + 5);
    BALL_recordKicker(player, 0);
    BALL_launch(velocity, 0, 0, kLaunchFrames, facingOf(player));
}

void BALL_headerBounce(const MatchPlayer& player, float heading, float speed)
{
    BallState& ball = match().ball;
    float rise = std::clamp(ball.velocity.y, -6.0f, 6.0f);
    if (ball.position.y < 8 || ball.currentFlags & kPathHop)
        rise = ball.position.y = 0;
    prepareKick(player, kKickPass);
    BALL_launch(MATCHMATH_fromHeading(heading, speed, rise), 0, 0, 5, facingOf(player));
}

void BALL_bounceOffSurface(const MatchPlayer& player, Vector3 normal, float share, int context)
{
    const auto limited = [](float speed) { return std::clamp(speed, -60.0f, 60.0f); };
    const Vector3 v = match().ball.velocity;
    const Vector3 velocity = BALL_reflectVelocity({limited(v.x), limited(v.y), limited(v.z)}, normal, share);
    prepareKick(player, 0, context);
    BALL_launch(velocity, 0, 0, kLaunchFrames, facingOf(player));
}

// --- shots and the keeper

// Tells whether the ball soon comes to the goal or close to it.
static bool threatensGoal()
{
    constexpr int soon = 91;
    constexpr float widest = 320, highest = PitchModel::kCrossbarHeight + 32;
    BALL_predictPosition(soon, Extend::yes);
    const PathMarks& marks = match().ball.path.marks;
    const int out = marks[PathMark::leftPitch], frame = marks[PathMark::postOrBar];
    const auto crossing = out <= soon ? BALL_getPathEntry(out) : std::nullopt;
    if (!crossing)
        return frame >= 0 && frame <= soon;
    return std::fabs(crossing->position.x) <= widest && crossing->position.y <= highest;
}

void BALL_steerShotToKeeper(const MatchPlayer& shooter, ShotKick kind, float pace, float skill)
{
    const BallState& ball = match().ball;
    const PlayState play = match().state.playState;
    const int end = ball.velocity.z > 0;
    const MatchTeam& team = match().teams[match().teams[1].defendedEnd == end];
    const PlayerRef keeper = TEAM_getGoalkeeper(team.index);
    if (!keeper || AI_isMoveLocked(*keeper) || !FIELD_isInPenaltyArea(PLAYER_getPosition(*keeper), end))
        return;
    const bool occupied = GOALIE_dropPlan(*keeper);
    if (!threatensGoal())
        return;
    const bool penalty = play == PlayState::penaltyKick || play == PlayState::shootoutKick;
    const SaveOutcome outcome = GOALIE_trySave(*keeper, pace, skill) && !occupied ? SaveOutcome::saved
                                : penalty ? SaveOutcome::beatenAtPenalty
                                          : SaveOutcome::beaten;
    const auto contact = GOALIE_chooseSaveMove(*keeper, outcome);
    if (!contact)
        return;
    const std::uint32_t flags = ball.kickFlags | kKickAtKeeper;
    if (kind == ShotKick::lofted && contact->point.y < 16)
        BALL_kickByFlightTime(contact->point, contact->frames, shooter, ball.spin, flags);
    else
        BALL_kickWithCurl(contact->point, contact->frames, shooter, flags,
                          {.spin = ball.spin, .corrects = true});
    match().keepers[team.index].plan.plannedKick = ball.kickCount;
}

// --- what is seen of it

void BALL_updateRoll()
{
    BallState& ball = match().ball;
    const float speed = MATCHMATH_planarLength(ball.velocity);
    if (ball.ballFlags & kBallControlled || speed == 0)
        ball.spinRotation = {};
    else
    {
        const Vector3 axis = VEC3_cross(kUpwards, Vector3{ball.velocity.x, 0, ball.velocity.z} / speed);
        if (ball.currentFlags & kPathHopStarts)
            ball.spinRotation = QUAT_blend(ball.spinRotation, ball.spinRotation * ball.spinRotation,
                                           ball.velocity.y / (ball.constants.bumps.maxRise + 0.01f) * 0.5f);
        float angle = 0.125f * speed; // radians, by the ball's size
        while (angle > 2)
            angle /= 2;
        const Quaternion rolling = QUAT_rotation(axis, angle * kTurnsPerRadian);
        if (ball.position.y < 4)
            ball.spinRotation =
                QUAT_blend(ball.spinRotation, rolling, VAR_getfloat("BALL_ROTATION_BLENDRATE_WITH_GROUND"));
        else if (ball.netState == NetContact::held)
            ball.spinRotation = QUAT_blend(ball.spinRotation, rolling, 0.2f);
        else if (ball.spinRotation.w > 0.9994f)
            ball.spinRotation = QUAT_rotation(axis, 0.0003f) * ball.spinRotation;
    }
    ball.orientation = QUAT_normalize(ball.spinRotation * ball.orientation);
}
