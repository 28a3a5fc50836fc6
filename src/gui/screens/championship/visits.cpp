// Which of the season's screens have been visited: each explains itself the first time. The marks are saved
// with the season.

#include "shell/requests/handlers.h"
#include "tm/control/control.h"
#include "tm/control/season_file.h"

namespace
{

// In the order of TmControlImpl::optionBytes. The place that is missing belongs to the squad of the finals
// (squad.cpp).
enum class VisitedScreen : std::size_t
{
    news = 0,
    report = 1,
    squad = 2,
    teamman = 3,
    fixtures = 4,
    centralteam = 5,
    qualify = 7
};

std::uint8_t& visitMark(VisitedScreen screen)
{
    return TM::CompetitionControl::get().definition().optionBytes[std::size_t(screen)];
}

template<VisitedScreen screen>
void noteVisit(const FeArgs&)
{
    if (!TM::CompetitionControl::get().hasSeason() || std::exchange(visitMark(screen), 1) != 0)
        return;
    TM::noteSeasonChange();
}

template<VisitedScreen screen>
FeReply answerVisit(const FeArgs& arguments)
{
    // "check_entered_news" is answered with "checked_entered_news".
    constexpr std::size_t kCheck = std::string_view("check").size();
    FeReply reply;
    FEREPLY_addBool(reply, "checked" + arguments.command.substr(kCheck), visitMark(screen) != 0);
    return reply;
}

const CommandHandler kEnteredNews("set_entered_news", noteVisit<VisitedScreen::news>);
const CommandHandler kEnteredReport("set_entered_report", noteVisit<VisitedScreen::report>);
const CommandHandler kEnteredSquad("set_entered_squad", noteVisit<VisitedScreen::squad>);
const CommandHandler kEnteredTeam("set_entered_teamman", noteVisit<VisitedScreen::teamman>);
const CommandHandler kEnteredFixtures("set_entered_fixtures", noteVisit<VisitedScreen::fixtures>);
const CommandHandler kEnteredHub("set_entered_centralteam", noteVisit<VisitedScreen::centralteam>);
const CommandHandler kEnteredTables("set_entered_qualify", noteVisit<VisitedScreen::qualify>);
const DataHandler kCheckNews("check_entered_news", answerVisit<VisitedScreen::news>);
const DataHandler kCheckReport("check_entered_report", answerVisit<VisitedScreen::report>);
const DataHandler kCheckSquad("check_entered_squad", answerVisit<VisitedScreen::squad>);
const DataHandler kCheckTeam("check_entered_teamman", answerVisit<VisitedScreen::teamman>);
const DataHandler kCheckFixtures("check_entered_fixtures", answerVisit<VisitedScreen::fixtures>);
const DataHandler kCheckHub("check_entered_centralteam", answerVisit<VisitedScreen::centralteam>);
const DataHandler kCheckTables("check_entered_qualify", answerVisit<VisitedScreen::qualify>);

} // namespace
