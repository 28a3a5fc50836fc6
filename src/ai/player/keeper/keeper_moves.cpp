#include "ai/player/keeper/keeper_moves.h"

#include "ai/player/move_groups.h"

namespace
{

using Animation::Sequence;

constexpr int kCategorySave = 40, kCategorySaveStep = 41, kCategoryFreeSave = 42, kCategoryPickUp = 43;
constexpr std::uint32_t kSaveCatches = 0x1, kSaveParries = 0x2, kSaveWithLeg = 0x8;
constexpr float kCentralSave = 16; // units to either side within which a move belongs to neither

KeeperMoves g_keeperMoves;

LyingSide lyingSideOf(const Sequence& sequence)
{
    const Animation::BankItem* next = sequence.successorLink.target.item;
    const std::string_view name = next ? std::string_view(next->name) : "";
    return name.starts_with("GETUP_ON_LEFTSIDE")    ? LyingSide::left
           : name.starts_with("GETUP_ON_RIGHTSIDE") ? LyingSide::right
           : name.starts_with("GETUP_ALLFOURS")     ? LyingSide::allFours
                                                    : LyingSide::standing;
}

SaveKind saveKindOf(const Sequence& sequence)
{
    const std::uint32_t flags = sequence.flags;
    if (sequence.category == kCategorySave)
        return flags & kSaveCatches   ? SaveKind::caught
               : flags & kSaveParries ? SaveKind::parried
                                      : SaveKind::missed;
    if (sequence.category != kCategoryFreeSave && sequence.category != kCategoryPickUp)
        return SaveKind::missed;
    if (!(flags & kFreeSaveHands))
        return SaveKind::atFeet;
    return flags & (kFreeSavePunch | kFreeSaveFlap) ? SaveKind::punched : SaveKind::caught;
}

StopKind stopKindOf(const KeeperMove& move)
{
    constexpr float low = 12, overhead = 96, underBar = 116;
    const std::uint32_t flags = move.sequence->flags;
    const bool isShot = move.sequence->category == kCategorySave;
    switch (move.kind)
    {
    case SaveKind::caught:
        if (!isShot && move.contact.y < low)
            return flags & kFreeSaveContested ? StopKind::smothered : StopKind::pickedUp;
        return move.contact.y > overhead ? StopKind::caughtHigh : StopKind::caught;
    case SaveKind::parried:
        if (flags & kSaveWithLeg)
            return StopKind::withLeg;
        return move.contact.y > underBar ? StopKind::tippedOver : StopKind::parried;
    case SaveKind::atFeet:
        return StopKind::withFeet;
    case SaveKind::punched:
        return flags & kFreeSavePunch ? StopKind::punched : StopKind::flapped;
    case SaveKind::missed:
        break;
    }
    return StopKind::missed;
}

// Returns the point just beyond the finger tips, or the foot, of a move that would meet the ball at
// `contact`.
Vector3 passingPoint(Vector3 contact)
{
    constexpr float clearance = 17, chestHeight = 64;
    const Vector3 outwards = VEC3_normalize({contact.x, std::max(contact.y - chestHeight, 0.0f), 0});
    return contact + outwards * clearance;
}

int addKeeperMove(const Sequence& sequence)
{
    constexpr int lyingCut = 4, standingCut = 12; // frames before the move's end at which he begins to get up
    KeeperMove move{.sequence = &sequence,
                    .end = sequence.getRootPosition(sequence.length(), false),
                    .leadFrames = int(sequence.length()),
                    .kind = saveKindOf(sequence),
                    .lyingSide = lyingSideOf(sequence)};
    if (const Animation::SequenceEvent* contact = sequence.findEvent(Animation::EventKind::ballContact))
    {
        move.contact = AI_contactOffset(*contact, 0, false);
        move.leadFrames = contact->frame;
    }
    if (sequence.category == kCategorySave && move.kind == SaveKind::missed)
        move.contact = passingPoint(move.contact);
    if (move.kind == SaveKind::parried || move.kind == SaveKind::missed)
        move.getUpFrame =
            int(sequence.length()) - (move.lyingSide == LyingSide::standing ? standingCut : lyingCut);
    move.stopKind = stopKindOf(move);
    g_keeperMoves.all.push_back(move);
    return int(g_keeperMoves.all.size()) - 1;
}

std::vector<int> addKeeperCategory(const Animation::SequenceBank& bank, int category)
{
    std::vector<int> added;
    const Animation::SequenceBank::Query query = {.category = category};
    for (const Animation::BankItem* item = bank.findItem(query); item; item = bank.findItem(query, item))
    {
        const auto& sequence = static_cast<const Sequence&>(*item);
        if (category == kCategorySaveStep || sequence.findEvent(Animation::EventKind::ballContact))
            added.push_back(addKeeperMove(sequence));
    }
    return added;
}

std::uint8_t directionMaskOf(Vector3 contact)
{
    constexpr float withinArms = 48;
    using enum StepDirection;
    int mask = int(standing) | int(forward) | int(back);
    if (contact.x > -withinArms)
        mask |= int(left);
    if (contact.x < withinArms)
        mask |= int(right);
    return std::uint8_t(mask);
}

bool isDivingSave(const KeeperMove& move)
{
    constexpr float withinLunge = 60;
    return move.lyingSide != LyingSide::standing || std::fabs(move.contact.x) > withinLunge;
}

// Returns every move of that kind alone, and after each step that goes its way. Steps lead into a save on his
// feet only if it is a catch: a ball that he cannot hold, he dives for.
std::vector<SaveRecord> combineWithSteps(std::span<const int> saves, std::span<const int> steps,
                                         SaveKind kind)
{
    constexpr float farthest = 220;
    std::vector<SaveRecord> records;
    const auto add = [&](int save, int step)
    {
        const KeeperMove& move = g_keeperMoves.all[save];
        const Vector3 way = step < 0 ? Vector3{} : g_keeperMoves.all[step].end;
        const int frames = move.leadFrames + (step < 0 ? 0 : g_keeperMoves.all[step].leadFrames);
        const Vector3 contact = way + move.contact;
        const bool sameWay = way.x * move.contact.x >= 0 || std::fabs(move.contact.x) < kCentralSave;
        if (move.kind == kind && sameWay && std::fabs(contact.x) <= farthest)
            records.push_back({contact, way + move.end, std::int16_t(save), std::int16_t(step),
                               std::int16_t(frames), directionMaskOf(contact)});
    };
    for (const int save : saves)
    {
        add(save, -1);
        if (kind == SaveKind::caught || g_keeperMoves.all[save].lyingSide != LyingSide::standing)
            for (const int step : steps)
                add(save, step);
    }
    return records;
}

// Tells whether the keeper would rather play `better` for the ball that `other` meets.
bool isPreferredSave(const SaveRecord& better, const SaveRecord& other, int frames)
{
    constexpr float samePlace = 4, nearPlace = 20;
    const Vector3 apart = better.contact - other.contact;
    const auto within = [&](float limit) { return std::fabs(apart.x) < limit && std::fabs(apart.y) < limit; };
    const auto isDive = [](const SaveRecord& record) { return isDivingSave(g_keeperMoves.all[record.move]); };
    // He stays on his feet for a catch if he can.
    if (g_keeperMoves.all[other.move].kind == SaveKind::caught && isDive(other) && !isDive(better) &&
        within(nearPlace))
        return true;
    // Of two tempos he takes the one that fills the time better.
    const auto misfit = [&](const SaveRecord& record)
    { return record.leadFrames > frames ? record.leadFrames : frames - record.leadFrames; };
    return within(samePlace) && better.preMove == other.preMove && misfit(better) < misfit(other);
}

std::vector<SaveRecord> recordsForFrame(std::span<const SaveRecord> records, int frames)
{
    // A move without a step may be joined a little after its start.
    constexpr int latestJoin = 3, fewestFrames = 3;
    std::vector<SaveRecord> possible, chosen;
    for (const SaveRecord& record : records)
        if (frames >= fewestFrames && record.leadFrames <= frames + (record.preMove < 0 ? latestJoin : -1))
            possible.push_back(record);
    for (const SaveRecord& record : possible)
        if (std::ranges::none_of(possible, [&](const SaveRecord& rival)
                                 { return isPreferredSave(rival, record, frames); }))
            chosen.push_back(record);
    return chosen;
}

void buildSaveLibrary(const Animation::SequenceBank& bank)
{
    const std::vector<int> saves = addKeeperCategory(bank, kCategorySave);
    const std::vector<int> steps = addKeeperCategory(bank, kCategorySaveStep);
    for (const SaveKind kind : {SaveKind::caught, SaveKind::parried, SaveKind::missed})
    {
        const std::vector<SaveRecord> records = combineWithSteps(saves, steps, kind);
        // A parry meets the ball one frame before the frame under which it is listed.
        for (int frame = 0; frame < KeeperMoves::kFrames; frame++)
            g_keeperMoves.library[frame][std::size_t(kind)] =
                recordsForFrame(records, kind == SaveKind::parried ? frame - 1 : frame);
    }
}

void buildFreeSaves(const Animation::SequenceBank& bank)
{
    for (const int move : addKeeperCategory(bank, kCategoryFreeSave))
    {
        const std::uint32_t flags = g_keeperMoves.all[move].sequence->flags;
        g_keeperMoves.freeSaves.push_back({move, flags & ~kFreeSaveReversed});
        if (flags & kFreeSaveReversed)
            g_keeperMoves.freeSaves.push_back({move, flags});
    }
}

void buildNoChanceDives(const Animation::SequenceBank& bank)
{
    struct Pair
    {
        std::array<std::string_view, 2> names;
        std::array<int, 2> delays;
    };
    // In the order of NoChanceDive.
    static constexpr Pair pairs[] = {{{"KEEPER_NOCHANCE7_LEFT_SL", "KEEPER_NOCHANCE7_RIGHT_SR"}, {16, 16}},
                                     {{"KEEPER_NOCHANCE4_LEFT_SL", "KEEPER_NOCHANCE4_RIGHT_SR"}, {6, 6}},
                                     {{"KEEPER_NOCHANCE6_LEFT_SL", "KEEPER_NOCHANCE6_RIGHT_SR"}, {10, 10}},
                                     {{"KEEPER_NOCHANCE3_LEFT_SL", "KEEPER_NOCHANCE3_RIGHT_SR"}, {4, 4}},
                                     {{"KEEPER_NOCHANCE1_LEFT_SL", "KEEPER_NOCHANCE1_RIGHT_SR"}, {12, 14}},
                                     {{"KEEPER_NOCHANCE2_LEFT_SL", "KEEPER_NOCHANCE2_RIGHT_SR"}, {14, 14}},
                                     {{"KEEPER_DEFLECT_1_LEFT_SL", "KEEPER_DEFLECT_1_RIGHT_SR"}, {10, 10}},
                                     {{"KEEPER_NOCHANCE8_F", "KEEPER_NOCHANCE9_F"}, {1, 1}}};
    for (std::size_t dive = 0; dive < std::size(pairs); dive++)
    {
        NoChanceRecord& record = g_keeperMoves.noChance[dive];
        record.delays = pairs[dive].delays;
        for (const int side : {0, 1})
            if (const auto* sequence = Animation::ANIM_findItem<Sequence>(bank, pairs[dive].names[side]))
                record.moves[side] = addKeeperMove(*sequence);
    }
}

} // namespace

void GOALIE_buildMoveTables(const Animation::SequenceBank& bank)
{
    g_keeperMoves = {};
    buildSaveLibrary(bank);
    buildFreeSaves(bank);
    buildNoChanceDives(bank);
    g_keeperMoves.pickUps = addKeeperCategory(bank, kCategoryPickUp);
}

const KeeperMoves& GOALIE_moves()
{
    return g_keeperMoves;
}
