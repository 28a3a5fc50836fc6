// What the encoders of the compressed record types share. Private to this folder.
#pragma once

#include "forge/channels/channels.h"
#include "qvgl/anim/compressed_records.h"

namespace Forge::Channels
{

using At = ObjectWriter::At;
using QVGLAnim::RecordType;

// The keys of one float.
using Curve = std::vector<float>;

// Consecutive floats of a pose that are stored as one component.
struct Component
{
    int slot;
    std::vector<Curve> curves;

    int bone() const;
    bool isConstant() const;
};

struct Source
{
    RecordType type;
    std::vector<Component> components;
    int keyCount;
    std::vector<std::uint16_t> times; // of the keys 1 and up; empty for one key a frame
    ChannelOptions options;
};

// Removes the components that never change and returns them.
std::vector<Component> takeConstants(std::vector<Component>& components);
// Returns the code from 0 to `largest` that is nearest to the number.
int nearestCode(float number, int largest);

// A record's bytes while they are put together.
class RecordBytes
{
public:
    template<class T>
    void add(const T& value, std::size_t size = sizeof(T))
    {
        const auto bytes = std::as_bytes(std::span(&value, 1)).first(size);
        m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end());
    }
    void align(std::size_t to) { m_bytes.resize((m_bytes.size() + to - 1) / to * to); }
    At writeTo(ObjectWriter& file) const { return file.addBytes(m_bytes, 4); }

private:
    std::vector<std::byte> m_bytes;
};

// Adds a list to the file and makes a field of a record refer to it. An empty list leaves the field null.
template<class Head, class Field, class Item>
void referToList(ObjectWriter& file, At record, Field Head::*field, const std::vector<Item>& list)
{
    static const Head kHead{};
    const auto offset =
        reinterpret_cast<const char*>(&(kHead.*field)) - reinterpret_cast<const char*>(&kHead);
    if (!list.empty())
        file.refer(record + At(offset), file.addBytes(std::as_bytes(std::span(list)), alignof(Item)));
}

std::vector<std::uint16_t> slotList(std::span<const Component> components);
std::vector<std::uint8_t> boneList(std::span<const Component> components);

At addStream(ObjectWriter& file, const Source& source);
At addPackedFloats(ObjectWriter& file, Source source);
At addPackedQuats(ObjectWriter& file, Source source);
At addPackedHinges(ObjectWriter& file, const Source& source);
At addFixedVectors(ObjectWriter& file, Source source);
At addHalfQuats(ObjectWriter& file, Source source, std::optional<At> linked);

} // namespace Forge::Channels
