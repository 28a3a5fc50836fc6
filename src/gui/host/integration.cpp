/*
 * Connects the movie player with the rest of the program. A table of callbacks gives the player
 * memory, files, texts, sounds and drawing, while the functions below feed it input and time and
 * have it render. The allocator and the scale of the texts live in s_host, which exists from
 * KIVINTEGRATION_init to KIVINTEGRATION_shutdown, so the player may run only between the two. The
 * LOADBAR functions update and render frames of their own, for work that takes long.
 */
#include "gui/host/integration.h"

#include "comm/control.h"
#include "db/texts.h"
#include "gui/host/cursor.h"
#include "gui/host/drawing.h"
#include "gui/host/movie_sounds.h"
#include "gui/host/pad_input.h"
#include "gui/host/screen_guard.h"
#include "gui/host/small_objects.h"
#include "gui/host/text_fields.h"
#include "input/input_system.h"
#include "kiv/host/player.h"
#include "kiv/host/random.h"
#include "match/core/hooks.h"
#include "platform/clock.h"
#include "render/frame/projection.h"
#include "render/frame/renderer.h"
#include "shell/jobs.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/memory.h"
#include "system/periodic.h"
#include "system/print.h"

#include <charconv>

namespace
{

struct MenuHost
{
    GUI::SmallObjAllocator memory;
    float textScale = 0; // pixels per unit at which the present texts were made
    bool overMatch = false, loadingText = false;
    // Set by renderOwnFrame alone. LOADBAR_refresh measures its interval from here.
    std::uint64_t lastRefresh = 0; // nanoseconds
};
std::unique_ptr<MenuHost> s_host;

// The copy comes from the allocator to which KivHost.free returns blocks, so the player can
// release it. The result is null if the allocator gives no block.
char* copyForPlayer(const std::string& text)
{
    auto* const copy = static_cast<char*>(s_host->memory.allocate(text.size() + 1));
    return copy ? std::strcpy(copy, text.c_str()) : nullptr;
}

char* KIVINTEGRATION_dataCallback(std::string_view request)
{
    return copyForPlayer(request == "in_kiv" ? "1" : KIVINTEGRATION_getData(request));
}

char* KIVINTEGRATION_dataCallbackSuccess(std::string_view request)
{
    // The pair is appended whatever the data holds: "a=1" becomes "a=1&success=1". It tells that
    // the request was answered, not what the answer was.
    return copyForPlayer(KIVINTEGRATION_getData(request) + "&success=1");
}

// Replaces a text of the form "$123" by the localized text with that id. In a text that begins with "$$", the
// first "$" is removed and the rest is shown unchanged (FEREPLY_addPlainText).
void* KIVINTEGRATION_textCallback(const KivTextRequest& given, int& lines)
{
    constexpr float kInset = 2;
    KivTextRequest request = given;
    // Declared out here because request.text only refers to the characters, which must last until
    // KivAuxCreateText has read them.
    std::string localized;
    if (given.text.starts_with("$$"))
        request.text.remove_prefix(1);
    else if (given.text.starts_with('$'))
    {
        // The digits count up to the first other character, so "$12ab" gives 12. If no number can
        // be read, from_chars leaves the id at 0.
        std::int32_t id = 0;
        std::from_chars(given.text.data() + 1, given.text.data() + given.text.size(), id);
        request.text = localized = DB::GetLocalizedText({id});
    }
    const auto [left, top, right, bottom] = given.bounds;
    // Moves the box without shrinking it: a width from 10 to 110 becomes 12 to 112.
    request.bounds = {left + kInset, top + kInset, right + kInset, bottom + kInset};
    return request.text.empty() ? nullptr : KivAuxCreateText(request, s_host->textScale, lines);
}

void KIVINTEGRATION_draw3D(std::string_view name, std::string_view, const KivBounds& bounds)
{
    // The bounds are in the movie's own units. The current matrix turns them into pixels, which
    // the handler is given.
    const KivPoint first = KivAuxTransformPoint({bounds.left, bounds.top});
    const KivPoint second = KivAuxTransformPoint({bounds.right, bounds.bottom});
    // Shapes still waiting in the batch belong beneath the 3D picture.
    KivAuxFlush();
    FEHANDLER_draw(name, first.x, first.y, second.x, second.y);
    // The handler may have left screen space, which the movie's next shapes need.
    SGR_setScreenSpace(true);
}

void KIVINTEGRATION_setHostCallbacks()
{
    KivHost = {};
    // The two lambdas look s_host up at each call, so the player must not allocate or free once it
    // is gone.
    KivHost.alloc = [](std::size_t size) { return s_host->memory.allocate(size); };
    KivHost.free = [](void* block) { s_host->memory.free(block); };
    KivHost.loadFile = VornKivAsynchLoad::LoadFile;
    KivHost.unloadMovieFiles = KivAuxUnloadMovie;
    KivHost.fsCommand = KivHost.setExternVariable = KIVINTEGRATION_doCommand;
    KivHost.loadVariables = KIVINTEGRATION_dataCallbackSuccess;
    KivHost.getExternVariable = KIVINTEGRATION_dataCallback;
    KivHost.createText = KIVINTEGRATION_textCallback;
    KivHost.releaseText = KivAuxReleaseText;
    KivHost.drawText = KivAuxDrawTextCallback;
    KivHost.resolveShape = KivAuxResolveShape;
    KivHost.resolveSound = KivAuxImportSound;
    KivHost.playSound = KivAuxPlaySound;
    KivHost.playSoundById = KivAuxPlaySoundById;
    KivHost.setMatrix = KivAuxSetMatrix;
    KivHost.setColourTransform = KivAuxSetColourTransform;
    KivHost.drawShape = [](KivHandle shape, KivMaskMode mode)
    {
        // A handle for which no model is found draws nothing.
        if (const KivAuxModel* model = KivAuxFindModel(shape))
            KivAuxDrawModel(*model, mode);
    };
    KivHost.customControl = KIVINTEGRATION_draw3D;
}

void drawLoadingText()
{
    constexpr KivBounds kPlace = {171.5f, 384, 683.5f, 414};
    constexpr std::uint32_t kColour = 0xFFEFF3F5;
    constexpr float kSize = 22;
    constexpr TextId kLoading{53};
    const std::string text = DB::GetLocalizedText(kLoading);
    int lines = 0;
    // Made anew for each frame and freed at the end of this function. That works because a
    // textured drawing is finished before KivAuxDrawTextCallback returns.
    const std::unique_ptr<KivAuxTextRecord> record(KivAuxCreateText({.font = "Roboto Condensed Bold Italic",
                                                                     .bounds = kPlace,
                                                                     .colour = kColour,
                                                                     .size = kSize,
                                                                     .text = text},
                                                                    s_host->textScale, lines));
    if (record)
        KivAuxDrawTextCallback(record.get());
}

// Opens and closes a frame by itself, so it must not be called inside another one.
void renderOwnFrame()
{
    SGR_beginFrame(FrameClear::yes);
    KIVINTEGRATION_render();
    SGR_endFrame();
    s_host->lastRefresh = PLATFORM_nanoseconds();
}

// Fonts and texts have no arenas of their own, so all three pairs describe the main arena.
const DataHandler kMemoryStatistics("data_mem_stats",
                                    [](const FeArgs&)
                                    {
                                        // The reply takes an int, so 3 GiB of free memory are
                                        // reported as 2147483647.
                                        const auto clamped = [](std::size_t bytes)
                                        { return int(std::min<std::size_t>(bytes, INT32_MAX)); };
                                        FeReply reply;
                                        for (const std::string arena : {"", "FF", "FTex"})
                                        {
                                            FEREPLY_addInt(reply, arena + "Total", clamped(MEM_totalfree()));
                                            FEREPLY_addInt(reply, arena + "Largest",
                                                           clamped(MEM_largestfree()));
                                        }
                                        return reply;
                                    });

} // namespace

