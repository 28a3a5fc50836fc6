#include "lab/commentary/check.h"

#include "audio/commentary/mask_bits.h"
#include "file/archive.h"
#include "file/files.h"
#include "lab/commentary/hearing.h"
#include "lab/expect.h"
#include "match/core/events.h"
#include "match/core/match.h"

#include <bit>
#include <cmath>
#include <set>

namespace Lab
{

namespace
{

// All recordings in a speech library without sound.
class AllTexts
{
public:
    AllTexts()
    {
        SPCH_init({.play = [](const SpchSample&) {}, .clock = [] { return 0u; }}, 1, 1);
        const std::string events = FILE_readtext("data/locale/pbp_eng.evt").value_or("");
        const std::string headers = FILE_readtext("data/locale/hdr_eng.big").value_or("");
        m_good = SPCH_addBank(std::as_bytes(std::span(events)), 0, "pbp_eng.evt");
        if (m_good)
            m_identifier = SPCH_makePhraseId(events[8], events[9], 0);
        const std::span<const std::byte> bytes = std::as_bytes(std::span(headers));
        if (const std::optional<Archive> archive = Archive::open(bytes, "hdr_eng.big"))
            for (std::uint32_t i = 0; i < archive->count(); ++i)
                SPCH_addPhrase(bytes.subspan(archive->member(i).offset, archive->member(i).size));
    }
    ~AllTexts() { SPCH_shutdown(); }

