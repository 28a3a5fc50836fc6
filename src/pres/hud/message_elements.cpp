// Turns the simulation's messages into the HUD's elements.

#include "ai/team/messages.h"
#include "match/core/match.h"
#include "match/restarts/kick_displays.h"
#include "pres/camera/camera.h"
#include "pres/hud/hud.h"
#include "render/frame/projection.h"
#include "render/frame/text_cache.h"
#include "render/match/scene_update.h"
#include "shell/state.h"
#include "system/timer.h"

namespace
{

// The panels that take the place of name bars and gauges, and the name bars that are drawn. Arrays are
// indexed by "on the right".
struct OpenPanels
{
    std::array<bool, 2> tactics{}, nameBar{};
    bool freeKick = false;
};

OpenPanels findOpenPanels()
{
    OpenPanels open;
    AIMSG_rewind();
    while (const AiMessage* message = AIMSG_nextActive())
    {
        const bool local = HUD_isLocalPlayer(message->playerSlot);
        open.tactics[0] |= local && message->type == AiMessageType::tacticsMenu1;
        open.tactics[1] |= local && message->type == AiMessageType::tacticsMenu2;
        open.freeKick |= message->type == AiMessageType::freeKickAim;
    }
    return open;
}

// Returns where the line from the screen's centre towards a point of the world meets the screen's border.
void moveToEdge(HudCall& call, Vector3 point)
{
    constexpr float kBorder = 32;
    const HudScreen& screen = HUD_getScreen();
    // The direction in the camera's own axes also holds for a point behind the camera.
    const Vector3 seen = MAT4_transformpoint(point, SGR_getViewMatrix());
    const float dx = seen.x, dy = seen.x == 0 && seen.y == 0 ? 1 : -seen.y;
    const float share = 1 / std::max(std::fabs(dx) / (screen.width / 2 - screen.safeMargin.x - kBorder),
                                     std::fabs(dy) / (screen.height / 2 - screen.safeMargin.y - kBorder));
    call.place = {screen.width / 2 + dx * share, screen.height / 2 + dy * share};
    call.edgeAngle = MATH_atan2(dy, dx);
}

// Places the call above its player's head, or at the screen's edge if he is not in the picture.
HudCall overPlayer(HudCall call, bool liftGrows)
{
    constexpr float kLift = 11, kLiftAtKickOff = 20; // pixels
    const HudScreen& screen = HUD_getScreen();
    const ScenePlayer& player = RM_getPersonOfActor(call.playerSlot);
    const Vector3 top = HUD_findTopOfHead(player);
    const HudPoint head = HUD_project(top);
    const float lift = (CAMERA_getShot() == CameraShot::kickOff ? kLiftAtKickOff : kLift) *
                       (liftGrows ? screen.height / kHudReferenceHeight : 1);
    const HudPoint at{head.x, head.y - lift};
    const bool inside = std::fabs(at.x - screen.width / 2) <= screen.width / 2 - screen.safeMargin.x &&
                        std::fabs(at.y - screen.height / 2) <= screen.height / 2 - screen.safeMargin.y;
    if (player.drawn && inside)
        call.place = at;
    else
        moveToEdge(call, top);
    return call;
}

void drawPlayerMark(HudElementId element, const HudCall& message)
{
    const std::optional<CameraShot> shot = CAMERA_getShot();
    // Nobody is steered during these shots, and the mark would hide the player's face. A scene's shot lasts
    // until the transition after the scene has covered the picture.
    if (shot == CameraShot::closeUp || shot == CameraShot::closeUpOnTrack || shot == CameraShot::cutScene)
        return;
    const HudCall call = overPlayer(message, false);
    if (!call.edgeAngle || match().state.playState != PlayState::shootoutKick)
        HUD_drawElement(element, call);
}

// P1 chooses one of `count` elements.
void drawReceiver(HudElementId first, int count, const HudCall& message)
{
    if (message.p1 >= 0 && message.p1 < float(count))
        HUD_drawElement(first + int(message.p1), overPlayer(message, true));
}

// When control passes from one player to another, both may have a message in that step. Only one bar fits.
void drawNameBar(const HudCall& call, OpenPanels& open)
{
    const MatchTeam& team = match().teams[call.playerSlot / MatchTeam::kPlayers];
    const bool right =
        match().state.playState == PlayState::shootoutKick ? team.index == 1 : team.defendedEnd == 0;
    if (!gMatchSetup.presentation.indicatorsAllowed || open.freeKick || open.tactics[right] ||
        std::exchange(open.nameBar[right], true))
        return;
    HUD_drawElement(HudElementId::nameBarLeft + right, call);
    HUD_drawElement(HudElementId::fatigueLeft + right, call);
}

void drawMessage(const AiMessage& message, OpenPanels& open)
{
    using enum AiMessageType;
    const HudCall call{message.playerSlot, message.p1, message.p2, message.p3, message.p4};
    const AiMessageType type = message.type;
    const bool hasPlayer = message.playerSlot >= 0, local = HUD_isLocalPlayer(message.playerSlot);
    if (hasPlayer && (type == controlled || type == controlledWithBall))
        drawPlayerMark(HudElementId::playerMark + (type == controlledWithBall), call);
    else if (hasPlayer && type == playerPanel)
        drawNameBar(call, open);
    else if (hasPlayer && type == blankPassChoice)
        drawReceiver(HudElementId::blankReceiver, 4, call);
    else if (!local)
        return;
    else if (hasPlayer && (type == passChoice || type == passChoiceSelected))
        drawReceiver(type == passChoice ? HudElementId::receiver : HudElementId::chosenReceiver, 3, call);
    else if (type == tacticsMenu1 || type == tacticsMenu2)
        HUD_drawElement(HudElementId::tacticsLeft + (type == tacticsMenu2), call);
    else if (type == setPlayChoice1 || type == setPlayChoice2)
        HUD_drawElement(HudElementId::setPlaysLeft + (type == setPlayChoice2), call);
    else if (type == freeKickAim && match().freeKickAim.phase != MeterPhase::none &&
             !(match().state.flags & kMatchHalted))
        HUD_drawElement(HudElementId::freeKick, call);
}

void HUD_drawModeText()
{
    constexpr float kFromCorner = 64;
    constexpr std::uint32_t kShownTicks = TIMER_getfrequency(), kPeriod = kShownTicks * 3 / 2;
    static QueryString invitation, leaving;
    const HudScreen& screen = HUD_getScreen();
    if (match().state.gameMode == GameMode::attract && TIMER_getticks() % kPeriod < kShownTicks)
    {
        RMINDICATOR_cacheText(TextId{1134}, invitation);
        HUD_drawNotice(invitation.text.data(), {screen.width - kFromCorner, kFromCorner}, HudAlign::right);
    }
    if (BE_exitReason == ExitReason::frontEnd)
    {
        RMINDICATOR_cacheText(TextId{54}, leaving);
        HUD_drawNotice(leaving.text.data(), {screen.width / 2, screen.height / 2}, HudAlign::centre);
    }
    // It stands where captions such as "Live" do otherwise; cut-scenes have none.
    constexpr float kSkipFromRight = 34, kSkipFromTop = 22;
    HUD_drawNotice(HUD_findSkipHint(), {screen.width - kSkipFromRight, kSkipFromTop}, HudAlign::right);
}

} // namespace

void HUD_drawMessageElements()
{
    OpenPanels open = findOpenPanels();
    AIMSG_rewind();
    while (const AiMessage* message = AIMSG_nextActive())
        drawMessage(*message, open);
    for (const bool right : {false, true})
        if (gMatchSetup.presentation.indicatorsAllowed && !open.tactics[right])
            HUD_drawElement(HudElementId::powerLeft + right);
    const bool peoplePlay = match().teams[0].humanControllers || match().teams[1].humanControllers;
    if (const KickCountdown& countdown = match().kickCountdown;
        peoplePlay && countdown.owner != CountdownOwner::none)
        HUD_drawElement(HudElementId::countdown + (int(countdown.owner) - 1), {.p1 = countdown.percent});
    HUD_drawModeText();
    HUD_drawRestartHint();
}
