/*
 * Takes a movie from its name to a loaded image and back. Process passes new requests to the host,
 * KivLoadMovie checks and relocates the answer, and Process marks it loaded once its imports are
 * ready. References decide when a movie is unloaded, and a Pin holds an extra one on the listed
 * requests.
 */
#include "kiv/host/requests.h"

#include "kiv/host/runtime.h"
#include "kiv/image/check.h"
#include "kiv/image/relocate.h"
#include "system/print.h"

// The oldest first. It holds none of them, and outlives the player, as a request that the host still has may.
static std::vector<KivLoadRequest*> g_requests;
static std::vector<KivLoadRequest*> g_pinned;
static int g_pins;

// Clears the movie first, so a second call does nothing. The script's pool is dropped if it lies
// in this image, and relocation is undone before the host may free the files.
static void unload(KivLoadRequest& request)
{
    KivMovie* const movie = std::exchange(request.movie, nullptr);
    if (!movie)
        return;
    if (KivLoadRequests::Holding(kiv().script.pool.items.get()) == &request)
        kiv().script.pool = {};
    request.state = KivLoadState::loading;
    KivUnrelocateMovie(*movie, std::exchange(request.image, {}));
    KivHost.unloadMovieFiles(request.hostData);
}

void KivRelease(KivLoadRequest* request)
{
    if (--request->count > 0)
        return;
    unload(*request);
    std::erase(g_requests, request);
    delete request;
}

static void pin(KivLoadRequest* request)
{
    KivAddRef(request);
    g_pinned.push_back(request);
}

namespace KivLoadRequests
{

Pin::Pin()
{
    // Only the outermost pin takes references; requests added while it exists are pinned by
    // FindOrAdd.
    if (g_pins++ == 0)
        std::ranges::for_each(g_requests, pin);
}

Pin::~Pin()
{
    if (--g_pins != 0)
        return;
    for (KivLoadRequest* request : g_pinned)
        KivRelease(request);
    g_pinned.clear();
}

KivObjectPtr FindOrAdd(std::string_view name)
{
    for (KivLoadRequest* request : g_requests)
        if (request->name == name)
            return request;
    // A new request starts with a count of 0, so the returned pointer is what keeps it.
    KivLoadRequest* request = g_requests.emplace_back(new KivLoadRequest{.name = KivString(name)});
    if (g_pins)
        pin(request);
    return request;
}

KivLoadRequest* Holding(const void* address)
{
    // The subtraction is unsigned, so one comparison tests both ends. For an image at 1000 with
    // 200 bytes, 1100 gives 100 and matches, while 990 wraps to a huge number. An empty image
    // matches nothing.
    for (KivLoadRequest* request : g_requests)
        if (std::uintptr_t(address) - std::uintptr_t(request->image.data()) < request->image.size())
            return request;
    return nullptr;
}

void Process(KivVector<KivObjectPtr>& arrivals)
{
    const Pin pinned; // so the list only grows
    for (bool changed = true; std::exchange(changed, false);)
        for (std::size_t i = g_requests.size(); i-- > 0;)
        {
            KivLoadRequest& request = *g_requests[i];
            if (request.state == KivLoadState::requested)
            {
                // Set before the call, because the host may answer at once, and the answer sets
                // the state to relocated.
                request.state = KivLoadState::loading;
                KivAddRef(&request);
                KivHost.loadFile(request.name, &request);
                changed = true;
            }
            if (request.state == KivLoadState::relocated && KivImportsReady(*request.movie))
            {
                request.state = KivLoadState::loaded;
                KivBindMovie(*request.movie, request.hostData);
                arrivals.emplace_back(&request);
                changed = true;
            }
        }
}

void UnloadAll()
{
    // Keeps requests from being erased from the list while the loop runs over it.
    const Pin pinned;
    for (KivLoadRequest* request : g_requests)
        unload(*request);
    // Requests that the host still holds stay valid but have no effect; the next player requests its movies
    // again.
    g_requests.clear();
}

} // namespace KivLoadRequests

void KivLoadMovie(KivLoadRequest* answered, std::span<std::byte> movieImage,
                  std::span<const std::byte> constantImage, void* hostData)
{
    // Takes the host's reference without adding one, so each return below releases it.
    const auto request = KivObjectPtr::takeOver(answered);
    if (movieImage.empty() && !hostData)
        return;
    // An answer may come after the player that asked has ended.
    if (!std::ranges::count(g_requests, answered))
        return KivHost.unloadMovieFiles(hostData);
    // Checked before relocation changes the image. A refused movie stays in the loading state and
    // is not requested again.
    if (const char* damage = KivCheckMovie(movieImage, constantImage))
    {
        PRINT_message("KivLoadMovie - %s is damaged: %s\n", request->name.c_str(), damage);
        return KivHost.unloadMovieFiles(hostData);
    }
    request->state = KivLoadState::relocated;
    request->image = movieImage;
    request->hostData = hostData;
    request->movie = &KivRelocateMovie(movieImage, constantImage, hostData);
    KivHost.movieRelocated(constantImage);
}

void KivHostCallbacks::loadNothing(std::string_view, KivLoadRequest* request)
{
    // Answers without an image, which gives the reference back.
    KivLoadMovie(request);
}
