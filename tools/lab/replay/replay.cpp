// lab replay: draws the replays of goals and other moments as the game shows them, and checks that they are
// true to what was played.

#include "gui/host/integration.h"
#include "gui/screens/replays/replay_viewer.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/replay/replay_check.h"
#include "lab/replay/strip.h"
#include "lab/view/shown_match.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "pres/camera/camera.h"
#include "pres/replay/director.h"
#include "pres/replay/replay_store.h"
#include "render/frame/renderer.h"
#include "shell/requests/handlers.h"

namespace Lab
{
namespace
{

// Plays until a replay begins, and draws it in pictures that are `apart` steps from one another.
bool drawReplays(const Arguments& arguments)
{
    constexpr int kLongestMatch = 100000;
    const auto shown = enterForStrip(arguments, {"HALF_SECONDS=120"});
    if (!shown)
        return false;
    const int apart = arguments.number("--apart", 16), wanted = arguments.number("--replays", 3);
    const int key = arguments.number("--key", int(DirectorKey::goal));
    Strip strip;
    int replays = 0;
    bool drawn = false; // something of the present replay
    for (int step = 0, inReplay = 0; step < kLongestMatch && !shown->isOver() && replays < wanted; step++)
    {
        inReplay = REPLAY_isPlaying() ? inReplay + 1 : 0;
        shown->step();
        const int script = HIGHLIGHT_currentScript();
        if (!REPLAY_isPlaying() || script < 0 || int(HIGHLIGHT_scripts()[script].key) != key)
        {
            if (!REPLAY_isPlaying() && std::exchange(drawn, false))
            {
                strip.endRow();
                replays++;
            }
            continue;
        }
        if (inReplay == 0)
            std::printf("replay %d, at %d:%02d: script %d\n", replays + 1, match().state.clock.matchTime / 60,
                        match().state.clock.matchTime % 60, script);
        if (inReplay % apart == 0)
            strip.add(shown->picture());
        drawn = true;
    }
    if (strip.isEmpty())
        return std::puts("lab replay: this match has no such replay; try another --seed"), false;
    return Forge::writePicture(strip.sheet(), arguments.value("--png"));
}

// Opens the viewer in the running match, and presses its buttons through the panel's commands.
bool drawViewer(const Arguments& arguments)
{
    constexpr int kStepsIntoPlay = 900, kStepsApart = 60;
    const auto shown = enterForStrip(arguments);
    if (!shown)
        return false;
    KIVINTEGRATION_init();
    for (int step = 0; step < kStepsIntoPlay || match().state.playState != PlayState::open; step++)
        shown->step();
    MATCH_hooks.replay.openViewer = FEREPLAY::enterViewer;
    KIVINTEGRATION_doCommand("game_replay_enter", "");
    Strip strip;
    for (const char* const command :
         {"game_replay_stop", "game_replay_frewind", "game_replay_play", "game_replay_next_cam",
          "game_replay_sforward", "game_replay_hide", "game_replay_exit"})
    {
        for (int step = 0; step < kStepsApart; step++)
        {
            shown->step();
            FEREPLAY::updatePanel();
            KIVINTEGRATION_update();
        }
        KIVINTEGRATION_doCommand(command, "");
        shown->step();
        KIVINTEGRATION_update();
        strip.add(shown->picture({}, 1, KIVINTEGRATION_render));
    }
    KIVINTEGRATION_shutdown();
    return Forge::writePicture(strip.sheet(), arguments.value("--viewer"));
}

// From just before a goal until play goes on: the celebration, the replay and the kick-off.
bool filmGoal(const Arguments& arguments)
{
    constexpr int kLongestMatch = 100000, kLongestFilm = 3000;
    const auto shown = enterForStrip(arguments, {"HALF_SECONDS=120"});
    if (!shown)
        return false;
    const auto goals = [] { return match().statistics.teams[0].goals + match().statistics.teams[1].goals; };
    for (int step = 0; step < kLongestMatch && !shown->isOver() && goals() == 0; step++)
        shown->step();
    const int apart = arguments.number("--apart", 20);
    Strip strip;
    for (int step = 0; step < kLongestFilm && match().state.playState != PlayState::open; step++)
    {
        shown->step();
        if (step % apart == 0)
            strip.add(shown->picture());
    }
    return !strip.isEmpty() && Forge::writePicture(strip.sheet(), arguments.value("--film"));
}

int showReplay(const Arguments& arguments)
{
    if (arguments.has("--film") || arguments.has("--viewer"))
    {
        const bool drawn = arguments.has("--film") ? filmGoal(arguments) : drawViewer(arguments);
        SGR_shutdown();
        return drawn ? 0 : 1;
    }
    if (arguments.has("--png"))
    {
        const bool drawn = drawReplays(arguments);
        SGR_shutdown();
        return drawn ? 0 : 1;
    }
    if (arguments.has("--check"))
        return checkReplays(arguments.settings(), arguments.number("--matches", 20)) ? 0 : 1;
    return std::puts("lab replay: say --png FILE or --check"), kUsageError;
}

const Subject
    kSubject("replay", "goals and other moments, replayed as in the game",
             {{"--png FILE", "draws replays as strips of pictures"},
              {"--film FILE", "draws the match's first goal with all that follows it"},
              {"--viewer FILE", "draws the replay viewer at work"},
              {"--replays COUNT", "how many"},
              {"--key N", "of which occasion: 0 foul, 1 offside, 2 near miss, 3 save, 5 goal, 6 reel"},
              {"--apart COUNT", "how many steps lie between two pictures"},
              {"--seed N", "the match"},
              {"--check", "fails if replays differ from what was played, or do not show it"},
              {"--matches COUNT", "how many the check plays"},
              kSettingsOption},
             showReplay);

} // namespace
} // namespace Lab
