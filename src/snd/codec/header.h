// Parses the headers of bank sounds and streams, which describe a sample's format and how to play it. All
// sound data is validated here: whatever a parser returns is safe to play.
#pragma once

#include "snd/codec/tag_list.h"
#include "snd/core/play_params.h"

#include <array>
#include <optional>
#include <vector>

inline constexpr int kSndChannels = 6; // the most channels of a sample or of the output

// Flags for the kinds of output: what plays a sound, and what places it around the listener. A sample may
// restrict the kinds that play it (SndSampleHeader::outputs).
inline constexpr std::uint16_t kSndMixed = 0x04, kSndDevice = 0x10;
inline constexpr std::uint16_t kSndPreloaded = 0x01, kSndStreamed = 0x02; // of a device voice's samples
inline constexpr std::uint16_t kSndPanned = 0x20, kSndPlaced = 0x80;      // by the mixer, by the device

enum class SndCodec : std::uint8_t
{
    lpcSmall = 4, // LPC at half the size
    pcm16 = 8,
    pcm8 = 9,
    adpcm = 10,
    lpc = 22
};
bool SND_isCodec(int id);

// A segment of the volume envelope. One with a negative duration lasts until the sound is stopped.
struct SndEnvelopePoint
{
    std::int32_t ticks, level; // duration in units of 10 ms; target level, 0 to 127
};

struct SndRange
{
    std::uint8_t low = 0, high = 127;
    bool holds(int value) const { return value >= low && value <= high; }
};

// One layer of a bank sound. The spans point into the bank.
struct SndSampleHeader
{
    // The sample
    SndCodec codec = SndCodec::adpcm;
    // Of the data layout; from 2 on, data is framed and loops are stored separately.
    std::uint8_t revision = 0;
    std::uint8_t channels = 1;
    std::uint16_t rate = 22050;
    std::int32_t sampleCount = 0;
    std::int32_t loopStart = -1, loopEnd = -1; // the first and the last sample of the loop
    std::array<std::span<const std::byte>, kSndChannels> data;
    std::array<std::span<const std::byte>, kSndChannels> loopData;  // empty: the loop lies in the data
    std::array<std::span<const std::byte>, kSndChannels> timeMarks; // for the time-scaler
    std::array<SndAngle, kSndChannels> angles{};

    // When the layer plays
    SndRange notes, velocities;
    std::uint8_t priority = 0; // above 100: its voices are never stolen
    std::uint16_t outputs = 0; // the output kinds that may play it; 0 is any

    // Pitch, in cents
    std::uint8_t rootNote = 60; // the note at which the sample plays at its own pitch
    std::int16_t pitch = 0;
    std::uint16_t pitchSpread = 0,
                  sharedPitchSpread = 0;    // random variation; the shared one is the same for all layers
    std::uint8_t bendRange = 0;             // semitones
    std::span<const std::int8_t> bendCurve; // 128 entries, or empty
    std::uint16_t vibratoDepth = 0;
    std::span<const std::int8_t> vibrato; // one value a tick; 64 leaves the pitch unchanged
    bool vibratoAnywhere = false;         // starts at a random entry

    // Volume and position
    std::uint8_t volume = 127, volumeSpread = 0;
    std::uint8_t pan = 64, panSpread = 0; // 64 is the middle
    std::uint8_t send = 0;
    std::uint8_t envelopeStart = 127;
    std::span<const SndEnvelopePoint> envelope;
    std::span<const std::int8_t> volumeCurve; // 128 entries, or empty
    std::span<const std::int8_t> tremolo;     // one gain a tick, 0 to 127
    std::uint8_t tremoloStarts = 0;           // starts at a random entry below this index
};

// The result of SND_parseSampleHeader, which reads one layer's header and leaves the reader at the next.
struct SndParsedSample
{
    const char* fault = ""; // why the header was refused; empty if it is valid
    bool more = false;      // another header follows
    SndSampleHeader header;
};
SndParsedSample SND_parseSampleHeader(SndTagReader& list, std::span<const std::byte> bank,
                                      int outputChannels);

// A stream's format and voice set-up may change in mid-stream. The same voices keep playing while both stay
// equal.
struct SndStreamFormat
{
    SndCodec codec = SndCodec::adpcm;
    std::uint8_t channels = 1;
    std::uint16_t rate = 22050;
    bool operator==(const SndStreamFormat&) const = default;
};
struct SndVoiceSetup
{
    std::uint8_t priority = 0, volume = 127, pan = 64, send = 0, bendRange = 0, revision = 0;
    std::uint16_t outputs = 0;
    std::array<SndAngle, kSndChannels> angles{};
    // Copies, because the header's chunk is released.
    std::array<std::vector<std::byte>, kSndChannels> timeMarks;
    bool operator==(const SndVoiceSetup&) const = default;
};
struct SndStreamHeader
{
    SndStreamFormat format;
    SndVoiceSetup setup;
    std::int32_t sampleCount = 0;
    bool bigEndian = false; // the byte order of the numbers in the stream's chunks
};
// Returns nothing if the header is damaged or describes something that cannot be played.
std::optional<SndStreamHeader> SND_parseStreamHeader(std::span<const std::byte> header, int outputChannels);

// Returns the default direction of each channel of a sample.
std::array<SndAngle, kSndChannels> SND_channelAngles(int channels, int outputChannels);
SndAngle SND_panToAngle(int pan); // 0..127
