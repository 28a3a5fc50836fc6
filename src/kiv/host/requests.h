// Reference-counted load requests. A movie is loaded once, however many display objects show it or import
// from it. When the last reference goes, its image's relocation is undone and the host may free the image.
#pragma once

#include "kiv/image/records.h"
#include "kiv/value/memory.h"

enum class KivLoadState
{
    requested = 1,
    loading, // a movie that failed to load stays in this state
    relocated,
    loaded // and so are all movies that it imports from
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
void KivRelease(KivLoadRequest* request);    // the last release unloads the movie
using KivObjectPtr = KivPtr<KivLoadRequest>; // a counted reference to a request

namespace KivLoadRequests
{

KivObjectPtr FindOrAdd(std::string_view name);
// Returns the request whose image contains the address, or null.
KivLoadRequest* Holding(const void* address);
// Passes new requests to the host and resolves the imports of movies whose dependencies have arrived. Appends
// the requests that have become fully loaded to `arrivals`.
void Process(KivVector<KivObjectPtr>& arrivals);
// Unloads every movie at shutdown, even those kept alive by circular imports or leaked script objects.
void UnloadAll();

// Defers all unloading for as long as it exists, because a running script may unload its own movie.
class Pin
{
public:
    Pin();
    ~Pin();
    Pin(const Pin&) = delete;
};

} // namespace KivLoadRequests

// The host's answer to `loadFile`, which also releases the reference that the host received. An empty image
// means that the file could not be loaded. A damaged image is refused with a message and passed to
// `unloadMovieFiles` at once.
void KivLoadMovie(KivLoadRequest* request, std::span<std::byte> movieImage = {},
                  std::span<const std::byte> constantImage = {}, void* hostData = nullptr);

// Preloads a movie. It stays loaded for as long as the caller keeps the result.
inline KivObjectPtr KivRequestMovie(std::string_view name)
{
    return KivLoadRequests::FindOrAdd(name);
}
inline bool KivIsMovieLoaded(const KivObjectPtr& request)
{
    return request && request->state == KivLoadState::loaded;
}
