/*
 * Chooses the kits for both sides, their keepers and the officials, and copies their looks from
 * the database into the match set-up. RM_setupKits drives it in a fixed order: the visitors'
 * choice reads the home record, and the officials' choice reads both outfield shirts, so each
 * needs the earlier ones to be filled. RM_fillKit settles which id and type to look up, then takes
 * the row's values or falls back to defaults. Kits hold colour ids, not colours. RM_getKitColour
 * resolves them through KitColourTable, which RM_loadColourTable must have filled before shirts
 * can be compared.
 */
#include "render/match/kits.h"

#include "db/select.h"
#include "match/line_up/sheet.h"
#include "render/match/scene_setup.h"
#include "system/settings.h"

namespace
{

// The column "kittype".
enum KitType : std::int32_t
{
    kFirstKit = 0,
    kSecondKit = 1,
    kKeeperKit = 2,
    kSecondKeeperKit = 4,
    kOfficialsKit = 5,
    kKitWithFirstCollar = 6
};

// The two teams that the user puts together have no row in "teams".
struct BuiltInTeam
{
    // Both numbers are looked up in the "teamid" column of "teamkits". The keeper's kit is stored
    // under a number of its own: team 400000 finds it under 5011 with type 2.
    int teamId, keeperKitId;
};
constexpr BuiltInTeam kBuiltInTeams[] = {{400000, 5011}, {400001, 5004}};

int genericKitOf(int teamId)
{
    return DB::Select("teams", {"teamid", teamId}).GetFirstIntByName("generickitid");
}

DB::RowSet selectKit(int kitId, int type)
{
    return DB::Select("teamkits", DB::Condition("teamid", kitId).And("kittype", type));
}

void RM_readKitRow(const DB::RowSet& row, SceneKit& kit)
{
    const std::pair<const char*, std::int32_t&> columns[] = {
        {"jerseycolor1", kit.jerseyColours[0]},
        {"jerseycolor2", kit.jerseyColours[1]},
        {"jerseycolor3", kit.jerseyColours[2]},
        {"numbercolor", kit.numberColour},
        {"namecolor", kit.nameColour},
        {"shortcolor1", kit.shortColours[0]},
        {"shortcolor2", kit.shortColours[1]},
        {"shortcolor3", kit.shortColours[2]},
        {"shortnumbercolor", kit.shortNumberColour},
        {"sockcolor1", kit.sockColours[0]},
        {"sockcolor2", kit.sockColours[1]},
        {"shortnumberfontsize", kit.shortNumberFontSize},
        {"jerseyfontsize", kit.jerseyFontSize},
        {"jerseydoubledigitfontsize", kit.jerseyDoubleDigitFontSize},
        {"wetkit", kit.hasWetKit},
        {"collargeometry", kit.collarType},
        {"kitfont", kit.font},
        {"numberplacementback", kit.numberPlacementBack},
        {"numberplacementfront", kit.numberPlacementFront},
        {"nameplacement", kit.namePlacement},
        {"shortnumberplacement", kit.shortNumberPlacement}};
    // The pair is const but its second member is a reference, so the assignment writes straight
    // into the kit record.
    for (const auto& [name, field] : columns)
        field = row.GetFirstIntByName(name);
    kit.shortNumberX = row.GetValueByName(0, "shortnumberx");
    kit.shortNumberY = row.GetValueByName(0, "shortnumbery");
    // Set only when a row was read. A kit filled with defaults keeps the zero of the cleared
    // record.
    kit.flags[1] = 1;
}

// Supplies what the row would have given for fonts, collar and placements. The colour ids are left
// at the zero of the cleared record. A kit of type 6 takes the collar of the same team's first
// kit, if that has a row.
void fillDefaultKit(SceneKit& kit)
{
    constexpr int kDefaultFontSize = 20;
    kit.shortNumberFontSize = kit.jerseyFontSize = kit.jerseyDoubleDigitFontSize = kDefaultFontSize;
    kit.collarType = kit.font = 1;
    kit.numberPlacementFront = kit.numberPlacementBack = kit.namePlacement = kit.shortNumberPlacement = 1;
    if (kit.renderingKit == kKitWithFirstCollar)
        if (const DB::RowSet first = selectKit(kit.kitID, kFirstKit); first.Count())
            kit.collarType = first.GetFirstIntByName("collargeometry");
}

int RM_crowdKitFor(int teamId)
{
    constexpr int kTeamsWithCrowdKit[] = {47,  64, 1474, 219, 11, 1,  2,  77, 3,    5,  240, 241, 243,
                                          229, 9,  22,   461, 52, 28, 44, 45, 5045, 21, 32,  66};
    // A team outside the list gets the first entry, 47.
    return std::ranges::count(kTeamsWithCrowdKit, teamId) ? teamId : kTeamsWithCrowdKit[0];
}

int RM_teamTransitionId(int teamId, const SceneKit& kit)
{
    constexpr int kFirstKitWithoutLogo = 201000;
    // The condition covers both tests, so either one gives 0. Outside practice, a generic kit of
    // 200999 returns the kit's id, and 201000 returns 0.
    return genericKitOf(teamId) >= kFirstKitWithoutLogo || VAR_getint("PRACTICE_MODE") ? 0 : kit.kitID;
}

// Unless a kit was chosen for them, the visitors wear a light one against a dark one, and the reverse.
int awayKitType()
{
    if (VAR_exists("AWAY_KIT"))
        return VAR_getint("AWAY_KIT");
    // The home record must be filled by now, because its id and type decide the comparison.
    const SceneKit& home = RM_getOutfieldKit(0);
    const auto isDark = [](int kitId, int type)
    { return selectKit(kitId, type).GetFirstIntByName("darkkit"); };
    // Two equal flags are a clash, whether both shirts are dark or both light. The home side
    // counts with the kit it really wears, the visitors with their first kit.
    const bool clash =
        isDark(home.kitID, home.renderingKit) == isDark(genericKitOf(TEAMSHEET_get(1).teamId), kFirstKit);
    return clash ? kSecondKit : kFirstKit;
}

// Returns the distance in RGB from a colour to the nearer of the two sides' shirts.
float distanceFromShirts(Vector3 colour)
{
    const auto distance = [&](int side)
    {
        // Unpacks 0xAARRGGBB and drops the alpha: 0xFF28CDC8 becomes 40, 205, 200.
        const std::uint32_t shirt = RM_getKitColour(RM_getOutfieldKit(side).jerseyColours[0]);
        return VEC3_distance(colour,
                             {float(shirt >> 16 & 0xFF), float(shirt >> 8 & 0xFF), float(shirt & 0xFF)});
    };
    return std::min(distance(0), distance(1));
}

struct OfficialsKit
{
    int id;
    Vector3 shirt; // as in content/people/kits.txt
};
constexpr OfficialsKit kOfficialsKits[] = {{6079, {40, 205, 200}}, {6078, {26, 26, 30}}};

// The match's random numbers decide, so that linked machines show the same, unless a side's shirt is so like
// the drawn one that the other stands out better.
int chooseOfficialsKit()
{
    constexpr float kClearDistance = 120;
    const int choice = int(RM_getLooksSeed() % 2);
    const OfficialsKit &drawn = kOfficialsKits[choice], &other = kOfficialsKits[1 - choice];
    // The drawn kit is given up only if it is nearer to a shirt than 120 and the other kit is
    // farther away. With distances 90 and 150 the other is taken, as 90 is below min(150, 120).
    // With 130 and 200, or 50 and 40, the drawn one stays.
    const bool clash =
        distanceFromShirts(drawn.shirt) < std::min(distanceFromShirts(other.shirt), kClearDistance);
    return clash ? other.id : drawn.id;
}

void setupSideKits(int side, int type, SceneKitIndex keeper)
{
    const int teamId = TEAMSHEET_get(side).teamId;
    SceneKit& outfield = RM_getOutfieldKit(side);
    RM_fillKit(teamId, outfield, type);
    RM_fillKit(teamId, RM_getKit(keeper), kKeeperKit);
    // Must follow RM_fillKit, which sets the kitID that is returned here.
    outfield.transitionId = RM_teamTransitionId(teamId, outfield);
}

} // namespace

