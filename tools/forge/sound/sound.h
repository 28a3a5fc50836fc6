// A sound bank as people write it, one text file a bank. Lines are a word, a name where there is one, and
// KEY=VALUE; "//" begins a comment. Ranges are LOW..HIGH.
//
//     sample thud rate=22050 seconds=0.3 codec=adpcm       a made sample, of the parts below it
//         tone from=180 to=60 level=0.7 decay=0.06         a tone that glides; overtones=0.4 makes it richer
//         noise from=300 to=4000 level=0.3 decay=0.01      a band of noise
//     sample crowd wav=crowd.wav codec=lpc loop=0..        one from a WAV file beside the text; it loops from
//                                                          the first sample to the last
//
//     sound kick                                           numbered from 0 in the order of the file
//         layer thud velocities=0..90 pitch_spread=80      layers that fit the note and velocity play
//         together
//
// Codecs: pcm16, pcm8, adpcm (a quarter of pcm16), lpc (a fifth, for voices and noise), lpc_small (a tenth).
// A sample with scalable=1 can be played at another tempo.
// Parts of a sample also take begin=, attack= and decay= in seconds; kLayerKeys in sound.cpp lists what
// layers take, beside
//     envelope=127,30:80,-1:80   the level at the start, then ticks of 10 ms and the level after them; -1
//     holds
//                                until the sound is stopped, and without it the sound ends with the envelope
//     vibrato=40,20              cents up and down, ticks for a turn
//     tremolo=30,25              percent that the sound becomes softer, ticks for a turn
#pragma once

#include "forge/sound/sound_bank.h"

#include <functional>

namespace Forge
{

struct BankText
{
    std::vector<std::string> soundNames;
    std::vector<BankSample> samples;
    std::vector<BankSound> sounds;
};
// `read` gives the files that the text names. Throws Forge::Error with name and line.
BankText readBankText(std::string_view text, std::string_view name,
                      const std::function<std::vector<std::byte>(const std::string&)>& read);

} // namespace Forge
