// lab decide shows every option that the computer sees in a stored situation, with its score, and checks that
// it chooses what a footballer would.

#include "ai/team/decide/decide.h"

#include "ai/player/receive/receive_plan.h"
#include "ai/team/decide/options.h"
#include "ai/team/decide/state.h"
#include "lab/decide/situations.h"
#include "lab/lab.h"
#include "lab/shape/shape_picture.h"
#include "match/core/movement.h"

namespace
{

using namespace Lab;

// In the order of CpuOptionKind, followed by the kinds of dribble other than the plain one.
constexpr const char* kOptionNames[] = {"shot",  "ground pass", "through ball", "lob",   "dribble",
                                        "cross", "clearance",   "sprint",       "feint", "hold"};

// The special dribbles share the kind OPTION_DRIBBLE, so their names stand behind the clearance,
// which has index 6. A dribble value of 1 gives 6 + 1 = 7, "sprint", while the plain dribble keeps
// index 4. A new kind needs its name at the matching place in kOptionNames.
std::size_t nameIndexOf(const CpuOption& option)
{
    const bool special = option.kind == OPTION_DRIBBLE && option.dribble != DRIBBLE_PLAIN;
    return special ? std::size_t(OPTION_CLEARANCE) + std::size_t(option.dribble) : std::size_t(option.kind);
}

std::string describeOption(const CpuOption& option)
{
    const std::string text = kOptionNames[nameIndexOf(option)];
    return option.receiver ? text + " to " + std::to_string(option.receiver->slot) : text;
}

// Returns all options of a decision, the best first.
std::vector<CpuOption> listOptions(const MatchPlayer& holder)
{
    std::vector<CpuOption> options;
    const OptionContext context(holder, false);
    for (const auto phase : {DecisionPhase::longBalls, DecisionPhase::groundPasses, DecisionPhase::dribbles})
        for (CpuOption option : CPUAI_buildOptions(context, phase))
        {
            // The loop takes each option by value, so the adjusted score goes into a copy. This
            // must come before the sort, or the order would not fit the scores that are printed.
            CPUAI_applyAttributeEffect(holder, option);
            options.push_back(option);
        }
    // Options with equal scores stay in the order in which the phases built them.
    std::ranges::stable_sort(options, std::greater(), &CpuOption::score);
    return options;
}

// Gives the end of the line that the picture draws for an option. Ground passes and through balls
// have a point of their own; for the others the end is worked out from the goal, the receiver or a
// heading.
Vector3 endOfOption(const MatchPlayer& holder, const CpuOption& option)
{
    const Vector3 position = PLAYER_getPosition(holder);
    switch (option.kind)
    {
    case OPTION_SHOT:
        return TEAM_attackedGoal(*holder.team);
    case OPTION_LOB_PASS:
    case OPTION_CROSS:
        // A lob or a cross must have a receiver, since he is read here without a check.
        return PLAYER_getPosition(*option.receiver);
    case OPTION_DRIBBLE:
        return PLANE_offset(position, option.dribble == DRIBBLE_SPRINT ? 600 : 300, option.direction);
    case OPTION_CLEARANCE:
        return PLANE_offset(position, 2000, TEAM_attackHeading(*holder.team));
    default:
        return option.point;
    }
}

void showOptions(const Situation& situation, const MatchPlayer& holder, ShapePicture& picture)
{
    std::printf("%s: %s\n", situation.name.data(), situation.story.data());
    int rank = 0;
    for (const CpuOption& option : listOptions(holder))
    {
        std::printf("  %9lld  %s\n", static_cast<long long>(option.score), describeOption(option).c_str());
        // With seven colours in the palette, rank 1 gets number 3, and rank 8 gets 10 % 7 = 3, the
        // same colour again.
        const Colour colour = rank == 0 ? kBlack : colourOf(rank + 2);
        picture.addLine(PLAYER_getPosition(holder), endOfOption(holder, option), colour, rank == 0 ? 3 : 1);
        picture.addLegend(rank++, describeOption(option) + "  " + std::to_string(option.score), colour);
    }
    picture.add(std::string(situation.name) + ": " + std::string(situation.story), {});
}

bool choosesAsExpected(const Situation& situation, MatchPlayer& holder)
{
    constexpr int calls = 3, touches = 3;
    // arrange has emptied match().decision, so the calls build on nothing from the situation
    // before, and only what stands there after the third call is judged.
    for (int call = 0; call < calls; call++)
        CPUAI_decide(holder, true, touches, nullptr);
    const CpuOption& chosen = match().decision.best;
    // The receiver counts only where the situation names one: "long-ball" accepts a lob to
    // anybody. The kind is compared first, so the receiver is read only after the expected kind of
    // pass was chosen. A touch must be planned for everything but a dribble, and must not be
    // planned for a dribble.
    const bool good = chosen.kind == situation.expected && chosen.dribble == situation.dribble &&
                      (!situation.receiver || chosen.receiver->slot == *situation.receiver) &&
                      AI_isTouchPlanned(holder) == (chosen.kind != OPTION_DRIBBLE);
    std::printf("%-16s towards %cz: %s%s\n", situation.name.data(), holder.team->defendedEnd ? '-' : '+',
                describeOption(chosen).c_str(), good ? "" : "  FAILS");
    return good;
}

// Goes on after a failure, so that one run lists all the situations that fail, and returns the
// exit status.
int checkDecisions(const Arguments& arguments)
{
    bool good = true;
    std::array<bool, std::size(kOptionNames)> hasWon{};
    for (const int half : {0, 1})
    {
        SituationStage stage(half, arguments.settings());
        for (const Situation& situation : situations())
        {
            // With &= the call on the right runs even when good is already false; && would skip
            // the remaining situations.
            good &= choosesAsExpected(situation, stage.arrange(situation));
            // Must be read before the next arrange clears the decision. It notes what was chosen,
            // even where something else was expected.
            hasWon[nameIndexOf(match().decision.best)] = true;
        }
    }
    for (std::size_t kind = 0; kind < hasWon.size(); kind++)
        if (!hasWon[kind])
        {
            std::printf("no situation is won by: %s  FAILS\n", kOptionNames[kind]);
            good = false;
        }
    return good ? 0 : 1;
}

int showDecisions(const Arguments& arguments)
{
    if (arguments.has("--check"))
        return checkDecisions(arguments);
    std::span<const Situation> shown = situations();
    if (!arguments.words().empty())
    {
        const Situation* named = findSituation(arguments.words()[0]);
        if (!named)
        {
            std::printf("no such situation; without a name all are shown\n");
            return kUsageError;
        }
        shown = {named, 1};
    }
    SituationStage stage(1, arguments.settings());
    ShapePicture picture(int(shown.size()));
    for (const Situation& situation : shown)
        showOptions(situation, stage.arrange(situation), picture);
    // Without --png nothing is saved and the result is 0; a picture that cannot be saved gives 1.
    return !arguments.has("--png") || picture.save(arguments.value("--png")) ? 0 : 1;
}

const Subject kDecideSubject("decide", "the computer's options on the ball and their scores",
                             {{"NAME", "one situation instead of all"},
                              {"--png FILE", "draws the options; the chosen one is black"},
                              {"--check", "fails unless every situation gets the expected answer at both "
                                          "ends, and every kind of option wins one"},
                              kSettingsOption},
                             showDecisions);

} // namespace