    bool fit(SpeechEvent event, std::span<const std::uint32_t> arguments) const
    {
        return m_good && SPCH_queuePhrase(m_identifier | std::uint32_t(event), arguments) && SPCH_service(0);
    }

private:
    bool m_good;
    std::uint32_t m_identifier = 0;
};

} // namespace

bool checkTexts()
{
    constexpr std::uint32_t kAnyPlayer = 20001;
    const AllTexts texts;
    bool good = true;
    const auto expect =
        [&](SpeechEvent event, std::span<const std::uint32_t> arguments, const std::string& name)
    {
        if (texts.fit(event, arguments))
            return;
        std::printf("no text fits %s\n", name.c_str());
        good = false;
    };
    for (const Phrase& phrase : PhraseNames::kPhraseTable)
    {
        const SpeechEventInfo& info = SPEECH_infoOf(phrase.event);
        expect(phrase.event, std::span(phrase.arguments).first(std::size_t(info.argumentCount)),
               std::string(info.name) + "." + std::string(phrase.name));
    }
    for (const SpeechEventInfo& info : SpeechEventNames::kEvents)
        for (std::size_t i = 0; i < std::size_t(info.argumentCount); ++i)
            for (const MaskBit& bit : MaskNames::kMaskBits)
                if (bit.mask == info.arguments[i])
                {
                    std::vector<std::uint32_t> arguments(std::size_t(info.argumentCount));
                    arguments[i] = bit.bit;
                    if (info.arguments[0] == SpeechMask::number)
                        arguments = {kAnyPlayer, 1, bit.bit};
                    expect(info.event, arguments, std::string(info.name) + " with " + std::string(bit.name));
                }
    return good;
}

namespace
{

struct PlayedMatch
{
    std::vector<HeardCall> calls;
    std::vector<int> goalFrames;
    std::vector<float> seconds; // the sound's mean power in each
    float spokenShare = 0;
    std::uint64_t hash = 0;
};

Hearing* g_hearing;
std::vector<int> g_goalFrames;

} // namespace

static void noteCall(const SpokenCall& call)
{
    g_hearing->expect(call, std::string(SPEECH_infoOf(call.event).name) +
                                (call.phrase ? "." + std::string(call.phrase->name) : ""));
}

static void noteGoal(GameEvent, const EventPayload&)
{
    g_goalFrames.push_back(match().state.clock.frame);
}

static PlayedMatch playMatch(std::uint32_t seed, const char* speech)
{
    constexpr int kOneHour = 60 * 60 * 60;
    PlayedMatch played;
    const auto match = HeadlessMatch::enter({"HALF_SECONDS=240", speech}, Presentation::full);
    if (!match)
        return played;
    Hearing hearing(seed, false);
    g_hearing = &hearing;
    g_goalFrames.clear();
    COMMENTARY_setCallListener(noteCall);
    EVENT_register(GameEvent::goalDetails, noteGoal);
    match->start(seed);
    for (int step = 0; step < kOneHour && !match->isOver(); step++)
    {
        match->step();
        hearing.step();
    }
    played.calls.assign(hearing.calls().begin(), hearing.calls().end());
    played.goalFrames = g_goalFrames;
    played.spokenShare = hearing.spokenShare();
    const std::vector<float> samples = hearing.room().heard();
    for (std::size_t begin = 0; begin + SoundRoom::kRate <= samples.size(); begin += SoundRoom::kRate)
    {
        double power = 0;
        for (std::size_t i = begin; i < begin + SoundRoom::kRate; ++i)
            power += double(samples[i]) * samples[i];
        played.seconds.push_back(float(power / SoundRoom::kRate));
    }
    StateHash hash;
    ::match().addTo(hash);
    played.hash = hash.result();
    return played;
}

// Whether a phrase that names a score, such as "score.2-1", names the true one.
static bool isScoreTrue(const HeardCall& call)
{
    if (!call.phrase || (call.event != SpeechEvent::score && call.event != SpeechEvent::halfTimeScore &&
                         call.event != SpeechEvent::result))
        return true;
    const std::string_view name = call.phrase->name;
    const std::size_t dash = name.find('-');
    if (dash == name.npos || dash == 0)
        return true;
    const auto [low, high] = std::minmax(call.goals[0], call.goals[1]);
    return name[dash - 1] - '0' == high && name[dash + 1] - '0' == low;
}

bool checkMatches(int matches, bool strict)
{
    int calls = 0, general = 0, unfit = 0, wrongScores = 0, lateGoals = 0, missingMoments = 0, hashes = 0;
    int texts = 0, repeated = 0;
    float leastNames = 1000, leastShare = 1, mostShare = 0;
    double above = 0;
    int spokenSeconds = 0;
    std::set<std::string> different;
    for (int seed = 1; seed <= matches; ++seed)
    {
        const PlayedMatch played = playMatch(std::uint32_t(seed), "SPEECH=1"),
                          silent = playMatch(std::uint32_t(seed), "SPEECH=0");
        hashes += played.hash != silent.hash;
        std::map<std::string, int> heard;
        std::set<SpeechEvent> events;
        int names = 0;
        for (const HeardCall& call : played.calls)
        {
            ++calls;
            unfit += call.fate == SpeechFate::noRecording;
            if (call.heardFrame < 0)
                continue;
            const bool asksForBits = SPEECH_infoOf(call.event).argumentCount > 0 && !call.phrase;
            general += call.isGeneral && asksForBits && call.event != SpeechEvent::playerName;
            wrongScores += !isScoreTrue(call);
            events.insert(call.event);
            names += call.event == SpeechEvent::playerName;
            if (call.event != SpeechEvent::playerName)
                ++heard[call.text];
            // Where he speaks for a whole second, its power is the crowd's, lowered by 5 dB, and his own.
            const std::size_t second = std::size_t(call.heardFrame) / 60 + 1;
            if (second < std::min(played.seconds.size(), silent.seconds.size()))
            {
                const double crowd = std::max(double(silent.seconds[second]) * 0.316, 1e-12);
                above += 10 * std::log10(std::max((played.seconds[second] - crowd) / crowd, 0.1));
                ++spokenSeconds;
            }
        }
        for (const auto& [text, times] : heard)
        {
            ++texts;
            repeated += times > 1;
            different.insert(text);
        }
        for (const int goal : played.goalFrames)
            lateGoals += std::ranges::none_of(played.calls,
                                              [&](const HeardCall& call)
                                              {
                                                  return call.heardFrame >= goal &&
                                                         call.heardFrame <= goal + 120 &&
                                                         (call.event == SpeechEvent::goal ||
                                                          call.event == SpeechEvent::ownGoal ||
                                                          call.event == SpeechEvent::penalty);
                                              });
        const auto wasHeard = [&](std::initializer_list<SpeechEvent> any)
        { return std::ranges::any_of(any, [&](SpeechEvent event) { return events.contains(event); }); };
        missingMoments += !wasHeard({SpeechEvent::introduction}) +
                          !wasHeard({SpeechEvent::halfTimeScore, SpeechEvent::halfTimeStats}) +
                          !wasHeard({SpeechEvent::verdict, SpeechEvent::result});
        leastNames = std::min(leastNames, float(names));
        leastShare = std::min(leastShare, played.spokenShare);
        mostShare = std::max(mostShare, played.spokenShare);
    }
    bool good = expectWithin("calls that no text fits", float(unfit), 0, 0);
    good &= expectWithin("calls that get a general text, in a hundred",
                         100.f * float(general) / float(std::max(calls, 1)), 0, 5);
    good &= expectWithin("spoken scores that are wrong", float(wrongScores), 0, 0);
    good &= expectWithin("goals that are not called within two seconds", float(lateGoals), 0, 0);
    good &=
        expectWithin("introductions, half-times and verdicts that are missing", float(missingMoments), 0, 0);
    good &= expectWithin("matches that go another way than without speech", float(hashes), 0, 0);
    good &= expectWithin("the least time that he speaks, in a hundred", leastShare * 100, 15, 70);
    good &= expectWithin("the most", mostShare * 100, 15, 70);
    good &= expectWithin("the fewest names in a match", leastNames, 10, 1000);
    good &= expectWithin("texts that are heard once in a match, in a hundred",
                         100.f * float(texts - repeated) / float(std::max(texts, 1)), 80, 100);
    good &= expectWithin("his voice above the crowd in dB", float(above / std::max(spokenSeconds, 1)), 6, 40);
    const bool isVaried =
        expectWithin("different texts in all matches", float(different.size()), 300, 100000);
    return good && (isVaried || !strict);
}

} // namespace Lab
