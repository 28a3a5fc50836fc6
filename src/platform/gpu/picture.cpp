/*
 * Draws go into a frame buffer object with a colour texture, which a shader copies into the window
 * while passing each channel through a gamma table. The constructor builds what the copy needs,
 * and make() builds the frame buffer; it has to succeed before select(), clear(), show() or read()
 * make sense. The methods work by changing OpenGL's global state and put little of it back. After
 * show() has drawn to a screen, the window's own frame buffer is bound, so select() has to come
 * before the next draw.
 */
#include "platform/gpu/picture.h"

#include "platform/gpu/shader.h"
#include "platform/gpu/textures.h"
#include "platform/window.h"

#include <epoxy/gl.h>

#include <SDL.h>

// One triangle covers the whole view port: vertices 0, 1 and 2 get the places (0, 0), (2, 0) and
// (0, 2), thus the positions (-1, 1), (3, 1) and (-1, -3). Place y = 0 lies at the top, so the
// picture, stored upside down, comes out upright.
static constexpr const char* kCorners = R"(#version 330 core
out vec2 place;
void main()
{
    place = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
    gl_Position = vec4(place.x * 2.0 - 1.0, 1.0 - place.y * 2.0, 0, 1);
}
)";

static constexpr const char* kBrightness = R"(#version 330 core
uniform sampler2D picture, gamma;
in vec2 place;
out vec4 shown;
float look(float value, int channel)
{
    return texelFetch(gamma, ivec2(int(value * 255.0 + 0.5), channel), 0).r;
}
void main()
{
    vec3 drawn = texture(picture, place).rgb;
    shown = vec4(look(drawn.r, 0), look(drawn.g, 1), look(drawn.b, 2), 1);
}
)";

GpuPicture::GpuPicture()
{
    std::string problem; // required by GPU_link(); both shaders are constant and known to compile
    m_program = GPU_link(kCorners, kBrightness, problem);
    glUseProgram(m_program);
    // The sampler "picture" keeps OpenGL's default, unit 0. show() binds the textures to match.
    glUniform1i(glGetUniformLocation(m_program, "gamma"), 1);
    // The core profile refuses to draw without a vertex array, even if the shader reads no vertex
    // data.
    glGenVertexArrays(1, &m_noVertices);

    glGenTextures(1, &m_gamma);
    // 257 is 65535 / 255, so 0 stays 0, 255 becomes 65535, and this table leaves the colours
    // unchanged.
    GpuGamma straight;
    for (auto& channel : straight)
        for (std::size_t i = 0; i < channel.size(); ++i)
            channel[i] = std::uint16_t(i * 257);
    setGamma(straight);
}

GpuPicture::~GpuPicture()
{
    // The names are still 0 if make() was never called; OpenGL ignores 0 here.
    glDeleteFramebuffers(1, &m_frame);
    glDeleteTextures(1, &m_colours);
    glDeleteRenderbuffers(1, &m_depths);
    glDeleteTextures(1, &m_gamma);
    glDeleteVertexArrays(1, &m_noVertices);
    glDeleteProgram(m_program);
}

// Works on the texture bound to the active unit. OpenGL's default filter expects mipmaps, and
// without them the texture would be incomplete and read as black.
static void setPlainFilters(int filter)
{
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
}

// Can be called again for another size: the names stay and only the storage is replaced. On
// failure the incomplete frame buffer stays bound.
bool GpuPicture::make(const GpuSetup& setup)
{
    m_setup = setup;
    // The texture has an alpha channel in any case, so this flag has to tell whether it may be
    // written.
    m_hasAlpha = setup.picture == GpuFormat::a8r8g8b8 || setup.picture == GpuFormat::a1r5g5b5;
    if (!m_frame)
    {
        glGenFramebuffers(1, &m_frame);
        glGenTextures(1, &m_colours);
        glGenRenderbuffers(1, &m_depths);
    }
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, m_colours);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, setup.width, setup.height, 0, GL_BGRA, GL_UNSIGNED_BYTE,
                 nullptr);
    setPlainFilters(GL_LINEAR);
    glBindFramebuffer(GL_FRAMEBUFFER, m_frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, m_colours, 0);

    // One depth format with a stencil serves every format that can be asked for.
    const bool deep = setup.depth != GpuFormat::none;
    if (deep)
    {
        glBindRenderbuffer(GL_RENDERBUFFER, m_depths);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, setup.width, setup.height);
    }
    // Attaching 0 removes a depth buffer that an earlier call may have left.
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER,
                              deep ? m_depths : 0);
    if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
        return false;

    // The scissor test would limit the clearing below to a part of the picture.
    glDisable(GL_SCISSOR_TEST);
    // In formats without alpha it stays 1, because clear() and draws don't write it.
    glColorMask(true, true, true, true);
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    // The colour isn't among the flags, so the black just written stays.
    clear(kGpuClearDepth | kGpuClearStencil, 0, 1, 0);
    return true;
}

