#include "pres/hud/hud.h"

#include "file/loader.h"
#include "input/frame.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "render/format/binding_table.h"
#include "render/frame/frame_timer.h"
#include "render/frame/projection.h"
#include "render/frame/text_cache.h"
#include "render/match/presentation_switches.h"
#include "render/scene/model_set.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

constexpr std::size_t kMostHudQuads = 440;

struct Hud
{
    HudLayout layout;
    HudScreen screen;
    SpriteArray quads, slowMark;
    HudTextAtlas texts;
    float pointSize = 0;
    bool showsSlowMark = false;
};
Hud g_hud;

HudBox onScreen(HudBox box)
{
    const float scale = g_hud.screen.scale;
    return {box.x * scale, box.y * scale, box.width * scale, box.height * scale};
}

// Returns the quad's box in the HUD's pixels.
HudBox boxOf(const HudItem& item)
{
    HudBox box{item.offsetX + item.x - item.width / 2, item.offsetY - item.y - item.height / 2,
               item.width * item.scaleX, item.height * item.scaleY};
    if (item.flags & kHudFromFarEdge)
    {
        box.x += item.width - box.width;
        box.y += item.height - box.height;
    }
    return box;
}

void queueText(const HudItem& item, HudBox box)
{
    std::uint32_t colour = 0;
    for (const int channel : {3, 0, 1, 2})
        colour = colour << 8 | std::uint8_t(std::lround(item.textColour[channel] * 255));
    TEXTATLAS_queue(g_hud.texts, item.text, box, item.align, colour);
}

void queueQuad(const HudItem& item, HudBox box)
{
    const bool mirrorX = item.flags & kHudMirrorX, mirrorY = item.flags & kHudMirrorY;
    QuadCorners<std::uint32_t> colours;
    for (std::size_t corner = 0; corner < colours.size(); corner++)
        colours[corner] =
            std::rotr(item.colours[corner ^ std::size_t(mirrorX) ^ std::size_t(mirrorY) << 1], 8);
    if (!item.centred)
    {
        // Whole pixels keep the edges of neighbouring plates together.
        const float right = std::round(box.x + box.width), bottom = std::round(box.y + box.height);
        box.x = std::round(box.x);
        box.y = std::round(box.y);
        box.width = std::max(right - box.x, 1.0f);
        box.height = std::max(bottom - box.y, 1.0f);
    }
    RMDA_addSprite(g_hud.quads,
                   {std::size_t(item.textureIndex), box.x, box.y, box.width, box.height, item.centred != 0,
                    item.rotation, mirrorX, mirrorY},
                   colours);
}

void drawSlowMark()
{
    constexpr float kSlowRate = 30, kSize = 50;
    if (!g_hud.showsSlowMark || SGR_getFramesPerSecond() >= kSlowRate)
        return;
    RMDA_begin(g_hud.slowMark);
    RMDA_addFlatSprite(
        g_hud.slowMark,
        {0, (float(SGR_getScreenWidth()) - kSize) / 2, float(RM_getSafeFrame().y), kSize, kSize}, 0xFFFFFFFF);
    RMDA_endScreen(g_hud.slowMark);
}

void loadLayout()
{
    auto& loader = System::AsynchLoader::get();
    std::size_t size = 0;
    void* const file = loader.loadNow("Effects", kHudFile, &size);
    if (!file)
        return PRINT_message("RMINDICATOR_init - %s is missing\n", kHudFile);
    g_hud.layout = HUD_onFileLoaded({static_cast<std::byte*>(file), size});
    loader.release(file);
}

// Fits the layout and the letters to the screen's size. Rendering the letters takes longer than a frame may,
// so it is done while the match loads.
void fitToScreen()
{
    g_hud.screen = HUD_measureScreen(SGR_getScreenWidth(), SGR_getScreenHeight(), RM_getSafeFrame());
    const int formerSize = g_hud.texts.pixelSize;
    TEXTATLAS_setSize(g_hud.texts, int(std::lround(g_hud.pointSize * g_hud.screen.scale)));
    if (g_hud.texts.pixelSize != formerSize)
        for (int record = 0; record < std::ssize(match().players); record++)
            HUD_refreshPlayerName(record);
}

void RMINDICATOR_init(SGR::ModelSet& set, void*)
{
    constexpr int kDefaultPointSize = 14;
    constexpr TextureCode kSlowSprite[] = {SGRTEX_code("slow")};
    if (set.textureSets.empty())
        return;
    SGRTEX::TextureSet& textures = *set.textureSets[0];
    const int pointSize = VAR_getint("HUD_PTSIZE");
    g_hud.pointSize = float(pointSize ? pointSize : kDefaultPointSize);
    g_hud.showsSlowMark = VAR_getint("DEBUG_SLOW_FRAME_INDICATOR_ENABLE");
    loadLayout();
    HUD_initElements();
    RMDA_createArrays(SGRTEX_getTexture(textures, SGRTEX_code("indc")), g_hud.quads, 2 * kMostHudQuads,
                      g_hud.layout.textureCodes);
    RMDA_createArrays(SGRTEX_getTexture(textures, SGRTEX_code("tpdb")), g_hud.slowMark, 2, kSlowSprite);
    TEXTATLAS_init(g_hud.texts, textures);
    fitToScreen();
}

