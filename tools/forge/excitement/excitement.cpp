// Compiles the table of events that excite the crowd. The source says how its lines are written.

#include "match/flow/excitement.h"
#include "forge/text/lines.h"
#include "match/core/events.h"
#include "system/number.h"

namespace
{

constexpr const char* kExcitementSource = "content/crowd/excitement.txt";

// The word is read as an int and checked before it is narrowed; otherwise 300 would quietly become
// 44.
std::uint8_t readByte(const std::string& word, int highest = 255)
{
    const auto number = NUMBER_read<int>(word);
    if (!number || *number < 0 || *number > highest)
        throw Forge::Error("\"" + word + "\" is no number from 0 to " + std::to_string(highest));
    return std::uint8_t(*number);
}

bool readChoice(const std::string& word, const std::string& yes, const std::string& no)
{
    // A third word is an error, so a misspelt one is not taken for "no".
    if (word != yes && word != no)
        throw Forge::Error("\"" + word + "\" is neither " + yes + " nor " + no);
    return word == yes;
}

ExcitementRecord readEnvelope(const std::vector<std::string>& words)
{
    if (words.size() != 7)
        throw Forge::Error("a line has seven words: event, effect, weight, length, rise, fall, unit");
    // The fields follow the record's order, as designated initialisers must, and not the order of
    // the words: the effect is the second word but is read after the numbers.
    const ExcitementRecord record{.event = readByte(words[0], kGameEvents - 1),
                                  .weightPercent = readByte(words[2]),
                                  .length = readByte(words[3]),
                                  .rise = readByte(words[4]),
                                  .fall = readByte(words[5]),
                                  .additive = readChoice(words[1], "add", "multiply"),
                                  .inSeconds = readChoice(words[6], "seconds", "frames")};
    // The sum is an int and cannot wrap at 255. Equality is allowed: a length of 10 with a rise of
    // 4 and a fall of 6 has no level part between them.
    if (record.rise + record.fall > record.length)
        throw Forge::Error("rise and fall together are longer than the envelope");
    return record;
}

void buildExcitement(const Forge::Place& place)
{
    std::vector<ExcitementRecord> records;
    Forge::forEachLine(place, kExcitementSource,
                       [&](const std::vector<std::string>& words)
                       {
                           const ExcitementRecord record = readEnvelope(words);
                           // Each event may have one envelope only. An exception here leaves the
                           // loop before the file is written.
                           if (std::ranges::count(records, record.event, &ExcitementRecord::event))
                               throw Forge::Error("this event has an envelope already");
                           if (records.size() == kExcitementEnvelopes)
                               throw Forge::Error("the table is full");
                           records.push_back(record);
                       });
    // The file is the records' memory in the order of the source, with no count and no filling up:
    // a shorter table makes a shorter file.
    place.write("data/c_excite.bin", std::as_bytes(std::span(records)));
}

const Forge::Registration kExcitement({.name = "excitement",
                                       .summary = "which events excite the crowd, and for how long",
                                       .sources = {kExcitementSource},
                                       .build = buildExcitement});

} // namespace
