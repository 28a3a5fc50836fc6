#include "ai/team/tuning.h"

#include "ai/team/decide/state.h"
#include "ai/team/manager/manager.h"
#include "ai/team/tactics/state.h"
#include "file/archive.h"
#include "file/config.h"
#include "file/files.h"
#include "match/control/sniper.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "system/print.h"
#include "system/settings.h"

using Layers = std::vector<ConfigText>;

static constexpr std::string_view kStyles[] = {"dribble.ini", "longball.ini", "pass.ini"};
static constexpr std::string_view kLevelSections[] = {"SAFE", "CONTAIN", "NORMAL", "ATTACK", "DESPERATE"};

static constexpr std::pair<int CpuTeamValues::*, std::string_view> kTeamValues[] = {
    {&CpuTeamValues::maxOptionValue, VAR_name("MAX_OPTION_VALUE")},
    {&CpuTeamValues::shotDistance, VAR_name("OPTION_VALUE_SHOT_DIST")},
    {&CpuTeamValues::shotAngle, VAR_name("OPTION_VALUE_SHOT_ANGLE")},
    {&CpuTeamValues::shotDefenders, VAR_name("OPTION_VALUE_SHOT_NUMDEF")},
    {&CpuTeamValues::clearance, VAR_name("OPTION_VALUE_CLEARRANCE")},
    {&CpuTeamValues::cross, VAR_name("OPTION_VALUE_CROSS")},
    {&CpuTeamValues::dribbleForward, VAR_name("OPTION_VALUE_DRIBBLE_FORWARD")},
    {&CpuTeamValues::dribbleSafe, VAR_name("OPTION_VALUE_DRIBBLE_SAFE")},
    {&CpuTeamValues::dribble, VAR_name("OPTION_VALUE_DRIBBLE")},
    {&CpuTeamValues::dribbleBreakaway, VAR_name("OPTION_VALUE_DRIBBLE_BREAKAWAY")},
    {&CpuTeamValues::dribbleMomentum, VAR_name("OPTION_VALUE_DRIBBLE_MOMENTUM")},
    {&CpuTeamValues::sprintDribble, VAR_name("OPTION_VALUE_SPRINTDRIBBLE")},
    {&CpuTeamValues::sprintDribbleNetDistance, VAR_name("OPTION_VALUE_SPRINTDRIBBLE_NETDIST")},
    {&CpuTeamValues::sprintDribbleSafe, VAR_name("OPTION_VALUE_SPRINTDRIBBLE_SAFE")},
    {&CpuTeamValues::diagonalCross, VAR_name("OPTION_VALUE_45DEGREE_CROSS")},
    {&CpuTeamValues::longPassKillTime, VAR_name("OPTION_VALUE_LONGPASS_KILLTIME")},
    {&CpuTeamValues::lobPassForward, VAR_name("OPTION_VALUE_LOB_PASS_FORWARD")},
    {&CpuTeamValues::lobReceiverSafe, VAR_name("OPTION_VALUE_LOB_RECV_SAFE")},
    {&CpuTeamValues::minLobPassDistance, VAR_name("OPTION_VALUE_MIN_LOB_PASS_DIST")},
    {&CpuTeamValues::maxLobPassDistance, VAR_name("OPTION_VALUE_MAX_LOB_PASS_DIST")},
    {&CpuTeamValues::passForward, VAR_name("OPTION_VALUE_PASS_FORWARD")},
    {&CpuTeamValues::passSafe, VAR_name("OPTION_VALUE_PASS_SAFE")},
    {&CpuTeamValues::receiverSafe, VAR_name("OPTION_VALUE_RECV_SAFE")},
    {&CpuTeamValues::minPassDistance, VAR_name("OPTION_VALUE_MIN_PASS_DIST")},
    {&CpuTeamValues::maxGroundPassDistance, VAR_name("OPTION_VALUE_MAX_GROUND_PASS_DIST")},
    {&CpuTeamValues::maxPassDistance, VAR_name("OPTION_VALUE_MAX_PASS_DIST")},
    {&CpuTeamValues::throughPassForward, VAR_name("OPTION_VALUE_THROUGH_PASS_FORWARD")},
    {&CpuTeamValues::throughPassSafe, VAR_name("OPTION_VALUE_THROUGH_PASS_SAFE")},
    {&CpuTeamValues::minThroughPassDistance, VAR_name("OPTION_VALUE_MIN_THROUGH_PASS_DIST")},
    {&CpuTeamValues::maxThroughPassDistance, VAR_name("OPTION_VALUE_MAX_THROUGH_PASS_DIST")},
    {&CpuTeamValues::wallPass, VAR_name("OPTION_VALUE_WALLPASS")},
};

