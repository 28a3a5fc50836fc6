#include "gui/screens/replays/replay_files.h"

#include "anim/match_animation.h"
#include "db/select.h"
#include "db/texts.h"
#include "gui/screens/flow.h"
#include "match/core/match.h"
#include "match/core/modes.h"
#include "match/line_up/sheet.h"
#include "pres/replay/replay_store.h"
#include "render/match/kits.h"
#include "save/fields.h"
#include "save/saved_files.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/stamp.h"
#include "tm/bridge/team_sheets.h"
#include "tm/modes/friendly_mode.h"

namespace
{

constexpr std::uint16_t kReplayVersion = 3, kFirstVersionWithDirt = 2, kFirstVersionWithMoveList = 3;
constexpr std::string_view kFileStem = "replay";

// The settings that make the scene look as it did.
constexpr std::array kSceneSettings = {
    VAR_name("HOME_TEAM"),       VAR_name("AWAY_TEAM"), VAR_name("STADIUM"),  VAR_name("LIGHTING"),
    VAR_name("OPTIONS/WEATHER"), VAR_name("HOME_KIT"),  VAR_name("AWAY_KIT"), VAR_name("REF_KIT_OVERRIDE")};
// These would choose another match, or another ground or weather.
constexpr std::array kClearedSettings = {VAR_name("FRIENDLY_MODE"), VAR_name("PRACTICE_MODE"),
                                         VAR_name("STADIUM_MODEL")};

struct SavedReplay
{
    std::array<std::int32_t, kSceneSettings.size()> scene{};
    std::array<std::array<std::int32_t, MatchTeam::kPlayers>, 2> players{}; // ids in the order of their slots
    ReplayClip clip;
    std::uint64_t moveList = 0; // ANIM_getMoveListHash() when it was recorded; 0: not known
};

template<class Fields>
void listFields(Fields& fields, SavedReplay& replay)
{
    std::uint16_t version = kReplayVersion;
    fields.number("version", version, std::uint16_t(1), kReplayVersion);
    for (std::size_t i = 0; i < kSceneSettings.size(); i++)
        fields.number(std::string(std::string_view(kSceneSettings[i])), replay.scene[i]);
    for (auto& side : replay.players)
        for (std::int32_t& id : side)
            fields.number("player", id);
    fields.number("steps", replay.clip.records, 1, int(ReplayRing::kBytes));
    fields.block("last step", std::as_writable_bytes(std::span(&replay.clip.newest, 1)));
    fields.bytes("changes", replay.clip.bytes);
    if (version >= kFirstVersionWithDirt)
        for (auto& kit : replay.clip.dirt)
            for (std::uint8_t& stain : kit)
                fields.number("stain", stain, std::uint8_t(0), kHighestStain);
    if (version >= kFirstVersionWithMoveList)
        fields.number("move list", replay.moveList);
}

std::optional<SavedReplay> readReplay(std::span<const std::byte> content)
{
    SavedReplay replay;
    SaveReader fields(content);
    listFields(fields, replay);
    const bool sound =
        fields.isComplete() && REPLAY_checkClip(replay.clip) && REPLAY_checkStates(replay.clip);
    return sound ? std::optional(std::move(replay)) : std::nullopt;
}

std::vector<std::byte> packReplay(SavedReplay& replay)
{
    SaveWriter fields;
    listFields(fields, replay);
    return fields.take();
}

SavedReplay captureReplay()
{
    const auto kitOf = [](SceneKitIndex index) { return RM_getKit(index); };
    SavedReplay replay{
        .scene = {TEAMSHEET_get(0).teamId, TEAMSHEET_get(1).teamId, VAR_getint("STADIUM"),
                  VAR_getint("LIGHTING"), gMatchSetup.isRaining, kitOf(SceneKitIndex::home).renderingKit,
                  kitOf(SceneKitIndex::away).renderingKit, kitOf(SceneKitIndex::officials).kitID}};
    for (const MatchTeam& team : match().teams)
        for (std::size_t slot = 0; slot < team.players.size(); slot++)
            replay.players[team.index][slot] = team.players[slot] ? team.players[slot]->id : -1;
    replay.clip = REPLAY_copyForFile();
    replay.moveList = Animation::ANIM_getMoveListHash();
    return replay;
}

struct OpenReplay
{
    std::uint64_t id = 0;
    SavedReplay replay;
};
std::optional<OpenReplay> s_openReplay;
bool s_isShown = false;
FEREPLAY::SaveState s_saveState{};

// Returns why the replay can't be shown, or null.
const char* findFault(const std::optional<SavedReplay>& replay)
{
    const auto isKnown = [](int teamId) { return DB::Select("teams", {"teamid", teamId}).Count() > 0; };
    if (!replay)
        return "holds no sound replay";
    if (!isKnown(replay->scene[0]) || !isKnown(replay->scene[1]))
        return "shows a team that doesn't exist here";
    if (replay->moveList != 0 && replay->moveList != Animation::ANIM_getMoveListHash())
        return "was recorded with other moves than the game has now";
    return nullptr;
}

bool loadReplay(const GUI::SaveFileEntry& entry, std::span<const std::byte> content)
{
    std::optional<SavedReplay> replay = readReplay(content);
    if (const char* const fault = findFault(replay))
    {
        PRINT_message("FEREPLAY::LoadReplay - %s %s; it is left as it is\n", entry.fileName.c_str(), fault);
        return false;
    }
    s_openReplay = {entry.id, std::move(*replay)};
    return true;
}

std::optional<std::vector<std::byte>> packOpenReplay(const GUI::SaveFileEntry& entry)
{
    if (!s_openReplay || s_openReplay->id != entry.id)
        return std::nullopt;
    return packReplay(s_openReplay->replay);
}

std::string printReplay(std::span<const std::byte> content)
{
    std::optional<SavedReplay> replay = readReplay(content);
    SavePrinter fields;
    if (replay)
        listFields(fields, *replay);
    return fields.result();
}

// Half a second with a ball that rolls.
void makeSampleReplay()
{
    constexpr int kSteps = 30;
    constexpr std::uint64_t kId = 4711;
    ReplayRing ring;
    for (std::int32_t frame = 0; frame < kSteps; frame++)
        ring.append(REPLAY_packFrame(
            {.playerCounts = {11, 11}, .ballPosition = {float(4 * frame), 0, 0}, .frame = frame}));
    SavedReplay replay{.scene = {1318, 1330}};
    ring.copyRecent(ring.records(), replay.clip);
    s_openReplay = {kId, std::move(replay)};
    GUI::GuioStatus::Get().AddEntry(SaveType::replay, {}, u"Replay", kId);
}

const SavedKind kReplays({.type = SaveType::replay,
                          .fileStem = kFileStem,
                          .onlyOneOpen = true,
                          .pack = packOpenReplay,
                          .load = loadReplay,
                          .print = printReplay,
                          .makeSample = makeSampleReplay});

// Puts the players into the places that they had in the replay, where substitutes may have come on. A player
// who has left the team since then is replaced by the one in his place of the team sheet.
void lineUpAsReplayed(TeamSheet& sheet, std::span<const std::int32_t> ids)
{
    for (std::size_t slot = 0; slot < ids.size(); slot++)
    {
        const auto found = std::ranges::find(sheet.listed(), ids[slot], &TeamSheetPlayer::playerId);
        if (found == sheet.listed().end())
            continue;
        TeamSheetPlayer& there = sheet.players[slot];
        std::swap(there, *found);
        std::swap(there.position, found->position);
    }
}

void prepareScene()
{
    if (!s_isShown)
        return;
    const SavedReplay& replay = s_openReplay->replay;
    TM::buildTeamSheets(replay.scene[0], replay.scene[1]);
    for (const int side : {0, 1})
        lineUpAsReplayed(TEAMSHEET_get(side), replay.players[side]);
}

void returnToMenus()
{
    if (!std::exchange(s_isShown, false))
        return;
    for (const auto& name : kSceneSettings)
        VAR_popint(name);
    for (const auto& name : kClearedSettings)
        VAR_popint(name);
    TEAMSHEET_store().sheetsBuilt = false;
    FE_nextScreen = "profile/files";
}

const ShellStep kPrepareScene(FrontEndExit::modes, "saved replay", prepareScene);
const ShellStep kReturnToMenus(FrontEndEntry::menus, "saved replay", returnToMenus);

} // namespace

