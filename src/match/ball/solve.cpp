/*
 * Solves the ball's motion under drag in closed form, converting between speeds, heights,
 * distances and frames without stepping through the path. The functions share the constants in
 * match().ball.solver, which BALL_makeSolver prepares. Equations in which time appears both on its
 * own and in an exponent go through BALL_lambertW and its table. BALL_solveBounceKick builds on
 * these and searches for a launch that reaches a target after one bounce.
 */
#include "match/ball/solve.h"

#include "geom2d/measure.h"
#include "match/ball/flight.h"
#include "match/core/match.h"
#include "system/power.h"

namespace
{

const BallSolver& solver()
{
    return match().ball.solver;
}

constexpr double kE = 2.7182817459106445; // the nearest float: the table's steps depend on it

// W times e to the power of W is x. Newton's steps from a guess on the branch's side of -1.
double lambert(double x, double guess)
{
    for (int i = 0; i < 60; i++)
    {
        const double power = MATH_exp(guess);
        const double slope = power * (guess + 1);
        // The slope vanishes at -1, where the branches meet, and the division below would blow up.
        if (std::fabs(slope) < 1e-12)
            break;
        guess -= (guess * power - x) / slope;
    }
    return guess;
}

// The entries run from x = -513 / (1024 e), about -0.184, to -1/e, about -0.368; arguments nearer
// zero are not covered.
constexpr int kSteps = 512;

struct LambertTable
{
    // The two branches of Lambert's W. Entry i is the value at x = -(i + 513) / (1024 e).
    std::array<float, kSteps> upper, lower;

    LambertTable()
    {
        for (int i = 0; i < kSteps; i++)
        {
            const double x = -(i + 513) / (1024 * kE);
            // Near the branch point both lie a square root away from -1.
            const double apart = std::sqrt(std::max(0.0, 2 * (1 + 2.718281828459045 * x)));
            upper[i] = float(lambert(x, -1 + apart));
            // Starting on the far side of -1 leads Newton's method to the lower branch. For entry
            // 0, apart is about 1, so the guesses are about 0 and -2.33.
            lower[i] = float(lambert(x, -1 - apart - apart * apart / 3));
        }
        // kE is slightly below e, so the last x lies just past the branch point, where W has no
        // real value; both branches get their meeting value.
        upper.back() = lower.back() = -1;
    }
};

const LambertTable& table()
{
    static const LambertTable values;
    return values;
}

} // namespace

LambertW BALL_lambertW(double x)
{
    // Turns x into a table position and interpolates between neighbours: x = -0.25 gives about
    // 695.88, so entries 182 and 183 are mixed with weights 0.12 and 0.88. Past the ends the index
    // is clamped and the result is only an end value, so callers have to look at place.
    const double steps = -x * kE * 1024;
    const double whole = std::floor(steps);
    const double fraction = steps - whole;
    const double low = whole - 513, high = whole - 512;
    const auto at = [](const std::array<float, kSteps>& branch, double index)
    { return double(branch[std::clamp(index, 0.0, kSteps - 1.0)]); };
    const auto between = [&](const std::array<float, kSteps>& branch)
    { return float((1 - fraction) * at(branch, low) + fraction * at(branch, high)); };
    return {between(table().upper), between(table().lower),
            low >= 0 && high < kSteps   ? LambertW::between
            : high >= 0 && low < kSteps ? LambertW::atEnd
                                        : LambertW::outside};
}

BallSolver BALL_makeSolver(float drag, float gravity, float rollingLoss)
{
    // The logarithms turn powers such as (1 - drag) ^ frames into one exponential. Both losses
    // must lie between 0 and 1, exclusive, as they are also used as divisors.
    return {drag, gravity, rollingLoss, MATH_log(1.0 - drag), MATH_log(1.0 - rollingLoss)};
}

double BallSolver::fallen(double frames) const
{
    // The share of speed that drag leaves: with drag 0.02, ten frames leave about 0.82. Negative
    // frames go back in time and give more than 1.
    return MATH_exp(frames * logFall);
}

float BALL_verticalSpeedForTime(float from, float to, float frames)
{
    // Near zero frames the divisor below approaches zero, so a fixed speed is returned instead.
    if (frames < 0.5f)
        return 15;
    const BallSolver& s = solver();
    // BALL_heightAfter solved for the speed. These formulas take terminalSpeed() as gravity /
    // drag, with gravity signed.
    return float(((double(to) - from) * s.drag - frames * s.gravity) / (1 - s.fallen(frames)) +
                 s.terminalSpeed());
}

float BALL_verticalSpeedAfter(float speed, float frames)
{
    // The speed moves from its starting value towards the terminal speed as the remaining share
    // shrinks.
    const double left = solver().fallen(frames);
    return float(solver().terminalSpeed() * (1 - left) + speed * left);
}

