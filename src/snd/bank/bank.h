// Banks: numbered sounds in one block of memory. A sound has layers; those whose notes and velocities fit
// play together. Banks come inside sound modules and menu movies, or as files of their own.
#pragma once

#include "snd/core/play_params.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

// The image. A sound's offset counts from the word that holds it; 0 is no sound. There lie an unused word and
// the headers of its layers (snd/codec/header.h).
struct SndBankImage
{
    std::byte unused[6];
    std::uint16_t soundCount;
    std::uint32_t headerSize, dataSize; // together the bank's size
    std::byte unused2[4];
};
static_assert(sizeof(SndBankImage) == 20);

// The number of the bank, SND_ERR_NOFREE, or SND_ERR_FAILED for a damaged one, with a message that names the
// source. The memory begins at a multiple of 4 and stays as it is until the bank is unregistered.
int SND_registerBank(std::span<std::byte> image, std::string_view source);
int SND_unregisterBank(int bank); // its sounds stop
void SND_unregisterBanks();       // all
// The same bank in other memory; both may overlap.
int SND_moveBank(int bank, std::byte* destination);
int SND_checkBank(int bank);
int SND_getBankSize(int bank);

// Returns a handle for the sound (snd/voice/sound.h), or SND_ERR_NOFREE when no layer fits or no voice is
// free. Callers hold the mixer lock.
int SND_playBankSound(int bank, int sound, const SndPlayParams& parameters);
