#include "match/ball/tables.h"

#include "file/loader.h"
#include "geom2d/measure.h"
#include "match/ball/flight.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/core/match.h"
#include "match/pitch/conditions.h"
#include "system/print.h"
#include "system/settings.h"

#include <cstring>

// The horizontal speed, in units a frame, and the lift of every kick in the kick table.
static constexpr float kKickSpeed = 12, kKickLift = 0.1f;

static std::uint16_t asShare(float value)
{
    return std::uint16_t(std::min(value * 65536, 65535.0f));
}

static void computeSpeeds(BallTables& tables, float drag)
{
    tables.speed[0] = 0xFFFF;
    float distance = 0, speed = 100;
    for (std::size_t n = 1; n < tables.speed.size(); n++)
    {
        distance += speed;
        speed -= speed * drag;
        tables.speed[n] = std::uint16_t(65535 * std::min(100 / distance, 1.0f));
    }
}

static void computeCurls(BallTables& tables, float drag)
{
    tables.curl[0] = 0;
    float x = 0, z = 0, speedX = 0, speedZ = 4, spin = -1 / 65.536f;
    for (std::size_t n = 1; n < tables.curl.size(); n++)
    {
        x += speedX;
        z += speedZ;
        BALL_applySpinFriction(speedX, speedZ, spin, drag);
        tables.curl[n] = asShare(-65.536f * MATH_atan2(x, z));
    }
}

// --- the kick table: lofted kicks, by the frame at which they have come down

static void launchProbe(float rise, float spin)
{
    BALL_reset({}, KeepHolder::no);
    BALL_launch({kKickSpeed, rise, 0}, spin, kKickLift, BallPath::kFrames);
}

// The frame from which the ball only rolls.
static int measureKick(float rise)
{
    launchProbe(rise, 0);
    const BallState& ball = match().ball;
    for (int frame = 1; frame < BallPath::kFrames; frame++)
    {
        const float speed = BALL_predictVelocity(frame, Extend::no).y;
        const float height = BALL_predictPosition(frame, Extend::no).y;
        if (speed * speed - 2 * ball.constants.gravity * height < 0.18f)
            return frame;
    }
    return ball.path.bounces.count >= 8 ? ball.path.bounces.frames[7] : -1;
}

// The same kick serves every frame up to that of the next stronger one.
static void measureKicks(std::span<KickRecord> kicks, int first, float rise)
{
    launchProbe(rise, 0);
    for (std::size_t i = 0; i < kicks.size(); i++)
    {
        const int frame = first + int(i);
        kicks[i] = {frame, rise, BALL_predictPosition(frame, Extend::no).x, 0, 0};
    }
    launchProbe(rise, kCurlSpin);
    for (KickRecord& kick : kicks)
    {
        const Vector3 curled = BALL_predictPosition(kick.frame, Extend::no);
        kick.curlDistance = MATCHMATH_planarLength(curled);
        kick.curlDirection = MATH_atan2(curled.z, curled.x);
    }
}

static void computeKicks(BallTables& tables)
{
    tables.kicks.fill({});
    int last = -1;
    float lastRise = 0;
    const auto fillUpTo = [&](int end)
    {
        if (last >= 0)
            measureKicks(std::span(tables.kicks).subspan(last, end - last), last, lastRise);
    };
    for (int step = 0; step <= 100; step++)
    {
        const float rise = 1 + float(step) * 0.05f;
        const int frame = measureKick(rise);
        if (frame >= BallPath::kFrames)
            break;
        if (frame <= last)
            continue;
        fillUpTo(frame);
        last = frame;
        lastRise = rise;
    }
    fillUpTo(BallPath::kFrames);
}

void BALL_computeTables()
{
    BallState& ball = match().ball;
    computeSpeeds(ball.tables, ball.constants.dragXZ);
    computeCurls(ball.tables, ball.constants.dragXZ);
    computeKicks(ball.tables);
}

bool BALL_readTables(std::span<const std::byte> file)
{
    if (file.size() != sizeof(BallTables))
        return false;
    BallTables tables;
    std::memcpy(&tables, file.data(), file.size());
    const auto isSound = [](const KickRecord& kick)
    {
        return kick.frame >= -1 && kick.frame < BallTables::kKicks && std::isfinite(kick.verticalSpeed) &&
               std::isfinite(kick.reach) && std::isfinite(kick.curlDistance) &&
               std::isfinite(kick.curlDirection);
    };
    if (tables.speed[0] != 0xFFFF || !std::is_sorted(tables.speed.rbegin(), tables.speed.rend()) ||
        !std::all_of(tables.kicks.begin(), tables.kicks.end(), isSound))
        return false;
    match().ball.tables = tables;
    return true;
}

void BALL_calculateTables()
{
    if (!VAR_getint("REBUILD_BALL_TABLES"))
    {
        const char* name = MATCH_isRaining() ? "balltabr.bin" : "balltab.bin";
        auto& loader = System::AsynchLoader::get();
        std::size_t size = 0;
        if (void* file = loader.fileExists(name) ? loader.loadNow("AI", name, &size) : nullptr)
        {
            const bool good = BALL_readTables({static_cast<const std::byte*>(file), size});
            loader.release(file);
            if (good)
                return;
            PRINT_message("BALL_calculateTables - %s is damaged: computed instead\n", name);
        }
    }
    BALL_computeTables();
}

// --- look-ups

int BALL_findTrajectoryIndex(float distance, float speed)
{
    const auto& speeds = match().ball.tables.speed;
    const int wanted = distance > 0 ? int(std::min(speed / distance * 65536, 65536.0f)) : 65536;
    // They fall from entry to entry; late ones repeat, and which of those is met first counts.
    int low = 1, high = BallTables::kFrames - 1, best = 1;
    while (low <= high)
    {
        const int middle = (low + high) / 2;
        const int off = speeds[middle] - wanted;
        if (std::abs(off) < std::abs(speeds[best] - wanted))
            best = middle;
        if (off == 0)
            return middle;
        (off > 0 ? low : high) = off > 0 ? middle + 1 : middle - 1;
    }
    return best;
}

std::optional<Vector3> BALL_velocityFromTable(Vector3 from, Vector3 to, float spin, int frames)
{
    const BallTables& tables = match().ball.tables;
    if (frames < 0 || frames >= BallTables::kFrames)
        return {};
    const std::size_t n = std::size_t(frames);
    const float speed = float(tables.speed[n]) / 65536 * MATCHMATH_planarDistance(from, to);
    const float heading = MATCHMATH_heading(from, to) - float(tables.curl[n]) / 65536 * spin;
    return MATCHMATH_fromHeading(heading, speed, BALL_verticalSpeedForTime(from.y, to.y, float(frames)));
}

std::optional<Vector3> BALL_velocityFromBall(Vector3 target, int frames, float spin)
{
    return BALL_velocityFromTable(match().ball.position, target, spin, frames);
}

std::optional<Trajectory> BALL_solveTrajectory(Vector3 from, Vector3 to, float spin, float speed,
                                               float maxRise)
{
    const int frames = BALL_findTrajectoryIndex(MATCHMATH_planarDistance(from, to), speed);
    const auto velocity = BALL_velocityFromTable(from, to, spin, frames);
    if (!velocity)
        return {};
    Trajectory trajectory{*velocity};
    trajectory.velocity.y = std::clamp(velocity->y, -maxRise, maxRise);
    trajectory.flattened = trajectory.velocity.y != velocity->y;
    trajectory.otherSpeed = std::fabs(MATCHMATH_planarLength(*velocity) - speed) > 0.5f;
    return trajectory;
}
