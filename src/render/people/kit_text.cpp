#include "render/people/kit_text.h"

#include "qvgl/font/shape_text.h"
#include "render/match/kits.h"
#include "render/match/scene_setup.h"
#include "render/people/player_module.h"
#include "render/people/team_fonts.h"
#include "render/scene/model_textures.h"
#include "system/settings.h"
#include "system/text.h"

namespace
{

// The first three are null for officials.
struct KitTextures
{
    SGRTEX::Texture *name = nullptr, *jerseyNumber = nullptr, *shortsNumber = nullptr, *blank = nullptr;
};
std::array<KitTextures, kScenePeople> s_kitTextures;

// The cloth's render method wants colours that are multiplied by their alpha. Only these give right mips.
void printOnTexture(SGRTEX::Texture* texture, const ShapeText& text)
{
    if (!texture)
        return;
    SHAPE& shape = *texture->shape;
    SHAPE_drawText(shape, text);
    constexpr int kChannelBits = 4, kChannelMask = 15;
    for (std::uint16_t& pixel : std::span(reinterpret_cast<std::uint16_t*>(SHAPE_getPixels(shape)),
                                          std::size_t(shape.width * shape.height)))
    {
        const int alpha = pixel >> 3 * kChannelBits;
        int multiplied = alpha;
        for (const int shift : {2 * kChannelBits, kChannelBits, 0})
            multiplied = multiplied << kChannelBits | (pixel >> shift & kChannelMask) * alpha / kChannelMask;
        pixel = std::uint16_t(multiplied);
    }
    SGRTEX_generateMips(shape);
}

void paintKitText(const KitTextures& textures, const ScenePlayer& person, int font)
{
    constexpr int kNameSize = 25, kNameWidthAllowance = -8, kNameHeightAllowance = -2;
    constexpr int kShortsTextureSide = 32;
    constexpr std::uint32_t kShortsJustification = 3;
    const SceneKit& kit = gMatchSetup.kit[std::size_t(person.kit)];
    const std::u16string_view number(person.jerseyText);
    printOnTexture(textures.name, {.text = RMPLAYER_shirtName(person.shortName),
                                   .font = font,
                                   .size = kNameSize,
                                   .colour = RM_getKitColour(kit.nameColour),
                                   .shrink = true,
                                   .widthAllowance = kNameWidthAllowance,
                                   .heightAllowance = kNameHeightAllowance});
    printOnTexture(textures.jerseyNumber,
                   {.text = number,
                    .font = font,
                    .size = person.nJerseyNumber < 10 ? kit.jerseyFontSize : kit.jerseyDoubleDigitFontSize,
                    .colour = RM_getKitColour(kit.numberColour),
                    .shrink = true});
    printOnTexture(textures.shortsNumber, {.text = number,
                                           .font = font,
                                           .size = kit.shortNumberFontSize,
                                           .colour = RM_getKitColour(kit.shortNumberColour),
                                           .options = kShortsJustification,
                                           .x = int(kit.shortNumberX * kShortsTextureSide),
                                           .y = int(kit.shortNumberY * kShortsTextureSide)});
}

void bindKitText(SGR::ModelSet& set, const KitTextures& textures, const ScenePlayer& person)
{
    const auto bind = [&](std::string_view code, SGRTEX::Texture* texture, bool shown)
    { SGR_setModelTexture(set, SGRTEX_code(code), shown && texture ? texture : textures.blank); };
    bind("Tnme", textures.name, person.nameOnBack[0]);
    bind("Lnme", textures.name, person.nameOnBack[1]);
    bind("bnmb", textures.jerseyNumber, person.numberOnBack);
    bind("fnmb", textures.jerseyNumber, person.numberOnFront);
    bind("lnmb", textures.shortsNumber, person.numberOnShorts[0]);
    bind("rnmb", textures.shortsNumber, person.numberOnShorts[1]);
}

} // namespace

void RMPLAYER_initKitText(SGR::ModelSet& set, int index, const ScenePlayer& person)
{
    constexpr TextureCode kBlank = SGRTEX_code("blnk");
    KitTextures& textures = s_kitTextures[index] = {};
    SGRTEX::TextureSet* const holder = SGSM_findTextureSetWith(set, kBlank);
    if (!holder)
        return;
    textures.blank = SGRTEX_getTexture(*holder, kBlank);
    bindKitText(set, textures, person);
    if (person.side == kOfficialsSide)
        return;
    const bool mips = !VAR_getint("PLAYER_MIPMAP_NAMES_DISABLED");
    textures.name = SGRTEX_createTextTexture(*holder, 128, 32, mips);
    textures.jerseyNumber = SGRTEX_createTextTexture(*holder, 64, 64, mips);
    textures.shortsNumber = SGRTEX_createTextTexture(*holder, 32, 32, mips);
}

void RMPLAYER_updateKitTextWithFont(int index, const ScenePlayer& person, int font)
{
    SGR::ModelSet* const set = RMPLAYER_getModelSet(index);
    if (!set)
        return;
    const KitTextures& textures = s_kitTextures[index];
    if (person.side != kOfficialsSide)
        paintKitText(textures, person, font == kTeamFont ? RMPLAYER_getTeamFont(person.side) : font);
    bindKitText(*set, textures, person);
}

void RMPLAYER_updateAllKitText()
{
    for (int index = 0; index < kScenePeople; ++index)
        RMPLAYER_updateKitTextWithFont(index, gMatchSetup.player[index], kTeamFont);
}

void RMPLAYER_refreshPlayerText(int index)
{
    constexpr TextureCode kKitPage = SGRTEX_code("tp00");
    SGR::ModelSet* const set = index >= 0 && index < kScenePeople ? RMPLAYER_getModelSet(index) : nullptr;
    const SGRTEX::TextureSet* const holder = set ? SGSM_findTextureSetWith(*set, kKitPage) : nullptr;
    if (!holder)
        return;
    RMPLAYER_updateKitTextWithFont(index, gMatchSetup.player[index], kTeamFont);
    SGR_setModelTexture(*set, kKitPage, SGRTEX_getTexture(*holder, kKitPage));
}

std::u16string RMPLAYER_shirtName(std::string_view name)
{
    std::u16string capitals = System::VornString::toWide(name);
    if (capitals.find(u' ') == 1)
        capitals.erase(0, 2);
    for (char16_t& character : capitals)
    {
        char setting[sizeof "TOUPPER/FFFF"];
        std::snprintf(setting, sizeof setting, "TOUPPER/%04X", unsigned(character));
        if (VAR_exists(setting))
            character = char16_t(VAR_getint(setting));
        else if (character >= u'a' && character <= u'z')
            character = char16_t(System::upperCase(char(character)));
    }
    return capitals;
}
