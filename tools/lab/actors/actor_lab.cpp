#include "lab/actors/actor_lab.h"

#include "lab/expect.h"
#include "lab/lab.h"
#include "match/ball/possession.h"
#include "match/core/besim.h"
#include "match/core/events.h"

#include <cstdio>

namespace Lab
{

std::unique_ptr<Drill> Drill::enter(const std::vector<std::string>& settings, Presentation presentation)
{
    auto drill = std::make_unique<Drill>();
    drill->m_match = HeadlessMatch::enter(settings, presentation);
    if (!drill->m_match)
        return nullptr;
    drill->m_match->start(1);
    match().state.playState = PlayState::open;
    BALL_reset({}, KeepHolder::no);
    for (MatchPlayer& player : match().players)
        drill->place(player, {float(player.slot - 5) * 300, 0, player.team->index ? 600.0f : -600.0f}, 0);
    return drill;
}

void Drill::step(PlayerRef exempt)
{
    match().state.clock.flags |= kClockHeld;
    for (MatchPlayer& player : match().players)
    {
        if (exempt == player)
            continue;
        player.task = Task::unused31;
        player.flags &= ~kPlayerTakesDefaultTask;
    }
    BE_stepsim();
}

void Drill::place(MatchPlayer& player, Vector3 position, float facing)
{
    Animation::VORNActor& actor = ACTOR_of(player);
    actor.setPosition(position);
    actor.setMoveTarget(position, true);
    actor.setSpeed(0);
    actor.setTargetFacing(facing);
    actor.setPositionCorrection(0, 0, 0);
    actor.resetDampers();
    actor.setNode(
        Animation::ANIM_allocNode<Animation::MoveGroupNode>(*Animation::ANIM_findMoveGroup("PLAYER_WALK_MG")),
        facing, 0);
}

float Drill::draw(float low, float high)
{
    return low + (high - low) * float(m_random.next()) / 65536;
}

void Findings::atMost(std::string_view what, double figure, double limit)
{
    m_passed &= expectWithin(std::string(what).c_str(), float(figure), 0, float(limit));
}

void Findings::atLeast(std::string_view what, double figure, double limit)
{
    m_passed &= expectWithin(std::string(what).c_str(), float(figure), float(limit), INFINITY);
}

namespace
{

struct SceneEntry
{
    std::string_view summary;
    ActorScene::Play play;
};

std::map<std::string_view, SceneEntry>& scenes()
{
    static std::map<std::string_view, SceneEntry> all;
    return all;
}

struct CheckEntry
{
    ActorCheck::Run run;
    Presentation presentation;
};

std::map<std::string_view, CheckEntry>& checks()
{
    static std::map<std::string_view, CheckEntry> all;
    return all;
}

int runChecks(const Arguments& arguments)
{
    const std::string only = arguments.words().empty() ? "" : arguments.words().front();
    const auto isChosen = [&](const auto& check) { return check.first.starts_with(only); };
    if (std::ranges::none_of(checks(), isChosen))
    {
        std::printf("There is no check called %s.\n", only.c_str());
        return kUsageError;
    }
    Findings findings(arguments.has("--short"));
    for (const auto& [name, check] : checks() | std::views::filter(isChosen))
    {
        const auto drill = Drill::enter(arguments.settings(), check.presentation);
        if (!drill)
            return 1;
        std::printf("--- %.*s\n", int(name.size()), name.data());
        check.run(*drill, findings);
    }
    return findings.passed() ? 0 : 1;
}

int show(const Arguments& arguments)
{
    if (arguments.has("--check"))
        return runChecks(arguments);
    const auto scene = arguments.words().empty() ? scenes().end() : scenes().find(arguments.words().front());
    if (scene == scenes().end())
    {
        for (const auto& [name, entry] : scenes())
            std::printf("%-10s %s\n", std::string(name).c_str(), std::string(entry.summary).c_str());
        return arguments.words().empty() ? 0 : kUsageError;
    }
    const auto drill = Drill::enter(arguments.settings());
    if (!drill)
        return 1;
    Trace trace;
    scene->second.play(*drill, trace);
    trace.print();
    return arguments.has("--png") && !trace.save(arguments.value("--png"), arguments.number("--first", 0));
}

const Subject kSubject(
    "actors", "players moved by their clips: paths, touches and hand-overs",
    {{"NAME", "the scene to play, or how the names of the checks to run begin; without it, lists the scenes"},
     {"--png FILE", "draws the path from above and the bodies around four hand-overs"},
     {"--first N", "the first of the hand-overs to draw"},
     {"--check", "fails if actors miss their targets, slide, or lose nodes or the ball"},
     {"--short", "checks a tenth of the cases"},
     kSettingsOption},
    show);

} // namespace

ActorScene::ActorScene(std::string_view name, std::string_view summary, Play play)
{
    scenes()[name] = {summary, play};
}

ActorCheck::ActorCheck(std::string_view name, Run run, Presentation presentation)
{
    checks()[name] = {run, presentation};
}

} // namespace Lab
