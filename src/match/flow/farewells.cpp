#include "match/flow/farewells.h"

#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/screens.h"

static std::span<Farewell> farewells()
{
    return std::span(match().flow.farewells).first(std::size_t(match().flow.farewellCount));
}

static Farewell* findByScene(Farewell::Scene scene)
{
    const auto found = std::ranges::find(farewells(), scene, &Farewell::scene);
    return found == farewells().end() ? nullptr : &*found;
}

static void captionLeaving(const Farewell& farewell)
{
    FLOW_showPopup(Popup::playerOff, {farewell.player->team->index, farewell.outId});
}

static void captionSubstitutes()
{
    FLOW_showHeldCaptions(); // first, so that all substitutes share a popup
    for (const Farewell& farewell : farewells())
        if (farewell.inId)
            FLOW_showPopup(Popup::playerOn, {farewell.player->team->index, farewell.inId});
}

void FLOW_noteFarewell(PlayerRef leaving)
{
    FlowState& flow = match().flow;
    if (flow.farewellCount < std::ssize(flow.farewells))
        flow.farewells[flow.farewellCount++] = {.player = leaving, .outId = leaving->id};
}

void FLOW_captionSubstitution(const LineUpEvent& change)
{
    const auto noted = std::ranges::find_if(farewells(),
                                            [&](const Farewell& farewell)
                                            {
                                                return farewell.player->team->index == change.team &&
                                                       farewell.outId == change.outId &&
                                                       farewell.scene == Farewell::Scene::due;
                                            });
    if (noted != farewells().end())
    {
        noted->inId = change.inId;
        return;
    }
    FlowState& flow = match().flow;
    if (flow.heldCaptionCount < std::ssize(flow.heldCaptions))
        flow.heldCaptions[flow.heldCaptionCount++] = {change.team, change.outId, change.inId};
}

void FLOW_showHeldCaptions()
{
    FlowState& flow = match().flow;
    const auto held =
        std::span(flow.heldCaptions).first(std::size_t(std::exchange(flow.heldCaptionCount, 0)));
    for (const HeldCaption& caption : held) // neighbours share a popup
        FLOW_showPopup(Popup::playerOff, {caption.team, caption.outId});
    for (const HeldCaption& caption : held)
        FLOW_showPopup(Popup::playerOn, {caption.team, caption.inId});
}

void FLOW_settleFarewells()
{
    if (findByScene(Farewell::Scene::due))
    {
        for (const Farewell& farewell : farewells())
            if (farewell.inId && farewell.scene == Farewell::Scene::due)
                captionLeaving(farewell);
        captionSubstitutes();
    }
    match().flow.farewellCount = 0;
}

bool FLOW_isPredecessorShown(PlayerRef substitute)
{
    return std::ranges::any_of(farewells(),
                               [&](const Farewell& farewell)
                               {
                                   return farewell.player == substitute && farewell.inId == substitute->id &&
                                          farewell.scene != Farewell::Scene::over;
                               });
}

bool FLOW_stepNextFarewell(const StepCall&)
{
    if (const Farewell* const next = findByScene(Farewell::Scene::due))
        match().flow.substituted = next->player;
    return true;
}

bool FLOW_stepFarewellCaption(const StepCall&)
{
    Farewell* const next = findByScene(Farewell::Scene::due);
    if (!next)
        return true;
    next->scene = Farewell::Scene::running;
    MATCH_hooks.popups.reset(); // one that still names somebody else would seem to mean him
    captionLeaving(*next);
    // Otherwise the name of his substitute would still be up in the scene of another player. Who protests
    // stays for now, and so does his substitute.
    if (next->inId && !findByScene(Farewell::Scene::due))
        captionSubstitutes();
    return true;
}

bool FLOW_stepEndFarewell(const StepCall&)
{
    Farewell* const shown = findByScene(Farewell::Scene::running);
    if (!shown)
        return true;
    shown->scene = Farewell::Scene::over;
    if (findByScene(Farewell::Scene::due))
        return true;
    if (!shown->inId) // the last scene was a protest, and the substitutes of the others still wait for their
                      // captions
        captionSubstitutes();
    match().flow.farewellCount = 0;
    return true;
}
