#include "gui/host/small_objects.h"

#include "system/memory.h"
#include "system/print.h"

namespace GUI
{

SmallObjAllocator::SmallObjAllocator()
    : m_pool(static_cast<std::byte*>(MEM_alloc("GUI::smallobj", kClasses * kBytesPerClass)))
{
}

SmallObjAllocator::~SmallObjAllocator()
{
    if (m_inUse != 0)
        PRINT_channelmessage(PrintChannel::memory, "LeakProtectingAllocator - %zu blocks were not freed\n",
                             m_inUse);
    std::ranges::for_each(m_tracked, MEM_free);
    MEM_free(m_pool);
}

void* SmallObjAllocator::allocate(std::size_t size)
{
    ++m_inUse;
    if (const std::size_t index = (std::max<std::size_t>(size, 1) - 1) / kGranule; index < kClasses && m_pool)
    {
        SizeClass& sizeClass = m_classes[index];
        if (sizeClass.firstFree)
            return std::exchange(sizeClass.firstFree, *static_cast<void**>(sizeClass.firstFree));
        if (const std::size_t end = sizeClass.carved + (index + 1) * kGranule; end <= kBytesPerClass)
            return m_pool + index * kBytesPerClass + std::exchange(sizeClass.carved, end);
    }
    return *m_tracked.insert(MEM_alloc("GUI::smallobj", size)).first;
}

void SmallObjAllocator::free(void* block)
{
    if (!block)
        return;
    --m_inUse;
    const std::size_t index = (std::uintptr_t(block) - std::uintptr_t(m_pool)) / kBytesPerClass;
    if (m_pool && index < kClasses)
        *static_cast<void**>(block) = std::exchange(m_classes[index].firstFree, block);
    else
    {
        m_tracked.erase(block);
        MEM_free(block);
    }
}

} // namespace GUI
