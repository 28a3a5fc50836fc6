/*
 * Draws arrays that the caller binds by parameter name. SetSymbol keeps their addresses in
 * m_bound; SetCounts writes them with their lengths into the record, fills the DrawCounts and has
 * the DynamicModel execute the record's method. BindUserVars must come first, since names are
 * looked up in the bound method and Release drops the selections.
 */
#include "qvgl/program/method_instance.h"

#include "qvgl/display/view_port.h"
#include "qvgl/program/interpreter.h"
#include "system/memory.h"
#include "system/print.h"

namespace QVGL
{

ChildMethod::ChildMethod(const RenderMethod& parent)
{
    const std::size_t size = sizeof(DrawRecord) + parent.GetParameterCount() * sizeof(DrawParameter);
    m_record = static_cast<DrawRecord*>(MEM_alloc("QVGL::Draw record", size));
    if (!m_record)
        ERROR_report("QVGL::ChildMethod - out of memory\n");
    // The parameters start with no data and a count of 0.
    MEM_clear(m_record, size);
    m_record->method = RenderMethod::CreateChild(parent);
}

ChildMethod::ChildMethod(BuiltInMethod parent) : ChildMethod(GetBuiltInMethod(parent)) {}

// The shared pointer keeps the built-in parent alive. As a member it is let go only after the
// destructor's body has destroyed the child.
ChildMethod::ChildMethod(std::shared_ptr<const RenderMethod> parent) : ChildMethod(*parent)
{
    m_builtIn = std::move(parent);
}

ChildMethod::~ChildMethod()
{
    RenderMethod::DestroyChild(m_record->method.get());
    MEM_free(m_record);
}

// Keeps only the address, so the record must last until Release, which also makes the returned
// indices void.
std::size_t DynamicModel::Add(const DrawRecord& record)
{
    m_records.push_back(&record);
    return m_records.size() - 1;
}

void DynamicModel::Draw() const
{
    ViewPort::PublishModelMatrix(matrix);
    gModelVariant = 0;
    for (const DrawRecord* record : m_records)
        record->method->Execute(*record);
}

bool RenderMethodInstance::BindUserVars(DrawRecord& record)
{
    Release();
    m_counts = MEM_new<DrawCounts>("mUserVarData", 0);
    if (!m_counts)
        return false;
    m_record = &record;
    m_model.Add(record);
    // Starts from the record's present data, so parameters that the caller does not set keep
    // theirs.
    for (const DrawParameter& parameter : std::span(record.parameters(), record.method->GetParameterCount()))
        m_bound.push_back(parameter.data);
    return true;
}

void RenderMethodInstance::Release()
{
    MEM_delete(std::exchange(m_counts, nullptr));
    m_model.Release();
    m_bound.clear();
    m_record = nullptr;
    m_parameterSet = m_indexParameter = std::nullopt;
    m_binding = false;
    m_changed = true;
}

bool RenderMethodInstance::SetPrimitiveType(GpuPrimitive type)
{
    if (type < GpuPrimitive::points || type >= GpuPrimitive::triangleFan)
        return false;
    // With 2 lost vertices GetCapacityLeft returns 16382.
    m_overlap = std::uint32_t(GPU_primitiveRule(type).lost);
    return true;
}

std::optional<std::size_t> RenderMethodInstance::FindParameter(std::string_view name) const
{
    // Without a binding m_bound is empty, so the null m_record is not touched.
    for (std::size_t i = 0; i < m_bound.size(); ++i)
        if (m_record->method->parameterNames[i].get() == name)
            return i;
    return std::nullopt;
}

bool RenderMethodInstance::SelectParameterSet(std::string_view name)
{
    // A name that is not found also clears the earlier selection.
    return (m_parameterSet = FindParameter(name)).has_value();
}

bool RenderMethodInstance::SelectIndexParameter(std::string_view name)
{
    return (m_indexParameter = FindParameter(name)).has_value();
}

bool RenderMethodInstance::SetSymbol(std::string_view name, const void* data, std::size_t elementSize)
{
    const std::optional<std::size_t> index = FindParameter(name);
    if (!index)
        return false;
    m_bound[*index] = const_cast<void*>(data);
    m_changed = true;
    // An array's length is not known before SetCounts, so only a single value goes into the record
    // now.
    if (elementSize == 0)
        m_record->parameters()[*index] = {1, m_bound[*index]};
    return true;
}

bool RenderMethodInstance::SetCounts(std::uint32_t vertices, std::uint32_t elements)
{
    if (m_binding || !m_record)
        return false;
    // 20000 vertices with 0 elements become 16384 of both.
    vertices = std::min(vertices, kCapacity);
    elements = elements ? std::min(elements, kCapacity) : vertices;
    DrawParameter* parameters = m_record->parameters();
    for (std::size_t i = 0; i < m_bound.size(); ++i)
        parameters[i] = {i == m_indexParameter ? elements : vertices, m_bound[i]};
    // Has to follow the loop, which has just written this parameter like the others.
    if (m_parameterSet)
    {
        *m_counts = {elements, vertices, 0, !m_changed};
        parameters[*m_parameterSet] = {1, m_counts};
    }
    m_model.Draw();
    m_changed = vertices == 0 && m_changed; // an empty draw copies nothing
    return true;
}

} // namespace QVGL
