// lab keeper shoots at a goalkeeper, rolls and crosses balls into his area and lets him distribute.

#include "ai/team/levels.h"
#include "lab/expect.h"
#include "lab/keeper/keeper_picture.h"
#include "lab/lab.h"

namespace
{

using Lab::DrillOutcome, Lab::expectWithin;

// Sums up the results of many shots. The same result is added to several tallies, for all shots,
// for its distance and for its level, so the tallies overlap and must not be added together.
struct ShotTally
{
    int shots = 0, calledSaved = 0, upgraded = 0, saves = 0, closeSaves = 0, stuck = 0;
    std::array<int, std::size_t(DrillOutcome::count)> outcomes{};
    float aimShift = 0;
    // The empty name stands for shots at which he did not move. The map is sorted, so the list
    // comes out by name.
    std::map<std::string, int> moves;

    void add(const Lab::DrillResult& result)
    {
        constexpr float close = 8;
        shots++;
        moves[std::string(result.move)]++;
        outcomes[std::size_t(result.outcome)]++;
        calledSaved += result.decision != LoggedShot::good;
        // Counts shots that were called saved and yet went in without a touch; they are a part of
        // `calledSaved`.
        upgraded +=
            result.decision != LoggedShot::good && !result.touched && result.outcome == DrillOutcome::goal;
        saves += result.touched;
        // The test for a touch is needed, because the gap stays 0 without a save and would pass as
        // close.
        closeSaves += result.touched && result.gap <= close;
        stuck += !result.recovered;
        aimShift += result.aimShift;
    }
    // Divides by `shots` unchecked, so the tally needs at least one shot. The minimum of 100 in
    // `show` is there for the levels and bands to get theirs.
    float percent(DrillOutcome outcome) const
    {
        return 100.0f * float(outcomes[std::size_t(outcome)]) / float(shots);
    }
};

// Nothing out of nothing gives 0 and no division by zero, so a check with a lower bound above 0
// then fails.
float percentOf(int part, int whole)
{
    return 100.0f * float(part) / float(std::max(whole, 1));
}

bool checkShots(std::vector<std::string> settings, int shots, bool listMoves)
{
    constexpr float nearest = 400, farthest = 1700;
    constexpr int bands = 4;
    ShotTally all;
    std::array<ShotTally, bands> byDistance;
    std::array<ShotTally, DifficultyState::kLevels> byLevel;
    // Adds an empty slot behind the caller's settings, which each level overwrites. The list is a
    // copy, so the caller's own stays as it was.
    settings.emplace_back();
    for (int level = 0; level < DifficultyState::kLevels; level++)
    {
        settings.back() = "OPTIONS/DIFFICULTY_LEVEL=" + std::to_string(level);
        // The level enters through the settings of the match, so each level needs a drill of its
        // own. It is destroyed before the next one begins.
        Lab::GoalDrill drill(settings);
        for (int i = 0; i < shots / DifficultyState::kLevels; i++)
        {
            // Two shots in a row share a band, one against each team: shots 0 and 1 fall into band
            // 0, shots 2 and 3 into band 1, and shot 8 starts over.
            const int band = i / 2 % bands;
            // Each band is 325 units deep. Band 1 with a draw of 0.5 gives 400 + 1300 * 1.5 / 4 =
            // 887.5.
            const float distance = nearest + (farthest - nearest) * (float(band) + drill.draw(0, 1)) / bands;
            const Lab::DrillResult result = drill.shoot(i % 2, drill.drawShot(distance));
            for (ShotTally* tally : {&all, &byDistance[band], &byLevel[level]})
                tally->add(result);
        }
    }
    const auto print = [](const char* what, int number, const ShotTally& tally)
    {
        std::printf("%s %4d: %5.1f %% caught, %5.1f %% parried, %5.1f %% blocked, %5.1f %% goals\n", what,
                    number, double(tally.percent(DrillOutcome::caught)),
                    double(tally.percent(DrillOutcome::parried)),
                    double(tally.percent(DrillOutcome::blocked)), double(tally.percent(DrillOutcome::goal)));
    };
    // Each line shows the near edge of its band: 400, 725, 1050 and 1375.
    for (int band = 0; band < bands; band++)
        print("from ", int(nearest + (farthest - nearest) * float(band) / bands), byDistance[band]);
    for (int level = 0; level < DifficultyState::kLevels; level++)
        print("level", level, byLevel[level]);

    if (listMoves)
        for (const auto& [name, count] : all.moves)
            std::printf("%6d %s\n", count, name.empty() ? "no move" : name.c_str());

    const auto goals = [](const ShotTally& tally) { return tally.percent(DrillOutcome::goal); };
    // The results are joined with & and not &&, so each figure is still checked and reported after
    // one has failed.
    bool good = expectWithin("called saved, but in for want of a move (%)",
                             percentOf(all.upgraded, all.calledSaved), 0, 5);
    good &= expectWithin("saves with the body within 8 units of the ball (%)",
                         percentOf(all.closeSaves, all.saves), 95, 100);
    good &= expectWithin("caught (%)", all.percent(DrillOutcome::caught), 10, 75);
    good &= expectWithin("parried (%)", all.percent(DrillOutcome::parried), 10, 70);
    good &= expectWithin("more goals from near than from far (points)",
                         goals(byDistance.front()) - goals(byDistance.back()), 1, 100);
    good &= expectWithin("more goals at level 0 than at level 3 (points)",
                         goals(byLevel.front()) - goals(byLevel.back()), 1, 100);
    good &=
        expectWithin("mean shift of a shot towards his move (units)", all.aimShift / float(all.shots), 0, 20);
    return good & expectWithin("shots after which he stays down or busy", float(all.stuck), 0, 0);
}

// Each round plays a loose ball and a cross against the same team, and the teams take turns.
// Claimed crosses include those that he touches and that still go in.
bool checkLooseBalls(Lab::GoalDrill& drill, int balls)
{
    int collected = 0, claimed = 0, punched = 0;
    for (int i = 0; i < balls; i++)
    {
        collected += drill.collectsLooseBall(i % 2);
        const Lab::DrillResult cross = drill.cross(i % 2);
        claimed += cross.touched;
        punched += cross.outcome == DrillOutcome::parried;
    }
    std::printf("he punches %d of %d crosses\n", punched, balls);
    const bool good =
        expectWithin("slow balls in his area that he has (%)", percentOf(collected, balls), 90, 100);
    return good &
           expectWithin("crosses to the goal area that he claims (%)", percentOf(claimed, balls), 30, 95);
}

bool checkDistribution(Lab::GoalDrill& drill, int balls)
{
    int released = 0, landed = 0, punts = 0;
    for (int i = 0; i < balls; i++)
    {
        const auto result = drill.distribute(i % 2);
        released += result.released;
        // Counted against all balls and not just the released ones, so a ball that he keeps lowers
        // this figure too.
        landed += result.released && result.landsOnPitch;
        punts += result.kind == DistributionKind::punt;
    }
    bool good =
        expectWithin("distributions that leave his hands in 10 s (%)", percentOf(released, balls), 100, 100);
    good &= expectWithin("that land on the pitch (%)", percentOf(landed, balls), 90, 100);
    return good & expectWithin("punts among them (%)", percentOf(punts, balls), 20, 90);
}

int show(const Lab::Arguments& arguments)
{
    constexpr int shotsForEachBall = 20;
    if (arguments.has("--png"))
    {
        Lab::GoalDrill drill(arguments.settings());
        return Lab::drawKeeper(drill, arguments.value("--png"), arguments.words()) ? 0 : 1;
    }
    // At least 100 shots also means at least 5 balls for each of the other checks.
    const int shots = std::max(arguments.number("--shots", 10000), 100);
    bool good = checkShots(arguments.settings(), shots, arguments.has("--moves"));
    // Made only now, because checkShots enters matches of its own and there is one match at a
    // time.
    Lab::GoalDrill drill(arguments.settings());
    good &= checkLooseBalls(drill, shots / shotsForEachBall);
    good &= checkDistribution(drill, shots / shotsForEachBall);
    // Figures out of range change the exit code only with --check; otherwise they are just
    // printed.
    return good || !arguments.has("--check") ? 0 : 1;
}

const Lab::Subject
    kSubject("keeper", "a goalkeeper saves shots, collects loose balls and crosses, and distributes",
             {{"--check", "fails if a figure is out of its range"},
              {"--shots COUNT", "how many; a twentieth as many of the other balls"},
              {"--moves", "counts the shots by the move that he plays"},
              {"--png FILE", "draws his places, the goal mouth and six saves"},
              {"MOVE ...", "with --png: films moves that have these words in their names instead"},
              Lab::kSettingsOption},
             show);

} // namespace
