/*
 * Loads the formation names from the database and translates between ids, base names with a
 * mentality, and formations in the pool. The database writes "4_4_2A" where the menus show
 * "4-4-2": baseOf goes one way and candidates the other. Ids and pool indices are separate
 * numberings, so the name is what links them. Views and references handed out point into g_names
 * and hold only until the names are loaded again.
 */
#include "ai/team/formation/formation_names.h"

#include "ai/team/formation/formation_pool.h"
#include "db/select.h"
#include "shell/moments.h"
#include "system/print.h"

static constexpr std::string_view kLetters = "NAD"; // by SheetMentality
static FormationNames g_names;

static const ShellStep kLoad(MatchEntry::loader, "formation names", FORMATION_loadNames);

static std::optional<int> indexIn(const std::vector<std::string>& names, std::string_view name,
                                  std::size_t from = 0)
{
    for (std::size_t i = from; i < names.size(); i++)
        if (names[i] == name)
            return int(i);
    return {};
}

static std::string_view nameAt(const std::vector<std::string>& names, int index)
{
    // A negative index becomes a huge number in the cast and so fails the same test as one past
    // the end.
    return std::size_t(index) < names.size() ? names[index] : std::string_view();
}

static std::string baseOf(std::string_view fullName)
{
    std::string base(fullName);
    std::ranges::replace(base, '_', '-');
    if (!base.empty() && kLetters.find(base.back()) != kLetters.npos)
        base.pop_back();
    return base;
}

// The full names that may stand for a base name with a mentality, the best first.
static std::vector<std::string> candidates(int baseIndex, SheetMentality mentality)
{
    std::string base(FORMATION_baseName(baseIndex));
    if (base.empty())
        return {};
    std::ranges::replace(base, '-', '_');
    const auto number = std::size_t(mentality);
    // Base "4-4-2" with the attacking mentality gives "4_4_2A", "4_4_2N", "4_4_2". A mentality
    // outside the letters counts as normal.
    return {base + kLetters[number < kLetters.size() ? number : 0], base + 'N', base};
}

void FORMATION_loadNames()
{
    g_names = {};
    const DB::RowSet1 rows = DB::SelectSorted("teamformationnames", "formationid");
    // The row number serves as the id, so the sorted ids must run from 0 without gaps.
    for (std::size_t row = 0; row < rows.Count(); row++)
    {
        std::string name = rows.GetStringByName(row, "formationname");
        // The size of the field includes the terminating null, so 11 letters are the most.
        if (name.size() >= sizeof FormationData::name)
        {
            PRINT_message("FORMATION_loadNames - the name \"%s\" is too long\n", name.c_str());
            // The emptied name is still added to the full list below; skipping it would shift the
            // ids of all later rows.
            name.clear();
        }
        // Id 0 adds no base name of its own; its base is listed only if a later row has it too.
        if (const std::string base = baseOf(name); row > 0 && !base.empty() && !indexIn(g_names.base, base))
            g_names.base.push_back(base);
        g_names.full.push_back(name);
    }
}

const FormationNames& FORMATION_nameLists()
{
    // An empty list is the only sign that nothing is loaded, so an empty table is queried again at
    // each call.
    if (g_names.full.empty())
        FORMATION_loadNames();
    return g_names;
}

std::string_view FORMATION_fullName(int id)
{
    return nameAt(FORMATION_nameLists().full, id);
}

std::string_view FORMATION_baseName(int baseIndex)
{
    return nameAt(FORMATION_nameLists().base, baseIndex);
}

SheetMentality FORMATION_mentalityOf(int id)
{
    const std::string_view name = FORMATION_fullName(id);
    return name.ends_with('A')   ? SheetMentality::attacking
           : name.ends_with('D') ? SheetMentality::defensive
                                 : SheetMentality::normal;
}

int FORMATION_baseIndex(int id)
{
    return indexIn(FORMATION_nameLists().base, baseOf(FORMATION_fullName(id))).value_or(0);
}

std::optional<int> FORMATION_nameWithMentality(int baseIndex, SheetMentality mentality)
{
    for (const std::string& name : candidates(baseIndex, mentality))
    {
        // Id 0 is also that of a side without a formation: another id of the same name comes first.
        if (const auto id = indexIn(FORMATION_nameLists().full, name, 1))
            return id;
        // The search above starts at id 1, so id 0 is tried here, before the next and less fitting
        // candidate.
        if (name == FORMATION_fullName(0))
            return 0;
    }
    return {};
}

const FormationData* FORMATION_dataOfName(int id)
{
    return FORMATION_findByName(FORMATION_fullName(id));
}

int FORMATION_poolIndexOfName(int id)
{
    return FORMATION_currentIndex(FORMATION_dataOfName(id));
}

const FormationData* FORMATION_dataForBase(int baseIndex, SheetMentality mentality)
{
    // Searches the pool and not the list of ids, so it can also find a formation that has no id.
    for (const std::string& name : candidates(baseIndex, mentality))
        if (const FormationData* const formation = FORMATION_findByName(name))
            return formation;
    return nullptr;
}

int FORMATION_nameIndexOfData(const FormationData& formation)
{
    // The pool's display name must be spelled exactly as in the database for the id to be found.
    return indexIn(FORMATION_nameLists().full, FORMATION_displayName(formation.poolIndex)).value_or(1);
}
