// The penalty shoot-out: who kicks when, and when it is decided.
#pragma once

void RULES_startPenaltyShootout();
