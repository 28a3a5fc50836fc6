/*
 * Draws set plays into image files, either all plays of the library as small plans on one sheet,
 * or one play as a large plan with three strips of moments below. The sheet needs only the set-up
 * positions, while the film plays the rehearsal through and then draws from the recorded frames.
 * PlanView maps the pitch to pixels from above, and drawScene shows bodies from the side or from
 * behind. Both read the live match as well, so a rehearsal must be set up before anything is
 * drawn.
 */
#include "lab/setplay/pictures.h"

#include "ai/player/set_piece/roles.h"
#include "ai/player/tackle/duel_moves.h"
#include "lab/drawing/board.h"
#include "match/body/body_parts.h"

namespace Lab
{

namespace
{

// The end of the pitch at which the play is taken, with its goal at the top.
struct PlanView
{
    Point goal;
    double scale; // pixels a unit
    double depth; // units of the pitch that are shown

    Point operator()(Vector3 point) const
    {
        // Turns the pitch by half a turn when the play is at the positive end. Both x and z change
        // sign, so left and right are not mirrored. At either end the goal line lands on goal.y,
        // and points further out lie lower in the picture.
        const double side = match().ball.restartSpot.z < 0 ? 1 : -1;
        return {goal.x + side * point.x * scale,
                goal.y + (match().pitch.halfLength + side * point.z) * scale};
    }
};

void drawPitchEnd(Board& board, const PlanView& view)
{
    // Boxes start at the goal line and reach into the pitch. A negative depth goes above the line,
    // which is how the goal itself is drawn.
    const auto box = [&](double halfWidth, double depth)
    {
        const double x = halfWidth * view.scale, y = view.goal.y + depth * view.scale;
        board.curve(std::array<Point, 5>{{{view.goal.x - x, view.goal.y},
                                          {view.goal.x - x, y},
                                          {view.goal.x + x, y},
                                          {view.goal.x + x, view.goal.y},
                                          {view.goal.x - x, view.goal.y}}},
                    kGrey, 1);
    };
    box(match().pitch.halfWidth, view.depth);
    box(PitchModel::kPenaltyAreaHalfWidth, PitchModel::kPenaltyAreaDepth);
    box(PitchModel::kGoalAreaHalfWidth, PitchModel::kGoalAreaDepth);
    box(PitchModel::kGoalMouthHalfWidth, -PitchModel::kNetDepthLow / 2);
}

Colour shirtOf(const Rehearsal& rehearsal, const MatchPlayer& player)
{
    // The keeper is tested first, so both keepers are green whichever side attacks.
    return player.isKeeper() ? kGreen : player.team == rehearsal.attackers() ? kBlue : kRed;
}

// Draws the players near the centre as seen along `heading`, from a little above.
void drawScene(Board& board, const Rehearsal& rehearsal, const SetPlayFrame& frame, Point ground,
               Vector3 centre, float heading)
{
    constexpr float kHalfWidth = 105, kDepth = 200, kTilt = 0.2f;
    // Headings count in whole turns, so 0.25 is a right angle.
    const Vector3 ahead = MATCHMATH_fromHeading(heading, 1),
                  right = MATCHMATH_fromHeading(heading - 0.25f, 1);
    const auto project = [&](Vector3 point) -> Point
    {
        // One unit is one pixel here. Picture y grows downwards, so height is subtracted, and a
        // point 100 units further ahead moves up by 20 pixels.
        return {ground.x + VEC3_dot(point - centre, right),
                ground.y - point.y - VEC3_dot(point - centre, ahead) * kTilt};
    };
    const auto shows = [&](Vector3 point)
    {
        return std::fabs(VEC3_dot(point - centre, right)) < kHalfWidth &&
               std::fabs(VEC3_dot(point - centre, ahead)) < kDepth;
    };
    for (const MatchPlayer& player : match().players)
    {
        const Animation::WorldBones& pose = frame.bodies[PlayerRef(player).number()];
        Colour colour = shirtOf(rehearsal, player);
        colour.alpha = 170;
        // Bone 0 decides for the whole body, so a player near the edge is drawn complete or not at
        // all.
        for (int index = 0; index < int(BodyPart::count) && shows(BODY_bonePosition(pose, 0)); index++)
        {
            const BodyPartDef& part = BODY_partDef(BodyPart(index));
            board.line(project(BODY_bonePosition(pose, part.boneA)),
                       project(BODY_bonePosition(pose, part.boneB)), colour, 1.4 * part.radius);
        }
    }
    // Drawn last, to lie over the bodies. Raised by its radius, the disc rests on the ground line
    // when the ball's height is 0.
    if (shows(frame.ball))
        board.disc(project(frame.ball + Vector3{0, BallState::kRadius, 0}), BallState::kRadius, kBlack);
}

} // namespace

bool drawAllSetPlays(Rehearsal& rehearsal, const std::string& file)
{
    constexpr int kColumns = 11, kCellWidth = 290, kCellHeight = 195;
    const std::vector<SetPlayEntry> entries = SETPLAY_library().entries;
    // Rounds the rows up: 12 plays need (12 + 10) / 11 = 2 rows, 390 pixels high.
    Board board(kColumns * kCellWidth, (int(entries.size()) + kColumns - 1) / kColumns * kCellHeight);
    for (int i = 0; i < std::ssize(entries); i++)
    {
        // The play with index 12 is in column 1 of row 1, with its goal at 435, 215. The depth
        // takes 2600 * 0.064 = 166 pixels, which with the 20 above fits the cell's 195.
        const PlanView view = {
            {(i % kColumns + 0.5) * kCellWidth, double(i / kColumns * kCellHeight + 20)}, 0.064, 2600};
        // Must come before the view is used, which reads the restart spot to choose the end of the
        // pitch.
        rehearsal.setUp({.play = entries[i]});
        drawPitchEnd(board, view);
        board.text({view.goal.x - kCellWidth / 2 + 8, view.goal.y - 5}, SETPLAY_playName(entries[i]), kBlack);
        board.dot(view(match().ball.position), kBlack, 2);
        for (const MatchPlayer& player : match().players)
        {
            const SetPiecePosition& place = SETPIECE_positionOf(player);
            const Vector3 point = PLAYER_getPosition(player);
            if (std::fabs(point.z - match().pitch.halfLength) > 2600)
                continue;
            board.dot(view(point), shirtOf(rehearsal, player), 2);
            // The line leads from the player's place to where the chosen move would carry him;
            // nothing is played for this.
            if (player.task == Task::setPlayRun || player.task == Task::setPieceStand)
                board.line(view(point),
                           view(point + DUEL_travel(SETPIECE_moveOf(player), place.facing, place.mirrored)),
                           shirtOf(rehearsal, player), 1);
        }
    }
    return board.save(file);
}

bool drawSetPlayFilm(Rehearsal& rehearsal, const Rehearsal::Start& start, const std::string& file)
{
    constexpr int kCells = 8, kCellWidth = 220, kPlanHeight = 700, kStripHeight = 230, kFramesToWall = 15;
    std::vector<SetPlayFrame> film;
    // The rehearsal fills this local vector while it plays, so the pointer is cleared again before
    // the vector goes out of scope.
    rehearsal.film = &film;
    rehearsal.setUp(start);
    // Taken between setUp and play, while the ball still lies at the spot.
    const Vector3 spot = match().ball.position;
    const float toGoal = MATCHMATH_heading(spot, TEAM_attackedGoal(rehearsal.attackers()));
    rehearsal.play();
    rehearsal.film = nullptr;
    const SetPlayRecord& record = rehearsal.record;
    // Moments before the start or after the end show the nearest recorded frame. The film must
    // hold at least one.
    const auto at = [&](int frame) -> const SetPlayFrame&
    { return film[std::clamp(frame, 0, int(film.size()) - 1)]; };
    const bool cross = bool(record.receiver);
    // The moment that the strips lead up to: the touch of a cross, or else 15 frames after the
    // kick. A shot kicked at frame 90 gives 105.
    const int climax = cross && record.touchFrame >= 0 ? record.touchFrame : record.kickFrame + kFramesToWall;

    Board board(kCells * kCellWidth, kPlanHeight + 3 * kStripHeight);
    const PlanView view = {{kCells * kCellWidth / 2.0, 40}, 0.38, 1730};
    drawPitchEnd(board, view);
    board.text({8, 16}, SETPLAY_playName(start.play), kBlack);
    for (const MatchPlayer& player : match().players)
    {
        std::vector<Point> trail;
        for (int frame = 0; frame <= climax; frame++)
            trail.push_back(view(BODY_bonePosition(at(frame).bodies[PlayerRef(player).number()], 0)));
        // The place at the climax decides: a player who ends below the plan is left out with his
        // whole trail, which would run into the strips.
        if (trail.empty() || trail.back().y > kPlanHeight)
            continue;
        board.curve(trail, shirtOf(rehearsal, player), 1);
        board.dot(trail.back(), shirtOf(rehearsal, player), 4);
    }
    for (const SetPlayFrame& frame : film)
        if (view(frame.ball).y < kPlanHeight)
            board.dot(view(frame.ball), kBlack, 1);

    const auto strip = [&](int row, int moment, std::array<int, kCells> offsets, float heading, auto centreOf)
    {
        for (int cell = 0; cell < kCells; cell++)
        {
            const int frame = moment + offsets[cell];
            const Point ground = {(cell + 0.5) * kCellWidth, kPlanHeight + (row + 1) * kStripHeight - 30.0};
            // The centre follows the frame, but its height is dropped below, so that a jump shows
            // as a rise above the ground line.
            const Vector3 centre = centreOf(at(frame));
            drawScene(board, rehearsal, at(frame), ground, {centre.x, 0, centre.z}, heading);
            board.text({ground.x, ground.y + 24}, std::to_string(frame), kGrey, 11, Align::centre);
        }
    };
    const auto duel = [&](const SetPlayFrame& frame)
    {
        // A cross follows its receiver; a shot looks at a fixed point 490 units from the spot
        // towards the goal.
        return cross ? BODY_bonePosition(frame.bodies[record.receiver.number()], 0)
                     : PLANE_offset(spot, 490, toGoal);
    };
    // Seen from the side, a quarter turn off the line to the goal. The centre stays 40 units
    // behind the ball of the kick frame, so the run-up passes through the cells.
    strip(0, record.kickFrame, {-60, -40, -26, -14, -6, 0, 6, 16}, toGoal + 0.25f,
          [&](const SetPlayFrame&) { return PLANE_offset(at(record.kickFrame).ball, -40, toGoal); });
    // A cross is followed from further back, 200 frames before the climax. For a shot kicked at
    // frame 90 the cells run from 45 to 92, across the kick.
    strip(1, climax,
          cross ? std::array{-200, -160, -130, -100, -75, -60, -48, -36}
                : std::array{-60, -40, -30, -26, -22, -19, -16, -13},
          toGoal, duel);
    // The climax itself is the fifth cell, with offset 0, followed by what comes of it.
    strip(2, climax, {-18, -11, -5, -2, 0, 3, 10, 22}, toGoal, duel);
    return board.save(file);
}

} // namespace Lab
