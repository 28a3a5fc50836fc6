// A world of three teams and five players for the tests of the database.
#pragma once

#include "db/database.h"
#include "db/db_file.h"
#include "forge/db/db_source.h"

#include <gtest/gtest.h>

// Turns a schema and rows as comma-separated text into the bytes of a database file. The schema
// decides which tables are written and in what order; at() throws if one of them has no entry in
// rows.
inline std::vector<std::byte> makeDatabase(const std::string& schema,
                                           const std::map<std::string, std::string>& rows)
{
    Forge::Faults faults;
    std::vector<DB::TableFile> tables;
    for (const Forge::TableSchema& table : Forge::readSchema({"schema", schema}, faults))
        tables.push_back(
            {table.name, table.spare, Forge::readRows(table, {table.name, rows.at(table.name)}, faults)});
    // Faults of the schema and of all the rows are gathered before this check. ASSERT cannot be
    // used here because the function returns a value.
    EXPECT_EQ(faults, Forge::Faults());
    return DB::WriteDatabase(tables);
}

inline std::vector<std::byte> smallWorld()
{
    // The links mix the teams on purpose of order: team 10 reads 1, 3, 2. Players 1, 3 and 5 have
    // no statistics and team 30 has no players, which gives outer joins their gaps. Spare rows
    // limit growth: playerstats holds 2 + 3 = 5. A team's text id is 30000000 + teamid * 10 + 3.
    return makeDatabase(
        R"(
        database main
        table teams
            teamid int key
            rank int
        table players
            playerid int key
            preferredposition1 0..31
            weight float
            firstname string
            surname string
            pseudonym string
            shortname string
        table teamplayerlinks spare 2
            teamid int key
            playerid int key
            position int
        table playerstats spare 3
            playerid int key
            goals int
            fatigue 0..100
        table language
            textid int key
            string string)",
        {{"teams", "teamid,rank\n10,3\n20,1\n30,2\n"},
         {"players", "playerid,preferredposition1,weight,firstname,surname,pseudonym,shortname\n"
                     "1,0,80.5,Ada,Stone,,\n"
                     "2,4,70,Élan,Brook,,\n"
                     "3,9,75,,Reed,,\n"
                     "4,4,66,Ida,Hill,Flash,\n"
                     "5,31,71,Una,Moor,Bolt,Moo\n"},
         {"teamplayerlinks", "teamid,playerid,position\n"
                             "10,1,0\n"
                             "20,4,7\n"
                             "10,3,33\n"
                             "10,2,5\n"
                             "20,5,0\n"},
         {"playerstats", "playerid,goals,fatigue\n2,7,10\n4,1,0\n"},
         {"language", "textid,string\n30000103,Tenfold\n30000203,Twenty\n"}});
}

// ASSERT leaves just this helper, so a calling test would run on after a failed load.
inline void loadSmallWorld()
{
    ASSERT_TRUE(DB::LoadDatabase(smallWorld(), "small world"));
}
