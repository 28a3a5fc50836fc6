// The frame buffer into which an OpenGL device draws. It is kept upside down (rules.h tells why), shown in a
// window, and can be read back.
#pragma once

#include "platform/gpu/gpu.h"

class GpuPicture
{
public:
    GpuPicture(); // needs a current OpenGL context
    ~GpuPicture();
    GpuPicture(const GpuPicture&) = delete;
    GpuPicture& operator=(const GpuPicture&) = delete;

    bool make(const GpuSetup& setup);
    void select() const; // makes it the target of the draws that follow
    // As Gpu::clear(), limited to the scissor rectangle.
    void clear(std::uint32_t what, std::uint32_t colour, float depth, std::uint32_t stencil) const;
    bool hasAlpha() const { return m_hasAlpha; }
    void show() const; // copies it into the window of its setup
    void read(std::span<std::byte> pixels, int width, int height) const; // scaled to this size
    void setGamma(const GpuGamma& gamma);

private:
    GpuSetup m_setup;
    bool m_hasAlpha = false;
    // OpenGL's names of the frame buffer, its colour texture and its depth buffer
    std::uint32_t m_frame = 0, m_colours = 0, m_depths = 0;
    std::uint32_t m_gamma = 0, m_program = 0, m_noVertices = 0;
};