void RMINDICATOR_render(SGR::ModelSet&, void*)
{
    const ScenePresentation& shown = gMatchSetup.presentation;
    fitToScreen();
    RMDA_begin(g_hud.texts.quads);
    RMDA_begin(g_hud.quads);
    const bool isUnderMenu = match().flow.screen && !shown.replayState; // it would show through
    if (!shown.replayState && !isUnderMenu)
    {
        const bool shootout = gShootoutDisplay.shown;
        if (!shootout)
            HUD_drawElement(HudElementId::clock);
        if (shown.popupsAllowed)
            HUD_drawMessageElements();
        if (shootout)
        {
            HUD_drawElement(HudElementId::shootoutTeams);
            HUD_drawElement(HudElementId::shootoutKicks);
        }
    }
    if (!isUnderMenu)
        HUD_drawElement(HudElementId::caption);
    RMDA_endScreen(g_hud.quads);
    drawSlowMark();
    TEXTATLAS_draw(g_hud.texts);
}

void RMINDICATOR_purge(SGR::ModelSet&, void*)
{
    RMDA_freeArrays(g_hud.quads);
    RMDA_freeArrays(g_hud.slowMark);
    TEXTATLAS_destroy(g_hud.texts);
    g_hud.layout = {};
}

const SceneModule kHudModule({{"RMINDICATOR_init", RMINDICATOR_init},
                              {"RMINDICATOR_render", RMINDICATOR_render},
                              {"RMINDICATOR_purge", RMINDICATOR_purge}});

} // namespace

void HudItem::fade(float alpha)
{
    for (std::uint32_t& colour : colours)
        colour = (colour & ~0xFFu) | std::uint8_t(float(colour & 0xFF) * std::clamp(alpha, 0.0f, 1.0f));
}

void HUD_drawElement(HudElementId id, const HudCall& call)
{
    constexpr float kSmallestScale = 0.01f;
    const HudElement& element = g_hud.layout.elements[std::size_t(id)];
    const HudPoint anchor = call.place ? *call.place : HUD_placeAnchor(element.anchor, g_hud.screen);
    for (const HudPrimitive& primitive : element.primitives)
    {
        HudItem item{primitive};
        item.offsetX = anchor.x;
        item.offsetY = anchor.y;
        HUD_handlePrimitive(id, item, call);
        if (item.flags & kHudHidden || std::min(item.scaleX, item.scaleY) < kSmallestScale ||
            std::min(item.width, item.height) < 1)
            continue;
        const HudBox box = onScreen(boxOf(item));
        if (item.isText())
            queueText(item, box);
        else
            queueQuad(item, box);
        if (gHudObserver)
            gHudObserver(id, item, box);
    }
}

HudBox HUD_findPlate(HudElementId id)
{
    const HudElement& element = g_hud.layout.elements[std::size_t(id)];
    if (element.primitives.empty())
        return {};
    HudItem plate{element.primitives.front()};
    const HudPoint anchor = HUD_placeAnchor(element.anchor, g_hud.screen);
    plate.offsetX = anchor.x;
    plate.offsetY = anchor.y;
    return boxOf(plate);
}

void HUD_drawNotice(std::string_view text, HudPoint place, HudAlign align)
{
    constexpr float kFromEdge = 24; // how far texts keep from the sides of the picture
    if (text.empty())
        return;
    const float left = align == HudAlign::left ? place.x : kFromEdge;
    const float right = align == HudAlign::right ? place.x : g_hud.screen.width - kFromEdge;
    const float width =
        std::min(float(TEXTATLAS_measure(g_hud.texts, text)) / g_hud.screen.scale, right - left);
    HudPoint start{left, place.y};
    if (align == HudAlign::right)
        start.x = right - width;
    else if (align == HudAlign::centre)
        start.x = place.x - width / 2;
    HUD_drawElement(HudElementId::notice, {.p1 = width, .text = text, .place = start});
}

void HUD_refreshPlayerName(int record)
{
    TEXTATLAS_build(g_hud.texts, gMatchSetup.player[record].shortName);
}

const HudScreen& HUD_getScreen()
{
    return g_hud.screen;
}

HudPoint HUD_project(Vector3 point)
{
    const Vector4 pixel = SGR_projectToScreen(point);
    return {pixel.x / g_hud.screen.scale, pixel.y / g_hud.screen.scale};
}

Vector3 HUD_findTopOfHead(const ScenePlayer& player)
{
    constexpr float kUnitsPerCentimetre = 0.57f; // a little more than the scale of the pitch
    return player.position + Vector3{0, kUnitsPerCentimetre * float(player.centimetres), 0};
}

bool HUD_isLocalPlayer(int playerSlot)
{
    if (playerSlot < 0)
        return true;
    const MatchTeam& team = match().teams[playerSlot / MatchTeam::kPlayers];
    if (!MATCH_hooks.link.isActive())
        return team.humanControllers > 0;
    const auto own =
        std::span(match().controllers)
            .subspan(std::size_t(MATCH_hooks.link.localMachine() * kPadsOfMachine), kPadsOfMachine);
    return std::ranges::any_of(own, [&](const MatchController& controller)
                               { return controller.player && controller.player->team->index == team.index; });
}
