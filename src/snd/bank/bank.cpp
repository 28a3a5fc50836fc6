#include "snd/bank/bank.h"

#include "snd/core/config.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/core/result.h"
#include "snd/device/device_voice.h"
#include "snd/voice/output.h"
#include "snd/voice/sound.h"
#include "snd/voice/start.h"
#include "system/byte_order.h"
#include "system/print.h"

namespace
{

struct BankSlot
{
    std::span<std::byte> image;
    std::vector<std::vector<SndSampleHeader>> sounds; // each a list of layers
};

struct Fault
{
    int sound = -1;
    const char* what = "";
};

} // namespace

static std::vector<BankSlot> s_banks;

// Where a sound's headers begin; empty without a sound, nothing when the place is not in the bank.
static std::optional<std::span<const std::byte>> findHeaders(std::span<const std::byte> bank,
                                                             std::size_t sound)
{
    const std::size_t word = sizeof(SndBankImage) + sound * 4;
    const std::uint32_t offset = BYTES_readLittle<std::uint32_t>(bank.data() + word);
    if (offset == 0)
        return std::span<const std::byte>();
    const std::uint64_t begin = std::uint64_t(word) + offset + 4;
    if (begin >= bank.size())
        return std::nullopt;
    return bank.subspan(std::size_t(begin));
}

static Fault readSound(BankSlot& bank, std::size_t sound)
{
    const auto headers = findHeaders(bank.image, sound);
    if (!headers)
        return {int(sound), "lies outside the bank"};
    bool more = !headers->empty();
    for (SndTagReader list(*headers); more;)
    {
        const SndParsedSample layer = SND_parseSampleHeader(list, bank.image, SND_outputConfig().channels);
        if (*layer.fault)
            return {int(sound), layer.fault};
        bank.sounds[sound].push_back(layer.header);
        more = layer.more;
    }
    return {};
}

static Fault readBank(BankSlot& bank)
{
    SndBankImage head;
    if (bank.image.size() < sizeof head)
        return {-1, "is cut"};
    std::memcpy(&head, bank.image.data(), sizeof head);
    const std::uint64_t size = std::uint64_t(head.headerSize) + head.dataSize;
    if (size > bank.image.size() || size < sizeof head + head.soundCount * 4u)
        return {-1, "is cut"};
    bank.image = bank.image.first(std::size_t(size));
    bank.sounds.resize(head.soundCount);
    for (std::size_t sound = 0; sound < bank.sounds.size(); ++sound)
        if (const Fault fault = readSound(bank, sound); *fault.what)
            return fault;
    return {};
}

static void upload(const BankSlot& bank)
{
    for (const std::vector<SndSampleHeader>& layers : bank.sounds)
        SND_hwUploadBank(layers);
}

static void release(const BankSlot& bank)
{
    for (const std::vector<SndSampleHeader>& layers : bank.sounds)
        SND_hwReleaseBank(layers);
}

int SND_registerBank(std::span<std::byte> image, std::string_view source)
{
    if (!SND_isStarted())
        return SND_ERR_NOTSTARTED;
    BankSlot bank{image, {}};
    if (const Fault fault = readBank(bank); *fault.what)
    {
        const std::string sound = fault.sound < 0 ? "" : ": sound " + std::to_string(fault.sound);
        PRINT_message("SND_registerBank - %.*s%s %s\n", int(source.size()), source.data(), sound.c_str(),
                      fault.what);
        return SND_ERR_FAILED;
    }

    const std::lock_guard guard(SND_mixerLock());
    s_banks.resize(std::size_t(SND_outputConfig().bankSlots));
    const auto free = std::ranges::find_if(s_banks, [](const BankSlot& slot) { return slot.image.empty(); });
    if (free == s_banks.end())
        return SND_ERR_NOFREE;
    *free = std::move(bank);
    upload(*free);
    return int(free - s_banks.begin());
}

