#include "render/frame/shader_constants.h"

#include "qvgl/object/symbols.h"
#include "render/frame/renderer.h"
#include "system/memory.h"

#include <list>

namespace
{

constexpr std::pair<std::string_view, Vector4 ShaderConstants::*> kConstantNames[] = {
    {"SpecularColour", &ShaderConstants::specularColour},
    {"SpecularmapColour", &ShaderConstants::specularmapColour},
    {"SpecularConstants", &ShaderConstants::specularConstants},
    {"DetailConstants", &ShaderConstants::detailConstants},
    {"EnvmapColour", &ShaderConstants::envmapColour},
    {"GlobalAlphaConstants", &ShaderConstants::globalAlphaConstants},
    {"gShadowColour", &ShaderConstants::shadowColour},
    {"gShadowColour2", &ShaderConstants::shadowFade},
    {"gFixedZValue", &ShaderConstants::fixedZValue}};

ShaderConstants* s_constants = nullptr; // in the memory region, since object files refer to it
std::list<QVGL::SymbolEntry<Ref<void>>> s_constantSymbols;

} // namespace

void SGR_initShaderConstants()
{
    s_constants = MEM_new<ShaderConstants>("SGSM::Shader constants", 0);
    if (!s_constants)
        ERROR_report("SGR_initShaderConstants - out of memory\n");
    for (const auto& [name, member] : kConstantNames)
        s_constantSymbols.emplace_back(QVGL::gGlobalSymbols, name, &(s_constants->*member));
}

void SGR_releaseShaderConstants()
{
    s_constantSymbols.clear();
    MEM_delete(std::exchange(s_constants, nullptr));
}

ShaderConstants& SGR_getShaderConstants()
{
    return *s_constants;
}

void SGR_setShadowColour(const Vector4* colour, float fadeStart, float fadeLength)
{
    QVGL::PCDisplay& display = SGR_getDisplay();
    if (!colour)
        return display.SetStencilEnable(false);
    if (SGR_getStencilBits())
    {
        constexpr std::uint32_t kShadowed = 1;
        display.SetStencilFail(GpuStencil::keep);
        display.SetStencilZFail(GpuStencil::keep);
        display.SetStencilPass(GpuStencil::replace);
        display.SetStencilFunc(GpuCompare::notEqual);
        display.SetStencilRef(kShadowed);
        display.SetStencilMask(kShadowed);
        display.SetStencilWriteMask(kShadowed);
        display.SetStencilEnable(true);
    }
    const float alpha = colour->w;
    s_constants->shadowColour = *colour;
    s_constants->shadowFade = fadeStart > 0 && fadeLength > 0
                                  ? Vector4{fadeStart, alpha - fadeStart, 1 / fadeLength}
                                  : Vector4{alpha};
}
