// What a sample is like and how it is played: the headers of a bank's sounds and of streams. This is the door
// for sound data: what a parser gives back can be played.
#pragma once

#include "snd/codec/tag_list.h"
#include "snd/core/play_params.h"

#include <array>
#include <optional>
#include <vector>

inline constexpr int kSndChannels = 6; // the most that a sample or the output has

// How a sound can be played: the flags of an output kind, and of a sample that allows some of them only.
inline constexpr std::uint16_t kSndMixed = 0x04, kSndPanned = 0x20;

enum class SndCodec : std::uint8_t
{
    lpcSmall = 4, // LPC at half the size
    pcm16 = 8,
    pcm8 = 9,
    adpcm = 10,
    lpc = 22
};
bool SND_isCodec(int id);

// A piece of the volume envelope. A negative duration lasts until the sound is stopped.
struct SndEnvelopePoint
{
    std::int32_t ticks, level; // 10 ms; 0..127
};

struct SndRange
{
    std::uint8_t low = 0, high = 127;
    bool holds(int value) const { return value >= low && value <= high; }
};

// A layer of a bank sound. The spans lie in the bank.
struct SndSampleHeader
{
    // The sample
    SndCodec codec = SndCodec::adpcm;
    std::uint8_t revision = 0; // of the data's layout; 2 and above have frames and loops of their own
    std::uint8_t channels = 1;
    std::uint16_t rate = 22050;
    std::int32_t sampleCount = 0;
    std::int32_t loopStart = -1, loopEnd = -1; // the first and the last sample of the loop
    std::array<std::span<const std::byte>, kSndChannels> data;
    std::array<std::span<const std::byte>, kSndChannels> loopData;  // empty: the loop lies in the data
    std::array<std::span<const std::byte>, kSndChannels> timeMarks; // for the time-scaler
    std::array<SndAngle, kSndChannels> angles{};

    // When it sounds
    SndRange notes, velocities;
    std::uint8_t priority = 0; // above 100: its voices are never stolen
    std::uint16_t outputs = 0; // the output kinds that may play it; 0 is any

    // Pitch, in cents
    std::uint8_t rootNote = 60; // plays the sample as it is
    std::int16_t pitch = 0;
    std::uint16_t pitchSpread = 0, sharedPitchSpread = 0; // the shared one is drawn once for all layers
    std::uint8_t bendRange = 0;                           // semitones
    std::span<const std::int8_t> bendCurve;               // 128, or none
    std::uint16_t vibratoDepth = 0;
    std::span<const std::int8_t> vibrato; // a value each tick, 64 is none
    bool vibratoAnywhere = false;         // starts at a random place

    // Volume and place
    std::uint8_t volume = 127, volumeSpread = 0;
    std::uint8_t pan = 64, panSpread = 0; // 64 is the middle
    std::uint8_t send = 0;
    std::uint8_t envelopeStart = 127;
    std::span<const SndEnvelopePoint> envelope;
    std::span<const std::int8_t> volumeCurve; // 128, or none
    std::span<const std::int8_t> tremolo;     // a factor each tick, 0..127
    std::uint8_t tremoloStarts = 0;           // starts at random before this place
};

// Reads one header of a bank's sound and leaves the list at the next.
struct SndParsedSample
{
    const char* fault = ""; // what is wrong with it
    bool more = false;      // another header follows
    SndSampleHeader header;
};
SndParsedSample SND_parseSampleHeader(SndTagReader& list, std::span<const std::byte> bank,
                                      int outputChannels);

// A stream's, which can change on the way: as long as both are equal the same voices play on.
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
    std::array<std::vector<std::byte>, kSndChannels> timeMarks; // copied: the header's chunk goes
    bool operator==(const SndVoiceSetup&) const = default;
};
struct SndStreamHeader
{
    SndStreamFormat format;
    SndVoiceSetup setup;
    std::int32_t sampleCount = 0;
    bool bigEndian = false; // the numbers in the stream's chunks
};
// Nothing for a header that cannot be played.
std::optional<SndStreamHeader> SND_parseStreamHeader(std::span<const std::byte> header, int outputChannels);

// Where the channels of a sample sound from by default.
std::array<SndAngle, kSndChannels> SND_channelAngles(int channels, int outputChannels);
SndAngle SND_panToAngle(int pan); // 0..127
