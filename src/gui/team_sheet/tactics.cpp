// The tactics and set-piece takers of a side in the team's screens, and what is written back after a match
// that was played with others.

#include "ai/team/formation/formation.h"
#include "ai/team/formation/formation_names.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/manager/manager.h"
#include "ai/team/manager/tactics_menu.h"
#include "gui/team_sheet/stored_team.h"
#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "match/pitch/pitch.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/modes/friendly_mode.h"

namespace GUI
{

namespace
{

// A side as it was before it was changed for one match.
struct FE_TeamSnapshot
{
    int teamId = 0;
    std::vector<std::pair<int, int>> lineUp; // player ids and positions
    FE_KickTakers takers;
    FE_Tactics tactics;
};
std::array<std::optional<FE_TeamSnapshot>, 2> s_snapshots;

// The formation as this many players take it up, the keeper among them.
const FormationData* formationFor(int formation, SheetMentality mentality, std::size_t players)
{
    const FormationData* const data = FORMATION_dataForBase(formation, mentality);
    return data ? FORMATION_reduce(data, int(players)) : nullptr;
}

FE_Tactics tacticsOf(const TeamSettings& settings)
{
    return {FORMATION_baseIndex(settings.formationId), settings.mentality, settings.attack,
            settings.withoutBall, settings.offsideTrap};
}

} // namespace

// ---- Tactics

FE_Tactics FE_matchTactics(int side)
{
    return tacticsOf(TEAMSHEET_get(side).settings);
}

bool FE_setMatchTactics(int side, const FE_Tactics& tactics)
{
    TeamSheet& sheet = TEAMSHEET_get(side);
    const int formation = FORMATION_nameWithMentality(tactics.formation, tactics.mentality)
                              .value_or(sheet.settings.formationId);
    const int previous = std::exchange(sheet.settings.formationId, formation);
    sheet.settings.withoutBall = tactics.defend;
    sheet.settings.attack = tactics.attack;
    sheet.settings.offsideTrap = tactics.offside;
    sheet.settings.mentality = tactics.mentality;
    if (FE_inFrontEnd)
        sheet.initialSettings = sheet.settings; // the match begins with these
    else
    {
        if (FORMATION_baseIndex(formation) != FORMATION_baseIndex(previous))
            TEAMMGR_playOwnFormation(side);
        TEAMMGR_followSheet(side);
    }
    return formation != previous;
}

FE_Tactics FE_TeamInfo::getTactics() const
{
    return hasMatchSheet() ? FE_matchTactics(m_side) : FE_storedTactics(m_teamId);
}

void FE_TeamInfo::setTactics(const FE_Tactics& tactics)
{
    saveSnapshot();
    writeTacticsToSheet(tactics);
}

void FE_TeamInfo::commitTactics(const FE_Tactics& tactics)
{
    if (!FE_inFrontEnd)
        return writeTacticsToSheet(tactics);
    if (tactics == getTactics())
        return;
    FE_storeTactics(m_teamId, tactics);
    FE_markSquadsChanged();
    load();
}

void FE_TeamInfo::writeTacticsToSheet(const FE_Tactics& tactics)
{
    const bool changes = FE_setMatchTactics(m_side, tactics);
    if (!FE_inFrontEnd)
        load(); // the match has assigned the positions
    else if (changes)
        applyFormation(tactics);
}

// Gives the starters the formation's positions, each near the one that he had at first: whoever looks through
// all formations must not end with a defender up front.
void FE_TeamInfo::applyFormation(const FE_Tactics& tactics)
{
    constexpr std::size_t outfield = MatchTeam::kPlayers - 1;
    const FormationData* const formation = formationFor(tactics.formation, tactics.mentality, outfield + 1);
    if (!formation || m_players.size() <= outfield)
        return;
    const std::span starters = std::span(m_players).subspan(1, outfield);
    std::vector<int> wanted;
    for (const FE_PlayerInfo& player : starters)
        wanted.push_back(player.placeOfLineUp);
    const auto places = LINEUP_solveAssignment(*formation, wanted);
    for (std::size_t i = 0; i < outfield; ++i)
    {
        starters[i].position = formation->positionCodes[places[i]];
        starters[i].updatePositionInfo();
    }
    for (TeamSheetPlayer& listed : TEAMSHEET_get(m_side).listed())
        if (const FE_PlayerInfo* const player = findPlayer(listed.playerId); player && player->starts())
            listed.position = player->position;
    std::ranges::stable_sort(std::span(m_players).first(outfield + 1), {}, &FE_PlayerInfo::position);
}

std::vector<FormationIcon> FE_TeamInfo::getFormationMatrix(int formation, SheetMentality mentality,
                                                           DrawingArea area) const
{
    const auto count = std::min(m_players.size(), std::size_t(playersOnPitch()));
    const FE_Tactics chosen = getTactics();
    const bool isPlayed = !FE_inFrontEnd && formation == chosen.formation && mentality == chosen.mentality;
    // During the match the team may play the formation of its style instead of the one that its sheet names.
    const FormationData* const data =
        isPlayed ? FORMATION_current(m_side) : formationFor(formation, mentality, count);
    if (count < 2 || !data)
        return {};
    std::vector<int> wanted;
    for (std::size_t i = 1; i < count; ++i)
        wanted.push_back(m_players[i].position);
    const auto places = LINEUP_solveAssignment(*data, wanted);

    // Drawing a formation temporarily changes the side's formation and the pitch's size, which a running
    // match needs back.
    const float length = VAR_getfloat("FIELD_LENGTH"), width = VAR_getfloat("FIELD_WIDTH");
    if (FE_inFrontEnd)
        FIELD_setDimensions(width, length);
    const int poolIndex = FORMATION_currentIndices()[m_side];
    FORMATION_initTeamState(FORMATION_currentIndex(data), m_side);
    const FormationDrawing drawing = FORMATION_placePlayersForDrawing({}, Shape::attacking, m_side);
    if (poolIndex >= 0)
    {
        FORMATION_initTeamState(poolIndex, m_side);
        FORMATION_orientTeams();
    }

    constexpr float kInset = 48, kStretch = 1.25f, kShift = 1.0f / 6;
    std::vector<FormationIcon> icons;
    for (std::size_t slot = 0; slot < count; ++slot)
    {
        const Vector3 place = drawing.positions[slot];
        int playerId = m_players[0].playerId;
        for (std::size_t i = 1; slot > 0 && i < count; ++i)
            if (std::size_t(places[i - 1]) == slot - 1)
                playerId = m_players[i].playerId;
        icons.push_back({area.width * (place.x + kInset) / width,
                         -(area.height * (kStretch * place.z + length * kShift) / length), playerId});
    }
    return icons;
}

// ---- Takers

FE_KickTakers FE_TeamInfo::getKickTakers() const
{
    if (!hasMatchSheet())
        return FE_storedTakers(m_teamId).value_or(FE_KickTakers());
    FE_KickTakers takers;
    std::copy_n(TEAMSHEET_get(m_side).settings.takers.begin(), takers.ids.size(), takers.ids.begin());
    return takers;
}

FE_TeamInfo::TakerChoice FE_TeamInfo::getValidKickTakers()
{
    TakerChoice choice{{}, getKickTakers()};
    for (const FE_PlayerInfo& player : m_players)
        if (player.starts() && player.position != kKeeperPosition && !player.unavailable &&
            choice.candidates.size() < MatchTeam::kPlayers)
            choice.candidates.push_back(&player);
    std::ranges::stable_sort(choice.candidates, {}, &FE_PlayerInfo::skill);
    if (choice.candidates.empty())
        return choice;
    for (std::size_t role = 0; role < FE_KickTakers::kRoles; ++role)
    {
        int& taker = choice.takers.ids[role];
        if (std::ranges::count(choice.candidates, taker, &FE_PlayerInfo::playerId) > 0)
            continue;
        taker = (*std::ranges::max_element(choice.candidates, {}, &FE_PlayerInfo::skill))->playerId;
        if (hasMatchSheet())
            TEAMSHEET_get(m_side).settings.takers[role] = taker;
        else
            FE_storeTaker(m_teamId, role, taker);
    }
    return choice;
}

void FE_TeamInfo::writeTakersToSheet(const FE_KickTakers& takers)
{
    TeamSheet& sheet = TEAMSHEET_get(m_side);
    std::ranges::copy(takers.ids, sheet.settings.takers.begin());
    if (FE_inFrontEnd)
        sheet.initialSettings = sheet.settings;
}

void FE_TeamInfo::setKickTakers(const FE_KickTakers& takers)
{
    saveSnapshot();
    writeTakersToSheet(takers);
}

void FE_TeamInfo::commitKickTakers(const FE_KickTakers& takers)
{
    if (!FE_inFrontEnd)
        return writeTakersToSheet(takers);
    for (std::size_t role = 0; role < FE_KickTakers::kRoles; ++role)
        FE_storeTaker(m_teamId, role, takers.ids[role]);
    FE_markSquadsChanged();
}

// ---- Changes for one match

void FE_TeamInfo::saveSnapshot()
{
    std::optional<FE_TeamSnapshot>& snapshot = s_snapshots[m_side];
    if (!FE_inFrontEnd || snapshot || TM::friendlyMode() == MatchMode::dreamMatch)
        return;
    snapshot = {m_teamId, {}, getKickTakers(), getTactics()};
    for (const FE_PlayerInfo& player :
         std::span(m_players).first(std::min(m_players.size(), std::size_t(TeamSheet::kPlayers))))
        snapshot->lineUp.emplace_back(player.playerId, player.position);
}

void FE_storeTeamsOfMatch()
{
    for (std::size_t side = 0; side < s_snapshots.size(); ++side)
    {
        TeamSheet& sheet = TEAMSHEET_get(int(side));
        if (!s_snapshots[side] || s_snapshots[side]->teamId != sheet.teamId)
            continue;
        FE_storeTactics(sheet.teamId, tacticsOf(sheet.initialSettings));
        for (const TeamSheetPlayer& player : sheet.listed())
            FE_storePosition(sheet.teamId, player.playerId, player.position);
        for (std::size_t role = 0; role < FE_KickTakers::kRoles; ++role)
            FE_storeTaker(sheet.teamId, role, sheet.initialSettings.takers[role]);
    }
}

void FE_restoreTeams()
{
    for (std::optional<FE_TeamSnapshot>& saved : s_snapshots)
        if (const std::optional<FE_TeamSnapshot> snapshot = std::exchange(saved, {}))
        {
            FE_storeTactics(snapshot->teamId, snapshot->tactics);
            for (const auto& [player, position] : snapshot->lineUp)
                FE_storePosition(snapshot->teamId, player, position);
            for (std::size_t role = 0; role < FE_KickTakers::kRoles; ++role)
                FE_storeTaker(snapshot->teamId, role, snapshot->takers.ids[role]);
        }
}

} // namespace GUI