// Returns the minute that is being played by the clock on the screen: 1 from the kick-off on, and 45 until
// the end of the first half's added time.
static int currentMinute()
{
    constexpr int kSeconds = 60;
    return std::max((STATS_getMatchClock().seconds + kSeconds - 1) / kSeconds, 1);
}

bool FEREPLAY::canSave()
{
    return !shownFile() && TM::friendlyMode() != MatchMode::dreamMatch;
}

void FEREPLAY::saveReplay()
{
    constexpr TextId kVersus{5012}, kMinute{9553};
    if (!canSave() || REPLAY_getFrameCount() < 2 || s_saveState == SaveState::saving)
        return;
    SavedReplay replay = captureReplay();
    const std::string title = TEAMSHEET_get(0).name5 + " " + std::string(DB::GetLocalizedText(kVersus)) +
                              " " + TEAMSHEET_get(1).name5 + " " +
                              std::string(FEFMT_langInt(kMinute, currentMinute()));
    s_saveState = SaveState::saving;
    SAVE_writeInBackground(
        SAVE_findFreeName(kFileStem),
        {SaveType::replay, System::VornString::toWide(title), TIME_stamp(), packReplay(replay)},
        [](bool written) { s_saveState = written ? SaveState::saved : SaveState::failed; });
}

void FEREPLAY::forgetSaveState()
{
    if (s_saveState != SaveState::saving)
        s_saveState = SaveState::none;
}

std::vector<std::byte> FEREPLAY::packRunningMatch()
{
    SavedReplay replay = captureReplay();
    return packReplay(replay);
}

bool FEREPLAY::restoreClip(std::span<const std::byte> content, ReplayClip& clip)
{
    std::optional<SavedReplay> replay = readReplay(content);
    if (replay)
        clip = std::move(replay->clip);
    return replay.has_value();
}

FEREPLAY::SaveState FEREPLAY::saveState()
{
    return s_saveState;
}

void FEREPLAY::showLoadedReplay()
{
    if (!s_openReplay || std::exchange(s_isShown, true))
        return;
    for (std::size_t i = 0; i < kSceneSettings.size(); i++)
        VAR_pushint(kSceneSettings[i], s_openReplay->replay.scene[i]);
    for (const auto& name : kClearedSettings)
        VAR_pushint(name, 0);
    VAR_pushint("OPTIONS/GAMEMODE", int(GameMode::replayViewer)); // the front end takes it back
    FE_inFrontEnd = false;
}

const ReplayClip* FEREPLAY::shownFile()
{
    return s_isShown ? &s_openReplay->replay.clip : nullptr;
}
