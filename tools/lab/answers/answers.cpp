// lab answers asks whether the game does what the fingers say. It stops matches at many moments. From each of
// them, copies of this process play attempts side by side: whatever a person may have done just before, may
// press, and may do with his fingers then. So it finds faults between actions that each work alone.

#include "lab/answers/attempt.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/play/script.h"
#include "match/control/stick.h"
#include "match/core/movement.h"

#include <sys/wait.h>
#include <unistd.h>

namespace Lab
{
namespace
{

// Attempts are numbered through all matches, and the number alone decides what is done.
constexpr int kMoments = 12, kAttempts = 8; // in a match, at a moment

constexpr std::array kBefore = {"jogged", "sprinted", "turned", "let go", "trick", "loose ball"};
constexpr std::array kPress = {"-", "arrow aside", "arrow back", "pass", "through ball", "lob", "shot"};
constexpr std::array kAfter = {"holds", "lets go", "turns away", "sprints"};

// The limits leave room for chance in the 768 attempts of --brief.
struct Rule
{
    const char* text;
    int most; // that an answer may be
    float leastPercent;
};
constexpr std::array<Rule, kAnswers> kRules = {
    {{"a kick leaves his foot within a second, %", 60, 92.5f},
     {"it goes where he points, within 45 degrees, %", 45, 94},
     {"with the ball, he runs as steered within a second, %", 60, 85},
     {"the same once the fingers had let go, %", 60, 95},
     {"without it, he runs as steered within a second, %", 60, 97},
     {"a loose ball beside him is his within a second, %", 60, 95},
     {"nothing is kicked without a press, %", 0, 99.5f}}};

// The answers to one kind of attempt.
struct Cell
{
    std::vector<int> answers;
    int bad = 0, firstBad = 0;

