/*
 * Builds the bytes of an event file and of a phrase record's header and data in memory. Both go
 * through a writer that appends to a buffer, low byte first unless the big variant is called. The
 * event file nests events, templates and parts, and each level reserves a table of 16-bit offsets
 * that is filled in as its entries are reached. The offsets count words of four bytes, so each
 * entry has to start aligned. A record joins its recordings with their streams by index, so both
 * must come in the same order and number.
 */
#include "forge/speech/records.h"

#include "system/byte_order.h"

namespace Forge
{

namespace
{

class Writer
{
public:
    std::size_t size() const { return m_bytes.size(); }
    // Keeps the low eight bits, which put16 relies on when it passes a larger value.
    void put8(std::size_t value) { m_bytes.push_back(std::byte(value)); }
    void put16(std::size_t value)
    {
        put8(value);
        put8(value >> 8);
    }
    void putBig16(std::size_t value)
    {
        put8(value >> 8);
        put8(value);
    }
    void put32(std::uint32_t value)
    {
        put16(value);
        put16(value >> 16);
    }
    void fill(std::size_t count, int value = 0) { m_bytes.resize(m_bytes.size() + count, std::byte(value)); }
    // The outer remainder avoids a full unit of padding: with a unit of 4, a size of 6 gets two
    // zero bytes and a size of 8 gets none.
    void align(std::size_t unit) { fill((unit - m_bytes.size() % unit) % unit); }
    void append(std::span<const std::byte> bytes)
    {
        m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end());
    }
    // The distance from `base` to the end, in words, goes into the 16 bits at `at`.
    void point(std::size_t at, std::size_t base)
    {
        // Both places must be multiples of four, or the division would lose the rest. The two
        // bytes at `at` have to be reserved beforehand.
        const std::size_t words = (size() - base) / 4;
        if (words > 0xFFFF)
            throw Error("there are too many texts for one event file");
        BYTES_writeLittle<std::uint16_t>(&m_bytes[at], std::uint16_t(words));
    }
    std::vector<std::byte> take() { return std::move(m_bytes); }

private:
    std::vector<std::byte> m_bytes;
};

constexpr int kClockRate = 60; // lifetimes count steps of the match

void writeCondition(Writer& out, std::uint32_t allowed, int code)
{
    // A condition takes eight bytes, which keeps whatever follows it aligned.
    out.put32(allowed);
    out.put8(std::size_t(code));
    out.fill(3);
}

void writeNamePart(Writer& out, const SpeechEventRecord& event, int argument, Mood mood)
{
    constexpr int kEmphasis = 2;
    // Arguments count from 1 in the script and in the file, but from 0 in this array.
    const bool isSide = SPEECH_infoOf(event.event).arguments[argument - 1] == SpeechMask::team;
    out.put16(std::size_t(isSide ? SpeechEvent::sideName : SpeechEvent::playerName));
    out.put8(std::size_t(argument));
    out.put8(std::size_t(SpchSelection::bySubId));
    out.put8(1);
    out.fill(3);
    // Within the player name event itself, the condition refers to the call's second argument and
    // allows all its values. Elsewhere the template's mood fixes the mask: the lowest bit for
    // calm, the second for the other moods.
    if (event.event == SpeechEvent::playerName)
        writeCondition(out, ~0u, kEmphasis);
    else
        writeCondition(out, mood == Mood::calm ? 1 : 2, int(SpchCode::none));
}

void writeRecordPart(Writer& out, const SpeechRecord& record)
{
    out.put16(std::size_t(record.id));
    out.put8(0);
    out.put8(std::size_t(SpchSelection::byId));
    out.put8(record.conditions.size());
    out.fill(3);
    for (const int argument : record.conditions)
        writeCondition(out, ~0u, argument);
}

// Returns the weight with which the template is drawn: the more conditions its texts have, the higher, and
// with equal conditions the more texts there are.
std::size_t weightOf(const SpeechTemplate& shape)
{
    constexpr std::size_t kMost = 31;
    std::size_t conditions = 0, texts = kMost; // a bare name is the usual way to name somebody
    for (const SpeechPiece& piece : shape.pieces)
        if (piece.record)
        {
            conditions += piece.record->conditions.size();
            texts = piece.record->recordings.size();
        }
    // The conditions fill the upper three bits and the texts the lower five. Two conditions and
    // five recordings give 2 << 5 | 5 = 69, a bare name gives 31, and the maximum of 255 still
    // fits one byte.
    return std::min<std::size_t>(conditions, 7) << 5 | std::min(texts, kMost);
}

void writeTemplate(Writer& out, const SpeechEventRecord& event, const SpeechTemplate& shape)
{
    const std::size_t base = out.size();
    const std::size_t parts = shape.pieces.size();
    out.put8(weightOf(shape));
    out.put8(100); // chance
    out.fill(2);
    out.put8(parts * 4);
    out.fill(3);
    const std::size_t index = out.size();
    out.fill(parts * 2);
    for (std::size_t i = 0; i < parts; ++i)
    {
        out.align(4);
        // Must come before the part is written, since it records the current end. With two parts,
        // 8 bytes and an index of 4 put the first at word 3; if that is a name of 16 bytes, the
        // second is at word 7.
        out.point(index + 2 * i, base);
        if (const SpeechPiece& piece = shape.pieces[i]; piece.record)
            writeRecordPart(out, *piece.record);
        else
            writeNamePart(out, event, piece.named, shape.mood);
    }
    out.align(4);
}

void writeEvent(Writer& out, const SpeechEventRecord& event)
{
    const std::size_t base = out.size();
    const SpeechEventTexts& texts = *event.texts;
    if (event.templates.size() > 255)
        throw Error("an event has more than 255 kinds of texts");
    out.put16(std::size_t(event.event));
    // A wait of 2.5 becomes 150 steps, and a fraction of a step is cut off.
    out.put16(std::size_t(texts.wait * kClockRate));
    out.put16(std::size_t(texts.priority));
    out.put8(event.templates.size());
    out.put8(0);
    out.put8(std::size_t(texts.mostInARow));
    out.put8(std::size_t(texts.chance));
    out.put8(texts.isKept ? std::size_t(SpchEventFlag::keep) : 0);
    out.put8(std::size_t(SPEECH_infoOf(event.event).argumentCount));
    const std::size_t index = out.size();
    out.fill(event.templates.size() * 2);
    for (std::size_t i = 0; i < event.templates.size(); ++i)
    {
        out.align(4);
        // Counts from the start of this event: with two templates, 12 bytes and an index of 4 put
        // the first at word 4.
        out.point(index + 2 * i, base);
        writeTemplate(out, event, event.templates[i]);
    }
}

} // namespace

