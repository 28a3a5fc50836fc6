// Immediate drawing with a render method: the caller binds its own arrays by name and says how much to draw.
//
//     QVGL::ChildMethod method(QVGL::BuiltInMethod::daGouraud);
//     QVGL::RenderMethodInstance instance;
//     instance.BindUserVars(method.record());
//     instance.SelectParameterSet("Parameters");
//     instance.BeginBind();                       // also whenever the arrays' contents have changed
//     instance.SetSymbol("WVP", QVGL::ViewPort::gpModelViewProjectionMatrix);
//     instance.SetSymbol("State", state);
//     instance.SetSymbol("Coordinates", coordinates, sizeof(Vector4)); …
//     instance.EndBind();
//     instance.SetCounts(vertices, vertices);     // draws
//
// Everything that is bound must lie in the memory region (MEM_alloc, MEM_new).
#pragma once

#include "platform/gpu/formats.h"
#include "qvgl/program/built_in_methods.h"
#include "system/matrix.h"

#include <optional>
#include <string_view>
#include <vector>

namespace QVGL
{

// Owns a child of a render method and an empty draw record for it.
class ChildMethod
{
public:
    explicit ChildMethod(BuiltInMethod parent);
    explicit ChildMethod(const RenderMethod& parent);
    ~ChildMethod();
    ChildMethod(const ChildMethod&) = delete;
    ChildMethod& operator=(const ChildMethod&) = delete;

    DrawRecord& record() const { return *m_record; }

private:
    explicit ChildMethod(std::shared_ptr<const RenderMethod> parent);

    std::shared_ptr<const RenderMethod> m_builtIn;
    DrawRecord* m_record;
};

// A world matrix and draw records, put together at run time.
class DynamicModel
{
public:
    std::size_t Add(const DrawRecord& record); // returns the entry's index
    void Draw() const;
    void Release() { m_records.clear(); }

    Matrix4 matrix;

private:
    std::vector<const DrawRecord*> m_records;
};

class RenderMethodInstance
{
public:
    static constexpr std::uint32_t kCapacity = 16384; // vertices, and elements, of one draw

    RenderMethodInstance() = default;
    ~RenderMethodInstance() { Release(); }
    RenderMethodInstance(const RenderMethodInstance&) = delete;
    RenderMethodInstance& operator=(const RenderMethodInstance&) = delete;

    // Attaches the record, which must outlive the binding. Returns false if there is no memory.
    bool BindUserVars(DrawRecord& record);
    void Release();

    // Returns false for a triangle fan. What is drawn follows the bound primitive state.
    bool SetPrimitiveType(GpuPrimitive type);
    // Returns the capacity less the vertices that a strip repeats when it continues in another draw.
    std::uint32_t GetCapacityLeft() const { return kCapacity - m_overlap; }

    std::optional<std::size_t> FindParameter(std::string_view name) const;
    // These three return false if the method has no such parameter.
    bool SelectParameterSet(std::string_view name);   // the parameter that receives the DrawCounts
    bool SelectIndexParameter(std::string_view name); // the parameter that receives the element count
    bool SetSymbol(std::string_view name, const void* data, std::size_t elementSize = 0); // 0: a single value

    void BeginBind() { m_binding = m_changed = true; }
    void EndBind() { m_binding = false; }
    void SetMatrix(const Matrix4& world) { m_model.matrix = world; }
    // Draws; 0 elements means as many as vertices. Returns false between BeginBind and EndBind.
    bool SetCounts(std::uint32_t vertices, std::uint32_t elements);

private:
    DynamicModel m_model;
    DrawRecord* m_record = nullptr;
    std::vector<Ref<void>> m_bound; // by parameter
    DrawCounts* m_counts = nullptr; // in the memory region
    std::optional<std::size_t> m_parameterSet, m_indexParameter;
    std::uint32_t m_overlap = 0;
    bool m_binding = false, m_changed = true;
};

} // namespace QVGL
