// What the commentary remembers about a match. Each group of structs belongs to the source file that writes
// it; all files may read everything. The director (director.h) clears it when a match begins, and some parts
// at the beginning of each period.
#pragma once

#include "ai/player/tackle/tackle_events.h"
#include "audio/commentary/masks.h"
#include "audio/commentary/passes.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"

// The time (frame) of an event that later lines refer to. It isn't set until the event has happened.
class FrameMark
{
public:
    void set() { m_frame = match().state.clock.frame; }
    void clear() { m_frame = kNever; }
    bool isSet() const { return m_frame != kNever; }
    // Returns whether the event happened less than this number of frames ago.
    bool isWithin(int frames) const { return isSet() && match().state.clock.frame - m_frame < frames; }

private:
    static constexpr int kNever = -1;

    int m_frame = kNever;
};

// --- players and teams (tallies.h)

struct PlayerTally
{
    int goals = 0, misses = 0, saved = 0; // his attempts, by how they ended
    bool cameOn = false;                  // whether he came on as a substitute

    int attempts() const { return goals + misses + saved; }
};

struct TeamTally
{
    int left = 0, leftSinceReport = 0; // players who were substituted
    int penaltiesCaused = 0, penaltyGoals = 0;
    std::array<PlayerTally, TeamSheet::kPlayers> players{}; // by place in the team sheet
};

// --- the run of play (run_of_play.h)

// What has led to the present attack. Lines about a chance mention it.
struct AttackSequence
{
    static constexpr int kFreshRun = 200,
                         kFreshKick = 250; // the number of frames for which lines mention it

    FrameMark clearRun; // the player with the ball had only the keeper ahead and no opponent near him
    FrameMark alone;    // no opponent at all was near him
    FrameMark beatMan;  // he got past an opponent by a skill move
    FrameMark roundedKeeper;
    // The ball from this restart was received in the attacking third.
    FrameMark cornerReceived, freeKickReceived, throwInReceived;
    FrameMark keepersKickWon; // a forward got the ball from a kick of the opponents' keeper
};

struct PossessionMemory
{
    PlayerRef owner; // the last player who had the ball
    bool ownerAnnounced = false;
    PlayerRef runner; // the player whose run is being described
    PlayerRef passReceiver;
    float ownerZ = 0; // z where the owner got the ball, or 0
    Third third = Third::attacking;
    int thirdFrames = 0;        // number of frames for which the side has kept the ball in this third
    int looseBefore = 0;        // number of frames for which nobody had the ball before the owner got it
    int streak = 0, passes = 0; // number of consecutive forward passes, and of other passes
    FrameMark streakMark;
    FrameMark longPass; // when a long pass arrived
    FrameMark barHit, postHit;
    FrameMark lastAttempt;
    int lastAttemptTeam = kNeitherTeam;
    // Players who won the ball from a keeper, or from a player far up the pitch.
    PlayerRef robbedKeeper, wonTackle;
    bool chestControl = false; // whether the ball was last received above the thigh
    AttackSequence sequence;
};

// The player with the ball, and what has been said about his run.
struct Carrier
{
    PlayerRef player, previous;
    int frames = 0;
    int startZ = 0;
    float lastZ = 0;
    int wingZ = 0; // z where he reached the wing on the +x side; 0 while he isn't there
    bool atTouchLine = false;
    int slowFrames = 0;
    int looseFrames = 0; // number of frames without a player on the ball
    Third third = Third::attacking;
    int thirdFrames = 0;
    std::uint32_t saidKind = 0, saidPlace = 0; // the last values used for SpeechEvent::run
    PlayerRef dribbler, longRunner, skillPlayer, breakPlayer, lastRunner;
    // Lines that are spoken at most once in a run:
    bool saidBeatenMan = false, saidBreak = false, saidDeepRun = false, saidPass = false,
         saidMidfieldRun = false, saidLongPossession = false, saidLongRun = false;
};

// How a player with the ball deals with his opponents (passes.h).
struct Dribble
{
    PlayerRef player;
    PlayerRef defender; // the opponent towards whom he runs
    FrameMark watched;
    SkillMove move = SkillMove::none; // the last skill move that was seen
    float lastZ = 0;
    PlayerRef loneRunner; // the last player who was named because he had only one opponent ahead
    bool saidKeeperLeavesBox = false, saidRunAside = false;
};

// The names that were spoken. These depend on the sound, so nothing that influences the match may read them.
struct NamedPlayers
{
    PlayerRef current, previous, queued;
    bool currentExcited = false, queuedExcited = false;
    FrameMark lastName, lastRequest;
};

// --- kicks (kicks.h)

enum class KickWay : std::uint8_t
{
    towardsNegative, // towards negative z
    towardsPositive,
    neither
};

