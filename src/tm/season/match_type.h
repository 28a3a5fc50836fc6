// The kind of the next match as a number, which menus, rules and commentary share. The menus' command
// "game_setup_match_type" passes it to the match in the settings QUOR_GAME_MODE and QUOR_MATCH_TYPE.
#pragma once

#include "match/core/competition.h"

namespace TM
{

struct FixtureInfo;
struct Fixture;

bool TMFE_isQuorMode(); // whether the championship is running
bool TMFE_isCustomMode();
bool TMFE_nextUserFixture(FixtureInfo& info);
MatchType TMFE_matchKind(const Fixture& fixture);
MatchType TMFE_currentMatchType();
bool TMFE_isQuorKnockoutMatch(); // whether the next match belongs to the championship's final tournament
bool TMFE_isFinalTournament();   // the same, but asks the season for the user's next match
MatchType TMFE_previousFixtureKind();
MatchType TMFE_currentFixtureKind();
// The competition's present round; friendlies between its matches don't count.
MatchType TMFE_currentRoundType();

// Sets QUOR_GAME_MODE and QUOR_MATCH_TYPE. Called whenever the next match changes, because the menus'
// line-ups and squads depend on them.
void setUpMatchType();

} // namespace TM
