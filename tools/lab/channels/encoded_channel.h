// Encodes bone keys and loads the result as the game would, for lab, the tests and the benchmarks.
#pragma once

#include "forge/channels/channels.h"
#include "qvgl/anim/channel.h"
#include "qvgl/object/loader.h"
#include "system/memory.h"

namespace Lab
{

class EncodedChannel
{
public:
    // Throws if the keys do not fit the type or the loader refuses the record.
    EncodedChannel(QVGLAnim::RecordType type, const Forge::BoneKeys& keys,
                   const Forge::ChannelOptions& options = {});

    const QVGLAnim::Record& record() const { return *m_record; }
    std::unique_ptr<QVGLAnim::Controller> play() const { return QVGLANIM_createChannel(*m_record); }
    // Returns the bytes that the record and its lists take.
    std::size_t size() const { return m_size; }

private:
    std::unique_ptr<std::byte, void (*)(void*)> m_image = {nullptr, [](void* image) { MEM_free(image); }};
    std::optional<DynamicLoader> m_file;
    const QVGLAnim::Record* m_record = nullptr;
    std::size_t m_size = 0;
};

} // namespace Lab
