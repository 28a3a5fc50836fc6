// What the rest of the match asks of a goalkeeper. A shot goes through these in order: the kicker's wind-up
// warns him, the kick asks whether he saves (save_test.h) and with which move, and the ball is aimed at that
// move. His own tasks then carry the plan out (save_phase.h).
#pragma once

#include "match/core/player.h"

#include <optional>

// Reads his settings and builds his tables of moves. Call at match entry, with the animation and the pitch
// ready.
void GOALIE_init();

// Makes the keeper set himself for a shot that the kicker is winding up in that direction (in turns).
void GOALIE_warnOfShot(const MatchPlayer& kicker, MatchPlayer& keeper, float direction);
// Makes both keepers forget such a warning, because the ball has changed hands.
void GOALIE_forgetWarnings();

// How the ball's flight lies to the opposing keeper.
enum class ShotLineClass
{
    atKeeper = 0,      // within 5 degrees
    nearKeeper = 1,    // or the side has no keeper
    awayFromKeeper = 2 // by more than 20 degrees
};
ShotLineClass GOALIE_shotLineClass(const MatchPlayer& kicker);

// Cancels his plan for the previous ball. Returns true if that was the save of a shot: he is then
// wrong-footed.
bool GOALIE_dropPlan(MatchPlayer& keeper);
// Decides whether he gets to the shot that has just been struck. See CPUAI_shotSaveTest for the two values.
bool GOALIE_trySave(MatchPlayer& keeper, float power, float skillFactor);

enum class SaveOutcome
{
    saved,
    beaten,
    beatenAtPenalty
};
struct SaveContact
{
    Vector3 point;
    int frames = 0; // until the ball must be there
};
// Plans his move, and returns where the ball must be aimed for it. Returns nothing if the ball is to fly on
// as it is.
std::optional<SaveContact> GOALIE_chooseSaveMove(MatchPlayer& keeper, SaveOutcome outcome);

// Gives the keeper the ball in his hands. The caller switches him to Task::keeperWithBall.
void GOALIE_takeBallInHands(MatchPlayer& keeper);
