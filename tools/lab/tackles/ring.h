// A match in open play in which only two players act: an attacker with the ball and one opponent. The
// attacker runs as he is told; the opponent's task, both bodies, the ball and the referee are the game's own.
//
// The attacker plays towards +z, with his left at +x. Angles are turns.
#pragma once

#include "lab/match/headless_match.h"
#include "match/control/pad_actions.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/flow/flow_state.h"
#include "match/rules/state.h"

#include <bitset>

namespace Lab
{

// What happened between the last Ring::begin() and now.
struct DuelRecord
{
    std::array<int, kGameEvents> events{};
    std::bitset<kTasks> tasks; // that either player has been in
    bool ballWon = false;      // the defender has played the ball or held it
    bool manFirst = false;     // the attacker went down before that
    bool brokenOut = false;
    bool foul = false;      // the referee has not waved play on
    float foulDistance = 0; // between the two, in units, when the contact is reported to him
    bool card = false, injury = false;
    // The frame of the film in which the ball is won, or either player goes down or is fooled.
    int climax = -1;

    int count(GameEvent event) const { return events[std::size_t(event)]; }
};

// Both bodies and the ball in one frame.
struct DuelShot
{
    Animation::WorldBones attacker, defender;
    Vector3 ball;
};

class Ring
{
public:
    explicit Ring(const std::vector<std::string>& settings);

    struct Start
    {
        Vector3 place;          // of the attacker
        float speed = 0;        // of his dribble
        int attackerSkill = 70; // dribbling, ball control and strength
        int defenderSkill = 70; // tackling and strength
        bool keeper = false;    // the opponent is the goalkeeper
    };
    // Forgets the last duel, and lets the attacker get into his stride.
    void begin(const Start& start);
    // Puts the defender that far from the attacker, at a bearing from +z, running along the heading.
    void placeDefender(float bearing, float distance, float heading, float speed);
    // Hands the player to a human, and returns his pad.
    MatchController& control(MatchPlayer& player);
    // Holds the button for the next step.
    static void press(MatchController& pad, PadAction button);

    // `script` runs before each step and ends the play by returning false.
    void play(int frames, const std::function<bool(int frame)>& script = {});
    // Plays on as a whole match, with all players, until the condition holds. Returns whether it did.
    bool playMatchUntil(const std::function<bool()>& done, int frames);
    bool isDuelling() const; // either player is in a task of a duel, or on the ground

    MatchPlayer& attacker() const { return *m_attacker; }
    MatchPlayer& defender() const { return *m_defender; }

    float heading = 0, speed = 0; // of the attacker's dribble
    DuelRecord record;
    std::vector<DuelShot>* film = nullptr; // gets every frame

private:
    static void onEvent(GameEvent event, const EventPayload& payload);
    void step();
    void stepAttacker();
    void observe();

    std::unique_ptr<HeadlessMatch> m_match;
    PlayerRef m_attacker, m_defender;
    int m_attackers = 0; // the team

    // Open play as it was before the first duel.
    MatchState m_state;
    RefereeState m_referee;
    std::array<MatchTeam, 2> m_teams;
    MatchStatistics m_statistics;
    FlowState m_flow;
};

} // namespace Lab