    float badShare() const { return float(bad) / float(answers.size()); }
};
// What he did before, pressed and did afterwards.
using Names = std::array<std::string_view, 3>;
constexpr Names kAnything = {"", "", ""};
using Cells = std::map<Names, Cell>;

void note(std::array<Cells, kAnswers>& table, const Attempt& attempt, int number)
{
    const Names names = {kBefore[int(attempt.before)], kPress[int(attempt.press)],
                         kAfter[int(attempt.after)]};
    for (std::size_t rule = 0; rule < kAnswers; rule++)
        for (int named = 0; attempt.answers[rule] && named < 8; named++)
        {
            Names key = kAnything;
            for (int i = 0; i < 3; i++)
                if (named >> i & 1)
                    key[i] = names[i];
            Cell& cell = table[rule][key];
            cell.answers.push_back(*attempt.answers[rule]);
            if (*attempt.answers[rule] > kRules[rule].most && cell.bad++ == 0)
                cell.firstBad = number;
        }
}

// Judges the rule, and prints which kinds of attempts break it more often than chance explains. The clearest
// comes first, and later ones have no name in common with it.
bool judge(const Rule& rule, Cells& cells)
{
    constexpr int fewest = 3;
    constexpr float clear = 2; // standard deviations
    const Cell all = cells[kAnything];
    const float share = all.answers.empty() ? 1 : all.badShare();
    const auto excess = [&](const Cells::value_type& cell)
    {
        const float deviation = std::sqrt(share * (1 - share) / float(cell.second.answers.size()));
        return cell.second.bad < fewest || share == 1 ? 0 : (cell.second.badShare() - share) / deviation;
    };
    const bool good = expectWithin(rule.text, 100 * (1 - share), rule.leastPercent, 100);
    while (true)
    {
        const auto worst = std::ranges::max_element(cells, {}, excess);
        if (excess(*worst) < clear)
            return good;
        const auto [names, cell] = *worst;
        std::vector<int> answers = cell.answers;
        std::ranges::sort(answers);
        std::printf("    %-12.12s%-14.14s%-12.12s%3d of %3zu not, median %3d, --attempt %d\n",
                    names[0].data(), names[1].data(), names[2].data(), cell.bad, answers.size(),
                    answers[answers.size() / 2], cell.firstBad);
        std::erase_if(cells,
                      [&](const Cells::value_type& other)
                      {
                          return std::ranges::any_of(
                              std::views::iota(0, 3),
                              [&](int i) { return !names[i].empty() && other.first[i] == names[i]; });
                      });
    }
}

void playToNextMoment(Seat& seat, Script& script)
{
    constexpr int pause = 30, pauseAfterPress = 60; // the script's own kicks must be over
    for (int wait = pause; wait > 0 || !canAttempt(seat); wait--)
    {
        const Hands hands = script.play();
        seat.step(hands);
        if (hands.buttons & ~(Button::R1 | Button::L2))
            wait = pauseAfterPress;
    }
}

// Lets a copy of this process play the attempt, and returns the pipe through which it tells the outcome.
int startAttempt(Trial& trial, int number)
{
    int ends[2];
    if (pipe(ends) != 0)
        return -1;
    std::fflush(stdout);
    if (fork() == 0)
    {
        const Attempt attempt = playAttempt(trial, number);
        _exit(write(ends[1], &attempt, sizeof attempt) != sizeof attempt);
    }
    close(ends[1]);
    return ends[0];
}

std::optional<Attempt> finishAttempt(int outcome)
{
    Attempt attempt;
    const bool whole = read(outcome, &attempt, sizeof attempt) == sizeof attempt;
    close(outcome);
    wait(nullptr);
    return whole ? std::optional(attempt) : std::nullopt;
}

void printStep(const Seat& seat)
{
    constexpr std::array buttons = {Button::triangle, Button::circle, Button::cross, Button::square,
                                    Button::L2,       Button::R1,     Button::L1,    Button::R2};
    const auto degrees = [](float turns) { return int(std::lround(MATCHMATH_wrapTurn(turns) * 360)); };
    const MatchController& controller = match().controllers[int(seat.setUp().device)];
    if (!controller.player)
        return;
    const MatchPlayer& player = *controller.player;
    const std::optional<float> stick = CONTROL_getStickDirection(controller);
    int pressed = 0;
    for (std::size_t i = 0; i < buttons.size(); i++)
        pressed |= controller.now().values[std::size_t(PadAction::triangle) + i] ? buttons[i] : 0;
    std::printf("%5d  stick %4s%-14s  player %2d faces %4d, runs %4.1f, ball %4.0f away, holder %2d\n",
                match().state.clock.frame, stick ? std::to_string(degrees(*stick)).c_str() : "-",
                BUTTONS_name(std::uint16_t(pressed)).c_str(), controller.player.number(),
                degrees(PLAYER_getFacing(player)), double(PLAYER_getSpeed(player)),
                double(PLAYER_distanceTo(player, match().ball.position)), match().ball.possessor.number());
}

void showAttempt(Seat& seat, int number)
{
    Trial trial(seat, number / kAttempts / kMoments);
    Script script(seat);
    for (int moment = 0; moment <= number / kAttempts % kMoments; moment++)
        playToNextMoment(seat, script);
    seat.observer = [&] { printStep(seat); };
    const Attempt attempt = playAttempt(trial, number);
    std::printf("before: %s, press: %s, after: %s\n", kBefore[int(attempt.before)],
                kPress[int(attempt.press)], kAfter[int(attempt.after)]);
}

int showAnswers(const Arguments& arguments)
{
    constexpr int matchesOfSeed = 1000, mostSeeds = 10000;
    const std::unique_ptr<Seat> seat = Seat::enter(arguments.settings());
    if (!seat)
        return 1;
    if (arguments.has("--attempt"))
    {
        showAttempt(*seat, std::max(arguments.number("--attempt", 0), 0));
        return 0;
    }
    const int first = std::clamp(arguments.number("--seed", 0), 0, mostSeeds) * matchesOfSeed,
              matches = arguments.number("--matches", arguments.has("--brief") ? 8 : 40);
    std::array<Cells, kAnswers> table;
    int crashes = 0;
    for (int game = first; game < first + matches; game++)
    {
        Trial trial(*seat, game);
        Script script(*seat);
        for (int moment = 0; moment < kMoments; moment++)
        {
            playToNextMoment(*seat, script);
            int number = (game * kMoments + moment) * kAttempts;
            std::array<int, kAttempts> outcomes;
            for (int i = 0; i < kAttempts; i++)
                outcomes[i] = startAttempt(trial, number + i);
            for (const int outcome : outcomes)
            {
                if (const std::optional<Attempt> attempt = finishAttempt(outcome))
                    note(table, *attempt, number);
                else
                    crashes++;
                number++;
            }
        }
    }
    bool good = expectWithin("attempts that crash", float(crashes), 0, 0);
    for (std::size_t rule = 0; rule < kAnswers; rule++)
        good &= judge(kRules[rule], table[rule]);
    return good || !arguments.has("--check") ? 0 : 1;
}

const Subject kAnswersSubject("answers",
                              "asks in moments of matches whether the game does what the fingers say",
                              {{"--matches N", "how many matches are stopped at 12 moments each (40)"},
                               {"--seed N", "plays other matches"},
                               {"--attempt N", "plays this attempt alone, and prints each step"},
                               {"--brief", "plays 8 matches"},
                               {"--check", "fails if a rule is broken more often than it was"},
                               kSettingsOption},
                              showAnswers);

} // namespace
} // namespace Lab
