/*
 * Reads the formation archive into a fixed pool and finds formations there by index, key or name.
 * The archive's index lists the members; each sound one is copied into the pool, and the menu list
 * is built from the result. Readers go through pool(), which loads the archive on first use.
 * Pointers handed out refer to the pool itself: after another load they are still valid, but may
 * show a different formation.
 */
#include "ai/team/formation/formation_pool.h"

#include "file/archive.h"
#include "file/files.h"
#include "match/line_up/sheet.h"
#include "shell/moments.h"
#include "system/print.h"

namespace
{

struct PooledFormation
{
    FormationIndexEntry entry;
    FormationData data;

    // The number of players comes from the data and the rest from the index entry. The base name
    // is a view into this object, so the key must not outlive it.
    FormationKey key() const
    {
        return {entry.baseName.view(), entry.kind, data.outfieldCount, entry.variant};
    }
};

// Loading anew writes over the old ones, so that no pointer to a formation dangles.
std::array<PooledFormation, kFormationsMost> g_formations;
std::size_t g_count = 0;
// Set even if loading fails, so that pool() does not read a damaged archive again at every access.
bool g_asked = false; // somebody has tried to load them
std::vector<FormationListEntry> g_menu;

std::span<const PooledFormation> pool()
{
    if (!g_asked)
        FORMATION_loadIndex();
    return std::span(g_formations).first(g_count);
}

// Copies the bytes instead of casting a pointer, because a record may start at an unaligned
// address. Bytes that end too early give an empty result.
template<class Record>
std::optional<Record> readRecord(std::span<const std::byte> bytes, std::size_t offset = 0)
{
    if (bytes.size() < offset + sizeof(Record))
        return {};
    Record record;
    std::memcpy(&record, &bytes[offset], sizeof record);
    return record;
}

// Empty when it is damaged.
std::vector<FormationIndexEntry> readIndex(std::span<const std::byte> index)
{
    const auto head = readRecord<FormationIndexHead>(index);
    std::vector<FormationIndexEntry> entries;
    // Without a head, or with a count of 0 or less, the list stays empty, which
    // FORMATION_loadIndex treats as damage.
    for (int i = 0; head && i < head->count; i++)
    {
        const auto entry =
            readRecord<FormationIndexEntry>(index, sizeof *head + i * sizeof(FormationIndexEntry));
        // One bad entry rejects the whole index, and so does a count above kFormationsMost. The
        // pool can therefore not overflow, and its indices fit into the uint8_t of poolIndex.
        if (i == kFormationsMost || !entry || !entry->member.isEnded() || !entry->baseName.isEnded())
            return {};
        entries.push_back(*entry);
    }
    return entries;
}

// The texts must be known to end before view() may read them, hence the order of the tests. A
// smaller formation must have exactly one player fewer, which guarantees that FORMATION_reduce
// gets nearer to its goal with each step. Codes beyond outfieldCount are not looked at.
bool isSound(const FormationData& data)
{
    const auto isOutfield = [](int code) { return code > 0 && code < kPositionsOnPitch; };
    const auto isOneFewer = [&](std::string_view name)
    { return name.empty() || FORMATION_parseName(name).outfieldCount == data.outfieldCount - 1; };
    return data.name.isEnded() && data.smaller.isEnded() && isOneFewer(data.smaller.view()) &&
           data.outfieldCount > 0 && data.outfieldCount <= FormationData::kOutfield &&
           std::all_of(data.positionCodes.begin(), data.positionCodes.begin() + data.outfieldCount,
                       isOutfield);
}

std::vector<FormationListEntry> makeMenu()
{
    constexpr std::size_t most = 35;
    std::vector<FormationListEntry> menu;
    for (const auto& [entry, data] : pool())
    {
        const std::string_view name = data.name.view();
        if (data.outfieldCount != FormationData::kOutfield || name.find('N') == name.npos ||
            menu.size() == most)
            continue;
        const std::string base(name.substr(0, name.size() - 1));
        // The flag is true if the pool has no attacking kind of this base.
        menu.push_back({base, !FORMATION_findByName(base + "A")});
    }
    return menu;
}

FormationPoint kickOffSpot(const FormationData* formation, int slot)
{
    // Slots count the outfield players from 0 here, without the goalkeeper. A slot or formation
    // that does not exist gives the centre spot.
    const bool exists = formation && slot >= 0 && slot < formation->outfieldCount;
    return exists ? formation->slots[slot].kickOff.own : FormationPoint();
}

const ShellStep kLoad(FrontEndEntry::formations, "formations", [] { FORMATION_loadIndex(); });

} // namespace

bool FORMATION_loadIndex()
{
    const std::string archive = FILE_readtext(kFormationArchive).value_or("");
    return FORMATION_loadIndex(std::as_bytes(std::span(archive)), kFormationArchive);
}

