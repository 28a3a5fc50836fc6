#include "pres/popups/popups.h"

#include "kiv/host/player.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "pres/hud/hud.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"

#include <deque>

namespace
{

struct WaitingPopup
{
    Popup popup;
    FeReply text;
};
constexpr std::size_t kMostWaiting = 16;

std::deque<WaitingPopup> g_waiting;
std::optional<Popup> g_current;
FeReply g_currentText; // outlasts its popup, because the movie may ask late

constexpr std::string_view kLevel = "_level0";

void show(WaitingPopup next)
{
    g_currentText = std::move(next.text);
    if (match().state.flags & kMatchHalted)
        return; // a menu has the level
    KivLoadMovieInto("pause/dial", kLevel);
    g_current = next.popup;
}

// Tells whether the picture shows what the popup tells of, so that it can't wait.
bool isUrgent(Popup popup)
{
    return popup == Popup::goal || popup == Popup::card;
}

// In thousandths of the picture's height, from the top.
const DataHandler kPopupRoom("data_popup_room", [](const FeArgs&)
                             { return FeReply(std::to_string(int(1000 * HUD_findRoomAboveHints()))); });
const DataHandler kPopupText("data_popup", [](const FeArgs&) { return g_currentText; });
const CommandHandler kClosePopup("game_popup", [](const FeArgs&) { POPUP_closeCurrent(); });

const ShellStep kEnterPopups(MatchEntry::choreography, "popups", POPUP_enterMatch);
const ShellStep kLeavePopups(MatchEnd::texts, "popups", POPUP_leaveMatch);

} // namespace

void POPUP_enterMatch()
{
    POPUP_leaveMatch();
    MATCH_hooks.popups = {.enqueue = POPUP_enqueue, .close = POPUP_closeCurrent, .reset = POPUP_reset};
}

void POPUP_leaveMatch()
{
    POPUP_reset();
    g_currentText.clear();
    MATCH_hooks.popups = {};
}

void POPUP_enqueue(Popup popup, const PopupSubject& subject)
{
    WaitingPopup next{popup, POPUP_buildText(popup, subject)};
    if (next.text.empty())
        return;
    if (popup == Popup::finalScore) // nobody cares for the last substitutions any more
        POPUP_reset();
    FEREPLY_addString(next.text, "side3", "pause/cup");
    FEREPLY_addString(next.text, "title2", TEAMSHEET_store().competitionName);
    if (!g_current)
        return show(std::move(next));
    if (g_waiting.size() >= kMostWaiting)
        return;
    if (!isUrgent(popup))
        return g_waiting.push_back(std::move(next));
    g_waiting.push_front({*g_current, g_currentText}); // it is shown once more afterwards
    g_waiting.push_front(std::move(next));
    POPUP_closeCurrent();
}

void POPUP_closeCurrent()
{
    if (std::exchange(g_current, {}))
        KivLoadMovieInto("", kLevel);
    if (g_waiting.empty())
        return;
    WaitingPopup next = std::move(g_waiting.front());
    g_waiting.pop_front();
    show(std::move(next));
}

void POPUP_reset()
{
    g_waiting.clear();
    POPUP_closeCurrent();
}

bool POPUP_isShowing()
{
    return g_current.has_value();
}
