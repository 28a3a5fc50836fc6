// Writes the files that the speech library reads (src/snd/speech/format.h says how they are made up).
#pragma once

#include "forge/speech/script.h"
#include "snd/speech/format.h"

#include <span>

namespace Forge
{

// One recording and the calls that it fits, each with the values of the record's conditions.
struct SpeechRecording
{
    std::vector<std::vector<std::uint8_t>> calls;
    std::size_t text = 0; // index among the texts of the speech event
    Mood mood = Mood::calm;
};

// A phrase record. Its recordings differ in the bits that they want, but want them of the same arguments.
struct SpeechRecord
{
    int id = 0, subId = 0;
    std::vector<int> conditions; // the arguments
    std::vector<SpeechRecording> recordings;
};

// The record's header and data, given its recordings as streams.
struct SpeechFiles
{
    std::vector<std::byte> header, data;
};
SpeechFiles buildRecord(const SpeechRecord& record, std::span<const std::vector<std::byte>> streams);

// One piece of a spoken line: a text of the record, or the player or side whose number this argument is.
struct SpeechPiece
{
    const SpeechRecord* record = nullptr;
    int named = 0; // from 1
};
struct SpeechTemplate
{
    std::vector<SpeechPiece> pieces;
    Mood mood = Mood::calm; // of the names, if the call doesn't say
};
struct SpeechEventRecord
{
    SpeechEvent event;
    const SpeechEventTexts* texts;
    std::vector<SpeechTemplate> templates;
};
std::vector<std::byte> buildEventFile(std::span<const SpeechEventRecord> events);

} // namespace Forge
