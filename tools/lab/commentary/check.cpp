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

// Whether the goal in this frame is called within two seconds.
static bool isCalled(int goalFrame, std::span<const HeardCall> calls)
{
    constexpr int kLatest = 120;
    return std::ranges::any_of(calls,
                               [&](const HeardCall& call)
                               {
                                   return call.heardFrame >= goalFrame &&
                                          call.heardFrame <= goalFrame + kLatest &&
                                          (call.event == SpeechEvent::goal ||
                                           call.event == SpeechEvent::ownGoal ||
                                           call.event == SpeechEvent::penalty);
                               });
}

namespace
{

// Figures of the commentary over all matches that were checked.
class CommentaryFigures
{
public:
    void addMatch(const PlayedMatch& played, const PlayedMatch& silent);
    bool check(bool strict) const;

private:
    void addLoudness(const HeardCall& call, const PlayedMatch& played, const PlayedMatch& silent);

    int m_calls = 0, m_general = 0, m_unfit = 0, m_wrongScores = 0;
    int m_lateGoals = 0, m_missingMoments = 0, m_otherCourses = 0;
    int m_texts = 0, m_repeated = 0; // of each match
    std::set<std::string> m_different;
    float m_leastNames = 1000, m_leastShare = 1, m_mostShare = 0;
    double m_aboveCrowd = 0; // dB, added up over the seconds
    int m_spokenSeconds = 0;
};

} // namespace

// Where the commentator speaks for a whole second, its power is his own and that of the crowd, which is
// lowered meanwhile.
void CommentaryFigures::addLoudness(const HeardCall& call, const PlayedMatch& played,
                                    const PlayedMatch& silent)
{
    constexpr double kLoweredCrowd = 0.316, kSilence = 1e-12, kLeastRatio = 0.1; // the first is -5 dB
    const std::size_t second = std::size_t(call.heardFrame) / 60 + 1;
    if (second >= std::min(played.seconds.size(), silent.seconds.size()))
        return;
    const double crowd = std::max(double(silent.seconds[second]) * kLoweredCrowd, kSilence);
    m_aboveCrowd += 10 * std::log10(std::max((played.seconds[second] - crowd) / crowd, kLeastRatio));
    ++m_spokenSeconds;
}

void CommentaryFigures::addMatch(const PlayedMatch& played, const PlayedMatch& silent)
{
    std::map<std::string, int> heard;
    std::set<SpeechEvent> events;
    int names = 0;
    for (const HeardCall& call : played.calls)
    {
        ++m_calls;
        m_unfit += call.fate == SpeechFate::noRecording;
        if (call.heardFrame < 0)
            continue;
        const bool isName = call.event == SpeechEvent::playerName;
        const bool asksForBits = SPEECH_infoOf(call.event).argumentCount > 0 && !call.phrase;
        m_general += call.isGeneral && asksForBits && !isName;
        m_wrongScores += !isScoreTrue(call);
        events.insert(call.event);
        if (isName)
            ++names;
        else
            ++heard[call.text];
        addLoudness(call, played, silent);
    }
    for (const auto& [text, times] : heard)
    {
        ++m_texts;
        m_repeated += times > 1;
        m_different.insert(text);
    }
    for (const int goal : played.goalFrames)
        m_lateGoals += !isCalled(goal, played.calls);
    const auto isMissing = [&](std::initializer_list<SpeechEvent> any)
    { return std::ranges::none_of(any, [&](SpeechEvent event) { return events.contains(event); }); };
    m_missingMoments += isMissing({SpeechEvent::introduction}) +
                        isMissing({SpeechEvent::halfTimeScore, SpeechEvent::halfTimeStats}) +
                        isMissing({SpeechEvent::verdict, SpeechEvent::result});
    m_otherCourses += played.hash != silent.hash;
    m_leastNames = std::min(m_leastNames, float(names));
    m_leastShare = std::min(m_leastShare, played.spokenShare);
    m_mostShare = std::max(m_mostShare, played.spokenShare);
}

bool CommentaryFigures::check(bool strict) const
{
    const auto percent = [](int part, int all) { return 100.f * float(part) / float(std::max(all, 1)); };
    bool good = expectWithin("calls that no text fits", float(m_unfit), 0, 0);
    good &= expectWithin("calls that get a general text, in a hundred", percent(m_general, m_calls), 0, 5);
    good &= expectWithin("spoken scores that are wrong", float(m_wrongScores), 0, 0);
    good &= expectWithin("goals that are not called within two seconds", float(m_lateGoals), 0, 0);
    good &= expectWithin("introductions, half-times and verdicts that are missing", float(m_missingMoments),
                         0, 0);
    good &= expectWithin("matches that go another way than without speech", float(m_otherCourses), 0, 0);
    good &= expectWithin("the least time that he speaks, in a hundred", m_leastShare * 100, 15, 70);
    good &= expectWithin("the most", m_mostShare * 100, 15, 70);
    good &= expectWithin("the fewest names in a match", m_leastNames, 10, 1000);
    good &= expectWithin("texts that are heard once in a match, in a hundred",
                         percent(m_texts - m_repeated, m_texts), 80, 100);
    good &= expectWithin("his voice above the crowd in dB",
                         float(m_aboveCrowd / std::max(m_spokenSeconds, 1)), 6, 40);
    const bool isVaried =
        expectWithin("different texts in all matches", float(m_different.size()), 300, 100000);
    return good && (isVaried || !strict);
}

bool checkMatches(int matches, bool strict)
{
    CommentaryFigures figures;
    for (std::uint32_t seed = 1; seed <= std::uint32_t(matches); ++seed)
    {
        const PlayedMatch played = playMatch(seed, "SPEECH=1"), silent = playMatch(seed, "SPEECH=0");
        figures.addMatch(played, silent);
    }
    return figures.check(strict);
}

} // namespace Lab
