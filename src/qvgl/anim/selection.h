// Decides which of a record's components a compressed channel decodes and writes.
#pragma once

#include "qvgl/anim/bone_pose.h"
#include "qvgl/anim/pool.h"

#include <cstdint>
#include <optional>

namespace QVGLAnim
{

// Returns whether the floats from `slot` on lie inside the target and belong to a bone of the mask.
inline bool isSelected(int slot, int floats, std::span<const float> target, const BoneMask* mask)
{
    const auto bone = std::size_t(slot / kSlotsPerBone);
    return std::size_t(slot + floats) <= target.size() && (!mask || (bone < mask->size() && (*mask)[bone]));
}

// The list of selected components. It is rebuilt when the mask's contents or the target's size change.
class ComponentSelection
{
public:
    ComponentSelection(int components, int floatsEach)
        : m_list(std::size_t(components)), m_components(components), m_floatsEach(floatsEach)
    {
    }
    bool hasMemory() const { return bool(m_list); }
    std::span<const std::uint16_t> list() const { return {m_list.data(), m_count}; }

    // Returns true if the list was rebuilt. The caller must then drop its cached keys, because the components
    // that were left out have not been kept up to date.
    template<class SlotOf>
    bool update(std::span<const float> target, const BoneMask* mask, SlotOf slotOf)
    {
        if (target.size() == m_targetSize && (mask ? m_mask == *mask : !m_mask))
            return false;
        m_targetSize = target.size();
        m_mask = mask ? std::optional(*mask) : std::nullopt;
        m_count = 0;
        for (int i = 0; i < m_components; ++i)
            if (isSelected(slotOf(i), m_floatsEach, target, mask))
                m_list[m_count++] = std::uint16_t(i);
        return true;
    }

private:
    PoolArray<std::uint16_t> m_list;
    int m_components, m_floatsEach;
    std::size_t m_count = 0, m_targetSize = 0;
    std::optional<BoneMask> m_mask;
};

} // namespace QVGLAnim
