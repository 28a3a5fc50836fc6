// The next touch of the ball that is expected: who will meet it, when and where.
#pragma once

#include "match/core/state.h"

// Nothing when nobody is expected, or when his moment has passed.
std::optional<ExpectedReception> AI_pendingReception();
