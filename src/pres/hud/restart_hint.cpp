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

// Returns the top of a hint's plate.
float findHintTop(HintPlace place)
{
    constexpr float kBelowScore = 80;           // leaves room for the notice between them
    constexpr float kAboveBottom = 130;         // clear of name bars, gauges and the free kick's panel
    constexpr float kAboveBottomBelowList = 84; // clear of the list of set plays
    switch (place)
    {
    case HintPlace::high:
        return kBelowScore;
    case HintPlace::low:
        return HUD_getScreen().height - kAboveBottomBelowList;
    default:
        return HUD_getScreen().height - kAboveBottom;
    }
}

bool isRestartSetUp()
{
    return match().state.playState <= PlayState::shootoutKick && !MATCH_hooks.cutScenes.isPlaying();
}

// Tells whether a restart's hint or gauge is on the screen, or may come soon.
bool isRoomKeptForHint()
{
    const bool peoplePlay = match().teams[0].humanControllers || match().teams[1].humanControllers;
    const bool isRefereeBusy = match().state.flags & kMatchRefereeBusy;
    return peoplePlay && ((isRestartSetUp() && !isRefereeBusy) || !findShownHint().text.empty());
}

// Returns the part of the picture that holds the player who is about to take a restart, the mark over his
// head and the ball. Empty if there is no restart.
HudBox findTaker()
{
    const PlayerRef taker = match().state.restartPlayer;
    if (!taker || !isRestartSetUp())
        return {};
    const float markHeight = HUD_getScreen().height / 16;
    const ScenePlayer& person = RM_getPersonOfActor(AIMSG_playerSlot(*taker));
    const HudPoint feet = HUD_project(person.position), head = HUD_project(HUD_findTopOfHead(person)),
                   ball = HUD_project(gMatchSetup.ball.position);
    const float halfWidth = (feet.y - head.y) / 4;
    const float left = std::min(feet.x, ball.x) - halfWidth, right = std::max(feet.x, ball.x) + halfWidth,
                top = std::min(head.y - markHeight, ball.y), bottom = std::max(feet.y, ball.y);
    return {left, top, right - left, bottom - top};
}

bool overlap(const HudBox& a, const HudBox& b)
{
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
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

float HUD_findPopupTop(const HudBox& usual)
{
    constexpr float kGap = 6;
    HudBox popup = usual;
    const auto standAbove = [&](float top) { popup.y = std::min(popup.y, top - kGap - popup.height); };
    if (isRoomKeptForHint())
        standAbove(findHintTop(HintPlace::middle));
    // In a narrow picture the list of set plays reaches below the popup.
    if (const HudBox list = HUD_findPlate(HudElementId::setPlaysLeft);
        findShownHint().place == HintPlace::low && popup.x < list.x + list.width)
        standAbove(list.y);

    const HudBox taker = findTaker(), score = HUD_findPlate(HudElementId::clock);
    if (!overlap(popup, taker))
        return popup.y;
    const float belowScore = score.y + score.height;
    // The players among whom a corner's taker chooses stand at the top, and nobody between them and him.
    if (match().state.playState == PlayState::cornerKick)
        return std::max(taker.y - popup.height, belowScore);
    // A high hint may still come while the popup is there.
    const PlayerRef player = match().state.restartPlayer;
    const std::optional<RestartHint> hint =
        HUD_findLocalController(player) ? findTakersHint(*player) : std::nullopt;
    return hint && hint->place == HintPlace::high
               ? findHintTop(HintPlace::high) + HUD_findPlate(HudElementId::notice).height + kGap
               : belowScore;
}

void HUD_drawRestartHint()
{
    const ShownHint hint = findShownHint();
    const float top = findHintTop(hint.place), width = HUD_getScreen().width;
    const PlayerRef taker = match().state.restartPlayer;
    if (hint.place == HintPlace::besideTaker && taker)
    {
        const float gap = HUD_getScreen().height / 10;
        const HudPoint feet = HUD_project(RM_getPersonOfActor(AIMSG_playerSlot(*taker)).position);
        const float x = std::clamp(feet.x, 0.0f, width);
        if (feet.y > top) // on the side that has more room
            return x > width / 2 ? HUD_drawNotice(hint.text, {x - gap, top}, HudAlign::right)
                                 : HUD_drawNotice(hint.text, {x + gap, top}, HudAlign::left);
    }
    HUD_drawNotice(hint.text, {width / 2, top}, HudAlign::centre);
}
