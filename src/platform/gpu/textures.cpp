/*
 * Keeps OpenGL textures under ids of our own. make() looks the format up in kTexels and reserves
 * the levels without contents; write() then fills an area of one level, after checking the amount
 * of data and rearranging it where necessary. Both work on texture unit 0 and leave their texture
 * bound there. The constructor stores a white texel under GpuTexture::none, to which nameOf()
 * turns for ids it doesn't find.
 */
#include "platform/gpu/textures.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <bit>
#include <cstring>

// With GL_BGRA, a _REV type has blue in the lowest bits and alpha in the highest: 0xFF0000FF is
// opaque blue in a8r8g8b8. x8r8g8b8 is stored in the same way, and only the 1 in its channels
// hides the unused bits. For p8, `bytes` is the size of an index, not of the colour that is
// uploaded. Compressed formats need no layout or type.
static constexpr GpuTexels kTexels[] = {
    {GpuFormat::r8g8b8, 3, false, GL_RGB8, GL_BGR, GL_UNSIGNED_BYTE, "RGB1"},
    {GpuFormat::a8r8g8b8, 4, false, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, "RGBA"},
    {GpuFormat::x8r8g8b8, 4, false, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, "RGB1"},
    {GpuFormat::r5g6b5, 2, false, GL_RGB8, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, "RGB1"},
    {GpuFormat::x1r5g5b5, 2, false, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, "RGB1"},
    {GpuFormat::a1r5g5b5, 2, false, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, "RGBA"},
    {GpuFormat::a4r4g4b4, 2, false, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, "RGBA"},
    {GpuFormat::x4r4g4b4, 2, false, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, "RGB1"},
    // Pixels with a palette are converted to colours when they are uploaded.
    {GpuFormat::p8, 1, false, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, "RGBA"},
    {GpuFormat::a8, 1, false, GL_R8, GL_RED, GL_UNSIGNED_BYTE, "111R"},
    {GpuFormat::l8, 1, false, GL_R8, GL_RED, GL_UNSIGNED_BYTE, "RRR1"},
    {GpuFormat::a8l8, 2, false, GL_RG8, GL_RG, GL_UNSIGNED_BYTE, "RRRG"},
    {GpuFormat::v8u8, 2, false, GL_RG8_SNORM, GL_RG, GL_BYTE, "RG11"},
    {GpuFormat::dxt1, 8, true, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT, 0, 0, "RGBA"},
    {GpuFormat::dxt3, 16, true, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT, 0, 0, "RGBA"},
    {GpuFormat::dxt5, 16, true, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT, 0, 0, "RGBA"},
};

const GpuTexels* GPU_texelsOf(GpuFormat format)
{
    for (const GpuTexels& texels : kTexels)
        if (texels.format == format)
            return &texels;
    return nullptr;
}

std::vector<GpuFormat> GPU_textureFormats()
{
    std::vector<GpuFormat> formats;
    for (const GpuTexels& texels : kTexels)
        formats.push_back(texels.format);
    return formats;
}

// Translates one letter of GpuTexels::channels. "111R" becomes GL_ONE three times and GL_RED:
// white, with the stored channel as alpha.
static GLint channelOf(char letter)
{
    switch (letter)
    {
    case 'R':
        return GL_RED;
    case 'G':
        return GL_GREEN;
    case 'B':
        return GL_BLUE;
    case 'A':
        return GL_ALPHA;
    default:
        return GL_ONE;
    }
}

GpuTextures::GpuTextures()
{
    // All bits set: full red, green, blue and alpha.
    constexpr std::uint32_t kWhite = ~0u;
    std::string problem;
    // The white texture gets the id GpuTexture::none: make() counts up before it gives out an id.
    m_lastId = std::uint32_t(GpuTexture::none) - 1;
    write(make(GpuFormat::a8r8g8b8, 1, 1, 1, problem), 0, {0, 0, 1, 1}, std::as_bytes(std::span(&kWhite, 1)),
          4, {});
}

GpuTextures::~GpuTextures()
{
    // The OpenGL context must still be current here.
    for (const auto& [id, texture] : m_textures)
        glDeleteTextures(1, &texture.name);
}

