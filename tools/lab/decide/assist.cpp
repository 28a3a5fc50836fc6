// lab assist presses each of a human's kick buttons with the stick in 16 directions and three values of the
// power gauge, and shows the kicks that the assistance plans.

#include "ai/player/receive/receive_plan.h"
#include "lab/decide/situations.h"
#include "lab/lab.h"
#include "lab/shape/shape_picture.h"
#include "match/assist/lob.h"
#include "match/assist/pass.h"
#include "match/assist/shot.h"
#include "match/control/cues.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/core/movement.h"

namespace
{

using namespace Lab;

constexpr int kStickDirections = 16;
constexpr float kGaugeValues[] = {0.9f, 0.55f, 0.2f};

struct KickButton
{
    std::string_view name, situation;
    void (*press)(MatchPlayer&);
    // An eighth of a turn is 45 degrees. Half a turn is as far off as a direction can be, so 0.5
    // accepts every direction.
    float widestOff; // in turns: how far the kick may go from the stick's direction
};

// Each button is tried in a situation that suits it. The plain pass needs a lambda because its
// function takes a mode besides the player.
constexpr KickButton kButtons[] = {
    {"pass", "run-behind", [](MatchPlayer& player) { ASSIST_chooseUserPassTarget(player, PassMode::plain); },
     0.125f},
    {"smart pass", "run-behind", ASSIST_smartPass, 0.17f},
    {"gauge pass", "run-behind", ASSIST_groundPass, 0.02f},
    {"lob", "room-ahead", ASSIST_userCross, 0.04f},
    {"cross", "winger", ASSIST_userCross, 0.5f},
    {"lofted through ball", "run-behind", ASSIST_throughLob, 0.05f},
    {"clearance", "own-area", ASSIST_clearance, 0.5f},
    {"shot", "edge-of-box", ASSIST_userShot, 0.5f},
    {"chip", "one-on-one", ASSIST_chipShot, 0.04f},
};

// Arranges the situation again for every press, so that each starts from the same scene. Control,
// stick and gauge must all be set before the button is pressed, because the kick is planned within
// that call and read from the player's receive plan right after it.
KickPlan pressButton(SituationStage& stage, const KickButton& button, float stick, float gauge)
{
    MatchPlayer& player = stage.arrange(*findSituation(button.situation));
    MatchController& controller = match().controllers[0];
    if (controller.player != player)
        CONTROL_transferControl(controller, player);
    // The smoothed direction is set along with the stick, so that the press does not find one left
    // from the direction before.
    controller.smoothedDirection = stick;
    CONTROL_forceDirection(controller, stick, 10);
    match().gauges[player.team->index].value = gauge;
    button.press(player);
    const ReceivePlan* plan = AI_receivePlan(player);
    return plan ? plan->kick : KickPlan{};
}

// A shot's line is drawn as far as the goal is away.
Vector3 endOfKick(const MatchPlayer& player, const KickPlan& kick)
{
    if (kick.kind != KickKind::shot)
        return kick.target;
    // The line follows the kick's own direction and only borrows its length from the goal, so a
    // shot that goes wide is seen to go wide.
    return PLANE_offset(PLAYER_getPosition(player),
                        PLAYER_distanceTo(player, TEAM_attackedGoal(*player.team)), kick.direction);
}

// Prints a line for each gauge value: the length of each kick, or the place in the list of its receiver.
bool showButton(SituationStage& stage, const KickButton& button, ShapePicture& picture)
{
    bool good = true;
    for (int level = 0; const float gauge : kGaugeValues)
    {
        const Colour colour = colourOf(2 + level);
        // The level goes up here, after the colour was taken from it, so the three gauge values
        // get colours 2, 3 and 4.
        picture.addLegend(level++, "gauge " + std::to_string(int(gauge * 100)), colour);
        std::printf("%-20s %.2f ", button.name.data(), double(gauge));
        for (int i = 0; i < kStickDirections; i++)
        {
            // The 16 directions are a sixteenth of a turn apart, 22.5 degrees.
            const float stick = stage.turnedHeading(float(i) / kStickDirections);
            const KickPlan kick = pressButton(stage, button, stick, gauge);
            // Read after the press, since pressButton may have handed control to another player.
            const MatchPlayer& player = *match().controllers[0].player;
            const Vector3 end = endOfKick(player, kick);
            // A shot needs no frames, any other kick must have some. The difference of directions
            // is wrapped, so 0.98 and 0.01 are 0.03 apart and not 0.97.
            const bool sound = kick.planned && (kick.kind == KickKind::shot || kick.frames > 0) &&
                               MATCHMATH_absWrapTurn(kick.direction - stick) <= button.widestOff;
            good &= sound;
            if (!sound)
                std::printf(" FAILS");
            else if (kick.receiver)
                std::printf(kick.receiver->team == player.team ? "  to%2d" : "  vs%2d", kick.receiver->slot);
            else
                std::printf(" %5.0f", double(PLAYER_distanceTo(player, end)));
            // Drawn for a press that fails as well.
            picture.addLine(PLAYER_getPosition(player), end, colour, 1);
        }
        std::printf("\n");
    }
    // Comes after all 48 lines of the button, 16 for each gauge value.
    picture.add(button.name, {});
    return good;
}

int showAssistance(const Arguments& arguments)
{
    SituationStage stage(arguments.has("--second-half"), arguments.settings());
    // Must come before the first press, which works through controller 0.
    CONTROL_assignController(0, stage.team(Side::attackers).index);
    ShapePicture picture(int(std::size(kButtons)));
    bool good = true;
    // With &= the buttons after a failing one are still pressed and shown.
    for (const KickButton& button : kButtons)
        good &= showButton(stage, button, picture);
    const bool saved = !arguments.has("--png") || picture.save(arguments.value("--png"));
    // Bad kicks fail the run only with --check, a picture that cannot be saved fails it always.
    return saved && (good || !arguments.has("--check")) ? 0 : 1;
}

const Subject kAssistSubject("assist", "a human's kicks, for 16 stick directions and three gauge values",
                             {{"--png FILE", "draws each kick's line"},
                              {"--second-half", "plays towards the other end"},
                              {"--check", "fails unless every press plans a kick near the stick's direction"},
                              kSettingsOption},
                             showAssistance);

} // namespace
