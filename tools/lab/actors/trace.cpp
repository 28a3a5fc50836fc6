#include "lab/actors/trace.h"

#include "lab/motion/motion_play.h"

#include <cstdio>

namespace Lab
{

using namespace Animation;

static constexpr int kShotsInRow = 12, kShotsBefore = 4, kFramesApart = 2, kRowsInPicture = 4;

BodyShot bodyOf(VORNActor& actor)
{
    return shotOfBones(actor.getPoseMatrices(), ANIM_getPoseEngine().defaultPose, actor.getPosition());
}

void Trace::record(const MatchPlayer& player, std::string_view move)
{
    VORNActor& actor = ACTOR_of(player);
    const std::uint32_t serial = match().actors->world.nodes.getSerial(actor.currentNode());
    Frame frame{.body = bodyOf(actor), .facing = actor.getFacing(), .speed = actor.getSpeed()};
    frame.body.time = float(m_frames.size());
    frame.move = move.empty() ? ANIM_getItem(actor.currentNode().getItemId())->name : move;
    if (!m_frames.empty())
    {
        frame.handOver = serial != m_lastSerial || frame.move != m_frames.back().move;
        frame.touch = match().ball.kickCount != m_lastKickCount;
    }
    m_lastSerial = serial;
    m_lastKickCount = match().ball.kickCount;
    m_frames.push_back(std::move(frame));
    if (match().ball.position != Vector3{})
        showBall(match().ball.position);
}

void Trace::showBall(Vector3 position)
{
    m_frames.back().body.ball = (position + Vector3{0, BallState::kRadius, 0}) * kMetres;
}

std::vector<int> Trace::handOvers() const
{
    std::vector<int> frames;
    for (int i = 0; i < int(m_frames.size()); i++)
        if (m_frames[i].handOver)
            frames.push_back(i);
    return frames;
}

// Returns the largest change of any joint's velocity near the frame, in metres per frame: a pop shows here.
float Trace::largestJolt(int frame) const
{
    float largest = 0;
    for (int i = std::max(frame - 1, 1); i < std::min(frame + 8, int(m_frames.size()) - 1); i++)
        for (std::size_t joint = 0; joint < kClipBones; joint++)
        {
            const auto at = [&](int offset) { return m_frames[i + offset].body.joints[joint]; };
            largest = std::max(largest, VEC3_length(at(1) - at(0) * 2 + at(-1)));
        }
    return largest;
}

void Trace::print() const
{
    std::printf("  no. frame  %-28s %7s %7s %7s %6s  jolt (cm)\n", "move", "x", "z", "facing", "speed");
    int number = 0;
    for (int i = 0; i < int(m_frames.size()); i++)
        if (const Frame& frame = m_frames[i]; frame.handOver || frame.touch)
            std::printf("%5s %5d  %-28s %7.0f %7.0f %7.0f %6.2f  %4.1f%s\n",
                        frame.handOver ? std::to_string(number++).c_str() : "", i, frame.move.c_str(),
                        frame.body.root.x / kMetres, frame.body.root.z / kMetres, frame.facing * 360,
                        frame.speed, largestJolt(i) * 100, frame.touch ? "  touch" : "");
}

// +z points to the right and +x up, which is how the pitch looks from above.
void Trace::drawFromAbove(Board& board, Area area) const
{
    std::vector<Vector3> roots, balls, marks, side;
    for (const Frame& frame : m_frames)
    {
        roots.push_back(frame.body.root);
        if (frame.body.ball)
            balls.push_back(*frame.body.ball);
    }
    const auto inMetres = [](Vector3 point) { return point * kMetres; };
    std::ranges::transform(m_marks, std::back_inserter(marks), inMetres);
    std::ranges::transform(m_sidePath, std::back_inserter(side), inMetres);

    Vector3 low = roots.front(), high = low;
    for (const auto* points : {&roots, &balls, &marks, &side})
        for (const Vector3 point : *points)
        {
            low = {std::min(low.x, point.x - 1), 0, std::min(low.z, point.z - 1)};
            high = {std::max(high.x, point.x + 1), 0, std::max(high.z, point.z + 1)};
        }
    const double scale =
        std::min((area.right - area.left) / (high.z - low.z), (area.bottom - area.top) / (high.x - low.x));
    const auto seen = [&](Vector3 p) {
        return Point{area.left + (p.z - low.z) * scale, area.top + (high.x - p.x) * scale};
    };
    const auto drawPath = [&](const std::vector<Vector3>& path, Colour colour)
    {
        for (std::size_t i = 1; i < path.size(); i++)
            board.line(seen(path[i - 1]), seen(path[i]), colour);
    };
    drawPath(side, kPurple);
    drawPath(balls, kGreen);
    drawPath(roots, kBlack);
    for (const Vector3 mark : marks)
        board.circle(seen(mark), 6, kOrange, 2);

    constexpr int kFramesBetweenFacings = 6;
    int number = 0;
    for (const Frame& frame : m_frames)
    {
        const Point at = seen(frame.body.root);
        if (int(frame.body.time) % kFramesBetweenFacings == 0)
            board.line(at, seen(PLANE_offset(frame.body.root, 0.5f, frame.facing)), kBlue, 1);
        if (frame.touch && frame.body.ball)
            board.dot(seen(*frame.body.ball), kGreen, 4);
        if (!frame.handOver)
            continue;
        board.dot(at, kRed, 4);
        board.text({at.x + 6, at.y - 6}, std::to_string(number++), kRed);
    }
    board.line({area.left + 10, area.bottom - 4}, {area.left + 10 + scale, area.bottom - 4}, kGrey, 3);
    board.text({area.left + 16 + scale, area.bottom},
               "1 m; blue: facing, red: hand-overs, green: ball and touches, orange: targets", kGrey);
}

// Returns the body as seen by someone who stands at the origin with that facing.
static BodyShot seenFrom(BodyShot body, Vector3 origin, float facing)
{
    const auto [sine, cosine] = MATH_sincos(facing);
    const auto move = [&](Vector3& point)
    {
        const Vector3 p = point - origin;
        point = {cosine * p.x - sine * p.z, p.y, sine * p.x + cosine * p.z};
    };
    std::ranges::for_each(body.joints, move);
    for (auto* pair :
         {&body.heels, &body.ballsOfFeet, &body.toeTips, &body.knees, &body.elbows, &body.fingertips})
        std::ranges::for_each(*pair, move);
    for (auto& hand : body.fingers)
        for (auto& finger : hand)
            std::ranges::for_each(finger, move);
    for (Vector3* point : {&body.crown, &body.nose, &body.root})
        move(*point);
    if (body.ball)
        move(*body.ball);
    return body;
}

void Trace::addRow(MotionSheet& sheet, int number, int frame) const
{
    const Frame& before = m_frames[frame - 1];
    std::vector<BodyShot> shots;
    std::vector<Vector3> path;
    for (int shot = 0; shot < kShotsInRow; shot++)
        if (const int i = frame + (shot - kShotsBefore) * kFramesApart; i >= 0 && i < int(m_frames.size()))
        {
            shots.push_back(seenFrom(m_frames[i].body, before.body.root, before.facing));
            path.push_back(shots.back().root);
        }
    sheet.addRow(std::to_string(number) + ": " + before.move + " to " + m_frames[frame].move + " at frame " +
                     std::to_string(frame),
                 shots, path);
}

bool Trace::save(const std::string& file, int firstHandOver) const
{
    constexpr int kRowsFromAbove = 2;
    const std::vector<int> frames = handOvers();
    const int first = std::clamp(firstHandOver, 0, int(frames.size()));
    const int rows = std::min(int(frames.size()) - first, kRowsInPicture);
    MotionSheet sheet(kShotsInRow, kRowsFromAbove + rows);
    drawFromAbove(sheet.board(), sheet.skipRows(kRowsFromAbove));
    for (int number = first; number < first + rows; number++)
        addRow(sheet, number, frames[number]);
    return sheet.save(file);
}

} // namespace Lab
