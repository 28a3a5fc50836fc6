// The picture that an OpenGL device draws: kept upside down (rules.h), shown in a window, read back.
#pragma once

#include "platform/gpu/gpu.h"

class GpuPicture
{
public:
    GpuPicture(); // once there is a context
    ~GpuPicture();
    GpuPicture(const GpuPicture&) = delete;
    GpuPicture& operator=(const GpuPicture&) = delete;

    bool make(const GpuSetup& setup);
    void select() const; // as what is drawn into
    // As gpu.h says, within the scissors.
    void clear(std::uint32_t what, std::uint32_t colour, float depth, std::uint32_t stencil) const;
    bool hasAlpha() const { return m_hasAlpha; }
    void show() const;                                                   // in the setup's window
    void read(std::span<std::byte> pixels, int width, int height) const; // scaled
    void setGamma(const GpuGamma& gamma);

private:
    GpuSetup m_setup;
    bool m_hasAlpha = false;
    std::uint32_t m_frame = 0, m_colours = 0, m_depths = 0; // OpenGL's names
    std::uint32_t m_gamma = 0, m_program = 0, m_noVertices = 0;
};
