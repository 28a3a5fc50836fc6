// What a goalkeeper does about shots.
#pragma once

#include "match/core/player.h"

#include <optional>

// Whether he gets to the shot that was just struck; the two values come from the kick.
bool GOALIE_trySave(MatchPlayer& keeper, float pace, float skill);

enum class SaveOutcome
{
    saved,
    beaten,
    beatenAtPenalty
};
struct SaveContact
{
    Vector3 point;
    int frames = 0; // until he is there
};
// Plans his move; nothing when it does not take him to the ball.
std::optional<SaveContact> GOALIE_chooseSaveMove(MatchPlayer& keeper, SaveOutcome outcome, bool highBall);

bool GOALIE_isSteered(const MatchPlayer& keeper);
bool GOALIE_dropPlan(MatchPlayer& keeper); // true when he had planned a save
void GOALIE_logPossession(const MatchPlayer& player);
void GOALIE_logGoal();
void GOALIE_logStoppage();
void GOALIE_forgetWarnings(); // of shots, in both goals: the ball has changed hands

// Makes the keeper set himself for a shot that the kicker is winding up in that direction (in turns).
void GOALIE_warnOfShot(const MatchPlayer& kicker, MatchPlayer& keeper, float direction);

// How the ball's flight lies to the opposing keeper.
enum class ShotLineClass
{
    atKeeper = 0,      // within 5 degrees
    nearKeeper = 1,    // or the side has no keeper
    awayFromKeeper = 2 // by more than 20 degrees
};
ShotLineClass GOALIE_shotLineClass(const MatchPlayer& kicker);

// Gives the keeper the ball in his hands. The caller switches him to Task::keeperWithBall.
void GOALIE_takeBallInHands(MatchPlayer& keeper);
