/*
 * Lets several users of one shape share one device texture. A table holds numbered parts with a
 * user count, and the number is also written into the shape's name, so a later claim on the same
 * shape finds its part again. The device texture is made when a part is first claimed or when the
 * device opens, and freed with the last user or when the device closes. Parts only point to their
 * shapes, so a shape must stay in place while its part has users.
 */
#include "qvgl/state/shared_texture.h"

#include "qvgl/display/device_caps.h"
#include "qvgl/display/display.h"
#include "qvgl/shape/attachments.h"
#include "qvgl/shape/palette.h"
#include "qvgl/shape/swizzle.h"
#include "system/byte_order.h"

namespace QVGL
{

namespace
{

// Of two formats for one code the first is the texture's.
constexpr std::pair<ShapeCode, GpuFormat> kFormats[] = {
    {ShapeCode::dxt1, GpuFormat::dxt1},         {ShapeCode::dxt3, GpuFormat::dxt3},
    {ShapeCode::dxt5, GpuFormat::dxt5},         {ShapeCode::a8, GpuFormat::a8},
    {ShapeCode::a8l8, GpuFormat::v8u8},         {ShapeCode::p8, GpuFormat::p8},
    {ShapeCode::r5g6b5, GpuFormat::r5g6b5},     {ShapeCode::r8g8b8, GpuFormat::r8g8b8},
    {ShapeCode::a4r4g4b4, GpuFormat::a4r4g4b4}, {ShapeCode::a4r4g4b4, GpuFormat::x4r4g4b4},
    {ShapeCode::a8r8g8b8, GpuFormat::a8r8g8b8}, {ShapeCode::a8r8g8b8, GpuFormat::x8r8g8b8},
    {ShapeCode::a1r5g5b5, GpuFormat::a1r5g5b5}, {ShapeCode::a1r5g5b5, GpuFormat::x1r5g5b5}};

// A name's text begins with this and the number of the part.
constexpr std::string_view kUsed = "USED";

struct Part
{
    std::uint32_t users = 0;
    SHAPE* shape = nullptr;
    GpuTexture texture = GpuTexture::none;
    std::vector<std::uint32_t> palette; // empty for shapes that need none
};

// A part's number is its index, so parts are never removed; freed numbers wait in `unused` to be
// given out again.
struct Table
{
    std::vector<Part> parts = std::vector<Part>(1); // the first is none
    std::vector<SharedPart> unused;
};

// Created on first use and never destroyed, because static texture records may be destroyed last.
Table& table()
{
    static auto* const s_table = new Table;
    return *s_table;
}

// The reference lasts only until the table grows, which MakeOwnPart may cause.
Part& partOf(SharedPart part)
{
    return table().parts[std::size_t(part)];
}

// The part's own shape decides whether a palette is needed, while the colours come from `chain`,
// which may be another shape.
void takePalette(Part& part, const SHAPE& chain)
{
    if (part.shape->code != ShapeCode::p8)
        return;
    const ShapePalette colours = SHAPE_expandPalette(chain);
    part.palette.assign(colours.begin(), colours.end());
}

void upload(const Part& part)
{
    if (part.texture == GpuTexture::none)
        return;
    // The device gets its pixels from this linear form of the shape. If there is none, the loop
    // ends at once and nothing is written.
    const LinearShape shape(*part.shape);
    // `mips` counts the levels below the full size, so 3 means four levels, 0 to 3, as many as
    // makeTexture asks for.
    for (int level = 0; shape && level <= int(shape->mips); ++level)
    {
        const ShapeLevel at = SHAPE_getLevel(*shape, level);
        GetDevice()->writeTexture(part.texture, level, {0, 0, at.width, at.height},
                                  {SHAPE_getPixels(*shape) + at.offset, at.size}, at.pitch, part.palette);
    }
}

void makeTexture(Part& part)
{
    // The hook for opening runs this over the whole table, so it must pass over the first part and
    // the freed ones, which have no shape.
    if (!part.users || part.texture != GpuTexture::none || !GetDevice())
        return;
    const SHAPE& shape = *part.shape;
    // If the device cannot make the texture, the handle stays none, the upload does nothing, and a
    // later claim or opening tries again.
    part.texture = GetDevice()->makeTexture(FormatOfShape(shape), shape.width, shape.height, shape.mips + 1);
    upload(part);
}

// After the device has closed, the handles are none, so dropping a user then does not touch the
// device.
void freeTexture(Part& part)
{
    if (part.texture != GpuTexture::none)
        GetDevice()->freeTexture(std::exchange(part.texture, GpuTexture::none));
}

// Textures survive a reset of the device, but not its closing.
const DeviceMember kMember(DevicePlace::textures,
                           {.open = [] { std::ranges::for_each(table().parts, makeTexture); },
                            .close = [] { std::ranges::for_each(table().parts, freeTexture); }});

// Returns the part that the shape's name refers to, if the shape really belongs to it: the name may have been
// copied from another shape, or refer to a part that was freed.
SharedPart markedPart(const SHAPE& shape, std::span<const std::byte> name)
{
    // The name must have passed CanShareTexture, or this could read beyond its end. The number
    // means nothing until the tests below have passed.
    const auto number = BYTES_readLittle<std::uint32_t>(&name[kUsed.size()]);
    // The range is tested before the number is used as an index. A freed part has a null shape and
    // a reused one points to another shape, so a leftover mark fails the last test.
    const bool isOwn = std::memcmp(name.data(), kUsed.data(), kUsed.size()) == 0 &&
                       number < table().parts.size() && table().parts[number].shape == &shape;
    return isOwn ? SharedPart(number) : SharedPart::none;
}

} // namespace

bool CanShareTexture(SHAPE& shape)
{
    return SHAPE_findNameText(shape).size() >= kUsed.size() + sizeof(SharedPart);
}

// Each claim counts as one user and needs one DropUser. A shape whose name has no room for the
// mark gets a new part with every claim, so its texture is not shared.
SharedPart ClaimSharedPart(SHAPE& shape, bool reload)
{
    if (!CanShareTexture(shape))
        return MakeOwnPart(shape);
    const std::span<std::byte> name = SHAPE_findNameText(shape);
    if (const SharedPart known = markedPart(shape, name); known != SharedPart::none)
    {
        AddUser(known);
        // This does nothing if the part has no texture; makeTexture below then uploads the pixels
        // itself, so they are not sent twice.
        if (reload)
            upload(partOf(known));
        makeTexture(partOf(known)); // where the device had no room before
        return known;
    }
    const SharedPart made = MakeOwnPart(shape);
    // This overwrites the start of the name's text. The mark stays after the part is freed, and
    // markedPart recognises it as stale.
    std::memcpy(name.data(), kUsed.data(), kUsed.size());
    BYTES_writeLittle<std::uint32_t>(&name[kUsed.size()], std::uint32_t(made));
    return made;
}

SharedPart MakeOwnPart(SHAPE& shape)
{
    auto& [parts, unused] = table();
    // The table starts with the one part for none, so the first call adds number 1. Once that is
    // dropped, the next call takes 1 again and the table does not grow.
    if (unused.empty())
    {
        unused.push_back(SharedPart(parts.size()));
        parts.emplace_back();
    }
    const SharedPart number = unused.back();
    unused.pop_back();
    // The slot is looked up only after the table has grown. Assigning a whole Part also resets the
    // texture and palette, and the palette must be there before makeTexture uploads.
    Part& part = partOf(number) = {.users = 1, .shape = &shape};
    takePalette(part, shape);
    makeTexture(part);
    return number;
}

void AddUser(SharedPart part)
{
    if (part != SharedPart::none)
        ++partOf(part).users;
}

void DropUser(SharedPart part)
{
    // For none the count is left untouched. Otherwise it drops by one, and the part lives on while
    // users remain.
    if (part == SharedPart::none || --partOf(part).users)
        return;
    freeTexture(partOf(part));
    // Clearing the shape pointer is what makes the mark left in the shape's name invalid. The
    // shape itself is not freed.
    partOf(part) = {};
    table().unused.push_back(part);
}

SHAPE* ShapeOf(SharedPart part)
{
    return partOf(part).shape;
}

// For none this gives the empty first part's handle, which is none as well.
GpuTexture TextureOf(SharedPart part)
{
    return partOf(part).texture;
}

std::size_t CountDeviceTextures()
{
    return std::size_t(std::ranges::count_if(table().parts, [](const Part& part)
                                             { return part.texture != GpuTexture::none; }));
}

// For pixels or colours that changed after the part was made. The palette is taken even without a
// device, so a texture made later has the new colours.
void UploadPixels(SharedPart part, const SHAPE& palette)
{
    takePalette(partOf(part), palette);
    upload(partOf(part));
}

GpuFormat FormatOfShape(const SHAPE& shape)
{
    // The first match wins, so a4r4g4b4 gives the format with alpha and not x4r4g4b4. Swizzled
    // shapes match nothing.
    for (const auto& [code, format] : kFormats)
        if (code == shape.code && !shape.swizzled)
            return format;
    return GpuFormat::none;
}

// Here both formats of a pair lead to one code: x8r8g8b8 and a8r8g8b8 give ShapeCode::a8r8g8b8.
ShapeCode ShapeCodeOfFormat(GpuFormat wanted)
{
    for (const auto& [code, format] : kFormats)
        if (format == wanted)
            return code;
    return ShapeCode::none;
}

bool DeviceAccepts(const SHAPE& shape)
{
    const GpuFormat format = FormatOfShape(shape);
    const DeviceCaps* caps = PCDisplay::GetCaps();
    // Without capabilities the answer is no, whatever the format.
    return format != GpuFormat::none && caps && std::ranges::count(caps->textureFormats, format);
}

} // namespace QVGL
