/*
 * Draws injuries from tables of percentages. Once the class is known, one of its types is drawn,
 * and type and kind together pick the range of days from which the length comes. The kind is drawn
 * by the player's rating or given by the match. For whole teams, rollSquadInjuries() goes through
 * each squad, rolls injuries and records them in the database. Class, type and kind serve as table
 * indices, so their numbering and the order of the tables must change together.
 */
#include "tm/people/injuries.h"

#include "db/select.h"
#include "db/update.h"
#include "match/line_up/positions.h"
#include "system/settings.h"
#include "tm/control/random.h"
#include "tm/people/ratings.h"
#include "tm/season/match_type.h"

#include <array>

namespace TM
{

namespace
{

constexpr int kClasses = 9, kKinds = 4;
using ClassChances = std::array<int, kClasses>; // the chance of each part of the body, in per cent

struct TypeRange
{
    int first, count;
};
// The ranges follow one another without a gap from 1 to 30, so a type belongs to exactly one
// class: class 3 has 11 to 13. The rows of kSeverity and the names in injuryName() use the same
// numbers.
constexpr TypeRange kTypesOfClass[kClasses] = {{1, 6},  {7, 2},  {9, 2},  {11, 3}, {14, 2},
                                               {16, 4}, {20, 7}, {27, 3}, {30, 1}};

// A row needn't add up to 100, because drawClass() gives the rest to class 0. The keeper's row
// adds up to 90, so his class 0 comes up in 30 cases of 100.
constexpr ClassChances kChanceOutfield{40, 25, 20, 4, 4, 3, 1, 3, 0},
    kChanceKeeper{20, 15, 10, 10, 4, 18, 10, 3, 0};
// There is one row for each kind, so the kind must be known before the class is drawn.
constexpr ClassChances kCertainOutfield[kKinds] = {{40, 11, 18, 2, 7, 0, 0, 10, 6},
                                                   {56, 10, 11, 3, 6, 0, 0, 0, 6},
                                                   {58, 14, 12, 4, 2, 0, 0, 2, 5},
                                                   {40, 25, 13, 2, 4, 0, 3, 4, 8}};
constexpr ClassChances kCertainKeeper[kKinds] = {{18, 5, 10, 2, 18, 0, 30, 9, 8},
                                                 {25, 2, 5, 2, 13, 14, 17, 0, 6},
                                                 {25, 5, 3, 4, 2, 16, 22, 2, 4},
                                                 {25, 5, 3, 4, 2, 16, 22, 2, 4}};
// The same for injuries in a match, by the kind of contact that the match has seen.
constexpr ClassChances kMatchOutfield[] = {{44, 33, 23}, {47, 31, 22}},
                       kMatchKeeper[] = {{0, 0, 0, 24, 10, 43, 23}, {0, 0, 0, 33, 33, 25, 9}};

// For each injury type (from 1) and kind: an index into kDays.
constexpr std::uint8_t kSeverity[][kKinds] = {
    {5, 8, 12, 3}, {5, 8, 12, 3},  {5, 8, 12, 3}, {7, 9, 14, 3}, {12, 17, 18, 3}, {12, 17, 18, 3},
    {6, 9, 12, 3}, {9, 12, 13, 3}, {5, 8, 12, 3}, {5, 8, 12, 3}, {1, 4, 8, 3},    {7, 9, 12, 3},
    {7, 9, 16, 3}, {5, 6, 8, 3},   {8, 9, 14, 3}, {1, 6, 13, 3}, {5, 6, 13, 3},   {5, 6, 12, 3},
    {5, 9, 13, 3}, {4, 9, 12, 3},  {6, 9, 13, 3}, {4, 6, 11, 3}, {1, 5, 12, 3},   {5, 6, 12, 3},
    {5, 9, 12, 3}, {6, 9, 13, 3},  {2, 3, 5, 3},  {2, 2, 3, 3},  {0, 6, 16, 3},   {0, 0, 0, 0}};
struct DayRange
{
    int least, most;
};
// Indexed by the values in kSeverity. Index 0 means that no days are lost.
constexpr DayRange kDays[] = {{0, 0},   {1, 1},   {2, 3},   {3, 7},    {7, 7},     {7, 14},   {14, 21},
                              {14, 28}, {21, 28}, {28, 42}, {28, 56},  {42, 42},   {42, 56},  {56, 84},
                              {56, 56}, {84, 84}, {56, 84}, {84, 112}, {112, 168}, {168, 200}};

int drawPercent()
{
    return Random::get().below(100);
}

// Adds up the chances until the sum exceeds the draw. With kChanceOutfield, a draw of 70 passes 40
// and 65 and stops at 85, which is class 2.
int drawClass(const ClassChances& chances)
{
    const int percent = drawPercent();
    int sum = 0;
    for (int i = 0; i < kClasses; i++)
        if (percent < (sum += chances[i]))
            return i;
    return 0;
}

// Expects the class and the kind to be set, and fills in the other two members from them.
void drawTypeAndDays(InjuryRoll& injury)
{
    const TypeRange types = kTypesOfClass[injury.injuryClass];
    injury.injuryType = types.first + Random::get().below(types.count);
    injury.daysOut = injuryDaysOut(injury.injuryType, injury.kind);
}

} // namespace

std::optional<InjuryRoll> rollInjury(int rating, int position, InjuryChance chance)
{
    constexpr int chancePercent = 2;
    if (!VAR_getint("OPTIONS/INJURIES"))
        return {};
    const bool certain = chance == InjuryChance::certain, keeper = position == 0;
    // The draw is the left operand, so it happens even if the injury is certain. Swapping the
    // operands would change how many random numbers are used.
    if (drawPercent() >= chancePercent && !certain)
        return {};
    InjuryRoll injury;
    if (certain)
    {
        injury.kind = injuryKind(rating);
        injury.injuryClass = drawClass((keeper ? kCertainKeeper : kCertainOutfield)[injury.kind - 1]);
    }
    else
    {
        // One table serves all kinds here, so the class can come first. Swapping the two draws
        // would change the outcome for the same random numbers.
        injury.injuryClass = drawClass(keeper ? kChanceKeeper : kChanceOutfield);
        injury.kind = injuryKind(rating);
    }
    drawTypeAndDays(injury);
    return injury;
}

// Takes the first band whose bound is above the rating, then adds up its chances. A rating of 78
// gets the third band, where a draw of 80 passes 37 and 73 and stops at 92, so the kind is 3
// before the tournament rule.
int injuryKind(int rating)
{
    struct Band
    {
        int below;
        std::array<int, kKinds> chances;
    };
    constexpr Band bands[] = {{60, {33, 33, 23, 11}},
                              {75, {35, 35, 20, 10}},
                              {85, {37, 36, 19, 8}},
                              {95, {41, 41, 12, 6}},
                              {1000, {44, 44, 8, 4}}};
    // The result of the search isn't checked, so the rating must be below 1000.
    const auto& chances =
        std::ranges::find_if(bands, [&](const Band& band) { return rating < band.below; })->chances;
    const int percent = drawPercent();
    int kind = 1;
    for (int i = 0, sum = 0; i < kKinds; i++)
        if (percent < (sum += chances[i]))
        {
            kind = i + 1;
            break;
        }
    // Reduces the severity during the final tournament, because the player would otherwise miss all of it.
    return TMFE_isFinalTournament() ? (kind + 1) / 2 : kind;
}

// Unlike rollInjury(), it doesn't read the option and always returns an injury. Classes that the
// match tables leave out have a chance of 0, so outfield players get class 0, 1 or 2.
InjuryRoll rollMatchInjury(int matchKind, bool isKeeper, int severity)
{
    const std::size_t row = matchKind == 1 ? 0 : 1;
    InjuryRoll injury;
    injury.injuryClass = drawClass((isKeeper ? kMatchKeeper : kMatchOutfield)[row]);
    // The kind selects a table column, so it has to be within 1 to 4.
    injury.kind = std::clamp(severity, 1, kKinds);
    drawTypeAndDays(injury);
    return injury;
}

// An unknown type or kind gets index 0 and thus no days. A higher kind doesn't always mean a
// higher index: type 1 has 5, 8 and 12 for kinds 1 to 3, but 3 for kind 4.
int injurySeverityIndex(int injuryType, int kind)
{
    if (injuryType < 1 || injuryType > int(std::size(kSeverity)) || kind < 1 || kind > kKinds)
        return 0;
    return kSeverity[injuryType - 1][kind - 1];
}

int injuryDaysOut(int injuryType, int kind)
{
    const DayRange days = kDays[injurySeverityIndex(injuryType, kind)];
    // Equal ends are returned without a draw, which would otherwise get a limit of 0.
    return days.least == days.most ? days.least : days.least + Random::get().below(days.most - days.least);
}

// Recovers the class from the type alone, since recordInjury() stores only the days and the type.
int injuryClassOfType(int injuryType)
{
    for (int i = 0; i < kClasses; i++)
        if (injuryType >= kTypesOfClass[i].first &&
            injuryType < kTypesOfClass[i].first + kTypesOfClass[i].count)
            return i;
    return -1;
}

TextId injuryName(int injuryType)
{
    constexpr TextId kNames[] = {
        TextId{9333}, TextId{9335}, TextId{9340}, TextId{9334}, TextId{9341}, TextId{9342}, // legs
        TextId{9343}, TextId{9345},                                                         // ankles
        TextId{9331}, TextId{9330},                                                         // feet
        TextId{9314}, TextId{9336}, TextId{9315},                                           // the back
        TextId{9327}, TextId{9328},                                                         // ribs
        TextId{9323}, TextId{9325}, TextId{9326}, TextId{9324},                             // shoulders
        TextId{9316}, TextId{9320}, TextId{9322}, TextId{9317}, TextId{9318}, TextId{9319},
        TextId{9321}, TextId{9346}, TextId{9347}, TextId{9349}, // the head
        TextId{9329}};
    return injuryType > 0 && injuryType <= int(std::size(kNames)) ? kNames[injuryType - 1] : TextId{};
}

// restPlayers() later counts these days down and clears the type when they run out.
void recordInjury(int playerId, const InjuryRoll& injury)
{
    DB::FieldRef::FromKeyedTable("playerstasis", {"playerid", playerId})
        .Apply(
            {DB::ColumnSet("injurydaysout", injury.daysOut), DB::ColumnSet("injurytype", injury.injuryType)});
}

// Goalkeepers are never hurt in training.
static bool isHurtInTraining(int rating, int position)
{
    constexpr std::pair<int, int> chances[] = {
        {95, 6}, {85, 16}, {75, 26}, {60, 29}, {-1000, 28}}; // the lowest rating of each band, and its chance
    // Drawn before the position is tested, so goalkeepers use up a random number as well. The
    // first band that the rating reaches decides: 80 gives 26 per cent.
    const int percent = int(Random::get().next(RandomStream::world) % 100);
    const int chance =
        std::ranges::find_if(chances, [&](const auto& band) { return rating >= band.first; })->second;
    return percent < chance && position != 0;
}

// The limit applies to each team separately. Players are tested in row order, so those in later
// rows are passed over once three are hurt.
void rollSquadInjuries(std::span<const int> teams)
{
    constexpr int mostInjured = 3;
    for (const int team : teams)
    {
        const DB::RowSet squad =
            DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", team}}, {"players"}});
        int injured = 0;
        for (std::size_t row = 0; row < squad.Count() && injured < mostInjured; row++)
        {
            const int player = squad.GetIntByName(row, "playerid"),
                      position = squad.GetIntByName(row, "preferredposition1");
            const int rating = TMFE_playerRatingAtPosition(position, player);
            if (!isHurtInTraining(rating, position))
                continue;
            // This is empty when injuries are switched off, and then nothing is written or
            // counted.
            if (const auto injury = rollInjury(rating, position, InjuryChance::certain))
            {
                recordInjury(player, *injury);
                injured++;
            }
        }
    }
}

} // namespace TM
