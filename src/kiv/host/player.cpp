/*
 * Runs the player for its host: it creates and ends the runtime, plays frames and passes on input
 * and calls. KivUpdate turns elapsed time into whole frames, and what is left over stays in the
 * root clip. KivUpdate and KivRender need an initialized player, whereas input, loads and calls do
 * nothing without one.
 */
#include "kiv/host/player.h"

#include "kiv/display/list.h"
#include "kiv/display/render.h"
#include "kiv/display/text_field.h"
#include "kiv/display/timeline.h"
#include "kiv/host/runtime.h"
#include "kiv/script/calls.h"
#include "kiv/script/classes.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"

KivHostCallbacks KivHost;
KivRuntime* KivRunning;

void KivInitialize()
{
    if (!KivHost.freeSized)
        KivHost.freeSized = [](void* memory, std::size_t) { KivHost.free(memory); };
    KivForgetReports();
    KivRunning = new KivRuntime;
    KivRegisterBuiltinClasses();
}

void KivShutdown()
{
    if (!KivRunning)
        return;
    // Movies are unloaded after the levels and script values that may refer to them, and while
    // kiv() still works, since unloading looks at the script's pool. Requests released by the
    // destructor later have no movie left and do not need kiv().
    KivUnloadAll(kiv().levels);
    kiv().script.releaseAll();
    KivLoadRequests::UnloadAll();
    delete std::exchange(KivRunning, nullptr);
    KivFreeSpareValues();
}

KivDisplayObject& KivGetLevel(int number)
{
    KivDisplayList& levels = kiv().levels;
    auto place = KivFindAtDepth(levels, number);
    // The search gives the place where the number belongs, so the insertion keeps the levels in
    // order of depth.
    if (place == levels.end() || (*place)->depth != number)
        place = levels.insert(place, new KivDisplayObject(nullptr, number));
    return **place;
}

static KivClip* rootClip()
{
    return KivGetLevel(0).clip();
}

const KivMovie* KivGetRootMovieInfo()
{
    return KivRunning && rootClip() ? rootClip()->request->movie : nullptr;
}

// The clock moves last, so the whole step sees the time at which it began.
static void stepFrame(std::uint32_t duration)
{
    KivRunTimers(duration);
    KivAdvanceAll(kiv().levels);
    KivRunActions();
    KivProcessInput();
    kiv().movies.Advance();
    kiv().clock += duration;
}

static void playFrames(std::uint32_t time)
{
    // Asks for the movie again after each step, because a step can replace or empty level 0. With
    // frames of 40 ms, a time of 100 plays two and stores 20.
    while (const KivMovie* movie = KivGetRootMovieInfo())
    {
        if (time < movie->frameDuration)
        {
            rootClip()->time = time;
            return;
        }
        stepFrame(movie->frameDuration);
        time -= movie->frameDuration;
    }
}

void KivUpdate(std::uint32_t milliseconds)
{
    static bool updating = false;
    if (updating || kiv().script.depth != 0)
        return;
    updating = true;
    {
        // Ends before `updating` is reset, so a host callback during the deferred unloading cannot
        // start another update.
        const KivLoadRequests::Pin pinned;
        if (const KivClip* root = rootClip())
            playFrames(root->time + milliseconds);
        else
        {
            // Without a root movie, loads must still advance or the first one would not appear.
            // Input from before it is dropped.
            kiv().movies.Advance();
            kiv().input.queue.clear();
        }
        kiv().script.tidy();
    }
    updating = false;
}

void KivRender()
{
    kiv().input.hits.clear();
    KivRenderLevels(kiv().levels);
}

void KivInputPointer(int x, int y)
{
    if (KivRunning)
        kiv().input.add(KivInputWord::ofPointer(x, y));
}

void KivInputButton(int key, KivKeyState state, int source)
{
    if (KivRunning)
        kiv().input.add(KivInputWord::ofKey(key, int(state), source));
}

void KivLoadMovieInto(std::string_view movie, std::string_view target)
{
    if (KivRunning)
        kiv().movies.LoadInto(movie, target);
}

std::string KivCallFunction(std::string_view function, std::string_view target,
                            std::span<const std::string_view> arguments)
{
    if (!KivRunning)
        return {};
    const KivLoadRequests::Pin pinned;
    const KivWhere root{&KivGetLevel(0)};
    const KivValuePtr self = KivFindTarget(root, target);
    KivVector<KivValuePtr> values;
    for (const std::string_view text : arguments)
        values.push_back(KivMakeString(text));
    const KivValuePtr called = KivGetVariable(root, function, KivLocals::none);
    // Without a target found, level 0 serves as `this`. The text is copied because the result
    // lasts only until the end of this statement.
    return std::string(KivValueToString(*KivCall(self ? *self : *root.object, *called, values)));
}

void KivReleaseCharacterData()
{
    if (KivRunning)
        KivReleaseHostData(kiv().levels);
}
