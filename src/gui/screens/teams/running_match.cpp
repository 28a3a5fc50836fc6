// The handlers with which a running match's own line-ups are read and changed, without an open edit
// (team_management.cpp). They work on the match's team sheets, and outside a match they answer nothing.

#include "ai/team/formation/formation_names.h"
#include "gui/host/language.h"
#include "gui/screens/teams/tactics_request.h"
#include "match/core/match.h"
#include "match/core/play_state.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "shell/state.h"

namespace
{

using GUI::Language;

// Returns the side that the argument "team" names, or nothing outside a match.
std::optional<int> sideInMatch(const FeArgs& arguments)
{
    const int side = FEARGS_getInt(arguments, "team");
    return !FE_inFrontEnd && (side == 0 || side == 1) ? std::optional(side) : std::nullopt;
}

// A player of a team sheet, with what the match knows about him.
struct SheetPlace
{
    int side;
    std::size_t place;

    const TeamSheetPlayer& player() const { return TEAMSHEET_get(side).players[place]; }
    const PlayerStatistics& statistics() const { return match().statistics.teams[side].players[place]; }
    const MatchPlayerAttributes& attributes() const { return TEAMSHEET_store().attributes[side][place]; }
    PlayerRef onPitch() const { return LINEUP_findOnPitch(side, player().playerId); }
    bool isSentOff() const { return (statistics().cards & kCardSentOff) != 0 || player().redCards > 0; }
};

std::vector<SheetPlace> playersOf(int side)
{
    std::vector<SheetPlace> places;
    for (std::size_t place = 0; place < TEAMSHEET_get(side).listed().size(); ++place)
        if (TEAMSHEET_get(side).players[place].playerId > 0)
            places.push_back({side, place});
    return places;
}

void addAttributes(FeReply& reply, const SheetPlace& of, int index)
{
    constexpr int kShown = 24;
    const int freshness = int(of.statistics().fitness * 100);
    for (int attribute = 0; attribute < kShown; ++attribute)
    {
        const int value = attribute == int(Attribute::fatigue)     ? 100 - freshness
                          : attribute == int(Attribute::freshness) ? freshness
                                                                   : of.attributes()[attribute];
        FEREPLY_addIndexedInt(reply, "player_attribute_" + std::to_string(attribute) + "_", index, value);
    }
}

void addPlayer(FeReply& reply, const SheetPlace& of, int position, int index)
{
    const TeamSheetPlayer& player = of.player();
    const bool sentOff = of.isSentOff();
    FEREPLY_addIndexedString(reply, "player_name", index, player.displayName);
    FEREPLY_addIndexedString(reply, "player_pos", index, sentOff ? "-" : Language::positionRef(position));
    FEREPLY_addIndexedString(reply, "player_bkpos", index, Language::positionRef(player.preferredPosition));
    FEREPLY_addIndexedInt(reply, "player_number", index, player.jerseyNumber);
    FEREPLY_addIndexedInt(reply, "player_dbid", index, player.playerId);
    FEREPLY_addIndexedInt(reply, "player_id", index, player.playerId);
    FEREPLY_addIndexedBool(reply, "injured", index, of.statistics().injuryKind != 0 && player.injured);
    FEREPLY_addIndexedString(reply, "card", index,
                             sentOff                               ? "red"
                             : of.statistics().cards & kCardBooked ? "yellow"
                                                                   : "none");
    FEREPLY_addIndexedBool(reply, "isGk", index, player.preferredPosition == kKeeperPosition);
    FEREPLY_addIndexedBool(reply, "player_out", index, player.unavailable);
    addAttributes(reply, of, index);
}

// ---- Substitutions

FeReply answerLineUp(const FeArgs& arguments)
{
    constexpr std::size_t kUsualLength = 6000;
    FeReply reply;
    const std::optional<int> side = sideInMatch(arguments);
    if (!side)
        return reply;
    reply.reserve(kUsualLength);
    std::vector<std::pair<int, SheetPlace>> listed; // by position
    for (const SheetPlace& of : playersOf(*side))
        listed.emplace_back(of.onPitch() ? of.onPitch()->positionCode : kBenchPosition, of);
    std::ranges::stable_sort(listed, {}, [](const auto& entry) { return entry.first; });
    int count = 0;
    for (const auto& [position, of] : listed)
        addPlayer(reply, of, position, count++);
    FEREPLY_addInt(reply, "subsleft", SUBST_getRemaining(*side));
    FEREPLY_addInt(reply, "player_num", count);
    return reply;
}

void substitute(const FeArgs& arguments)
{
    const int from = FEARGS_getInt(arguments, "from"), to = FEARGS_getInt(arguments, "to");
    if (const std::optional<int> side = sideInMatch(arguments); side && from != to)
        SUBST_swapPlayers(*side, from, to);
}

// ---- The line-up with which the match began

FeReply answerSheet(const FeArgs& arguments)
{
    FeReply reply;
    const std::optional<int> side = sideInMatch(arguments);
    if (!side)
        return reply;
    std::vector<TeamSheetPlayer> players;
    for (const TeamSheetPlayer& player : TEAMSHEET_get(*side).listed())
        if (player.playerId > 0 && player.position <= kBenchPosition)
            players.push_back(player);
    std::ranges::stable_sort(players, {}, &TeamSheetPlayer::position);
    int count = 0;
    for (const TeamSheetPlayer& player : players)
    {
        FEREPLY_addIndexedInt(reply, "d0_", count, player.jerseyNumber);
        FEREPLY_addIndexedString(reply, "d1_", count,
                                 player.shortName.empty() ? player.displayName : player.shortName);
        FEREPLY_addIndexedString(reply, "d2_", count, Language::positionRef(player.position));
        FEREPLY_addIndexedString(reply, "d3_", count, Language::positionRef(player.preferredPosition));
        FEREPLY_addIndexedInt(reply, "d4_", count, player.playerId);
        FEREPLY_addIndexedBool(reply, "canplay", count, !player.injured && player.redCards == 0);
        ++count;
    }
    FEREPLY_addInt(reply, "num_results", count);
    return reply;
}

void exchangeOnSheet(const FeArgs& arguments)
{
    const std::optional<int> side = sideInMatch(arguments);
    const int first = FEARGS_getInt(arguments, "player1"), second = FEARGS_getInt(arguments, "player2");
    if (!side || !TEAMSHEET_exchangePlayers(*side, first, second))
        return;
    // The match counts by place: goals and cards stay with the player.
    auto& statistics = match().statistics.teams[*side].players;
    std::swap(statistics[TEAMSHEET_findIndexById(*side, first)],
              statistics[TEAMSHEET_findIndexById(*side, second)]);
}

// ---- Takers

constexpr int kTakerSlots = 9;

FeReply answerTakersInMatch(const FeArgs& arguments)
{
    constexpr std::size_t kUsualLength = 5000;
    FeReply reply;
    const std::optional<int> side = sideInMatch(arguments);
    if (!side)
        return reply;
    reply.reserve(kUsualLength);
    int count = 0;
    const std::vector<SheetPlace> players = playersOf(*side);
    for (const SheetPlace& of : players)
    {
        const PlayerRef onPitch = of.onPitch();
        if (!onPitch || of.statistics().cards & kCardSentOff || onPitch->positionCode == kKeeperPosition)
            continue;
        addPlayer(reply, of, onPitch->positionCode, ++count);
        FEREPLY_addIndexedInt(reply, "player_overall", count, of.attributes()[0]);
    }
    FEREPLY_addInt(reply, "player_num", count);
    for (int slot = 0; slot < kTakerSlots; ++slot)
    {
        const PlayerRef taker = TEAM_findRoleTaker(*side, Taker(slot));
        const auto of = std::ranges::find_if(players, [&](const SheetPlace& place)
                                             { return taker && place.player().playerId == taker->id; });
        if (of == players.end())
            continue;
        FEREPLY_addIndexedString(reply, "kicker_name", slot + 1, of->player().displayName);
        FEREPLY_addIndexedInt(reply, "kicker_number", slot + 1, of->player().jerseyNumber);
        FEREPLY_addIndexedInt(reply, "kicker_dbid", slot + 1, taker->id);
        FEREPLY_addIndexedString(reply, "kicker_pos", slot + 1,
                                 Language::positionRef(TEAMSHEET_getRoleCode(*side, taker->id)));
    }
    return reply;
}

void setTakersInMatch(const FeArgs& arguments)
{
    const std::optional<int> side = sideInMatch(arguments);
    if (!side)
        return;
    std::array<int, kTakerSlots> takers;
    for (int slot = 0; slot < kTakerSlots; ++slot)
    {
        takers[slot] = FEARGS_getInt(arguments, "kicker" + std::to_string(slot + 1));
        if (std::ranges::count(TEAMSHEET_get(*side).listed(), takers[slot], &TeamSheetPlayer::playerId) == 0)
            return;
    }
    std::ranges::copy(takers, TEAMSHEET_get(*side).settings.takers.begin());
}

// ---- Tactics

// Where the outfield players of a formation stand in the movie's drawing, whose keeper is number 0.
FeReply answerFormationOutline(const FeArgs& arguments)
{
    FeReply reply;
    const FormationData* const formation =
        FORMATION_dataForBase(FEARGS_getInt(arguments, "formationIndex"),
                              SheetMentality(FEARGS_getInt(arguments, "mentalityIndex")));
    int players = FormationData::kOutfield;
    if (FEARGS_getInt(arguments, "ingame") == 1)
    {
        const std::optional<int> side = sideInMatch(arguments);
        if (!side)
            return reply;
        players = match().teams[*side].playerCount - 1;
    }
    if (!formation)
        return reply;
    for (int slot = 0; slot < players; ++slot)
    {
        constexpr int kMiddle = 145;
        const FormationPoint spot = formation->slots[slot].kickOff.own;
        FEREPLY_addIndexedInt(reply, "playerx", FormationData::kOutfield - slot, 2 * spot.x - kMiddle);
        FEREPLY_addIndexedInt(reply, "playery", FormationData::kOutfield - slot, -(32 * spot.z / 25));
    }
    FEREPLY_addInt(reply, "playerNum", players);
    return reply;
}

FeReply answerTacticsInMatch(const FeArgs& arguments)
{
    FeReply reply;
    if (const std::optional<int> side = sideInMatch(arguments))
        GUI::FE_addTactics(reply, GUI::FE_matchTactics(*side));
    return reply;
}

void setTacticsInMatch(const FeArgs& arguments)
{
    const std::optional<int> side = sideInMatch(arguments);
    if (const std::optional<GUI::FE_Tactics> tactics = GUI::FE_readTactics(arguments); side && tactics)
        GUI::FE_setMatchTactics(*side, *tactics);
}

const DataHandler kLineUp("data_tm_sub", answerLineUp);
const CommandHandler kSubstitute("game_sub", substitute);
const DataHandler kSheet("data_fe_ingame_sub", answerSheet);
const CommandHandler kExchange("game_fe_ingame_sub", exchangeOnSheet);
const DataHandler kTakersInMatch("data_tm_kick", answerTakersInMatch);
const CommandHandler kSetTakersInMatch("game_tm_kick", setTakersInMatch);
const DataHandler kOutline("data_tm_formation", answerFormationOutline);
const DataHandler kTacticsInMatch("data_tm_tactics", answerTacticsInMatch);
const CommandHandler kSetTacticsInMatch("game_tactics", setTacticsInMatch);

} // namespace
