#include "pres/hud/field_indicators.h"

#include "ai/team/messages.h"
#include "match/core/match.h"
#include "match/restarts/kick_displays.h"
#include "pres/hud/hud.h"
#include "pres/hud/sketch_pad.h"
#include "render/format/binding_table.h"
#include "render/frame/projection.h"
#include "render/match/frame_capture.h"
#include "render/modules/field_drawing.h"
#include "render/scene/model_light.h"
#include "render/scene/stadium_lighting.h"
#include "system/angle.h"

namespace
{

const SGRTEX::Texture* g_markerTexture = nullptr;
TexRect g_markerRect;

// A distant marker is enlarged half way towards a constant size on the screen, so that it stays readable.
void drawTargetMarker(float x, float z, float radius)
{
    constexpr std::uint32_t kColour = 0xE5FFFFFF;
    std::array<float, 4> xs, ys;
    for (std::size_t corner = 0; corner < xs.size(); corner++)
    {
        const Vector4 pixel = SGR_projectToScreen(
            {x + (corner & 1 ? radius : -radius), 0, z + (corner & 2 ? radius : -radius)});
        xs[corner] = pixel.x;
        ys[corner] = pixel.y;
    }
    const float pixels =
        std::max(std::ranges::max(xs) - std::ranges::min(xs), std::ranges::max(ys) - std::ranges::min(ys)) /
        2;
    if (!(pixels > 0))
        return;
    const float size = radius * (radius / pixels + 1) / 2;
    RMDRAWONFIELD_drawSceneQuad(g_markerTexture, {x - size, z - size, 2 * size, 2 * size}, kColour, 0,
                                g_markerRect);
}

void drawLineAcross(float z)
{
    constexpr int kPieces = 10;
    constexpr float kThickness = 16;
    constexpr std::uint32_t kColour = 0x66FFC104;
    const float piece = match().pitch.width / kPieces;
    for (int i = 0; i < kPieces; i++)
        RMDRAWONFIELD_drawSceneQuad(
            nullptr, {float(i) * piece - match().pitch.halfWidth, z - kThickness / 2, piece, kThickness},
            kColour, 0, {});
}

void RMINDICATORONFIELD_init(SGR::ModelSet& set, void*)
{
    g_markerTexture =
        set.textureSets.empty() ? nullptr : SGRTEX_getTexture(*set.textureSets[0], SGRTEX_code("indi"));
    if (!g_markerTexture)
        return;
    const QuadCorners<TexCoord> corners = RMSCREENFX_getTextureUVRect(*g_markerTexture, SGRTEX_code("thrw"));
    g_markerRect = {corners[0].u, corners[3].u, corners[0].v, corners[3].v};
}

void RMINDICATORONFIELD_render(SGR::ModelSet&, void*)
{
    constexpr float kAimRadius = 64, kKickRadius = 48;
    if (!gMatchSetup.presentation.popupsOn)
        return;
    SGR_setBlendMode(BlendMode::alpha);
    SGR_setImmediateMatrix(Matrix44());
    RMDRAWONFIELD_depthWritesOff();
    const bool live = !gMatchSetup.presentation.replayState;
    AIMSG_rewind();
    while (const AiMessage* message = AIMSG_nextActive())
        if (message->type == AiMessageType::offsideLine)
            drawLineAcross(message->p1);
        else if (live && message->type == AiMessageType::aimPoint &&
                 HUD_isLocalPlayer(AIMSG_playerSlot(match().ball.possessor)))
            drawTargetMarker(message->p1, message->p2, kAimRadius);
        else if (live && message->type == AiMessageType::kickTarget && HUD_isLocalPlayer(message->playerSlot))
            drawTargetMarker(message->p1, message->p2, kKickRadius);
    RMDRAWONFIELD_endBatch();
    SGSM::gSketchPad.Draw();
}

void RMINDICATORONFIELD_cleanup(SGR::ModelSet&, void*)
{
    SGSM::gSketchPad.Reset();
}

bool isRemoteFreeKick()
{
    AIMSG_rewind();
    while (const AiMessage* message = AIMSG_nextActive())
        if (message->type == AiMessageType::freeKickAim)
            return !HUD_isLocalPlayer(message->playerSlot);
    return false;
}

const SceneModule kFieldIndicators({{"RMINDICATORONFIELD_init", RMINDICATORONFIELD_init},
                                    {"RMINDICATORONFIELD_render", RMINDICATORONFIELD_render},
                                    {"RMINDICATORONFIELD_cleanup", RMINDICATORONFIELD_cleanup}});

} // namespace

void HUD_updateBallAimMarker()
{
    constexpr float kTurnsPerPercent = 0.1f / 360;
    static float spin = 0;        // turns
    static double shownFrame = 0; // when it was drawn last
    const double frames = RM_getShownFrame() - std::exchange(shownFrame, RM_getShownFrame());
    const FreeKickAim& aim = match().freeKickAim;
    const ScenePresentation& shown = gMatchSetup.presentation;
    SceneBall& ball = gMatchSetup.ball;
    ball.bEnableHUD = aim.phase != MeterPhase::none && shown.popupsAllowed && !shown.replayState &&
                      !(match().state.flags & kMatchHalted) && !isRemoteFreeKick();
    if (!ball.bEnableHUD)
        return;
    const float scale = gHudAimBallRadius / BallState::kRadius;
    ball.transformHUD = Matrix44::Compose({scale, scale, scale}, {}, {});
    MAT4_rotatey(ball.transformHUD, spin);
    MAT4_rotatez(ball.transformHUD, MATH_atan2(aim.curlY, aim.curlX));
    MAT4_translate(ball.transformHUD, gHudAimBallPlace);
    spin = MATCHMATH_wrapTurn(spin + float(frames) * kTurnsPerPercent * std::hypot(aim.curlX, aim.curlY));
}
