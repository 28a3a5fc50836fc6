/*
 * Wraps a module's vertex arrays in a render method instance and draws from them. Both create
 * functions go through one helper, which sets the defaults and leaves the binding open, so that
 * the textured kind can add its own symbols before closing it. Each finished array is entered in
 * one list, through which the deletion and the texture exchange reach it. The setters write to the
 * array's own state, which was bound once by address.
 */
#include "render/scene/draw_arrays.h"

#include "render/frame/overlays.h"
#include "system/memory.h"

namespace
{

using SGRDA::DrawArray;

// They lie in the memory region, since their draw records refer to their state and texture record.
std::vector<DrawArray*> s_drawArrays;

const ShellStep kDeleteDrawArrays(RendererCleanUp::drawArrays, "draw arrays", SGRDA_deleteAll);

// Leaves the array's binding open.
DrawArray* createDrawArray(std::string_view tag, QVGL::BuiltInMethod method,
                           std::span<const Vector4> coordinates, std::span<const std::uint32_t> colours)
{
    // Either step can fail, the allocation or the binding of the method's variables. In both cases
    // the array has not entered the list yet, so nothing else refers to it.
    DrawArray* const array = MEM_new<DrawArray>(tag, 0, method);
    if (!array || !array->instance.BindUserVars(array->method.record()))
    {
        SGR_print("SGRDA_create - there is no memory for a draw array\n");
        MEM_delete(array);
        return nullptr;
    }
    s_drawArrays.push_back(array);
    // The shorter array sets the limit: 300 coordinates with 200 colours give room for 200
    // vertices.
    array->capacity = std::min(coordinates.size(), colours.size());

    QVGL::GeoPrimState& state = array->state;
    state.SetTextureEnable(method == QVGL::BuiltInMethod::daTexture);
    state.SetTransparencyMethod(QVGL::Transparency::alpha);
    SGRDA_setBlend(*array, BlendMode::alpha);
    SGRDA_setAlphaRef(*array, 1);
    SGRDA_setPrimType(*array, PrimitiveKind::triangles);

    QVGL::RenderMethodInstance& instance = array->instance;
    // The symbols are bound by address and not set again when a module refills its arrays. The
    // vertex storage must therefore neither move nor be freed while the array is in use.
    instance.SelectParameterSet("Parameters");
    instance.BeginBind();
    instance.SetSymbol("WVP", QVGL::ViewPort::gpModelViewProjectionMatrix);
    instance.SetSymbol("State", &state);
    instance.SetSymbol("Coordinates", coordinates.data(), sizeof(Vector4));
    instance.SetSymbol("Colours", colours.data(), sizeof(std::uint32_t));
    return array;
}

void showTexture(DrawArray& array, const SGRTEX::Texture* texture)
{
    // The pointer is kept for the comparison in SGRDA_replaceTexture, while the record is what the
    // render method reads. Both must change together. A null texture gives the record a null
    // shape.
    array.texture = texture;
    array.record.SetShape(texture ? texture->shape : nullptr);
}

} // namespace

DrawArray* SGRDA_createGouraud(std::span<const Vector4> coordinates, std::span<const std::uint32_t> colours)
{
    DrawArray* const array =
        createDrawArray("SGSM::DrawArray GourObj", QVGL::BuiltInMethod::daGouraud, coordinates, colours);
    if (array)
        SGRDA_endBind(*array);
    return array;
}

DrawArray* SGRDA_createTextured(const SGRTEX::Texture* texture, std::span<const Vector4> uvs,
                                std::span<const Vector4> coordinates, std::span<const std::uint32_t> colours)
{
    DrawArray* const array =
        createDrawArray("SGSM::DrawArray TexObj", QVGL::BuiltInMethod::daTexture, coordinates, colours);
    if (!array)
        return nullptr;
    // Texture coordinates can lower the limit further, so that no vertex is drawn without one.
    array->capacity = std::min(array->capacity, uvs.size());
    showTexture(*array, texture);
    // The record's address is bound, not the texture itself, so a later exchange changes the
    // record in place and needs no new binding.
    array->instance.SetSymbol("Texture", &array->record);
    array->instance.SetSymbol("UV", uvs.data(), sizeof(Vector4));
    SGRDA_endBind(*array);
    return array;
}

void SGRDA_deleteAll()
{
    // Pointers that modules still hold are invalid after this.
    std::ranges::for_each(s_drawArrays, MEM_delete<DrawArray>);
    s_drawArrays.clear();
}

void SGRDA_setPrimType(DrawArray& array, PrimitiveKind kind)
{
    // Strips are refused before anything is changed, so the array keeps its earlier type.
    if (kind == PrimitiveKind::triangleStrip)
        return SGR_print("Warning: SGRDA_setPrimType : Unsupported Prim Type!\n");
    const GpuPrimitive type = kind == PrimitiveKind::lines ? GpuPrimitive::lines : GpuPrimitive::triangles;
    // State and instance must agree on the type. The state's copy also tells SGRDA_setPrimCount
    // how many corners a primitive has.
    array.state.SetPrimitiveType(type);
    array.instance.SetPrimitiveType(type);
}

void SGRDA_setMatrix(DrawArray& array, const Matrix44& world)
{
    array.instance.SetMatrix(world);
}

QVGL::GeoPrimState& SGRDA_getState(DrawArray& array)
{
    return array.state;
}

void SGRDA_setAlphaTest(DrawArray& array, bool on)
{
    array.state.SetAlphaTestEnable(on);
}

void SGRDA_setAlphaRef(DrawArray& array, int reference)
{
    array.state.SetAlphaCompareValue(std::uint32_t(reference));
}

void SGRDA_setBlend(DrawArray& array, BlendMode mode)
{
    if (mode == BlendMode::alpha)
        array.state.SetAlphaBlendMode(QVGL::AlphaBlendMode::blend);
    else if (mode == BlendMode::additive)
        array.state.SetAlphaBlendMode(QVGL::AlphaBlendMode::add);
    else if (mode == BlendMode::opaque)
        array.state.SetAlphaBlendMode(QVGL::AlphaBlendMode::off);
}

void SGRDA_setDepthWrite(DrawArray& array, bool on)
{
    array.state.SetZWritesEnable(on);
}

void SGRDA_setDepthTest(DrawArray& array, bool on)
{
    // Without the test the comparison is one that passes at any depth.
    array.state.SetDepthTestMethod(on ? GpuCompare::lessOrEqual : GpuCompare::always);
}

void SGRDA_beginBind(DrawArray& array)
{
    array.instance.BeginBind();
}

void SGRDA_endBind(DrawArray& array)
{
    array.instance.EndBind();
}

void SGRDA_setPrimCount(DrawArray& array, std::size_t count)
{
    // The limit is rounded down to whole primitives. With a capacity of 100, asking for 50
    // triangles gives min(50, 33) * 3 = 99 vertices, and asking for 50 lines gives 100. The type
    // must be set before the count, since it decides the division. If no whole primitive is left,
    // the counts are not submitted.
    const std::size_t corners = array.state.primitiveType == GpuPrimitive::lines ? 2 : 3;
    const auto vertices = std::uint32_t(std::min(count, array.capacity / corners) * corners);
    if (vertices)
        array.instance.SetCounts(vertices, vertices);
}

void SGRDA_replaceTexture(const SGRTEX::Texture& old, const SGRTEX::Texture& texture)
{
    // Textures are matched by address, so the old one must be the same object that the array was
    // given.
    for (DrawArray* array : s_drawArrays)
        if (array->texture == &old)
            showTexture(*array, &texture);
}
