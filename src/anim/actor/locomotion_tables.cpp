/*
 * Turns the bank's moves into tables and answers look-ups from them. Building fetches the basic
 * moves by name, then collects turn transitions and idles by category. Each transition is stored
 * under a key made from the request it serves, and a runner's request goes through the same
 * packing, so a match is plain equality. Idles are drawn by weight among those that the mask lets
 * through.
 */
#include "anim/actor/locomotion_tables.h"

#include "system/print.h"
#include "system/random.h"

namespace Animation
{

namespace
{

constexpr std::int32_t kAutomaticTransition = 0x100000; // flag of the turns that a runner starts by himself

// Packs twelve bits: the turn's sector in bits 0 to 2, the foot in bit 3, the speed band in 4 and
// 5, the two body angles in 6 to 8 and 9 to 11. Half a turn at phase 0.3 and speed 7, with both
// body angles 0, gives 4 + 8 + 48 = 60.
std::uint32_t transitionKey(const TurnRequest& request)
{
    return std::uint32_t(ANIM_directionSector(request.turn) | ANIM_footPhase(request.phase) << 3 |
                         int(ANIM_speedBand(request.speed)) << 4 |
                         ANIM_directionSector(request.bodyAngle) << 6 |
                         ANIM_directionSector(request.wantedBodyAngle) << 9);
}

// Returns the request that a turn sequence answers; nothing when it does not lead from a run into a run.
std::optional<TurnRequest> requestServedBy(const Sequence& sequence)
{
    const ItemLink* const entry = sequence.getDefaultLink();
    const ItemLink& exit = sequence.successorLink;
    if (!entry || entry->kind != ItemLink::Kind::moveGroup || exit.kind != ItemLink::Kind::moveGroup)
        return {};
    const float before = entry->facingChange - entry->way;
    const float turn = sequence.getTurn(false, 0, sequence.length());
    const float after = turn - exit.way;
    // The last value comes down to -exit.way, as the sequence's own turn cancels out.
    return TurnRequest{after - before, exit.speed, entry->phase, before, after - turn};
}

template<class Entry>
void limitTable(std::vector<Entry>& table, std::size_t most, const char* what)
{
    if (table.size() <= most)
        return;
    PRINT_message("ANIM_buildLocomotionTables - only the first %zu of %zu %s are used\n", most, table.size(),
                  what);
    table.resize(most);
}

template<class Item>
const Item* findRequired(const SequenceBank& bank, const char* name)
{
    const Item* const item = ANIM_findItem<Item>(bank, name);
    if (!item)
        PRINT_message("ANIM_buildLocomotionTables - the bank of moves has no %s\n", name);
    return item;
}

} // namespace

std::optional<LocomotionTables> ANIM_buildLocomotionTables(const SequenceBank& bank)
{
    LocomotionTables tables{.runGroup = findRequired<MoveGroup>(bank, "PHASE_MOVEGROUP"),
                            .walkGroup = findRequired<MoveGroup>(bank, "PLAYER_WALK_MG"),
                            .keeperWithBallGroup = ANIM_findItem<MoveGroup>(bank, "KEEPER_WITH_BALL_MG"),
                            .armUpGroup = ANIM_findItem<MoveGroup>(bank, "PLAYER_ARM_UP_MG"),
                            .stand = findRequired<Sequence>(bank, "M_STAND"),
                            .defaultIdle = findRequired<Sequence>(bank, "DEFAULT_IDLE")};
    // Tested after all the look-ups, so that a single run reports every missing move.
    if (!tables.runGroup || !tables.walkGroup || !tables.stand || !tables.defaultIdle)
        return {};

    const SequenceBank::Query turns{.category = kCategoryTransition, .flags = kAutomaticTransition};
    for (const BankItem* item = nullptr; (item = bank.findItem(turns, item));)
        if (const auto& sequence = static_cast<const Sequence&>(*item);
            const auto request = requestServedBy(sequence))
            tables.transitions.push_back({transitionKey(*request), &sequence});
    // Entries found first stay, and ANIM_findTransition() takes the first of equal keys, so the
    // bank's order decides in both cases.
    limitTable(tables.transitions, LocomotionTables::kMostTransitions, "turn transitions");

    constexpr int kLargestWeight = 65535; // the range of one random draw
    for (const BankItem* item = nullptr; (item = bank.findItem({.category = kCategoryIdle}, item));)
    {
        const auto& sequence = static_cast<const Sequence&>(*item);
        const SequenceEvent* const weight = sequence.findEvent(EventKind::idleWeight);
        // An idle without a weight event gets 0 and is not drawn.
        tables.idles.push_back({&sequence, weight ? std::clamp(weight->count, 0, kLargestWeight) : 0});
    }
    limitTable(tables.idles, LocomotionTables::kMostIdles, "idles");
    return tables;
}

const Sequence* ANIM_findTransition(const LocomotionTables& tables, const TurnRequest& request)
{
    const auto found =
        std::ranges::find(tables.transitions, transitionKey(request), &LocomotionTables::Transition::key);
    return found == tables.transitions.end() ? nullptr : found->sequence;
}

const Sequence* ANIM_drawIdle(const LocomotionTables& tables, std::uint32_t mask)
{
    const auto weightOf = [mask](const LocomotionTables::Idle& idle)
    {
        const std::uint32_t flags = idle.sequence->flags;
        const bool suitsOccasion = flags & mask & ~(kIdleExclusive | kIdleMarked);
        // An idle with flags 0x3 passes mask 0x3 but not mask 0x2, which lacks the exclusive bit.
        return suitsOccasion && (mask & kIdleExclusive || !(flags & kIdleExclusive)) ? idle.weight : 0;
    };
    int total = 0;
    for (const auto& idle : tables.idles)
        total += weightOf(idle);
    // Weights 3, 0 and 5 with a draw of 11 give pick 3: the first two leave 0, the third goes
    // below 0 and is returned. The max() avoids a division by zero, and a random number is used up
    // even when no idle is allowed.
    int pick = RAND_next16() % std::max(total, 1);
    for (const auto& idle : tables.idles)
        if ((pick -= weightOf(idle)) < 0)
            return idle.sequence;
    return nullptr;
}

} // namespace Animation
