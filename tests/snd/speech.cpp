// The speech library with a small bank, written as forge writes the commentator's.

#include "snd/speech/speech.h"

#include "forge/speech/records.h"

#include <gtest/gtest.h>
#include <set>

using Forge::SpeechEventTexts;

namespace
{

constexpr int kMiss = int(SpeechEvent::miss), kChance = int(SpeechEvent::chance),
              kGoal = int(SpeechEvent::goal), kName = int(SpeechEvent::playerName);
constexpr int kMissRecord = 1001, kChanceRecord = 1002, kGoalRecord = 1003;

// A record whose recordings want one bit each of the first argument.
Forge::SpeechRecord recordOf(int id, std::initializer_list<int> bits)
{
    // Each bit becomes one recording, in order: {0, 1, 1, 1} gives recording 0 for bit 0 and
    // recordings 1 to 3 for bit 1.
    Forge::SpeechRecord record{.id = id, .conditions = {1}};
    for (const int bit : bits)
        record.recordings.push_back({.calls = {{std::uint8_t(bit)}}});
    return record;
}

std::vector<std::byte> headerOf(const Forge::SpeechRecord& record)
{
    // Each recording gets 300 zero bytes as its sound, since only the header is used here.
    return Forge::buildRecord(record, std::vector(record.recordings.size(), std::vector<std::byte>(300)))
        .header;
}

// A library with one bank and no real output. play, clock and settled lead to the members below,
// so a test moves time through m_clock and finds the fate of a request in m_fates, under the
// number that ask returned.
class SpeechLibrary : public testing::Test
{
protected:
    SpeechLibrary()
    {
        SPCH_init({.play = [this](const SpchSample& sample) { m_played.push_back(sample); },
                   .clock = [this] { return m_clock; },
                   .settled = [this](const SpchRequest& request, SpchFate fate)
                   { m_fates[request.number] = fate; }},
                  7, 640);
        // The events below point at these records and texts, so both must last until the file is
        // built.
        const Forge::SpeechRecord miss = recordOf(kMissRecord, {0, 1, 1, 1}),
                                  chance = recordOf(kChanceRecord, {0}), goal = recordOf(kGoalRecord, {0});
        // The tests play on the order of these priorities: a goal goes before a miss or a chance,
        // and a name gives way to them all.
        SpeechEventTexts remark{.priority = 50, .wait = 2}, urgent{.priority = 90, .wait = 2},
            name{.priority = 10, .wait = 0.5};
        const std::vector<Forge::SpeechEventRecord> events = {
            {SpeechEvent::miss, &remark, {{.pieces = {{.record = &miss}}}}},
            {SpeechEvent::chance, &remark, {{.pieces = {{.record = &chance}}}}},
            {SpeechEvent::goal, &urgent, {{.pieces = {{.record = &goal}}}}},
            {SpeechEvent::playerName, &name, {{.pieces = {{.named = 1}}}}}};
        m_file = Forge::buildEventFile(events);
        EXPECT_TRUE(SPCH_addBank(m_file, 0, "test"));
        // Player 20011 alone gets a record, so asking for 20012 brings no line.
        for (const Forge::SpeechRecord& record : {miss, chance, goal, playerRecord(20011)})
            EXPECT_GE(SPCH_addPhrase(headerOf(record)), 0);
    }
    ~SpeechLibrary() override { SPCH_shutdown(); }

    static Forge::SpeechRecord playerRecord(int id)
    {
        // The second argument decides: 1 has bit 0 set and picks recording 0, 2 has bit 1 set and
        // picks recording 1.
        return {
            .id = kName, .subId = id, .conditions = {2}, .recordings = {{.calls = {{0}}}, {.calls = {{1}}}}};
    }

    int ask(int event, std::initializer_list<std::uint32_t> arguments)
    {
        // Two parts of the phrase id are read from the built file, so they fit the bank that was
        // written.
        return SPCH_queuePhrase(SPCH_makePhraseId(int(m_file[8]), int(m_file[9]), event),
                                std::vector<std::uint32_t>(arguments));
    }
    // The record and recording of the next line, or {0, 0}.
    std::pair<int, int> next()
    {
        // SPCH_service calls play before it returns, so after this clearing the first entry is the
        // new line.
        m_played.clear();
        return SPCH_service(0) ? std::pair(m_played[0].id, m_played[0].recording) : std::pair(0, 0);
    }

