#include "tm/people/ratings.h"

#include "db/derived.h"
#include "match/line_up/sheet.h"
#include "shell/state.h"
#include "tm/modes/friendly_mode.h"
#include "tm/season/match_type.h"

namespace TM
{

DB::PositionClass TMFE_positionClass(int position)
{
    if (position == kExtendedBenchPosition)
        return friendlyMode() == MatchMode::dreamMatch ? DB::PositionClass::none
                                                       : DB::PositionClass::substitute;
    if (position == kFinalsBenchPosition)
        return TMFE_isQuorKnockoutMatch() ? DB::PositionClass::substitute : DB::PositionClass::none;
    return DB::PositionClassOf(position);
}

int TMFE_classToPositionCode(DB::PositionClass positionClass)
{
    constexpr int first[] = {0, 1, 2, 4, 7, 9, 14, 16, 19, 21, 29, kBenchPosition};
    const int index = int(positionClass);
    return index >= 0 && index < int(std::size(first)) ? first[index] : -1;
}

PositionNumbering TMFE_positionNumberingGroup(int position)
{
    constexpr int lastDefender = 8, lastMidfielder = 25, lastForward = 31;
    if (position < 0 || position > kFinalsBenchPosition)
        return PositionNumbering::none;
    if (position == 0)
        return PositionNumbering::keeper;
    return position <= lastDefender     ? PositionNumbering::defence
           : position <= lastMidfielder ? PositionNumbering::midfield
           : position <= lastForward    ? PositionNumbering::attack
                                        : PositionNumbering::others;
}

static std::optional<PlayerRating> ratingOnSheets(int playerId)
{
    for (const std::size_t team : {0, 1})
    {
        const auto listed = TEAMSHEET_get(int(team)).listed();
        const auto player = std::ranges::find(listed, playerId, &TeamSheetPlayer::playerId);
        if (player == listed.end())
            continue;
        const auto& skills = TEAMSHEET_store().attributes[team][player - listed.begin()];
        const auto skill = [&](Attribute attribute) { return int(skills[std::size_t(attribute)]); };
        const DB::PositionClass preferred = TMFE_positionClass(player->preferredPosition);
        return PlayerRating{DB::OverallRating({.ballControl = skill(Attribute::ballControl),
                                               .dribbling = skill(Attribute::dribbling),
                                               .handling = skill(Attribute::handling),
                                               .heading = skill(Attribute::heading),
                                               .longBalls = skill(Attribute::longBalls),
                                               .marking = skill(Attribute::marking),
                                               .passing = skill(Attribute::passing),
                                               .reflexes = skill(Attribute::reflexes),
                                               .rushing = skill(Attribute::rushing),
                                               .shotAccuracy = skill(Attribute::shotAccuracy),
                                               .shotPower = skill(Attribute::shotPower),
                                               .tackling = skill(Attribute::tackling)},
                                              preferred),
                            preferred};
    }
    return {};
}

PlayerRating TMFE_playerOverallRating(int playerId)
{
    if (!FE_inFrontEnd)
        if (const auto rating = ratingOnSheets(playerId))
            return *rating;
    static const DB::DerivedField* const overall = DB::FindDerivedField("_overall");
    const auto player = DB::FindRecord("players", "playerid", playerId);
    if (!player)
        return {};
    return {DB::GetDerivedIntField(*overall, *player), TMFE_positionClass(player->Int("preferredposition1"))};
}

// The parts of a team. A player who has to play in another part loses a share of his rating.
enum class TeamLine
{
    keeper,
    defence,
    midfieldAndAttack,
    none
};
static TeamLine lineOf(DB::PositionClass positionClass)
{
    if (positionClass == DB::PositionClass::keeper)
        return TeamLine::keeper;
    if (positionClass == DB::PositionClass::none || positionClass == DB::PositionClass::substitute)
        return TeamLine::none;
    return positionClass <= DB::PositionClass::leftBack ? TeamLine::defence : TeamLine::midfieldAndAttack;
}

int ratingAt(int position, const PlayerRating& player)
{
    constexpr float keeperShare = 0.5f, outfieldShare = 0.3f;
    const TeamLine here = lineOf(TMFE_positionClass(position)), preferred = lineOf(player.preferred);
    if (here == preferred || here == TeamLine::none || preferred == TeamLine::none)
        return player.overall;
    const bool keeper = here == TeamLine::keeper || preferred == TeamLine::keeper;
    return player.overall - int((keeper ? keeperShare : outfieldShare) * float(player.overall));
}

int TMFE_playerRatingAtPosition(int position, int playerId)
{
    return ratingAt(position, TMFE_playerOverallRating(playerId));
}

} // namespace TM
