// What the rules and the officials remember during a match. The presentation reads these records to show
// cards, offside replays and the marks of a shoot-out.
#pragma once

#include "match/core/refs.h"
#include "match/statistics/statistics.h"
#include "system/state_hash.h"
#include "system/vector.h"

#include <array>
#include <optional>

// The kind of tackle that was judged. "Hard" is the third variant of each kind of tackle move.
enum class Offence : std::uint8_t
{
    standing = 0,
    hardStanding = 1,
    sliding = 3,
    hardSliding = 4,
    lunging = 5,
    hardLunging = 6,
    offside = 7
};

// The last foul or offside. It is valid while `offender` is set, which lasts until the restart is ready.
struct FoulRecord
{
    Offence offence = Offence::standing;
    std::optional<Card> card;
    bool secondYellow = false; // the card became red because the offender was already booked
    bool penalty = false;
    bool setPlay = false; // the free kick may use a rehearsed set play
    int contactValue = 0;
    int tackleKind = 0; // the offender's tackle attempt; 0 if he made none
    int frame = 0;      // of the contact, or of the pass before an offside
    Vector3 position;
    PlayerRef offender, victim; // an offside has no victim
    PlayerRef injured;          // set by the injury code: the last player who was hurt
    ControllerRef offenderController, victimController;

    bool injuredVictim() const { return injured && injured == victim; }

    void addTo(StateHash& hash) const
    {
        hash.add(offence, card, secondYellow, penalty, setPlay, contactValue, tackleKind, frame, position,
                 offender, victim, injured, offenderController, victimController);
    }
};

// The players who stood in an offside position when a team mate last played the ball.
struct OffsideSnapshot
{
    struct Entry
    {
        PlayerRef player;
        bool near = false; // so close to the line that he gets the benefit of the doubt
        Vector3 position;

        void addTo(StateHash& hash) const { hash.add(player, near, position); }
    };
    std::array<Entry, 10> entries{};
    int count = 0;
    float defenderZ = 0; // where the defender who set the line stood
    int frame = 0;

    void addTo(StateHash& hash) const { hash.add(entries, count, defenderZ, frame); }
};

enum class KickMark : std::uint8_t
{
    notTaken = 0,
    missed = 1,
    scored = 2,
    next = 3
};

// Arrays are indexed by team.
struct ShootoutState
{
    static constexpr int kKicks = 5;

    std::array<std::array<KickMark, kKicks>, 2> marks{}; // of the current block of five rounds
    std::array<int, 2> goals{};
    std::array<int, 2> remaining{}; // of the first five kicks, or of a sudden-death round
    int round = 0;                  // completed rounds
    int firstTeam = 0, kickingTeam = 0;
    bool winsIfScored = false, losesIfMissed = false; // the kicking team
    bool decided = false;

    std::array<std::array<PlayerRef, 11>, 2> order{}; // as many as the team has on the pitch
    // The order that people chose in the menu, as places in the team sheet.
    std::array<std::array<int, 11>, 2> chosenOrder{};
    std::array<int, 2> chosenCount{};

    void addTo(StateHash& hash) const
    {
        hash.add(marks, goals, remaining, round, firstTeam, kickingTeam, winsIfScored, losesIfMissed, decided,
                 order, chosenOrder, chosenCount);
    }
};

// What the referee is doing. One behaviour runs at a time, once a step, until it ends or is replaced.
enum class RefereeBehaviour : std::uint8_t
{
    none = 0,
    setUpRestart = 2,
    callFoul = 3,
    sendOff = 4,
    callOffside = 5,
    afterGoal = 6,
    whistlePeriodEnd = 7,
    watchShootoutKick = 11,
    waitAfterAward = 15,
    closePeriod = 16,
    watchAdvantage = 17
};

// What the rules do next when the presentation has finished its part of a stoppage.
enum class RulesPhase : std::uint8_t
{
    restart = 0,
    periodEnded = 8,
    matchDecided = 9 // by a golden goal or a shoot-out kick
};

// What the referee's movement remembers from the last step.
struct RefereeMovement
{
    Vector3 watched, target;
    float distance = 0; // from the referee to the watched point

    void addTo(StateHash& hash) const { hash.add(watched, target, distance); }
};

// Advantage was played after his foul. He is shown a yellow card when play next stops.
struct OwedCard
{
    PlayerRef player;
    int playerId = 0; // a substitute takes over the record, but not the card

    void addTo(StateHash& hash) const { hash.add(player, playerId); }
};

struct RefereeState
{
    RefereeBehaviour behaviour = RefereeBehaviour::none;
    int step = 0;   // the behaviour's own progress, from 0
    int frames = 0; // in that step

    RulesPhase phase = RulesPhase::restart;
    bool shootout = false;
    bool awarding = false; // a foul is being awarded: play events are ignored
    bool periodEndNoted = false;
    bool whistleAtOnce = false; // the match was decided during play
    bool setPlay = false;       // the coming free kick may use a rehearsed set play
    bool practiceSituationSet = false;
    OwedCard owedCard;
    int scoringTeam = kNeitherTeam;          // of the last goal
    std::array<int, 2> scoreBeforeDecider{}; // in a best-of-three final
    FoulRecord lastOffside;
    RefereeMovement movement;

    void addTo(StateHash& hash) const
    {
        hash.add(behaviour, step, frames, phase, shootout, awarding, periodEndNoted, whistleAtOnce, setPlay,
                 practiceSituationSet, owedCard, scoringTeam, scoreBeforeDecider, lastOffside, movement);
    }
};

enum class LinesmanDuty : std::uint8_t
{
    atRestart = 0,
    followLine = 1,
    signalThrowIn = 2,
    flagOffside = 3,
    sawOffsidePosition = 4,
    signalGoalKick = 5,
    signalCorner = 6,
    flagFoul = 8
};

struct LinesmanState
{
    LinesmanDuty duty = LinesmanDuty::atRestart;
    bool signalShown = false;

    void addTo(StateHash& hash) const { hash.add(duty, signalShown); }
};