float BALL_heightAfter(float from, float speed, float frames)
{
    const BallSolver& s = solver();
    return float(from + frames * s.terminalSpeed() +
                 (1 - s.fallen(frames)) * (speed - s.terminalSpeed()) / s.drag);
}

float BALL_speedForApexIn(float frames)
{
    return float(solver().terminalSpeed() * (1 - solver().fallen(-double(frames))));
}

float BALL_framesToApex(float speed)
{
    const BallSolver& s = solver();
    // Negative for a ball that is already falling. The speed must be above the terminal falling
    // speed, or the logarithm has no value.
    return float(-MATH_log(1 - s.drag / s.gravity * speed) / s.logFall);
}

float BALL_apexHeightFrom(float height, float framesToApex)
{
    const BallSolver& s = solver();
    return float(height +
                 s.terminalSpeed() * (framesToApex + (1 - s.fallen(-double(framesToApex))) / s.drag));
}

float BALL_apexHeightForFlight(float from, float to, float frames)
{
    return BALL_apexHeightFrom(from, BALL_framesToApex(BALL_verticalSpeedForTime(from, to, frames)));
}

float BALL_framesToApexHeight(float from, float apex)
{
    const BallSolver& s = solver();
    const double rise = (double(apex) - from) * s.drag / s.gravity;
    // (1 - drag) ^ (1 / drag), a number near 1/e, brings the equation into the form that W solves.
    const double scale = s.logFall * MATH_exp(s.logFall / s.drag) / s.drag;
    const LambertW w = BALL_lambertW(scale * MATH_exp(-s.logFall * rise));
    // Reached for an apex below the start, or one so high that the argument leaves the table. The
    // lower branch is used because the upper one gives a time before the launch.
    if (w.place != LambertW::between)
        return -1;
    return float(w.lower / s.logFall + rise - 1 / s.drag);
}

std::optional<PassingTimes> BALL_timesAtHeight(float from, float to, float speed)
{
    const BallSolver& s = solver();
    const double b = ((double(to) - from) * s.drag - speed) / s.gravity;
    const double scale = s.logFall * MATH_exp(s.logFall / s.drag);
    const double x = MATH_exp(s.logFall * b) * scale * (1 / s.drag - speed / s.gravity);
    const LambertW w = BALL_lambertW(x);
    // A positive x means a launch falling faster than the terminal speed; outside includes heights
    // that the arc does not reach. A result at the table's end is accepted here, unlike in
    // BALL_framesToApexHeight.
    if (x > 0 || w.place == LambertW::outside)
        return {};
    const double middle = 1 / s.drag + b;
    // logFall is negative, so the lower branch gives the earlier passing. That time can be
    // negative, for a height the arc would have passed before the launch.
    return PassingTimes{float(middle - w.lower / s.logFall), float(middle - w.upper / s.logFall)};
}

int BALL_framesForLob(Vector3 from, Vector3 to, float apexHeight)
{
    if (apexHeight < from.y)
        apexHeight = from.y + 4;
    const auto times =
        BALL_timesAtHeight(from.y, to.y, BALL_speedForApexIn(BALL_framesToApexHeight(from.y, apexHeight)));
    if (!times)
        return 0;
    return int((times->late < 0 && times->early > 0 ? times->early : times->late) + 0.5f);
}

float BALL_framesToCover(float distance, float speed)
{
    // Drag limits the total distance to speed / drag: at speed 2 and drag 0.02 that is 100. The
    // distance must stay below it.
    return float(MATH_log(1 - solver().drag * distance / speed) / solver().logFall);
}

float BALL_speedForDistanceInTime(float distance, float frames)
{
    if (frames < 0.5f)
        return 15;
    const BallSolver& s = solver();
    // The inverse of BALL_rollDistance.
    return float(s.rollingLoss * distance / (1 - MATH_exp(frames * s.logRolling)));
}

float BALL_rollDistance(float speed, float frames)
{
    // The sum of the frame steps, the first at full speed: speed 1, loss 0.1 and 2 frames give
    // 0.19 / 0.1 = 1.9, which is 1 + 0.9.
    return float((1 - MATH_exp(frames * solver().logRolling)) / solver().rollingLoss * speed);
}

float BALL_rollDistanceBefore(float speed, float frames)
{
    // The distance covered in the frames before the ball slowed to this speed: with loss 0.1, one
    // frame back gives 1 / 0.9 of the speed.
    return float((MATH_exp(-frames * solver().logRolling) - 1) / solver().rollingLoss * speed);
}

float BALL_rollSpeedAfter(float speed, float frames)
{
    return float(MATH_exp(frames * solver().logRolling) * speed);
}

float BALL_rollFramesBetweenSpeeds(float from, float to)
{
    // From 10 to 8.1 at loss 0.1 takes 2 frames. A nearly still ball skips the logarithm, which
    // has no value for a ratio with zero; the target speed must be positive.
    return from < 0.1f ? 1 : float(MATH_log(double(to) / from) / solver().logRolling);
}

