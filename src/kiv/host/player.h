// The movie player's interface for its host. Every menu is a movie: a tree of clips, texts and buttons with
// timelines and scripts. The host fills KivHost, starts the player and loads a movie into "_level0". Then, in
// every frame, it passes on the input, updates and draws. There is one player, and only one thread may use
// it.
//
// content/movies/README.md says how movies are written; `lab movie` plays one without a screen.
#pragma once

#include "kiv/host/callbacks.h"
#include "kiv/host/requests.h"

#include <string>

void KivInitialize();
void KivShutdown(); // must not be called from a callback

// Plays as many frames as fit into the elapsed time, at the frame rate of the movie in level 0, and carries
// the remainder over to the next call. Does nothing when called from a callback.
void KivUpdate(std::uint32_t milliseconds);
void KivRender();

// Pointer and button input is queued for the next frame. It is dropped if the player is not running.
void KivInputPointer(int x, int y);
enum class KivKeyState
{
    pressed,
    released
};
// Key 0 is the pointer's button; 1, 2, 14 and 15 are left, right, up and down. `source` identifies the input
// device; scripts see it as source - 1.
void KivInputButton(int key, KivKeyState state, int source);

// Loads a movie into the target, a path from _level0 such as "_level3" or "menu.picture". An empty movie name
// empties the target. Does nothing if the player is not running.
void KivLoadMovieInto(std::string_view movie, std::string_view target);

// Calls a script function with the target as its `this`, and returns the result as text. Both paths start at
// _level0.
std::string KivCallFunction(std::string_view function, std::string_view target = {},
                            std::span<const std::string_view> arguments = {});

// Releases all text objects through the host. They are created again when next drawn, so this applies a
// change of language.
void KivReleaseCharacterData();

// Returns the movie in level 0, which has the size of the stage, or null if there is none.
const KivMovie* KivGetRootMovieInfo();
