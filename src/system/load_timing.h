// Measures the steps of loading.
#pragma once

// If the setting CD_TIMING_ON is set, prints a line with a running number, the seconds since the first call,
// the seconds since the previous one, and the label. Main thread only.
void CDTIMING_print(const char* label);
