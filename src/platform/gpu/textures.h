// An OpenGL device's textures, and how OpenGL is told of pixels in memory, format by format.
#pragma once

#include "platform/gpu/gpu.h"

#include <unordered_map>

struct GpuTexels
{
    GpuFormat format;
    int bytes;                          // of a pixel; of a block of 4 x 4 where it is packed
    bool packed;                        // as drivers with S3TC read it
    std::uint32_t inside, layout, type; // as OpenGL names them
    const char* channels;               // which of the stored ones are red, green, blue and alpha; 1 is full
};

// Null for formats that cannot be drawn.
const GpuTexels* GPU_texelsOf(GpuFormat format);
std::vector<GpuFormat> GPU_textureFormats(); // all others

class GpuTextures
{
public:
    GpuTextures(); // once there is a context
    ~GpuTextures();
    GpuTextures(const GpuTextures&) = delete;
    GpuTextures& operator=(const GpuTextures&) = delete;

    // None, with the reason, when the driver has no such textures. All three bind textures of their own.
    GpuTexture make(GpuFormat format, int width, int height, int levels, std::string& problem);
    void write(GpuTexture texture, int level, const GpuArea& area, std::span<const std::byte> pixels,
               std::size_t pitch, std::span<const std::uint32_t> palette);
    void free(GpuTexture texture);

    std::uint32_t nameOf(GpuTexture texture) const; // OpenGL's; a white one's for none

private:
    struct Texture
    {
        std::uint32_t name;
        const GpuTexels* texels;
    };
    std::unordered_map<GpuTexture, Texture> m_textures;
    std::uint32_t m_lastId = 0;
};
