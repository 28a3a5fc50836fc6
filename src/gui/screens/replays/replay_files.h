// Replays in saved files. A file holds the recorded steps, and who played where in which kits, so that the
// scene is built as for a match. The viewer (replay_viewer.h) saves them and shows them.
#pragma once

#include "pres/replay/clip.h"

namespace FEREPLAY
{

// Not while a replay from a file is shown, nor in a dream match, whose teams are gone after it.
bool canSave();
// Saves the last seconds of the running match in the background, if it can be saved.
void saveReplay();
// Whether the last save is done, and how it went.
enum class SaveState
{
    none,
    saving,
    saved,
    failed
};
SaveState saveState();
void forgetSaveState(); // unless a save is on its way

// The content of such a file, and the steps in it. False if the content is damaged.
std::vector<std::byte> packRunningMatch();
bool restoreClip(std::span<const std::byte> content, ReplayClip& clip);

// Leaves the menus to show the replay that was loaded last (GUI::GUIO::LoadFile).
void showLoadedReplay();
// Returns the replay that the present match only exists to show, or null in any other match.
const ReplayClip* shownFile();

} // namespace FEREPLAY