bool FORMATION_loadIndex(std::span<const std::byte> archive, std::string_view source)
{
    const auto refuse = [&](const char* member)
    {
        // The source is a view that need not end with a null, so its length is passed along.
        PRINT_message("FORMATION_loadIndex - %.*s|%s is missing or damaged\n", int(source.size()),
                      source.data(), member);
    };
    // Must be set before makeMenu runs: that calls pool(), which would otherwise start loading
    // again.
    g_asked = true;
    const auto entries = readIndex(BIG_getdata(archive, kFormationIndexMember));
    // Up to here nothing is overwritten, so a bad index leaves the former pool and menu in use.
    if (entries.empty())
    {
        refuse(kFormationIndexMember);
        return false;
    }
    g_count = 0;
    for (const FormationIndexEntry& entry : entries)
        if (auto data = readRecord<FormationData>(BIG_getdata(archive, entry.member.view()));
            data && isSound(*data))
        {
            // Counts the accepted formations only. If the second of three members is refused, the
            // third gets index 1, and FORMATION_next meets no gap.
            data->poolIndex = std::uint8_t(g_count);
            g_formations[g_count++] = {entry, *data};
        }
        else
            refuse(entry.member.letters.data());
    // Needs the finished pool, because it looks up the attacking kinds in it.
    g_menu = makeMenu();
    return true;
}

const FormationData* FORMATION_byIndex(int poolIndex)
{
    // The cast turns -1 into a huge number, so "none" gives null like any index past the end.
    return std::size_t(poolIndex) < pool().size() ? &pool()[poolIndex].data : nullptr;
}

const FormationData* FORMATION_first()
{
    return FORMATION_byIndex(0);
}

const FormationData* FORMATION_next(const FormationData& formation)
{
    // Null after the last one, which ends a walk begun with FORMATION_first.
    return FORMATION_byIndex(formation.poolIndex + 1);
}

int FORMATION_currentIndex(const FormationData* formation)
{
    return formation ? formation->poolIndex : -1;
}

const FormationData* FORMATION_findRaw(const FormationKey& key)
{
    for (const PooledFormation& formation : pool())
        if (formation.key() == key)
            return &formation.data;
    return nullptr;
}

const FormationData* FORMATION_findByName(std::string_view name)
{
    // A parsed name has variant 0, so formations of other variants are found by FORMATION_findRaw
    // only.
    return FORMATION_findRaw(FORMATION_parseName(name));
}

std::string FORMATION_displayName(int poolIndex)
{
    if (!FORMATION_byIndex(poolIndex))
        return {};
    const FormationKey key = pool()[poolIndex].key();
    // The base name of a reduced one ends with the blank already.
    const std::string base(key.baseName.substr(0, key.baseName.find(' ')));
    // Base "4_4_2 " with 8 outfield players becomes "4_4_2 M2".
    if (key.kind == FormationKind::reduced)
        return base + " M" + std::to_string(FormationData::kOutfield - key.outfieldCount);
    // The letters follow the order of FormationKind. A kind from the file that is out of range
    // gets no letter.
    return std::size_t(key.kind) < 3 ? base + "DNA"[std::size_t(key.kind)] : base;
}

const FormationData* FORMATION_reduce(const FormationData* formation, int players)
{
    // The 1 stands for the goalkeeper: ten outfield players and 9 allowed in all make 10 + 1 - 9 =
    // 2 steps. A formation that is small enough already comes back unchanged; a smaller one that
    // is not in the pool ends the chain with null.
    for (int tooMany = formation ? formation->outfieldCount + 1 - players : 0; formation && tooMany > 0;
         tooMany--)
        formation = FORMATION_findByName(formation->smaller.view());
    return formation;
}

int FORMATION_indexForPlayers(int players, int poolIndex)
{
    return FORMATION_currentIndex(FORMATION_reduce(FORMATION_byIndex(poolIndex), players));
}

const FormationData* FORMATION_findForPlayers(std::string_view baseName, int players, char letter)
{
    const FormationData* const formation = FORMATION_findByName(std::string(baseName) + letter);
    // The normal kind stands in for a missing letter before the formation is reduced.
    return FORMATION_reduce(formation ? formation : FORMATION_findByName(std::string(baseName) + 'N'),
                            players);
}

int FORMATION_slotPosX(std::string_view baseName, int players, char letter, int slot)
{
    return kickOffSpot(FORMATION_findForPlayers(baseName, players, letter), slot).x * FormationPoint::kUnits;
}

int FORMATION_slotPosZ(std::string_view baseName, int players, char letter, int slot)
{
    return kickOffSpot(FORMATION_findForPlayers(baseName, players, letter), slot).z * FormationPoint::kUnits;
}

std::span<const FormationListEntry> FORMATION_listBaseFormations()
{
    // Calling pool() first also loads the formations, and g_menu with them. The span refers to
    // g_menu, so it must not be kept across another load.
    return pool().empty() ? std::span<const FormationListEntry>() : g_menu;
}