void KIVINTEGRATION_init()
{
    // Comes first, because the callbacks set below take their memory from it.
    s_host = std::make_unique<MenuHost>();
    const bool isLinked = MATCH_hooks.link.isActive();
    if (isLinked) // the menus that all machines share come when the host wants them
        SCREENGUARD_begin();
    else
        SCREENGUARD_end();
    // The scripts of linked machines must come to the same results.
    KivRandomSeed(isLinked ? 1 : std::uint32_t(PLATFORM_nanoseconds()));
    // The table must be filled before KivInitialize, so that the player finds its allocator and
    // loader from the start.
    KIVINTEGRATION_setHostCallbacks();
    KivAuxInitialize();
    CURSOR_load();
    KivInitialize();
}

void KIVINTEGRATION_shutdown()
{
    // Makes a second call, or one without a preceding init, harmless.
    if (!s_host)
        return;
    // Loads under way are finished first, while there is still a player to receive them. The
    // player then shuts down with its callbacks intact, and the host goes last because its
    // allocator must be there for every block that is given back.
    VornKivAsynchLoad::WaitAll();
    KivShutdown();
    CURSOR_free();
    KivAuxShutdown();
    KivHost = {};
    s_host.reset();
}

bool KIVINTEGRATION_isRunning()
{
    return s_host != nullptr;
}

