// An OpenGL device's textures, and how each pixel format is uploaded to OpenGL.
#pragma once

#include "platform/gpu/gpu.h"

#include <unordered_map>

struct GpuTexels
{
    GpuFormat format;
    int bytes;   // size of a pixel, or of a block of 4 x 4 pixels in compressed formats
    bool packed; // compressed with S3TC
    std::uint32_t inside, layout, type; // OpenGL's internal format, format and type
    const char* channels; // which stored channels give red, green, blue and alpha; "1" stands for full
};

// Returns null for formats that textures can't have.
const GpuTexels* GPU_texelsOf(GpuFormat format);
std::vector<GpuFormat> GPU_textureFormats(); // those for which GPU_texelsOf() isn't null

class GpuTextures
{
public:
    GpuTextures(); // needs a current OpenGL context
    ~GpuTextures();
    GpuTextures(const GpuTextures&) = delete;
    GpuTextures& operator=(const GpuTextures&) = delete;

    // Returns none, with the reason, if the driver doesn't support such a texture. make(), write() and free()
    // change OpenGL's bound texture.
    GpuTexture make(GpuFormat format, int width, int height, int levels, std::string& problem);
    void write(GpuTexture texture, int level, const GpuArea& area, std::span<const std::byte> pixels,
               std::size_t pitch, std::span<const std::uint32_t> palette);
    void free(GpuTexture texture);

    // OpenGL's name of the texture; of a white one for GpuTexture::none
    std::uint32_t nameOf(GpuTexture texture) const;

private:
    struct Texture
    {
        std::uint32_t name;
        const GpuTexels* texels;
    };
    std::unordered_map<GpuTexture, Texture> m_textures;
    std::uint32_t m_lastId = 0;
};