std::vector<std::byte> buildEventFile(std::span<const SpeechEventRecord> events)
{
    constexpr int kFirstIdentifier = 'V', kSecondIdentifier = 1;
    Writer out;
    out.put8(kSpchVersion[0]);
    out.put8(kSpchVersion[1]);
    out.fill(6);
    out.put8(kFirstIdentifier);
    out.put8(kSecondIdentifier);
    out.fill(6);
    out.put16(events.size());
    out.fill(6);
    const std::size_t index = out.size();
    out.fill(events.size() * 2);
    for (std::size_t i = 0; i < events.size(); ++i)
    {
        out.align(4);
        // Counts from the start of the file: 24 bytes and the index of three events make 30,
        // padded to 32, so the first event is at word 8.
        out.point(index + 2 * i, 0);
        writeEvent(out, events[i]);
    }
    return out.take();
}

SpeechFiles buildRecord(const SpeechRecord& record, std::span<const std::vector<std::byte>> streams)
{
    Writer header, data;
    std::size_t variants = 0;
    for (const SpeechRecording& recording : record.recordings)
        variants += recording.calls.size();
    std::vector<std::uint32_t> allowed(record.conditions.size());
    // Gets one entry more than there are streams; the last is the total length.
    std::vector<std::size_t> starts = {0}; // units
    for (const std::vector<std::byte>& stream : streams)
    {
        data.append(stream);
        data.align(kSpchUnit);
        starts.push_back(data.size() / kSpchUnit);
    }
    // The header has one byte for the variants and 16 bits for the units.
    if (variants > 255 || starts.back() > 0xFFFF)
        throw Error("a phrase record is too large");
    header.put16(std::size_t(record.id));
    header.put16(std::size_t(record.subId));
    header.put8(record.conditions.size());
    header.put8(variants);
    header.put8(record.recordings.size()); // so that all are heard before one is heard again
    header.put8(0);
    header.put16(starts.back());
    header.put16(0);
    // The start of the first variant, which is at the beginning of the data.
    header.putBig16(0);
    for (std::size_t i = 0; i < record.recordings.size(); ++i)
    {
        const auto& calls = record.recordings[i].calls;
        for (std::size_t j = 0; j < calls.size(); ++j)
        {
            for (std::size_t k = 0; k < calls[j].size(); ++k)
            {
                header.put8(calls[j][k]);
                // Collects which values occur for each condition, as bits: 2 and 5 give 36. Values
                // must be below 32.
                allowed[k] |= 1u << calls[j][k];
            }
            // Behind each variant stands the start of the next. If the first recording has two
            // calls and the streams take 3 and 2 units, the starts read 0, 0, 3, 5. Each recording
            // needs a call, or the one after it would get the wrong start.
            header.putBig16(j + 1 < calls.size() ? starts[i] : starts[i + 1]);
        }
    }
    header.align(4);
    for (const std::uint32_t values : allowed)
        header.put32(values);
    header.put8(0);
    header.fill(record.recordings.size(), 255);
    return {header.take(), data.take()};
}

} // namespace Forge
