// The handlers that name teams, tell the competition's date, and say which sides of the coming match people
// play.

#include "db/texts.h"
#include "gui/screens/teams/team_texts.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"
#include "tm/control/control.h"

namespace
{

template<TeamNameForm form>
FeReply answerTeamName(const FeArgs& arguments)
{
    FeReply reply;
    FEREPLY_addString(reply, "teamName", teamNameReference(FEARGS_getInt(arguments, "teamId"), form));
    return reply;
}

// Where the competition has arrived; its first day without one.
TM::SeasonDate currentDate()
{
    const TM::Season* const season = TM::CompetitionControl::get().season();
    return season ? season->today() : TM::SeasonDate();
}

FeReply answerDateNumber(const FeArgs&)
{
    return FEREPLY_withInt("dateId", TM::matchDayOf(TM::dateKey(currentDate())));
}

FeReply answerDate(const FeArgs&)
{
    constexpr int kFirstMonth = 5700;
    const TM::SeasonDate date = currentDate();
    FeReply reply;
    FEREPLY_addString(reply, "date",
                      FEFMT_lang(TextId{10674}, DB::GetLocalizedText(TextId{kFirstMonth + date.month}),
                                 date.day + 1, TM::kFirstYear + date.year));
    return reply;
}

// A team that plays against itself counts as the home side only.
FeReply answerUserSides(const FeArgs&)
{
    const int home = VAR_getint("HOME_TEAM"), away = VAR_getint("AWAY_TEAM");
    const std::vector<int>& users = TM::CompetitionControl::get().definition().userTeams;
    FeReply reply;
    FEREPLY_addBool(reply, "home", std::ranges::count(users, home) > 0);
    FEREPLY_addBool(reply, "away", away != home && std::ranges::count(users, away) > 0);
    return reply;
}

const DataHandler kFullName("getTeamName", answerTeamName<TeamNameForm::full>);
const DataHandler kLetters("get3CharTeamName", answerTeamName<TeamNameForm::letters3>);
const DataHandler kShortName("get15CharTeamName", answerTeamName<TeamNameForm::short15>);
const DataHandler kDateNumber("get_current_dateId", answerDateNumber);
const DataHandler kDate("get_current_date_formatted", answerDate);
const DataHandler kUserSides("get_be_user_teams", answerUserSides);

} // namespace
