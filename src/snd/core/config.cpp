/*
 * Chooses a loudspeaker and its channel limit from the SOUND_DEVICE setting, then clamps the
 * host's edited copy into the configuration that SND_startup reads.
 */
#include "snd/core/config.h"

#include "platform/loudspeaker.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/mix/engine.h"
#include "system/settings.h"

// Has an empty openLoudspeaker until a configuration is set, which makes SND_startup fetch the
// default one.
static SndOutputConfig s_config;

SndOutputConfig SND_initOutputConfig()
{
    SndOutputConfig config;
    if (VAR_getint("SOUND_DEVICE"))
    {
        config.mostChannels = LOUDSPEAKER_channels();
        config.openLoudspeaker = LOUDSPEAKER_open;
    }
    else
        config.openLoudspeaker = LOUDSPEAKER_silent;
    return config;
}

// The largest number of channels for which there is a layout.
static int layoutFor(int channels)
{
    // Rounds down to a layout, so 5 channels become 4 and 3 become 2; zero or less becomes 1.
    return channels >= 6 ? 6 : channels >= 4 ? 4 : channels >= 2 ? 2 : 1;
}

void SND_setOutputConfig(const SndOutputConfig& config)
{
    const std::lock_guard guard(SND_mixerLock());
    SND_setResampleQuality(config.resampleQuality);
    // The quality above can change while sounds play, but the rate, voices and channels were
    // handed to the mixer at startup.
    if (SND_isStarted())
        return;
    s_config = config;
    s_config.rate = std::clamp(config.rate, config.lowestRate, config.highestRate);
    s_config.channels = layoutFor(std::min(config.channels, config.mostChannels));
    s_config.voices = std::clamp(config.voices, 1, config.mostVoices);
    s_config.deviceVoices = std::clamp(config.deviceVoices, 0, config.mostVoices);
    s_config.streams = std::clamp(config.streams, 0, 32);
    s_config.controlPeriod = std::clamp(config.controlPeriod, 10.0f, 100.0f);
}

const SndOutputConfig& SND_outputConfig()
{
    return s_config;
}
