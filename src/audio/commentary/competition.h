// Describes what the match means in its competition, and speaks the introduction before the kick-off.
#pragma once

#include "audio/commentary/masks.h"

enum class CompetitionStage : std::uint8_t
{
    friendly, // also if there is no competition
    league,   // also a group
    knockout
};
CompetitionStage COMMENTARY_getCompetitionKind();
bool COMMENTARY_isFollowed(int team); // whether people play this team in the competition

// Returns whether the match belongs to the championship (OPTIONS/COMPTYPE).
bool COMMENTARY_isChampionship();
// The values of OPTIONS/ROUNDTYPE.
enum class RoundType : std::uint8_t
{
    preliminary = 0,
    group = 1,
    secondGroup = 2,
    thirdGroup = 3,
    playOffs = 4, // in a user's tournament: the first round of 32 teams
    lastSixteen = 5,
    quarterFinal = 6,
    semiFinal = 7,
    final = 8
};
RoundType COMMENTARY_getRound();
bool COMMENTARY_isGroupRound(); // the first three kinds of groups, in a knockout competition
// The values of OPTIONS/LEG.
enum class Leg : std::uint8_t
{
    first = 0,
    second = 1,
    third = 2, // in a final over three matches
    single = 3
};
Leg COMMENTARY_getLeg();

// Masks about the team that the commentary follows; 0 where they don't apply.
std::uint32_t COMMENTARY_roundMask();
std::uint32_t COMMENTARY_seasonProgressMask();
std::uint32_t COMMENTARY_competitionKindMask();
std::uint32_t COMMENTARY_tieStatusMask();
std::uint32_t COMMENTARY_stageMask();
std::uint32_t COMMENTARY_formationMask();
std::uint32_t COMMENTARY_lastGroupMatchMask();
std::uint32_t COMMENTARY_runMask();
std::uint32_t COMMENTARY_tableMask();
// What the present score means for the team in its competition.
std::uint32_t COMMENTARY_standingMask(int team);

// Returns the number of goals in this match with which the team would win the tie; nothing if no tie is
// played. Unless told otherwise, the opponents have the goals that they have scored.
std::optional<int> COMMENTARY_getGoalsToWinTie(int team);
std::optional<int> COMMENTARY_getGoalsToWinTie(int team, int otherGoals);

MaskSet COMMENTARY_buildIntroContext();

// Handles GameEvent::presentationCue. Codes that aren't a PresentationCue are ignored.
void COMMENTARY_onIntroEvent(int code);
