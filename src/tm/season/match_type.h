// What kind of match comes next, as one small number that menus, rules and commentary share. The menu command
// "game_setup_match_type" hands it to the match in QUOR_GAME_MODE and QUOR_MATCH_TYPE.
#pragma once

namespace TM
{

struct FixtureInfo;
struct Fixture;

enum class MatchType
{
    unknown = -1,
    qualifier = 0,
    friendly = 1,
    openFriendly = 2, // its opponent is still to be chosen
    playOff = 3,
    finalGroup = 5, // from here to `final`: the championship's final tournament
    quarterFinal = 6,
    semiFinal = 7,
    final = 8,
    none = 9,
    league = 10
};

bool TMFE_isQuorMode(); // the championship runs
bool TMFE_isCustomMode();
bool TMFE_nextUserFixture(FixtureInfo& info);
MatchType TMFE_matchKind(const Fixture& fixture);
MatchType TMFE_currentMatchType();
bool TMFE_isQuorKnockoutMatch(); // the next match belongs to the championship's final tournament
bool TMFE_isFinalTournament();   // the same, by the season's next match of a user
MatchType TMFE_previousFixtureKind();
MatchType TMFE_currentFixtureKind();
MatchType TMFE_currentRoundType(); // the round that is played, whatever friendlies lie between

// Fills the two settings. Runs whenever the next match changes, so that line-ups and squads fit it in the
// menus too.
void setUpMatchType();

} // namespace TM
