#include "match/flow/farewells.h"

#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/screens.h"

static std::span<Farewell> farewells()
{
    return std::span(match().flow.farewells).first(std::size_t(match().flow.farewellCount));
}

template<class IsOver>
static void forget(IsOver isOver)
{
    const auto rest = std::ranges::remove_if(farewells(), isOver);
    match().flow.farewellCount -= int(std::ssize(rest));
}

static void showCaption(const Farewell& farewell, Popup popup)
{
    if (const int id = popup == Popup::playerOff ? farewell.outId : farewell.inId)
        FLOW_showPopup(popup, {farewell.player->team->index, id});
}

void FLOW_noteFarewell(PlayerRef leaving)
{
    FlowState& flow = match().flow;
    if (flow.farewellCount < std::ssize(flow.farewells))
        flow.farewells[flow.farewellCount++] = {.player = leaving, .outId = leaving->id};
}

void FLOW_captionSubstitution(const LineUpEvent& change)
{
    const auto noted = std::ranges::find_if(
        farewells(), [&](const Farewell& farewell)
        { return farewell.player->team->index == change.team && farewell.outId == change.outId; });
    if (noted != farewells().end() && !noted->shown)
    {
        noted->inId = change.inId;
        return;
    }
    if (noted == farewells().end())
        FLOW_showPopup(Popup::playerOff, {change.team, change.outId});
    FLOW_showPopup(Popup::playerOn, {change.team, change.inId});
    forget([&](const Farewell& farewell) { return farewell.outId == change.outId; });
}

void FLOW_settleFarewells()
{
    for (Farewell& farewell : farewells())
        if (!std::exchange(farewell.shown, true))
            for (const Popup popup : {Popup::playerOff, Popup::playerOn})
                showCaption(farewell, popup);
    forget([](const Farewell& farewell) { return farewell.inId != 0; });
}

bool FLOW_isPredecessorShown(PlayerRef substitute)
{
    return std::ranges::any_of(farewells(), [&](const Farewell& farewell)
                               { return farewell.player == substitute && farewell.inId == substitute->id; });
}

bool FLOW_stepNextFarewell(const StepCall&)
{
    const auto next = std::ranges::find(farewells(), false, &Farewell::shown);
    if (next != farewells().end())
        match().flow.substituted = next->player;
    return true;
}

bool FLOW_stepFarewellCaption(const StepCall&)
{
    const auto next = std::ranges::find(farewells(), false, &Farewell::shown);
    if (next == farewells().end())
        return true;
    next->shown = true;
    for (const Popup popup : {Popup::playerOff, Popup::playerOn})
        showCaption(*next, popup);
    return true;
}

bool FLOW_stepEndFarewell(const StepCall&)
{
    forget([](const Farewell& farewell) { return farewell.shown && farewell.inId != 0; });
    return true;
}
