// Encodes delta streams.

#include "forge/channels/encoders.h"

#include <numeric>

namespace Forge::Channels
{

using namespace QVGLAnim;

// Returns the scale at which the codes cover the curve's differences.
static StreamValue fitValue(const Curve& curve, int largestCode)
{
    // A curve of one key has no differences. Its scale of 0 is never divided by, since the loop in
    // addValues starts at key 1.
    if (curve.size() < 2)
        return {0, 0, curve[0]};
    Curve deltas(curve.size());
    // adjacent_difference copies the first value unchanged, so the span below leaves it out of the
    // range.
    std::adjacent_difference(curve.begin(), curve.end(), deltas.begin());
    const auto [least, most] = std::ranges::minmax(std::span(deltas).subspan(1));
    // With differences from -1 to 2 and a largest code of 3 the scale is 1: code 0 stands for -1
    // and code 3 for 2.
    return {least, (most - least) / float(largestCode), curve[0]};
}

static At addValues(ObjectWriter& file, const Source& source)
{
    const int bits = source.options.codeBits, largestCode = (1 << bits) - 1;
    std::vector<Curve> curves;
    for (const Component& component : source.components)
        curves.insert(curves.end(), component.curves.begin(), component.curves.end());
    const DeltaStream head = {std::uint16_t(curves.size()), std::uint8_t(bits)};
    RecordBytes bytes;
    bytes.add(head);
    // One row for each key after the first, whose value each curve already has in its StreamValue.
    std::vector<std::uint8_t> rows(head.rowSize() * std::size_t(source.keyCount - 1));
    for (std::size_t i = 0; i < curves.size(); ++i)
    {
        const StreamValue value = fitValue(curves[i], largestCode);
        bytes.add(value);
        // Each code corrects the error of those before it, so that errors do not add up.
        float decoded = value.rest;
        for (std::size_t key = 1; key < curves[i].size(); ++key)
        {
            const int code =
                nearestCode((curves[i][key] - decoded - value.offset) / value.scale, largestCode);
            decoded += float(code) * value.scale + value.offset;
            // A row holds the codes of all curves side by side. At 4 bits, curve 3 begins at bit
            // 12, so its code goes into byte 1, shifted by 4. Only codes of 16 bits reach into a
            // second byte, so narrower widths must divide 8.
            const std::size_t bit = i * std::size_t(bits), at = (key - 1) * head.rowSize() + bit / 8;
            rows[at] |= std::uint8_t(code << bit % 8);
            if (bits == 16)
                rows[at + 1] = std::uint8_t(code >> 8);
        }
    }
    for (const std::uint8_t byte : rows)
        bytes.add(byte);
    return bytes.writeTo(file);
}

template<class Head>
static At addHead(ObjectWriter& file, const Source& source)
{
    Head head{};
    head.type = source.type;
    head.keyCount = std::uint16_t(source.keyCount);
    RecordBytes bytes;
    // The head goes in without firstSlot, because the slot list itself starts at that place.
    bytes.add(head, sizeof head - sizeof head.firstSlot);
    for (const std::uint16_t slot : slotList(source.components))
        bytes.add(slot);
    const At record = bytes.writeTo(file);
    file.refer(record + sizeof(Record), addValues(file, source));
    return record;
}

At addStream(ObjectWriter& file, const Source& source)
{
    if (source.type == RecordType::stream || source.type == RecordType::quatStream)
        return addHead<StreamRecord>(file, source);
    const At record = addHead<KeyedStreamRecord>(file, source);
    referToList(file, record, &KeyedStreamRecord::times, source.times);
    return record;
}

} // namespace Forge::Channels
