// The speech library builds spoken lines from recorded fragments. The host adds banks of speech events, one
// for each channel, and the phrase records of its recordings (format.h), and asks for lines by event and
// arguments. Requests wait until the host has a channel served; then the best of them is built and its
// fragments are handed to the host, which plays them. Main thread only.
#pragma once

#include "snd/speech/bank.h"

#include <functional>
#include <initializer_list>

inline constexpr int kSpchChannels = 8, kSpchRequests = 16;

// A bank's two identifier bytes and the number of one of its events.
constexpr std::uint32_t SPCH_makePhraseId(int first, int second, int event)
{
    return std::uint32_t(first) << 24 | std::uint32_t(second & 255) << 16 | std::uint32_t(event & 0xFFFF);
}

struct SpchRequest
{
    int number = 0; // counts from 1
    std::uint32_t phraseId = 0;
    std::vector<std::uint32_t> arguments;
    int argumentAt(int position) const // from 1; 0 if the request has fewer
    {
        return position > 0 && std::size_t(position) <= arguments.size()
                   ? int(arguments[std::size_t(position) - 1])
                   : 0;
    }
};

// A fragment to be played.
struct SpchSample
{
    int phrase;                 // the handle of its record
    std::uint32_t offset, size; // of the fragment in the record's data
    std::uint32_t phraseId;     // of the request
    int channel;
    int id, subId, recording; // the record's, and which of its recordings
    bool isFirst, atOnce;
    int request;
};

enum class SpchFate
{
    spoken,
    expired,
    replaced, // by a later or more important line
    unfit,    // no template or recording fits, or the host refused it
    stopped
};

struct SpchHost
{
    std::function<void(const SpchSample&)> play;
    std::function<std::uint32_t()> clock; // lifetimes count its units
    // The rest may be empty. `resolve` makes a flag of an argument (format.h); without it the flag is set
    // unless the argument is 0. `accept` may refuse a request when its turn has come. `replace` may change
    // one that cannot be built, and is asked again until that succeeds or it returns false.
    std::function<bool(std::uint32_t argument, int code, std::uint32_t phraseId)> resolve = {};
    std::function<bool(std::uint32_t phraseId)> accept = {};
    std::function<bool(int attempt, SpchRequest&)> replace = {};
    std::function<void(const SpchRequest&, SpchFate)> settled = {}; // what became of a request
};

void SPCH_init(SpchHost host, std::uint32_t seed, int bytesPer100ms);
void SPCH_shutdown();

// Returns the record's handle, or -1 if it is damaged or one with the same id and sub-id is there already.
int SPCH_addPhrase(std::span<const std::byte> record);
void SPCH_removePhrase(int handle);
const SpchPhrase* SPCH_getPhrase(int handle);
void SPCH_setSeed(std::uint32_t seed); // selects the partitions of partitioned records

// False, with a message that names the source, if the file is damaged or its identifier is taken.
bool SPCH_addBank(std::span<const std::byte> file, int channel, std::string_view source);
void SPCH_removeBank(int channel);

// Returns the request's number, or 0 if it was refused: by chance, because no bank has the event, or because
// more important lines are waiting.
int SPCH_queuePhrase(std::uint32_t phraseId, std::span<const std::uint32_t> arguments);
bool SPCH_service(int channel); // true if a line was played
void SPCH_stopAll();            // drops all requests
void SPCH_stopOlder();          // all but those of this moment

// In mode 1 the banks limit the length of lines and the priority of events.
void SPCH_setChannelMode(int channel, int mode);
void SPCH_setClockOffset(std::uint32_t units); // added when the age of requests is measured
