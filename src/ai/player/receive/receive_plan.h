// What the reception task keeps for its player, and what other code may ask and tell it. For a player in
// another task the functions do nothing and return false, 0 or nothing.
//
// Frames are those of the match clock, directions are headings in turns, speeds are units per frame.
#pragma once

#include "ai/player/receive/feints.h"
#include "match/core/player.h"

// The speed of a dribbler who does not sprint.
inline constexpr float kDribbleJogSpeed = 5.5f;
// A person who asks for a diving header this many frames before its move is due, or more, misses the ball.
inline constexpr int kTooEarlyForHeader = 10;

// The steps of the task.
enum class ReceiveStep
{
    runToBall,
    waitForMove, // until ReceivePlan::waitFrame, while a targeted move brings him to his spot
    dribble,
    kickRunning, // the ball is struck at ReceivePlan::touchFrame
    contestStarts,
    contest,         // two players jostle under a high ball
    trapStand,       // he stands and waits for a ball in the air
    groundTrapStand, // or for a rolling one
    kickChosen,      // the kicking move starts at ReceivePlan::touchFrame
    headerChosen
};

// The values are those that GameEvent::kickMade reports.
enum class KickKind : std::uint8_t
{
    none = 0,
    lofted = 1,
    groundPass = 2,
    shot = 4
};

// Where a pass meets its receiver.
enum class ReceiverMode : std::uint8_t
{
    none,
    lead, // in the space ahead of him
    toFeet,
    decide // whichever of the two is safer
};
enum class LeadForcing : std::uint8_t
{
    none,
    lead,
    toFeet
};

// What a lofted kick asks of its receiver.
enum class CrossKind : std::uint8_t
{
    plain,
    divingHeader,
    overheadKick
};

// Names an item of the match's bank of moves without its address. All zero is none.
class MoveRef
{
public:
    MoveRef() = default;
    MoveRef(const Animation::BankItem* item) : m_idPlusOne(item ? item->id + 1 : 0) {}
    const Animation::BankItem* get() const;
    explicit operator bool() const { return m_idPlusOne != 0; }

private:
    std::uint32_t m_idPlusOne = 0;
};

// The kick that a kick starter has asked for.
struct KickPlan
{
    bool planned = false;
    bool started = false; // a move has been found for it, and the plan is final
    int planFrame = 0;
    KickKind kind = KickKind::none;
    Vector3 target;
    int frames = 0; // of the flight to the target
    float direction = 0;
    float loft = 0; // the power of a shot
    float curl = 0; // the spin of a lofted kick; of a shot only the sign counts
    PlayerRef receiver;
    ReceiverMode mode = ReceiverMode::none;
    LeadForcing forcing = LeadForcing::none;
    CrossKind crossKind = CrossKind::plain;
    bool intoRun = false;           // a lofted kick is aimed ahead of its receiver
    bool receiverUnplanned = false; // nobody's way to the pass could be planned before the kick
    bool deflected = false;         // the ball is headed or volleyed on, and leaves as it bounces off
};

// The move with which a player who waits for the ball will kick it.
struct ChosenKickMove
{
    MoveRef item;        // a sequence, or a list of sets by the ball's height
    float direction = 0; // chooses the set
    bool mirror = false;
};

// The layout of the reception task's scratch block.
struct ReceivePlan
{
    int kickCount = 0; // the ball's, when he last knew its path; another one ends the task
    int entryFrame = 0;
    int touchCount = 0; // in this possession

    // What he wants to do with the ball.
    bool sprint = false;
    bool onCourse = false; // a human steers at the ball; a computer player goes to meet it
    float wantedFacing = 0, wantedSpeed = 0;

    // Where and when he meets the ball.
    int arrivalFrame = 0; // as announced, once the ball is on its way
    Vector3 arrivalPoint;
    bool awaitsKick = false; // the pass that he is planned for has not been played yet
    int meetFrame = 0;       // as planned with the passer
    Vector3 meetPoint;
    float standFacing = 0; // in which his trap or kick starts there
    MoveRef trapMove;
    float incomingSpeed = 0; // of the ball before his first touch, and the flags of its kick
    std::uint32_t incomingFlags = 0;
    int waitFrame = 0;
    ReceiveStep afterWait = ReceiveStep::runToBall;
    int touchFrame = 0; // at which the trap or kick starts; once it runs, at which it meets the ball

    KickPlan kick;
    ChosenKickMove kickMove;
    MoveRef touchSequence;                   // of the kick that is running
    bool missesBall = false;                 // he plays the move, but the task ends as it starts
    CrossKind headerKind = CrossKind::plain; // what the passer has asked of him
    int autoShotFrame = 0;

    // Dribbling.
    bool turnMode = false; // he leans into an opponent
    int turnSide = 0;
    float turnValue = 0;
    FeintRecord feint{};
    bool touchPointValid = false;
    Vector3 touchPoint;       // of the first touch of a move with two
    int kickMoveEndFrame = 0; // of the feint that he plays
    int nextTouchFrame = 0;   // before it he cannot play the ball away

    // A duel under a high ball.
    PlayerRef contestPartner;
    bool contestFirst = false; // he is the challenger
    bool contestMirror = false;
};

// Return the player's plan, or null when he is in another task.
inline ReceivePlan* AI_receivePlan(MatchPlayer& player)
{
    return player.task == Task::receiveBall ? &AITASK_data<ReceivePlan>(player) : nullptr;
}
inline const ReceivePlan* AI_receivePlan(const MatchPlayer& player)
{
    return player.task == Task::receiveBall ? &player.taskScratch.as<ReceivePlan>() : nullptr;
}

// A kick whose move is running.
struct PlannedTouch
{
    int frame; // at which the ball is struck
    float direction;
    KickKind kind;
};
std::optional<PlannedTouch> AI_plannedTouch(const MatchPlayer& player);
bool AI_isTouchPlanned(const MatchPlayer& player);
// Tells whether the player is locked in a jostle for the ball, on either side of it.
bool AI_isTurning(const MatchPlayer& player);
// Returns whether somebody else kicked the ball in the previous frame.
bool AI_wasKickedByAnother(const MatchPlayer& player);
bool AI_isReceiverSprinting(const MatchPlayer& player);
// Returns whether the player, at this point and running this way, should leave the ball alone.
bool AI_isDangerousBall(const MatchPlayer& player, Vector3 position, float moveDirection);

// Reports where the first touch of a move with two touches meets the ball; nothing for any other move.
void AI_setReceiveTarget(MatchPlayer& player, std::optional<Vector3> point);
// The frame before which the player cannot play the ball away.
int AI_getReceiveValue(const MatchPlayer& player);
void AI_setReceiveValue(MatchPlayer& player, int frame);
