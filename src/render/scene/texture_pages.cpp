#include "render/scene/texture_pages.h"

#include "qvgl/shape/attachments.h"
#include "qvgl/shape/convert.h"
#include "qvgl/shape/palette.h"
#include "qvgl/shape/swizzle.h"
#include "render/frame/overlays.h"
#include "system/memory.h"

namespace SGRTEX
{

namespace
{

std::optional<LayerDescription> describeLayer(const SHAPE& shape)
{
    const std::span<const std::byte> info = SHAPE_findInfo(shape);
    return SGRTEX_parseLayerText({reinterpret_cast<const char*>(info.data()), info.size()});
}

// Returns null if the shape can be used as it is.
OwnedShape convertLayer(const SHAPE& shape, Conversions conversions)
{
    if (conversions.decompressDxt && shape.code == ShapeCode::dxt1)
        return SHAPE_converttype(&shape, ShapeCode::a1r5g5b5, ShapeSwizzle::never, ShapeMips::asSource);
    if (conversions.trueColourTo4444 && shape.code == ShapeCode::a8r8g8b8)
        return SHAPE_converttype(&shape, ShapeCode::a4r4g4b4, ShapeSwizzle::never, ShapeMips::asSource);
    return shape.swizzled ? SHAPE_unswizzle(shape) : nullptr;
}

void addLayer(std::vector<Page>& pages, const LayerDescription& description, PageLayer layer)
{
    const auto page =
        std::ranges::find(pages, description.page, [](const Page& known) { return known.description.page; });
    if (page == pages.end())
    {
        const ShapeCode format = layer.shape->code;
        pages.emplace_back(description, format).layers.push_back(std::move(layer));
    }
    else if (page->description.mode == PageMode::compose)
    {
        const auto place =
            std::ranges::upper_bound(page->layers, layer.identity.code, std::greater(),
                                     [](const PageLayer& known) { return known.identity.code; });
        page->layers.insert(place, std::move(layer));
    }
}

bool fitsInto(const SHAPE& layer, const SHAPE& page)
{
    const int bits = SHAPE_getStorageBits(page.code);
    return layer.x >= 0 && layer.y >= 0 && layer.x + layer.width <= page.width &&
           layer.y + layer.height <= page.height && layer.x * bits % 8 == 0 && layer.width * bits % 8 == 0;
}

void copyRows(SHAPE& page, const SHAPE& layer)
{
    const auto pagePitch = std::size_t(SHAPE_getPitch(page)), layerPitch = std::size_t(SHAPE_getPitch(layer));
    std::byte* to = SHAPE_getPixelAddress(page, layer.x, layer.y, 0);
    const std::byte* from = SHAPE_getPixels(layer);
    for (int row = 0; row < layer.height; ++row, to += pagePitch, from += layerPitch)
        std::memcpy(to, from, layerPitch);
}

void copyPalette(SHAPE& page, const SHAPE& layer)
{
    if (SHAPE* palette = SHAPE_findPalette(page); palette && SHAPE_findPalette(layer))
    {
        const ShapePalette colours = SHAPE_expandPalette(layer);
        for (int entry = 0; entry < palette->width; ++entry)
            SHAPE_setPixel(*palette, entry, 0, 0, colours[entry]);
    }
}

// Returns false if the layer cannot be put into this page.
bool drawLayer(SHAPE& page, const SHAPE& layer)
{
    if (!fitsInto(layer, page))
        return false;
    OwnedShape converted;
    if (layer.code != page.code && (SHAPE_isDxt(layer.code) || SHAPE_converterClass(layer.code)))
        converted = SHAPE_converttype(&layer, page.code, ShapeSwizzle::never, ShapeMips::none);
    const LinearShape source(converted ? *converted : layer);
    if (!source || source->code != page.code)
        return false;
    copyRows(page, *source);
    copyPalette(page, *source);
    return true;
}

} // namespace

std::vector<Page> collectPages(std::span<const TextureFile> files, Conversions conversions)
{
    std::vector<Page> pages;
    for (const auto& [file, mayBeKept] : files)
    {
        ShapeFile* const shapes = file.data ? SHAPE_openFile(file.bytes(), file.name) : nullptr;
        for (std::size_t i = 0; shapes && i < shapes->count; ++i)
        {
            SHAPE& shape = *SHAPE_getEntry(*shapes, i);
            const std::optional<LayerDescription> description = describeLayer(shape);
            if (!description)
                continue;
            PageLayer layer = {{SGRTEX_code(SHAPE_getEntryName(*shapes, i)), description->value},
                               &shape,
                               mayBeKept ? file.data : nullptr,
                               convertLayer(shape, conversions)};
            if (layer.converted)
                layer.shape = layer.converted.get();
            addLayer(pages, *description, std::move(layer));
        }
    }
    return pages;
}

OwnedShape createBlankPage(ShapeCode format, TextureSize size, bool mips)
{
    using enum ShapeCode;
    constexpr std::pair<ShapeCode, int> kTypes[] = {
        {r5g6b5, 565}, {a1r5g5b5, 1555}, {a4r4g4b4, 4444}, {a8, 8}, {p4, 4}, {p8, 8}, {a8r8g8b8, 32}};
    const auto type = std::ranges::find(kTypes, format, &std::pair<ShapeCode, int>::first);
    if (type == std::end(kTypes))
    {
        SGR_print("error: unknown shape type '%d'\n", int(format));
        return nullptr;
    }
    const int shorterSide = std::max(std::min(size.width, size.height), 1);
    const ShapePlan plan = {.width = size.width,
                            .height = size.height,
                            .type = type->second,
                            .paletteBits = format == p4 || format == p8 ? 32 : 0,
                            .mips = mips ? SHAPE_getMostMips(shorterSide, shorterSide) : 0,
                            .nameSize = kShapeNameSize};
    const std::size_t bytes = size.width > 0 && size.height > 0 ? SHAPE_getSize(plan) : 0;
    void* const memory =
        bytes ? MEM_allocaligned("SGSM::sgr memory pool", bytes, 0, sizeof(SHAPE), kMemData) : nullptr;
    if (!memory)
    {
        SGR_print("error: no room for a texture page of %d x %d\n", size.width, size.height);
        return nullptr;
    }
    OwnedShape page(&SHAPE_init(memory, plan));
    page->code = format;
    MEM_clear(SHAPE_getPixels(*page), SHAPE_getLevel(*page, 0).size);
    return page;
}

void drawLayers(SHAPE& target, const Page& page)
{
    for (const PageLayer& layer : page.layers)
        if (!drawLayer(target, *layer.shape))
            SGR_print("error: layer '%s' does not fit into texture page '%s'\n",
                      TextureCodeText(layer.identity.code).c_str(),
                      TextureCodeText(page.description.page).c_str());
    SGRTEX_generateMips(target);
}

} // namespace SGRTEX
