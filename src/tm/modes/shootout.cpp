/*
 * Determines who kicks in a penalty shoot-out and in which order. For both sides it stores places
 * in the team sheet, not player ids, with -1 for an unset entry. enter clears the orders and sets
 * the match mode; orderTakers then fills them from the players on the pitch, or setOrder takes the
 * user's choice.
 */
#include "tm/modes/shootout.h"

#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "tm/modes/friendly_mode.h"

#include <memory>

namespace TM
{

static std::unique_ptr<PKShootout> g_shootout;

// The entries are set to -1 because 0 is a valid place in the sheet. After destroy, earlier
// references are invalid and the next call creates a new object.
PKShootout& PKShootout::get()
{
    if (!g_shootout)
    {
        g_shootout = std::make_unique<PKShootout>();
        for (Order& order : g_shootout->m_orders)
            order.fill(-1);
    }
    return *g_shootout;
}

void PKShootout::destroy()
{
    g_shootout.reset();
}

void PKShootout::enter()
{
    setFriendlyMode(MatchMode::shootoutOnly);
    for (Order& order : m_orders)
        order.fill(-1);
}

void PKShootout::leave()
{
    setFriendlyMode(MatchMode::ordinary);
}

static std::optional<std::size_t> placeInSheet(int side, int playerId)
{
    const auto listed = TEAMSHEET_get(side).listed();
    const auto player = std::ranges::find(listed, playerId, &TeamSheetPlayer::playerId);
    if (player == listed.end())
        return {};
    return std::size_t(player - listed.begin());
}

// The place is needed first, because it is also the index into the match statistics where the red
// card is looked up.
bool PKShootout::isEligible(int side, int playerId)
{
    const auto place = placeInSheet(side, playerId);
    if (!place || TEAMSHEET_getRoleCode(side, playerId) >= kPositionsOnPitch)
        return false;
    return !(match().statistics.teams[side].players[*place].cards & kCardSentOff);
}

// An id of 0 or less means that no taker is set. A taker who isn't in the sheet gives nothing as
// well.
std::optional<int> PKShootout::findPenaltyTaker(int side)
{
    const int taker = TEAMSHEET_get(side).settings.takers[std::size_t(Taker::penalty)];
    const auto place = taker > 0 ? placeInSheet(side, taker) : std::nullopt;
    return place ? std::optional(int(*place)) : std::nullopt;
}

void PKShootout::orderTakers()
{
    struct Candidate
    {
        bool isTaker;
        int shotAccuracy;
        std::size_t place;
    };
    for (const int side : {0, 1})
    {
        std::vector<Candidate> candidates;
        const std::optional<int> taker = findPenaltyTaker(side);
        for (const PlayerRef player : match().teams[side].onPitch() | std::views::reverse)
            if (const auto place = placeInSheet(side, player->id); place && isEligible(side, player->id))
                candidates.push_back(
                    {taker == int(*place),
                     TEAMSHEET_store().attributes[side][*place][std::size_t(Attribute::shotAccuracy)],
                     *place});
        // The penalty taker comes first whatever his accuracy: a taker with 60 kicks before
        // players with 90 and 75. Equal players keep the reversed order of onPitch, because the
        // sort is stable.
        std::ranges::stable_sort(candidates, std::greater(),
                                 [](const Candidate& one)
                                 { return std::pair(one.isTaker, one.shotAccuracy); });
        // With fewer candidates than kKickers, the remaining entries keep their values.
        for (std::size_t i = 0; i < std::min(candidates.size(), kKickers); i++)
            m_orders[side][i] = int(candidates[i].place);
    }
}

// Places beyond kKickers are ignored, and a shorter list leaves the later entries unchanged.
void PKShootout::setOrder(int side, std::span<const int> places)
{
    std::ranges::copy(places.first(std::min(places.size(), kKickers)), m_orders[side].begin());
    m_isUserOrder = true;
}

} // namespace TM
