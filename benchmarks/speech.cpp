/*
 * Times the choice of a spoken line from a large stock, and the loading of a match's speech banks.
 * The stock is made up in memory: records are registered first, then a bank with one event that
 * refers to them. Each round queues the event's phrase and services the queue once.
 */
#include "audio/commentary/speech.h"
#include "forge/speech/records.h"
#include "hot_path.h"
#include "lab/audio/match_sound.h"

HOT_PATH("speech: a line built from 2,000 records", at_most(100, "us"))
{
    constexpr int kRecords = 2000, kFirst = 1000;
    SPCH_init({.play = [](const SpchSample&) {}, .clock = [] { return 0u; }}, 1, 640);
    std::vector<Forge::SpeechRecord> records;
    for (int i = 0; i < kRecords; ++i)
    {
        Forge::SpeechRecord& record = records.emplace_back();
        record.id = kFirst + i;
        record.conditions = {1, 2};
        // Sixty recordings a record, and no two with the same pair of numbers: variants 0 and 32
        // share the first, but have 0 and 4 as the second.
        for (int variant = 0; variant < 60; ++variant)
            record.recordings.push_back({.calls = {{std::uint8_t(variant % 32), std::uint8_t(variant % 7)}}});
        SPCH_addPhrase(Forge::buildRecord(record, std::vector(60, std::vector<std::byte>(8))).header);
    }
    const Forge::SpeechEventTexts texts;
    Forge::SpeechEventRecord event{SpeechEvent::goal, &texts, {}};
    // A hundred templates of two records each, from the first 200. Their addresses are taken only
    // now, when the vector has stopped growing and can't move them.
    for (std::size_t i = 0; i < 200; i += 2) // as many ways to say it as the fullest event has
        event.templates.push_back({.pieces = {{.record = &records[i]}, {.record = &records[i + 1]}}});
    const std::vector<std::byte> file = Forge::buildEventFile({&event, 1});
    SPCH_addBank(file, 0, "benchmark");
    // The phrase's id is put together from two bytes of the built file and the event.
    const std::uint32_t phrase = SPCH_makePhraseId(int(file[8]), int(file[9]), int(SpeechEvent::goal));
    for (auto _ : state)
    {
        SPCH_queuePhrase(phrase, std::vector<std::uint32_t>{~0u, 4});
        if (!SPCH_service(0))
            state.SkipWithError("nothing was said");
    }
    SPCH_shutdown();
}

HOT_PATH("speech: banks of a match loaded", at_most(30, "ms"))
{
    const auto match = Lab::HeadlessMatch::enter({});
    Lab::MatchSound sound(1);
    for (auto _ : state)
        SPEECH_loadBanks();
}
