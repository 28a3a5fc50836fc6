// lab tactics shows how the two teams move without the ball: twelve moments of a match between two computer
// sides, seen from above.

#include "ai/player/receive/receive_plan.h"
#include "ai/team/tactics/one_two.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/view.h"
#include "lab/lab.h"
#include "lab/tactics/tactics_check.h"
#include "lab/tactics/tactics_picture.h"
#include "match/control/handover.h"
#include "match/control/stick.h"

namespace
{

bool isSupportRunOn()
{
    // The test is the task a player has now, in either side, so a player who only has a support
    // point as his target does not count.
    return std::ranges::count(match().players, Task::supportRun, &MatchPlayer::task) > 0;
}

// Returns a team-mate a short pass ahead of the holder, with no opponent near him.
PlayerRef findWall(const MatchPlayer& holder)
{
    // The mate must be more than 550 and less than 900 units away and over 100 nearer the attacked
    // goal: with the holder at depth 3000, a mate at 2850 will do and one at 2950 will not. The
    // first who fits is taken, not the best, and null means that nobody fits in this frame.
    constexpr float shortest = 550, longest = 900, ahead = 100, room = 200;
    const GoalEnd goal = GoalEnd::attackedBy(*holder.team);
    for (const PlayerRef mate : TACTICS_outfield(*holder.team))
    {
        const Vector3 position = PLAYER_getPosition(*mate);
        const float distance = PLAYER_distanceTo(holder, position);
        if (distance > shortest && distance < longest &&
            goal.depthOf(position) < goal.depthOf(PLAYER_getPosition(holder)) - ahead &&
            TACTICS_ordersOf(*mate).nearestDistance > room)
            return mate;
    }
    return nullptr;
}

// Starts a one-two for a player who has the ball before the last third. His side has a human while it lasts.
bool startOneTwo()
{
    constexpr int stickFrames = 10;
    const PlayerRef holder = match().ball.possessor;
    // The possessor is tested for null before he is read. He must still be on the task of
    // receiving and have no kick planned, and the third is measured from his own goal, so
    // attacking is the far one.
    if (!holder || holder->task != Task::receiveBall || AI_receivePlan(*holder)->kick.planned ||
        GoalEnd::defendedBy(*holder->team).thirdOf(PLAYER_getPosition(*holder)) == Third::attacking)
        return false;
    const PlayerRef wall = findWall(*holder);
    if (!wall)
        return false;
    // The match is changed only from here on, after the last check. A false return therefore
    // leaves it as it was, and showSpell can ask again in the next frame.
    MatchController& controller = match().controllers[0];
    CONTROL_assignController(0, holder->team->index);
    CONTROL_transferControl(controller, *holder);
    controller.smoothedDirection = PLAYER_angleToPoint(*holder, PLAYER_getPosition(*wall));
    CONTROL_forceDirection(controller, controller.smoothedDirection, stickFrames);
    ONETWO_start(*holder, OneTwoRecord::Kind::ground);
    return true;
}

// With --onetwo this is more than a question: a true result means that a one-two has just been
// started. That option also wins over --support when both are given.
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
    // Both the waiting loop and the drawing loop go through this step, so the options hold for the
    // whole match. The defence setting is written anew before each frame, which undoes a change
    // made during the last one, and is clamped, so that 5 becomes 2.
    const auto step = [&]
    {
        if (arguments.has("--defence"))
            for (TeamPlan& plan : match().tactics.plans)
                plan.defenceSetting = DefenceSetting(std::clamp(arguments.number("--defence", 1), 0, 2));
        // Takes the controller that startOneTwo handed out away again once the one-two is over,
        // and the side is without a human from the next step on.
        if (match().controllers[0].player && !ONETWO_isRunning())
            CONTROL_assignController(0, kNeitherTeam);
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
        // At the default of 45 frames the first and the twelfth picture lie 11 * 45 = 495 frames
        // apart. The steps after the twelfth are played but not drawn.
        for (int i = arguments.number("--every", 45); i > 0; i--)
            step();
    }
    Lab::printTacticsLegend();
    // Without --png the result is 0; otherwise it depends on whether the picture was saved.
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
    // The check starts each of its matches itself, so it has to branch off before the start below.
    if (arguments.has("--check"))
        return Lab::checkTactics(*headless, seed, arguments.number("--seeds", 10)) ? 0 : 1;
    headless->start(seed);
    return showSpell(*headless, arguments);
}

// The defaults are not listed here but stand where each option is read: seed 1, frame 0, every 45
// frames and 10 matches.
const Lab::Subject
    kTacticsSubject("tactics", "the teams' roles, targets and runs in a match, from above",
                    {{"--seed N", "the same seed gives the same match"},
                     {"--from N", "the frame from which open play is shown"},
                     {"--every COUNT", "the frames between two moments"},
                     {"--defence N", "both sides keep this defence setting, 0 to 2"},
                     {"--support", "switches support runs on and waits for one"},
                     {"--onetwo", "lets a player start a one-two"},
                     {"--png FILE", "draws twelve moments"},
                     {"--check", "measures pressing, marking, spacing and runs over whole matches"},
                     {"--seeds COUNT", "how many matches the check plays"},
                     Lab::kSettingsOption},
                    showTactics);

} // namespace
