// Turns a name that is spelt as it sounds into the phonemes of the commentator's voice. The voice guesses the
// sounds of words from English spelling, which fails for most other languages.
#pragma once

#include <string>
#include <string_view>

namespace Forge
{

enum class Stress
{
    first, // syllable
    thirdLast,
    secondLast,
    last
};

// Returns the phonemes of one word, such as "k ow0 t s uw0 r eh1 n k ow0": a vowel's figure is 1 where the
// stress lies. The word is spelt in small letters as content/speech/names.txt explains; "'" behind a vowel
// moves the stress there. Throws Error for a letter without a sound.
std::string phonemesOf(std::string_view word, Stress stress);

} // namespace Forge
