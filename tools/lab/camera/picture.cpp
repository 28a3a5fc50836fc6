#include "lab/camera/picture.h"

#include "match/core/actors.h"

namespace Lab
{

std::optional<Point> project(const CameraView& view, Vector3 point)
{
    const Vector3 forward = VEC3_normalize(view.target - view.position), to = point - view.position;
    const Vector3 right = VEC3_normalize(VEC3_cross(forward, {0, 1, 0})), up = VEC3_cross(right, forward);
    const float depth = VEC3_dot(to, forward), halfWidth = depth * std::tan(view.fieldOfView / 2);
    if (depth < view.near)
        return {};
    return Point{VEC3_dot(to, right) / halfWidth, VEC3_dot(to, up) / (0.75f * halfWidth)};
}

bool isInPicture(const CameraView& view, Vector3 point)
{
    const std::optional<Point> at = project(view, point);
    return at && std::fabs(at->x) <= 1 && std::fabs(at->y) <= 1;
}

void sketchMatch(Board& board, Area tile, const CameraView& view)
{
    const auto toBoard = [&](Vector3 point)
    {
        const Point at = *project(view, point);
        return Point{std::lerp(tile.left, tile.right, (at.x + 1) / 2),
                     std::lerp(tile.bottom, tile.top, (at.y + 1) / 2)};
    };
    // A line is clipped by drawing only those of its short pieces that lie in the picture.
    const auto line = [&](Vector3 from, Vector3 to, Colour colour, double width = 1)
    {
        const int pieces = 1 + int(VEC3_distance(from, to) / 24);
        std::vector<Point> seen;
        for (int i = 0; i <= pieces; i++)
            if (const Vector3 at = from + (to - from) * (float(i) / float(pieces)); isInPicture(view, at))
                seen.push_back(toBoard(at));
        if (seen.size() > 1)
            board.line(seen.front(), seen.back(), colour, width);
    };
    const auto bracket = [&](float halfWidth, Vector3 base, Vector3 reach)
    {
        const Vector3 side{halfWidth, 0, 0};
        line(base - side, base - side + reach, kWhite);
        line(base + side, base + side + reach, kWhite);
        line(base - side + reach, base + side + reach, kWhite);
    };

    const Point corners[] = {
        {tile.left, tile.top}, {tile.right, tile.top}, {tile.right, tile.bottom}, {tile.left, tile.bottom}};
    board.fill(corners, {70, 115, 60});
    const PitchModel& pitch = match().pitch;
    for (const float end : {-1.0f, 1.0f})
    {
        const Vector3 goal{0, 0, end * pitch.halfLength};
        bracket(pitch.halfWidth, {}, goal);
        bracket(PitchModel::kPenaltyAreaHalfWidth, goal, {0, 0, -end * PitchModel::kPenaltyAreaDepth});
        bracket(PitchModel::kGoalAreaHalfWidth, goal, {0, 0, -end * PitchModel::kGoalAreaDepth});
        bracket(PitchModel::kGoalMouthHalfWidth, goal, {0, PitchModel::kCrossbarHeight, 0});
    }
    line({-pitch.halfWidth, 0, 0}, {pitch.halfWidth, 0, 0}, kWhite);
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
        {
            const Vector3 foot = PLAYER_getPosition(*player);
            line(foot, foot + Vector3{0, 95, 0}, team.index ? kOrange : Colour{120, 200, 255}, 3);
        }
    if (isInPicture(view, match().ball.position))
        board.dot(toBoard(match().ball.position), {255, 255, 0}, 2.5);
}

} // namespace Lab
