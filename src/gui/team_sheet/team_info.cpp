#include "gui/team_sheet/team_info.h"

#include "ai/team/formation/formation_names.h"
#include "db/select.h"
#include "db/texts.h"
#include "gui/team_sheet/stored_team.h"
#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "match/line_up/squad.h"
#include "match/line_up/substitutions.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/bridge/team_sheets.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"
#include "tm/modes/friendly_mode.h"
#include "tm/people/morale.h"
#include "tm/people/ratings.h"

namespace GUI
{

namespace
{

constexpr std::size_t kElevenPlayers = MatchTeam::kPlayers;

std::array<std::unique_ptr<FE_TeamInfo>, 2> s_teams;

// The order in which the screens list a squad. Stable, so that equals stay as they were.
bool comesBefore(const FE_PlayerInfo& a, const FE_PlayerInfo& b)
{
    const auto key = [](const FE_PlayerInfo& player)
    {
        const bool inMatch = !FE_inFrontEnd, sub = player.isSubstitute;
        // During a match, only who waits to come on can be unavailable among them: he stands in his new
        // place.
        if (player.starts())
            return std::tuple(0, false, false, false, false, player.position, 0);
        return std::tuple(sub ? 1 : 2, inMatch && player.redCardCount > 0, inMatch && player.unavailable,
                          inMatch && sub && player.injured, !sub && player.unavailable, player.position,
                          player.preferredPosition);
    };
    return key(a) < key(b);
}

} // namespace

bool FE_PlayerInfo::starts() const
{
    return position < kPositionsOnPitch;
}

void FE_PlayerInfo::updatePositionInfo()
{
    constexpr int kFirstPositionText = 600;
    quorPosition = TM::TMFE_positionClass(position);
    const int shown = starts() ? TM::TMFE_classToPositionCode(quorPosition) : preferredPosition;
    positionString = DB::GetLocalizedText(TextId{kFirstPositionText + shown});
    isSubstitute = !starts() && quorPosition != DB::PositionClass::none;
    isReserve = !starts() && !isSubstitute;
}

void FE_PlayerInfo::updateShortName()
{
    if (!shortName.empty())
        return;
    if (!pseudonym.empty() || firstName.empty())
    {
        shortName = pseudonym.empty() ? lastName : pseudonym;
        return;
    }
    std::size_t letterBytes = 1; // further bytes of a letter in UTF-8 begin with the bits 10
    while (letterBytes < firstName.size() && (std::uint8_t(firstName[letterBytes]) & 0xC0) == 0x80)
        ++letterBytes;
    shortName = firstName.substr(0, letterBytes) + " " + lastName;
}

// ---- The edit

FE_TeamInfo* FE_findTeam(int side)
{
    return side == 0 || side == 1 ? s_teams[side].get() : nullptr;
}

FE_TeamInfo& FE_openTeam(int side, int teamId, EditPurpose purpose)
{
    return *(s_teams[side] = std::make_unique<FE_TeamInfo>(teamId, side, purpose));
}

void FE_closeTeams()
{
    s_teams = {};
}

// ---- Loading

int FE_TeamInfo::playersOnPitch() const
{
    return FE_inFrontEnd ? int(kElevenPlayers) : match().teams[m_side].playerCount;
}

bool FE_TeamInfo::hasMatchSheet() const
{
    return !FE_inFrontEnd || (m_purpose == EditPurpose::match && TEAMSHEET_store().sheetsBuilt &&
                              TEAMSHEET_get(m_side).teamId == m_teamId);
}

void FE_TeamInfo::load()
{
    m_players.clear();
    FE_inFrontEnd ? loadFromDatabase() : loadFromMatch();
    for (FE_PlayerInfo& player : m_players)
        player.placeOfLineUp = player.position;
    sort();
    assignShirtNumbers();
}

void FE_TeamInfo::loadFromDatabase()
{
    DB::RowSet rows = DB::Query2::Run(
        DB::MakeQuery2ArgsForm1({"teamplayerlinks", {"teamid", m_teamId}}, "players", "playerstasis"));
    rows.SortBy(DB::RowSet::Order::lowestFirst, "position");
    for (std::size_t row = 0; row < std::min(rows.Count(), kMostPlayers); ++row)
    {
        const auto number = [&](std::string_view name) { return rows.GetIntByName(row, name); };
        FE_PlayerInfo player;
        player.playerId = number("playerid");
        player.registeredJerseyNumber = number("jerseynumber");
        player.staticJersey = number("staticjersey") > 0;
        player.pace = number("pace");
        player.shotpower = number("shotpower");
        player.shotaccuracy = number("shotaccuracy");
        player.tackling = number("tackling");
        player.passing = number("passing");
        player.dribbling = number("dribbling");
        player.stamina = number("stamina");
        player.lastName = rows.GetStringByName(row, "surname");
        player.firstName = rows.GetStringByName(row, "firstname");
        player.pseudonym = rows.GetStringByName(row, "pseudonym");
        player.shortName = rows.GetStringByName(row, "shortname");
        player.position = number("position");
        if (hasMatchSheet())
            for (const TeamSheetPlayer& listed : TEAMSHEET_get(m_side).listed())
                if (listed.playerId == player.playerId)
                    player.position = listed.position;
        player.preferredPosition = number("preferredposition1");
        player.redCardCount = number("currentredcardcount");
        player.yellowCardCount = number("currentyellowcardcount");
        player.injured = number("injurytype") > 0;
        player.injuryDaysOut = number("injurydaysout");
        player.skill = TM::TMFE_playerRatingAtPosition(player.position, player.playerId);
        player.updateShortName();
        player.updatePositionInfo();
        player.morale = TM::playerMoraleValue(m_teamId, player.playerId).value_or(player.morale);
        updateAvailability(player);
        m_players.push_back(std::move(player));
    }
}

void FE_TeamInfo::loadFromMatch()
{
    const auto side = std::size_t(m_side);
    const TeamSheet& sheet = TEAMSHEET_get(m_side);
    for (std::size_t place = 0; place < std::size_t(sheet.playerCount); ++place)
    {
        const TeamSheetPlayer& from = sheet.players[place];
        const PlayerStatistics& statistics = match().statistics.teams[side].players[place];
        const auto attribute = [&](Attribute name)
        { return int(TEAMSHEET_store().attributes[side][place][std::size_t(name)]); };
        FE_PlayerInfo player;
        player.playerId = from.playerId;
        const PlayerRef onPitch = LINEUP_findOnPitch(m_side, from.playerId);
        // Whoever has left the pitch keeps the mark of his place there.
        const int placeBesideIt = LINEUP_isOnBench(from.lineupMark) ? from.lineupMark : kReservePosition;
        player.position = onPitch ? onPitch->positionCode : placeBesideIt;
        player.preferredPosition = from.preferredPosition;
        player.jerseyNumber = from.jerseyNumber;
        player.staticJersey = true;
        player.shortName = from.shortName.empty() ? from.displayName : from.shortName;
        player.pace = attribute(Attribute::pace);
        player.shotpower = attribute(Attribute::shotPower);
        player.shotaccuracy = attribute(Attribute::shotAccuracy);
        player.tackling = attribute(Attribute::tackling);
        player.passing = attribute(Attribute::passing);
        player.dribbling = attribute(Attribute::dribbling);
        player.stamina = attribute(Attribute::stamina);
        player.redCardCount = (statistics.cards & kCardSentOff) != 0;
        player.yellowCardCount =
            statistics.cards & kCardSecondBooking ? 2 : (statistics.cards & kCardBooked) != 0;
        player.injured = statistics.injuryKind != 0 || from.injured;
        player.skill = TM::TMFE_playerRatingAtPosition(player.position, player.playerId);
        player.updatePositionInfo();
        player.morale = TM::playerMoraleValue(m_teamId, player.playerId).value_or(player.morale);
        updateAvailability(player);
        m_players.push_back(std::move(player));
    }
    showPendingSubstitutions();
}

// Whoever is about to come on stands in the place of the player whom he replaces.
void FE_TeamInfo::showPendingSubstitutions()
{
    std::vector<std::pair<int, int>> pairs;
    for (const PlayerRef player : match().teams[m_side].onPitch())
        if (const std::optional<int> partner = SUBST_getSwapPartner(m_side, player->id))
            pairs.emplace_back(player->id, *partner);
    for (const auto& [out, in] : pairs)
        exchangeRecords(out, in);
}

void FE_TeamInfo::updateAvailability(FE_PlayerInfo& player) const
{
    if (FE_inFrontEnd)
        player.unavailable =
            TM::CompetitionControl::get().hasSeason() && !LINEUP_isPlayerAvailable(player.playerId);
    else
        player.unavailable = player.redCardCount > 0 ||
                             player.yellowCardCount >= TM::TeamSelect::get().yellowCardLimit ||
                             SUBST_findSwap(m_side, player.playerId);
}

void FE_TeamInfo::sort()
{
    std::ranges::stable_sort(m_players, comesBefore);
}

std::vector<const FE_PlayerInfo*> FE_TeamInfo::startingPlayers() const
{
    std::vector<const FE_PlayerInfo*> list;
    for (const FE_PlayerInfo& player :
         std::span(m_players).first(std::min(m_players.size(), std::size_t(playersOnPitch()))))
        list.push_back(&player);
    return list;
}

std::vector<const FE_PlayerInfo*> FE_TeamInfo::benchPlayers() const
{
    std::vector<const FE_PlayerInfo*> list;
    const std::size_t most = std::size_t(TM::matchdaySquadSize() - playersOnPitch());
    if (!FE_inFrontEnd)
        for (auto player = m_players.rbegin(); player != m_players.rend() && player->redCardCount > 0;
             ++player)
            list.push_back(&*player);
    for (const FE_PlayerInfo& player : m_players)
        if (player.isSubstitute && list.size() < most && player.redCardCount == 0)
            list.push_back(&player);
    return list;
}

// ---- Shirt numbers

// The numbers that are still free, by TM::PositionNumbering.
using FreeNumbers = std::array<std::vector<int>, 5>;

// Returns a number that is usual in the player's part of the team or else any that is free, and takes it off
// the lists. Returns nothing once all are taken.
static std::optional<int> takeUsualNumber(FreeNumbers& lists, const FE_PlayerInfo& player)
{
    const int position = player.starts() ? player.position : player.preferredPosition;
    std::vector<int>* list = &lists[std::max(0, int(TM::TMFE_positionNumberingGroup(position)))];
    if (list->empty())
        list = &lists[std::size_t(TM::PositionNumbering::others)];
    if (list->empty())
        list = &*std::ranges::max_element(lists, {}, [](const auto& numbers) { return !numbers.empty(); });
    if (list->empty())
        return std::nullopt;
    const int number = list->front();
    list->erase(list->begin());
    return number;
}

// Players with a number of their own keep it, unless it is a usual one that is taken. The others get the
// usual ones of their part of the team.
void FE_TeamInfo::assignShirtNumbers()
{
    if (!FE_inFrontEnd)
        return;
    constexpr int highestUsual = 22;
    FreeNumbers lists = {
        {{1}, {2, 3, 4, 5}, {6, 7, 10, 8}, {9, 11}, {12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22}}};
    const bool hasSheet = hasMatchSheet();
    const auto isListed = [&](const FE_PlayerInfo& player)
    {
        return !hasSheet || std::ranges::count(TEAMSHEET_get(m_side).listed(), player.playerId,
                                               &TeamSheetPlayer::playerId) > 0;
    };
    const std::span taking =
        std::span(m_players).first(std::min(m_players.size(), std::size_t(TM::matchdaySquadSize())));
    std::vector<FE_PlayerInfo*> withoutNumber;
    for (FE_PlayerInfo& player : taking)
    {
        const auto takeOwn = [&](std::vector<int>& list)
        { return std::erase(list, player.registeredJerseyNumber) > 0; };
        if (!isListed(player))
            continue;
        if (player.staticJersey &&
            (player.registeredJerseyNumber > highestUsual || std::ranges::any_of(lists, takeOwn)))
            player.jerseyNumber = player.registeredJerseyNumber;
        else
            withoutNumber.push_back(&player);
    }
    for (FE_PlayerInfo* const player : withoutNumber)
        player->jerseyNumber = takeUsualNumber(lists, *player).value_or(player->jerseyNumber);
    if (hasSheet)
        for (const FE_PlayerInfo& player : taking)
            for (TeamSheetPlayer& listed : TEAMSHEET_get(m_side).listed())
                if (listed.playerId == player.playerId && player.jerseyNumber >= 0)
                    listed.jerseyNumber = player.jerseyNumber;
}

// ---- Changing places

FE_PlayerInfo* FE_TeamInfo::findPlayer(int playerId)
{
    const auto player = std::ranges::find(m_players, playerId, &FE_PlayerInfo::playerId);
    return player != m_players.end() ? &*player : nullptr;
}

// The players change places, and each place keeps its position.
bool FE_TeamInfo::exchangeRecords(int firstId, int secondId)
{
    FE_PlayerInfo *const first = findPlayer(firstId), *const second = findPlayer(secondId);
    if (!first || !second || first == second)
        return false;
    std::swap(*first, *second);
    std::swap(first->position, second->position);
    std::swap(first->placeOfLineUp, second->placeOfLineUp);
    for (FE_PlayerInfo* const player : {first, second})
    {
        player->updatePositionInfo();
        player->skill = TM::TMFE_playerRatingAtPosition(player->position, player->playerId);
    }
    return true;
}

void FE_TeamInfo::swapSheetPlayers(int firstId, int secondId)
{
    saveSnapshot();
    if (exchangeRecords(firstId, secondId) && FE_inFrontEnd)
        TEAMSHEET_exchangePlayers(m_side, firstId, secondId);
}

// Exchanges two players during a match. `pending` takes part in a noted substitution, with `partner`; `other`
// doesn't. The list shows whoever is to come on in the place of the player who will leave, and the reverse.
static void exchangeWithPending(int side, int pending, int partner, int other)
{
    const auto isOnPitch = [&](int id) { return bool(LINEUP_findOnPitch(side, id)); };
    if (isOnPitch(other) && isOnPitch(partner))
    {
        // `pending` will come on in the other's place, still for his partner.
        SUBST_swapPlayers(side, partner, other);
        return;
    }
    if (!isOnPitch(other) && !SUBST_canComeOn(side, other))
        return; // what was noted stays
    SUBST_cancelSwap(partner, side);
    if (isOnPitch(other))
    {
        // `pending` stays after all, in the place of the other, who leaves instead.
        SUBST_swapPlayers(side, pending, other);
        SUBST_swapPlayers(side, other, partner);
    }
    else
        SUBST_swapPlayers(side, isOnPitch(pending) ? pending : partner, other);
}

// The same for two who both take part in a substitution, but not in the same one.
static void exchangeBothPending(int side, int firstId, int firstPartner, int secondId, int secondPartner)
{
    const bool firstIsOn{LINEUP_findOnPitch(side, firstId)}, secondIsOn{LINEUP_findOnPitch(side, secondId)};
    SUBST_cancelSwap(firstId, side);
    SUBST_cancelSwap(secondId, side);
    if (firstIsOn == secondIsOn)
    {
        SUBST_swapPlayers(side, firstId, secondPartner);
        SUBST_swapPlayers(side, secondId, firstPartner);
        return;
    }
    // One was to come on and the other to leave. Now neither does, and only their partners change.
    SUBST_swapPlayers(side, firstIsOn ? firstId : firstPartner, secondIsOn ? secondId : secondPartner);
    SUBST_swapPlayers(side, firstPartner, secondPartner);
}

void FE_TeamInfo::swapPlayers(int firstId, int secondId)
{
    if (!findPlayer(firstId) || !findPlayer(secondId) || firstId == secondId)
        return;
    if (FE_inFrontEnd)
    {
        exchangeRecords(firstId, secondId);
        for (const int id : {firstId, secondId})
        {
            int& position = findPlayer(id)->position;
            if (position == kLostPlacePosition) // but he is a reserve by choice
                position = kReservePosition;
            FE_storePosition(m_teamId, id, position);
        }
        FE_markSquadsChanged();
        assignShirtNumbers();
        return;
    }
    const int side = m_side;
    if (SUBST_isSwapPair(side, firstId, secondId))
        SUBST_cancelSwap(firstId, side);
    else
    {
        const std::optional<int> firstPartner = SUBST_getSwapPartner(side, firstId);
        const std::optional<int> secondPartner = SUBST_getSwapPartner(side, secondId);
        if (!firstPartner && !secondPartner)
            SUBST_swapPlayers(side, firstId, secondId);
        else if (firstPartner && secondPartner)
            exchangeBothPending(side, firstId, *firstPartner, secondId, *secondPartner);
        else if (firstPartner)
            exchangeWithPending(side, firstId, *firstPartner, secondId);
        else
            exchangeWithPending(side, secondId, *secondPartner, firstId);
    }
    load();
}

} // namespace GUI