void GpuPicture::select() const
{
    glBindFramebuffer(GL_FRAMEBUFFER, m_frame);
}

void GpuPicture::clear(std::uint32_t what, std::uint32_t colour, float depth, std::uint32_t stencil) const
{
    // The write masks apply to glClear() too, so a mask left closed by a draw would block it. They
    // stay as set here, and later draws have to set their own.
    glColorMask(true, true, true, m_hasAlpha);
    glDepthMask(true);
    glStencilMask(~0u);
    const auto [red, green, blue, alpha] = GPU_channelsOf(colour);
    glClearColor(red, green, blue, alpha);
    glClearDepth(depth);
    glClearStencil(GLint(stencil));
    glClear((what & kGpuClearColour ? GL_COLOR_BUFFER_BIT : 0u) |
            (what & kGpuClearDepth ? GL_DEPTH_BUFFER_BIT : 0u) |
            (what & kGpuClearStencil ? GL_STENCIL_BUFFER_BIT : 0u));
}

void GpuPicture::show() const
{
    if (!WINDOW_hasScreen())
    {
        glFinish(); // without a screen to wait for, frames would pile up in the driver
        return;
    }
    const WindowSize window = m_setup.window->size();
    const WindowPlace place = m_setup.window->picturePlace();
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    // Settings left by the draws would otherwise affect the copy as well.
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_STENCIL_TEST);
    glDisable(GL_BLEND);
    glDisable(GL_CULL_FACE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glColorMask(true, true, true, true);
    // Blackens the borders that remain where the picture doesn't fill the window.
    glClearColor(0, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);

    // OpenGL counts from the bottom, the window from the top: in a window 600 high, a picture 480
    // high at y = 50 starts at 70.
    glViewport(place.x, window.height - place.y - place.height, place.width, place.height);
    glDepthRange(0, 1);
    glUseProgram(m_program);
    glBindVertexArray(m_noVertices);
    for (const auto& [unit, texture] : {std::pair(0u, m_colours), std::pair(1u, m_gamma)})
    {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_2D, texture);
        // A sampler object left on the unit would override the texture's own filters.
        glBindSampler(unit, 0);
    }
    glDrawArrays(GL_TRIANGLES, 0, 3);
    SDL_GL_SwapWindow(m_setup.window->handle());
}

// Reads from the bound read frame buffer and leaves `pixels` untouched if it is too small. OpenGL
// starts with the bottom row, which here holds the top of the picture.
static void readSelected(GpuFormat format, std::span<std::byte> pixels, int width, int height)
{
    const GpuTexels* texels = GPU_texelsOf(format);
    if (pixels.size() < std::size_t(width) * std::size_t(height) * std::size_t(texels->bytes))
        return;
    // By default rows are padded to 4 bytes: three 2-byte pixels would take 8 bytes instead of 6,
    // more than the size check allows for.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, width, height, texels->layout, texels->type, pixels.data());
}

void GpuPicture::read(std::span<std::byte> pixels, int width, int height) const
{
    select();
    if (width == m_setup.width && height == m_setup.height)
        return readSelected(m_setup.picture, pixels, width, height);
    // The graphics adapter scales the picture before it is read: copying it in full size would take longer
    // than a frame.
    GLuint frame = 0, colours = 0;
    glGenFramebuffers(1, &frame);
    glGenRenderbuffers(1, &colours);
    glBindRenderbuffer(GL_RENDERBUFFER, colours);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);
    // Only the draw target changes; select() has left the picture as the source of the blit.
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frame);
    glFramebufferRenderbuffer(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, colours);
    // The scissor test would clip the blit. It stays off after the call.
    glDisable(GL_SCISSOR_TEST);
    glBlitFramebuffer(0, 0, m_setup.width, m_setup.height, 0, 0, width, height, GL_COLOR_BUFFER_BIT,
                      GL_LINEAR);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
    readSelected(m_setup.picture, pixels, width, height);
    glDeleteFramebuffers(1, &frame);
    glDeleteRenderbuffers(1, &colours);
    // Deleting a bound frame buffer binds the window's instead, so the picture has to be selected
    // again.
    select();
}

// Takes effect at the next show(). The three channels must lie one after the other, 256 values
// each, as they become the rows of the texture.
void GpuPicture::setGamma(const GpuGamma& gamma)
{
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, m_gamma);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_R16, 256, 3, 0, GL_RED, GL_UNSIGNED_SHORT, gamma.data());
    setPlainFilters(GL_NEAREST);
}
