// What the menus tell about a running match.

#include "gui/front_end.h"
#include "match/officials/foul_call.h"
#include "match/rules/state.h"
#include "match/two_teams.h"

namespace
{

class MatchFacts : public TwoTeams
{
protected:
    MatchFacts()
    {
        DB::SetLanguageDatabase("data/cmn/fe/eng.db");
        begin();
    }

    static void showYellowCard(const MatchPlayer& offender)
    {
        match().referee.owedCard = {offender, offender.id};
        REFEREE_showOwedCard();
    }
    // Returns the home team's yellow and red cards, as the table of facts shows them.
    static std::pair<int, int> homeCards()
    {
        const FeArgs facts = ask("match_facts_data?team=0");
        return {FEARGS_getInt(facts, "r4c1"), FEARGS_getInt(facts, "r5c1")};
    }
};

TEST_F(MatchFacts, CountASecondYellowCardAsOneMoreAndARedOne)
{
    showYellowCard(player(0, 4));
    EXPECT_EQ(homeCards(), std::pair(1, 0));
    showYellowCard(player(0, 4));
    EXPECT_EQ(homeCards(), std::pair(2, 1));
    EXPECT_EQ(FEARGS_getInt(ask("match_facts_bookings"), "ITEMS"), 3);

    // A situation begins with cards that nobody has seen.
    state.matchMode = MatchMode::situation;
    STATS_setCard(player(0, 5), Card::yellow);
    STATS_setCard(player(0, 6), Card::red);
    EXPECT_EQ(homeCards(), std::pair(3, 2));
    showYellowCard(player(0, 5));
    EXPECT_EQ(homeCards(), std::pair(4, 3));
    EXPECT_EQ(FEARGS_getInt(ask("match_facts_bookings"), "ITEMS"), 7);
}

} // namespace
