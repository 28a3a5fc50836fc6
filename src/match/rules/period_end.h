// The end of a period: when the referee blows for time, and what the teams do then.
#pragma once

// Called in every step once the time is up. Ends the period unless the whistle is held back.
void RULES_onTimeUp();

// Puts the rules into the state of a finished match. Called when a match starts and when it is left.
void RULES_resetForMatch();
// Sends the teams and the referee off for the break or the end of the match.
void RULES_prepareKickOff();
// Takes the ball from a keeper who holds it.
void RULES_releaseKeepersBall();
