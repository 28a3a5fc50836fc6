/*
 * Turns the competition's next fixture into settings, team sheet entries and match setup.
 * prepareCompetitionMatch() fetches the fixture and hands it to the helpers, which pass results on
 * through global state: settings by name, the two team sheets and MATCH_setup. Their order
 * matters, because later steps read back what earlier ones wrote, such as the stadium, the round
 * type and the standing outlook. Side 0 is the home side and side 1 the away side. A fixture's leg
 * is 1 or 2 in a tie over two matches, and 0 is handled as a single match.
 */
#include "tm/bridge/competition_match.h"

#include "db/select.h"
#include "match/core/periods.h"
#include "match/core/setup.h"
#include "match/line_up/sheet.h"
#include "match/rules/result.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/modes/friendly_mode.h"
#include "tm/people/morale.h"
#include "tm/season/match_type.h"

namespace TM
{

// Returns the value for OPTIONS/COMPTYPE: 0 for a league, 1 to 4 for cups, 5 for the championship.
int competitionTypeOf(const FixtureInfo& fixture)
{
    // The index is the competition kind, so the order of the entries must follow the numbers of
    // the kinds: kind 3 gives 0, kind 8 gives 2 and kind 14 gives 5. A kind outside the table
    // counts as a league.
    constexpr int types[] = {0, 0, 0, 0, 1, 1, 1, 1, 2, 3, 4, 4, 4, 4, 5, 1};
    const int kind = fixture.competitionKind;
    return kind >= 0 && kind < int(std::size(types)) ? types[kind] : 0;
}

// Looks the round up in a table whose order must follow the enumerators of Round. The conversion
// to an unsigned type turns a negative value into a huge one, so the single comparison catches
// both ends; such rounds give 0.
int roundTypeOf(const FixtureInfo& fixture)
{
    constexpr int types[] = {1, 0, 4, 5, 6, 7, 0, 8};
    const auto round = std::size_t(fixture.round);
    return round < std::size(types) ? types[round] : 0;
}

void setRoundOptions(const FixtureInfo& fixture)
{
    constexpr int leagueRound = 1;
    const int kind = fixture.competitionKind;
    const bool national = kind == kChampionshipKind || kind == kCustomKind;
    const bool championship = kind == kChampionshipKind;
    VAR_setint("OPTIONS/COMPTYPE", competitionTypeOf(fixture));
    // The two national kinds use different tests: the championship needs a friendly stage, the
    // custom kind a league stage. Other kinds always write 0, which clears the value of an earlier
    // match.
    VAR_setint("OPTIONS/QUOR_FRIENDLY", national && (championship ? isFriendly(fixture.stageType)
                                                                  : fixture.stageType == StageType::league));
    VAR_setint("OPTIONS/QUOR_ROUND_16",
               championship && isLeague(fixture.stageType) && fixture.round == Round::finalGroups);
    // The value stays 1 unless a case below applies. The first test must come before the second:
    // it gives 0 to knockout rounds of kinds that aren't national, which would otherwise get a
    // number from roundTypeOf().
    int round = leagueRound;
    if (!national && (fixture.stageType == StageType::knockoutRound ||
                      CompetitionControl::get().definition().definition == kTournamentDefinition))
        round = 0;
    else if (isKnockout(fixture.stageType))
        round = roundTypeOf(fixture);
    VAR_setint("OPTIONS/ROUNDTYPE", round);
}

// Settles the ground and stores its capacity for the team sheets. A STADIUM setting of -1 stands
// for the home side's own ground and is replaced by that ground's id, so the query below finds a
// real stadium in both cases.
static void chooseStadium(int homeTeamId)
{
    constexpr int unknownCapacity = 25897;
    // Must be read before STADIUM is overwritten, as the -1 is lost afterwards.
    playsOnHomeGround = VAR_getint("STADIUM") == -1;
    if (playsOnHomeGround)
        VAR_setint("STADIUM",
                   DB::Select("teams", {"teamid", homeTeamId}).GetFirstIntByName("homestadiumid1"));
    const DB::RowSet stadium = DB::Select("stadiums", {"stadiumid", VAR_getint("STADIUM")});
    // A stadium without a row in the table gets the fixed capacity, which is then compared with
    // the limit for small grounds like any other.
    const int capacity = stadium.Count() ? stadium.GetFirstIntByName("capacity") : unknownCapacity;
    TEAMSHEET_store().stadiumCapacity = capacity;
    TEAMSHEET_store().smallStadium = capacity < VAR_getint("SMALL_STADIUM_MAXCAPACITY");
}

// Each listed player gets two events: one for being in the squad, and one that tells whether his
// position is among those on the pitch at the start.
static void noteWhoPlays(int home, int away)
{
    moraleMatchStart(home, away);
    for (const int side : {0, 1})
        for (const TeamSheetPlayer& player : TEAMSHEET_get(side).listed())
        {
            addSquadMoraleEvent(player.playerId, SquadEvent::inSquad, side);
            addSquadMoraleEvent(
                player.playerId,
                player.position < kPositionsOnPitch ? SquadEvent::started : SquadEvent::notStarted, side);
        }
}

// Returns how the match goes on if it is level at the end.
static TieMode tieModeOf(const FixtureInfo& fixture)
{
    // TieKind::drawStands has no case of its own and is covered by the default, as is any unknown
    // value.
    switch (fixture.tieKind)
    {
    case TieKind::extraTime:
        return TieMode::drawMayStand;
    case TieKind::oneMatch:
        return TieMode::goldenGoal;
    case TieKind::twoLegs:
        return TieMode::twoLegs;
    case TieKind::shootout:
        return TieMode::shootout;
    case TieKind::oneMatchToo:
        return TieMode::silverGoal;
    default:
        return TieMode::drawStands;
    }
}

// Chooses the extra time for a tie that is level after both legs. The two-legged friendly is
// tested first, so it gets ordinary extra time whatever the other modes say. Only the custom mode
// reads the user's format.
static ExtraTime extraTimeOfSecondLeg()
{
    if (friendlyMode() == MatchMode::twoLegs)
        return ExtraTime::ordinary;
    if (!TMFE_isCustomMode())
        return TMFE_isQuorMode() ? ExtraTime::silverGoal : ExtraTime::goldenGoal;
    constexpr ExtraTime formats[] = {ExtraTime::ordinary, ExtraTime::silverGoal, ExtraTime::goldenGoal,
                                     ExtraTime::penalties};
    // The format is an index into the table: 1 gives the silver goal and 3 penalties. A number
    // outside 0 to 3 gives the golden goal.
    const int format = VAR_getint("CUSTOM/ETFORMAT");
    return format >= 0 && format < int(std::size(formats)) ? formats[format] : ExtraTime::goldenGoal;
}

static void setTieRules(const FixtureInfo& fixture)
{
    // Has the same order as the table in extraTimeOfSecondLeg(), since both are indexed by
    // CUSTOM/ETFORMAT. A change to one needs the same change in the other.
    constexpr TieMode customModes[] = {TieMode::extraTime, TieMode::silverGoal, TieMode::goldenGoal,
                                       TieMode::shootout};
    TieMode mode = tieModeOf(fixture);
    if (fixture.leg == 0 && TMFE_isCustomMode() && isKnockout(fixture.stageType))
    {
        // A format outside the table keeps the mode that the fixture's own tie kind gave.
        const int format = VAR_getint("CUSTOM/ETFORMAT");
        if (format >= 0 && format < int(std::size(customModes)))
            mode = customModes[format];
    }
    else if (fixture.leg == 1)
    {
        // A first leg may end level, whatever the tie kind, because the second one decides.
        // OPTIONS/LEG counts from 0, so it is one less than the fixture's leg.
        mode = TieMode::drawStands;
        VAR_setint("OPTIONS/LEG", 0);
    }
    else if (fixture.leg == 2)
    {
        VAR_setint("OPTIONS/LEG", 1);
        if (fixture.tieKind == TieKind::drawStands)
            mode = TieMode::drawStands;
        else
        {
            mode = TieMode::twoLegs;
            if (TMFE_isQuorMode()) // in the other modes, the user decides this
                RULES_setAwayGoalRule(true);
            // The second leg is played on the other team's ground, so its home side was the away side of the
            // first leg.
            TEAMSHEET_get(0).firstLegGoals = fixture.firstLegAwayGoals;
            // After a first leg of 2-1, today's home side starts with 1 goal and today's away side
            // with 2.
            TEAMSHEET_get(1).firstLegGoals = fixture.firstLegHomeGoals;
            MATCH_setup.afterTwoLegs = extraTimeOfSecondLeg();
        }
    }
    MATCH_setTieMode(mode);
}

// Decides by competition mode, not by stage type. Outside the tournament and custom modes,
// competition 0 counts as the league and the others as knockout; the quor mode adds the late
// rounds of competition 0. The comparison with quarterFinals relies on the enumerators of Round
// being in playing order.
static bool isKnockoutMatch(const FixtureInfo& fixture)
{
    const bool lateRound = fixture.round >= Round::quarterFinals;
    switch (CompetitionControl::get().mode())
    {
    case CompetitionMode::tournament:
        return true;
    case CompetitionMode::quor:
        return fixture.competitionIndex != 0 || lateRound;
    case CompetitionMode::custom:
        return fixture.round != Round::qualifying;
    default:
        return fixture.competitionIndex != 0;
    }
}

// Tells the commentary what a side's last match in its group can still decide. Its texts number the words
// from 1.
static void setLastMatchScenario(TeamSheet& sheet, StageType stage)
{
    // Marks a text as applicable by writing 0 over the -1 from describeSituation(). The numbers
    // count from 1, hence the subtractions. A group stage uses one word of scenarioB, other stages
    // two words of scenarioA: clear(3, 5, 2) writes either B[2], or A[4] and A[1].
    const auto clear = [&](std::size_t b, std::size_t firstA, std::size_t secondA)
    {
        if (stage == StageType::groupStage)
            sheet.scenarioB[b - 1] = 0;
        else
            sheet.scenarioA[firstA - 1] = sheet.scenarioA[secondA - 1] = 0;
    };
    // At most one case applies, and the earlier ones take precedence.
    if (sheet.outlook[3] == 0)
        clear(3, 5, 2);
    else if (sheet.outlook[4] == 0)
        clear(1, 4, 1);
    else if (sheet.outlook[5] != 0)
        clear(2, 6, 3);
}

// Expects describeSituation() to have reset the scenario words and filled in the outlook, which
// the last-match texts depend on.
static void describeGroup(const FixtureInfo& fixture)
{
    // From this number of matches on, the ground of a weak side stays half empty.
    constexpr int playedForPublic = 10;
    for (const int side : {0, 1})
    {
        TeamSheet& sheet = TEAMSHEET_get(side);
        const FixtureSide& line = side ? fixture.away : fixture.home;
        sheet.groupPosition = line.rank + 1;
        sheet.groupSize = fixture.groupTeamCount;
        sheet.groupPlayed = line.played;
        // Each side meets every other one once per leg: 4 teams and 2 legs make 6 matches, so the
        // last-match texts are chosen when 5 have been played.
        sheet.groupMatches = fixture.groupLegs * (fixture.groupTeamCount - 1);
        sheet.standing = {line.wins, line.draws, line.losses, line.points};
        if (sheet.groupPlayed == sheet.groupMatches - 1)
            setLastMatchScenario(sheet, fixture.stageType);
    }
    if (fixture.home.played > playedForPublic)
        VAR_setint("PARTIAL_STADIUM", TEAMSHEET_get(0).groupPosition >= fixture.groupTeamCount / 2);
}

static void describeSituation(const Season& season, const FixtureInfo& fixture)
{
    // These are indices from 0, so they are words 2 and 3 in the numbering that
    // setLastMatchScenario() uses.
    constexpr std::size_t finalWord = 1, knockoutWord = 2;
    for (const int side : {0, 1})
    {
        TeamSheet& sheet = TEAMSHEET_get(side);
        sheet.scenarioA.fill(-1);
        sheet.scenarioB.fill(-1);
        sheet.outlook = season.standingOutlook(fixture, side);
        if (fixture.round == Round::final)
            sheet.scenarioA[finalWord] = 0;
        // The first leg is left out, as it can't decide the tie.
        if (isKnockout(fixture.stageType) && fixture.leg != 1)
            sheet.scenarioB[knockoutWord] = 0;
    }
    if (isLeague(fixture.stageType))
        describeGroup(fixture);
}

// Tells whether the side is through, or wins its group, if it wins this match.
static bool qualifiesByWinning(const FixtureInfo& fixture, int side)
{
    if (fixture.leg == 2)
    {
        const int lead =
            fixture.firstLegHomeGoals - fixture.firstLegAwayGoals; // of the side that is away now
        // With a first leg of 2-1 the lead is 1: the side that is away now goes through with any
        // win, while the home side isn't sure to, since a win by one goal only levels the tie. At
        // 1-1, either side goes through by winning.
        return side ? lead >= 0 : lead <= 0;
    }
    const TeamSheet& sheet = TEAMSHEET_get(side);
    const int othersWhoCanCatchUp = sheet.outlook[3];
    // Reads the sheet, so describeSituation() must have run for this fixture.
    return isLeague(fixture.stageType) && sheet.groupPlayed > 0 && othersWhoCanCatchUp == 0;
}

// Counts the matches since the last defeat by searching the history from its end, where the newest
// match is. If the second of five matches was lost, the unbeaten run is 3. Without a defeat the
// search ends at the front, so the run can't exceed the number of matches the history holds.
static RecentForm formOf(const TeamSeasonRecord& record)
{
    const int kept = std::min(record.all.played, int(record.opponentGoalsHistory.size()));
    const auto matches = std::span(record.opponentGoalsHistory).first(std::size_t(kept));
    const auto lastDefeat =
        std::ranges::find_if(matches.rbegin(), matches.rend(),
                             [](std::uint16_t opponent) { return opponent & TeamSeasonRecord::kHistoryWon; });
    return {.won = record.all.winRun, .unbeaten = int(lastDefeat - matches.rbegin())};
}

// A friendly in the quor mode leaves the popup as it was set before.
static void choosePopup(const FixtureInfo& fixture)
{
    const bool friendly = TMFE_isQuorMode() && isFriendly(fixture.stageType);
    if (!friendly)
        MATCH_setup.competitionPopup = isLeague(fixture.stageType) ? Popup::standings : Popup::cupRound;
}

bool prepareCompetitionMatch()
{
    CompetitionControl& control = CompetitionControl::get();
    Season* const season = control.season();
    FixtureInfo fixture;
    // Leaves before the first setting is written. The check for a season must come first, because
    // the code below uses the pointer.
    if (!season || control.nextFixture(fixture) != Advance::userMatch)
        return false;
    constexpr int mostWorn = 2; // the highest degree of wear for which there is a ground texture
    const TeamSelect& selection = TeamSelect::get();
    MATCH_setup.everybodyFresh = false;
    // returnToCompetition() tests the same condition, so a match that waives suspensions doesn't
    // count towards serving them either.
    MATCH_setup.suspensionsWaived = TMFE_isQuorMode() && isFriendly(fixture.stageType);
    VAR_setint("HOME_TEAM", fixture.homeTeamId);
    VAR_setint("AWAY_TEAM", fixture.awayTeamId);
    chooseStadium(fixture.homeTeamId);
    setMatchTeams(fixture.homeTeamId, fixture.awayTeamId);
    noteWhoPlays(fixture.homeTeamId, fixture.awayTeamId);
    // Heavier wear is capped: a value of 5 becomes 2.
    VAR_setint("OPTIONS/PITCHWEAR", std::min(season->pitchWear(fixture.homeTeamId), mostWorn));
    setTieRules(fixture);
    setRoundOptions(fixture);
    TEAMSHEET_store().knockoutMatch = isKnockoutMatch(fixture);
    TEAMSHEET_store().groupWord = season->groups()[fixture.groupIndex].matchesRecorded;
    // Must come before the loop, where qualifiesByWinning() reads the outlook and the matches
    // played from the sheets.
    describeSituation(*season, fixture);
    for (const int side : {0, 1})
    {
        const int team = side ? fixture.awayTeamId : fixture.homeTeamId;
        MATCH_setup.qualifiesByWinning[side] = qualifiesByWinning(fixture, side);
        MATCH_setup.form[side] =
            formOf(isLeague(fixture.stageType) ? season->leagueRecord(team) : season->cupRecord(team));
    }
    choosePopup(fixture);
    // Copies the round type that setRoundOptions() has just written, so it must stay after that
    // call.
    if (fixture.opensCompetition)
        VAR_setint("OPTIONS/STARTROUNDTYPE", VAR_getint("OPTIONS/ROUNDTYPE"));
    TEAMSHEET_store().competitionName = control.competitionName(selection.competitionKey);
    VAR_setint("OPTIONS/NUMRELEGATED", selection.relegationCount);
    if (fixture.groupQualifiers)
        VAR_setint("OPTIONS/TEAMSTOGOTHROUGH", fixture.groupQualifiers);
    return true;
}

} // namespace TM
