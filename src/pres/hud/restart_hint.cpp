#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/team/messages.h"
#include "db/texts.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/restarts/kick_displays.h"
#include "pres/hud/button_names.h"
#include "pres/hud/hud.h"
#include "render/frame/projection.h"
#include "render/match/scene_update.h"
#include "shell/clock.h"

namespace
{

constexpr float kAboveBottom = 132; // where hints stand: clear of name bars, gauges and the free kick's panel
constexpr float kBelowClock = 84;   // where the high ones stand

enum class HintPlace
{
    middle,
    low,        // below the list of set plays, where no name bar is then
    high,       // over the stand: the taker is in front of the camera, and a long hint doesn't fit beside him
    besideTaker // if he is in front of the camera
};

struct RestartHint
{
    TextId text;
    bool waits = true; // until the person has had time to begin by himself
    HintPlace place = HintPlace::middle;
};

std::optional<RestartHint> hintIf(bool needed, int text, bool waits = true)
{
    return needed ? std::optional(RestartHint{{text}, waits}) : std::nullopt;
}

std::optional<RestartHint> findFreeKickHint()
{
    switch (match().freeKickAim.phase)
    {
    case MeterPhase::aiming:
        return {{TextId{90000014}}};
    case MeterPhase::rising:
        return {{TextId{90000015}, false}};
    case MeterPhase::falling:
        return {{TextId{90000016}, false}};
    default:
        return {};
    }
}

std::optional<RestartHint> findTakersHint(const MatchPlayer& taker)
{
    switch (taker.task)
    {
    case Task::kickOff:
    case Task::kickOffPartner:
        return {{TextId{90000010}}};
    case Task::throwIn:
        return {{TextId{90000011}, true, HintPlace::besideTaker}};
    case Task::shortFreeKick:
        return {{TextId{90000012}, true, HintPlace::high}};
    case Task::penaltyKick:
    case Task::shootoutKick:
        return hintIf(match().state.restartWaiting, 90000013);
    case Task::freeKickTaker:
        return findFreeKickHint();
    case Task::setPieceReceiver:
        if (!SETPIECE_isChoosingReceiver())
            return {};
        return {{TextId{90000017}, true, HintPlace::besideTaker}};
    default:
        return {};
    }
}

std::optional<RestartHint> findHint(MatchPlayer& player)
{
    const MatchState& state = match().state;
    if (AIMSG_hasMessage(AIMSG_playerSlot(AIMSG_addresseeOf(*player.team)), AiMessageType::setPlayChoice1))
        return {{TextId{90000023}, false, HintPlace::low}};
    if (state.flags & kMatchRefereeBusy || MATCH_hooks.cutScenes.isPlaying())
        return {};
    const bool penalty =
        state.playState == PlayState::penaltyKick || state.playState == PlayState::shootoutKick;
    if (player.task == Task::setPlayRun && SETPIECE_runOf(player).engaged && !SETPIECE_runOf(player).decided)
        return {{TextId{90000018}, false}};
    if (state.playState == PlayState::open)
        return {};
    if (player.team->index == state.restartTeam)
        return findTakersHint(player);
    return hintIf(penalty && player.isKeeper(), 90000019, false);
}

struct ShownHint
{
    std::string text;
    HintPlace place = HintPlace::middle;
};

ShownHint findShownHint()
{
    constexpr int kHesitation = 120, kKeyboard = 0;
    constexpr TextId kArrowKeys{90000020}, kStick{90000021};
    const MatchState& state = match().state;
    if (CLOCK_isPaused())
        return {};
    ShownHint shown;
    for (const MatchController& controller : match().controllers)
    {
        const std::optional<int> device = HUD_findLocalController(controller.player);
        const std::optional<RestartHint> hint = device ? findHint(*controller.player) : std::nullopt;
        if (!hint || (hint->waits && state.clock.frame - state.playStateFrame < kHesitation))
            continue;
        // Between two people, everybody waits for the one who takes the kick.
        const bool takesKick = controller.player->team->index == state.restartTeam;
        if (!shown.text.empty() && !takesKick)
            continue;
        const auto name = [&](Button::Mask button) { return HUD_nameButton(*device, button); };
        shown = {
            FEFMT_lang<std::string_view, std::string_view, std::string_view, std::string_view,
                       std::string_view>(hint->text, name(Button::cross), name(Button::circle),
                                         name(Button::square), name(Button::triangle),
                                         DB::GetLocalizedText(*device == kKeyboard ? kArrowKeys : kStick)),
            hint->place};
        if (takesKick)
            break;
    }
    return shown;
}

// Tells whether a popup in the lower third would hide the player who is about to take the restart, or his
// ball.
bool isTakerBehindPopups()
{
    constexpr float kPopupTop = 0.67f, kPopupLeft = 0.22f; // as shares of the picture
    const PlayerRef taker = match().state.restartPlayer;
    if (!taker)
        return false;
    const HudScreen& screen = HUD_getScreen();
    const Vector4 feet = SGR_projectToScreen(RM_getPersonOfActor(AIMSG_playerSlot(*taker)).position);
    const float x = feet.x / screen.scale / screen.width, y = feet.y / screen.scale / screen.height;
    return y > kPopupTop && x > kPopupLeft && x < 1 - kPopupLeft;
}

} // namespace

