// The handlers of the screens that prepare special matches: one that begins in the middle, one in which two
// people share a side, and a tie over two legs. They work in the front end only.

#include "db/select.h"
#include "db/texts.h"
#include "match/core/setup.h"
#include "match/line_up/sheet.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "tm/control/control.h"
#include "tm/modes/co_operative.h"
#include "tm/modes/friendly_mode.h"
#include "tm/modes/home_and_away.h"
#include "tm/modes/situation.h"

namespace
{

// ---- A situation

void setSituation(const FeArgs& arguments)
{
    if (!FE_inFrontEnd)
        return;
    const auto number = [&](const char* name) { return FEARGS_getInt(arguments, name); };
    TM::SituationCreator{.half = number("half"),
                         .timeLeft = number("timeLeft"),
                         .tieMode = number("tieMode"),
                         .scores = {number("homeScore"), number("awayScore")},
                         .yellowCards = {number("homeYellowCards"), number("awayYellowCards")},
                         .redCards = {number("homeRedCards"), number("awayRedCards")}}
        .apply();
    TM::setFriendlyMode(MatchMode::situation);
}

void clearSituation(const FeArgs&)
{
    if (FE_inFrontEnd)
        TM::SituationCreator::leave();
}

// ---- Two people on one side

void shareSides(const FeArgs& arguments)
{
    if (!FE_inFrontEnd)
        return;
    for (const std::string side : {"home", "away"})
        TM::CoOperative::assignRoles(FEARGS_getIntOr(arguments, side + "DefAtt", -1),
                                     FEARGS_getIntOr(arguments, side + "Mid", -1));
    TM::setFriendlyMode(MatchMode::cooperative);
}

void stopSharing(const FeArgs&)
{
    if (FE_inFrontEnd)
        TM::CoOperative::leave();
}

// The order in which the positions of a line-up are listed, from the goalkeeper to the forwards; the bench
// and the reserves are not.
constexpr int kGoalkeeperPlace = 1, kLastDefender = 5, kLastMidfielder = 9, kLastForward = 11;
constexpr std::array kPlacesInList = {1, 4, 5, 5, 3, 2, 3, 2, 2, 6, 6,  6,  6,  6,  9,  9,
                                      8, 8, 8, 7, 7, 6, 6, 6, 6, 6, 11, 11, 11, 11, 11, 11};
static_assert(kPlacesInList.size() == kPositionsOnPitch);

struct ListSection
{
    int after; // the last place of the section before
    const char *heading, *rowName;
};
constexpr ListSection kSections[] = {{kGoalkeeperPlace, "$10582", "defenseLabelRow"},
                                     {kLastDefender, "$5876", "midfieldLabelRow"},
                                     {kLastMidfielder, "$31", "forwardLabelRow"},
                                     {kLastForward, nullptr, nullptr}};

// A team's players by lines, with a heading above each line.
FeReply answerLines(const FeArgs& arguments)
{
    constexpr int kColumns = 6, kFirstPositionText = 600;
    DB::RowSet2 squad = DB::Query2::Run(
        {DB::Join::inner, {"teamplayerlinks", {"teamid", FEARGS_getInt(arguments, "teamId")}}, {"players"}});
    std::vector<std::pair<int, std::size_t>> listed;
    for (std::size_t i = 0; i < squad.Count(); ++i)
        if (const auto position = std::size_t(squad.GetIntByName(i, "position"));
            position < kPlacesInList.size())
            listed.emplace_back(kPlacesInList[position], i);
    std::ranges::stable_sort(listed, {}, [](const auto& entry) { return entry.first; });

    FeReply reply;
    int row = 0;
    const ListSection* next = kSections;
    for (const auto& [place, i] : listed)
    {
        if (place > next->after)
        {
            FEREPLY_addInt(reply, next->rowName, row);
            FEREPLY_addCell(reply, row, 0, next->heading);
            FEREPLY_addCell(reply, row++, 1, "");
            ++next;
        }
        const TextId position{kFirstPositionText + squad.GetIntByName(i, "position")};
        FEREPLY_addCell(reply, row, 0, DB::GetLocalizedText(position));
        FEREPLY_addCell(reply, row++, 1, squad.GetStringByName(i, "_name"));
    }
    FEREPLY_addTableSize(reply, row, kColumns);
    return reply;
}

// ---- Two legs

bool isTeam(int id)
{
    return DB::Select("teams", {"teamid", id}).Count() == 1;
}

// A tie is a small tournament, which ends with it. Otherwise other teams couldn't be chosen.
void clearTie(const FeArgs&)
{
    if (!FE_inFrontEnd)
        return;
    if (TM::friendlyMode() == MatchMode::twoLegs)
        TM::CompetitionControl::get().end();
    TM::setFriendlyMode(MatchMode::ordinary);
    TM::HomeAndAway::destroy();
}

void setTie(const FeArgs& arguments)
{
    const int home = FEARGS_getInt(arguments, "homeTeam"), away = FEARGS_getInt(arguments, "awayTeam");
    if (!FE_inFrontEnd || home == away || !isTeam(home) || !isTeam(away))
        return;
    clearTie(arguments);
    TM::CompetitionControl& control = TM::CompetitionControl::get();
    if (control.hasSeason()) // a competition that goes on
        return;
    control.end();
    TM::HomeAndAway& tie = TM::HomeAndAway::get();
    tie.setTeams(home, away);
    tie.setAwayGoalRule(FEARGS_getInt(arguments, "awayGoalsRule") != 0);
    TM::setFriendlyMode(MatchMode::twoLegs);
    if (!tie.startTie())
        clearTie(arguments);
}

const CommandHandler kSetSituation("set_situationcreator", setSituation);
const CommandHandler kClearSituation("clear_situationcreator", clearSituation);
const CommandHandler kShareSides("set_coop", shareSides);
const CommandHandler kStopSharing("clear_coop", stopSharing);
const DataHandler kLines("coop_player_list", answerLines);
const CommandHandler kSetTie("set_homeandaway", setTie);
const CommandHandler kClearTie("clear_homeandaway", clearTie);

} // namespace
