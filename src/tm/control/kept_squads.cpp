/*
 * Copies three squad tables of the database into memory and later loads them back, undoing changes
 * made in between.
 */
#include "tm/control/kept_squads.h"

#include "db/database.h"

namespace TM
{

static constexpr std::string_view kSquadTables[] = {"teamplayerlinks", "teams", "specialteamplayers"};

void KeptSquads::keep()
{
    static_assert(std::size(kSquadTables) == kTables);
    for (std::size_t i = 0; i < kTables; i++)
    {
        const DB::Table& table = DB::OpenTable(kSquadTables[i]);
        m_tables[i].resize(table.BlobSize());
        table.SaveBlob(m_tables[i]);
    }
}

void KeptSquads::restore()
{
    // The exchange empties the member, so a second call finds no blob and leaves newer squads
    // alone.
    for (std::size_t i = 0; i < kTables; i++)
        if (const auto blob = std::exchange(m_tables[i], {}); !blob.empty())
            DB::OpenTable(kSquadTables[i]).LoadBlob(blob, "the squads before the competition");
}

} // namespace TM
