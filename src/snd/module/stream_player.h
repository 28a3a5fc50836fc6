// Lets sound modules play streams: a few streams, which the modules' sounds share by priority. A module names
// the file with its streams when it is loaded.
#pragma once

#include <cstddef>
#include <span>

// Opens `count` streams in the memory, in place of those that are open. Returns the size of each stream's
// buffer, or an error. The memory must stay until the set is closed.
int SND_installStreamPlayer(std::span<std::byte> memory, int count);
int SND_closeStreamSet();
