/*
 * Works out in each frame what may be shown over the match, and hands the result on through
 * gMatchSetup.presentation and gShootoutDisplay. RM_updatePresentation first decides whether play
 * is interrupted, then uses that one answer to filter the AI's messages and to set the HUD's
 * switches. The switches build on each other: the time needs the score, and the score needs the
 * popups. The shoot-out has a display of its own, during which the ordinary score is off.
 * RM_controllerColour stands apart and keeps no state.
 */
#include "render/match/presentation_switches.h"

#include "ai/team/messages.h"
#include "input/sides.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow.h"
#include "match/flow/flow_state.h"
#include "render/match/picture.h"
#include "render/scene/match_setup.h"
#include "shell/clock.h"
#include "system/settings.h"

namespace
{

bool isPresentationSuppressed()
{
    // The range test relies on the order of PlayState: everything from throwIn to shootoutKick
    // counts as play. A stored replay suppresses as well.
    const PlayState state = match().state.playState;
    const bool playing =
        state == PlayState::open || (state >= PlayState::throwIn && state <= PlayState::shootoutKick);
    return !playing || MATCH_hooks.cutScenes.isPlaying() || gPicture.replay || CLOCK_isPaused();
}

bool arePlayerMarkersHidden()
{
    const MatchState& state = match().state;
    // A busy referee hides the markers, except at a kick of the shoot-out.
    return !FLOW_isPlayShown() ||
           ((state.flags & kMatchRefereeBusy) && state.playState != PlayState::shootoutKick);
}

void hideMessages(bool suppressed)
{
    constexpr auto kLastPlayerMarker = AiMessageType(5);
    constexpr auto kFirstStarAbility = AiMessageType(13), kLastStarAbility = AiMessageType(18);
    const bool markersHidden = arePlayerMarkersHidden();
    const bool runsHidden = suppressed || !VAR_getint("OPTIONS/RUNINDICATORS");
    const bool starsHidden = suppressed || !VAR_getint("OPTIONS/STARABILITIES");
    // The types are compared as ranges, so their numbering matters. With star abilities switched
    // off, type 14 is hidden, while a type above 18 is kept. The aim point ignores suppression and
    // gives way only to a replay.
    const auto isHidden = [&](AiMessageType type)
    {
        if (type == AiMessageType::aimLine)
            return runsHidden;
        if (type >= AiMessageType::controlled && type <= kLastPlayerMarker)
            return markersHidden;
        if (type == AiMessageType::aimPoint)
            return gPicture.replay.has_value();
        return starsHidden && type >= kFirstStarAbility && type <= kLastStarAbility;
    };
    // The search must begin at the first message. It ends when nextActive returns null, and a
    // message is hidden by marking it as handled.
    AIMSG_rewind();
    while (AiMessage* const message = AIMSG_nextActive())
        if (isHidden(message->type))
            AIMSG_markHandled(*message);
}

void updateShootoutDisplay()
{
    const MatchState& state = match().state;
    // Cleared each time, so that nothing of a shoot-out stays once the clock is in another period.
    gShootoutDisplay = {};
    if (state.clock.kind != PeriodKind::shootout)
        return;
    gShootoutDisplay.shown =
        state.playState == PlayState::afterGoal ||
        (state.playState >= PlayState::shootoutKick && state.playState <= PlayState::stoppage);
    gShootoutDisplay.goals = match().shootout.goals;
    gShootoutDisplay.marks = match().shootout.marks;
    // Works on the copy: the display does not tell the next kick from later ones, while the match
    // keeps its own marks.
    for (auto& marks : gShootoutDisplay.marks)
        std::ranges::replace(marks, KickMark::next, KickMark::notTaken);
}

} // namespace

void RM_updatePresentation()
{
    const Match& live = match();
    ScenePresentation& shown = gMatchSetup.presentation;
    const bool suppressed = isPresentationSuppressed();
    hideMessages(suppressed);

    shown.popupsAllowed = VAR_getint("OPTIONS/VISUALINDICATORS");
    shown.scoreShown = shown.popupsAllowed && !suppressed && live.state.gameMode != GameMode::attract &&
                       !live.state.isPractice() && !live.flow.highlightPlays &&
                       live.state.clock.kind != PeriodKind::shootout && gMatchSetup.allplayers.setUpComplete;
    shown.timeShown = shown.scoreShown && VAR_getint("OPTIONS/TIMEDISPLAY");
    shown.indicatorsAllowed = !suppressed;
    shown.replayState = live.flow.highlightPlays;

    const MatchTime time = STATS_getMatchClock();
    shown.elapsedSeconds = time.seconds;
    shown.stoppageSeconds = time.added;
    for (std::size_t side = 0; side < 2; ++side)
        shown.teams[side].goals = live.statistics.teams[side].goals;
    updateShootoutDisplay();
}

int RM_controllerColour(int controller)
{
    constexpr int kNeutralColour = 1;
    constexpr int kColours[] = {6, 9, 7, 11, 8, 3, 5, 2};
    int slot = controller;
    // In a linked match the quotient is the machine and the remainder its pad. A pad of another
    // machine becomes -1, which the unsigned comparison below turns into the neutral colour.
    // Without a link, controller 2 gets colour 7, and controller 8, past the table, gets 1.
    if (MATCH_hooks.link.isActive())
        slot =
            controller / kPadsOfMachine == MATCH_hooks.link.localMachine() ? controller % kPadsOfMachine : -1;
    return std::size_t(slot) < std::size(kColours) ? kColours[slot] : kNeutralColour;
}
