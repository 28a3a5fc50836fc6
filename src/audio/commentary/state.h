// What the commentary remembers of a match, grouped by the lines that write it. All lines may read all of it.
// The director (director.h) clears it at every match start, and the parts that say so at every period start.
#pragma once

#include "ai/player/tackle/tackle_events.h"
#include "audio/commentary/masks.h"
#include "audio/commentary/passes.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"

// The frame of something that later lines refer back to. Unset until it has happened.
class FrameMark
{
public:
    void set() { m_frame = match().state.clock.frame; }
    void clear() { m_frame = kNever; }
    bool isSet() const { return m_frame != kNever; }
    // Tells whether it happened less than so many frames ago.
    bool isWithin(int frames) const { return isSet() && match().state.clock.frame - m_frame < frames; }

private:
    static constexpr int kNever = -1;

    int m_frame = kNever;
};

// --- players and teams (tallies.h)

struct PlayerTally
{
    int goals = 0, misses = 0, saved = 0; // his attempts, by how they ended
    bool cameOn = false;                  // as a substitute

    int attempts() const { return goals + misses + saved; }
};

struct TeamTally
{
    int left = 0, leftSinceReport = 0; // players who left the pitch by a substitution
    int restarts = 0;                  // of the other side's attacks that ended at this side's goal
    int sentOff = 0, secondYellows = 0, booked = 0, penaltiesCaused = 0;
    int penaltyGoals = 0;
    std::array<PlayerTally, TeamSheet::kPlayers> players{}; // by place in the team sheet
};

// --- the run of play (run_of_play.h)

// What has led to the present attack. Lines about a chance say so.
struct AttackSequence
{
    static constexpr int kFreshRun = 200,
                         kFreshKick = 250; // frames in which lines about a chance mention them

    FrameMark clearRun; // the holder had only the keeper and nobody near ahead of him
    FrameMark alone;    // nobody at all was near him
    FrameMark beatMan;  // by a skill move
    FrameMark roundedKeeper;
    FrameMark cornerReceived, freeKickReceived, throwInReceived; // in the attacking third
    FrameMark keepersKickWon; // a forward got hold of the other keeper's kick
};

struct PossessionMemory
{
    PlayerRef owner; // the last holder that was seen
    bool ownerAnnounced = false;
    PlayerRef runner; // the player whose run the lines follow
    PlayerRef passReceiver;
    float ownerZ = 0; // where the owner got the ball, or 0
    Third third = Third::attacking;
    int thirdFrames = 0;        // in which the side has kept the ball in that third
    int looseBefore = 0;        // frames in which the ball lay loose before the owner got it
    int streak = 0, passes = 0; // forward and other passes in a row
    FrameMark streakMark;
    FrameMark longPass; // a long pass has arrived
    FrameMark barHit, postHit;
    FrameMark lastAttempt;
    int lastAttemptTeam = kNeitherTeam;
    PlayerRef robbedKeeper, wonTackle; // players who took the ball off a keeper, or off somebody upfield
    bool chestControl = false;         // the ball was last received above the thigh
    AttackSequence sequence;
};

// The player on the ball and what has been said of his run.
struct Carrier
{
    PlayerRef player, previous;
    int frames = 0;
    int startZ = 0;
    float lastZ = 0;
    int wingZ = 0; // where he went wide on the +x side; 0 while he is not there
    bool atTouchLine = false;
    int slowFrames = 0;
    int looseFrames = 0; // without a holder
    Third third = Third::attacking;
    int thirdFrames = 0;
    std::uint32_t saidKind = 0, saidPlace = 0; // of SpeechEvent::run
    PlayerRef dribbler, longRunner, skillPlayer, breakPlayer, lastRunner;
    // What is said at most once in a run.
    bool saidBeatenMan = false, saidBreak = false, saidDeepRun = false, saidPass = false,
         saidMidfieldRun = false, saidLongPossession = false, saidLongRun = false;
};

// What a player on the ball does with his opponents (passes.h).
struct Dribble
{
    PlayerRef player;
    PlayerRef defender; // whom he runs at
    FrameMark watched;
    SkillMove move = SkillMove::none; // seen then
    float lastZ = 0;
    PlayerRef loneRunner; // called last because he had one opponent ahead
    bool saidKeeperLeavesBox = false, saidRunAside = false;
};

