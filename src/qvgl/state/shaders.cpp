/*
 * Keeps one shader object for each distinct sequence of tokens and ties its device handle to the
 * life of the device. A creation call builds a key from the tokens, returns the living object for
 * it, or translates and compiles a new one. The maps hold weak pointers, so callers alone keep a
 * shader alive, and the device hooks walk the same maps to release and recreate handles.
 */
#include "qvgl/state/shaders.h"

#include "qvgl/display/device.h"
#include "qvgl/object/debug_print.h"

namespace QVGL
{

namespace
{

using Words = std::vector<std::uint32_t>;

template<class Object>
std::map<Words, std::weak_ptr<Object>> s_objects;

// The lock keeps the object alive during the call; entries whose object is gone are passed over.
template<class Object, void (Object::*kCall)()>
void callAll()
{
    for (const auto& [words, known] : s_objects<Object>)
        if (const auto object = known.lock())
            (*object.*kCall)();
}

template<class Object>
constexpr DeviceHooks kHooks = {.firstOpen = callAll<Object, &Object::Recreate>,
                                .beforeReset = callAll<Object, &Object::Release>,
                                .afterReset = callAll<Object, &Object::Recreate>,
                                .close = callAll<Object, &Object::Release>};

const DeviceMember kVertexMember(DevicePlace::vertexShaders, kHooks<VertexShaderObject>);
const DeviceMember kPixelMember(DevicePlace::pixelShaders, kHooks<PixelShaderObject>);

// Returns null if the tokens cannot be translated or the device refuses the program. Failures are
// not stored, so the same tokens are tried again next time.
template<class Object, class Translate>
std::shared_ptr<Object> share(const Words& words, Translate translate)
{
    // Expired entries must go first: a stale one would be found below and lock to null, and would
    // also block the emplace.
    std::erase_if(s_objects<Object>, [](const auto& entry) { return entry.second.expired(); });
    if (const auto known = s_objects<Object>.find(words); known != s_objects<Object>.end())
        return known->second.lock();

    const GpuProgramText program = translate();
    std::string problem = program.problem;
    if (problem.empty())
    {
        const auto object = std::make_shared<Object>(program);
        // Without a device an empty handle is no failure. The object is stored all the same, and
        // the hook for the first opening compiles it.
        if (!GetDevice() || std::uint32_t(object->GetHandle()))
            return s_objects<Object>.emplace(words, object).first->second.lock();
        problem = GetDevice()->takeProblem();
    }
    DebugPrintf(0, "QVGL::ShaderObject - a program cannot be run: %s\n", problem.c_str());
    return nullptr;
}

} // namespace

template<class Handle>
void ShaderObject<Handle>::Release()
{
    // Wrapped handles have no program and are not freed here, as they belong to someone else.
    // Clearing the handle makes a second release, such as the destructor's after the device has
    // closed, do nothing.
    if (m_program && m_handle != Handle::none)
        GetDevice()->freeShader(std::exchange(m_handle, Handle::none));
}

template<class Handle>
void ShaderObject<Handle>::Recreate()
{
    // A handle that is still held is kept, since overwriting it would lose the shader on the
    // device.
    if (!m_program || m_handle != Handle::none || !GetDevice())
        return;
    if constexpr (std::is_same_v<Handle, GpuVertexShader>)
        m_handle = GetDevice()->makeVertexShader(m_program->elements, m_program->body);
    else
        m_handle = GetDevice()->makePixelShader(m_program->body);
}

// The header's constructor and destructor call Recreate and Release, whose bodies are only here,
// so both kinds must be instantiated here.
template class ShaderObject<GpuVertexShader>;
template class ShaderObject<GpuPixelShader>;

std::shared_ptr<VertexShaderObject> CreateVertexShaderObject(GpuTokens declaration, GpuTokens function)
{
    // The key holds the declaration up to its end mark, then exactly one mark, then the function.
    // The mark keeps the two apart: without it, A B with C and A with B C would share a key.
    // Tokens behind the mark do not affect it.
    Words words(declaration.begin(), std::ranges::find(declaration, GpuToken::kDeclarationEnd));
    words.push_back(GpuToken::kDeclarationEnd);
    words.insert(words.end(), function.begin(), function.end());
    return share<VertexShaderObject>(words, [&] { return GPU_readVertexProgram(declaration, function); });
}

std::shared_ptr<PixelShaderObject> CreatePixelShaderObject(GpuTokens function)
{
    // Such an object has no program, so it needs no entry in the map and no work at a reset.
    if (function.empty())
        return std::make_shared<PixelShaderObject>(GpuPixelShader::none);
    return share<PixelShaderObject>({function.begin(), function.end()},
                                    [&] { return GPU_readPixelProgram(function); });
}

} // namespace QVGL
