/*
 * Mixes the game's audio into a buffer in steps of 1/60 s: the constructor puts a recorder in the
 * loudspeaker's place before the audio starts, play mixes step after step, and heard or saveWav
 * take the result out.
 */
#include "lab/audio/sound_room.h"

#include "audio/control.h"
#include "lab/audio/measure.h"
#include "lab/sound/recorder.h"
#include "snd/core/library.h"
#include "snd/mix/output.h"
#include "snd/stream/stream.h"

#include <filesystem>

namespace Lab
{

SoundRoom::SoundRoom()
{
    AUDIO_setLoudspeaker([this](int, int) { return std::make_unique<Recorder>(m_frames); });
    AUDIO_init();
}

SoundRoom::~SoundRoom()
{
    AUDIO_shutdown();
    AUDIO_setLoudspeaker({});
}

void SoundRoom::playStep()
{
    constexpr int kUnit = 16; // the mixer works in these
    SND_finishReading();
    m_due += kRate / 60.0;
    // 22050 / 60 is 367.5, so the first step mixes 352 frames and leaves 15.5 for the next, which
    // mixes 368.
    const int frames = int(m_due) / kUnit * kUnit;
    m_due -= frames;
    SND_renderOutput(frames);
}

void SoundRoom::play(double seconds)
{
    for (int step = 0; step < int(seconds * 60); ++step)
        playStep();
}

std::vector<float> SoundRoom::heard(std::size_t begin, std::size_t end) const
{
    end = std::min(end, length());
    return begin < end ? bothSidesOf(std::span(m_frames).subspan(2 * begin, 2 * (end - begin)))
                       : std::vector<float>();
}

bool saveWav(const std::vector<std::int16_t>& frames, const std::string& file, int rate)
{
    if (const std::unique_ptr<Loudspeaker> wav = LOUDSPEAKER_file(file, rate, 2))
        wav->write(frames);
    std::error_code none;
    // A size that cannot be read comes back as the largest number and so fails too.
    const bool whole = std::filesystem::file_size(file, none) == 44 + frames.size() * 2;
    if (!whole)
        std::printf("%s cannot be written\n", file.c_str());
    return whole;
}

} // namespace Lab
