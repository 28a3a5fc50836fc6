#include "gui/host/movie_sounds.h"

#include "snd/bank/bank.h"
#include "snd/core/locks.h"
#include "system/print.h"
#include "system/settings.h"

struct SoundTableHead
{
    std::int32_t unused, count;
};

void KivAuxLoadSound(KivAuxMovieSlot& slot, std::span<std::byte> bank, std::span<const std::byte> table,
                     std::string_view movie)
{
    if (bank.empty() || table.size() < sizeof(SoundTableHead))
        return;
    SoundTableHead head;
    std::memcpy(&head, table.data(), sizeof head);
    const auto entries = table.subspan(sizeof head);
    if (head.count < 0 || std::size_t(head.count) > entries.size() / sizeof(KivAuxSoundEntry))
    {
        PRINT_message("KivAuxLoadSound - the sounds of %.*s are damaged\n", int(movie.size()), movie.data());
        return;
    }
    slot.soundBank = SND_registerBank(bank, movie);
    slot.sounds.resize(std::size_t(head.count));
    std::memcpy(slot.sounds.data(), entries.data(), slot.sounds.size() * sizeof(KivAuxSoundEntry));
}

void KivAuxReleaseSounds(KivAuxMovieSlot& slot)
{
    if (slot.soundBank >= 0)
        SND_unregisterBank(slot.soundBank);
}

// A sound's handle is its bank's number, then its own number in the bank and 1.
static constexpr int kSoundBits = 16;

KivHandle KivAuxImportSound(void* slot, int character)
{
    const auto& movie = *static_cast<const KivAuxMovieSlot*>(slot);
    const auto entry = std::ranges::find(movie.sounds, character, &KivAuxSoundEntry::character);
    if (entry == movie.sounds.end())
    {
        PRINT_message("KivAuxImportSound - the movie has no sound for its character %d\n", character);
        return 0;
    }
    return movie.soundBank < 0 ? 0 : KivHandle(movie.soundBank << kSoundBits | (entry->sound + 1));
}

void KivAuxPlaySound(KivHandle sound)
{
    const int volume = std::clamp(VAR_getint("OPTIONS/MENUSFXVOLUME"), 0, 100) * 127 / 100;
    if (!sound || volume == 0)
        return;
    const std::lock_guard guard(SND_mixerLock());
    SND_playBankSound(int(sound >> kSoundBits), int(sound % (1 << kSoundBits)) - 1,
                      {.volume = std::uint8_t(volume)});
}

void KivAuxPlaySoundById(void* slot, int negatedId)
{
    KivAuxPlaySound(KivAuxImportSound(slot, -negatedId));
}
