/*
 * Draws each duel as one row of a board: eight side views at fixed offsets from the climax, then
 * the climax from above. A cell is centred midway between the two bodies, so they stay in it
 * however far the pair runs. Rows stack downwards in the order they are added, so the number given
 * to the constructor must cover them all.
 */
#include "lab/tackles/film.h"

#include "match/body/body_parts.h"

namespace Lab
{

namespace
{

constexpr int kMoments[] = {-18, -11, -5, 0, 6, 14, 26, 44}; // frames from the climax
constexpr int kCellWidth = 220, kStripHeight = 150;          // pixels, one to a pitch unit

// The attacker runs to the right. `rise` is the share of a point's height that shows, `depth` that of its x.
struct View
{
    Point origin;
    Vector3 centre;
    double rise, depth;

    // Height is subtracted because y grows downwards on the board. With a rise of 0.95 and a depth
    // of 0.3, a point 100 units up shows 95 pixels higher, and one 10 units further along x shows
    // 3 higher.
    Point operator()(Vector3 point) const
    {
        return {origin.x + point.z - centre.z, origin.y - point.y * rise - (point.x - centre.x) * depth};
    }
};

void drawBody(Board& board, const View& view, const Animation::WorldBones& pose, Colour colour)
{
    constexpr double kThinned = 1.3; // times the radius, so that limbs can be told apart
    colour.alpha = 190;
    for (int index = 0; index < int(BodyPart::count); index++)
    {
        const BodyPartDef& part = BODY_partDef(BodyPart(index));
        board.line(view(BODY_bonePosition(pose, part.boneA)), view(BODY_bonePosition(pose, part.boneB)),
                   colour, kThinned * part.radius);
    }
    board.disc(view(BODY_bonePosition(pose, BODY_partDef(BodyPart::head).boneA)), 6, colour);
}

void drawShot(Board& board, const View& view, const DuelShot& shot)
{
    // A larger x shows higher up, as further away, so that body is drawn first and the nearer one
    // covers it.
    const bool defenderBehind = BODY_bonePosition(shot.defender, 0).x > BODY_bonePosition(shot.attacker, 0).x;
    drawBody(board, view, defenderBehind ? shot.defender : shot.attacker, defenderBehind ? kRed : kBlue);
    drawBody(board, view, defenderBehind ? shot.attacker : shot.defender, defenderBehind ? kBlue : kRed);
    board.disc(view(shot.ball + Vector3{0, BallState::kRadius, 0}), BallState::kRadius, kBlack);
}

} // namespace

DuelFilm::DuelFilm(int strips) : m_board(kCellWidth * int(std::size(kMoments) + 1), kStripHeight * strips) {}

void DuelFilm::addStrip(std::string_view title, std::span<const DuelShot> shots, int climax)
{
    const double top = kStripHeight * m_strips++;
    m_board.line({0, top}, {double(kCellWidth * (std::size(kMoments) + 1)), top}, kGrey, 1);
    m_board.text({4, top + 14}, title, kBlack);
    if (shots.empty())
        return;
    double middle = kCellWidth / 2;
    const auto draw = [&](int frame, double ground, double rise, double depth)
    {
        // Moments outside the film repeat its first or last shot: with 30 shots and a climax at
        // 20, the offset 14 shows shot 29.
        const DuelShot& shot = shots[std::clamp(frame, 0, int(shots.size()) - 1)];
        const Vector3 centre =
            (BODY_bonePosition(shot.attacker, 0) + BODY_bonePosition(shot.defender, 0)) * 0.5f;
        drawShot(m_board, {{middle, top + ground}, centre, rise, depth}, shot);
        middle += kCellWidth;
    };
    for (const int moment : kMoments)
        draw(climax + moment, kStripHeight - 24, 0.95, 0.3);
    draw(climax, kStripHeight / 2, 0, 1);
}

} // namespace Lab
