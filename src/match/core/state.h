// The state of the match as a whole: its periods, its clock and the state of play.
#pragma once

#include "match/core/modes.h"
#include "match/core/refs.h"
#include "system/state_hash.h"
#include "system/vector.h"

#include <array>
#include <cstdint>
#include <optional>

// The first seven values mean that this restart is ready or being taken. MatchState::restartKind uses the
// same values for the restart that is coming.
enum class PlayState : std::uint8_t
{
    kickOff = 0,
    throwIn = 1,
    cornerKick = 2,
    goalKick = 3,
    penaltyKick = 4,
    freeKick = 5,
    shootoutKick = 6,
    shootoutKickInPlay = 7,
    stoppage = 8, // as a restartKind: no restart
    open = 9,
    foulCalled = 10,
    offsideCalled = 11,
    beforePeriod = 12, // waits for the period's first restart
    afterGoal = 13,    // in a shoot-out or golden-goal period
    // How a period ends.
    anotherPeriod = 14,
    fullTimeLevel = 15,
    fullTimeByGoals = 16,
    fullTimeByRules = 17,
    abandoned = 18
};

enum class PeriodKind : std::uint8_t
{
    nextFollows = 0,
    last = 1, // the match ends, even if the score is level
    nextIfLevel = 2,
    goldenGoal = 3, // like nextIfLevel, but a goal ends the period at once
    shootout = 4
};

// The numbers of the periods. After extra time follows the shoot-out or a deciding game.
inline constexpr int kFirstHalf = 0, kSecondHalf = 1;
inline constexpr int kFirstExtraHalf = 2, kSecondExtraHalf = 3;
inline constexpr int kPeriodAfterExtraTime = 4;
inline constexpr int kPeriods = 7;

struct MatchPeriod
{
    int minutes = 0; // as the displayed clock counts them
    PeriodKind kind = PeriodKind::nextFollows;
    int length = 0;         // in clock seconds
    int firstHalfSides = 0; // 1 in the first half of a pair: which ends are defended
    int kickOffTeam = 0;

    void addTo(StateHash& hash) const { hash.add(minutes, kind, length, firstHalfSides, kickOffTeam); }
};

enum MatchFlag : std::uint32_t
{
    kMatchStoppage = 0x01,
    kMatchThrowInEnds = 0x02,
    kMatchControllersChanged = 0x04,
    kMatchRefereeBusy = 0x08,
    kMatchHalted = 0x10,
    kMatchShootoutTeam0Kicks = 0x20,
    kMatchFrozen = 0x40,
    kMatchWallStands = 0x80
};

enum ClockFlag : std::uint32_t
{
    kClockStoppage = 0x01, // counts time that is added later
    kClockHeld = 0x02,
    kClockAddedTimeAnnounced = 0x04,
    kClockStopped = 0x08, // at a period's end and in a shoot-out
    kClockResultFinal = 0x10,
    kClockPeriodOver = 0x20 // no further step in this period
};

struct MatchClock
{
    // Times in clock seconds, each of which lasts 50 frames.
    int periodLength = 0;
    int matchTime = 0;
    int periodTime = 0;
    int addedTime = 0;
    int framesTowardSecond = 0;

    int frame = 0; // since the match began; all time stamps in the match use this counter
    int framesThisStep = 0;
    int countedStoppageFrames = 500, freeStoppageFrames = 0;
    int countdown = 0; // in frames; set by restarts and officials

    int period = kFirstHalf;
    PeriodKind kind = PeriodKind::nextFollows;
    std::uint32_t flags = 0; // ClockFlag

    void addTo(StateHash& hash) const
    {
        hash.add(periodLength, matchTime, periodTime, addedTime, framesTowardSecond, frame, framesThisStep,
                 countedStoppageFrames, freeStoppageFrames, countdown, period, kind, flags);
    }
};

enum class MarkerPhase : std::uint8_t
{
    computerChose = 1, // the computer has chosen the receiver
    humanDrives = 2
};

// The spot a human moves to aim a restart.
struct MarkerCursor
{
    MarkerPhase phase = MarkerPhase::computerChose;
    bool driven = false;
    Vector3 point;
    ControllerRef controller;
    PlayerRef taker;
    PlayerRef receiver; // none once a human has moved the marker

