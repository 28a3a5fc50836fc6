// The goalkeeper's tables of moves, built at match entry from the bank (content/motion/saves.moves). All
// their figures are those that forge has measured in the clips. Points are in the axes of a move's start: x
// to the keeper's left, z ahead, y the height of the ball's lowest point.
#pragma once

#include "ai/player/keeper/keeper_state.h"
#include "anim/bank/bank.h"

#include <vector>

// How the keeper stopped the ball, for commentary and sound: PlayEvent::subKind of GameEvent::keeperContest.
enum class StopKind : std::uint8_t
{
    tippedOver = 0,
    punched = 1,
    caughtHigh = 2,
    flapped = 3,
    caught = 4,
    parried = 5,
    withLeg = 6,
    atTheFeet = 8, // of an opponent, in a tackle
    smothered = 9,
    withFeet = 10,
    pickedUp = 11,
    missed = 13
};

// How good the save of a shot was: PlayEvent::value of the same event.
enum class SaveQuality : std::uint8_t
{
    easy,
    good,
    great
};

// How a move leaves the keeper.
enum class LyingSide : std::uint8_t
{
    standing,
    left,
    right,
    allFours
};

// The flags of interceptions and pick-ups.
enum FreeSaveFlag : std::uint32_t
{
    kFreeSaveHands = 0x01,
    kFreeSaveContested = 0x04,   // only when an opponent is about to reach the ball
    kFreeSaveUncontested = 0x08, // only when none is
    kFreeSavePunch = 0x10,
    kFreeSaveFlap = 0x20,
    kFreeSaveReversed = 0x40 // played with his back to the direction in which he has come
};

struct KeeperMove
{
    const Animation::Sequence* sequence = nullptr;
    Vector3 contact;    // where the ball is met or, in a miss, where it passes
    Vector3 end;        // where the move leaves the keeper
    int leadFrames = 0; // until the contact; of a preparatory step, its length
    int getUpFrame = 0; // 0: the move runs to its end
    SaveKind kind = SaveKind::missed;
    StopKind stopKind = StopKind::missed;
    LyingSide lyingSide = LyingSide::standing;
};

// A way to save a shot: a move, with or without a step before it.
struct SaveRecord
{
    Vector3 contact, end;
    std::int16_t move = -1, preMove = -1; // indices into KeeperMoves::all
    std::int16_t leadFrames = 0;          // of both together
    std::uint8_t directionMask = 0;       // the StepDirection bits from which a fast keeper can start it
};

struct FreeSaveRow
{
    int move = 0;
    std::uint32_t flags = 0; // FreeSaveFlag
};

enum class NoChanceDive : std::uint8_t
{
    beatenOverhead,
    runningOut,
    steppingAcross,
    rooted,
    low,
    high,
    watchesOver,
    flinches,
    count
};
struct NoChanceRecord
{
    std::array<int, 2> moves = {-1, -1}; // to the left and to the right
    std::array<int, 2> delays{};         // frames
};

struct KeeperMoves
{
    static constexpr int kFrames = 80, kShotKinds = 3;

    std::vector<KeeperMove> all;
    // By the frames until the contact, and by SaveKind: catches, parries, misses.
    std::array<std::array<std::vector<SaveRecord>, kShotKinds>, kFrames> library;
    std::vector<FreeSaveRow> freeSaves;
    std::vector<int> pickUps;
    std::array<NoChanceRecord, std::size_t(NoChanceDive::count)> noChance;
};

// Moves that the bank lacks, or that do not meet the ball, are left out of the tables.
void GOALIE_buildMoveTables(const Animation::SequenceBank& bank);
const KeeperMoves& GOALIE_moves();
