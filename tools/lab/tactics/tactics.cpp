// lab tactics shows how the two teams move without the ball: twelve moments of a match between two computer
// sides, seen from above.

#include "ai/team/tactics/one_two.h"
#include "ai/team/tactics/view.h"
#include "lab/lab.h"
#include "lab/tactics/tactics_check.h"
#include "lab/tactics/tactics_picture.h"

namespace
{

bool isSupportRunOn()
{
    return std::ranges::count(match().players, Task::supportRun, &MatchPlayer::task) > 0;
}

// Starts a one-two for a player who has the ball under control in midfield, as a human's button would.
bool startOneTwo()
{
    constexpr int settledFrames = 20;
    const PlayerRef holder = match().ball.possessor;
    if (!holder || holder->task != Task::receiveBall || TACTICS_possessionAge() < settledFrames ||
        GoalEnd::defendedBy(*holder->team).thirdOf(PLAYER_getPosition(*holder)) != Third::middle)
        return false;
    ONETWO_start(*holder, OneTwoRecord::Kind::ground);
    return ONETWO_isRunning();
}

bool beginsSpell(const Lab::Arguments& arguments)
{
    if (match().state.playState != PlayState::open ||
        match().state.clock.frame < arguments.number("--from", 0))
        return false;
    if (arguments.has("--onetwo"))
        return startOneTwo();
    return !arguments.has("--support") || isSupportRunOn();
}

int showSpell(Lab::HeadlessMatch& headless, const Lab::Arguments& arguments)
{
    constexpr int moments = 12;
    const auto step = [&]
    {
        if (arguments.has("--defence"))
            for (TeamPlan& plan : match().tactics.plans)
                plan.defenceSetting = DefenceSetting(std::clamp(arguments.number("--defence", 1), 0, 2));
        headless.step();
    };
    while (!headless.isOver() && !beginsSpell(arguments))
        step();
    if (headless.isOver())
    {
        std::printf("the match ended before such a spell of play\n");
        return 1;
    }
    std::printf("the spell begins in frame %d\n", match().state.clock.frame);
    Lab::ShapePicture picture(moments);
    for (int moment = 0; moment < moments; moment++)
    {
        Lab::drawTactics(picture);
        for (int i = arguments.number("--every", 45); i > 0; i--)
            step();
    }
    Lab::printTacticsLegend();
    return !arguments.has("--png") || picture.save(arguments.value("--png")) ? 0 : 1;
}

int showTactics(const Lab::Arguments& arguments)
{
    std::vector<std::string> settings = arguments.settings();
    if (arguments.has("--support"))
        settings.push_back("SUPPORT_ATTACK=1");
    const auto headless = Lab::HeadlessMatch::enter(settings);
    if (!headless)
        return 1;
    const auto seed = std::uint32_t(arguments.number("--seed", 1));
    if (arguments.has("--check"))
        return Lab::checkTactics(*headless, seed, arguments.number("--seeds", 10)) ? 0 : 1;
    headless->start(seed);
    return showSpell(*headless, arguments);
}

const Lab::Subject
    kTacticsSubject("tactics", "the teams' roles, targets and runs in a match, from above",
                    {{"--seed N", "the same seed gives the same match"},
                     {"--from N", "the frame from which open play is shown"},
                     {"--every N", "the frames between two moments"},
                     {"--defence N", "both sides keep this defence setting, 0 to 2"},
                     {"--support", "switches support runs on and waits for one"},
                     {"--onetwo", "lets a player in midfield start a one-two"},
                     {"--png FILE", "draws twelve moments"},
                     {"--check", "measures pressing, marking, spacing and runs over whole matches"},
                     {"--seeds N", "how many matches the check plays"},
                     Lab::kSettingsOption},
                    showTactics);

} // namespace
