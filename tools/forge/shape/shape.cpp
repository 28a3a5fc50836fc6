// Compiles lists of pictures into shape files. README.md describes the lists.

#include "forge/shape/shape.h"

#include "forge/paint/script.h"
#include "forge/text/lines.h"
#include "qvgl/shape/attachments.h"
#include "qvgl/shape/convert.h"
#include "qvgl/shape/dxt.h"
#include "qvgl/shape/mips.h"
#include "qvgl/shape/shape_file.h"
#include "system/byte_order.h"
#include "system/number.h"
#include "system/pack.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace Forge
{

namespace
{

using enum ShapeCode;

// The words that a list may use for a format. makeEntry compares them exactly, so capitals do not
// match.
constexpr std::pair<std::string_view, ShapeCode> kFormats[] = {{"a8r8g8b8", a8r8g8b8},
                                                               {"r8g8b8", r8g8b8},
                                                               {"r5g6b5", r5g6b5},
                                                               {"a1r5g5b5", a1r5g5b5},
                                                               {"a4r4g4b4", a4r4g4b4},
                                                               {"a6r6g6b6", a6r6g6b6},
                                                               {"a2r10g10b10", a2r10g10b10},
                                                               {"a8l8", a8l8},
                                                               {"a8", a8},
                                                               {"yuv", yuv},
                                                               {"p8", p8},
                                                               {"p4", p4},
                                                               {"p4high", p4High},
                                                               {"dxt1", dxt1},
                                                               {"dxt3", dxt3},
                                                               {"dxt5", dxt5}};

// Turns the null result of a shape function into an Error and otherwise hands the ownership on.
// attach calls it with nullptr just to throw the same message.
OwnedShape checked(OwnedShape shape)
{
    if (!shape)
        throw Error("the picture is too large: its pixels must end within 16 MB");
    return shape;
}

// Four bits a pixel are made of eight.
OwnedShape inPalette(const Picture& picture, std::size_t mostColours)
{
    OwnedShape shape = checked(
        SHAPE_create({.width = picture.width, .height = picture.height, .type = 8, .paletteBits = 32}));
    SHAPE& palette = *SHAPE_findPalette(*shape);
    // From colour to palette number. A new colour gets the count so far, a known one keeps its
    // number: the pixels red, blue, red become 0, 1, 0.
    std::map<std::uint32_t, std::uint32_t> numbers;
    std::byte* pixel = SHAPE_getPixels(*shape);
    for (const std::uint32_t colour : picture.pixels)
        *pixel++ = std::byte(numbers.try_emplace(colour, numbers.size()).first->second);
    // Checked after the loop so that the message can give the full count. Numbers above 255 have
    // been cut to a byte by then, but the throw discards that shape. It has to come before the
    // palette is filled, which has no place for more colours.
    if (numbers.size() > mostColours)
        throw Error("the picture has " + std::to_string(numbers.size()) + " colours, the format " +
                    std::to_string(mostColours));
    for (const auto& [colour, number] : numbers)
        SHAPE_setPixel(palette, int(number), 0, 0, colour);
    // 16 for the 4-bit formats and 256 for p8, even if the picture uses fewer colours.
    palette.width = std::int16_t(mostColours);
    return shape;
}

// Without a name, which could not follow the pixels of a large picture before they are compressed.
OwnedShape inColours(const Picture& picture)
{
    OwnedShape shape = checked(SHAPE_create({picture.width, picture.height}));
    // A plain copy, so the shape's default format must have the same 4 bytes a pixel as Picture,
    // and the picture must hold width times height pixels.
    std::memcpy(SHAPE_getPixels(*shape), picture.pixels.data(), SHAPE_getPixelDataSize(*shape));
    return shape;
}

// Takes the alpha out of a shape with 32 bits a pixel; any other format would break the stride of
// 4.
OwnedShape alphaOf(const SHAPE& colours)
{
    // Only the header is copied. With its code changed to a8, the size computed from it counts one
    // byte a pixel, which is the bound of the loop below.
    SHAPE head = colours;
    head.code = a8;
    OwnedShape shape = checked(SHAPE_derive("Forge::alpha", head, colours));
    // Alpha is the last byte of each little-endian 0xAARRGGBB: pixel 0 takes byte 3, pixel 2 takes
    // byte 11.
    for (std::size_t i = 0; i < SHAPE_getPixelDataSize(head); ++i)
        SHAPE_getPixels(*shape)[i] = SHAPE_getPixels(colours)[i * 4 + 3];
    return shape;
}

// The first half of a DXT5 block: its highest and lowest alpha, and 3 bits for each pixel.
std::uint64_t encodeAlphas(const SHAPE& colours, int left, int top, int level)
{
    const ShapeLevel at = SHAPE_getLevel(colours, level);
    std::array<int, 16> alphas;
    // Small mip levels do not fill a block, so their edge pixels are repeated: in a level 2 pixels
    // wide, columns 2 and 3 read column 1.
    for (int i = 0; i < 16; ++i)
        alphas[i] = int(SHAPE_getPixel(colours, std::min(left + i % 4, at.width - 1),
                                       std::min(top + i / 4, at.height - 1), level) >>
                        24);
    const auto [lowest, highest] = std::ranges::minmax(alphas);
    const auto choices = DXT_alphasBetween(highest, lowest);
    // Byte 0 holds the highest alpha and byte 1 the lowest. In DXT5 this order selects eight
    // evenly spaced values. If both are equal, the first choice fits each pixel exactly.
    auto block = std::uint64_t(highest | lowest << 8);
    for (std::size_t i = 0; i < alphas.size(); ++i)
    {
        const auto best =
            std::ranges::min_element(choices, {}, [&](int alpha) { return std::abs(alpha - alphas[i]); });
        // The numbers follow the two alphas: pixel 0 takes bits 16 to 18, pixel 15 takes bits 61
        // to 63, which fills the 64 bits. The lowest number wins a tie.
        block |= std::uint64_t(best - choices.begin()) << (16 + 3 * i);
    }
    return block;
}

// The game itself makes DXT3 at best, which differs only in its alpha.
OwnedShape inDxt5(const SHAPE& colours)
{
    // DXT3 and DXT5 blocks both have 16 bytes with the colours in the last 8. So the colours of
    // the conversion stay, and the loop below replaces just the first 8 bytes of each block.
    OwnedShape shape = checked(SHAPE_convert(&colours, dxt3));
    shape->code = dxt5;
    // `mips` counts the levels after the full picture, hence <=. `colours` must have the same
    // levels, because the alphas are read from it and not from the converted shape.
    for (int level = 0; level <= int(shape->mips); ++level)
    {
        const ShapeLevel at = SHAPE_getLevel(*shape, level);
        for (int top = 0; top < at.height; top += 4)
            for (int left = 0; left < at.width; left += 4)
                BYTES_writeLittle<std::uint64_t>(SHAPE_getPixelAddress(*shape, left, top, level),
                                                 encodeAlphas(colours, left, top, level));
    }
    return shape;
}

// Builds an uncompressed or 8-bit source first, adds the mip levels to it, and converts last, so
// alphaOf and inDxt5 find each level in full precision.
OwnedShape inFormat(const Picture& picture, const ShapeRecipe& recipe)
{
    const ShapeCode format = recipe.format;
    // Only the full picture is tested; smaller mip levels may end within a block.
    if (SHAPE_isDxt(format) && (picture.width % 4 || picture.height % 4))
        throw Error("DXT needs sides that are multiples of 4");
    const bool hasPalette = format == p8 || format == p4 || format == p4High;
    OwnedShape source =
        hasPalette ? inPalette(picture, 1u << SHAPE_getBitsPerPixel(format)) : inColours(picture);
    if (recipe.mips)
        source = checked(SHAPE_makeMips(*source));
    return format == a8     ? alphaOf(*source)
           : format == dxt5 ? inDxt5(*source)
                            : checked(SHAPE_convert(source.get(), format));
}

// One attachment more, at the next multiple of 16 bytes. `last` is where the one before begins.
void attach(std::vector<std::byte>& shape, std::size_t& last, std::span<const std::byte> attachment)
{
    // Rounds up to 16: 100 bytes grow to 112, and 112 stay as they are.
    shape.resize((shape.size() + 15) / 16 * 16);
    if (shape.size() - last > kShapeFarthestNext)
        checked(nullptr);
    // The link is the distance from the start of the previous attachment, not from the start of
    // the shape. The reference is taken after the resize, which may move the bytes, and must not
    // outlive the insert below.
    reinterpret_cast<SHAPE&>(shape[last]).next = std::uint32_t(shape.size() - last);
    last = shape.size();
    shape.insert(shape.end(), attachment.begin(), attachment.end());
}

// Information and sub-image tables have a head of two words: their code and a count.
std::vector<std::byte> countedAttachment(ShapeCode code, std::size_t count, std::span<const std::byte> data)
{
    // The code goes into byte 0 and the count into bytes 4 to 7. Bytes 1 to 3 stay zero here; the
    // link to a following attachment is set later by attach.
    std::vector<std::byte> attachment(8);
    attachment[0] = std::byte(code);
    BYTES_writeLittle<std::uint32_t>(&attachment[4], std::uint32_t(count));
    std::ranges::copy(data, std::back_inserter(attachment));
    return attachment;
}

// Rejects a recipe before any conversion is done. Negative values get this far, since readOptions
// accepts any 16-bit number, and are caught by the minimum in `fits`.
void checkPlacement(const Picture& picture, const ShapeRecipe& recipe)
{
    constexpr int kFarthestPosition = 2047;
    const auto fits = [](int x, int y, int width, int height, int outerWidth, int outerHeight) {
        return std::min({x, y, width, height}) >= 0 && x + width <= outerWidth && y + height <= outerHeight;
    };
    // With a size of zero this tests the corner alone, so 2047 itself is allowed.
    if (!fits(recipe.x, recipe.y, 0, 0, kFarthestPosition, kFarthestPosition))
        throw Error("a position is 0 to 2047");
    // The other modes have no page size to compare with, because layerText gives their page the
    // size of the picture.
    if (recipe.layer && recipe.layer->mode == PageMode::compose)
    {
        constexpr ShapeCode kComposable[] = {a8r8g8b8, r5g6b5, a1r5g5b5, a4r4g4b4, a8, p8, p4};
        if (!std::ranges::count(kComposable, recipe.format))
            throw Error("a page cannot be composed in this format");
        if (!fits(recipe.x, recipe.y, picture.width, picture.height, recipe.layer->width,
                  recipe.layer->height))
            throw Error("the layer reaches beyond its page");
        if (!recipe.subImages.empty())
            throw Error("a composed page has no sub-images");
    }
    for (const SubImage& part : recipe.subImages)
        if (!fits(part.x, part.y, part.width, part.height, picture.width, picture.height))
            throw Error("a sub-image reaches beyond the picture");
}

// `shape` holds the header, the pixels and the palette.
std::string layerText(LayerDescription layer, const Picture& picture, std::span<const std::byte> shape,
                      std::span<const SubImage> subImages)
{
    // A page that is not composed consists of this one picture, so any size given in the recipe is
    // overwritten.
    if (layer.mode != PageMode::compose)
    {
        layer.width = picture.width;
        layer.height = picture.height;
    }
    if (!layer.value)
    {
        // Written while the value is still 0, so the checksum also covers the other fields of the
        // layer. The text is written again below, with the value in it.
        const std::string text = SGRTEX_writeLayerText(layer);
        std::uint32_t checksum = 2166136261; // FNV-1a
        for (const auto bytes : {shape, std::as_bytes(subImages), std::as_bytes(std::span(text))})
            for (const std::byte byte : bytes)
                checksum = (checksum ^ std::uint32_t(byte)) * 16777619;
        // 0 stands for "no value given", so a checksum that happens to be 0 becomes 1.
        layer.value = std::max(checksum, 1u);
    }
    return SGRTEX_writeLayerText(layer);
}

// Consumes the words from the front through the three helpers below, each of which throws if the
// words run out in the middle of an option.
void readOptions(ShapeRecipe& recipe, const std::string& shapeName, std::span<const std::string> words)
{
    const auto word = [&]() -> const std::string&
    {
        if (words.empty())
            throw Error("the last option is incomplete");
        // exchange returns the old span and stores the shortened one. The reference points to the
        // caller's string, so it stays valid.
        return std::exchange(words, words.subspan(1))[0];
    };
    const auto number = [&]() -> int
    {
        const std::string& text = word();
        if (const auto value = NUMBER_read<std::int16_t>(text))
            return *value;
        throw Error(text + " is no number of pixels");
    };
    const auto code = [&]
    {
        const std::string& text = word();
        if (text.size() > sizeof(TextureCode))
            throw Error(text + " has more than four characters");
        return SGRTEX_code(text);
    };
    // The options that take several words read them inside braces, where C++ evaluates from left
    // to right; a call with parentheses would not fix that order. `option` stays in scope for the
    // whole chain.
    while (!words.empty())
        if (const std::string& option = word(); option == "mips" || option == "packed")
            (option == "mips" ? recipe.mips : recipe.packed) = true;
        else if (option == "at")
        {
            recipe.x = number();
            recipe.y = number();
        }
        else if (option == "page" || option == "copy")
            recipe.layer = {SGRTEX_code(shapeName), option == "page" ? PageMode::inPlace : PageMode::copy};
        else if (option == "layer")
            recipe.layer = {.page = code(), .width = number(), .height = number()};
        else if (option == "sub")
            recipe.subImages.push_back({code(), 0, number(), number(), number(), number()});
        else
            throw Error(option + " is no option");
    // For a composed page the wish for mip levels moves to the layer, and the picture itself gets
    // none. This waits for the end of the loop because "mips" may stand before or after "layer".
    if (recipe.layer && recipe.layer->mode == PageMode::compose)
        recipe.layer->mips = std::exchange(recipe.mips, false);
}

// "NAME PICTURE FORMAT [OPTION ...]", where the picture is a PNG or a source in the paint language.
NamedShape makeEntry(const Place& place, std::span<const std::string> words, const fs::path& folder)
{
    if (words.size() < 3 || words[0].size() > sizeof ShapeFile::Entry::name)
        throw Error("a name of up to four letters, a picture, a format");
    const auto format = std::ranges::find(kFormats, words[2], [](const auto& entry) { return entry.first; });
    if (format == std::end(kFormats))
        throw Error(words[2] + " is no format");
    ShapeRecipe recipe = {format->second};
    readOptions(recipe, words[0], words.subspan(3));
    const std::string source = folder / words[1];
    // The ending decides: a paint source is drawn, anything else must be a PNG.
    const std::optional<Picture> picture =
        source.ends_with(kPaintEnding) ? paintSource(place, source) : readPicture(place.sourcePath(source));
    if (!picture)
        throw Error(words[1] + " cannot be read as a PNG");
    return {words[0], makeShape(*picture, recipe)};
}

std::vector<std::byte> compile(const Place& place, const std::string& list)
{
    std::vector<NamedShape> shapes;
    forEachLine(place, list,
                [&](std::span<const std::string> words)
                {
                    // A list with a repeated name is an error, as the file's table finds a shape
                    // by its four letters.
                    if (std::ranges::count(shapes, words[0], &NamedShape::name))
                        throw Error(words[0] + " is there already");
                    // Pictures are looked up relative to the folder of the list that names them.
                    shapes.push_back(makeEntry(place, words, fs::path(list).parent_path()));
                });
    return writeShapeFile(shapes);
}

void build(const Place& place)
{
    const std::string folder = "content/shapes";
    // "content/shapes/menu/a.txt" becomes "data/menu/a.fsh": the folder's name is replaced and the
    // rest of the path is kept.
    for (const std::string& list : place.list(folder, ".txt"))
        place.write(fs::path("data" + list.substr(folder.size())).replace_extension(".fsh").string(),
                    compile(place, list));
}

int byHand(std::span<const std::string> arguments)
{
    if (arguments.empty())
        throw Error("forge shape FILE.fsh NAME PICTURE FORMAT [OPTION ...]");
    const NamedShape shape = makeEntry(Place(".", "."), arguments.subspan(1), ".");
    // The path is made absolute because this Place has empty folders to start from.
    Place("", "").write(fs::absolute(arguments[0]).string(), writeShapeFile({&shape, 1}));
    return 0;
}

const Format kFormat{.name = "shape",
                     .summary = "FILE.fsh NAME PICTURE FORMAT [OPTION ...]: a picture for the game",
                     .sources = {"content/shapes", "content/flags", "/usr/share/fonts/truetype/dejavu"},
                     .build = build,
                     .command = byHand};
const Registration kRegistered(kFormat);

} // namespace

// Puts the parts in a fixed order: header and pixels, palette, layer text, sub-images, name. Each
// attach links the new part to the one before it, so nothing may be inserted earlier once the
// first is attached.
std::vector<std::byte> makeShape(const Picture& picture, const ShapeRecipe& recipe)
{
    checkPlacement(picture, recipe);
    const OwnedShape made = inFormat(picture, recipe);
    made->x = recipe.x;
    made->y = recipe.y;
    const auto bytesOf = [](const SHAPE& attachment) {
        return std::span(reinterpret_cast<const std::byte*>(&attachment),
                         SHAPE_getAttachmentSize(attachment));
    };

    const std::span<const std::byte> plain = bytesOf(*made);
    std::vector<std::byte> shape(plain.begin(), plain.end());
    if (recipe.packed)
    {
        // The header stays unpacked so that it can be read first; just the pixels behind it are
        // packed. The palette and other attachments are added later and stay unpacked too.
        const std::vector<std::byte> block = PACK_encode(plain.subspan(sizeof(SHAPE)));
        shape.resize(sizeof(SHAPE));
        shape.insert(shape.end(), block.begin(), block.end());
        reinterpret_cast<SHAPE&>(shape[0]).packed = true;
    }
    // 0 is the header itself, so the first attachment is linked from there.
    std::size_t last = 0;
    if (const SHAPE* palette = SHAPE_findPalette(*made))
        attach(shape, last, bytesOf(*palette));
    if (recipe.layer)
    {
        // `shape` holds no attachment but the palette at this point, which is what the checksum is
        // meant to cover. The closing zero is part of the text and of its count.
        const std::string text = layerText(*recipe.layer, picture, shape, recipe.subImages) + '\0';
        attach(shape, last, countedAttachment(info, text.size(), std::as_bytes(std::span(text))));
    }
    // A sub-image takes 8 bytes, so a table of 24 bytes counts 3.
    if (const auto table = std::as_bytes(std::span(recipe.subImages)); !table.empty())
        attach(shape, last, countedAttachment(subShapes, table.size() / 8, table));
    // Header and text lie in one struct because bytesOf starts at the header and reads on into the
    // text.
    const struct
    {
        SHAPE head = {.code = name, .height = kShapeNameHasText};
        char text[kShapeNameSize] = {};
    } nameAttachment;
    attach(shape, last, bytesOf(nameAttachment.head));
    return shape;
}

// Reserves the head and the table first, then appends the shapes and fills in their entries. The
// head is written last, when the full size is known.
std::vector<std::byte> writeShapeFile(std::span<const NamedShape> shapes)
{
    std::vector<std::byte> file(sizeof(ShapeFile) + shapes.size() * sizeof(ShapeFile::Entry));
    for (std::size_t i = 0; i < shapes.size(); ++i)
    {
        // attach aligns to 16 bytes within a shape; starting each shape at a multiple of 16 keeps
        // that alignment within the file.
        file.resize((file.size() + 15) / 16 * 16);
        ShapeFile::Entry entry = {{}, std::uint32_t(file.size())};
        // copy adds no closing zero, so four letters fill the field; a shorter name is followed by
        // the zeros of the empty entry.
        shapes[i].name.copy(entry.name, sizeof entry.name);
        // The place is looked up anew each time, since growing the file may move its bytes.
        std::memcpy(&file[sizeof(ShapeFile) + i * sizeof entry], &entry, sizeof entry);
        file.insert(file.end(), shapes[i].shape.begin(), shapes[i].shape.end());
    }
    ::new (file.data()) ShapeFile{.size = std::uint32_t(file.size()),
                                  .count = std::uint32_t(shapes.size()),
                                  .id = {'V', 'O', 'R', 'N'}};
    return file;
}

} // namespace Forge
