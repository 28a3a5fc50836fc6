// The matrices and constants that object files import by name. The display manager enters them into the
// global symbol table before any file is loaded.
#pragma once

#include "qvgl/object/symbols.h"
#include "system/matrix.h"

namespace QVGL
{

// Constants for the shaders of render methods.
namespace RenderMethodConstants
{
inline Vector4 *gReflectionConstants = nullptr, *gSkinningConstants = nullptr, *gZeroOneTwoThree = nullptr,
               *gShadowColour = nullptr, *gEnvMapConstants = nullptr;
inline Matrix4* gShadowProjectionMatrix = nullptr;
// -width / 2, -height / 2, 2 / width, -2 / height of the current view port
inline Vector4* gScreenInfo = nullptr;
inline Vector4* gFogParameters = nullptr; // -1 / range, end / range, unused, density
} // namespace RenderMethodConstants

class PublishedSymbols
{
public:
    PublishedSymbols();
    ~PublishedSymbols();

private:
    template<class Value>
    void publish(Value*& place, std::string_view name, const Value& value);

    std::vector<std::unique_ptr<SymbolEntry<Ref<void>>>> m_entries;
    std::vector<void*> m_blocks;
};

} // namespace QVGL
