#include "match/body/dribble_tables.h"

#include "anim/node/clip_nodes.h"
#include "match/ball/predict.h"
#include "system/print.h"
#include "system/settings.h"

namespace Animation
{

static DribbleTables s_dribbleTables;

static std::uint32_t ANIM_trapKey(bool highBall, DribbleClass pace, float angle, float phase)
{
    return std::uint32_t(highBall << 7 | int(pace) << 4 | ANIM_directionSector(angle) << 1 |
                         ANIM_footPhase(phase));
}

static std::uint32_t ANIM_dribbleKey(std::uint32_t flags, float speed, float angle, float phase)
{
    constexpr std::uint32_t kClassFlags = 0x3FF;
    constexpr float kRunningKickFrom = 3;
    const bool running = speed >= kRunningKickFrom;
    return (flags & kClassFlags) << 5 | std::uint32_t(running << 4 | ANIM_directionSector(angle) << 1 |
                                                      (running && ANIM_footPhase(phase)));
}

static void finishTable(std::vector<DribbleTables::Entry>& table, std::size_t limit, const char* what)
{
    if (table.size() > limit)
    {
        PRINT_message("ANIM_buildDribbleTables - only %zu of %zu %s are used\n", limit, table.size(), what);
        table.resize(limit);
    }
    std::ranges::stable_sort(table, {}, &DribbleTables::Entry::key);
}

static void fillKeyedTables(DribbleTables& tables, const SequenceBank& bank)
{
    const SequenceBank::Query touches = {.category = kCategoryBallTouch};
    for (const BankItem* item = bank.findItem(touches); item; item = bank.findItem(touches, item))
    {
        const auto& sequence = static_cast<const Sequence&>(*item);
        const ItemLink* entry = sequence.getDefaultLink();
        if (!entry || entry->kind != ItemLink::Kind::moveGroup || !sequence.findEvent(EventKind::way))
            continue;
        const float angle = ANIM_getExitDirection(sequence);
        if (sequence.flags & kTouchKeepsBall && sequence.findEvent(EventKind::ballContact))
        {
            const DribbleClass pace = ANIM_speedClass(sequence.flags & kTouchJostled, entry->speed);
            tables.traps.push_back(
                {ANIM_trapKey(sequence.flags & kTouchHighBall, pace, angle, entry->phase), &sequence});
        }
        if (sequence.flags & kTouchKickClasses)
            tables.kicks.push_back(
                {ANIM_dribbleKey(sequence.flags, entry->speed, angle, entry->phase), &sequence});
    }
    finishTable(tables.traps, DribbleTables::kMostTraps, "touches");
    finishTable(tables.kicks, DribbleTables::kMostKicks, "kicks");
}

static bool isListOfTraps(const BankItem* list)
{
    return list && ANIM_chooseClipSet(*list, 0, 0).set && AI_blendMoveNode(*list, 0, 0);
}

bool ANIM_buildDribbleTables(const SequenceBank& bank)
{
    const auto group = [&](std::string_view name, const MoveGroup* otherwise = nullptr)
    {
        const BankItem* item = MOVEGROUP_findByName(bank, name);
        return item && item->type == ItemType::moveGroup ? static_cast<const MoveGroup*>(item) : otherwise;
    };
    const auto touch = [&](std::string_view name)
    {
        const BankItem* item = MOVEGROUP_findByName(bank, name);
        const Sequence* sequence = item ? bank.getSequence(item->id) : nullptr;
        return sequence && sequence->findEvent(EventKind::ballContact) ? sequence : nullptr;
    };
    const MoveGroup* plain = group("DRIBBLE_MOVEGROUP");
    DribbleTables& tables = s_dribbleTables;
    tables = {
        .dribbleGroup = plain,
        .closeControlGroup = group("DRIBBLE2_MOVEGROUP", plain),
        .jostleLeftGroup = group("DRIBBLE_JOSTLE_LEFT_MG", plain),
        .jostleRightGroup = group("DRIBBLE_JOSTLE_RIGHT_MG", plain),
        .markingGroup = group("PLAYER_MARKING_MG"),
        .runningTraps = MOVEGROUP_findByName(bank, "J_TRAP_CP"),
        .closeFootTrap = touch("J_FOOT_TRAP_0_CLOSE"),
        .slowToStand = touch("SLOW_DRIBBLE_TO_STAND"),
        .trapFromChest = touch("S_TRAP_FOOT_FROM_CHEST_0"),
        .trapFromGround = touch("S_TRAP_FOOT_FROM_GROUND_0"),
        .halfTurns = {{{touch("D_JOG_TURN_180ALT"), touch("D_JOG_TURN_180ALT1")},
                       {touch("D_JOG_TURN_180ALT_2"), touch("D_JOG_TURN_180ALT1_2")}}},
        .basicCuts = {{{touch("FAKE_45_BASIC_CUT_2_L_2"), touch("FAKE_45_BASIC_CUT_1_L_2")},
                       {touch("FAKE_45_BASIC_CUT_2_R_2"), touch("FAKE_45_BASIC_CUT_1_R_2")}}},
        .turnDelays = {VAR_getint("DRIBBLE_TURN_DELAY_POOR"), VAR_getint("DRIBBLE_TURN_DELAY_AVG"),
                       VAR_getint("DRIBBLE_TURN_DELAY_GOOD"), VAR_getint("DRIBBLE_TURN_DELAY_EX")},
    };
    fillKeyedTables(tables, bank);

    const char* missing = !plain                                ? "DRIBBLE_MOVEGROUP"
                          : !tables.markingGroup                ? "PLAYER_MARKING_MG"
                          : !isListOfTraps(tables.runningTraps) ? "J_TRAP_CP"
                          : !tables.closeFootTrap               ? "J_FOOT_TRAP_0_CLOSE"
                                                                : nullptr;
    if (missing)
        PRINT_message("ANIM_buildDribbleTables - the bank of moves has no usable %s\n", missing);
    return !missing;
}

const DribbleTables& ANIM_getDribbleTables()
{
    return s_dribbleTables;
}

static auto firstEntryFrom(const std::vector<DribbleTables::Entry>& table, std::uint32_t key)
{
    return std::ranges::lower_bound(table, key, {}, &DribbleTables::Entry::key);
}

static const Sequence* findEntry(const std::vector<DribbleTables::Entry>& table, std::uint32_t key)
{
    const auto entry = firstEntryFrom(table, key);
    return entry != table.end() && entry->key == key ? entry->sequence : nullptr;
}

const Sequence* ANIM_findTrap(bool highBall, DribbleClass pace, float angle, float phase)
{
    return findEntry(s_dribbleTables.traps,
                     ANIM_trapKey(highBall, highBall ? DribbleClass::running : pace, angle, phase));
}

const Sequence* ANIM_findSequenceByKey(std::uint32_t flags, float speed, float angle, float phase)
{
    return findEntry(s_dribbleTables.kicks, ANIM_dribbleKey(flags, speed, angle, phase));
}

const Sequence* ANIM_findBestSequence(std::uint32_t flags, float speed, float angle, bool mirror, float side)
{
    const std::vector<DribbleTables::Entry>& kicks = s_dribbleTables.kicks;
    const std::uint32_t key = ANIM_dribbleKey(flags, speed, angle, 0), otherFoot = key | 1;
    const Sequence* best = nullptr;
    bool bestMatches = false;
    for (auto entry = firstEntryFrom(kicks, key); entry != kicks.end() && entry->key <= otherFoot; ++entry)
    {
        const bool matches = bool(entry->sequence->flags & kTouchMirrored) == mirror;
        const bool suits = ANIM_sideClassFits(*entry->sequence, side);
        if (matches && suits)
            return entry->sequence;
        if (!best || matches || (suits && !bestMatches))
        {
            best = entry->sequence;
            bestMatches = matches;
        }
    }
    return best;
}

bool ANIM_sideClassFits(const BankItem& item, float side)
{
    constexpr std::uint32_t kOppositeFoot = 0x800, kNegativeSide = 0x1000, kPositiveSide = 0x2000;
    float own = 0;
    if (item.flags & (kTouchMirrored | kOppositeFoot))
    {
        if (item.flags & kNegativeSide && side == 0)
            return true;
        own = item.flags & kNegativeSide ? -1 : item.flags & kPositiveSide ? 1 : 0;
    }
    return std::abs((item.flags & kOppositeFoot ? -own : own) - side) <= 0.5f;
}

const Sequence* MOVEGROUP_selectByDirection(const BankItem& item, float direction, int category,
                                            std::uint32_t mask)
{
    const Sequence* nearest = nullptr;
    float nearestAngle = kEndless;
    for (std::size_t exit = 0; exit < item.exits.size(); ++exit)
        for (const ItemLink& link : item.getExitLinks(exit))
        {
            const Sequence* sequence = link.target.item ? item.bank->getSequence(link.target->id) : nullptr;
            if (!sequence || sequence->category != category || (mask && !(sequence->flags & mask)) ||
                !sequence->findEvent(EventKind::way))
                continue;
            const float way = ANIM_getExitDirection(*sequence);
            if (ANIM_directionSector(way) == ANIM_directionSector(direction))
                return sequence;
            if (const float angle = MATCHMATH_absWrapTurn(way - direction); angle < nearestAngle)
            {
                nearest = sequence;
                nearestAngle = angle;
            }
        }
    return nearest;
}

float ANIM_getExitDirection(const Sequence& sequence)
{
    const SequenceEvent* way = sequence.findEvent(EventKind::way);
    return way ? way->way.direction : 0;
}

Vector3 ANIM_getContactStart(const SequenceEvent& contact, float facing)
{
    const Vector3 ball = BALL_predictPosition(contact.frame, Extend::yes);
    return PLANE_offset({ball.x, 0, ball.z}, -float(contact.contact.distance),
                        facing + contact.contact.angle);
}

} // namespace Animation
