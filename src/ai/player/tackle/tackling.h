// Winning the ball from an opponent while staying on one's feet. A table tackle is a move for two players,
// chosen by where the tackler stands (table_tackle.h). A conservative tackle is one player's lunge at the
// ball, which the ball's holder may dodge.
#pragma once

#include "match/core/player.h"

// Tells whether the player may challenge for the ball: no keeper holds it, and his last conservative tackle
// is at least 25 frames old. Despite the name it is true when NO keeper is in possession.
bool AI_keeperInPossession(const MatchPlayer& player);

// The three tables of tackles for two players.
enum class TackleTable : std::uint8_t
{
    conservative,
    normal,
    aggressive
};

// What a tackle from the present place would be like.
enum class TackleProspect : std::uint8_t
{
    clean = 0,
    risky = 1, // it takes the man: a body check, or a lunge from behind
    reckless = 2,
    none = 3
};

// Sorts the bank's tackles into their tables and indexes the lunges. Call it at match entry.
void AI_resetTackleTables();
// Tells what a tackle on the target would be like now. It starts nothing.
TackleProspect AI_tryTackle(const MatchPlayer& tackler, PlayerRef target, TackleTable table, bool immediate);

// Tells whether a conservative tackle would reach the ball. It starts nothing. Without `immediate` the lunge
// must also arrive no later than the touch of a player who is about to receive the ball.
bool AI_startConsTackle(const MatchPlayer& player, bool immediate);
// Makes the player lunge at the ball, unless AI_keeperInPossession forbids it. If no lunge reaches the ball,
// or its holder dodges, he lunges in vain.
void AI_resolveTackle(MatchPlayer& player);
