// lab rules plays a table of short scenes (scenes.cpp), each for both teams and towards both ends, and
// compares the restart, the card and the score that follow with what the laws of the game demand.

#include "geom2d/measure.h"
#include "lab/choice.h"
#include "lab/rules/scenes.h"
#include "lab/shape/shape_picture.h"

namespace
{

using Lab::RulesScene, Lab::Side, Lab::Stage, Lab::Verdict;

std::string describe(const Lab::TakenRestart& restart)
{
    // Indexed by the number of the PlayState, so the words must stay in the order of that enum.
    // The open state has no entry here, which is why the next check has to return before the
    // lookup.
    constexpr const char* kinds[] = {"kick-off", "throw-in",  "corner",        "goal kick",
                                     "penalty",  "free kick", "shoot-out kick"};
    if (restart.kind == PlayState::open)
        return "play goes on";
    return std::string(kinds[int(restart.kind)]) +
           (restart.side == Side::attackers ? " to the attackers" : " to the defenders") + " at " +
           std::to_string(int(restart.spot.x)) + ", " + std::to_string(int(restart.spot.z));
}

// Plays on to the verdict and returns it in words.
std::string judge(Stage& stage, const Verdict& verdict)
{
    constexpr int framesWithoutWhistle = 90;
    constexpr float spotTolerance = 24; // a frame's flight of the ball
    Lab::TakenRestart restart;
    if (verdict.restart == PlayState::open)
    {
        stage.play(framesWithoutWhistle);
        stage.require(match().state.playState == PlayState::open, "no stoppage");
    }
    else
    {
        // A side or spot that the verdict leaves unset is filled in from the restart that was
        // taken, so its comparison passes by itself. A verdict of just a goal kick to the
        // defenders thus accepts any spot.
        restart = stage.playUntilRestart();
        const Lab::TakenRestart expected{verdict.restart, verdict.side.value_or(restart.side),
                                         verdict.spot.value_or(restart.spot)};
        stage.require(restart.kind == expected.kind && restart.side == expected.side &&
                          MATCHMATH_planarDistance(restart.spot, expected.spot) < spotTolerance,
                      describe(expected));
    }
    stage.require(stage.lastCard() == verdict.card, "another card");
    // The attackers' goals come first here and in the verdict, so {1, 0} means a win for the
    // attackers whichever team plays that part.
    stage.require(verdict.score == std::array{stage.goals(Side::attackers), stage.goals(Side::defenders)},
                  "another score");
    return describe(restart);
}

// Returns whether the scene went as it should.
bool playScene(const RulesScene& scene, Stage::Variant variant, bool tell, const std::function<void()>& draw)
{
    // The first restart is taken before the scene starts, so its script begins with the ball in
    // play. The drawing hook is set after the script, so restarts within it aren't drawn, just
    // those that come while the verdict is awaited.
    Stage stage(variant, scene.settings);
    stage.playUntilRestart();
    scene.play(stage);
    stage.onRestart = draw;
    const std::string outcome = scene.verdict ? judge(stage, *scene.verdict) : "played to the end";
    if (tell)
        std::printf("%-34s %s\n", scene.name.c_str(), outcome.c_str());
    for (const std::string& failure : stage.failures())
        std::printf("FAILED %s (team %d, period %d): expected %s; got %s\n", scene.name.c_str(),
                    variant.attackers, variant.period, failure.c_str(), outcome.c_str());
    return stage.failures().empty();
}

// Gives the number of pictures to make room for: scenes that end in open play or have no verdict
// aren't counted.
bool endsInRestart(const RulesScene& scene)
{
    return scene.verdict && scene.verdict->restart != PlayState::open;
}

int showRules(const Lab::Arguments& arguments)
{
    const std::vector<RulesScene> scenes =
        chooseByName(Lab::rulesScenes(), &RulesScene::name, arguments.values("--only"), Lab::NameMatch::part);
    std::optional<Lab::ShapePicture> picture;
    constexpr Stage::Variant variants[] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
    int played = 0, failed = 0;
    for (std::size_t number = 0; number < scenes.size(); number++)
    {
        const RulesScene& scene = scenes[number];
        // The first two variants differ only in the team that attacks, the last two repeat them in
        // another period. Scenes not meant for both ends stop after two.
        const std::size_t count = scene.bothEnds ? std::size(variants) : 2;
        for (std::size_t i = 0; i < (arguments.has("--quick") ? 1 : count); i++, played++)
        {
            const auto draw = [&]
            {
                if (i > 0 || !arguments.has("--png"))
                    return;
                if (!picture) // its size follows from the pitch, which exists only during a match
                    picture.emplace(int(std::ranges::count_if(scenes, endsInRestart)));
                picture->addWithOfficials(scene.name);
            };
            // The starting variant moves on with the scene's number, so that --quick still mixes
            // teams and ends: scene 0 plays {0, 0}, scene 1 {1, 0}, scene 2 {0, 1} if it has four
            // variants.
            failed += !playScene(scene, variants[(number + i) % count], i == 0, draw);
        }
    }
    std::printf("%d scenes played, %d failed\n", played, failed);
    // No picture exists if no restart was drawn; that isn't an error. A picture that can't be
    // saved fails the run even without --check.
    if (picture && !picture->save(arguments.value("--png")))
        return 1;
    return arguments.has("--check") && failed > 0;
}

const Lab::Subject kRulesSubject("rules", "scenes of a match and what the referee makes of them",
                                 {{"--check", "fails if a scene ends otherwise than it should"},
                                  {"--quick", "plays each scene once, not for both teams and both ends"},
                                  {"--only TEXT", "plays only the scenes with this text in their names"},
                                  {"--png FILE", "draws each restart as it is taken"}},
                                 showRules);

} // namespace
