// A match on which one scene of `lab rules` is played. The scene places players, kicks the ball and reports
// contacts; everything else is left to the rules, the officials, the flow and the players' tasks.
//
// Scenes are written for "the attackers", who play towards +z with their left at +x. The stage turns that
// into the team and the end that it was made for.
#pragma once

#include "lab/match/headless_match.h"
#include "match/core/events.h"
#include "match/core/match.h"

#include <functional>
#include <string>
#include <vector>

namespace Lab
{

enum class Side
{
    attackers,
    defenders
};

// A restart as it was taken.
struct TakenRestart
{
    PlayState kind = PlayState::open;
    Side side = Side::attackers;
    Vector3 spot; // as the attackers see it
};

// How two players meet. The angle between their facings is 0 from behind and 0.5 turns face to face.
struct Challenge
{
    float angle = 0;
    bool tackle = false; // a deliberate tackle, for which a card can be shown
};

class Stage
{
public:
    struct Variant
    {
        int attackers = 0; // the team
        int period = 0;    // in which the match begins: the halves are played towards opposite ends
    };

    // In a practice, the attackers are the team that people play.
    Stage(Variant variant, const std::vector<std::string>& settings);

    MatchTeam& team(Side side) const;
    MatchPlayer& attacker(int place) const { return *team(Side::attackers).players[place]; }
    MatchPlayer& defender(int place) const { return *team(Side::defenders).players[place]; }
    int goals(Side side) const { return match().statistics.teams[team(side).index].goals; }
    // Converts between the attackers' view and the pitch, in either direction.
    Vector3 turned(Vector3 point) const;

    // --- Acting

    // Keeps the player at that place until the next stoppage.
    void hold(MatchPlayer& player, Vector3 place);
    // Gives the player the ball at that place.
    void give(MatchPlayer& player, Vector3 place);
    // The player, at `from`, plays the ball so that it reaches `to` after that many frames.
    void kick(MatchPlayer& player, Vector3 from, Vector3 to, int frames);
    // The player touches the ball where it is, without ever having it.
    void deflect(MatchPlayer& player, Vector3 to, int frames);
    void contact(MatchPlayer& offender, MatchPlayer& victim, Vector3 place, Challenge challenge);

    // --- Waiting. Each wait that runs out of frames is a failure of the scene.

    static constexpr int kLongWait = 20000; // frames, for whole periods
    void play(int frames);
    void playUntil(const char* what, const std::function<bool()>& done, int limit = 4000);
    TakenRestart playUntilRestart();
    void playUntilFinalScreen();

    // --- Judging

    int count(GameEvent event) const { return m_counts[std::size_t(event)]; }
    CardShown lastCard() const { return m_card; }
    void require(bool condition, const std::string& what);
    const std::vector<std::string>& failures() const { return m_failures; }

    // Called in the step in which a restart is taken.
    std::function<void()> onRestart;

private:
    static void onEvent(GameEvent event, const EventPayload& payload);
    void step();

    Variant m_variant;
    std::unique_ptr<HeadlessMatch> m_match;
    std::vector<std::pair<PlayerRef, Vector3>> m_held;
    std::array<int, kGameEvents> m_counts{};
    CardShown m_card = CardShown::none;
    TakenRestart m_restart;
    std::vector<std::string> m_failures;
};

} // namespace Lab
