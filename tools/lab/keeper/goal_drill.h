// A goalkeeper alone in his goal, for `lab keeper` and the benchmarks. Only he and the ball are played: there
// are no rules, and the other players stand where they are put. Points are in his team frame, with his goal
// at +z.
#pragma once

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/keeper/save_log.h"
#include "lab/match/headless_match.h"
#include "lab/motion/motion_sheet.h"
#include "match/core/match.h"
#include "system/random.h"

namespace Lab
{

struct DrillShot
{
    Vector3 from, aim; // the aim lies in the goal mouth
    float speed = 0, power = 0;
};

enum class DrillOutcome
{
    caught,
    parried,
    blocked, // it hit him or the frame without a save
    goal,
    count
};

struct DrillResult
{
    DrillOutcome outcome = DrillOutcome::blocked;
    LoggedShot decision = LoggedShot::good;
    bool touched = false;       // he made a save, even if the ball went in after it
    float gap = 0;              // from his hands or feet to the ball at that moment, in units
    float aimShift = 0;         // by how much the ball's path was moved to meet his move
    bool recovered = false;     // he came back to his idle task, or holds the ball
    std::string_view move;      // empty if he did not move
    int contactFrame = 0;       // index into the film
    std::vector<BodyShot> film; // in metres, from the middle of the goal line, with z up the pitch
};

class GoalDrill
{
public:
    explicit GoalDrill(const std::vector<std::string>& settings = {});
    ~GoalDrill();

    // Begins anew, with that team's keeper at his place for an opponent who has the ball at the point.
    void setUp(int team, Vector3 ball);
    MatchPlayer& keeper() const { return *m_keeper; }
    MatchPlayer& opponent() const;
    // Converts between the team frame and the pitch, either way.
    Vector3 turned(Vector3 point) const;
    void step();
    // Returns a number from `least` to `most`, from a generator that the match does not use.
    float draw(float least, float most);

    // Returns a shot on target from that distance to the goal.
    DrillShot drawShot(float distance);
    // Strikes the shot without asking the keeper about it.
    void launch(const DrillShot& shot);
    // Plays a whole shot, until the keeper is on his feet again.
    DrillResult shoot(int team, const DrillShot& shot, bool filmed = false);
    // Rolls a ball into the penalty area, and tells whether the keeper gets it.
    bool collectsLooseBall(int team);
    // Crosses the ball to the goal area, and tells whether he catches or punches it.
    DrillResult cross(int team, bool filmed = false);

    struct Distribution
    {
        bool released = false, landsOnPitch = false;
        DistributionKind kind{};
        DrillResult shown;
    };
    // Gives him the ball among two teams that stand at random, and plays for up to ten seconds.
    Distribution distribute(int team, bool filmed = false);

private:
    BodyShot pose() const;
    void playOut(DrillResult& result, int frames, bool filmed);

    std::unique_ptr<HeadlessMatch> m_match;
    PlayerRef m_keeper;
    Random16 m_random;
};

} // namespace Lab
