// What the fans sing. Each side has chants of several categories; the score, the clock and what happens
// decide which come next. The home fans sing on a stream of their own, the away fans on the one that the
// music leaves free. Main thread only.
#pragma once

#include "audio/effects/effects.h"

// A record of the chants' table, as forge writes it.
struct ChantRecord
{
    enum Kind : std::int16_t
    {
        ofTeam = 1,  // `owner` is a team's id
        ofGroup = 2, // `owner` is a language group
        ofPlayer = 3 // `owner` is a player's id; so are those of all records behind the first of this kind
    };
    std::int32_t owner;
    std::int16_t kind;
    std::int16_t category;
    char file[12]; // without its ending; shorter names end with a 0
};
static_assert(sizeof(ChantRecord) == 20);

// The numbers are those of the table.
enum class ChantCategory : std::int16_t
{
    general = 0,
    leading = 1,
    motivating = 2,
    firstGoal = 3, // the home side's, while the others have none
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
void CHANTS_update(); // once a step
void CHANTS_leaveMatch();

void CHANTS_pause(); // fades out and stays silent
void CHANTS_resume();
void CHANTS_setLevel(int level, int milliseconds); // 0..127
void CHANTS_setAnthemLevel(int level);

// Counts of what each side has sung in this match, for tools and tests.
std::array<int, 2> CHANTS_countSung();