std::string HUD_findRestartHint()
{
    return findShownHint().text;
}

std::string HUD_findSkipHint()
{
    constexpr int kKeyboard = 0, kShownFrames = 600;
    constexpr TextId kSkip{90000022};
    const MatchState& state = match().state;
    if (MATCH_hooks.cutScenes.state() != CutSceneState::playing || state.gameMode == GameMode::attract ||
        state.clock.period > kFirstHalf || state.clock.frame >= kShownFrames)
        return {};
    int device = kKeyboard;
    for (const MatchController& controller : match().controllers)
        if (const std::optional<int> local = HUD_findLocalController(controller.player))
            device = *local;
    return FEFMT_lang<std::string_view>(kSkip, HUD_nameButton(device, Button::start));
}

float HUD_findRoomAboveHints()
{
    constexpr float kGap = 10, kBelowHighHint = kBelowClock + 36, kHighest = 60, kPopupHeight = 0.13f;
    const MatchState& state = match().state;
    const float height = HUD_getScreen().height;
    const ShownHint hint = findShownHint();
    const bool isPlayed =
        std::ranges::any_of(match().teams, [](const MatchTeam& team) { return team.humanControllers > 0; });
    const bool isRestart = state.playState <= PlayState::shootoutKick && !MATCH_hooks.cutScenes.isPlaying();
    // Above a corner's taker stand those among whom he chooses.
    if (isRestart && state.playState != PlayState::cornerKick && isTakerBehindPopups())
        return (hint.place == HintPlace::high ? kBelowHighHint : kHighest) / height + kPopupHeight;
    return isPlayed && ((isRestart && !(state.flags & kMatchRefereeBusy)) || !hint.text.empty())
               ? 1 - (kAboveBottom + kGap) / height
               : 1;
}

void HUD_drawRestartHint()
{
    constexpr float kLowAboveBottom = 80;
    const HudScreen& screen = HUD_getScreen();
    const ShownHint hint = findShownHint();
    const float top = hint.place == HintPlace::high  ? kBelowClock
                      : hint.place == HintPlace::low ? screen.height - kLowAboveBottom
                                                     : screen.height - kAboveBottom;
    const PlayerRef taker = match().state.restartPlayer;
    if (hint.place == HintPlace::besideTaker && taker)
    {
        constexpr float kRightPart = 0.6f;
        const float gap = screen.height / 10;
        const Vector4 feet = SGR_projectToScreen(RM_getPersonOfActor(AIMSG_playerSlot(*taker)).position);
        const float x = std::clamp(feet.x / screen.scale, 0.0f, screen.width);
        if (feet.y / screen.scale > top)
            return x > kRightPart * screen.width ? HUD_drawNotice(hint.text, {x - gap, top}, HudAlign::right)
                                                 : HUD_drawNotice(hint.text, {x + gap, top}, HudAlign::left);
    }
    HUD_drawNotice(hint.text, {screen.width / 2, top}, HudAlign::centre);
}
