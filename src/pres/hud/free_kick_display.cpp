// The handler of the free-kick display: the three-press meter, the ball with the point of contact, and the
// mark on the goal.

#include "match/core/match.h"
#include "match/restarts/kick_displays.h"
#include "pres/hud/hud.h"
#include "render/frame/projection.h"

namespace
{

enum class FreeKickPart
{
    sweetZone = 1,
    movingCursor = 2,
    accuracyCursor = 3,
    contactRow = 7,
    contactColumn = 8,
    contactRing = 9,
    contactDot = 10,
    homeTarget = 11,
    awayTarget = 13,
    gloss = 14,
    frame = 15,
    safePower = 16,
    power = 17,
    dangerZone = 18,
    sweetGlow = 20,
    sweetStart = 21,
    sweetEnd = 22,
    sweetRim = 23,
    sweetCore = 24,
    accuracyTip = 30,
    unused = 31,
    ball = 50
};

// Sizes that some primitives give to those that are drawn after them.
struct FreeKickMeasures
{
    float ballHalfWidth = 0, ballHalfHeight = 0;
    float frameX = 0, frameWidth = 0, barWidth = 0;
    float sweetWidthInFile = 0, cursorWidth = 0;
};
FreeKickMeasures g_freeKickMeasures;

void handleMeter(HudItem& item, const FreeKickAim& aim)
{
    using enum FreeKickPart;
    constexpr float kLeastDanger = 0.03f, kSweetShift = -9;
    FreeKickMeasures& noted = g_freeKickMeasures;
    const float danger = std::max(kLeastDanger, 1 - aim.targetPower / 100);
    const float sweetFrom = aim.lowMark / 100 * noted.barWidth + kSweetShift;
    const float sweetWidth = aim.sweetWidth / 100 * noted.barWidth;
    const float cursor = noted.frameX + (aim.power / 100 - 0.5f) * noted.frameWidth;
    const bool falling = aim.phase == MeterPhase::falling, done = aim.phase == MeterPhase::done;
    switch (FreeKickPart(item.id))
    {
    case frame:
        noted.frameX = item.x;
        noted.frameWidth = item.width;
        break;
    case safePower:
        noted.barWidth = item.width;
        item.scaleX = std::min(aim.lockedPower / 100, 1 - danger);
        break;
    case power:
        item.scaleX = aim.lockedPower / 100;
        break;
    case dangerZone:
        item.scaleX = danger;
        item.flags |= kHudFromFarEdge;
        break;
    case sweetZone:
        noted.sweetWidthInFile = std::exchange(item.width, sweetWidth);
        item.x += sweetFrom;
        break;
    case sweetGlow:
    case sweetCore:
        item.width = sweetWidth;
        item.x += sweetFrom;
        item.showIf(falling || done);
        break;
    case sweetRim:
        item.width += sweetWidth - noted.sweetWidthInFile;
        item.x += sweetFrom;
        break;
    case movingCursor:
        noted.cursorWidth = item.width;
        item.x = cursor - item.width / 2;
        item.showIf(aim.phase == MeterPhase::rising || falling);
        break;
    case accuracyCursor:
    case accuracyTip:
        item.x = cursor + (noted.cursorWidth - item.width) / 2;
        item.showIf(falling || done);
        break;
    case gloss:
        item.scaleY = 0.2f;
        break;
    case sweetStart:
    case sweetEnd:
    case unused:
        item.showIf(false);
        break;
    default:
        break;
    }
}

void handleContactPoint(HudItem& item, const FreeKickAim& aim)
{
    using enum FreeKickPart;
    FreeKickMeasures& noted = g_freeKickMeasures;
    const float dx = aim.curlX / 100 * noted.ballHalfWidth, dy = aim.curlY / 100 * noted.ballHalfHeight;
    const auto chord = [](float radius, float offset)
    { return 2 * std::sqrt(std::max(radius * radius - offset * offset, 0.0f)); };
    const auto part = FreeKickPart(item.id);
    if (part == ball)
    {
        noted.ballHalfWidth = item.width / 2;
        noted.ballHalfHeight = item.height / 2;
        gHudAimBallPlace = Vector3{item.offsetX - item.x, item.offsetY - item.y, 0} * HUD_getScreen().scale;
        gHudAimBallRadius = noted.ballHalfWidth * HUD_getScreen().scale;
        item.showIf(false);
    }
    if (part == contactRow)
        item.width = chord(noted.ballHalfWidth, dy);
    if (part == contactColumn)
        item.height = chord(noted.ballHalfHeight, dx);
    if (part == contactColumn || part == contactRing || part == contactDot)
        item.x += dx;
    if (part == contactRow || part == contactRing || part == contactDot)
        item.y -= dy;
}

} // namespace

void HUD_handleFreeKick(HudItem& item)
{
    const FreeKickAim& aim = match().freeKickAim;
    item.fade(aim.opacity);
    handleMeter(item, aim);
    handleContactPoint(item, aim);
    if (const auto part = FreeKickPart(item.id);
        part == FreeKickPart::homeTarget || part == FreeKickPart::awayTarget)
    {
        const Vector4 target = SGR_projectToScreen(aim.aimPoint);
        item.offsetX = target.x / HUD_getScreen().scale;
        item.offsetY = target.y / HUD_getScreen().scale;
        item.fade(0.5f);
        item.showIf((part == FreeKickPart::awayTarget) == (aim.team == 1));
    }
}
