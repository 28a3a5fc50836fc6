// Vertex and pixel shaders, compiled from the tokens in effect blocks (platform/gpu/tokens.h). Equal tokens
// give one shared object, which is recreated on the device after every reset.
#pragma once

#include "platform/gpu/tokens.h"

namespace QVGL
{

template<class Handle>
class ShaderObject
{
public:
    // Wraps a handle that needs no compiling: a fixed-function vertex format, or "no pixel shader".
    explicit ShaderObject(Handle external) : m_handle(external) {}
    explicit ShaderObject(GpuProgramText program) : m_program(std::move(program)) { Recreate(); }
    ~ShaderObject() { Release(); }
    ShaderObject(const ShaderObject&) = delete;
    ShaderObject& operator=(const ShaderObject&) = delete;

    Handle GetHandle() const { return m_handle; } // changes with each device reset

    // Called before and after a device reset.
    void Release();
    void Recreate();

private:
    Handle m_handle = Handle::none;
    std::optional<GpuProgramText> m_program;
};
using VertexShaderObject = ShaderObject<GpuVertexShader>;
using PixelShaderObject = ShaderObject<GpuPixelShader>;

// These return null, with a message, for invalid tokens. A pixel shader without tokens selects the texture
// stages.
std::shared_ptr<VertexShaderObject> CreateVertexShaderObject(GpuTokens declaration, GpuTokens function);
std::shared_ptr<PixelShaderObject> CreatePixelShaderObject(GpuTokens function);

} // namespace QVGL
