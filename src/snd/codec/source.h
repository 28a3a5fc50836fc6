// Where a voice's samples come from: one channel of a sound, in memory or streamed, in any codec.
#pragma once

#include "snd/codec/header.h"
#include "snd/mix/stage.h"

class SndStreamQueue;

class SndSource : public SndStage
{
public:
    SndSource() : SndStage(SndOrder::source) {}
    virtual int position() const = 0; // in samples, of a loop the place within it
    // That it can give without waiting for a stream.
    virtual int samplesReady() const { return INT32_MAX; }
};

struct SndSourceSetup
{
    SndCodec codec;
    int revision = 0;
    // In memory. A loop ends with the sound's stop only.
    std::span<const std::byte> data = {}, loopData = {};
    int sampleCount = 0, loopStart = -1, loopEnd = -1;
    // Or this channel of a stream.
    SndStreamQueue* stream = nullptr;
    int channel = 0;
};
// Null when the library's heap is full.
std::unique_ptr<SndSource> SND_createSource(const SndSourceSetup& setup);
