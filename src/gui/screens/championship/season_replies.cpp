#include "gui/screens/championship/season_replies.h"

#include "db/texts.h"
#include "tm/control/control.h"
#include "tm/season/match_type.h"

namespace GUI
{

System::VornString FE_seasonTeamName(int teamId, TeamNameForm form)
{
    constexpr TextId kNotKnownYet{9661};
    return DB::GetLocalizedText(teamId < 1 ? kNotKnownYet : teamNameText(teamId, form));
}

std::array<int, 2> FE_shownScore(const TM::Fixture& fixture)
{
    return {fixture.homeGoals + (fixture.homeShootout > fixture.awayShootout),
            fixture.awayGoals + (fixture.awayShootout > fixture.homeShootout)};
}

std::string FE_shootoutText(const TM::Fixture& fixture)
{
    return fixture.homeShootout == fixture.awayShootout ? std::string()
                                                        : "(" + std::to_string(fixture.homeShootout) + ":" +
                                                              std::to_string(fixture.awayShootout) + ")";
}

System::VornString FE_dateText(const TM::SeasonDate& date)
{
    return FEFMT_langInt3(TextId{10675}, date.day + 1, date.month + 1, TM::kFirstYear + date.year);
}

bool FE_isUserTeam(int teamId)
{
    return std::ranges::count(TM::CompetitionControl::get().definition().userTeams, teamId) > 0;
}

const TM::SeasonGroup* FE_lastStage(const TM::Season& season)
{
    const auto stages = season.stageList(0);
    const auto groupOf = [&](const TM::Season::ListedStage& stage)
    { return &season.groups()[stage.firstGroup]; };
    if (TM::TMFE_isQuorMode())
        for (const TM::Season::ListedStage& stage : stages)
            if (groupOf(stage)->round == TM::Round::final)
                return groupOf(stage);
    return stages.empty() ? nullptr : groupOf(stages.back());
}

int FE_championOf(TM::Season& season)
{
    const TM::SeasonGroup* const last = FE_lastStage(season);
    return last && TM::isLeague(last->stageType) ? season.userGroupWinner() : season.winnerOfTie(0);
}

} // namespace GUI
