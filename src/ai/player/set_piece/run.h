// The runners of a set play and their markers (Task::setPlayRun). Pairs that are not chosen play their
// rehearsed runs as decoys. The chosen pair either runs and feints (run_modes.cpp, contest.cpp) or, if the
// rehearsed move stays on its spot, jostles (box_duel.cpp, box_contact.cpp); its winner plays the ball
// (finish.cpp).
//
// Angles are turns. Frames are those of the match unless they are called a delay or a number of frames.
#pragma once

#include "ai/player/set_piece/roles.h"
#include "anim/node/move_plan.h"

enum class RunVariant : std::uint8_t
{
    jumpHeader,
    midHeader,
    lowFinish,
    count
};

enum class RunMode : std::uint8_t
{
    charge,   // a person runs at his marker
    steered,  // by the stick, or on a sidestep
    computer, // waits for the moment to start
    marking,
    approach,     // the computer's run up to the marker
    duel,         // a feint, and what comes of it
    heldUp,       // his way to the ball begins when his present move ends
    waitForBall,  // he is on his way to the ball
    chooseFinish, // he is playing the finish, which can still change its direction
    finish,
    over
};

enum class DuelState : std::uint8_t
{
    approach,
    stand,
    jostle,
    push,
    waitForBall,
    jump,
    contest,
    out
};

// Where the computer plays the ball.
enum class FinishChoice : std::uint8_t
{
    overBar,
    wide,
    atMarker,
    insidePost,
    overOwnBar,
    behindForCorner,
    toWing,
    upField
};

// What comes of a feint, from the worst for the runner to the best.
enum class FeintOutcome : std::uint8_t
{
    noContest = 1,
    markerAhead,
    open,
    runnerAhead
};

// The player's stride before his mode's step. His moves are planned from here.
struct RunSnapshot
{
    Animation::LocomotionState stride;
    Vector3 position;
    int frame = 0;
};

struct SetPlayRun
{
    PlayerRef partner;
    bool defender = false;
    bool moves = false;   // the rehearsed move leaves its spot
    bool engaged = false; // he is the chosen receiver or his marker
    RunVariant variant = RunVariant::jumpHeader;
    Vector3 endPoint;     // of the attacker's rehearsed move
    Vector3 contactPoint; // where the ball is going to be met

    TimedMove timing;
    int timedFrame = 0, kickFrame = 0, arrivalFrame = 0;
    int endFrame = 0; // of the move that he is playing

    // The computer's character in this play.
    float aggression = 0, accuracy = 0;
    bool cautious = false;
    int style = 0; // 0 to 3: which outcome of a feint he goes for
    FinishChoice finishChoice = FinishChoice::overBar;

    ScratchOptional<float> aim;
    bool winner = false, decided = false, pushedOff = false, mistimed = false, struck = false;
    bool noContest = false; // his feint has settled nothing, and the keeper may come for the cross
    bool stolen = false;    // he has taken the ball from a favoured opponent who had no aim

    // A running pair.
    RunMode mode = RunMode::computer;
    RunSnapshot snapshot;
    Vector3 target;          // of a sidestep, or of his way to the ball
    int restFrames = 0;      // until the next sidestep
    float runAngle = 0;      // the way that he wants to take past his opponent, or wants to close
    bool runnerAway = false; // the runner has got away from his marker, by this player's own test
    bool feinted = false;
    int duelFrame = 0; // in which the feint shows what it was

    // A jostling pair.
    DuelState duelState = DuelState::stand;
    Vector3 duelPosition; // where he is, or where his push will leave him
    float balance = 0;    // 0 to 10; the pair's add up to 10
    float jostleBonus = 0;
    int pushTimer = 0, framesSincePush = 0;
    bool hasPushed = false;
    ScratchOptional<float> shoveAngle; // of a shove that waits for the timer
    std::uint32_t duelMove = 0;
    bool mirrored = false;
    int readyFrame = 0, moveFrame = 0;
};

inline SetPlayRun& SETPIECE_runOf(MatchPlayer& player)
{
    return AITASK_data<SetPlayRun>(player);
}

inline constexpr float kFeintDistance = 96; // from the marker
inline constexpr std::string_view kMarkingGroup = "PLAYER_MARKING_MG";

