/*
 * Connects load requests with the display objects that wait for them. LoadInto empties the target
 * and notes it in m_waiting; Advance collects the finished requests and shows them in their
 * targets.
 */
#include "kiv/host/movie_list.h"

#include "kiv/display/list.h"
#include "kiv/display/timeline.h"
#include "kiv/host/runtime.h"
#include "kiv/script/variables.h"

void KivMovieList::LoadInto(std::string_view movie, std::string_view targetPath)
{
    const KivValuePtr found = KivFindTarget({&KivGetLevel(0)}, targetPath);
    if (KivDisplayObject* target = found ? found->as<KivDisplayObject>() : nullptr)
        LoadInto(movie, *target);
}

void KivMovieList::LoadInto(std::string_view movie, KivDisplayObject& target)
{
    // Before the target lets go of it: a movie that takes its own place is not loaded again.
    const KivObjectPtr request = movie.empty() ? nullptr : KivLoadRequests::FindOrAdd(movie);
    // Process reports a movie only when it becomes loaded, so one that already is has to be added
    // here.
    if (KivIsMovieLoaded(request))
        m_arrivals.push_back(request);
    KivReset(target);
    // Drops an earlier load for this target, so the latest one wins.
    forget(target);
    if (request)
        m_waiting.push_back({request, &target});
}

void KivMovieList::Advance()
{
    KivLoadRequests::Process(m_arrivals);
    if (m_arrivals.empty())
        return;
    // Takes the list away first, so that loads requested meanwhile wait for the next call.
    for (const KivObjectPtr& arrival : std::exchange(m_arrivals, {}))
        for (;;)
        {
            // Searches from the start after each hit, because resetting or showing a target can
            // change m_waiting.
            const auto waiting =
                std::ranges::find_if(m_waiting, [&](auto& w) { return w.request == arrival.get(); });
            if (waiting == m_waiting.end())
                break;
            KivDisplayObject& target = *waiting->target;
            m_waiting.erase(waiting);
            KivReset(target);
            KivShow(target, arrival->movie->head);
            KivAdvanceClip(target);
        }
    KivRunActions();
}

void KivMovieList::forget(const KivDisplayObject& target)
{
    std::erase_if(m_waiting, [&](const KivMovieAttachment& waiting) { return waiting.target == &target; });
}