// Without the archive every side plays by the values that the program started with.
static Layers readArchiveLayers(int style)
{
    const std::string archive = FILE_readtext(kTuningArchive).value_or("");
    Layers layers;
    const auto add = [&](std::string_view name)
    {
        const auto text = BIG_getdata(std::as_bytes(std::span(archive)), name);
        if (!text.empty())
            layers.push_back({std::string(kTuningArchive).append("|").append(name),
                              {reinterpret_cast<const char*>(text.data()), text.size()}});
    };
    add("default.ini");
    if (layers.empty())
        PRINT_message("CPUAI_loadTuningFiles - %s is missing or damaged\n", kTuningArchive);
    else if (style >= 0 && style < int(std::size(kStyles)))
        add(kStyles[style]);
    return layers;
}

static void addLooseLayer(Layers& layers, const char* kind, int id)
{
    for (const std::string folder : {"", "AI/"})
    {
        const std::string path = folder + kind + std::to_string(id) + ".ini";
        if (const auto text = FILE_readtext(path))
            return layers.push_back({path, *text});
    }
}

// A broken layer is refused once, and gone.
static CpuOptionSets captureLayers(Layers& layers, int ownerId)
{
    for (ConfigText& layer : layers)
        if (VAR_parseini(layer.text, layer.source) < 0)
            layer.text.clear();
    VAR_applycommandline();
    CpuOptionSets sets;
    for (std::size_t level = 0; level < sets.size(); level++)
        sets[level] = CPUAI_captureOptionSet(Mentality(level), ownerId);
    return sets;
}

CpuOptionSet CPUAI_captureOptionSet(Mentality level, int ownerId)
{
    const auto read = [section = kLevelSections[std::size_t(level)]](const char* key)
    { return VAR_getint(std::string(section).append("/").append(key)); };
    CpuOptionSet set{.dribble = read("CPU_DRIBBLE_PERCENT"),
                     .pass = read("CPU_PASS_PERCENT"),
                     .sprintDribble = read("CPU_SPRINTDRIBBLE_PERCENT"),
                     .dribbleSafe = read("CPU_DRIBBLE_SAFE_PERCENT"),
                     .shotDistance = read("CPU_SHOT_DIST"),
                     .shotAngle = read("CPU_SHOT_ANGLE"),
                     .lobPass = read("CPU_LOBPASS_PERCENT"),
                     .throughPass = read("CPU_THROUGHPASS_PERCENT"),
                     .clearance = read("CPU_CLEARANCE_PERCENT"),
                     .groundPassSafe = read("CPU_GROUNDPASS_SAFE_PERCENT"),
                     .ownerId = ownerId};
    // A file may hold any number.
    const auto rest = [](auto... shares) { return int((100LL - ... - shares)); };
    set.shot = rest(set.dribble, set.pass);
    set.plainDribble = rest(set.sprintDribble);
    set.dribbleRisky = rest(set.dribbleSafe);
    set.groundPass = rest(set.lobPass, set.throughPass, set.clearance);
    set.groundPassRisky = rest(set.groundPassSafe);
    return set;
}

void CPUAI_loadTuningFiles(int team, int teamId)
{
    CpuTeamTuning& tuning = match().tuning[team];
    Layers layers = readArchiveLayers(TEAMSHEET_get(team).settings.attack);
    addLooseLayer(layers, "tm", teamId);
    tuning.teamSets = captureLayers(layers, teamId);
    const std::size_t ofTeam = layers.size();
    for (const PlayerRef player : match().teams[team].onPitch())
    {
        addLooseLayer(layers, "pl", player->id);
        tuning.playerSets[player->slot] = captureLayers(layers, player->id);
        layers.resize(ofTeam);
    }
}

void CPUAI_loadTeamOptions(int team)
{
    CpuTeamTuning& tuning = match().tuning[team];
    CPUAI_loadTuningFiles(team, TEAMSHEET_get(team).teamId);
    for (const auto& [value, name] : kTeamValues)
        tuning.values.*value = VAR_getint(name);
    match().decision.shotTarget = {};
    CPUAI_resetSelection();
    TEAMMGR_initTeam(team);
    tuning.wingSetting = WingSetting::both;
}

void CPUAI_resetState()
{
    match().tuning = {};
    match().decision = {};
}

const CpuOptionSet& CPUAI_getOptionSet(const MatchPlayer& player)
{
    const int team = player.team->index;
    const std::size_t level = std::size_t(match().tactics.plans[team].mentality);
    const CpuTeamTuning& tuning = match().tuning[team];
    const CpuOptionSet& own = tuning.playerSets[player.slot][level];
    return own.ownerId == player.id ? own : tuning.teamSets[level];
}
