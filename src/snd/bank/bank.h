// Sound banks: numbered sounds in one block of memory. A sound consists of layers, and all layers whose note
// and velocity ranges match the request play together. Banks are files of their own, or are embedded in sound
// modules and menu movies.
#pragma once

#include "snd/core/play_params.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

// The header of a bank. It is followed by one offset for each sound, relative to the offset's own position (0
// means no sound). At that offset lie an unused word and the headers of the sound's layers
// (snd/codec/header.h).
struct SndBankImage
{
    std::byte unused[6];
    std::uint16_t soundCount;
    std::uint32_t headerSize, dataSize; // together the bank's size
    std::byte unused2[4];
};
static_assert(sizeof(SndBankImage) == 20);

// Returns the bank's number, SND_ERR_NOFREE if all slots are taken, or SND_ERR_FAILED if the bank is damaged
// (with a message that names the source). The image must be aligned to 4 bytes and stay in place until it is
// unregistered.
int SND_registerBank(std::span<std::byte> image, std::string_view source);
int SND_unregisterBank(int bank); // also stops the bank's sounds
void SND_unregisterBanks();
// Moves a registered bank to another address. The old and new memory may overlap.
int SND_moveBank(int bank, std::byte* destination);
int SND_checkBank(int bank);
int SND_getBankSize(int bank);

// Returns a handle for the playing sound (snd/voice/sound.h), or SND_ERR_NOFREE if no layer matches or no
// voice is free. The caller must hold the mixer lock.
int SND_playBankSound(int bank, int sound, const SndPlayParams& parameters);
