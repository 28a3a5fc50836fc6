/*
 * Gives each matrix and shader constant that other code reads through a global pointer a heap
 * block of its own, and enters the block's address in the global symbol table under a fixed name.
 * One object owns both blocks and entries, so the pointers are valid only while it lives.
 */
#include "qvgl/display/published.h"

#include "qvgl/display/view_port.h"
#include "system/memory.h"

namespace QVGL
{

// The pointer is taken by reference and set here, so C++ code and importing object files share one
// block, and a write through either is seen by both.
template<class Value>
void PublishedSymbols::publish(Value*& place, std::string_view name, const Value& value)
{
    place = MEM_new<Value>(name, 0, value);
    m_blocks.push_back(place);
    m_entries.push_back(std::make_unique<SymbolEntry<Ref<void>>>(gGlobalSymbols, name, place));
}

PublishedSymbols::PublishedSymbols()
{
    publish(ViewPort::gpViewMatrix, "QVGL::ViewPort::gpViewMatrix", {});
    publish(ViewPort::gpProjectionMatrix, "QVGL::ViewPort::gpProjectionMatrix", {});
    publish(ViewPort::gpViewProjectionMatrix, "QVGL::ViewPort::gpViewProjectionMatrix", {});
    publish(ViewPort::gpModelMatrix, "QVGL::ViewPort::gpModelMatrix", {});
    publish(ViewPort::gpModelViewMatrix, "QVGL::ViewPort::gpModelViewMatrix", {});
    publish(ViewPort::gpModelViewProjectionMatrix, "QVGL::ViewPort::gpModelViewProjectionMatrix", {});

    using namespace RenderMethodConstants;
    publish(gReflectionConstants, "&QVGL::RenderMethodConstants::gReflectionConstants", {1, -1, 1, 1});
    publish(gSkinningConstants, "&QVGL::RenderMethodConstants::gSkinningConstants", {1, 2, 3, 4});
    publish(gZeroOneTwoThree, "&QVGL::RenderMethodConstants::gZeroOneTwoThree", {0, 1, 2, 3});
    publish(gShadowColour, "&QVGL::RenderMethodConstants::gShadowColour", {1, 0.01f, 0.01f, 0.01f});
    publish(gShadowProjectionMatrix, "&QVGL::RenderMethodConstants::gShadowProjectionMatrix", {});
    publish(gEnvMapConstants, "&QVGL::RenderMethodConstants::gEnvMapConstants", {1, 0.25f, 0.5f, 0.75f});
    // Begin of a view port fills this in.
    publish(gScreenInfo, "&QVGL::RenderMethodConstants::gScreenInfo", {});
    publish(gFogParameters, "&QVGL::RenderMethodConstants::gFogParameters", {});
}

PublishedSymbols::~PublishedSymbols()
{
    // The entries lead to the blocks, so they go first; otherwise the table would for a while name
    // freed memory.
    m_entries.clear();
    for (void* block : m_blocks)
        MEM_free(block);
}

} // namespace QVGL