    void addTo(StateHash& hash) const { hash.add(phase, driven, point, controller, taker, receiver); }
};

// A pass in flight and where it will be received.
struct ExpectedReception
{
    PlayerRef receiver; // none: nobody is expected
    int arrivalFrame = 0;
    Vector3 point;
    int recordedFrame = 0;

    void addTo(StateHash& hash) const { hash.add(receiver, arrivalFrame, point, recordedFrame); }
};

// What the cameras follow: the ball, a player or a fixed point.
struct MatchFocus
{
    PlayerRef player;             // none: the ball
    std::optional<Vector3> point; // if set, takes precedence over the player and the ball

    void addTo(StateHash& hash) const { hash.add(player, point); }
};

// What the end of a period has decided.
enum class ResultKind : std::uint8_t
{
    leaderWins = 0, // a goal ended a deciding period
    periodFollows = 1,
    matchOver = 2 // MatchState::resultTeam has won, or neither
};

struct MatchState
{
    std::array<MatchPeriod, kPeriods> periods{};
    int nextPeriod = 0;
    MatchClock clock;

    GameMode gameMode = GameMode::normal;
    MatchMode matchMode = MatchMode::ordinary;
    PracticeMode practiceMode = PracticeMode::none;
    int practicePlayers = 0, practiceComputerPlayers = 0;

    PlayState playState = PlayState::kickOff;
    PlayState previousPlayState = PlayState::kickOff;
    PlayState restartKind = PlayState::kickOff;
    PlayState endState = PlayState::fullTimeLevel;
    int playStateFrame = 0;     // of its last change
    int restartTeam = 0;        // kNeitherTeam after the last whistle
    int restartEnd = 0;         // the end that team defends
    int lastKickFrame = 0;      // of the last restart or kick
    int earliestTouchFrame = 0; // after a deflection nobody touches the ball at once
    bool oddStep = false;       // teams share their searches between even and odd steps
    std::uint32_t flags = 0;    // MatchFlag

    ResultKind resultKind = ResultKind::leaderWins;
    int resultTeam = kNeitherTeam;
    std::array<bool, 2> goalInView{};

    int lastPossessionTeam = 0;
    int possessionFrames = 0;
    int closeControlFrames = 0;
    float foulHeat = 0;
    std::array<float, 2> teamFoulHeat{};

    ControllerRef activeController;
    PlayerRef ownGoalPlayer, scorer;
    PlayerRef restartPlayer; // kicked last; he may not be first at the ball again
    PlayerRef restartTarget;
    PlayerRef preferredReceiver;
    PlayerRef lastTouch;
    PlayerRef runningPlayer; // the player whose update is running
    PlayerRef shootoutKicker, previousShootoutKicker;
    PlayerRef lastRestartTaker, penaltyTaker;
    PlayerRef ledPassReceiver;
    PlayerRef interceptedReceiver;  // whose pass the last interception search found to be cut out
    bool receptionStarting = false; // a player was sent to the ball, and his receiving task has not run yet
    bool restartWaiting = false;    // for a human to take it
    MarkerCursor marker;
    ExpectedReception expected;

    std::array<Vector3, 3> wall{}; // right end, centre, left end
    int setPlaySlot = 0;

    MatchFocus focus;

    bool isPractice() const { return practiceMode != PracticeMode::none; }

    void addTo(StateHash& hash) const
    {
        hash.add(periods, nextPeriod, clock, gameMode, matchMode, practiceMode, practicePlayers,
                 practiceComputerPlayers, playState, previousPlayState, restartKind, endState, playStateFrame,
                 restartTeam, restartEnd, lastKickFrame, earliestTouchFrame, oddStep, flags, resultKind,
                 resultTeam, goalInView, lastPossessionTeam, possessionFrames, closeControlFrames, foulHeat,
                 teamFoulHeat, activeController, ownGoalPlayer, scorer, restartPlayer, restartTarget,
                 preferredReceiver, lastTouch, runningPlayer, shootoutKicker, previousShootoutKicker,
                 lastRestartTaker, penaltyTaker, ledPassReceiver, restartWaiting, marker, expected, wall,
                 setPlaySlot, focus, interceptedReceiver, receptionStarting);
    }
};
