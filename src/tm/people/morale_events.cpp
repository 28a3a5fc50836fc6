// The effect of each event on a player's morale, and the text that reports it.

#include "db/texts.h"
#include "tm/people/morale.h"

namespace TM
{

namespace
{

// The numbers of SquadEvent lie 15 apart: the number itself plus variants 1 to 14. Seven such
// families fill 1 to 105, so kMoraleBooked follows directly at 106. A change to any of these sizes
// shifts the decoding in both functions below.
constexpr int kMoraleClasses = 4, kVariants = 14, kFamilySize = 15, kFamilies = 7;
using ClassChanges = std::array<std::int8_t, kMoraleClasses>;

// For each SquadEvent and variant, the change for each morale class. The variants are 1 + MatchType, and 10
// to 14 for friendlies against opponents of different strength.
constexpr std::array<std::array<ClassChanges, kVariants>, kFamilies> kFamilyChanges{{
    // clang-format off
    {{{1, 2, 3, 3}, {0, 0, 0, 0}, {0, 0, 0, 0}, {1, 2, 3, 3}, {1, 2, 3, 3}, {1, 2, 3, 3}, {1, 2, 3, 3},
      {2, 2, 3, 4}, {3, 4, 5, 5}, {0, 0, 1, 2}, {0, 0, 1, 2}, {0, 0, 1, 2}, {1, 1, 2, 3}, {2, 2, 3, 3}}},
    {{{-1, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {-1, 0, 0, 0}, {-2, -2, -1, 0}, {-2, -2, -1, 0},
      {-2, -2, -1, 0}, {-2, -2, -1, 0}, {-1, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0},
      {-1, 0, 0, 0}, {-1, -1, 0, 0}}},
    {{{0, 0, 2, 2}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 2, 2}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0},
      {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 1, 1}, {0, 0, 1, 1}, {0, 0, 1, 1}, {0, 0, 1, 2}, {0, 0, 2, 3}}},
    {{{-3, -2, -1, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {-3, -2, -1, 0}, {0, 0, 0, 0}, {0, 0, 0, 0},
      {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {-1, -1, 0, 0}, {-1, -1, 0, 0}, {-1, -1, 0, 0},
      {-2, -2, -1, 0}, {-3, -3, -2, -1}}},
    {{{2, 2, 3, 4}, {0, 0, 0, 0}, {0, 0, 0, 0}, {2, 2, 3, 4}, {0, 0, 0, 0}, {2, 2, 3, 4}, {2, 2, 3, 4},
      {3, 3, 4, 5}, {5, 5, 6, 6}, {0, 0, 1, 2}, {0, 0, 2, 2}, {1, 1, 2, 3}, {2, 2, 3, 4}, {3, 3, 4, 5}}},
    {{{-4, -3, -3, -2}, {0, 0, 0, 0}, {0, 0, 0, 0}, {-4, -4, -3, -3}, {0, 0, 0, 0}, {-4, -4, -3, -3},
      {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {-4, -4, -4, -4}, {-3, -2, -3, -4}, {-2, -1, -2, -3},
      {-2, -2, -3, -4}, {-2, -2, -3, -3}}},
    {{{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 1, 2}, {0, 0, 0, 0}, {0, 0, 1, 2}, {0, 0, 0, 0},
      {0, 0, 0, 0}, {0, 0, 0, 0}, {-3, -2, -1, 0}, {-1, -1, 0, 0}, {-1, -1, 0, 0}, {0, 0, 1, 2},
      {1, 1, 2, 3}}}
    // clang-format on
}};
// Indexed by family, in the same order as kFamilyChanges. The variant doesn't choose the text; it
// only decides whether a result is reported at all.
constexpr TextId kFamilyTexts[kFamilies] = {TextId{12176}, TextId{12177}, TextId{12178}, TextId{12179},
                                            TextId{12181}, TextId{12182}, TextId{12183}};

// The effect and report of one event without variants.
struct SingleEvent
{
    // A plain text id, since moraleTextId() returns it as a number.
    int text;
    ClassChanges changes;
};
// Indexed by event - kMoraleBooked, so the order must follow the event numbers without a gap. The
// 21 rows cover 106 to 126, right up to kMoraleBadNews. The ratings start at 116, which is
// kMoraleMatchRating - 3, and their empty changes are zeros: they have a text but leave morale
// alone.
constexpr SingleEvent kSingleEvents[] = {
    // The events from kMoraleBooked on: cards, goals and assists.
    {TextId{12186}.id, {-2, -1, -1, -1}},
    {TextId{12185}.id, {-5, -4, -4, -4}},
    {TextId{12225}.id, {3, 3, 4, 4}},
    {TextId{12226}.id, {4, 4, 5, 5}},
    {TextId{12227}.id, {5, 5, 6, 6}},
    {TextId{12228}.id, {6, 6, 7, 7}},
    {TextId{12229}.id, {2, 2, 3, 3}},
    {TextId{12230}.id, {3, 3, 4, 4}},
    {TextId{12231}.id, {4, 4, 5, 5}},
    {TextId{12232}.id, {5, 5, 6, 6}},
    // Match ratings from -3 to 7.
    {TextId{12214}.id, {}},
    {TextId{12215}.id, {}},
    {TextId{12216}.id, {}},
    {TextId{12217}.id, {}},
    {TextId{12218}.id, {}},
    {TextId{12219}.id, {}},
    {TextId{12220}.id, {}},
    {TextId{12221}.id, {}},
    {TextId{12222}.id, {}},
    {TextId{12223}.id, {}},
    {TextId{12224}.id, {}}};

// Each kind of news takes ten consecutive event numbers, 127 to 136 for bad and 137 to 146 for
// good. The change is half of kMostMorale and is the same for every class.
constexpr int kNewsVariants = 10, kNewsChange = 15;
// Repeated entries are intended to be indexed like the others: several event numbers share one
// text, and the position in the table is what counts.
constexpr TextId kBadNews[kNewsVariants] = {TextId{12272}, TextId{12272}, TextId{12272}, TextId{12273},
                                            TextId{12275}, TextId{12271}, TextId{12271}, TextId{12277},
                                            TextId{12274}, TextId{12280}};
constexpr TextId kGoodNews[kNewsVariants] = {TextId{7733},  TextId{7733},  TextId{7733},  TextId{7733},
                                             TextId{7733},  TextId{12259}, TextId{12259}, TextId{12259},
                                             TextId{12262}, TextId{12268}};

} // namespace

// Tests the number ranges from the highest down, so that what remains for the division below is a
// SquadEvent or an unknown number. Unknown numbers change nothing.
int moraleChange(int event, int moraleClass)
{
    // The class is used as an index, so it is limited to 0 to 3 here, whatever the caller passes.
    const auto column = std::size_t(std::clamp(moraleClass, 0, kMoraleClasses - 1));
    if (event >= kMoraleGoodNews && event < kMoraleGoodNews + kNewsVariants)
        return kNewsChange;
    if (event >= kMoraleBadNews && event < kMoraleBadNews + kNewsVariants)
        return -kNewsChange;
    if (event >= kMoraleBooked && event < kMoraleBadNews)
        return kSingleEvents[event - kMoraleBooked].changes[column];
    // Subtracting 1 makes the families start at multiples of 15. Event 65 gives 64 / 15 = 4, the
    // family of `won`, and 64 % 15 = 4, the variant that was added to 61.
    const int family = (event - 1) / kFamilySize, variant = (event - 1) % kFamilySize;
    // This must come before the table is read. Event 0 would give variant -1, event 150 family 9,
    // and a bare SquadEvent such as 61 gives variant 0, which has no row.
    if (event <= 0 || family >= kFamilies || variant == 0)
        return 0;
    return kFamilyChanges[family][variant - 1][column];
}

// Decodes the same number ranges as moraleChange(), so a new range has to be added to both.
int moraleTextId(int event)
{
    if (event >= kMoraleGoodNews && event < kMoraleGoodNews + kNewsVariants)
        return kGoodNews[event - kMoraleGoodNews].id;
    if (event >= kMoraleBadNews && event < kMoraleBadNews + kNewsVariants)
        return kBadNews[event - kMoraleBadNews].id;
    if (event >= kMoraleBooked && event < kMoraleBadNews)
        return kSingleEvents[event - kMoraleBooked].text;
    const int family = (event - 1) / kFamilySize, variant = (event - 1) % kFamilySize;
    if (event <= 0 || family >= kFamilies || variant == 0)
        return 0;
    // The results of friendlies aren't reported.
    const bool friendlyResult = event > int(SquadEvent::won) && (variant == 2 || variant == 3);
    // Event 63 has family 4 and variant 2 and gives 0. Event 3 has variant 2 as well, but belongs
    // to `started` and keeps its text, 12176.
    return friendlyResult ? 0 : kFamilyTexts[family].id;
}

} // namespace TM
