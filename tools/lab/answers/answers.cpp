// lab answers asks whether the game does what the fingers say. It stops matches at many moments. From each of
// them, copies of this process play attempts side by side: whatever a person may have done just before, may
// press, and may do with his fingers then. So it finds faults between actions that each work alone.

#include "anim/match_animation.h"
#include "lab/answers/attempt.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/play/script.h"
#include "match/control/stick.h"
#include "match/core/actors.h"
#include "match/core/movement.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Lab
{
namespace
{

// Attempts are numbered through all matches.
constexpr int kMoments = 12, kAttempts = 8; // in a match, at a moment
constexpr int kLastMatch = std::numeric_limits<int>::max() / kMoments / kAttempts - 1;

constexpr std::array kBefore = {"jogged", "sprinted", "turned", "let go", "trick", "loose ball"};
constexpr std::array kPress = {"-", "arrow aside", "arrow back", "pass", "through ball", "lob", "shot"};
constexpr std::array kAfter = {"holds", "lets go", "turns away", "sprints"};

struct Rule
{
    const char* text;
    int most;           // that an answer may be
    float leastPercent; // of the attempts, with room for chance in the 768 of --brief
};
constexpr Rule kRules[kAnswers] = {
    {"a kick leaves his foot within a second", 60, 97},
    {"it goes where he points, within 45 degrees", 45, 94},
    {"with the ball, he runs as steered within a second", 60, 91},
    {"the same once the fingers had let go", 60, 90},
    {"without it, he runs as steered within a second", 60, 95},
    {"a loose ball beside him is his within a second", 60, 87},
    {"nothing is kicked without a press", 0, 99.5f},
};

// What he did before, pressed and did afterwards. An empty name stands for anything.
using Names = std::array<std::string_view, 3>;

Names namesOf(const Attempt& attempt)
{
    return {kBefore[int(attempt.before)], kPress[int(attempt.press)], kAfter[int(attempt.after)]};
}

// The answers to one kind of attempt, each with the attempt's number.
using Answers = std::vector<std::pair<int, int>>;

// An attempt belongs to every kind that leaves out some of its names.
std::map<Names, Answers> sortByKind(std::span<const Attempt> attempts, std::size_t rule)
{
    constexpr int choices = 1 << 3;
    std::map<Names, Answers> kinds;
    for (const Attempt& attempt : attempts)
        for (int named = 0; attempt.answers[rule] && named < choices; named++)
        {
            Names names = namesOf(attempt);
            for (int i = 0; i < 3; i++)
                if (!(named >> i & 1))
                    names[i] = "";
            kinds[names].emplace_back(*attempt.answers[rule], attempt.number);
        }
    return kinds;
}

// Judges the rule, and prints which kinds of attempts break it more often than chance explains. The clearest
// comes first, and later ones have no name in common with it.
bool judge(const Rule& rule, std::map<Names, Answers> kinds)
{
    constexpr float fewest = 3, clear = 2; // attempts, standard deviations
    const auto countBad = [&](const Answers& answers)
    { return float(std::ranges::count_if(answers, [&](auto answer) { return answer.first > rule.most; })); };
    const Answers& all = kinds[{}];
    const float share = all.empty() ? 1 : countBad(all) / float(all.size());
    const auto excess = [&](const std::pair<Names, Answers>& kind)
    {
        const float bad = countBad(kind.second), expected = share * float(kind.second.size());
        return bad < fewest || share == 1 ? 0 : (bad - expected) / std::sqrt(expected * (1 - share));
    };
    const bool good =
        expectWithin((std::string(rule.text) + ", %").c_str(), 100 * (1 - share), rule.leastPercent, 100);

    std::vector<std::pair<Names, Answers>> worst(kinds.begin(), kinds.end());
    std::ranges::sort(worst, std::greater(), excess);
    std::vector<std::string_view> told;
    for (auto& kind : worst)
    {
        auto& [names, answers] = kind;
        if (excess(kind) < clear || std::ranges::find_first_of(names, told) != names.end())
            continue;
        std::ranges::sort(answers);
        std::printf("    %-12.12s%-14.14s%-12.12s%3.0f of %3zu not, median %3d, worst: --attempt %d\n",
                    names[0].data(), names[1].data(), names[2].data(), double(countBad(answers)),
                    answers.size(), answers[answers.size() / 2].first, answers.back().second);
        std::ranges::copy_if(names, std::back_inserter(told), [](auto name) { return !name.empty(); });
    }
    return good;
}

// Stops when the steered player or an opponent has the ball, and the steered player is on his feet.
void playToNextMoment(Seat& seat, Script& script)
{
    constexpr int pause = 30, pauseAfterPress = 60; // the script's own kicks must be over
    constexpr std::array down = {Task::injuredDown, Task::knockedDown, Task::tackleContact,
                                 Task::tacklerFall};
    const PlayerRef &me = seat.controller().player, &holder = match().ball.possessor;
    const auto canAct = [&]
    {
        return match().state.playState == PlayState::open && me && !me->isKeeper() && holder &&
               (holder == me || holder->team != me->team) && std::ranges::count(down, me->task) == 0;
    };
    for (int wait = pause; wait > 0 || !canAct(); wait--)
    {
        const Hands hands = script.play();
        seat.step(hands);
        if (hands.buttons & ~(Button::R1 | Button::L2))
            wait = pauseAfterPress;
    }
}

// What copies of this process tell of their attempts. One that crashes tells nothing.
using Outcomes = std::array<std::optional<Attempt>, kAttempts>;

void playInCopies(Trial& trial, int firstNumber, Outcomes& shared)
{
    shared = {};
    std::fflush(stdout);
    for (int i = 0; i < kAttempts; i++)
        if (fork() == 0)
        {
            shared[i] = playAttempt(trial, firstNumber + i);
            _exit(0);
        }
    while (wait(nullptr) > 0)
        continue;
}

bool playMatches(Seat& seat, int first, int count)
{
    void* const memory =
        mmap(nullptr, sizeof(Outcomes), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED)
        return false;
    Outcomes& outcomes = *new (memory) Outcomes;
    std::vector<Attempt> attempts;
    int crashes = 0;
    for (int game = first; game < first + count; game++)
    {
        Trial trial(seat, game);
        Script script(seat);
        for (int moment = 0; moment < kMoments; moment++)
        {
            playToNextMoment(seat, script);
            const int number = (game * kMoments + moment) * kAttempts;
            playInCopies(trial, number, outcomes);
            for (int i = 0; i < kAttempts; i++)
                if (outcomes[i])
                    attempts.push_back(*outcomes[i]);
                else if (crashes++ == 0)
                    std::printf("--attempt %d crashes\n", number + i);
        }
    }
    munmap(memory, sizeof(Outcomes));
    bool good = expectWithin("attempts that crash", float(crashes), 0, 0);
    for (std::size_t rule = 0; rule < kAnswers; rule++)
        good &= judge(kRules[rule], sortByKind(attempts, rule));
    return good;
}

void printStep(const Seat& seat)
{
    const auto degrees = [](float turns) { return int(std::lround(MATCHMATH_wrapTurn(turns) * 360)); };
    const MatchController& controller = seat.controller();
    if (!controller.player)
        return;
    const MatchPlayer& player = *controller.player;
    const std::optional<float> stick = CONTROL_getStickDirection(controller);
    std::printf("%5d  stick %4s%-14s  player %2d faces %4d, runs %4.1f, ball %4.0f away, holder %2d  %s\n",
                match().state.clock.frame, stick ? std::to_string(degrees(*stick)).c_str() : "-",
                BUTTONS_name(std::uint16_t(seat.hands().buttons)).c_str(), controller.player.number(),
                degrees(PLAYER_getFacing(player)), double(PLAYER_getSpeed(player)),
                double(PLAYER_distanceTo(player, match().ball.position)), match().ball.possessor.number(),
                Animation::ANIM_getItem(ACTOR_of(player).currentNode().getItemId())->name.c_str());
}

// Returns whether the attempt keeps to the rules.
bool showAttempt(Seat& seat, int number)
{
    Trial trial(seat, number / kAttempts / kMoments);
    Script script(seat);
    for (int moment = 0; moment <= number / kAttempts % kMoments; moment++)
        playToNextMoment(seat, script);
    seat.observer = [&] { printStep(seat); };
    const Attempt attempt = playAttempt(trial, number);
    const Names names = namesOf(attempt);
    std::printf("before: %s, press: %s, after: %s\n", names[0].data(), names[1].data(), names[2].data());
    bool good = true;
    for (std::size_t rule = 0; rule < kAnswers; rule++)
        if (attempt.answers[rule])
            good &=
                expectWithin(kRules[rule].text, float(*attempt.answers[rule]), 0, float(kRules[rule].most));
    return good;
}

int showAnswers(const Arguments& arguments)
{
    const int matches = arguments.number("--matches", arguments.has("--brief") ? 8 : 40),
              first = arguments.number("--seed", 0), attempt = arguments.number("--attempt", 0);
    if (first < 0 || first > kLastMatch - matches || attempt < 0)
        throw UsageError("there is no such match or attempt");
    const std::unique_ptr<Seat> seat = Seat::enter(arguments.settings());
    if (!seat)
        return 1;
    const bool good =
        arguments.has("--attempt") ? showAttempt(*seat, attempt) : playMatches(*seat, first, matches);
    return good || !arguments.has("--check") ? 0 : 1;
}

const Subject kAnswersSubject("answers",
                              "asks in moments of matches whether the game does what the fingers say",
                              {{"--matches COUNT", "how many matches are stopped at 12 moments each (40)"},
                               {"--seed N", "of the first match (0)"},
                               {"--brief", "plays 8 matches"},
                               {"--attempt N", "plays this attempt alone, and prints each step"},
                               {"--check", "fails if a rule is broken more often than it was"},
                               kSettingsOption},
                              showAnswers);

} // namespace
} // namespace Lab
