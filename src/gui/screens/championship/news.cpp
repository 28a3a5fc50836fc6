// The handlers of the news about a side: moods, cards and injuries.

#include "db/names.h"
#include "db/select.h"
#include "gui/screens/championship/season_replies.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/people/injuries.h"
#include "tm/people/morale.h"
#include "tm/season/participants.h"

namespace
{

// Cards and injuries share this limit but reach it differently: answerCards gathers everybody and
// then cuts, answerInjuries stops reading once the list is full.
constexpr int kMostListed = 8;

// The reply is filled by worldEventsReport; nothing is added to it here.
FeReply answerMoods(const FeArgs& arguments)
{
    FeReply reply;
    TM::worldEventsReport(FEARGS_getInt(arguments, "teamid"), reply);
    return reply;
}

// The team's players with whatever is known of their cards and injuries
DB::RowSet readSquad(const FeArgs& arguments)
{
    // Both lists read this one set of rows: the counts of cards in answerCards, the type and
    // length of an injury in answerInjuries.
    return DB::Query3::Run(DB::MakeQuery2Args(
        {"teamplayerlinks", {"teamid", FEARGS_getInt(arguments, "teamid")}}, "players", "playerstasis"));
}

// ---- Cards

struct NextMatch
{
    System::VornString absence; // "Misses FRA"; empty without a match
    System::VornString date;
};

// Without an unplayed match both texts stay empty, and answerCards goes by that when it fills in
// the date.
NextMatch findNextMatch(int team)
{
    constexpr TextId kMisses{12195};
    TM::FixtureInfo next;
    if (!TM::TMFE_nextUnplayedFixtureOfTeam(next, team))
        return {};
    // If the team is at home, the opponent is the away side, otherwise the home side: for team 10
    // in a match of 10 against 20 that is 20.
    const int opponent = next.homeTeamId == team ? next.awayTeamId : next.homeTeamId;
    return {FEFMT_langString(kMisses, GUI::FE_seasonTeamName(opponent, TeamNameForm::letters3)),
            GUI::FE_dateText(next.date)};
}

// Lists players with a card, not only those who are suspended. The rows are chosen first, then cut
// to the limit, and only then written, so that the indices in the reply run from 0 without gaps.
FeReply answerCards(const FeArgs& arguments)
{
    constexpr TextId kYellowCards{12193}, kRedCards{12194}, kBooked{5041};
    // With the option off nobody counts as suspended, but the cards are still listed.
    const bool suspensions = VAR_getint("OPTIONS/SUSPENSIONS") != 0;
    const int limit = TM::TeamSelect::get().yellowCardLimit;
    const NextMatch next = findNextMatch(FEARGS_getInt(arguments, "teamid"));
    const DB::RowSet squad = readSquad(arguments);
    const auto yellowCards = [&](std::size_t row)
    { return squad.GetIntByName(row, "currentyellowcardcount"); };
    const auto redCards = [&](std::size_t row) { return squad.GetIntByName(row, "currentredcardcount"); };
    // One red card is enough, or as many yellow ones as the limit says: with a limit of 2, the
    // second yellow card. The cut and the reply both use this test, so they cannot disagree.
    const auto misses = [&](std::size_t row)
    { return suspensions && (redCards(row) >= 1 || yellowCards(row) >= limit); };
    // Holds row numbers of the squad, so the players can be reordered without touching the rows.
    std::vector<std::size_t> booked;
    for (std::size_t row = 0; row < squad.Count(); ++row)
        if (yellowCards(row) >= 1 || redCards(row) >= 1)
            booked.push_back(row);
    // Stable, so both halves keep the squad's order. If 10 are booked and those at 3 and 9 miss
    // the match, the order becomes 3, 9, 0, 1, 2, 4, 5, 6 and the players at 7 and 8 are cut. Up
    // to eight players need no reordering.
    if (booked.size() > kMostListed) // whoever misses the next match must not fall off the list
        std::ranges::stable_partition(booked, misses);
    // The smaller number is taken because a plain resize to eight would fill a shorter list up
    // with row 0.
    booked.resize(std::min<std::size_t>(booked.size(), kMostListed));
    FeReply reply;
    int count = 0;
    for (const std::size_t row : booked)
    {
        const int yellow = yellowCards(row), red = redCards(row);
        const bool isSuspended = misses(row);
        FEREPLY_addIndexedString(reply, "name", count, FE_playerDisplayName3(squad, row));
        FEREPLY_addIndexedInt(reply, "playerid", count, squad.GetIntByName(row, "playerid"));
        // Yellow cards go first: whoever has both colours is shown with the yellow count, and the
        // red card shows only through "isRed".
        FEREPLY_addIndexedString(reply, "cardcount", count,
                                 yellow ? FEFMT_langInt(kYellowCards, yellow)
                                        : FEFMT_langInt(kRedCards, red));
        // Whoever is suspended gets the text made by findNextMatch, which is empty if no match is
        // left.
        FEREPLY_addIndexedString(reply, "status", count,
                                 isSuspended ? next.absence : DB::GetLocalizedText(kBooked));
        FEREPLY_addIndexedString(reply, "returndate", count,
                                 !next.date.empty() ? next.date
                                 : yellow == 1      ? System::VornString("-")
                                                    : System::VornString());
        FEREPLY_addIndexedBool(reply, "isSuspended", count, isSuspended);
        // Does not depend on the option for suspensions, unlike "isSuspended".
        FEREPLY_addIndexedBool(reply, "isRed", count, red >= 1);
        ++count;
    }
    // The length of the list, so players who are merely booked are counted too.
    FEREPLY_addInt(reply, "numSuspensions", count);
    return reply;
}

// ---- Injuries

TextId placeOfInjury(int injuryType)
{
    // By the part of the body; the legs come first.
    constexpr TextId kPlaces[] = {TextId{12204}, TextId{12205}, TextId{12206}, TextId{12207}, TextId{12208},
                                  TextId{12213}, TextId{12209}, TextId{12290}, TextId{12210}};
    // The class is an index into the table: class 5 gives text 12213. A class below 0 or above 8
    // gives an empty TextId instead of reading outside the table.
    const int place = TM::injuryClassOfType(injuryType);
    return place >= 0 && place < int(std::size(kPlaces)) ? kPlaces[place] : TextId{};
}

// The day on which somebody who is out for so long can play again
System::VornString dateAfterDays(int days)
{
    // No season means no current day to count from, so that case gets the same dash as a player
    // who is not out.
    const TM::Season* const season = TM::CompetitionControl::get().season();
    if (days < 1 || !season)
        return "-";
    // Works on a date of its own and moves it on day by day, which leaves the turn of a month to
    // nextDay. Three days from the 10th give the 13th.
    TM::Date date = TM::Date::of(season->today());
    for (; days > 0; --days)
        date.nextDay();
    return GUI::FE_dateText(date.seasonDate());
}

// Takes the first eight injured players in the order of the squad; they are not sorted by how long
// they are out.
FeReply answerInjuries(const FeArgs& arguments)
{
    constexpr TextId kCanPlay{90001147}, kOutForDays{5014}, kInjured{6259};
    constexpr int kLongInjury = 6; // days
    const DB::RowSet squad = readSquad(arguments);
    FeReply reply;
    int count = 0;
    for (std::size_t row = 0; row < squad.Count() && count < kMostListed; ++row)
    {
        const int type = squad.GetIntByName(row, "injurytype"),
                  days = squad.GetIntByName(row, "injurydaysout");
        // The type decides who is listed, not the days: a player with a type and 0 days left still
        // appears, as one who can play.
        if (type == 0)
            continue;
        FEREPLY_addIndexedString(reply, "name", count, FE_playerDisplayName3(squad, row));
        FEREPLY_addIndexedInt(reply, "playerid", count, squad.GetIntByName(row, "playerid"));
        // 0 days or fewer give kCanPlay, 1 to 5 give kOutForDays, and 6 or more give kInjured.
        FEREPLY_addIndexedString(reply, "status", count,
                                 DB::GetLocalizedText(days < 1             ? kCanPlay
                                                      : days < kLongInjury ? kOutForDays
                                                                           : kInjured));
        FEREPLY_addIndexedString(reply, "location", count, DB::GetLocalizedText(placeOfInjury(type)));
        // Gives a dash for less than one day, which agrees with the status kCanPlay above.
        FEREPLY_addIndexedString(reply, "returndate", count, dateAfterDays(days));
        FEREPLY_addIndexedString(reply, "injurydetail", count, DB::GetLocalizedText(TM::injuryName(type)));
        ++count;
    }
    FEREPLY_addInt(reply, "numInjuries", count);
    return reply;
}

// The three requests are separate, and each reads "teamid" from its own arguments.
const DataHandler kMoods("data_team_news_morale", answerMoods);
const DataHandler kCards("data_team_news_suspensions", answerCards);
const DataHandler kInjuries("data_team_news_fitness", answerInjuries);

} // namespace