// Returns the follow-up that calls `done` with this player when his present node ends, if he is still in the
// set play.
template<void (*done)(MatchPlayer&)>
Animation::FollowUp SETPIECE_whenDone(const MatchPlayer& player)
{
    const auto call = [](Animation::Actor&, Animation::NodeChange&, int number)
    {
        if (const PlayerRef runner = PlayerRef::fromNumber(number); runner->task == Task::setPlayRun)
            done(*runner);
    };
    return {call, PlayerRef(player).number()};
}

// --- For the set-up and the taker

void SETPIECE_setRunVariant(RunVariant variant);
// Makes the runner and his marker the pair that gets the ball, and returns where they will meet it.
Vector3 SETPIECE_engageRunner(MatchPlayer& runner);
// Returns the frames of a cross's flight.
int SETPIECE_crossFrames(Vector3 from, Vector3 to);
// Just before the kick: lets the pair fit the point and the frames to its moves.
void SETPIECE_runnerTarget(MatchPlayer& runner, Vector3& point, int& frames);
// Just after the kick. Returns false if the pair is not going to meet the ball.
bool SETPIECE_runnerReceive(MatchPlayer& runner, Vector3 point, int frames);

// --- For both kinds of pair. A runner whose marker is missing plays alone.

float SETPIECE_runSpeed(const MatchPlayer& player);
std::string_view SETPIECE_standGroup(const SetPlayRun& run);
bool SETPIECE_isStanding(MatchPlayer& player); // in that group
void SETPIECE_endRun(MatchPlayer& player);
// Returns the player's aim: by the stick, or by the computer's finish choice. Without the stick, a person's
// runner aims at the goal, and his marker may have no aim.
std::optional<float> SETPIECE_finishAim(MatchPlayer& player);
// Plays a move and slides the player so that he starts it at `start`, as far as `frames` allow. Returns false
// if he is too far away.
bool SETPIECE_playFrom(MatchPlayer& player, const Animation::Sequence& move, Vector3 start, float facing,
                       int frames, Animation::Playback playback);
// Plays the ball along the player's aim, unless the finish is mistimed or somebody has got there first.
void SETPIECE_strike(MatchPlayer& player);

// --- A running pair

void SETPIECE_snapshotActor(MatchPlayer& player);
void SETPIECE_stepRunMode(MatchPlayer& player);
// Returns the frames that he needs from the point until he meets the ball.
int SETPIECE_framesToFinish(MatchPlayer& player, Vector3 from);
const Animation::Sequence* SETPIECE_finishMove(const SetPlayRun& run);

// The runner's way past his marker (finishing_run.cpp).

// Returns the last frame in which he can begin a run at the marker, a feint and the way to the ball, and
// still meet it. Returns nothing if no run can be planned.
std::optional<int> SETPLAY_planFinishingRun(MatchPlayer& runner);
// Starts the run at the marker. Returns false if there is no room for one.
bool SETPLAY_buildRunMove(MatchPlayer& runner);
// Tells whether there is time for the feint that follows it.
bool SETPIECE_feintFits(MatchPlayer& runner);
void SETPIECE_startFeint(MatchPlayer& runner);
void SETPIECE_duelStep(MatchPlayer& player);

// The way to the ball (contest.cpp).

// Returns the one who is favoured when neither has got away from the other.
MatchPlayer& SETPIECE_contestWinner(MatchPlayer& player);
// Sends the favoured player and his opponent to the ball, each at the end of the move that he is playing.
void SETPIECE_startContest(MatchPlayer& favoured);
// Ends the pair's part in the play that many frames from now. The ball is left to open play.
void SETPIECE_endContest(MatchPlayer& loser, int delay);
void SETPIECE_waitForBall(MatchPlayer& player);
void SETPIECE_chooseFinish(MatchPlayer& winner);
// What SETPIECE_runnerTarget and SETPIECE_runnerReceive do for a running pair.
void SETPIECE_contestTiming(MatchPlayer& runner, int frames);
void SETPIECE_contestReceive(MatchPlayer& runner, Vector3 point, int frames);
// Draws whether the defending keeper may come for the cross.
void SETPIECE_keeperReacts(MatchPlayer& runner);

// --- A jostling pair

void SETPLAY_updateDuel(MatchPlayer& player);
void SETPLAY_setUpPairMoves(MatchPlayer& member, Vector3& point, int& frames);
void SETPLAY_startContestPlay(MatchPlayer& winner);
void SETPLAY_playContest(MatchPlayer& winner);
