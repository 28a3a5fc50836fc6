// Where a voice's samples come from: one channel of a sound, in memory or streamed, in any codec.
#pragma once

#include "snd/codec/header.h"
#include "snd/mix/stage.h"

class SndStreamQueue;

class SndSource : public SndStage
{
public:
    SndSource() : SndStage(SndOrder::source) {}
    virtual int position() const = 0; // in samples; within the loop for a looping sound
    // Returns how many samples are available without waiting for stream data.
    virtual int samplesReady() const { return INT32_MAX; }
};

struct SndSourceSetup
{
    SndCodec codec;
    int revision = 0;
    // For a sample in memory. A loop repeats until the sound is stopped.
    std::span<const std::byte> data = {}, loopData = {};
    int sampleCount = 0, loopStart = -1, loopEnd = -1;
    // For one channel of a stream.
    SndStreamQueue* stream = nullptr;
    int channel = 0;
};
// Returns null if the library's heap is full.
std::unique_ptr<SndSource> SND_createSource(const SndSourceSetup& setup);