// The names that were spoken. They depend on the stream's timing: nothing that plays a part in the match may
// read them.
struct NamedPlayers
{
    PlayerRef current, previous, queued;
    bool currentExcited = false, queuedExcited = false;
    FrameMark lastName;
};

// --- kicks (kicks.h)

enum class KickWay : std::uint8_t
{
    towardsNegative, // z
    towardsPositive,
    neither
};

struct KickMemory
{
    PlayerRef lastKicker, previousKicker;
    Vector3 position;                       // of the last kicker at his kick
    std::uint32_t kind = 0;                 // KickKind and TouchFlag (ai/player/receive/touch.h)
    std::uint32_t shot = 0;                 // ShotEventFlag and ShotLineFlag of a shot
    std::uint32_t lastShot = 0;             // the same, kept until the next shot
    KickWay previousWay = KickWay::neither; // in which the ball came to the last kicker
    FrameMark header;
    bool saidClearanceAside = false;
    FrameMark passLine; // the last line about a pass or an interception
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
    bool hadBall = false;     // the challenged player
    bool unavailable = false; // he was hurt or about to leave
    bool decided = false;     // the referee has judged it
};

struct ChallengeMemory
{
    Challenge last;
    bool foulCalled = false; // since the last restart was taken
    int heavy = 0, injuries = 0;
    FrameMark lastChallenge, lastLine;
    bool cardPending = false; // the card is told when play restarts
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
    int leavingPlace = 0; // on his team's sheet; his substitute has his place on the pitch by now
    LeavingKind leavingKind = LeavingKind::other;
    PlayerRef injured;      // the player who was hurt last
    int injurySeverity = 0; // 1..4
    bool throwInIntoGoal = false;
    bool saidFirstCorner = false;
    int announcedShootoutKick = 0;
    std::optional<int> scoreSummaryFrame; // when it is due
    int reminderSeconds = 0;              // match seconds of the last mention of the score
    FrameMark reminder;
    FrameMark closingLine; // of this period
    bool addedTimeOfSecondHalf = false;
};

// --- chances and saves

struct ChanceMemory
{
    int missStreak = 0; // of one side
    int missTeam = kNeitherTeam;
    int savesInARow = 0;
    std::array<int, 2> shotsStopped{}; // by each side's keeper, also those that would have missed
    bool looseAfterSave = false;
    bool saidSaveAside = false;
    bool nearMissShown = false; // the flow is about to show the chance that was missed
};

// --- goals and the match's story

// How the last decisive moment came.
enum class Decider : std::uint8_t
{
    none,
    goal,
    save,
    miss
};

struct GoalMemory
{
    int team = kNeitherTeam;        // that scored; neither once play has been resumed
    int summaryTeam = kNeitherTeam; // the same until the next goal
    PlayerRef lastScorer;           // none after an own goal
    bool ownGoal = false;
    int matchTime = 0; // in clock seconds
    // What goal_call.cpp says of the last goal while it is replayed.
    bool called = false, calledOwnGoal = false;
    MaskSet moment;
};

// Teams that the story of the match is told about; kNeitherTeam for none.
struct MatchStory
{
    int biggestMargin = 0;
    int heavyDeficitTeam = kNeitherTeam; // far behind at half-time, after at least seven goals of the other
    int earlyOpenerTeam = kNeitherTeam;
    // Teams that went one goal ahead: late, with fewer or more players, by a penalty, by an own goal.
    int lateGoalTeam = kNeitherTeam, shortHandedGoalTeam = kNeitherTeam, extraManGoalTeam = kNeitherTeam,
        penaltyGoalTeam = kNeitherTeam, ownGoalLeadTeam = kNeitherTeam;
    Decider decider = Decider::none;
    bool saidFinalLine = false; // about a final that is decided
    bool saidMatchEnd = false;
    bool saidIntroduction = false;
    bool saidComfortableLead = false, saidStarPasser = false;
    FrameMark starRemark; // about what a star player is known for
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
