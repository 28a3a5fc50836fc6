// Replays a moment like a television director: chooses the script that fits the events which led to the
// moment best, and lets it seek and play the recording, move the camera and draw on the pitch. Scripts are
// written in content/replays.
#pragma once

#include "match/core/hooks.h"
#include "pres/replay/director_file.h"
#include "pres/replay/highlight_events.h"

#include <string_view>

struct DirectorScript
{
    DirectorKey key{};
    std::vector<DirectorPatternElement> pattern;
    std::array<DirectorCommand, kDirectorCommands> commands{};
};

// Reads replayz.bin. A missing or damaged file gives a message and no scripts; replays then end at once.
bool HIGHLIGHT_loadReplayScript(std::string_view path);
bool HIGHLIGHT_parseReplayScript(std::span<const std::byte> file, std::string_view source);
std::span<const DirectorScript> HIGHLIGHT_scripts();

// What is replayed.
struct DirectorMoment
{
    DirectorKey key{};
    int side = 0;                 // whose attack it was
    bool towardsPositive = false; // the attack went towards +z
    HighlightEventList chain;     // the events that led to it
};
DirectorMoment HIGHLIGHT_liveMoment();
// Returns how well the script's pattern fits the moment's events, or 0 if it does not.
int HIGHLIGHT_scoreScript(const DirectorScript& script, const DirectorMoment& moment);

// Chooses a script and starts the playback. Returns false if there is no script or nothing to play.
bool HIGHLIGHT_startReplay(ReplaySource source);
// Plays one step. Returns true when the script has ended or nothing is playing.
bool HIGHLIGHT_stepScript();
void HIGHLIGHT_reset();
// Returns the number of the script that plays, or of the one that played last; -1 if there was none.
int HIGHLIGHT_currentScript();

// The point that the replay's camera follows.
Vector3 HIGHLIGHT_replayTarget();
bool HIGHLIGHT_followsKeeper();
