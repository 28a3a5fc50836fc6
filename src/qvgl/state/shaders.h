// Programs for vertices and pixels, as effects bring them in their files (platform/gpu/tokens.h). The same
// words give the same object, which lives while anybody holds it and is on the device whenever there is one.
#pragma once

#include "platform/gpu/tokens.h"

namespace QVGL
{

template<class Handle>
class ShaderObject
{
public:
    // One that stands for a handle of the caller's: a vertex format, or no program for the pixels.
    explicit ShaderObject(Handle external) : m_handle(external) {}
    explicit ShaderObject(GpuProgramText program) : m_program(std::move(program)) { Recreate(); }
    ~ShaderObject() { Release(); }
    ShaderObject(const ShaderObject&) = delete;
    ShaderObject& operator=(const ShaderObject&) = delete;

    Handle GetHandle() const { return m_handle; } // another one after a reset

    // Around a reset.
    void Release();
    void Recreate();

private:
    Handle m_handle = Handle::none;
    std::optional<GpuProgramText> m_program;
};
using VertexShaderObject = ShaderObject<GpuVertexShader>;
using PixelShaderObject = ShaderObject<GpuPixelShader>;

// Null, with a message, for words that cannot be run.
std::shared_ptr<VertexShaderObject> CreateVertexShaderObject(GpuTokens declaration, GpuTokens function);
std::shared_ptr<PixelShaderObject> CreatePixelShaderObject(GpuTokens function); // no words: no program

} // namespace QVGL
