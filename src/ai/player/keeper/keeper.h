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
