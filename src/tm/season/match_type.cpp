#include "tm/season/match_type.h"

#include "match/core/match.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/season/season.h"

namespace TM
{

static Season* runningSeason()
{
    return CompetitionControl::get().season();
}

bool TMFE_isQuorMode()
{
    return CompetitionControl::get().mode() == CompetitionMode::quor;
}

bool TMFE_isCustomMode()
{
    return CompetitionControl::get().mode() == CompetitionMode::custom;
}

bool TMFE_nextUserFixture(FixtureInfo& info)
{
    info = {};
    const Season* const season = runningSeason();
    return season && season->nextMarkedDay(&info);
}

MatchType TMFE_matchKind(const Fixture& fixture)
{
    switch (fixture.stageType)
    {
    case StageType::friendlies:
        return MatchType::friendly;
    case StageType::league:
        return MatchType::league;
    case StageType::openMatches:
        return fixture.hasBothTeams() ? MatchType::friendly : MatchType::openFriendly;
    default:
        break;
    }
    switch (fixture.round)
    {
    case Round::qualifying:
        return MatchType::qualifier;
    case Round::playOffs:
        return MatchType::playOff;
    case Round::finalGroups:
        return MatchType::finalGroup;
    case Round::quarterFinals:
        return MatchType::quarterFinal;
    case Round::semiFinals:
        return MatchType::semiFinal;
    default:
        return MatchType::final;
    }
}

MatchType TMFE_currentMatchType()
{
    if (!FE_inFrontEnd)
        return MatchType(VAR_getint("QUOR_MATCH_TYPE"));
    FixtureInfo next;
    return TMFE_nextUserFixture(next) ? TMFE_matchKind(next) : MatchType::none;
}

bool TMFE_isQuorKnockoutMatch()
{
    return TMFE_isQuorMode() && COMPETITION_isFinalTournament(TMFE_currentMatchType());
}

bool TMFE_isFinalTournament()
{
    FixtureInfo next;
    return TMFE_isQuorMode() && TMFE_nextUserFixture(next) &&
           COMPETITION_isFinalTournament(TMFE_matchKind(next));
}

MatchType TMFE_previousFixtureKind()
{
    FixtureInfo fixture;
    const Season* const season = runningSeason();
    return season && season->previousFixture(fixture) ? TMFE_matchKind(fixture) : MatchType::unknown;
}

MatchType TMFE_currentFixtureKind()
{
    FixtureInfo fixture;
    const Season* const season = runningSeason();
    return season && season->currentFixture(fixture) ? TMFE_matchKind(fixture) : MatchType::unknown;
}

MatchType TMFE_currentRoundType()
{
    Season* const season = runningSeason();
    if (!season)
        return MatchType::none;
    season->resetSearch();
    FixtureInfo fixture;
    if (!season->findNextFixtureOfTeam(0, fixture))
        return MatchType::none;
    MatchType kind = TMFE_matchKind(fixture);
    MatchType result = TMFE_isQuorMode() ? MatchType::qualifier : kind;
    while (!fixture.isUserFixture() || fixture.played || kind == MatchType::openFriendly)
    {
        if (!season->findNextFixtureOfTeam(0, fixture))
            return MatchType::none;
        kind = TMFE_matchKind(fixture);
        if (kind != MatchType::friendly && kind != MatchType::openFriendly)
            result = kind;
    }
    return result;
}

void setUpMatchType()
{
    const CompetitionControl& control = CompetitionControl::get();
    const bool runs = control.hasSeason();
    FixtureInfo next;
    VAR_setint("QUOR_GAME_MODE", int(runs ? control.mode() : CompetitionMode::none));
    VAR_setint("QUOR_MATCH_TYPE", int(!runs                        ? MatchType::unknown
                                      : TMFE_nextUserFixture(next) ? TMFE_matchKind(next)
                                                                   : MatchType::none));
}

static bool isFriendly()
{
    return !TMFE_isQuorMode() && !TMFE_isCustomMode();
}

static const DataHandler kMatchType("get_current_match_type", [](const FeArgs&)
                                    { return FEREPLY_withInt("matchType", int(TMFE_currentMatchType())); });
static const DataHandler kInFinals("quor_tourney_in_finals", [](const FeArgs&)
                                   { return FEREPLY_withInt("inFinals", TMFE_isQuorKnockoutMatch()); });
static const DataHandler kRoundType("get_current_round_type", [](const FeArgs&)
                                    { return FEREPLY_withInt("roundType", int(TMFE_currentRoundType())); });
static const DataHandler kFriendly("is_game_friendly",
                                   [](const FeArgs&) { return FEREPLY_withInt("isFriendly", isFriendly()); });
static const DataHandler kRestartable("is_game_restartable",
                                      [](const FeArgs&)
                                      {
                                          constexpr int shootout = 4;
                                          return FEREPLY_withInt("restartable",
                                                                 isFriendly() &&
                                                                     match().state.clock.period != shootout);
                                      });
static const CommandHandler kSetUp("game_setup_match_type", [](const FeArgs&) { setUpMatchType(); });

} // namespace TM
