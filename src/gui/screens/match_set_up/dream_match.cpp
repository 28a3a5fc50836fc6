// The handlers of the dream match, for which people and the computer pick two squads from the players of all
// teams. They work in the front end and outside a season only, as its squads are made of the same tables.

#include "tm/modes/dream_match.h"
#include "db/names.h"
#include "db/select.h"
#include "gui/screens/teams/team_texts.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "tm/control/control.h"
#include "tm/modes/friendly_mode.h"
#include "tm/people/ratings.h"

namespace
{

using TM::DreamMatch;

constexpr TextId kEverybody{7584};
constexpr int kPositionClasses = 11; // from the goalkeeper to the strikers

// The handlers that change picks or squads ask this first and do nothing when it says no. Those
// that only list positions, teams or players answer regardless.
bool canPick()
{
    return FE_inFrontEnd && !TM::CompetitionControl::get().hasSeason();
}

System::VornString nameOf(int player)
{
    // An id without a record gives an empty string, so the callers need no check of their own.
    const std::optional<DB::Record> record = DB::FindRecord("players", "playerid", player);
    return record ? FE_playerDisplayName(*record) : System::VornString();
}

// ---- What the list of players can be narrowed to

System::VornString nameOfPosition(DB::PositionClass position)
{
    // The class is turned into a position code first, and the code is what gets added: code 3
    // would give text 603.
    constexpr int kFirstPositionText = 600;
    return FEFMT_lang(TextId{kFirstPositionText + TM::TMFE_classToPositionCode(position)}, 0);
}

// Number 0 stands for everybody but the goalkeepers, and the classes follow from 1 on.
FeReply answerPositions(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addString(reply, "position0", "$" + std::to_string(kEverybody.id));
    // Class i goes out as number i + 1, so class 0 is 1 and class 10 is 11. With number 0 that
    // makes the 12 sent as numpositions. answerPlayers takes the 1 off again.
    for (int i = 0; i < kPositionClasses; ++i)
        FEREPLY_addIndexedString(reply, "position", i + 1, nameOfPosition(DB::PositionClass(i)));
    FEREPLY_addInt(reply, "numpositions", kPositionClasses + 1);
    for (std::size_t slot = 0; slot < DreamMatch::kPicks; ++slot)
    {
        // Slots of substitutes send 0, which in the list of players means everybody but the
        // goalkeepers. The other slots use the same shifted numbers as the names above.
        const DB::PositionClass position = DreamMatch::positionOfSlot(slot);
        FEREPLY_addIndexedInt(reply, "positionofslot", int(slot),
                              position == DB::PositionClass::substitute ? 0 : int(position) + 1);
    }
    return reply;
}

bool isDreamTeam(int team)
{
    return team == DreamMatch::kFirstTeam || team == DreamMatch::kFirstTeam + 1;
}

// With onlyRealOnes the list opens with an entry for everybody, whose id -1 is what answerPlayers
// takes as any team, and the two dream teams are left out. Without it every row of the table is
// listed.
FeReply answerTeams(bool onlyRealOnes)
{
    FeReply reply;
    int count = 0;
    if (onlyRealOnes)
    {
        FEREPLY_addInt(reply, "teamId0", -1);
        FEREPLY_addString(reply, "teamName0", "$" + std::to_string(kEverybody.id));
        ++count;
    }
    const DB::RowSet1 rows = DB::SelectSorted("teams", "_teamname15");
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        const int team = rows.GetIntByName(row, "teamid");
        if (onlyRealOnes && isDreamTeam(team))
            continue;
        // The index is count and not row, so that a skipped team leaves no gap. It moves on only
        // with the name, after the id has used it; both must carry the same number.
        FEREPLY_addIndexedInt(reply, "teamId", count, team);
        FEREPLY_addIndexedString(reply, "teamName", count++, teamNameReference(team, TeamNameForm::full));
    }
    FEREPLY_addInt(reply, "numTeams", count);
    return reply;
}

// ---- The list of players

struct Candidate
{
    int player, team, skill;
    DB::PositionClass position;
};
std::vector<Candidate> s_candidates; // the best first; read when it is first wanted

// An empty list is the mark for not read yet, so clearing it is enough to have the next call query
// again. The reference leads to the shared list itself and shouldn't be kept across a clear.
const std::vector<Candidate>& candidates()
{
    if (!s_candidates.empty())
        return s_candidates;
    // The rows are links between players and teams. A player linked to two teams is therefore
    // listed twice, once under each.
    const DB::RowSet2 rows =
        DB::Query2::Run({DB::Join::inner, DB::Selection::AllRows("teamplayerlinks"), {"players"}});
    for (std::size_t row = 0; row < rows.Count(); ++row)
        s_candidates.push_back({rows.GetIntByName(row, "playerid"), rows.GetIntByName(row, "teamid"),
                                rows.GetIntByName(row, "_quorskill"),
                                TM::TMFE_positionClass(rows.GetIntByName(row, "preferredposition1"))});
    // Players of equal skill keep the order in which the query gave them, so the list doesn't
    // shuffle between reads of the same rows.
    std::ranges::stable_sort(s_candidates, std::greater(), &Candidate::skill);
    return s_candidates;
}

