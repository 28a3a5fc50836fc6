// The movie player as its host sees it. Every menu is a movie: a tree of clips, texts and buttons with
// timelines and scripts. The host fills KivHost, starts the player, loads a movie into "_level0", and then in
// every frame hands over the input, updates and draws. One player, one thread.
//
// content/movies/README.md says how movies are written; `lab movie` plays one without a screen.
#pragma once

#include "kiv/host/callbacks.h"
#include "kiv/host/requests.h"

#include <string>

void KivInitialize();
void KivShutdown(); // not from a callback

// Plays as many frames as fit into the time, at the pace of the movie in level 0, and keeps the rest for the
// next call. Does nothing when a callback calls it.
void KivUpdate(std::uint32_t milliseconds);
void KivRender();

// Both wait for the next frame, and are dropped while no player runs.
void KivInputPointer(int x, int y);
enum class KivKeyState
{
    pressed,
    released
};
// Key 0 is the pointer's button; 1, 2, 14 and 15 are left, right, up and down. Scripts see the source less 1.
void KivInputButton(int key, KivKeyState state, int source);

// The target is a path from _level0: "_level3", "menu.picture". An empty name empties it.
void KivLoadMovieInto(std::string_view movie, std::string_view target);

// Both paths start at _level0; the target is the function's `this`. Gives the result as a text.
std::string KivCallFunction(std::string_view function, std::string_view target = {},
                            std::span<const std::string_view> arguments = {});

// Gives all texts back to the host; they are made anew when they are drawn, in the language that holds then.
void KivReleaseCharacterData();

const KivMovie* KivGetRootMovieInfo(); // that of level 0, with the size of its stage; or null
