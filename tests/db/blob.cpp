#include "db/update.h"
#include "small_world.h"

static std::vector<std::byte> blobOf(const char* table, DB::BlobForm form)
{
    std::vector<std::byte> blob(DB::OpenTable(table).BlobSize(form));
    EXPECT_EQ(DB::OpenTable(table).SaveBlob(blob, form), blob.size());
    return blob;
}

// Both hold the same rows when their blobs are alike.
static std::vector<std::byte> contents(const char* table)
{
    return blobOf(table, DB::BlobForm::full);
}

TEST(DbBlob, bringsBackWhatChanged)
{
    for (const DB::BlobForm form : {DB::BlobForm::changes, DB::BlobForm::full})
    {
        loadSmallWorld();
        const auto asFile = contents("teamplayerlinks");
        DB::UpdateWhere("teamplayerlinks", DB::FieldIntGt("position", 30), "teamid", -1);
        DB::FieldRef::FromKeyedTable("teamplayerlinks", DB::Condition("playerid", 77)).Apply({});
        const auto changed = contents("teamplayerlinks"), blob = blobOf("teamplayerlinks", form);

        DB::ResetAllTables();
        EXPECT_EQ(contents("teamplayerlinks"), asFile);
        EXPECT_TRUE(DB::OpenTable("teamplayerlinks").LoadBlob(blob, "test"));
        EXPECT_EQ(contents("teamplayerlinks"), changed);

        // Rows that went, and texts.
        DB::DeleteRows("players", DB::Condition("playerid", 2));
        const auto fewer = contents("players"), players = blobOf("players", form);
        DB::ResetAllTables();
        EXPECT_TRUE(DB::OpenTable("players").LoadBlob(players, "test"));
        EXPECT_EQ(contents("players"), fewer);
    }
}

TEST(DbBlob, aDamagedOrForeignOneChangesNothing)
{
    loadSmallWorld();
    DB::UpdateWhere("teamplayerlinks", DB::FieldIntGt("position", 30), "teamid", -1);
    DB::Table& links = DB::OpenTable("teamplayerlinks");
    const auto before = contents("teamplayerlinks");
    for (const DB::BlobForm form : {DB::BlobForm::changes, DB::BlobForm::full})
    {
        const std::vector<std::byte> blob = blobOf("teamplayerlinks", form);
        for (std::size_t i = 0; i < blob.size(); ++i)
        {
            std::vector<std::byte> damaged = blob;
            damaged[i] ^= std::byte(0x10);
            EXPECT_FALSE(links.LoadBlob(damaged, "damaged")) << i;
            EXPECT_FALSE(links.LoadBlob(std::span(blob).first(i), "cut")) << i;
        }
        EXPECT_FALSE(links.LoadBlob(blobOf("playerstats", form), "another table"));
        std::vector<std::byte> little(blob.size() - 1);
        EXPECT_EQ(links.SaveBlob(little, form), 0u);
    }
    EXPECT_EQ(contents("teamplayerlinks"), before);
}

// A roster from elsewhere may be made by anybody: the check sum is right, the numbers are not.
TEST(DbBlob, aForgedOneChangesNothing)
{
    loadSmallWorld();
    DB::Table& stats = DB::OpenTable("playerstats");
    const auto before = contents("playerstats");
    for (int bit = 0; bit < int(before.size() - DB::kSealSize) * 8; ++bit)
    {
        DB::BitWriter writer;
        for (std::size_t i = DB::kSealSize; i < before.size(); ++i)
        {
            const int here = bit - int(i - DB::kSealSize) * 8;
            writer.Put(std::uint32_t(before[i]) ^ (here >= 0 && here < 8 ? 1u << here : 0), 8);
        }
        const auto forged = writer.TakeSealed();
        if (!stats.LoadBlob(forged, "forged"))
            EXPECT_EQ(contents("playerstats"), before) << bit;
        else // sound numbers, only other ones
        {
            const DB::RowSet rows = DB::Select(DB::Selection::AllRows("playerstats"));
            for (std::size_t row = 0; row < rows.Count(); ++row)
                EXPECT_LE(rows.GetIntByName(row, "fatigue"), 100) << bit;
            EXPECT_TRUE(stats.LoadBlob(before, "test"));
        }
    }
}

TEST(DbFile, aDamagedOneChangesNothing)
{
    loadSmallWorld();
    const auto before = contents("players");
    const std::vector<std::byte> file = smallWorld();
    for (std::size_t i = 0; i < file.size(); ++i)
    {
        std::vector<std::byte> damaged = file;
        damaged[i] ^= std::byte(1);
        EXPECT_FALSE(DB::LoadDatabase(damaged, "damaged")) << i;
    }
    EXPECT_EQ(contents("players"), before);
}
