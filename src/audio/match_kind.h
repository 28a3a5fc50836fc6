// The kind of the present match, as far as it matters to the crowd and the commentary.
#pragma once

bool AUDIO_isPracticeStadium();
bool AUDIO_isPracticeMode();
bool AUDIO_isKnockoutMatch(); // whether it belongs to a championship's final tournament, on neutral ground
bool AUDIO_isGroupMatch();    // whether it belongs to its qualifying groups or play-offs
// Returns whether the crowd supports this team: the home team, or both on neutral ground.
bool AUDIO_crowdFavours(int team);
