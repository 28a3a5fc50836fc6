#include "pres/popups/popups.h"

#include "kiv/host/player.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "pres/hud/hud.h"
#include "shell/moments.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"

#include <deque>

namespace
{

struct WaitingPopup
{
    Popup popup;
    int team; // of the player whom it tells of
    FeReply text;
    int names = 1;
};
constexpr std::size_t kMostWaiting = 16;

std::deque<WaitingPopup> g_waiting;
bool g_isShowing = false;
bool g_isRead = false;    // by the movie
WaitingPopup g_current{}; // outlasts its time on the screen, because the movie may ask late

constexpr std::string_view kLevel = "_level0";

void show(WaitingPopup next)
{
    g_current = std::move(next);
    if (match().state.flags & kMatchHalted)
        return; // a menu has the level
    KivLoadMovieInto("pause/dial", kLevel);
    g_isShowing = true;
    g_isRead = false;
}

// Several players of a side who come or go together share a popup. One for each would last far into open
// play.
bool joinLast(Popup popup, const PopupSubject& subject)
{
    constexpr int kMostNames = 3;
    WaitingPopup* const last = !g_waiting.empty()         ? &g_waiting.back()
                               : g_isShowing && !g_isRead ? &g_current
                                                          : nullptr;
    if ((popup != Popup::playerOff && popup != Popup::playerOn) || !last || last->popup != popup ||
        last->team != subject.team || last->names == kMostNames)
        return false;
    FEREPLY_addString(last->text, "name" + std::to_string(++last->names),
                      TEAMSHEET_findById(subject.team, subject.playerId).displayName);
    return true;
}

// Tells whether the picture shows what the popup tells of, so that it can't wait.
bool isUrgent(Popup popup)
{
    return popup == Popup::goal || popup == Popup::card;
}

// The movie tells where on its stage the popup usually lies, and the reply is the top that it needs at
// present.
FeReply findRoom(const FeArgs& arguments)
{
    // In the middle of the picture, and as high (where that is at least 4:3)
    constexpr float kStageWidth = 640, kStageHeight = 480;
    const HudScreen& screen = HUD_getScreen();
    const float scale = screen.height / kStageHeight;
    const auto length = [&](std::string_view name) { return scale * float(FEARGS_getInt(arguments, name)); };
    const HudBox usual{screen.width / 2 - scale * kStageWidth / 2 + length("x"), length("y"), length("width"),
                       length("height")};
    return FEREPLY_withInt("top", int(std::lround(HUD_findPopupTop(usual) / scale)));
}

const DataHandler kPopupRoom("data_popup_room", findRoom);
const DataHandler kPopupText("data_popup",
                             [](const FeArgs&)
                             {
                                 g_isRead = true;
                                 return g_current.text;
                             });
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
    g_current = {};
    MATCH_hooks.popups = {};
}

void POPUP_enqueue(Popup popup, const PopupSubject& subject)
{
    if (!VAR_getint("OPTIONS/VISUALINDICATORS") || joinLast(popup, subject))
        return;
    WaitingPopup next{popup, subject.team, POPUP_buildText(popup, subject)};
    if (next.text.empty())
        return;
    if (popup == Popup::finalScore) // nobody cares for the last substitutions any more
        POPUP_reset();
    FEREPLY_addString(next.text, "side3", "pause/cup");
    FEREPLY_addString(next.text, "title2", TEAMSHEET_store().competitionName);
    if (!g_isShowing)
        return show(std::move(next));
    if (g_waiting.size() >= kMostWaiting)
        return;
    if (!isUrgent(popup))
        return g_waiting.push_back(std::move(next));
    g_waiting.push_front(g_current); // it is shown once more afterwards
    g_waiting.push_front(std::move(next));
    POPUP_closeCurrent();
}

void POPUP_closeCurrent()
{
    if (std::exchange(g_isShowing, false))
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
    return g_isShowing;
}
