#include "lab/match/slow_presentation.h"

#include "match/core/actors.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "system/random.h"

namespace Lab
{

namespace
{

struct SlowPresentation
{
    Random32 random;
    CutSceneState scene = CutSceneState::idle;
    int sceneFrames = 0;
    bool repeats = false;
    CameraShot shot = CameraShot::openPlay;
    int closeUpFrames = 0;
    bool suspended = false;
    bool replaying = false;
    int replayFrames = 0;
    int stored = 0, cursor = 0; // highlights

    int drawFrames() { return 1 + int(random.next() % 200); }
};
SlowPresentation g_slow;

// One script for every kind and key.
std::span<const CutSceneEntry> listScripts()
{
    constexpr int kKeys = 13;
    static const std::vector<CutSceneEntry> library = []
    {
        std::vector<CutSceneEntry> entries;
        for (int kind = int(CutSceneKind::walkOut); kind <= int(CutSceneKind::shootoutMiss); kind++)
            for (int key = 0; key < kKeys; key++)
                entries.push_back({"scene", CutSceneKind(kind), key});
        return entries;
    }();
    return library;
}

bool loadScene(const CutSceneEntry&)
{
    if (g_slow.scene != CutSceneState::idle)
        return false;
    g_slow.scene = CutSceneState::loading;
    g_slow.sceneFrames = g_slow.drawFrames();
    return true;
}

// Like a real scene it freezes the match and leaves the players wherever it has moved them.
void startScene(bool repeat)
{
    g_slow.scene = CutSceneState::playing;
    g_slow.sceneFrames = g_slow.drawFrames();
    g_slow.repeats = repeat;
    g_slow.shot = CameraShot::cutScene;
    BESIM_freeze();
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            ACTOR_of(*player).setPosition({float(player.number()) * 40, 0, 0});
}

void stopScene()
{
    if (std::exchange(g_slow.scene, CutSceneState::idle) == CutSceneState::playing)
        BESIM_unfreeze();
}

void updateScene()
{
    if (--g_slow.sceneFrames > 0)
        return;
    if (g_slow.scene == CutSceneState::loading)
        g_slow.scene = CutSceneState::ready;
    else if (g_slow.scene == CutSceneState::playing && !g_slow.repeats)
        stopScene();
}

bool startReplay(ReplaySource)
{
    g_slow.replaying = true;
    g_slow.replayFrames = g_slow.drawFrames();
    EVENT_post(GameEvent::highlightStarted);
    return true;
}

void endReplay()
{
    if (std::exchange(g_slow.replaying, false))
        EVENT_post(GameEvent::replayEnded);
}

void selectShot(const ShotRequest& request)
{
    g_slow.shot = request.shot;
    g_slow.closeUpFrames = g_slow.drawFrames();
}

} // namespace

void installSlowPresentation(std::uint32_t seed)
{
    g_slow = {};
    g_slow.random.seed(seed);
    MATCH_hooks.cutScenes = {.update = updateScene,
                             .state = [] { return g_slow.scene; },
                             .library = listScripts,
                             .queue = loadScene,
                             .start = startScene,
                             .stop = stopScene};
    MATCH_hooks.camera = {.shot = [] { return std::optional(g_slow.shot); },
                          .setShot = selectShot,
                          .isCloseUpFinished = [] { return --g_slow.closeUpFrames <= 0; }};
    MATCH_hooks.replay = {.suspendRecording = [](bool suspended) { g_slow.suspended = suspended; },
                          .isRecordingSuspended = [] { return g_slow.suspended; }};
    MATCH_hooks.highlights = {.capture = [](const Highlight&) { g_slow.stored++; },
                              .followsHighlight = [](int) { return g_slow.random.next() % 2 == 0; },
                              .first = [] { return (g_slow.cursor = 0) < g_slow.stored; },
                              .next = [] { return ++g_slow.cursor < g_slow.stored; },
                              .startReplay = startReplay,
                              .stepReplay = [] { return --g_slow.replayFrames <= 0; },
                              .endReplay = endReplay};
}

void pressSkipAtRandom()
{
    constexpr int kMeanFramesBetweenPresses = 300;
    if (g_slow.random.next() % kMeanFramesBetweenPresses == 0)
        EVENT_post(GameEvent::skipRequested);
}

bool isPresentationBusy()
{
    return g_slow.scene != CutSceneState::idle || g_slow.replaying;
}

} // namespace Lab
