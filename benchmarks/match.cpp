#include "anim/plainactor.h"
#include "file/config.h"
#include "file/loader.h"
#include "hot_path.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/sheet.h"

HOT_PATH("match: a step with nobody thinking", at_most(2, "us"))
{
    CONFIG_load({});
    for (const int team : {0, 1})
        TEAMSHEET_get(team).playerCount = 16;
    BESIM_init([](int) { return std::make_unique<Animation::PlainActor>(); });
    System::AsynchLoader::get().loadAll();
    BE_startmatch(1);
    BESIM_startHalf();
    EVENT_post(GameEvent::restartTaken);
    for (auto _ : state)
        BE_stepsim();
    BESIM_endMatch();
}
