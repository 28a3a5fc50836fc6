// Two full teams on the pitch with equal skills, before the first kick-off.
#pragma once

#include "db/database.h"
#include "file/config.h"
#include "match/core/actors.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"

#include <gtest/gtest.h>

class TwoTeams : public testing::Test
{
protected:
    TwoTeams()
    {
        CONFIG_load({});
        DB::LoadFrontEndDatabases();
        for (int team = 0; team < 2; team++)
        {
            TeamSheet& sheet = TEAMSHEET_get(team) = {};
            sheet.playerCount = 16;
            for (int i = 0; i < sheet.playerCount; i++)
            {
                sheet.players[i].playerId = 100 * (team + 1) + i;
                sheet.players[i].position = i < 11 ? i * 2 : kBenchPosition;
                TEAMSHEET_store().attributes[team][i].fill(50);
            }
        }
        BESIM_init();
    }
    ~TwoTeams() override
    {
        BESIM_endMatch();
        EVENT_clearAll();
    }
    void begin(std::uint32_t seed = 1)
    {
        BE_startmatch(seed);
        BESIM_startHalf();
    }
    MatchPlayer& player(int team, int slot) { return match().players[team * 11 + slot]; }
    void place(int team, int slot, float x, float z) { ACTOR_of(player(team, slot)).setPosition({x, 0, z}); }
    MatchState& state = match().state;
};
