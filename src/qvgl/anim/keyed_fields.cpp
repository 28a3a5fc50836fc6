// Keys at any times, each a small record whose fields are packed to as few bits as they need.

#include "qvgl/anim/channel_types.h"

namespace QVGLAnim
{

namespace
{

// Where a field goes, and how wide it is packed and there.
struct Field
{
    std::uint16_t bits;

    int place() const { return bits & 0xFF; }
    int width() const { return (bits >> 11 & 3) + 1; }   // in bytes; 3: it is not stored
    int packedBits() const { return 1 << (bits >> 13); } // 1 to 32
};

// Behind the fields lie the keys, from the next word on: the time, then the packed fields.
struct FieldsRecord : Record
{
    std::uint16_t frames;
    std::uint16_t keyCount;
    std::uint8_t fieldCount;
    std::uint8_t keySize;

    std::span<const Field> fields() const { return {reinterpret_cast<const Field*>(this + 1), fieldCount}; }
    const std::byte* key(int index) const
    {
        const std::size_t head = (sizeof(FieldsRecord) + fieldCount * sizeof(Field) + 3) / 4 * 4;
        return reinterpret_cast<const std::byte*>(this) + head + std::size_t(index) * keySize;
    }
    float time(int index) const
    {
        float time;
        std::memcpy(&time, key(index), sizeof time);
        return time;
    }
    int firstBehind(float time) const // key
    {
        int low = 0, high = keyCount;
        while (low < high)
            if (const int middle = (low + high) / 2; this->time(middle) <= time)
                low = middle + 1;
            else
                high = middle;
        return low;
    }
};
static_assert(sizeof(FieldsRecord) == 10);

class RecordChannel : public Controller
{
public:
    explicit RecordChannel(const Record& record) : m_record(static_cast<const FieldsRecord&>(record)) {}

    std::uint16_t GetDataId() const override { return m_record.dataId; }
    std::optional<float> GetLength() const override { return m_record.frames; }
    bool SampleRecord(float time, KeyFields& fields) override
    {
        unpack(std::max(m_record.firstBehind(time) - 1, 0), fields);
        return true;
    }
    std::optional<float> FindNextKey(float time, const KeyTest& accepts) override
    {
        for (int key = m_record.firstBehind(time); key < m_record.keyCount; ++key)
        {
            KeyFields fields{};
            unpack(key, fields);
            if (accepts(fields))
                return m_record.time(key);
        }
        return {};
    }

private:
    void unpack(int key, KeyFields& fields) const;

    const FieldsRecord& m_record;
};

} // namespace

// Calls for each field with its first bit in a key.
template<class Each>
static int walk(const FieldsRecord& record, Each each)
{
    int bit = 8 * sizeof(float);
    for (const Field field : record.fields())
    {
        if (bit % 8 + field.packedBits() > 8) // none begins in one byte and ends in the next
            bit = (bit + 7) / 8 * 8;
        each(field, bit);
        bit += field.packedBits();
    }
    return bit;
}

void RecordChannel::unpack(int key, KeyFields& fields) const
{
    const std::byte* from = m_record.key(key);
    walk(m_record,
         [&](Field field, int bit)
         {
             const int packed = field.packedBits();
             std::uint32_t value = 0;
             std::memcpy(&value, from + bit / 8, std::size_t(std::max(packed / 8, 1)));
             if (packed < 8) // the high bits come first
                 value = value >> (8 - bit % 8 - packed) & ((1u << packed) - 1);
             if (field.width() != 3)
                 std::memcpy(&fields[field.place()], &value, std::size_t(field.width()));
         });
}

static std::string check(const Record& head, const DynamicLoader& file)
{
    const auto* whole = recordAs<FieldsRecord>(head, file);
    if (!whole || whole->keyCount == 0 || !file.holds(whole->fields().data(), whole->fieldCount) ||
        !file.holds(whole->key(0), std::uint64_t(whole->keyCount) * whole->keySize))
        return "has keys that do not end";
    const FieldsRecord& record = *whole;
    bool fits = true;
    const int bits = walk(record,
                          [&](Field field, int)
                          {
                              fits =
                                  fits && field.packedBits() <= 32 &&
                                  std::size_t(field.place() + field.width()) <= std::tuple_size_v<KeyFields>;
                          });
    if (!fits || bits > 8 * record.keySize)
        return "has keys with misplaced fields";
    for (int i = 1; i < record.keyCount; ++i)
        if (!(record.time(i - 1) <= record.time(i)))
            return "has keys in a wrong order";
    return "";
}

const ChannelType kKeyedFields = {check, createChannel<RecordChannel>};

} // namespace QVGLAnim
