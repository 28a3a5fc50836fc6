#include "ai/team/formation/slots.h"
#include "db/database.h"
#include "file/config.h"
#include "file/loader.h"
#include "geom2d/measure.h"
#include "hot_path.h"
#include "match/ball/possession.h"
#include "match/control/controllers.h"
#include "match/control/handover.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/line_up/sheet.h"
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

// A player carries the ball round the pitch and the others follow their slots: formations, partitions and
// notes all have their work in every step.
HOT_PATH("match: a step with shape and space, nobody deciding", at_most(6, "us"))
{
    enterMatch();
    EVENT_post(GameEvent::restartTaken);
    BALL_setPossessor(match().players[5], Touch::plain);
    float turns = 0;
    for (auto _ : state)
    {
        turns = MATCHMATH_wrapTurn(turns + 0.001f);
        match().ball.position = PLANE_offset({}, 1400, turns);
        for (const MatchPlayer& player : match().players)
        {
            ACTOR_of(player).setMoveTarget(FORMATION_slotPosition(player), true);
            ACTOR_of(player).setSpeed(6);
        }
        BE_stepsim();
    }
    BESIM_endMatch();
}

// The ball circles the pitch. The actors are stopped once everybody has found his place, since their own time
// has a budget of its own.
HOT_PATH("match: a step with officials, flow and 22 tasks, without the actors", at_most(10, "us"))
{
    constexpr int kSettlingSteps = 300;
    enterMatch();
    VAR_setint("NEVERENDING_GAME", 1);
    for (int step = 0; step < kSettlingSteps && match().state.playState != PlayState::open; step++)
        BE_step();
    EVENT_post(GameEvent::restartTaken);
    for (int step = 0; step < kSettlingSteps; step++)
        BE_step();
    match().actors->world.frozen = true;
    BALL_setPossessor(match().players[5], Touch::plain);
    float turns = 0;
    for (auto _ : state)
    {
        turns = MATCHMATH_wrapTurn(turns + 0.001f);
        match().ball.position = PLANE_offset({}, 1400, turns);
        BE_step();
    }
    if (match().state.playState != PlayState::open)
        state.SkipWithError("play has stopped");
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
