#include "render/scene/textures.h"

#include "qvgl/shape/attachments.h"
#include "qvgl/shape/mips.h"
#include "qvgl/state/screen_grab.h"
#include "render/frame/overlays.h"
#include "render/scene/draw_arrays.h"
#include "render/scene/model_textures.h"
#include "render/scene/texture_pages.h"

namespace
{

using SGRTEX::Page;
using SGRTEX::PageLayer;
using SGRTEX::Texture;
using SGRTEX::TextureSet;

// Deques, because others hold pointers to the elements.
std::deque<Texture> s_textures;
std::deque<TextureSet> s_textureSets;
SGRTEX::Conversions s_conversions;

Texture& takeTextureRecord(TextureCode code, SHAPE& shape)
{
    const auto unused = std::ranges::find(s_textures, nullptr, &Texture::shape);
    Texture& texture = unused == s_textures.end() ? s_textures.emplace_back() : *unused;
    texture.code = code;
    texture.shape = &shape;
    texture.record.emplace().SetShape(&shape);
    return texture;
}

Texture* takePooledTexture(TextureCode code, OwnedShape shape)
{
    if (!shape)
        return nullptr;
    Texture& texture = takeTextureRecord(code, *shape);
    texture.pooledShape = std::move(shape);
    return &texture;
}

void freeTexture(Texture& texture)
{
    SGR_releaseTAR(std::exchange(texture.shape, nullptr));
    texture.record.reset();
    texture.pooledShape.reset();
    texture.file.reset();
    texture.layers.clear();
}

// Returns the page's layers together with those of the old texture that the page does not replace.
std::vector<Texture::Layer> listLayers(const Page& page, const Texture* old)
{
    std::vector<Texture::Layer> layers;
    for (const PageLayer& layer : page.layers)
        layers.push_back(layer.identity);
    if (old)
        for (const Texture::Layer& layer : old->layers)
            if (!std::ranges::count(layers, layer.code, &Texture::Layer::code))
                layers.push_back(layer);
    std::ranges::stable_sort(layers, std::greater(), &Texture::Layer::code);
    return layers;
}

Texture* findSharedTexture(const Page& page, std::span<const Texture::Layer> layers)
{
    for (Texture& texture : s_textures)
    {
        const bool sameImage = texture.shape == page.layers[0].shape;
        const auto same = [&](Texture::Layer a, Texture::Layer b)
        { return a.code == b.code && a.value == b.value && (a.value != 0 || sameImage); };
        if (texture.shape && texture.code == page.description.page &&
            std::ranges::equal(texture.layers, layers, same))
            return &texture;
    }
    return nullptr;
}

Texture* composeTexture(const Page& page, Texture* base)
{
    if (base && base->references == 1 && base->pooledShape)
    {
        SGRTEX::drawLayers(*base->shape, page);
        SGRTEX_touchTexture(*base);
        return base;
    }
    const LayerDescription& description = page.description;
    OwnedShape shape = base ? SHAPE_clone(*base->shape)
                            : SGRTEX::createBlankPage(page.format, {description.width, description.height},
                                                      description.mips);
    if (shape)
        SGRTEX::drawLayers(*shape, page);
    return takePooledTexture(description.page, std::move(shape));
}

Texture* takeLayerAsTexture(Page& page)
{
    PageLayer& layer = page.layers[0];
    const TextureCode code = page.description.page;
    if (layer.converted)
        return takePooledTexture(code, std::move(layer.converted));
    if (page.description.mode == PageMode::copy || !layer.file)
        return takePooledTexture(code, SHAPE_clone(*layer.shape));
    Texture& texture = takeTextureRecord(code, *layer.shape);
    texture.file = layer.file;
    return &texture;
}

// Whether the page's layers can be drawn over the texture that the set has now.
bool canComposeOver(const Page& page, const Texture& old)
{
    const SHAPE& shape = *old.shape;
    return page.description.mode == PageMode::compose && shape.width == page.description.width &&
           shape.height == page.description.height && !shape.packed && !SHAPE_isDxt(shape.code);
}

// Returns the texture that shows the page, shared if possible, or null if there is no room for it.
Texture* buildTexture(Page& page, Texture* old)
{
    Texture* const base = old && canComposeOver(page, *old) ? old : nullptr;
    std::vector<Texture::Layer> layers = listLayers(page, base);
    if (Texture* shared = findSharedTexture(page, layers))
        return shared;
    Texture* const texture =
        page.description.mode == PageMode::compose ? composeTexture(page, base) : takeLayerAsTexture(page);
    if (texture)
        texture->layers = std::move(layers);
    return texture;
}

void putIntoSet(TextureSet& set, Texture* old, Texture& texture)
{
    ++texture.references;
    if (old)
        *std::ranges::find(set.textures, old) = &texture;
    else
        set.textures.push_back(&texture);

    const bool oldGoes = old && --old->references == 0;
    SGR_onTextureReplaced(set, old, texture, oldGoes);
    if (oldGoes)
    {
        SGRDA_replaceTexture(*old, texture);
        freeTexture(*old);
    }
}

void deleteAllTextures()
{
    s_textureSets.clear();
    std::ranges::for_each(s_textures, freeTexture);
    s_textures.clear();
    SGR_releaseScreenGrab();
}

void chooseConversions()
{
    SGRTEX_setDecompressDXT(!SGR_getAdapter().compressedTextures);
    SGRTEX_setConvert32To4444(!SGR_getAdapter().trueColourTextures);
}

const ShellStep kStartTextures(RendererStart::textures, "textures", chooseConversions);
const ShellStep kDeleteTextures(RendererCleanUp::textures, "textures", deleteAllTextures);

} // namespace