struct KickMemory
{
    PlayerRef lastKicker, previousKicker;
    Vector3 position;                       // where the last kicker stood
    std::uint32_t kind = 0;                 // KickKind and TouchFlag (ai/player/receive/touch.h)
    std::uint32_t shot = 0;                 // if it was a shot: its ShotEventFlag and ShotLineFlag
    std::uint32_t lastShot = 0;             // the same, kept until the next shot
    KickWay previousWay = KickWay::neither; // the direction in which the ball had come to the last kicker
    FrameMark header;
    bool saidClearanceAside = false;
    FrameMark passLine; // when the last line about a pass or an interception was spoken
};

// --- challenges (challenges.h)

struct Challenge
{
    PlayerRef challenger, challenged;
    TackleStyle style = TackleStyle::standing;
    KnockDown severity = KnockDown::none;
    TackleOutcome result{}; // none yet
    CardShown card{};       // none yet
    bool fromBehind = false;
    bool hadBall = false;     // whether the challenged player had the ball
    bool unavailable = false; // whether he was injured or about to leave the pitch
    bool decided = false;     // whether the referee has judged the challenge
};

struct ChallengeMemory
{
    Challenge last;
    bool foulCalled = false; // whether a foul was given since the last restart
    int heavy = 0, injuries = 0;
    FrameMark lastChallenge, lastLine;
    bool cardPending = false; // whether the card still has to be mentioned, when play restarts
    bool toldFirstHalfHighlights = false, toldMatchHighlights = false;
};

// --- stoppages and the clock (stoppages.h)

enum class LeavingKind : std::uint8_t
{
    booked,
    unfit,
    keeper,
    other
};

struct StoppageMemory
{
    PlayerRef leaving;
    int leavingPlace = 0; // his place in the team sheet; on the pitch, the substitute already has his place
    LeavingKind leavingKind = LeavingKind::other;
    PlayerRef injured;      // the player who was hurt last
    int injurySeverity = 0; // 1..4
    bool throwInIntoGoal = false;
    bool saidFirstCorner = false;
    int announcedShootoutKick = 0;
    std::optional<int> scoreSummaryFrame; // when it will be spoken
    int reminderSeconds = 0;              // match time when the score was last mentioned, in seconds
    FrameMark reminder;
    FrameMark closingLine; // when a line about this period's end was spoken
    bool addedTimeOfSecondHalf = false;
};

// --- chances and saves

struct ChanceMemory
{
    int missStreak = 0; // consecutive misses by the same side
    int missTeam = kNeitherTeam;
    int savesInARow = 0;
    // Shots that each keeper has stopped, including those that would have missed.
    std::array<int, 2> shotsStopped{};
    bool looseAfterSave = false;
    bool saidSaveAside = false;
    bool nearMissShown = false; // whether a close-up or replay of the missed chance is about to be shown
};

// --- goals and the match's story

// What the last decisive event was.
enum class Decider : std::uint8_t
{
    none,
    goal,
    save,
    miss
};

struct GoalMemory
{
    int team = kNeitherTeam;        // the team that scored last; kNeitherTeam after play has been resumed
    int summaryTeam = kNeitherTeam; // the same, but kept until the next goal
    PlayerRef lastScorer;           // none after an own goal
    bool ownGoal = false;
    int matchTime = 0; // in clock seconds
    // What goal_call.cpp has already said about the last goal.
    bool called = false, calledOwnGoal = false;
    MaskSet moment;
};

// Facts for the summary of the match; a team is kNeitherTeam if the fact applies to neither.
struct MatchStory
{
    int biggestMargin = 0;
    // A team that was far behind at half-time, with at least seven goals against it.
    int heavyDeficitTeam = kNeitherTeam;
    int earlyOpenerTeam = kNeitherTeam;
    // Teams that took the lead by one goal: late in the match, with fewer or with more players than the
    // opponents, by a penalty, or by an own goal.
    int lateGoalTeam = kNeitherTeam, shortHandedGoalTeam = kNeitherTeam, extraManGoalTeam = kNeitherTeam,
        penaltyGoalTeam = kNeitherTeam, ownGoalLeadTeam = kNeitherTeam;
    Decider decider = Decider::none;
    bool saidFinalLine = false; // whether a line about a decided final was spoken
    bool saidMatchEnd = false;
    bool saidIntroduction = false;
    bool saidComfortableLead = false, saidStarPasser = false;
    FrameMark starRemark; // when a line about a star player's strength was spoken
};

struct CommentaryState
{
    std::array<TeamTally, 2> tallies;
    std::array<int, 2> playersAtKickOff{};
    PossessionMemory possession;
    Carrier carrier;
    Dribble dribble;
    NamedPlayers names;
    KickMemory kicks;
    ChallengeMemory challenges;
    StoppageMemory stoppages;
    ChanceMemory chances;
    GoalMemory goal;
    MatchStory story;
};

CommentaryState& commentary();
