#include "forge/motion/take.h"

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

// Which moment of the keys each frame of the clip shows.
static std::vector<CurvePoint> clockFor(const KeyedMotion& keys, const Recipe& recipe, bool isFirst)
{
    std::vector<CurvePoint> clock = {{0, 0}};
    if (isFirst && recipe.touch && !keys.touches().empty())
        clock.push_back({float(*recipe.touch), keys.touches().front().first});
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
    if (touch.part != BallPart::leftFoot && touch.part != BallPart::rightFoot)
        return;
    const int side = touch.part == BallPart::rightFoot ? kRight : kLeft, at = int(touch.first);
    track[at].plays[side] = true;
    for (int i = std::max(at - kAround, 0); i <= std::min<int>(at + kAround, int(track.size()) - 1); ++i)
        track[i].down[side] = false;
}

static Take takeOf(const Body& body, const KeyedMotion& keys, const Recipe& recipe, bool isFirst)
{
    const std::vector<CurvePoint> clock = clockFor(keys, recipe, isFirst);
    Take take{trackOf(body, keys, clock, recipe.far), keys.touches()};
    for (KeyedTouch& touch : take.touches)
    {
        touch.first = frameOfMoment(clock, touch.first);
        touch.last = frameOfMoment(clock, touch.last);
        freeForBall(take.track, touch);
    }
    return take;
}

static Take wholeTake(const Body& body, const Recipe& recipe)
{
    Take take = takeOf(body, *recipe.keys.front(), recipe, true);
    for (std::size_t i = 1; i < recipe.keys.size(); ++i)
    {
        Take next = takeOf(body, *recipe.keys[i], recipe, false);
        const int over = std::min<int>(recipe.over, int(std::min(take.track.size(), next.track.size())) / 2);
        next.shift(int(take.track.size()) - over);
        take.track = joined(take.track, next.track, over);
        std::ranges::move(next.touches, std::back_inserter(take.touches));
    }
    if (recipe.height && !take.touches.empty())
        take.touches.front().height = recipe.height;
    if (recipe.mirrored)
    {
        take.track = mirrored(body, take.track);
        for (KeyedTouch& touch : take.touches)
            touch.part = mirrored(touch.part);
    }
    if (recipe.running)
        take.track =
            above(trackOf(body, recipe.from.stride, recipe.lead, int(take.track.size())), take.track);
    return take;
}

// How he comes into it: at the phase of his run that fits.
static void runInto(const Body& body, Take& take, const Recipe& recipe, int over)
{
    const Recipe::Run& from = recipe.from;
    Stride stride = from.stride;
    stride.speed = from.until.value_or(stride.speed);
    const float cycle = stride.cycle() * 60;
    const int lead = recipe.running ? 0 : int(std::lround(recipe.lead * cycle));
    const float phase = phaseLike(body, stride, take.track, 0) - float(lead) / cycle;
    Track run = trackOf(body, stride, phase, lead + over);
    if (from.until)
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

Recording recordingOf(const Body& body, const Recipe& recipe)
{
    Take take = wholeTake(body, recipe);
    const int over = std::min(recipe.over, int(take.track.size()) / 2);
    if (recipe.from)
        runInto(body, take, recipe, over);
    const int middle = take.touches.empty() ? int(take.track.size()) / 2 : int(take.touches.front().first);
    if (recipe.turn != 0)
        turnBetween(take.track, 0, middle, recipe.turn);
    if (recipe.leave != 0)
        turnBetween(take.track, middle, int(take.track.size()), recipe.leave);
    if (recipe.to)
        runOn(body, take, recipe, over);

    Recording recording{
        .clip = {.name = recipe.name, .frames = framesOf(body, take.track)}, .loop = false, .touches = {}};
    BallFlight ball = recipe.ball;
    ball.way += recipe.turn;
    meetBall(body, recording.clip.frames, take.touches, ball);
    for (const KeyedTouch& touch : take.touches)
        recording.touches.push_back({touch.part, int(touch.first), int(touch.last)});
    return recording;
}

} // namespace Motion
