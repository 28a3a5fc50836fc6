// Shows where the time goes while the game loads.
#pragma once

// With the setting CD_TIMING_ON prints a line: the mark's number, seconds since the first mark, seconds since
// the last one, and the label. Main thread only.
void CDTIMING_print(const char* label);