int SND_checkBank(int bank)
{
    if (!SND_isStarted())
        return SND_ERR_NOTSTARTED;
    return bank >= 0 && bank < int(s_banks.size()) && !s_banks[bank].image.empty() ? int(SND_OK)
                                                                                   : int(SND_ERR_BADHANDLE);
}

static void stopSounds(int bank)
{
    for (SndVoice& voice : SND_voices())
        if (voice.leadsSound() && voice.bank == bank)
            SND_releaseVoiceOutput(voice);
}

int SND_unregisterBank(int bank)
{
    const std::lock_guard guard(SND_mixerLock());
    if (const int result = SND_checkBank(bank); result < 0)
        return result;
    stopSounds(bank);
    release(s_banks[bank]);
    s_banks[bank] = {};
    return SND_OK;
}

void SND_unregisterBanks()
{
    for (int bank = 0; bank < int(s_banks.size()); ++bank)
        SND_unregisterBank(bank);
}

int SND_moveBank(int bank, std::byte* destination)
{
    const std::lock_guard guard(SND_mixerLock());
    if (const int result = SND_checkBank(bank); result < 0)
        return result;
    stopSounds(bank);
    release(s_banks[bank]);
    const std::span<std::byte> image = s_banks[bank].image;
    std::memmove(destination, image.data(), image.size());
    BankSlot moved{{destination, image.size()}, {}};
    const Fault fault = readBank(moved); // at an odd address its tables cannot be read
    s_banks[bank] = *fault.what ? BankSlot{} : std::move(moved);
    upload(s_banks[bank]);
    return *fault.what ? SND_ERR_FAILED : SND_OK;
}

int SND_getBankSize(int bank)
{
    const std::lock_guard guard(SND_mixerLock());
    const int result = SND_checkBank(bank);
    return result < 0 ? result : int(s_banks[bank].image.size());
}

namespace
{

// The sounds that one play has started, a layer each.
struct Started
{
    std::array<int, 32> handles;
    std::size_t count = 0;
};

} // namespace

// From now on the handle of the last layer reaches all of them. Some may have ended again by now.
static int joinLayers(const Started& started)
{
    std::size_t alive = 0;
    for (std::size_t i = 0; i < started.count; ++i)
        alive += SND_checkVoice(started.handles[i]) >= 0;
    SndVoice* last = nullptr;
    const std::uint8_t group = alive > 1 ? SND_newLayerGroup() : std::uint8_t(0);
    for (std::size_t i = 0; i < started.count && group; ++i)
        if (const int index = SND_checkVoice(started.handles[i]); index >= 0)
        {
            last = &SND_voice(index);
            last->layerGroup = group;
        }
    if (last)
        last->layerLeader = true;
    return last ? last->handle : started.handles[started.count - 1];
}

int SND_playBankSound(int bank, int sound, const SndPlayParams& parameters)
{
    if (const int result = SND_checkBank(bank); result < 0)
        return result;
    const auto& sounds = s_banks[bank].sounds;
    if (sound < 0 || sound >= int(sounds.size()) || sounds[sound].empty())
        return SND_ERR_BADHANDLE;
    const std::vector<SndSampleHeader>& layers = sounds[sound];
    const int cents = layers[0].sharedPitchSpread ? SND_randomSpread(layers[0].sharedPitchSpread) : 0;

    Started started;
    for (const SndSampleHeader& layer : layers)
        if (layer.notes.holds(parameters.note) && layer.velocities.holds(parameters.velocity) &&
            started.count < started.handles.size())
        {
            const int handle = SND_startSample(layer, parameters, cents, bank);
            if (handle < 0)
            {
                while (started.count > 0)
                    SND_stopVoice(started.handles[--started.count]);
                return handle;
            }
            started.handles[started.count++] = handle;
        }
    return started.count ? joinLayers(started) : int(SND_ERR_NOFREE);
}