    std::vector<std::byte> m_file;
    std::uint32_t m_clock = 100;
    std::vector<SpchSample> m_played;
    std::map<int, SpchFate> m_fates;
};

} // namespace

TEST_F(SpeechLibrary, SpeaksARecordingThatTheArgumentsWantAndRepeatsNoneEarly)
{
    std::set<int> heard;
    for (int i = 0; i < 3; ++i)
    {
        // 2 has bit 1 set, which recordings 1 to 3 want. Three requests must bring all three, so
        // none may repeat before the others were heard.
        ask(kMiss, {2});
        heard.insert(next().second);
    }
    EXPECT_EQ(heard, (std::set{1, 2, 3}));

    // 4 has only bit 2 set, which no recording wants.
    const int unfit = ask(kMiss, {4});
    EXPECT_EQ(next(), std::pair(0, 0));
    EXPECT_EQ(m_fates[unfit], SpchFate::unfit);
}

TEST_F(SpeechLibrary, KeepsTheOrderOfOneUtteranceAndLetsUrgentLinesPass)
{
    ask(kMiss, {1});
    ask(kChance, {1});
    EXPECT_EQ(next().first, kMissRecord);
    EXPECT_EQ(next().first, kChanceRecord);

    // The goal drops the remark asked before it. The one asked after it stays, but 180 clock steps
    // later its wait of 2 is over and it expires.
    const int replaced = ask(kMiss, {1});
    ask(kGoal, {1});
    const int later = ask(kChance, {1});
    EXPECT_EQ(next().first, kGoalRecord);
    EXPECT_EQ(m_fates[replaced], SpchFate::replaced);
    m_clock += 3 * 60;
    EXPECT_EQ(next(), std::pair(0, 0));
    EXPECT_EQ(m_fates[later], SpchFate::expired);
}

TEST_F(SpeechLibrary, NamesPlayersWhoHaveARecording)
{
    ask(kName, {20011, 2, 3});
    EXPECT_EQ(next(), std::pair(kName, 1)); // with emphasis
    ask(kName, {20012, 1, 3});
    EXPECT_EQ(next(), std::pair(0, 0));
}

TEST_F(SpeechLibrary, DropsTheLeastImportantLineWhenTooManyWait)
{
    std::vector<int> names;
    // Fills every place with the lowest priority, so the next request has to push one out, and
    // that is the oldest.
    for (int i = 0; i < kSpchRequests; ++i)
        names.push_back(ask(kName, {20011, 1, 3}));
    EXPECT_GT(ask(kMiss, {1}), 0);
    EXPECT_EQ(m_fates[names[0]], SpchFate::replaced);
    // Together with the request above this puts a miss in every place, so the name that follows is
    // turned away with 0.
    for (int i = 1; i < kSpchRequests; ++i)
        EXPECT_GT(ask(kMiss, {1}), 0);
    EXPECT_EQ(ask(kName, {20011, 1, 3}), 0);
}

TEST_F(SpeechLibrary, RefusesDamagedFiles)
{
    std::string fault;
    const std::vector<std::byte> header = headerOf(playerRecord(3));
    for (std::size_t size = 0; size < header.size(); ++size)
        EXPECT_FALSE(SpchPhrase::read(std::span(header).first(size), fault)) << size;
    for (std::size_t i = 0; i < m_file.size(); ++i) // neither a cut file nor a wrong byte does harm
    {
        SpchBank::read(std::span(m_file).first(i), fault);
        // A fresh copy for each round, so that damage doesn't add up.
        std::vector<std::byte> wrong = m_file;
        wrong[i] = std::byte(0xFF);
        SpchBank::read(wrong, fault);
    }
    EXPECT_FALSE(SpchBank::read(std::span(m_file).first(30), fault));
    EXPECT_EQ(fault, "it is cut off");
}
