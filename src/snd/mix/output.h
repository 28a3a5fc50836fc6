// Feeds the loudspeaker. A thread wakes every 10 ms and mixes ahead of playback by as much as its worst delay
// so far. A loudspeaker without a clock, such as a file, is fed by calling SND_renderOutput instead.
#pragma once

// If the loudspeaker cannot be opened or is lost, the library keeps running silently and retries every
// second.
void SND_startOutput();
void SND_stopOutput();

// Mixes this many frames immediately. Only for a loudspeaker without a clock.
void SND_renderOutput(int frames);

int SND_getDeviceLatency(); // milliseconds that are mixed but not yet played
