/*
 * Encodes one channel into an object file in memory and loads it from there. The object keeps the
 * image and the loaded file, because the record it hands out comes from them.
 */
#include "lab/channels/encoded_channel.h"

namespace Lab
{

EncodedChannel::EncodedChannel(QVGLAnim::RecordType type, const Forge::BoneKeys& keys,
                               const Forge::ChannelOptions& options)
{
    Forge::ObjectWriter writer;
    const Forge::ObjectWriter::At record = Forge::addChannel(writer, type, keys, options);
    // Adds nothing and only asks where the writer stands: behind the record and its lists, but
    // before the bank.
    m_size = writer.addBytes({}, 1);
    Forge::addBank(writer, "bank", {{"channel", record}});
    const std::vector<std::byte> bytes = writer.write();
    m_image.reset(static_cast<std::byte*>(MEM_alloc("Lab::Channel", bytes.size())));
    std::ranges::copy(bytes, m_image.get());
    m_file.emplace(std::span(m_image.get(), bytes.size()), "channel");
    const auto* bank = static_cast<const AnimationBank*>(m_file->GetAddr("AnimationBank", "bank"));
    if (!bank)
        throw std::runtime_error("the loader refuses the encoded channel");
    m_record = &bank->record(0);
}

} // namespace Lab
