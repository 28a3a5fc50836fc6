#include "ai/player/keeper/save_log.h"

#include "match/core/match.h"
#include "system/print.h"
#include "system/settings.h"

#include <fstream>

static struct
{
    std::ofstream file;
    bool lineOpen = false;
    LoggedShot shot = LoggedShot::good;
} g_saveLog;

void GOALIE_openSaveLog()
{
    g_saveLog = {};
    const char* name = VAR_getstring("GOALIE_SAVE_LOG");
    if (!name || !*name)
        return;
    g_saveLog.file.open(name, std::ios::app);
    if (!g_saveLog.file)
        PRINT_message("GOALIE_openSaveLog - %s cannot be written\n", name);
}

void GOALIE_logShot(LoggedShot shot)
{
    g_saveLog.lineOpen = true;
    g_saveLog.shot = shot;
}

LoggedShot GOALIE_lastLoggedShot()
{
    return g_saveLog.shot;
}

static void closeShotLine(std::string_view outcome)
{
    constexpr std::string_view classes[] = {"Shot: Good, ", "Shot: Bad, ", "Shot: Upgraded, "};
    constexpr std::string_view reserved = "0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, ";
    if (std::exchange(g_saveLog.lineOpen, false) && g_saveLog.file.is_open())
        g_saveLog.file << classes[std::size_t(g_saveLog.shot)] << outcome << reserved
                       << match().state.clock.frame << std::endl;
}

void GOALIE_logSaved()
{
    closeShotLine("Saved, ");
}

void GOALIE_logGoal()
{
    if (!g_saveLog.lineOpen && g_saveLog.file.is_open())
        g_saveLog.file << "GarbageGoal: " << match().state.clock.frame << std::endl;
    closeShotLine("Goal, ");
}

void GOALIE_logPossession()
{
    closeShotLine("Possession, ");
}

void GOALIE_logStoppage()
{
    closeShotLine("Stoppage, ");
}
