#include "forge/motion/take.h"

#include "forge/motion/ground.h"

namespace Motion
{

namespace
{

// A track, and when the ball is met on it.
struct Take
{
    Track track;
    std::vector<KeyedTouch> touches;

    void shift(int frames)
    {
        for (KeyedTouch& touch : touches)
        {
            touch.first += float(frames);
            touch.last += float(frames);
        }
    }
};

} // namespace

// Returns the clock of keys in a recipe that hurries to its first touch.
static std::vector<CurvePoint> hurriedClock(const KeyedMotion& keys, const Recipe& recipe)
{
    constexpr float kSlowingDown = 8; // frames after the touch
    const auto meeting = std::ranges::find_if(recipe.keys, [](const auto& k) { return !k.touches.empty(); });
    const float touch = meeting->touches.front().first;
    float before = 0, overlaps = 0;
    for (const KeyedMotion& earlier : std::span(recipe.keys.begin(), meeting))
    {
        before += earlier.length();
        overlaps += float(recipe.over);
    }
    const float pace = (float(*recipe.hurries) + overlaps) / (before + touch);
    if (&keys != &*meeting)
        return {{0, 0}, {std::round(keys.length() * (&keys < &*meeting ? pace : 1)), keys.length()}};
    const float met = std::round(touch * pace), gained = touch - met;
    return {{0, 0},
            {met, touch},
            {met + kSlowingDown, touch + kSlowingDown},
            {std::round(keys.length() - gained), keys.length()}};
}

// Which moment of the keys each frame of the clip shows.
static std::vector<CurvePoint> clockFor(const KeyedMotion& keys, const Recipe& recipe, bool isFirst)
{
    if (recipe.hurries)
        return hurriedClock(keys, recipe);
    std::vector<CurvePoint> clock = {{0, 0}};
    if (isFirst && recipe.touch && !keys.touches.empty())
        clock.push_back({float(*recipe.touch), keys.touches.front().first});
    const float length = std::round(keys.length() * recipe.slower);
    clock.push_back({isFirst && recipe.frames ? float(*recipe.frames) : length, keys.length()});
    return clock;
}

static float frameOfMoment(std::span<const CurvePoint> clock, float moment)
{
    std::size_t i = 1;
    while (i + 1 < clock.size() && clock[i].value < moment)
        ++i;
    const CurvePoint a = clock[i - 1], b = clock[i];
    return std::round(a.time + (moment - a.value) / (b.value - a.value) * (b.time - a.time));
}

// A foot that plays the ball does not stand, however low and slow it is.
static void freeForBall(Track& track, const KeyedTouch& touch)
{
    constexpr int kAround = 5; // frames
    if (!isFoot(touch.part))
        return;
    const int side = sideOf(touch.part), at = int(touch.first);
    track[at].plays[side] = true;
    for (int i = std::max(at - kAround, 0); i <= std::min<int>(at + kAround, int(track.size()) - 1); ++i)
        track[i].down[side] = false;
}

static Take takeOf(const Body& body, const KeyedMotion& keys, const Recipe& recipe, bool isFirst)
{
    const std::vector<CurvePoint> clock = clockFor(keys, recipe, isFirst);
    Take take{trackOf(body, keys, clock, recipe.far), keys.touches};
    for (KeyedTouch& touch : take.touches)
    {
        touch.first = frameOfMoment(clock, touch.first);
        touch.last = frameOfMoment(clock, touch.last);
        freeForBall(take.track, touch);
    }
    return take;
}

// The legs under key poses that only move the body above them.
static Track runningLegs(const Body& body, const Recipe& recipe, int frames)
{
    const Recipe::Run& from = recipe.from;
    if (!from.until)
        return trackOf(body, from.stride, recipe.lead, frames);
    Track legs = trackUntil(body, from.stride, *from.until, recipe.lead, std::min(from.frames, frames));
    Stride last = from.stride;
    last.speed = *from.until;
    const Track rest = trackOf(body, last, recipe.lead + phasesUntil(from.stride, *from.until, from.frames),
                               frames - int(legs.size()));
    legs.insert(legs.end(), rest.begin(), rest.end());
    return legs;
}

static Take wholeTake(const Body& body, const Recipe& recipe)
{
    Take take = takeOf(body, recipe.keys.front(), recipe, true);
    for (std::size_t i = 1; i < recipe.keys.size(); ++i)
    {
        Take next = takeOf(body, recipe.keys[i], recipe, false);
        const int over = std::min<int>(recipe.over, int(std::min(take.track.size(), next.track.size())) / 2);
        next.shift(int(take.track.size()) - over);
        take.track = joined(take.track, next.track, over);
        std::ranges::move(next.touches, std::back_inserter(take.touches));
    }
    if (recipe.misses)
        take.touches.clear();
    if (recipe.height && !take.touches.empty())
        take.touches.front().height = recipe.height;
    if (recipe.mirrored)
    {
        take.track = mirrored(body, take.track);
        for (KeyedTouch& touch : take.touches)
            touch.part = mirrored(touch.part);
    }
    if (recipe.running)
        take.track = above(runningLegs(body, recipe, int(take.track.size())), take.track);
    return take;
}

// How he comes into it: at the phase of his run that fits.
static void runInto(const Body& body, Take& take, const Recipe& recipe, int over)
{
    const Recipe::Run& from = recipe.from;
    const bool speedsUp = from.until && !recipe.running;
    Stride stride = from.stride;
    if (speedsUp)
        stride.speed = *from.until;
    const float cycle = stride.cycle() * 60;
    const int lead = recipe.running ? 0 : int(std::lround(recipe.lead * cycle));
    const float phase = phaseLike(body, stride, take.track, 0) - float(lead) / cycle;
    Track run = trackOf(body, stride, phase, lead + over);
    if (speedsUp)
    {
        const float before = phasesUntil(from.stride, *from.until, from.frames);
        Track start = trackUntil(body, from.stride, *from.until, phase - before, from.frames);
        start.insert(start.end(), run.begin(), run.end());
        run = std::move(start);
    }
    take.track = joined(run, take.track, over);
    take.shift(int(run.size()) - over);
}

static void runOn(const Body& body, Take& take, const Recipe& recipe, int over)
{
    const Recipe::Run& to = recipe.to;
    const float phase = phaseLike(body, to.stride, take.track, int(take.track.size()) - over);
    Track run = trackOf(body, to.stride, phase, over + recipe.after);
    if (to.until)
    {
        const float then = phase + float(run.size()) / (to.stride.cycle() * 60);
        const Track change = trackUntil(body, to.stride, *to.until, then, to.frames);
        run.insert(run.end(), change.begin(), change.end());
        Stride last = to.stride;
        last.speed = *to.until;
        run.push_back(trackOf(body, last, then + phasesUntil(to.stride, *to.until, to.frames), 1).front());
    }
    take.track = joined(take.track, run, over);
}

// Returns how much of a change at the touch each moment takes. In a jump that is a parabola over the flight,
// so that the body still falls as it should.
static std::vector<float> sharesAround(const Track& track, int touch, bool rises)
{
    constexpr float kEasing = 16;     // frames
    constexpr int kShortestJump = 10; // frames; a runner's steps are shorter
    const auto flies = [&](int at)
    { return at >= 0 && at < int(track.size()) && !track[at].down[kLeft] && !track[at].down[kRight]; };
    int takeOff = touch, landing = touch;
    while (flies(takeOff))
        --takeOff;
    while (flies(landing))
        ++landing;
    const auto arc = [&](int at) { return float(std::max((at - takeOff) * (landing - at), 0)); };
    const bool jumps = rises && landing - takeOff > kShortestJump;
    const float easing = std::min({kEasing, float(touch), float(int(track.size()) - 1 - touch)});
    std::vector<float> shares;
    for (int i = 0; i < int(track.size()); ++i)
        shares.push_back(jumps ? arc(i) / arc(touch)
                               : Span{float(touch), float(touch)}.weight(float(i), easing));
    return shares;
}

// A thigh is lifted or lowered for the ball; for trunk and head the knees give or the jump gets higher.
static Track changedInHeight(const Body& body, Track track, const KeyedTouch& touch, float metres)
{
    constexpr float kDegreesPerMetre = 190; // of a thigh that is nearly level
    const std::vector<float> shares =
        sharesAround(track, int(touch.first), metres > 0 && !isThigh(touch.part));
    for (std::size_t i = 0; i < track.size(); ++i)
    {
        ClipFrame& pose = track[i].pose;
        if (isThigh(touch.part))
        {
            Quaternion& hip = pose.rotations[leg(kHip, sideOf(touch.part))];
            hip = turnAbout({1, 0, 0}, -metres * shares[i] * kDegreesPerMetre) * hip;
            continue;
        }
        const Placement before = placeFromRoot(body, pose);
        pose.pelvis.y += metres * shares[i];
        if (metres < 0 && shares[i] > 0)
            for (const int side : {kLeft, kRight})
                reachFor(body, pose, side, before[leg(kAnkle, side)]);
    }
    return track;
}

// Returns the frames in which a part other than a foot meets the ball at the recipe's height. Planting the
// feet moves the pelvis too, so the change is found by iteration.
static std::vector<ClipFrame> framesAtHeight(const Body& body, const Take& take, const Recipe& recipe)
{
    constexpr int kPasses = 12;
    constexpr float kNearEnough = 0.003f; // metres
    const KeyedTouch& touch = take.touches.front();
    float change = 0, missing = 0;
    for (int pass = 0; pass < kPasses; ++pass)
    {
        std::vector<ClipFrame> frames = framesOf(body, changedInHeight(body, take.track, touch, change));
        missing = *recipe.height - ballAt(body, frames[touch.first], touch).y;
        if (std::fabs(missing) < kNearEnough)
            return frames;
        change += missing;
    }
    throw Forge::Error(recipe.place + ": in " + recipe.name + " the body misses that height by " +
                       std::to_string(std::lround(missing * 100)) + " cm");
}

// Lengthens or shortens the way up to the touch, so that the hands get to the ball as the keys hold them.
static void carryToBall(const Body& body, Take& take, Vector3 ball)
{
    const int touch = int(take.touches.front().first);
    const ClipFrame met = framesOf(body, take.track)[touch];
    Vector3 hands;
    for (const KeyedTouch& hand : take.touches)
        hands += ballAt(body, met, hand) / float(take.touches.size());
    const Vector3 missing = turned({ball.x - hands.x, 0, ball.z - hands.z}, -met.heading);
    // The fastest moments take the most, and the body goes on as much faster or slower after the touch.
    const auto weightOf = [](const Moment& moment) { return VEC3_dot(moment.step, moment.step); };
    float sum = 0;
    for (const Moment& moment : std::span(take.track).first(touch))
        sum += weightOf(moment);
    constexpr float kDives = 0.01f; // a body that hardly moves leaves the reaching to its arms
    if (sum > kDives)
        for (Moment& moment : take.track)
            moment.step += missing * (weightOf(moment) / sum);
}

static std::vector<ClipFrame> finishedFrames(const Body& body, Take& take, const Recipe& recipe)
{
    if (recipe.meets)
        carryToBall(body, take, *recipe.meets);
    const bool fitsBody = recipe.height && !take.touches.empty() && !isFoot(take.touches.front().part);
    std::vector<ClipFrame> frames =
        fitsBody ? framesAtHeight(body, take, recipe) : framesOf(body, take.track);
    if (recipe.meets)
        reachForBall(body, frames, take.touches, *recipe.meets, recipe.ball);
    keepArmsAboveGround(body, frames);
    return frames;
}

// Returns the frame in which the ball is met or, if he holds it from the start, let go.
static int playedAt(const KeyedTouch& touch)
{
    return int(touch.first > 0 ? touch.first : touch.last);
}

Recording recordingOf(const Body& body, const Recipe& recipe)
{
    Take take = wholeTake(body, recipe);
    const int over = std::min(recipe.over, int(take.track.size()) / 2);
    if (recipe.from)
        runInto(body, take, recipe, over);
    const int middle = take.touches.empty() ? int(take.track.size()) / 2 : playedAt(take.touches.front());
    if (recipe.turn != 0)
        turnBetween(take.track, 0, middle, recipe.turn);
    if (recipe.leave != 0)
        turnBetween(take.track, middle, int(take.track.size()), recipe.leave);
    if (recipe.lean != 0)
        leanAround(take.track, middle, recipe.lean);
    if (recipe.to)
        runOn(body, take, recipe, over);
    if (recipe.catches)
        for (KeyedTouch& touch : take.touches)
            touch.last = float(take.track.size() - 1);

    Recording recording{.clip = {.name = recipe.name, .frames = finishedFrames(body, take, recipe)},
                        .loop = false,
                        .touches = {}};
    BallFlight ball = recipe.ball;
    ball.way += recipe.turn;
    meetBall(body, recording.clip.frames, take.touches, ball, recipe.meets);
    for (const KeyedTouch& touch : take.touches)
        recording.touches.push_back({touch.part, int(touch.first), int(touch.last), touch.spot});
    return recording;
}

} // namespace Motion
