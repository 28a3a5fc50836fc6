// The front end without its screens: tests speak to the handlers behind them as the movies do.
#pragma once

#include "db/database.h"
#include "file/config.h"
#include "shell/jobs.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/random.h"

#include <gtest/gtest.h>

inline void send(std::string_view command, const std::string& arguments = {})
{
    KIVINTEGRATION_doCommand(command, arguments);
    FEJOBS_runAll();
}

// A reply has the form of a request's arguments.
inline FeArgs ask(const std::string& request)
{
    return FEARGS_parse("reply?" + KIVINTEGRATION_getData(request));
}

// Each test finds the databases as they were built, and no competition.
class FrontEndTest : public testing::Test
{
protected:
    void SetUp() override
    {
        CONFIG_load({});
        DB::LoadFrontEndDatabases();
        DB::SetLanguageDatabase("data/cmn/fe/eng.db");
        RAND_seed(5);
        FE_inFrontEnd = true;
        send("game_mode_reset");
    }
    void TearDown() override
    {
        FE_inFrontEnd = true;
        send("game_mode_reset");
        DB::ResetAllTables();
        CONFIG_load({});
    }
};