float BALL_rollFramesBack(float distance, float speed)
{
    // The inverse of BALL_rollDistanceBefore.
    return float(-MATH_log(solver().rollingLoss * distance / speed + 1) / solver().logRolling);
}

namespace
{

enum class Way
{
    rising,
    falling
};

// When a launch that first bounces then passes the height.
std::optional<int> framesAfterBounce(float from, float to, float speed, Way way)
{
    const auto landing = BALL_timesAtHeight(from, 0, speed);
    if (!landing)
        return {};
    const BallConstants& constants = match().ball.constants;
    // The impact speed is taken at the last whole frame before the landing, and the rebound
    // includes one fall step.
    const float impact = BALL_verticalSpeedAfter(speed, std::floor(landing->late));
    const float rebound = BALL_fallStep(BALL_getBounceFactor(impact, constants), constants);
    const auto passing = BALL_timesAtHeight(0, to, rebound);
    if (!passing)
        return {};
    // Each part is rounded up to whole frames: landing at 20.3 and passing 5.2 frames later gives
    // 21 + 6 = 27.
    return int(std::ceil(landing->late)) +
           int(std::ceil(way == Way::rising ? passing->early : passing->late));
}

// One family of launches: all upward or all downward, and the height passed on the way up or down.
struct Search
{
    float from, to;
    int frames;
    Way way;
    float step; // 1 upward, -1 downward

    std::optional<int> at(float speed) const { return framesAfterBounce(from, to, speed, way); }
    // A greater speed means more frames, but for downward launches that pass the height rising.
    int missing(int reached) const
    {
        // Positive means that the launch must be faster: 60 frames wanted and 50 reached gives 10.
        // A harder downward launch rises to the height sooner after its bounce, so there the sign
        // is turned.
        return way == Way::rising && step < 0 ? reached - frames : frames - reached;
    }

    // The slowest launch that gets there at all.
    std::optional<float> slowest() const
    {
        if (at(0))
            return 0.0f;
        if (to < from)
            return {};
        // Halves the speed until the launch fails, then doubles it until it works again: if 1 and
        // 0.5 work but 0.25 does not, the result is 0.5. The result is thus within a factor of two
        // of the limit, and 14 steps either way bound the search.
        float speed = step;
        for (int i = 0; at(speed); i++, speed /= 2)
            if (i == 14)
                return {};
        for (int i = 0; !at(speed); i++, speed *= 2)
            if (i == 14)
                return {};
        return speed;
    }

    std::optional<float> solve() const
    {
        // At ground level the rising pass would coincide with the bounce itself.
        if (way == Way::rising && to < 0.01f)
            return {};
        const auto start = slowest();
        // If even the slowest launch calls for a slower one, this family has no solution.
        if (!start || missing(*at(*start)) < 0)
            return {};
        // Widens the range until the fast end reaches the wanted frames: from a start of 0.5 it
        // tries 1.5, 3, 6 and so on, with the last speed that fell short as the slow end.
        float slow = *start, fast = slow + step;
        for (int i = 0; i < 15; i++, slow = fast, fast *= 2)
        {
            const auto reached = at(fast);
            if (!reached)
                return {};
            if (missing(*reached) <= 0)
                return narrow(slow, fast);
        }
        return {};
    }

    std::optional<float> narrow(float slow, float fast) const
    {
        // Halves the range, moving slow up while the launch falls short and fast down otherwise.
        // Fifteen halvings shrink a range of 8 to about 0.00024.
        for (int i = 0; i < 15; i++)
        {
            const float middle = (slow + fast) / 2;
            const auto reached = at(middle);
            if (!reached)
                return {};
            (missing(*reached) > 0 ? slow : fast) = middle;
        }
        return (slow + fast) / 2;
    }
};

} // namespace

std::optional<Vector3> BALL_solveBounceKick(Vector3 from, Vector3 target, int frames)
{
    std::optional<float> rise;
    // The first family with a solution wins: passing the target while falling is tried before
    // rising, and an upward launch before a downward one.
    for (const Way way : {Way::falling, Way::rising})
        for (const float step : {1.0f, -1.0f})
            if (!rise)
                rise = Search{from.y, target.y, frames, way, step}.solve();
    if (!rise)
        return {};

    BallState& ball = match().ball;
    const double drag = ball.constants.dragXZ;
    // Picks the horizontal speed whose frame steps under dragXZ add up to the planar distance.
    // frames must not be 0, or the divisor is 0.
    const float speed =
        float(drag * MATCHMATH_planarDistance(from, target) / (1 - MATH_pow(1 - drag, frames)));
    // Tagged with kickCount + 1, so the aim belongs to the kick still to be made. It is stored
    // only when a solution exists; otherwise the earlier aim stays.
    ball.aimedBounce = {target, frames, ball.kickCount + 1};
    return MATCHMATH_fromHeading(MATCHMATH_heading(from, target), speed, *rise);
}