// Walks the candidates from the best down and keeps those that fit the position and the team and
// are still free. As the walk is sorted, stopping at 50 rows leaves out only the less skilled.
FeReply answerPlayers(const FeArgs& arguments)
{
    constexpr int kMostListed = 50, kColumns = 3, kAnyTeam = -1;
    // Position 0 becomes -1 and so matches no class; it is handled on its own below. Position 1
    // becomes class 0.
    const int team = FEARGS_getInt(arguments, "teamid"), position = FEARGS_getInt(arguments, "position") - 1;
    FeReply reply;
    int row = 0;
    for (const Candidate& candidate : candidates())
    {
        const bool isWanted = position == -1 ? candidate.position != DB::PositionClass::keeper
                                             : int(candidate.position) == position;
        if (!isWanted || (team != kAnyTeam && candidate.team != team) ||
            !DreamMatch::get().isFree(candidate.player))
            continue;
        FEREPLY_addCell(reply, row, 0, nameOf(candidate.player));
        FEREPLY_addCell(reply, row, 1, nameOfPosition(candidate.position));
        FEREPLY_addCell(reply, row, 2, candidate.skill);
        FEREPLY_addCell(reply, row, 3, candidate.player);
        FEREPLY_addIndexedInt(reply, "teamId", row, candidate.team);
        if (++row == kMostListed)
            break;
    }
    FEREPLY_addTableSize(reply, row, kColumns);
    return reply;
}

// ---- Picking

void pickForPerson(const FeArgs& arguments)
{
    const int player = FEARGS_getInt(arguments, "player_id"), side = FEARGS_getIntOr(arguments, "side", -1),
              slot = FEARGS_getIntOr(arguments, "player_index", -1);
    // The slot is checked before its conversion, as -1 would turn into a huge unsigned number. A
    // player who is already taken or has no record is ignored without an answer.
    if (canPick() && slot >= 0 && DreamMatch::get().isFree(player) &&
        DB::FindRecord("players", "playerid", player))
        DreamMatch::get().humanPick(player, side, std::size_t(slot));
}

// Draws one player and answers with the id, the slot and the name. The reply stays empty when
// picking isn't possible, the number is outside 0 to kPicks - 1, or nobody could be drawn.
FeReply pickForComputer(const FeArgs& arguments)
{
    const int side = FEARGS_getIntOr(arguments, "side", -1), number = FEARGS_getInt(arguments, "playerindex");
    // The control argument is read for the side that is picking. A value of 1 draws slot by slot,
    // any other by group.
    const bool fillsUp = FEARGS_getInt(arguments, side == 0 ? "hometeamcontrol" : "awayteamcontrol") == 1;
    FeReply reply;
    if (!canPick() || number < 0 || number >= int(DreamMatch::kPicks))
        return reply;
    const auto drawn = DreamMatch::get().drawPick(
        number, side, fillsUp ? DreamMatch::Order::bySlot : DreamMatch::Order::byGroup);
    if (!drawn)
        return reply;
    FEREPLY_addInt(reply, "playerid", drawn->playerId);
    FEREPLY_addInt(reply, "squadindex", int(drawn->slot));
    FEREPLY_addString(reply, "playername", nameOf(drawn->playerId));
    return reply;
}

// Both squads anew, over what people have picked
FeReply pickEverybody(const FeArgs&)
{
    FeReply reply;
    if (!canPick())
        return reply;
    DreamMatch::destroy();
    // The sides take turns under each number, home before away, so neither squad is filled before
    // the other starts. The comparison with "away" yields side 0 or 1, matching pickForComputer,
    // where 0 is home.
    for (int number = 0; number < int(DreamMatch::kPicks); ++number)
        for (const std::string side : {"home", "away"})
            if (const auto drawn =
                    DreamMatch::get().drawPick(number, side == "away", DreamMatch::Order::byGroup))
            {
                // A draw that finds nobody adds nothing under its number, while numplayers stays
                // at kPicks. A missing index thus means that no player was drawn.
                FEREPLY_addIndexedInt(reply, side + "playerid", number, drawn->playerId);
                FEREPLY_addIndexedString(reply, side + "playername", number, nameOf(drawn->playerId));
                FEREPLY_addIndexedInt(reply, side + "squadindex", number, int(drawn->slot));
            }
    FEREPLY_addInt(reply, "numplayers", int(DreamMatch::kPicks));
    return reply;
}

void buildSquads(const FeArgs&)
{
    if (canPick() && DreamMatch::get().isComplete())
        DreamMatch::get().buildSquads();
}

void forgetSquads(const FeArgs&)
{
    if (!canPick())
        return;
    DreamMatch::removeTeams();
    DreamMatch::destroy();
    // Only the dream match's own mode is taken back; another friendly mode stays as it is.
    if (TM::friendlyMode() == MatchMode::dreamMatch)
        TM::setFriendlyMode(MatchMode::ordinary);
}

const DataHandler kPositions("game_position_names", answerPositions);
const DataHandler kTeams("game_team_names", [](const FeArgs&) { return answerTeams(false); });
const DataHandler kTeamsAndAll("game_team_names_start_one", [](const FeArgs&) { return answerTeams(true); });
const DataHandler kPlayers("game_player_info", answerPlayers);
const CommandHandler kPersonPicks("data_player_selected_by_human", pickForPerson);
const DataHandler kComputerPicks("game_get_cpu_player", pickForComputer);
const DataHandler kComputerPicksAll("data_cpu_generate_roster", pickEverybody);
const CommandHandler kDone("data_selection_done", buildSquads);
const CommandHandler kForgetSquads("game_kill_dreammatch", forgetSquads);
// The list is cleared even when forgetSquads returns early because picking isn't possible.
const CommandHandler kForgetSquadsAndList("game_delete_dreammatch_teams",
                                          [](const FeArgs& arguments)
                                          {
                                              forgetSquads(arguments);
                                              s_candidates.clear(); // squads may have changed since
                                          });

} // namespace