TextureSet& SGRTEX_createTextureSet(std::string_view name, std::span<const SGRTEX::TextureFile> files)
{
    constexpr std::size_t kNameLength = 3;
    TextureSet& set = s_textureSets.emplace_back(std::string(name.substr(0, kNameLength)));
    SGRTEX_updateTextureSet(set, files);
    if (set.textures.empty())
        SGR_print("ERROR: no texture pages created in '%s'\n", set.name.c_str());
    return set;
}

void SGRTEX_updateTextureSet(TextureSet& set, std::span<const SGRTEX::TextureFile> files)
{
    for (Page& page : SGRTEX::collectPages(files, s_conversions))
    {
        Texture* const old = SGRTEX_findTexture(set, page.description.page);
        if (Texture* texture = buildTexture(page, old); texture && texture != old)
            putIntoSet(set, old, *texture);
    }
}

Texture* SGRTEX_createTextTexture(TextureSet& set, int width, int height, bool mips)
{
    OwnedShape shape = SGRTEX::createBlankPage(ShapeCode::a4r4g4b4, {width, height}, mips);
    if (shape)
        SGRTEX_generateMips(*shape);
    Texture* const texture = takePooledTexture(kTextTextureCode, std::move(shape));
    if (texture)
        putIntoSet(set, nullptr, *texture);
    return texture;
}

Texture* SGRTEX_findTexture(const TextureSet& set, TextureCode code)
{
    const auto found = std::ranges::find(set.textures, code, &Texture::code);
    return found == set.textures.end() ? nullptr : *found;
}

Texture* SGRTEX_getTexture(const TextureSet& set, TextureCode code)
{
    Texture* const texture = SGRTEX_findTexture(set, code);
    if (!texture)
        SGR_print("couldn't SGRTEX_getTexture on '%s'\n", TextureCodeText(code).c_str());
    return texture;
}

TextureSize SGRTEX_getTextureSize(const Texture& texture)
{
    return {texture.shape->width, texture.shape->height};
}

std::optional<SubImage> SGRTEX_getSubImage(const Texture& texture, TextureCode code)
{
    for (std::span<const std::byte> table = SHAPE_findSubShapeTable(*texture.shape);
         table.size() >= sizeof(SubImage); table = table.subspan(sizeof(SubImage)))
    {
        SubImage entry;
        std::memcpy(&entry, table.data(), sizeof entry);
        if (entry.code == code)
            return entry;
    }
    SGR_print("warning: couldn't find shape '%s' in texture '%s'\n", TextureCodeText(code).c_str(),
              TextureCodeText(texture.code).c_str());
    return std::nullopt;
}

void SGRTEX_generateMips(SHAPE& shape)
{
    if (shape.code == ShapeCode::p8 && shape.mips)
        SGR_print("warning: mipmapping paletted shape, results probably wont be very good\n");
    SHAPE_updateMips(shape);
}

void SGRTEX_touchTexture(Texture& texture)
{
    texture.record->UploadPalette();
}

void SGRTEX_setDecompressDXT(bool on)
{
    s_conversions.decompressDxt = on;
}

void SGRTEX_setConvert32To4444(bool on)
{
    s_conversions.trueColourTo4444 = on;
}

std::size_t SGRTEX_getPoolSize()
{
    std::size_t bytes = 0;
    for (const Texture& texture : s_textures)
        if (texture.pooledShape)
            bytes += SHAPE_getChainSize(*texture.shape);
    return bytes;
}

const std::deque<Texture>& SGRTEX_getTextures()
{
    return s_textures;
}

const std::deque<TextureSet>& SGRTEX_getTextureSets()
{
    return s_textureSets;
}

void SGR_setSceneTexture(const Texture* texture)
{
    SGR_setTexture(texture ? texture->shape : nullptr);
}

void RMSCREENFX_drawTexturedQuad(ScreenRect rect, std::uint32_t colour, const Texture* texture)
{
    RMSCREENFX_drawFlatQuad(colour, rect, texture ? texture->shape : nullptr);
}

QuadCorners<TexCoord> RMSCREENFX_getTextureUVRect(const Texture& texture, TextureCode subImage)
{
    const std::optional<SubImage> rect = SGRTEX_getSubImage(texture, subImage);
    if (!rect)
        return kWholeTexture;
    const float width = texture.shape->width, height = texture.shape->height;
    const float left = float(rect->x) / width, right = left + float(rect->width) / width;
    const float top = float(rect->y) / height, bottom = top + float(rect->height) / height;
    return {{{left, top}, {right, top}, {left, bottom}, {right, bottom}}};
}
