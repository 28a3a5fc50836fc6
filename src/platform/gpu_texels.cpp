#include "platform/gpu_texels.h"

#include <epoxy/gl.h>

static constexpr GpuTexels kTexels[] = {
    {GpuFormat::r8g8b8, 3, false, GL_RGB8, GL_BGR, GL_UNSIGNED_BYTE, "RGB1"},
    {GpuFormat::a8r8g8b8, 4, false, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, "RGBA"},
    {GpuFormat::x8r8g8b8, 4, false, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, "RGB1"},
    {GpuFormat::r5g6b5, 2, false, GL_RGB8, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, "RGB1"},
    {GpuFormat::x1r5g5b5, 2, false, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, "RGB1"},
    {GpuFormat::a1r5g5b5, 2, false, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, "RGBA"},
    {GpuFormat::a4r4g4b4, 2, false, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, "RGBA"},
    {GpuFormat::x4r4g4b4, 2, false, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, "RGB1"},
    {GpuFormat::p8, 1, false, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, "RGBA"}, // as its palette says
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
