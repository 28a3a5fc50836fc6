// The effects bus: an environment, such as reverberation, for all voices that send to it (SND_setParamByte).
// What it does is a graph of filters that a file describes; nothing of it is built into the code.
//
// File, big-endian: a word whose byte 2 is the version, an unused word, six counts of units, six counts of
// connections; then the sections for outputs of 1 to 6 channels, each with its units and its connections.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>

// Installs the graph for the present output in place of the old one. Refuses a damaged file with a message
// that names the source.
int SND_installEffects(std::span<const std::byte> image, std::string_view source);
void SND_removeEffects();
// The same with the bus's level, 0 to 127. Without an image the effect ends.
int SND_setEffect(int level, std::span<const std::byte> image, std::string_view source);
