// The handlers behind a player's card: who he is, what he can do, and how he has felt in his last ten
// matches.

#include "db/derived.h"
#include "db/texts.h"
#include "file/files.h"
#include "shell/requests/handlers.h"
#include "tm/people/morale.h"
#include "tm/people/profile.h"
#include "tm/people/ratings.h"

namespace
{

struct ShownSkill
{
    int label; // text id
    std::string_view column;
};
constexpr int kRatingLabel = 8995;
constexpr ShownSkill kOutfieldSkills[] = {
    {9016, "passing"},   {9023, "stamina"},    {9008, "dribbling"},    {9014, "marking"},
    {10980, "pace"},     {9002, "awareness"},  {8999, "acceleration"}, {9009, "heading"},
    {9022, "shotpower"}, {9000, "aggression"}, {9021, "shotaccuracy"}, {9013, "longballs"},
    {9024, "strength"},  {9006, "crossing"},   {9025, "tackling"},     {9011, "jumping"}};
constexpr ShownSkill kKeeperSkills[] = {
    {9019, "reflexes"}, {9010, "handling"}, {9018, "punching"}, {9020, "rushing"}, {9026, "throwing"}};

System::VornString footText(int foot)
{
    constexpr int kRight = 0, kLeft = 1;
    return foot == kRight  ? FEFMT_lang(TextId{12414}, 0)
           : foot == kLeft ? FEFMT_lang(TextId{12413}, 0)
                           : FEFMT_lang(TextId{9872}, 0);
}

// His own picture, or the one that stands for all players of the team.
std::string headPicture(int face, int team)
{
    const std::string own = std::to_string(face);
    return face != 0 && FILE_exists("data/gui/mugshots/" + own + ".big") ? own : "g_" + std::to_string(team);
}

FeReply answerCard(const FeArgs& arguments)
{
    const int id = FEARGS_getInt(arguments, "playerId"), team = FEARGS_getInt(arguments, "teamId");
    const std::optional<DB::Record> player = DB::FindRecord("players", "playerid", id);
    const auto number = [&](std::string_view column) { return player ? player->Int(column) : 0; };
    const auto text = [&](std::string_view column)
    { return std::string(player ? player->Text(column) : std::string_view()); };

    FeReply reply;
    FEREPLY_addString(reply, "foot", footText(number("preferredfoot")));
    FEREPLY_addInt(reply, "teamID", team);
    FEREPLY_addString(reply, "playerHeadId", headPicture(number("specificfaceid"), team));
    FEREPLY_addString(reply, "playerName", text("firstname") + " " + text("surname"));
    FEREPLY_addInt(reply, "age", TM::playerAge(number("birthdate")));

    const int position = number("preferredposition1");
    int count = 0;
    const auto addSkill = [&](int label, int value)
    {
        FEREPLY_addIndexedString(reply, "StatName", count, "$" + std::to_string(label));
        FEREPLY_addIndexedInt(reply, "StatValue", count++, value);
    };
    addSkill(kRatingLabel, TM::TMFE_playerRatingAtPosition(position, id));
    const bool keepsGoal = TM::TMFE_positionClass(position) == DB::PositionClass::keeper;
    for (const ShownSkill& skill : keepsGoal ? std::span<const ShownSkill>(kKeeperSkills)
                                             : std::span<const ShownSkill>(kOutfieldSkills))
        addSkill(skill.label, number(skill.column));
    FEREPLY_addInt(reply, "numStats", count);
    return reply;
}

FeReply answerMorale(const FeArgs& arguments)
{
    FeReply reply;
    TM::playerMoraleReport(FEARGS_getInt(arguments, "playerId"), reply);
    return reply;
}

const DataHandler kCard("game_player_bio_info", answerCard);
const DataHandler kMorale("game_ten_game_morale", answerMorale);

} // namespace
