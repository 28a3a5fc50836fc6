/*
 * Translates a device's numbered states into OpenGL calls. send() compares groups of states with
 * the copy in m_told and calls OpenGL for those that differ, or for all of them while m_known is
 * false, as at the start and after forget(). Each sampler is compared and remembered by
 * sendSampler(), the render states by send() itself. The copy of the render states and m_known are
 * updated last, because the comparisons need the old ones.
 */
#include "platform/gpu/states.h"

#include <epoxy/gl.h>

#include <algorithm>

namespace
{

// The state's value is the index in this table and the four below. pick() gives entry 0 for values
// past the end, so an unknown factor acts as GL_ONE.
constexpr GLenum kBlends[] = {GL_ONE,
                              GL_ZERO,
                              GL_ONE,
                              GL_SRC_COLOR,
                              GL_ONE_MINUS_SRC_COLOR,
                              GL_SRC_ALPHA,
                              GL_ONE_MINUS_SRC_ALPHA,
                              GL_DST_ALPHA,
                              GL_ONE_MINUS_DST_ALPHA,
                              GL_DST_COLOR,
                              GL_ONE_MINUS_DST_COLOR,
                              GL_SRC_ALPHA_SATURATE};
constexpr GLenum kBlendOperations[] = {GL_FUNC_ADD, GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT,
                                       GL_MIN,      GL_MAX};
constexpr GLenum kStencils[] = {GL_KEEP, GL_KEEP,   GL_ZERO,      GL_REPLACE,  GL_INCR,
                                GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
constexpr GLint kAddresses[] = {GL_REPEAT,        GL_REPEAT,          GL_MIRRORED_REPEAT,
                                GL_CLAMP_TO_EDGE, GL_CLAMP_TO_BORDER, GL_CLAMP_TO_EDGE};
constexpr GLenum kFills[] = {GL_FILL, GL_POINT, GL_LINE, GL_FILL};

template<class Entry, std::size_t Size>
Entry pick(const Entry (&table)[Size], std::uint32_t value)
{
    return table[value < Size ? value : 0];
}

GLenum compareOf(std::uint32_t value)
{
    // OpenGL numbers its eight comparisons without gaps from GL_NEVER to GL_ALWAYS: 1 gives
    // GL_NEVER, 2 GL_LESS and 8 GL_ALWAYS. Clamping makes 0 act as 1, and anything above 8 as 8.
    return GL_NEVER + std::clamp(value, 1u, 8u) - 1;
}

void toggle(GLenum what, bool on)
{
    if (on)
        glEnable(what);
    else
        glDisable(what);
}

GLint minifierOf(std::uint32_t filter, std::uint32_t mips)
{
    // OpenGL has one value for two choices: how texels are mixed within a level, and how levels
    // are mixed. A smooth filter with `mips` at point gives GL_LINEAR_MIPMAP_NEAREST, which mixes
    // texels of the nearest level only.
    const bool smooth = filter > std::uint32_t(GpuFilter::point);
    if (mips == std::uint32_t(GpuFilter::none))
        return smooth ? GL_LINEAR : GL_NEAREST;
    if (mips == std::uint32_t(GpuFilter::point))
        return smooth ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST;
    return smooth ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR;
}

} // namespace

GpuStates::GpuStates()
{
    glGenSamplers(kGpuStages, m_samplers);
    // By default OpenGL takes flat-shaded values from a triangle's last vertex; here the first one
    // decides.
    glProvokingVertex(GL_FIRST_VERTEX_CONVENTION);
    glFrontFace(GL_CCW);
    // While this test is on, the scissor box limits glClear() as well as drawing.
    glEnable(GL_SCISSOR_TEST);
}

GpuStates::~GpuStates()
{
    glDeleteSamplers(kGpuStages, m_samplers);
}

void GpuStates::send(const GpuSettings& settings, bool pictureHasAlpha)
{
    const auto differs = [&](std::initializer_list<GpuState> states)
    {
        // Without m_known the copy says nothing about OpenGL's real states, so every group counts
        // as changed.
        return !m_known || std::any_of(states.begin(), states.end(),
                                       [&](GpuState state) { return settings[state] != m_told[state]; });
    };
    if (differs({GpuState::depthEnable}))
        toggle(GL_DEPTH_TEST, settings[GpuState::depthEnable]);
    // glClear() obeys this mask too: while it is off, clearing leaves the depths as they are. The
    // same goes for the colour mask and the stencil's write mask.
    if (differs({GpuState::depthWrite}))
        glDepthMask(settings[GpuState::depthWrite] != 0);
    if (differs({GpuState::depthCompare}))
        glDepthFunc(compareOf(settings[GpuState::depthCompare]));
    if (differs({GpuState::fill}))
        glPolygonMode(GL_FRONT_AND_BACK, pick(kFills, settings[GpuState::fill]));
    if (differs({GpuState::dither}))
        toggle(GL_DITHER, settings[GpuState::dither]);
    if (differs({GpuState::cull}))
    {
        // The upside-down picture reverses the direction: triangles that are clockwise on the screen are
        // anticlockwise for OpenGL, whose front faces are anticlockwise.
        toggle(GL_CULL_FACE, settings[GpuState::cull] > std::uint32_t(GpuCull::none));
        // While culling is off, this choice has no effect. Turning it on changes the state, which
        // leads here again.
        glCullFace(settings[GpuState::cull] == std::uint32_t(GpuCull::clockwise) ? GL_FRONT : GL_BACK);
    }
    if (differs({GpuState::colourWrite}))
    {
        const std::uint32_t bits = settings[GpuState::colourWrite];
        // The shift binds first, then &, then &&. The value 5 opens red and blue, and shuts green
        // and alpha.
        glColorMask(bits & 1, bits >> 1 & 1, bits >> 2 & 1, pictureHasAlpha && bits >> 3 & 1);
    }
    // One OpenGL call takes several of these states, so a change in one sends the whole group.
    if (differs(
            {GpuState::blend, GpuState::sourceBlend, GpuState::destinationBlend, GpuState::blendOperation}))
        sendBlending(settings);
    if (differs({GpuState::stencil, GpuState::stencilFail, GpuState::stencilDepthFail, GpuState::stencilPass,
                 GpuState::stencilCompare, GpuState::stencilReference, GpuState::stencilMask,
                 GpuState::stencilWriteMask}))
        sendStencil(settings);
    // This must come before m_known is set: on the first call sendSampler() would otherwise
    // compare with values that OpenGL was never told.
    for (std::size_t stage = 0; stage < settings.stages.size(); ++stage)
        sendSampler(stage, settings.stages[stage]);
    m_told.states = settings.states;
    m_known = true;
}

void GpuStates::sendBlending(const GpuSettings& settings)
{
    std::uint32_t source = settings[GpuState::sourceBlend],
                  destination = settings[GpuState::destinationBlend];
    // These values of the source state set both factors and overrule the destination state.
    // bothSourceAlpha gives the usual transparency: source x alpha + destination x (1 - alpha).
    if (source >= std::uint32_t(GpuBlend::bothSourceAlpha))
    {
        const bool inverse = source == std::uint32_t(GpuBlend::bothOneMinusSourceAlpha);
        source = std::uint32_t(inverse ? GpuBlend::oneMinusSourceAlpha : GpuBlend::sourceAlpha);
        destination = std::uint32_t(inverse ? GpuBlend::sourceAlpha : GpuBlend::oneMinusSourceAlpha);
    }
    toggle(GL_BLEND, settings[GpuState::blend]);
    glBlendFunc(pick(kBlends, source), pick(kBlends, destination));
    // GL_MIN and GL_MAX ignore the factors set above.
    glBlendEquation(pick(kBlendOperations, settings[GpuState::blendOperation]));
}

void GpuStates::sendStencil(const GpuSettings& settings)
{
    toggle(GL_STENCIL_TEST, settings[GpuState::stencil]);
    // The mask is applied to both the reference and the stored value before they are compared.
    glStencilFunc(compareOf(settings[GpuState::stencilCompare]), GLint(settings[GpuState::stencilReference]),
                  settings[GpuState::stencilMask]);
    // The order is fixed by OpenGL: the stencil test fails, the depth test fails, both pass.
    glStencilOp(pick(kStencils, settings[GpuState::stencilFail]),
                pick(kStencils, settings[GpuState::stencilDepthFail]),
                pick(kStencils, settings[GpuState::stencilPass]));
    glStencilMask(settings[GpuState::stencilWriteMask]);
}

void GpuStates::sendSampler(std::size_t stage, const GpuSettings::Stage& wanted)
{
    auto& told = m_told.stages[stage].states;
    // The states from addressU to the end of the enumeration are the sampler's. A change in the
    // earlier ones alone doesn't get past the comparison, so a new sampler state has to stand
    // behind addressU.
    const auto first = std::size_t(GpuStageState::addressU);
    if (m_known && std::equal(told.begin() + first, told.end(), wanted.states.begin() + first))
        return;
    told = wanted.states;
    const auto state = [&](GpuStageState which) { return wanted.states[std::size_t(which)]; };
    const GLuint sampler = m_samplers[stage];
    // Stage n uses texture unit n. A bound sampler overrides the filters and addressing stored in
    // the texture itself.
    glBindSampler(GLuint(stage), sampler);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, pick(kAddresses, state(GpuStageState::addressU)));
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, pick(kAddresses, state(GpuStageState::addressV)));
    const std::uint32_t magnify = state(GpuStageState::magnify), minify = state(GpuStageState::minify);
    glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER,
                        magnify > std::uint32_t(GpuFilter::point) ? GL_LINEAR : GL_NEAREST);
    glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, minifierOf(minify, state(GpuStageState::mips)));
    // The state holds the bit pattern of a float, so it is reinterpreted, not converted.
    glSamplerParameterf(sampler, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(state(GpuStageState::mipBias)));
    // The driver is asked only once, at the first call that gets here.
    static const bool s_anisotropic = epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic");
    // OpenGL rejects values below 1, so a state of 0 is raised to 1, which means no anisotropy.
    if (s_anisotropic)
        glSamplerParameterf(sampler, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                            minify == std::uint32_t(GpuFilter::anisotropic)
                                ? std::max(1.0f, float(state(GpuStageState::anisotropy)))
                                : 1.0f);
    glSamplerParameterfv(sampler, GL_TEXTURE_BORDER_COLOR,
                         GPU_channelsOf(state(GpuStageState::borderColour)).data());
}
