// The actions that only make one value of others: arithmetic, comparisons, texts, conversions. Their rules
// are the player's own: numbers have 32 bits and are equal within 0.001, and most comparisons of texts do not
// mind the case. `forge movie` chooses among them to get what a script says.
#pragma once

#include "kiv/script/context.h"

// Two strings by their texts, else as numbers when one is a number, else as integers.
bool KivIsLess(KivValue& a, KivValue& b);

// Does nothing for any other action.
void KivRunOperator(KivAction action, KivInterpreterContext& script);
