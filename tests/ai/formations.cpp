/*
 * Checks the formation pool that is loaded from an archive, and the names under which the menus
 * offer its formations. The pool is shared between the tests, so the one that loads damaged
 * archives puts a whole one back at its end. Lookups return a pointer or null, and nameOf turns
 * both into text, so that a failed comparison shows names.
 */
#include "ai/team/formation/formation_names.h"
#include "ai/team/formation/formation_pool.h"
#include "db/database.h"
#include "file/archive.h"
#include "file/config.h"
#include "file/files.h"

#include <gtest/gtest.h>

static std::string nameOf(const FormationData* formation)
{
    return formation ? std::string(formation->name.view()) : "none";
}

TEST(Formations, areFoundByNameAndSize)
{
    ASSERT_TRUE(FORMATION_loadIndex());
    // Upper and lower case don't matter, and a name without a variant gives the one that ends in
    // N. So does asking for 2_3_5 with 'A', as that is the one base formation without an attacking
    // variant.
    const std::pair<const FormationData*, const char*> kCases[] = {
        {FORMATION_findByName("4_4_2a"), "4_4_2A"},
        {FORMATION_findByName("4_4_2"), "4_4_2N"},
        {FORMATION_findByName("4_4_2 m2"), "4_4_2 M2"},
        {FORMATION_findByName("4_2_0N"), "4_2_0N"},
        {FORMATION_findByName("2_3_5A"), "none"},
        {FORMATION_findByName(""), "none"},
        {FORMATION_findByName("a name that is longer than any buffer"), "none"},
        {FORMATION_findForPlayers("2_3_5", 11, 'A'), "2_3_5N"},
        {FORMATION_findForPlayers("Win_4", 8, 'D'), "4_4_2 M3"},
        {FORMATION_findForPlayers("Win_4", 6, 'D'), "none"},
        {FORMATION_reduce(FORMATION_findByName("4_4_2 M2"), 11), "4_4_2 M2"},
    };
    for (const auto& [found, name] : kCases)
        EXPECT_EQ(nameOf(found), name);
    for (const FormationListEntry& entry : FORMATION_listBaseFormations())
        EXPECT_EQ(entry.noAttackingVariant, entry.baseName == "2_3_5");
    EXPECT_EQ(FORMATION_listBaseFormations().size(), 15u);
}

TEST(Formations, everyIdOfTheDatabaseGoesThroughTheMenusAndBack)
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    FORMATION_loadNames();
    for (int id = 0; id < int(FORMATION_nameLists().full.size()); id++)
    {
        const int base = FORMATION_baseIndex(id);
        const SheetMentality mentality = FORMATION_mentalityOf(id);
        // An id splits into a base formation and a mentality, and the two must lead back to the
        // same id and to the same formation data.
        EXPECT_EQ(FORMATION_nameWithMentality(base, mentality), id);
        EXPECT_EQ(nameOf(FORMATION_dataOfName(id)), FORMATION_fullName(id));
        EXPECT_EQ(FORMATION_dataForBase(base, mentality), FORMATION_dataOfName(id));
    }
    EXPECT_EQ(FORMATION_baseName(0), "4-4-2");
    // An unknown base gives no name, but an unknown name falls back to base 0.
    EXPECT_FALSE(FORMATION_nameWithMentality(999, SheetMentality::normal));
    EXPECT_EQ(FORMATION_baseIndex(999), 0);
    EXPECT_EQ(FORMATION_nameLists().base, (std::vector<std::string>{"4-4-2", "4-3-3", "4-2-3-1", "4-4-1-1",
                                                                    "3-5-2", "3-4-3", "5-3-2", "5-4-1"}));
    EXPECT_EQ(FORMATION_nameIndexOfData(*FORMATION_findByName("5_3_2A")), 19);
    // A formation that the menus don't offer.
    EXPECT_EQ(FORMATION_nameIndexOfData(*FORMATION_findByName("4_4_2 M1")), 1);
}

TEST(Formations, damageIsRefused)
{
    const std::string file = FILE_readtext(kFormationArchive).value();
    const auto archive = std::as_bytes(std::span(file));
    using Bytes = std::vector<std::byte>;
    // Returns a function that overwrites count bytes from at on. It captures by value because it
    // runs after fill has returned.
    const auto fill = [](std::size_t at, std::size_t count, int value)
    { return [=](Bytes& bytes) { std::fill_n(&bytes[at], count, std::byte(value)); }; };
    // The cases treat the index as 8 bytes, with the count at byte 4, followed by names of 64
    // bytes. The case with 121 names also makes room for them, so it is the count itself that is
    // refused.
    const struct
    {
        const char* member;
        std::function<void(Bytes&)> damage;
        bool whole; // the archive is refused, not only the member
    } kCases[] = {
        {kFormationIndexMember, fill(4, 1, 100), true},  // more than there are
        {kFormationIndexMember, fill(4, 4, 255), true},  // fewer than none
        {kFormationIndexMember, fill(8, 24, 'x'), true}, // a name without an end
        {kFormationIndexMember, [&](Bytes& bytes) { bytes.resize(8 + 121 * 64), fill(4, 1, 121)(bytes); },
         true},
        {kFormationIndexMember, fill(8, 1, 'x'), false}, // names a first member that the archive lacks
        {"4_4_2N", [](Bytes& bytes) { bytes.pop_back(); }, false},
        {"4_4_2N", fill(12, 12, 'x'), false},
        {"4_4_2N", fill(19, 1, '3'), false}, // the variant for fewer players has too few places
        {"4_4_2N", fill(27, 1, 11), false},  // players
        {"4_4_2N", fill(30, 1, 32), false},  // a position
    };
    for (const auto& [member, damage, whole] : kCases)
    {
        std::vector<ArchiveSource> members;
        for (std::uint32_t i = 0; i < BIG_getfilecount(archive); i++)
        {
            const auto data = BIG_getdatabyindex(archive, i);
            members.push_back({BIG_getname(archive, i), {data.begin(), data.end()}});
            if (members.back().name == member)
                damage(members.back().data);
        }
        // A whole index is loaded first, because a refused archive must leave the old pool as it
        // was. The first formation is then still 4_4_2N. If only a member is refused, 4_4_2N drops
        // out and 4_4_2A moves up to index 0.
        ASSERT_TRUE(FORMATION_loadIndex());
        EXPECT_EQ(FORMATION_loadIndex(BIG_build(members), "test"), !whole);
        EXPECT_EQ(nameOf(FORMATION_first()), whole ? "4_4_2N" : "4_4_2A");
        EXPECT_EQ(FORMATION_first()->poolIndex, 0);
    }
    EXPECT_FALSE(FORMATION_loadIndex(archive.first(100), "test"));
    EXPECT_TRUE(FORMATION_loadIndex()); // for the next test
}
