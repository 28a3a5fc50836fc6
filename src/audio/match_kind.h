// What kind of match is played, as far as its crowd and its commentary care.
#pragma once

bool AUDIO_isPracticeStadium();
bool AUDIO_isPracticeMode();
bool AUDIO_isKnockoutMatch(); // between two sides that play on neutral ground
bool AUDIO_isGroupMatch();    // of such a competition
// Whether the crowd is on this team's side: the home team's, or everybody's in a knockout match.
bool AUDIO_crowdFavours(int team);
