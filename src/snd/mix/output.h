// Keeps the loudspeaker supplied: a thread wakes every 10 ms and mixes as far ahead of what is heard as it
// was ever late. One without a clock, a file, is supplied by whoever calls SND_renderOutput.
#pragma once

// When the loudspeaker cannot be opened, or goes away, the library plays on in silence and tries it again
// every second.
void SND_startOutput();
void SND_stopOutput();

// So many frames at once. Only for a loudspeaker without a clock.
void SND_renderOutput(int frames);

int SND_getDeviceLatency(); // ms that are mixed and not yet heard
