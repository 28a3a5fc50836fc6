/*
 * Gathers a player's skills and condition from the database and turns them into ratings. Both ways
 * of making a profile, by id and from a row, fill in the raw values first and then call
 * derivePlayerProfile(), which computes the ratings from them. The small lookups at the end read
 * single values, and two of them are also registered as derived fields when the program starts.
 */
#include "tm/people/profile.h"

#include "db/dates.h"
#include "db/derived.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"

namespace TM
{

// In the order of Skill.
static constexpr std::string_view kSkillColumns[] = {
    "aggression", "awareness", "balance",  "ballcontrol", "dribbling", "heading",      "longballs",
    "marking",    "pace",      "passing",  "reflexes",    "rushing",   "shotaccuracy", "shotpower",
    "stamina",    "strength",  "tackling", "throwing",    "handling"};
// Catches a missing or extra column, but not a wrong order, which would silently swap skills.
static_assert(std::size(kSkillColumns) == std::size_t(Skill::count));

// A player without a row of statistics keeps the defaults of PlayerProfile: no fatigue, match
// rating 5 and morale 75. Age and growth stages aren't read either, so the default 24 and 4 lead
// to age band 3.
std::optional<PlayerProfile> readPlayerProfile(int playerId)
{
    const auto player = DB::FindRecord("players", "playerid", playerId);
    if (!player)
        return {};
    PlayerProfile profile;
    for (std::size_t i = 0; i < std::size(kSkillColumns); i++)
        profile.skills[i] = player->Int(kSkillColumns[i]);
    if (const auto statistics = DB::FindRecord("playerstats", "playerid", playerId))
    {
        profile.fatigue = statistics->Int("fatigue");
        profile.matchRating = statistics->Int("matchrating");
        profile.morale = std::clamp(statistics->Int("playermorale"), 0, 100);
    }
    profile.freshness = 100 - profile.fatigue;
    derivePlayerProfile(profile, player->Int("preferredposition1"));
    return profile;
}

PlayerProfile profileFromRow(const DB::RowSet& rows, std::size_t row)
{
    constexpr int careerRating = 75;
    PlayerProfile profile;
    for (std::size_t i = 0; i < std::size(kSkillColumns); i++)
        profile.skills[i] = rows.GetIntByName(row, kSkillColumns[i]);
    // In other modes only the skills are filled in; the ratings and the grade stay 0.
    if (TeamSelect::get().mode != CompetitionMode::career)
        return profile;
    profile.fatigue = playerFatigue(rows.GetIntByName(row, "playerid"));
    profile.freshness = 100 - profile.fatigue;
    profile.matchRating = careerRating;
    // With no growth stages ageBand() returns 0, unknown, instead of a band for the default age.
    profile.age = profile.growthStages = 0;
    derivePlayerProfile(profile, rows.GetIntByName(row, "preferredposition1"));
    return profile;
}

// The skills, age and growth stages must be set before this. The grade comes last because it is
// taken from the position rating.
void derivePlayerProfile(PlayerProfile& profile, int preferredPosition)
{
    profile.ageBand = ageBand(profile.age, profile.growthStages);
    profile.positionRating = positionRating(preferredPosition, profile);
    profile.physicalRating = physicalRating(profile);
    profile.movementRating = movementRating(profile);
    profile.grade = ratingGrade(profile.positionRating);
}

int positionRating(int position, const PlayerProfile& profile)
{
    struct Share
    {
        Skill skill;
        int percent;
    };
    struct PositionShares
    {
        // The rows must therefore stay in ascending order: position 5 passes over the row ending
        // at 3 and takes the one ending at 6.
        int last; // the last position of this row; it begins after that of the previous row
        // Places left empty have 0 per cent and add nothing. The shares of each row add up to 100.
        std::array<Share, 6> shares;
    };
    using enum Skill;
    constexpr std::array<Share, 6> fullBack{
        {{tackling, 30}, {marking, 30}, {ballControl, 20}, {passing, 10}, {longBalls, 10}}},
        sideBack{{{tackling, 30}, {marking, 30}, {heading, 10}, {ballControl, 20}, {longBalls, 10}}};
    constexpr PositionShares positions[] = {
        {0, {{{handling, 40}, {reflexes, 40}, {rushing, 20}}}},
        {1, {{{tackling, 30}, {marking, 30}, {heading, 10}, {passing, 10}, {ballControl, 20}}}},
        {2, fullBack},
        {3, sideBack},
        {6, {{{tackling, 30}, {marking, 30}, {heading, 20}, {ballControl, 10}, {longBalls, 10}}}},
        {7, sideBack},
        {8, fullBack},
        {25,
         {{{ballControl, 20},
           {dribbling, 10},
           {longBalls, 10},
           {passing, 30},
           {heading, 10},
           {tackling, 20}}}},
        {28, {{{ballControl, 20}, {dribbling, 10}, {shotAccuracy, 30}, {shotPower, 30}, {heading, 10}}}},
        {31, {{{ballControl, 10}, {dribbling, 10}, {shotAccuracy, 30}, {shotPower, 30}, {heading, 20}}}}};
    const auto row =
        std::ranges::find_if(positions, [&](const PositionShares& one) { return position <= one.last; });
    // Positions above 31 have no row and are rated 0.
    if (row == std::end(positions))
        return 0;
    // Dividing only once, at the end, loses less than one point in all. A keeper with handling 81,
    // reflexes 75 and rushing 60 has 3240 + 3000 + 1200 = 7440, which gives 74.
    int sum = 0; // in 1/100
    for (const Share& share : row->shares)
        sum += profile[share.skill] * share.percent;
    return std::min(sum / 100, 100);
}

// Unlike in positionRating(), each share is rounded down by itself, so 99 in all four skills gives
// 29 + 19 + 29 + 19 = 96.
int physicalRating(const PlayerProfile& profile)
{
    using enum Skill;
    return std::min(profile[strength] * 30 / 100 + profile[stamina] * 20 / 100 + profile[pace] * 30 / 100 +
                        profile[awareness] * 20 / 100,
                    100);
}

int movementRating(const PlayerProfile& profile)
{
    using enum Skill;
    // Merging the split shares would change results. Balance 95 gives 2 * 9 = 18, not 19, and
    // awareness 95 gives 28 + 9 = 37, not 38.
    return std::min(profile[pace] * 30 / 100 + 2 * (profile[balance] * 10 / 100) +
                        profile[aggression] * 10 / 100 + profile[awareness] * 30 / 100 +
                        profile[awareness] * 10 / 100,
                    100);
}

// Fewer than four growth stages count as unknown whatever the age, and so does an age above 40.
int ageBand(int age, int growthStages)
{
    if (growthStages < 4)
        return 0;
    return age <= 18 ? 1 : age <= 23 ? 2 : age <= 34 ? 3 : age <= 40 ? 4 : 0;
}

// From 50 on, every five points are a grade: 50 to 54 is 2, 55 is 3, and 90 and above is 10.
// Everything below 50 is 1.
int ratingGrade(int rating)
{
    return rating < 50 ? 1 : std::min((rating - 50) / 5 + 2, 10);
}

// Midfield is what remains: 9 to 25, and also numbers outside 0 to 31.
PositionLine positionGroup(int position)
{
    constexpr int lastDefender = 8, firstForward = 26, lastForward = 31;
    if (position == 0)
        return PositionLine::keeper;
    if (position >= 1 && position <= lastDefender)
        return PositionLine::defence;
    return position >= firstForward && position <= lastForward ? PositionLine::attack
                                                               : PositionLine::midfield;
}

int playerFatigue(int playerId)
{
    const auto statistics = DB::FindRecord("playerstats", "playerid", playerId);
    return statistics ? statistics->Int("fatigue") : 0;
}

int playerContractStatus(int playerId)
{
    const auto growth = DB::FindRecord("playergrowth", "playerid", playerId);
    return growth ? growth->Int("contractstatus") : 0;
}

// During a season age is counted to the competition's day, not the real one. SeasonDate counts
// days and months from 0 and years from kFirstYear, hence the additions.
int playerAge(int birthdate)
{
    const Season* const season = CompetitionControl::get().season();
    if (!season)
        return DB::AgeInYears(birthdate);
    const SeasonDate today = season->today();
    return DB::AgeInYears(birthdate,
                          DB::DateToDayNumber(today.day + 1, today.month + 1, kFirstYear + today.year));
}

// The variable exists only so that its initializer runs at startup and registers the fields; its
// value has no meaning.
static const bool kFieldsOfPlayers = []
{
    DB::RegisterDerivedField(
        {"_age", "birthdate", [](const DB::Record& player) { return playerAge(player.Int("birthdate")); }});
    DB::RegisterDerivedField({"_contractstatus", "ballcontrol", [](const DB::Record& player) {
                                  return playerContractStatus(player.Int("playerid"));
                              }});
    return true;
}();

} // namespace TM
