#include "match/core/match.h"

Match MATCH_current;
