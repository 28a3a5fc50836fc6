// lab shots lets the computer shoot from all over the area before the goal and shows where the shots cross
// the goal line. No time passes, so the keeper stops none of them.

#include "ai/team/decide/shot_aim.h"
#include "ai/team/decide/shot_kick.h"
#include "ai/team/decide/shot_target.h"
#include "ai/team/decide/snapshot.h"
#include "ai/team/decide/state.h"
#include "lab/decide/situations.h"
#include "lab/drawing/board.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "match/ball/flight.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "system/random.h"

namespace
{

using namespace Lab;

// These are the edges of the bands: seven edges make six bands, the first from 400 to 600.
constexpr float kRanges[] = {400, 600, 800, 1000, 1200, 1450, 1700};
constexpr int kBands = int(std::size(kRanges)) - 1;

struct TakenShot
{
    bool mishit, onTarget;
    float speed;
    std::optional<Vector3> crossing; // of the goal line, as the shooter sees it
};

// Puts the shooter, the keeper and the ball in place, takes the computer's own steps from aim to
// kick, and reads the result from the ball's velocity and predicted path. The bearing is in turns.
TakenShot takeShot(SituationStage& stage, float distance, float bearing, std::uint32_t style)
{
    constexpr float keeperOffLine = 110, runSpeed = 5.5f, beforeLine = 20;
    constexpr int touches = 3;
    // Going back from the middle of the goal along the bearing leaves the shooter facing that
    // middle. With distance 1000 and bearing 0 he stands 1000 straight in front of it.
    const Vector3 goal{0, 0, match().pitch.halfLength}, place = PLANE_offset(goal, -distance, bearing);
    MatchPlayer& shooter = stage.attacker(kLeftStriker);
    stage.stand(shooter, place, bearing);
    // The keeper stands on the line between goal and shooter, and half a turn more makes him face
    // the shooter.
    stage.stand(stage.defender(kKeeper), PLANE_offset(goal, -keeperOffLine, bearing), bearing + 0.5f);
    // stand turns its place to the end being attacked, but BALL_reset takes a place on the pitch,
    // so the turning is done here. The snapshot follows once both men and the ball are in place.
    BALL_reset(stage.turned(place), KeepHolder::no);
    CPUAI_takeSnapshot(shooter);

    const ShotAim aim = CPUAI_aimShot(shooter, false);
    const Vector3 target = TEAM_attackedGoal(*shooter.team) + Vector3{aim.x, 0, 0};
    const float direction = PLAYER_angleToPoint(shooter, target);
    CPUAI_setShotTarget(shooter, runSpeed, direction, touches, aim.power);
    CPUAI_executeShot(shooter, direction, direction, aim.power, style);

    TakenShot shot{match().decision.shotTarget.mishit, BALL_isSecondPathMarkValid(),
                   VEC3_length(match().ball.velocity)};
    // The plane lies 20 before the goal line. A ball that does not meet it leaves crossing empty.
    // The second call of turned brings the point back to the shooter's view, which works because
    // half a turn undoes itself.
    if (const auto crossing = BallPlaneScan({0, 0, 1}, stage.turned(goal - Vector3{0, 0, beforeLine})).next())
        shot.crossing = stage.turned(crossing->position);
    return shot;
}

// The goal mouth from the front, once for each band of distance.
class GoalMouths
{
public:
    // Two columns of 760 and three rows of 400 make an area of 1520 by 1200. Its top is the larger
    // number, so heights grow upwards.
    GoalMouths() : m_board(1400, {0, kHeight * kBands / 2, 2 * kWidth, 0}) {}

