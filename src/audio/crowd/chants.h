// The fans' chants. Each side has chants of several categories, which are selected by the score, the time and
// the events of the match. The home fans have a stream of their own; the away fans use the music's stream
// while no music plays. Main thread only.
#pragma once

#include "audio/effects/effects.h"

// A record of the table of chants, as forge writes it.
struct ChantRecord
{
    enum Kind : std::int16_t
    {
        ofTeam = 1,  // `owner` is a team's id
        ofGroup = 2, // `owner` is a language group
        ofPlayer = 3 // `owner` is a player's id; the table's remaining records are all of this kind
    };
    std::int32_t owner;
    std::int16_t kind;
    std::int16_t category;
    char file[12]; // file name without its ending; filled up with 0
};
static_assert(sizeof(ChantRecord) == 20);

// These numbers are also those in the table.
enum class ChantCategory : std::int16_t
{
    general = 0,
    leading = 1,
    motivating = 2,
    firstGoal = 3, // for the home side's first goal, if the opponents have none
    secondGoal = 4,
    thirdGoal = 5,
    answerToGoal = 6,
    winning = 7,
    gloating = 8,
    awayCrowd = 9,
    oncePerMatch = 10,
    incident = 11,
    playersMoment = 12,
    ofPlayer = 13,
    unused = 14,
    general2 = 15,
    anthem = 16,
    count = 17
};

void CHANTS_init();
void CHANTS_enterMatch(const std::array<AudioSide, 2>& sides);
void CHANTS_reset();
void CHANTS_update(); // called once a step
void CHANTS_leaveMatch();

void CHANTS_pause(); // fades out, and starts no new chants
void CHANTS_resume();
bool CHANTS_isPaused();
void CHANTS_setLevel(int level, int milliseconds); // 0..127
void CHANTS_setAnthemLevel(int level);

// Returns how many chants each side has sung in this match, for tools and tests.
std::array<int, 2> CHANTS_countSung();