void KIVINTEGRATION_takeInput()
{
    FE_followLastControllers();
    // KIVINTEGRATION_Input runs even if the automatic input is switched off, since its result is
    // only an argument. A positive one restarts the pause of the automatic input.
    if (s_host && INPUTSYS_getmode() == InputMode::menu)
        KIVINTEGRATION_gremlinStep(KIVINTEGRATION_Input() > 0);
}

void KIVINTEGRATION_update(std::uint32_t milliseconds)
{
    // Polled first, so that files that have arrived can take part in this update.
    VornKivAsynchLoad::Poll();
    KivUpdate(milliseconds);
}

void KIVINTEGRATION_render()
{
    const StageView view = FE_getStageView();
    // Texts are pictures made for one scale, so they are dropped when it changes and have to be
    // made again. The new scale must be stored before KivRender, as the text callback reads it.
    // The initial 0 makes the first frame count as a change.
    if (std::exchange(s_host->textScale, view.scale) != view.scale)
        KivReleaseCharacterData();
    // Remembered and restored at the end, because the caller may be in the middle of a frame that
    // is not in screen space.
    const bool wasScreenSpace = SGR_isScreenSpace();
    SGR_setScreenSpace(true);
    KivAuxBeginDrawing(view);
    if (s_host->loadingText)
        drawLoadingText();
    else
    {
        KivRender();
        // Drawn after the movies, so the pointer lies on top of them.
        if (FE_inFrontEnd || s_host->overMatch)
            CURSOR_draw();
    }
    // The last shapes are still waiting and must be drawn before screen space is left.
    KivAuxFlush();
    SGR_setScreenSpace(wasScreenSpace);
}

std::size_t FE_countPlayerBlocks()
{
    return s_host->memory.blocksInUse();
}

StageView FE_getStageView()
{
    return {SGR_getScreenWidth(), SGR_getScreenHeight()};
}

void FE_loadGlobalMovie()
{
    KivLoadMovieInto("global", "_level0");
}

void FE_setUiOverMatch(bool on)
{
    // Needs a running host, as does FE_setLoadingText.
    s_host->overMatch = on;
}

void FE_showTunesOverlay()
{
    // Linked machines must run the same movies, but each chooses its own songs.
    if (s_host && (FE_inFrontEnd || s_host->overMatch) && !COMM_control(COMM_MSG_ISCONNECTED))
        KivLoadMovieInto("qv_tunes", "_level8");
}

void FE_setLoadingText(bool on)
{
    s_host->loadingText = on;
}

void LOADBAR_show()
{
    constexpr int kUpdatesUntilComplete = 6; // the movie loads others in its turn
    KivLoadMovieInto("loading", "_level0");
    // Each round waits for the files requested so far and then lets the movie run, which may
    // request more. Six rounds thus cover loads nested that deep.
    for (int i = 0; i < kUpdatesUntilComplete; ++i)
    {
        VornKivAsynchLoad::WaitAll();
        KIVINTEGRATION_update();
    }
    // If no root movie has come up by now, the plain text takes its place.
    FE_setLoadingText(!KivGetRootMovieInfo());
    renderOwnFrame();
}

void LOADBAR_hide()
{
    FE_setLoadingText(false);
    KivLoadMovieInto("", "_level0");
}

void LOADBAR_refresh()
{
    constexpr std::uint32_t kIntervalMilliseconds = 150;
    constexpr std::uint64_t kNanosecondsPerMillisecond = 1'000'000;
    // Cheap enough to be called often during long work: until 150 ms have passed since the last
    // frame of this kind, it returns at once.
    if (!s_host || !FEJOBS_isRunning() ||
        PLATFORM_nanoseconds() - s_host->lastRefresh < kIntervalMilliseconds * kNanosecondsPerMillisecond)
        return;
    // The movie always advances by 150 ms, however long the gap was, so after a stall of 400 ms it
    // runs on without a jump.
    KIVINTEGRATION_update(kIntervalMilliseconds);
    renderOwnFrame();
    SYNCTASK_run();
}