GpuTexture GpuTextures::make(GpuFormat format, int width, int height, int levels, std::string& problem)
{
    const GpuTexels* texels = GPU_texelsOf(format);
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    // S3TC is an extension, so a compressed format also depends on the driver.
    const bool known =
        texels && (!texels->packed || epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc"));
    if (!known || width < 1 || height < 1 || width > largest || height > largest)
    {
        problem = "there are no textures of format " + std::to_string(std::uint32_t(format)) + " with " +
                  std::to_string(width) + " x " + std::to_string(height) + " texels";
        return GpuTexture::none;
    }

    Texture texture = {0, texels};
    glGenTextures(1, &texture.name);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, texture.name);
    // A full chain has as many levels as the longer side has binary digits: 256 x 64 texels allow
    // 9, down to 1 x 1. Fewer than 1 become 1, and more than 9 are cut to 9.
    levels = std::clamp(levels, 1, int(std::bit_width(unsigned(std::max(width, height)))));
    for (int level = 0; level < levels; ++level)
    {
        // The shorter side stays at 1 when it runs out: level 7 of 256 x 64 is 2 x 1.
        const int w = std::max(width >> level, 1), h = std::max(height >> level, 1);
        // Blocks that are only partly used count in full: 6 x 6 texels of dxt1 take 2 x 2 blocks,
        // or 32 bytes. The null pointer reserves memory without filling it.
        if (texels->packed)
            glCompressedTexImage2D(GL_TEXTURE_2D, level, texels->inside, w, h, 0,
                                   (w + 3) / 4 * ((h + 3) / 4) * texels->bytes, nullptr);
        else
            glTexImage2D(GL_TEXTURE_2D, level, GLint(texels->inside), w, h, 0, texels->layout, texels->type,
                         nullptr);
    }
    // Otherwise OpenGL would expect levels down to 1 x 1, and a shorter chain would be incomplete
    // for filters that use mips.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, levels - 1);
    GLint channels[4];
    std::transform(texels->channels, texels->channels + 4, channels, channelOf);
    glTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_RGBA, channels);

    // The counter moves on even after textures are freed, so an old id finds nothing instead of a
    // newer texture.
    const auto id = GpuTexture(++m_lastId);
    m_textures.emplace(id, texture);
    return id;
}

// Returns the pixels without padding between the rows, and with a palette's colours in place of its indices.
static std::vector<std::byte> tidy(const GpuTexels& texels, std::span<const std::byte> pixels,
                                   std::size_t pitch, std::size_t rowSize, std::size_t rows,
                                   std::span<const std::uint32_t> palette)
{
    std::vector<std::byte> tidied(rows * rowSize);
    // Only rowSize bytes are read in each row, because the padding behind the last one may be
    // missing.
    for (std::size_t row = 0; row < rows; ++row)
        std::memcpy(&tidied[row * rowSize], &pixels[row * pitch], rowSize);
    if (texels.format != GpuFormat::p8)
        return tidied;
    std::vector<std::byte> colours(tidied.size() * 4);
    for (std::size_t i = 0; i < tidied.size(); ++i)
    {
        const auto number = std::size_t(tidied[i]);
        // Indices beyond the palette's end become 0, which is transparent black.
        const std::uint32_t colour = number < palette.size() ? palette[number] : 0;
        std::memcpy(&colours[i * 4], &colour, 4);
    }
    return colours;
}

void GpuTextures::write(GpuTexture id, int level, const GpuArea& area, std::span<const std::byte> pixels,
                        std::size_t pitch, std::span<const std::uint32_t> palette)
{
    const auto found = m_textures.find(id);
    if (found == m_textures.end() || area.width < 1 || area.height < 1)
        return;
    const GpuTexels& texels = *found->second.texels;
    // Everything is counted in pixels or, if compressed, in blocks of 4 x 4. A dxt1 area 10 pixels
    // wide has (10 + 3) / 4 = 3 blocks, so a row takes 24 bytes.
    const int step = texels.packed ? 4 : 1;
    const auto rowSize = std::size_t((area.width + step - 1) / step * texels.bytes);
    const auto rows = std::size_t((area.height + step - 1) / step);
    // The last row needs no padding: 4 rows of 24 bytes with a pitch of 32 need 3 * 32 + 24 = 120
    // bytes. There is at least one row, so rows - 1 can't wrap.
    if (pixels.size() < (rows - 1) * pitch + rowSize)
        return;
    // Declared out here because `pixels` may refer to its memory until the upload.
    std::vector<std::byte> tidied;
    if (pitch != rowSize || texels.format == GpuFormat::p8)
    {
        tidied = tidy(texels, pixels, pitch, rowSize, rows, palette);
        pixels = tidied;
    }

    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, found->second.name);
    // By default OpenGL expects rows to begin at multiples of four bytes. Three pixels of r5g6b5
    // take 6 bytes, and the second row would be read from byte 8.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    // OpenGL takes a compressed area only if it begins at multiples of four texels, and ends at
    // one or at the level's edge.
    if (texels.packed)
        glCompressedTexSubImage2D(GL_TEXTURE_2D, level, area.x, area.y, area.width, area.height,
                                  texels.inside, GLsizei(rows * rowSize), pixels.data());
    else
        glTexSubImage2D(GL_TEXTURE_2D, level, area.x, area.y, area.width, area.height, texels.layout,
                        texels.type, pixels.data());
}

void GpuTextures::free(GpuTexture texture)
{
    // nameOf() relies on the white texture, so it stays until the destructor.
    if (texture == GpuTexture::none)
        return;
    // extract() removes the entry and hands it over; for an unknown id the handle is empty and
    // nothing happens.
    if (const auto found = m_textures.extract(texture))
        glDeleteTextures(1, &found.mapped().name);
}

std::uint32_t GpuTextures::nameOf(GpuTexture texture) const
{
    const auto found = m_textures.find(texture);
    return (found == m_textures.end() ? m_textures.find(GpuTexture::none) : found)->second.name;
}