void RM_fillKit(int teamId, SceneKit& kit, int type)
{
    kit.crowdKitID = RM_crowdKitFor(teamId);
    kit.renderingKit = type;
    const auto builtIn = std::ranges::find(kBuiltInTeams, teamId, &BuiltInTeam::teamId);
    // Ordinary teams look their kit up under the generic kit's id. Built-in teams have no row to
    // read that from, so their ids come from the table.
    if (builtIn == std::end(kBuiltInTeams))
        kit.kitID = genericKitOf(teamId);
    else if (type == kKeeperKit)
        kit.kitID = builtIn->keeperKitId;
    else
    {
        // A built-in team has one outfield kit, so the type asked for is replaced by the first.
        kit.kitID = teamId;
        kit.renderingKit = kFirstKit;
    }
    // The fallback is for outfield kits. A keeper without a row keeps just the ids and the type
    // set above.
    if (const DB::RowSet row = selectKit(kit.kitID, kit.renderingKit); row.Count())
        RM_readKitRow(row, kit);
    else if (type != kKeeperKit && type != kSecondKeeperKit)
        fillDefaultKit(kit);
}

void RM_loadColourTable()
{
    // Starts at 1, so that entry 0 keeps its zero and stays transparent.
    for (std::size_t id = 1; id < KitColourTable.size(); ++id)
    {
        const DB::RowSet row = DB::Select("coloridtorgb", {"colorid", int(id)});
        // Three shifts by 8 bits carry this byte up to the alpha. For 40, 205, 200 the value grows
        // from 0xFF through 0xFF28 and 0xFF28CD to 0xFF28CDC8. The cast to 8 bits keeps a channel
        // from spilling into its neighbours.
        KitColourTable[id] = 0xFF;
        for (const char* channel : {"red", "green", "blue"})
            KitColourTable[id] = KitColourTable[id] << 8 | std::uint8_t(row.GetFirstIntByName(channel));
    }
}

std::uint32_t RM_getKitColour(int id)
{
    // A negative id turns into a huge unsigned number, so one comparison rejects both ends.
    return std::size_t(id) < KitColourTable.size() ? KitColourTable[id] : 0;
}

Vector3 RM_officialsShirt(int kitId)
{
    return std::ranges::find(kOfficialsKits, kitId, &OfficialsKit::id)->shirt;
}

void RM_setupKits()
{
    // Resets everything except the general part, so whatever else fills the set-up has to run
    // after this.
    gMatchSetup = {.general = gMatchSetup.general};
    setupSideKits(0, VAR_getint("HOME_KIT"), SceneKitIndex::homeKeeper);
    setupSideKits(1, awayKitType(), SceneKitIndex::awayKeeper);
    SceneKit& officials = RM_getKit(SceneKitIndex::officials);
    // The setting wins if it exists, but the choice is still worked out first, as it is an
    // argument of the call.
    officials.kitID = RM_settingOr(VAR_name("REF_KIT_OVERRIDE"), chooseOfficialsKit());
    officials.renderingKit = kOfficialsKit;
}
