#include "match/core/match.h"
#include "db/database.h"
#include "file/config.h"
#include "file/loader.h"
#include "geom2d/measure.h"
#include "hot_path.h"
#include "match/control/controllers.h"
#include "match/control/handover.h"
#include "match/core/actors.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/line_up/sheet.h"
#include "match/rules/clock.h"
#include "system/print.h"
#include "system/settings.h"

static void enterMatch()
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    for (const int team : {0, 1})
        TEAMSHEET_get(team).playerCount = 16;
    PRINT_enablechannel(PrintChannel::general, false);
    BESIM_init();
    PRINT_enablechannel(PrintChannel::general, true);
    System::AsynchLoader::get().loadAll();
    BE_startmatch(1);
    BESIM_startHalf();
}

// The ball circles the pitch during a stoppage that the referee never ends, so that the players only take
// their places and neither tactics nor decisions run. The actors are stopped once everybody has found his
// place, since their own time has a budget of its own.
HOT_PATH("match: a step with officials, flow and 22 tasks that only position", at_most(10, "us"))
{
    constexpr int kSettlingSteps = 300;
    constexpr float kCircleRadius = 1400, kTurnsPerStep = 0.001f;
    enterMatch();
    VAR_setint("NEVERENDING_GAME", 1);
    for (int step = 0; step < kSettlingSteps && match().state.playState != PlayState::open; step++)
        BE_step();
    EVENT_post(GameEvent::restartTaken);
    RULES_setPlayState(0, PlayState::stoppage);
    for (int step = 0; step < kSettlingSteps; step++)
        BE_step();
    match().actors->world.frozen = true;
    float turns = 0;
    for (auto _ : state)
    {
        turns = MATCHMATH_wrapTurn(turns + kTurnsPerStep);
        match().ball.position = PLANE_offset({}, kCircleRadius, turns);
        BE_step();
    }
    if (match().state.playState != PlayState::stoppage)
        state.SkipWithError("the stoppage has ended");
    BESIM_endMatch();
}

HOT_PATH("match: 20 controllers with moving sticks", at_most(2, "us"))
{
    enterMatch();
    for (int i = 0; i < int(match().controllers.size()); i++)
        CONTROL_assignController(i, i % 2);
    PadBlock pad{.flags = PadBlock::present | PadBlock::analogue, .stickY = 240};
    for (auto _ : state)
    {
        pad.stickX++;
        const PadSnapshot snapshot = PADSNAPSHOT_decode(pad);
        for (MatchController& controller : match().controllers)
            controller.snapshots[controller.current] = snapshot;
        CONTROL_updateAll();
    }
    BESIM_endMatch();
}
