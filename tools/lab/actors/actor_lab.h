// What the scenes and checks of `lab actors` share. Each of them registers itself:
//
//     static const Lab::ActorScene kScene("run", "what it shows",
//                                         [](Lab::Drill& drill, Lab::Trace& trace) { … });
//     static const Lab::ActorCheck kCheck("arriving",
//                                         [](Lab::Drill& drill, Lab::Findings& findings) { … });
#pragma once

#include "lab/actors/trace.h"
#include "lab/match/headless_match.h"
#include "system/random.h"

namespace Lab
{

// In metres a second.
inline constexpr float kJog = 5.5f, kSprint = 8;

// A match in open play in which nobody decides anything: the lab steers the actors, and the clock stands
// still. The players begin standing in two rows beside the halfway line, the ball on the centre spot.
class Drill
{
public:
    // Returns null, with a message, when the match cannot be entered.
    static std::unique_ptr<Drill> enter(const std::vector<std::string>& settings,
                                        Presentation presentation = Presentation::none);

    // Runs one step of the simulation, with every player but this one in a task that does nothing.
    void step(PlayerRef exempt = {});
    // Begin a match of its own in which everybody plays, and run a step of it.
    void startMatch(std::uint32_t seed) { m_match->start(seed); }
    void stepMatch() { m_match->step(); }
    // Puts the player's actor there, standing and without requests.
    void place(MatchPlayer& player, Vector3 position, float facing);
    // Returns a number in [low, high) from a generator of the lab's own, so that the match's are not
    // disturbed.
    float draw(float low, float high);

private:
    std::unique_ptr<HeadlessMatch> m_match;
    Random16 m_random;
};

// Prints the figures of a check and remembers whether all were within their limits.
class Findings
{
public:
    explicit Findings(bool shortForm) : m_short(shortForm) {}

    // Returns how many cases to try: that many, or a tenth in the short form that the tests run.
    int cases(int full) const { return m_short ? full / 10 : full; }
    void atMost(std::string_view what, double figure, double limit);
    void atLeast(std::string_view what, double figure, double limit);
    bool passed() const { return m_passed; }

private:
    bool m_short, m_passed = true;
};

// Plays something for one player, and calls trace.record() after every step.
struct ActorScene
{
    using Play = void (*)(Drill& drill, Trace& trace);
    ActorScene(std::string_view name, std::string_view summary, Play play);
};

// Every check gets a fresh drill. With a presentation, the matches that it starts have their cut-scenes.
struct ActorCheck
{
    using Run = void (*)(Drill& drill, Findings& findings);
    ActorCheck(std::string_view name, Run run, Presentation presentation = Presentation::none);
};

} // namespace Lab
