// The kind of the present match, as far as it matters to the crowd and the commentary.
#pragma once

bool AUDIO_isPracticeStadium();
bool AUDIO_isPracticeMode();
bool AUDIO_isKnockoutMatch(); // whether it is a knockout match of national teams, on neutral ground
bool AUDIO_isGroupMatch();    // whether it is a group match of such a competition
// Returns whether the crowd supports this team: the home team, or both in a knockout match on neutral ground.
bool AUDIO_crowdFavours(int team);