    void addShot(int band, const TakenShot& shot)
    {
        // A dot outside its own cell would land among the shots of another band, so it is left out
        // of the picture; the shot still counts in the percentages.
        if (shot.crossing && std::fabs(shot.crossing->x) < kWidth / 2 &&
            shot.crossing->y < kHeight - 2 * kGround)
            m_board.dot(at(band, shot.crossing->x, shot.crossing->y),
                        shot.mishit     ? kOrange
                        : shot.onTarget ? kGreen
                                        : kRed,
                        1.3);
    }
    void addFrame(int band, std::string_view title)
    {
        constexpr float post = PitchModel::kGoalMouthHalfWidth, bar = PitchModel::kCrossbarHeight;
        m_board.line(at(band, -1.7f * post, 0), at(band, 1.7f * post, 0), kGrey);
        m_board.curve(
            std::array{at(band, -post, 0), at(band, -post, bar), at(band, post, bar), at(band, post, 0)},
            kBlack, 3);
        m_board.text(at(band, 0, -20), title, kBlack, 13, Align::centre);
    }
    bool save(const std::string& file) const { return m_board.save(file); }

private:
    static constexpr double kWidth = 760, kHeight = 400, kGround = 30;

    static Point at(int band, float x, float y)
    {
        // Bands run from left to right and then down: band 3 has its middle at x = 1140 and its
        // ground at y = 430. x is subtracted because the attackers' left is +x.
        return {(band % 2 + 0.5) * kWidth - x, (kBands / 2 - 1 - band / 2) * kHeight + kGround + y};
    }
    Board m_board;
};

int showShots(const Arguments& arguments)
{
    constexpr std::uint32_t styles[] = {kShotPreferredFoot, kShotPreferredFoot | kShotSpinPositive,
                                        kShotSpinNegative, 0};
    constexpr float widestBearing = 1.0f / 9, leastOnTarget = 80;
    SituationStage stage(1, arguments.settings());
    // Arranged once for all shots: takeShot moves only the left striker, the keeper and the ball,
    // and the others stay where "breakaway" put them.
    stage.arrange(*findSituation("breakaway"));
    // The default of 10000 gives 1666 shots in each band. At least one is taken, since the
    // averages below divide by this number.
    const int shotsInBand = std::max(arguments.number("--shots", 10000) / kBands, 1);
    Random15 dice;
    const auto between = [&](float least, float most)
    { return std::lerp(least, most, float(dice.next()) / 32767); };

    GoalMouths picture;
    bool good = true;
    for (int band = 0; band < kBands; band++)
    {
        int wellStruck = 0, onTarget = 0;
        float speeds = 0;
        for (int i = 0; i < shotsInBand; i++)
        {
            const float distance = between(kRanges[band], kRanges[band + 1]);
            const TakenShot shot = takeShot(stage, distance, between(-widestBearing, widestBearing),
                                            styles[i % std::size(styles)]);
            picture.addShot(band, shot);
            wellStruck += !shot.mishit;
            onTarget += !shot.mishit && shot.onTarget;
            speeds += shot.speed;
        }
        char title[100];
        std::snprintf(title, sizeof title, "%4.0f to %4.0f, speed %.0f, %d%% well struck; on target",
                      double(kRanges[band]), double(kRanges[band + 1]), double(speeds) / shotsInBand,
                      100 * wellStruck / shotsInBand);
        // Mishits are left out on both sides of the division. If no shot was well struck, the 1
        // avoids a division by zero and the result is 0 %.
        const float percent = 100 * float(onTarget) / float(std::max(wellStruck, 1));
        good &= expectWithin(title, percent, leastOnTarget, 100);
        picture.addFrame(band, title + (" " + std::to_string(int(percent))) + "%");
    }
    const bool saved = !arguments.has("--png") || picture.save(arguments.value("--png"));
    // Too few shots on target change the exit status only with --check, but a picture that cannot
    // be saved always does.
    return saved && (good || !arguments.has("--check")) ? 0 : 1;
}

const Subject
    kShotsSubject("shots", "where the computer's shots cross the goal line",
                  {{"--shots COUNT", "how many are taken"},
                   {"--png FILE", "draws the goal mouth: green on target, red off it, orange mishit"},
                   {"--check", "fails unless 80 % of the well struck shots are on target at every distance"},
                   kSettingsOption},
                  showShots);

} // namespace
