// Plays a film: reads its chunks, decodes its frames, and keeps them in time with its sound. The caller shows
// a frame, and asks for the next one when it is due:
//
//     AV::VideoStream film;
//     film.Open({.name = "data/locale/intro.mad"}, AV::SourceKind::file, AV::Sound::on);
//     for (AV::FRAME* frame = film.Start(); frame; frame = film.NextFrame())
//     {
//         … show it …
//         film.ReleaseFrame(frame);
//         while (!film.IsFrameDue()) …
//     }
//
// Main thread only.
#pragma once

#include "snd/video/codec.h"

#include <functional>
#include <string>

namespace AV
{

enum class SourceKind
{
    file,      // read piece by piece while the film plays
    wholeFile, // read into memory first, in the background
    memory
};
struct VideoSource
{
    std::string name{};                  // of a file
    std::span<const std::byte> memory{}; // must stay until the film is closed
    std::uint64_t offset = 0;            // where the film begins in its file
    std::size_t bufferSize = 5'242'880;
};
enum class Sound
{
    off,
    on
};

// Time in which the film runs: it can stand still, or go slower or faster.
class VideoClock
{
public:
    static constexpr int kNormalRate = 4096, kFastestRate = 4 * kNormalRate;

    void setRate(int rate);
    std::int64_t elapsed(); // ms
    // Tools and tests can set the machine's clock aside.
    static void setSource(std::function<std::int64_t()> milliseconds); // null for the machine's

private:
    std::int64_t m_elapsed = 0, m_last = -1, m_remainder = 0;
    int m_rate = kNormalRate;
};

class VideoStream : private PacketSource
{
public:
    VideoStream();
    ~VideoStream();
    VideoStream(const VideoStream&) = delete;
    VideoStream& operator=(const VideoStream&) = delete;

    // The sound lies in the same chunks, or in a source of its own. False if there is no memory.
    bool Open(const VideoSource& video, SourceKind kind, Sound sound, const VideoSource* audio = nullptr);
    // Returns the first frame, or null if the film cannot be played. `framesInFlight` is how many the caller
    // holds at a time; the film's time begins at `offset` ms.
    FRAME* Start(int framesInFlight = 1, int offset = 0);
    bool IsFrameDue();  // whether it is time for the next frame
    FRAME* NextFrame(); // the one that is due; null at the end
    void ReleaseFrame(FRAME* frame) { m_codec.ReleaseFrame(frame); }
    void Close();

    void SetRate(int rate); // 4096 is normal, 0 stands still; up to 16384. The sound's pitch follows
    void Pause() { SetRate(0); }
    void Resume() { SetRate(VideoClock::kNormalRate); }
    void SetVolume(int volume); // 0 to 127
    bool HasSoundEnded() const;

    float GetFrameRate() const { return m_codec.GetFrameRate(); }
    int GetDecodedCount() const { return m_codec.GetDecodedCount(); }
    std::int64_t GetTime() { return synchronisedTime(); } // ms since the start
    int GetSoundTime() const;                             // ms that have been heard; -1 without sound

private:
    class Feed; // a buffer with the chunks of one source
    std::int64_t synchronisedTime();

    std::span<const std::byte> next() override;
    void release(std::span<const std::byte> packet) override;
    int framesInFlight() const override { return m_framesInFlight; }

    std::unique_ptr<Feed> m_videoFeed, m_audioFeed; // the latter for a sound of its own
    ReadStream *m_packets = nullptr, *m_soundChunks = nullptr;
    StreamItem m_soundItem = 0;
    int m_soundStream = -1; // snd/stream/stream.h
    int m_framesInFlight = 1;
    CODEC m_codec;
    VideoClock m_clock;
    int m_offset = 0;
    float m_position = 0; // in frames
    std::int64_t m_clockBase = 0;
    int m_lastSoundTime = 0;
    std::int64_t m_drift = 0; // eight times the mean by which the sound is ahead, in ms
};

} // namespace AV
