/*
 * Draws sheets of a goalkeeper's play by running drills and turning their results into pictures.
 * Without names, the first row shows where he stands for various places of the ball and how shots
 * over the goal mouth end, and rows with a fixed choice of moves follow. With names, there are
 * only film rows, one for each name. Each row is found by playing attempts until a move with that
 * name turns up, and its frames are picked around the contact.
 */
#include "lab/keeper/keeper_picture.h"

#include "ai/player/keeper/keeper_view.h"

namespace Lab
{

// A line runs from each place of the ball towards the keeper's, in the same colour.
static void drawPlaces(GoalDrill& drill, Board& board, Area area)
{
    constexpr float shownDepth = 2000, shownWidth = 4300;
    const float line = match().pitch.halfLength;
    const double scale = (area.right - area.left) / shownWidth;
    const auto seen = [&](Vector3 p) {
        // The goal line lies 40 below the top of the area, and places further up the pitch come
        // lower down.
        return Point{area.left + (p.x + shownWidth / 2) * scale, area.top + 40 + (line - p.z) * scale};
    };
    const auto drawBox = [&](float halfWidth, float depth)
    {
        const Point corners[] = {seen({-halfWidth, 0, line}), seen({-halfWidth, 0, line - depth}),
                                 seen({halfWidth, 0, line - depth}), seen({halfWidth, 0, line})};
        // The side along the goal line stays open, since that line is drawn already.
        board.curve(corners, kGrey, 1);
    };
    board.text({area.left + 8, area.top + 15}, "his place (dot) by the ball's (ring)", kBlack);
    board.line(seen({-shownWidth / 2, 0, line}), seen({shownWidth / 2, 0, line}), kGrey, 1);
    drawBox(PitchModel::kPenaltyAreaHalfWidth, PitchModel::kPenaltyAreaDepth);
    drawBox(PitchModel::kGoalAreaHalfWidth, PitchModel::kGoalAreaDepth);
    // The negative depth puts this box behind the goal line, where the net is.
    drawBox(PitchModel::kGoalMouthHalfWidth, -PitchModel::kNetDepthLow / 2);
    std::size_t number = 0;
    for (const float depth : {150.0f, 1000.0f, shownDepth})
        for (const float x : {-1800.0f, -900.0f, 0.0f, 900.0f, 1800.0f})
        {
            // The middle balls lie 500 units further out, at 650, 1500 and 2500 from the goal
            // line.
            const Vector3 ball = {x, 0, line - depth - (x == 0 ? 500 : 0)};
            // This also plays the settling frames, so the dot shows where he has come to stand and
            // not just where he was put.
            drill.setUp(0, ball);
            const Point place = seen(drill.turned(PLAYER_getPosition(drill.keeper())));
            const Colour colour = colourOf(number++);
            board.line(seen(ball), place, {colour.red, colour.green, colour.blue, 70}, 1);
            board.circle(seen(ball), 4, colour);
            board.dot(place, colour, 3);
        }
}

static void drawGoalMouth(GoalDrill& drill, Board& board, Area area)
{
    constexpr int shots = 1200;
    constexpr float post = PitchModel::kGoalMouthHalfWidth, bar = PitchModel::kCrossbarHeight;
    // Must keep the order of DrillOutcome, whose value is the index.
    constexpr Colour colours[] = {kGreen, kBlue, kGrey, kRed}; // by DrillOutcome
    const double scale = (area.right - area.left - 40) / (2 * post);
    const auto seen = [&](float x, float y) {
        // Heights are subtracted from the bar, because y grows downwards on the board.
        return Point{area.left + 20 + (x + post) * scale, area.top + 60 + (bar - y) * scale};
    };
    board.text({area.left + 20, area.top + 15},
               "shots from 400 to 1700 units: caught (green), parried (blue), goal (red)", kBlack);
    const Point frame[] = {seen(-post, 0), seen(-post, bar), seen(post, bar), seen(post, 0)};
    board.curve(frame, kBlack, 4);
    for (int i = 0; i < shots; i++)
    {
        const DrillShot shot = drill.drawShot(drill.draw(400, 1700));
        // The aim is in the team frame, so shots at both ends can share one goal mouth.
        const DrillOutcome outcome = drill.shoot(i % 2, shot).outcome;
        board.dot(seen(shot.aim.x, shot.aim.y + BallState::kRadius), colours[std::size_t(outcome)], 3);
    }
}

// Of every eight attempts one is a cross, one a distribution and six are shots, since a name may
// belong to any of these. Returns the first move that contains the name, or nothing after 1000
// attempts.
static std::optional<DrillResult> filmMove(GoalDrill& drill, std::string_view name)
{
    constexpr int attempts = 1000;
    for (int i = 0; i < attempts; i++)
    {
        DrillResult result = i % 8 == 0   ? drill.cross(0, true)
                             : i % 8 == 1 ? drill.distribute(0, true).shown
                                          : drill.shoot(0, drill.drawShot(drill.draw(400, 1700)), true);
        if (result.move.find(name) != std::string_view::npos)
            return result;
    }
    return {};
}

bool drawKeeper(GoalDrill& drill, const std::string& file, std::vector<std::string> names)
{
    // The frames shown, counted from the contact.
    constexpr int moments[] = {-20, -12, -6, 0, 8, 20, 40, 70, 100};
    const bool overview = names.empty();
    if (overview)
        names = {"CATCH_f", "CATCH_LEFT_21", "PARRY_RIGHT_24", "PARRY_LEFT_3", "MISS_LEFT_2", "FREESAVE2"};
    // `overview` counts as 1 here, so the six fixed moves get seven rows.
    MotionSheet sheet(int(std::size(moments)), int(names.size()) + overview);
    if (overview)
    {
        const Area area = sheet.skipRows(1);
        const double middle = (area.left + area.right) / 2 - 100;
        drawPlaces(drill, sheet.board(), {area.left, area.top, middle, area.bottom});
        drawGoalMouth(drill, sheet.board(), {middle, area.top, area.right, area.bottom});
    }
    for (const std::string& name : names)
    {
        const auto result = filmMove(drill, name);
        // One name without a match ends the whole sheet, and no file is saved.
        if (!result)
        {
            std::printf("he plays no move with %s in its name\n", name.c_str());
            return false;
        }
        std::vector<BodyShot> shots;
        std::vector<Vector3> path;
        // Moments outside the film repeat its first or last frame: with the contact at 10, the
        // moments -20 and -12 both show frame 0.
        for (const int moment : moments)
            shots.push_back(
                result->film[std::clamp(result->contactFrame + moment, 0, int(result->film.size()) - 1)]);
        std::ranges::transform(result->film, std::back_inserter(path), &BodyShot::root);
        sheet.addRow(result->move, shots, path);
    }
    return sheet.save(file);
}

} // namespace Lab
