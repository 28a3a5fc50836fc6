// lab commentary --check: all calls have texts, and matches sound as if a person spoke.
#pragma once

namespace Lab
{

// Whether each phrase, and each bit of each mask, finds a text.
bool checkTexts();
// Plays this many matches and measures what is heard. With `strict` the figures that need many matches count.
bool checkMatches(int matches, bool strict);
// Whether the commentator can be understood above the crowd: in rain, at night and by day.
bool checkLoudness();

} // namespace Lab
