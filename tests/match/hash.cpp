#include "match/core/hash.h"
#include "system/random.h"

#include "two_teams.h"

using MatchHash = TwoTeams;

TEST_F(MatchHash, changesWithEveryKindOfState)
{
    const std::pair<const char*, void (*)()> changes[] = {
        {"a 16-bit draw", [] { RAND_next16(); }},
        {"a 32-bit draw", [] { RAND_next(); }},
        {"a task's variable", [] { AITASK_data<int>(match().players[21]) = 1; }},
        {"a run target", [] { match().players[3].runTarget.z = 1; }},
        {"a statistic", [] { match().statistics.teams[1].players[20].shots++; }},
        {"an actor's order",
         [] {
             ACTOR_of(match().players[5]).setMoveTarget({1, 0, 2}, false);
         }},
    };
    for (const auto& [name, change] : changes)
    {
        const std::uint64_t before = MATCH_hash();
        change();
        EXPECT_NE(MATCH_hash(), before) << name;
    }
}

TEST_F(MatchHash, ignoresPaddingInATasksVariables)
{
    struct Padded
    {
        bool flag;
        int count;
    };
    match().players[0].taskScratch = {};
    Padded& variables = AITASK_data<Padded>(match().players[0]);
    const std::uint64_t before = MATCH_hash();
    reinterpret_cast<char*>(&variables)[1] = 1;
    EXPECT_EQ(MATCH_hash(), before);
}
