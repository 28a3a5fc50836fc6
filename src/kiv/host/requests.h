// A movie is loaded once, however many places show it or import from it. Its request counts them; with the
// last one the image is turned back and the host may free it.
#pragma once

#include "kiv/image/records.h"
#include "kiv/value/memory.h"

enum class KivLoadState
{
    requested = 1,
    loading, // also one that could not be loaded
    relocated,
    loaded // with all that it imports from
};

struct KivLoadRequest : KivHosted
{
    int count = 0;
    KivString name;
    KivLoadState state = KivLoadState::requested;
    std::span<std::byte> image;
    KivMovie* movie = nullptr;
    void* hostData = nullptr;
};

inline void KivAddRef(KivLoadRequest* request)
{
    ++request->count;
}
void KivRelease(KivLoadRequest* request);    // the last one ends it
using KivObjectPtr = KivPtr<KivLoadRequest>; // what a host keeps while it loads

namespace KivLoadRequests
{

KivObjectPtr FindOrAdd(std::string_view name);
KivLoadRequest* Holding(const void* address); // the one in whose image this lies, or null
// Asks the host for what is new and binds what can be bound. Adds those that are now loaded to the arrivals.
void Process(KivVector<KivObjectPtr>& arrivals);
// At the player's end: also movies that import each other, and those that a forgotten object still holds.
void UnloadAll();

// While one of these exists no request ends: a script may unload the movie that it stands in.
class Pin
{
public:
    Pin();
    ~Pin();
    Pin(const Pin&) = delete;
};

} // namespace KivLoadRequests

// The host's answer to `loadFile`; it gives back the reference that came with it. An empty image says that
// the file could not be loaded. Damaged images are refused with a message, and go to `unloadMovieFiles` at
// once.
void KivLoadMovie(KivLoadRequest* request, std::span<std::byte> movieImage = {},
                  std::span<const std::byte> constantImage = {}, void* hostData = nullptr);

// Loads a movie ahead, and keeps it while the result is kept.
inline KivObjectPtr KivRequestMovie(std::string_view name)
{
    return KivLoadRequests::FindOrAdd(name);
}
inline bool KivIsMovieLoaded(const KivObjectPtr& request)
{
    return request && request->state == KivLoadState::loaded;
}
