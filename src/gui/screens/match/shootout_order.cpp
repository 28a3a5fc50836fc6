// The handlers of the screen on which people choose the order of the kickers, which opens before a shoot-out.

#include "gui/screens/match/match_menu.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "match/rules/shootout.h"
#include "shell/requests/handlers.h"
#include "tm/modes/shootout.h"

namespace
{

// Returns whether the order can still be changed: only before the first kick, while this screen is open.
bool isOrderAsked()
{
    return FE_matchMenu.isOpen && FE_matchMenu.kind == MatchScreen::shootoutOrder;
}

void proposeOrder(const FeArgs&)
{
    if (isOrderAsked())
        TM::PKShootout::get().orderTakers();
}

std::optional<int> sideArgument(const FeArgs& arguments)
{
    const int side = FEARGS_getIntOr(arguments, "side", -1);
    return isOrderAsked() && (side == 0 || side == 1) ? std::optional(side) : std::nullopt;
}

FeReply answerOrder(const FeArgs& arguments)
{
    constexpr int kColumns = 4;
    const std::optional<int> side = sideArgument(arguments);
    if (!side)
        return {};
    const TM::PKShootout::Order& order = TM::PKShootout::get().order(*side);
    const TeamSheet& sheet = TEAMSHEET_get(*side);
    const int kickers = std::min(match().teams[*side].playerCount, int(order.size()));
    FeReply reply;
    int row = 0;
    for (int i = 0; i < int(order.size()); ++i)
    {
        const int place = i < kickers ? order[i] : -1;
        FEREPLY_addIndexedInt(reply, "pk", i, place);
        if (place < 0)
            continue;
        const auto& attributes = TEAMSHEET_store().attributes[*side][place];
        FEREPLY_addCell(reply, row, 0, row + 1);
        FEREPLY_addCell(reply, row, 1, sheet.players[place].displayName);
        FEREPLY_addCell(reply, row++, 2, attributes[std::size_t(Attribute::shotAccuracy)]);
    }
    FEREPLY_addTableSize(reply, row, kColumns);
    return reply;
}

// Takes no kicker twice and nobody who isn't in the team sheet.
void setOrder(const FeArgs& arguments)
{
    const std::optional<int> side = sideArgument(arguments);
    const int kickers = FEARGS_getInt(arguments, "kickers");
    if (!side || kickers < 0 || kickers > int(TM::PKShootout::kKickers))
        return;
    if (kickers == 0)
        return RULES_startPenaltyShootout();
    std::vector<int> places;
    for (int i = 0; i < kickers; ++i)
        places.push_back(FEARGS_getInt(arguments, "kicker" + std::to_string(i)));
    if (RULES_setShootoutKickers(*side, places))
        TM::PKShootout::get().setOrder(*side, places);
}

const CommandHandler kPropose("init_pk_list", proposeOrder);
const DataHandler kOrder("load_pk_list", answerOrder);
const CommandHandler kSetOrder("set_pk_kickers", setOrder);

} // namespace
