/*
 * Checks the commentary for texts, for loudness and over whole matches. The texts are tried in a
 * speech library without sound, with no match running. The other two rest on playMatch, which
 * plays a match to its end and gathers calls, goals, samples and a hash through listeners that
 * share file-wide state, so matches have to be played one after the other. CommentaryFigures sums
 * up what several matches gave and then holds the sums against limits.
 */
#include "lab/commentary/check.h"

#include "audio/commentary/mask_bits.h"
#include "file/archive.h"
#include "file/files.h"
#include "lab/audio/measure.h"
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
        // The samples go nowhere and the clock stands at 0, since only the choice of a text
        // matters here.
        SPCH_init({.play = [](const SpchSample&) {}, .clock = [] { return 0u; }}, 1, 1);
        const std::string events = FILE_readtext("data/locale/pbp_eng.evt").value_or("");
        const std::string headers = FILE_readtext("data/locale/hdr_eng.big").value_or("");
        m_good = SPCH_addBank(std::as_bytes(std::span(events)), 0, "pbp_eng.evt");
        // Read only once the bank is accepted: a file that can't be read gives an empty string,
        // which has no bytes 8 and 9.
        if (m_good)
            m_identifier = SPCH_makePhraseId(events[8], events[9], 0);
        const std::span<const std::byte> bytes = std::as_bytes(std::span(headers));
        if (const std::optional<Archive> archive = Archive::open(bytes, "hdr_eng.big"))
            for (std::uint32_t i = 0; i < archive->count(); ++i)
                SPCH_addPhrase(bytes.subspan(archive->member(i).offset, archive->member(i).size));
    }
    ~AllTexts() { SPCH_shutdown(); }

    // Queues the phrase and services the library once. The identifier was made with 0 as its last
    // part, so the event's number can be put in with a plain OR. The order counts: nothing is
    // queued without a bank, and nothing is serviced if the queue refuses the phrase.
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
    constexpr std::uint32_t kAnyPlayer = 20001, kAnySide = SPEECH_sideNumber(1318);
    const AllTexts texts;
    bool good = true;
    // Notes a failure and goes on, so that one run lists all events that lack a text.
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
        // The table's list can be longer than what the event takes, so it is cut to the event's
        // own count.
        expect(phrase.event, std::span(phrase.arguments).first(std::size_t(info.argumentCount)),
               std::string(info.name) + "." + std::string(phrase.name));
    }
    for (const SpeechEventInfo& info : SpeechEventNames::kEvents)
        for (std::size_t i = 0; i < std::size_t(info.argumentCount); ++i)
            for (const MaskBit& bit : MaskNames::kMaskBits)
                if (bit.mask == info.arguments[i])
                {
                    // The other arguments stay 0, so that the bit is tried alone: bit 4 as the
                    // second of three arguments gives {0, 4, 0}.
                    std::vector<std::uint32_t> arguments(std::size_t(info.argumentCount));
                    arguments[i] = bit.bit;
                    // Replaces the whole list. After a leading number the bit stands third
                    // wherever it was found, so bit 4 gives {20001, 1, 4}.
                    if (info.arguments[0] == SpeechMask::number)
                        arguments = {kAnyPlayer, 1, bit.bit};
                    // A team in one of the first two places takes the number of a side, whatever
                    // was put there before.
                    for (std::size_t side = 0; side < 2; ++side)
                        if (info.arguments[side] == SpeechMask::team)
                            arguments[side] = kAnySide;
                    expect(info.event, arguments, std::string(info.name) + " with " + std::string(bit.name));
                }
    return good;
}

namespace
{

// What is left of a match once it has ended. If the match can't be entered, all members keep these
// defaults.
struct PlayedMatch
{
    std::vector<HeardCall> calls;
    std::vector<int> goalFrames;
    // Stays INT_MAX if no kick-off is seen; then a line at any time counts as spoken before it.
    int kickOffFrame = INT_MAX;
    std::vector<float> samples;
    float spokenShare = 0;
    std::uint64_t hash = 0;
};

// The listeners below write here, and playMatch sets all three anew for each match. The hearing is
// a local of playMatch, so the pointer holds only while that function runs.
Hearing* g_hearing;
std::vector<int> g_goalFrames;
int g_kickOffFrame;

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

// Play starts again with a kick-off after a goal, so the minimum keeps the first one of the match.
static void noteKickOff(GameEvent, const EventPayload&)
{
    g_kickOffFrame = std::min(g_kickOffFrame, match().state.clock.frame);
}

static PlayedMatch playMatch(std::uint32_t seed, const std::vector<std::string>& settings)
{
    // In steps, of which sixty make a second: 216000. It bounds the loop if a match doesn't end.
    constexpr int kOneHour = 60 * 60 * 60;
    PlayedMatch played;
    const auto match = HeadlessMatch::enter(settings, Presentation::full);
    if (!match)
        return played;
    Hearing hearing(seed, false);
    g_hearing = &hearing;
    g_goalFrames.clear();
    g_kickOffFrame = INT_MAX;
    // The listeners are in place before the match starts, so that the calls of its first steps are
    // noted too.
    COMMENTARY_setCallListener(noteCall);
    EVENT_register(GameEvent::goalDetails, noteGoal);
    EVENT_register(GameEvent::kickOffTaken, noteKickOff);
    match->start(seed);
    // Counts the steps after the end. The match runs on for that long, so that the verdict and the
    // result can still be spoken and heard.
    int stepsAfter = 0; // until the full-time screen is left
    for (int step = 0; step < kOneHour && stepsAfter < kFullTimeScreenSteps; step++)
    {
        // The match steps first, so that the hearing takes in what this very step has set off.
        match->step();
        hearing.step();
        stepsAfter += match->isOver();
    }
    // Copied, because the hearing ends with this function.
    played.calls.assign(hearing.calls().begin(), hearing.calls().end());
    played.goalFrames = g_goalFrames;
    played.kickOffFrame = g_kickOffFrame;
    played.spokenShare = hearing.spokenShare();
    played.samples = hearing.room().heard();
    // Taken while the match is still entered. The function needs its `::` below because the local
    // variable `match` hides it.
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
    // Reads one digit on each side of the dash and expects the higher score first. "score.2-1" is
    // true for 2 to 1 and for 1 to 2, since minmax gives low 1 and high 2 either way. The goals
    // are those at the time of the call, so a goal that falls before the line is heard doesn't
    // make it wrong. A name without a dash, or with nothing before it, names no score and passes.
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
    // Both ends count: a goal in frame 1000 is called by a line that is first heard in frames 1000
    // to 1120. A call that was never heard has a negative frame and can't match.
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
    void addNames(const PlayedMatch& played);

    int m_calls = 0, m_general = 0, m_unfit = 0, m_wrongScores = 0;
    int m_lateGoals = 0, m_missingMoments = 0, m_otherCourses = 0;
    // A text counts once for each match in which it is heard, while m_different holds it once for
    // all matches.
    int m_texts = 0, m_repeated = 0; // of each match
    std::set<std::string> m_different;
    // These start at the far ends, so that the first match replaces them.
    float m_leastNames = 1000, m_leastShare = 1, m_mostShare = 0;
    int m_unnamedSides = 0, m_unnamedLeaders = 0, m_unnamedResults = 0;
};

} // namespace

// Who listens without the picture must hear who plays, who leads and who has won.
void CommentaryFigures::addNames(const PlayedMatch& played)
{
    constexpr int kLatest = 15 * 60; // steps from a goal to the line that names the leader
    // The range is half open: a line in frame `to` is too late. Calls that were never heard have a
    // negative frame and fall out, as `from` is at least 0.
    const auto hears = [&](std::initializer_list<SpeechEvent> events, int from, int to)
    {
        return std::ranges::any_of(played.calls,
                                   [&](const HeardCall& call)
                                   {
                                       return call.heardFrame >= from && call.heardFrame < to &&
                                              std::ranges::find(events, call.event) != events.end();
                                   });
    };
    // A final score tells the score by itself, a result only through a phrase whose second
    // argument isn't 0.
    const auto tellsScore = [](const HeardCall& call)
    {
        return call.heardFrame >= 0 &&
               (call.event == SpeechEvent::finalScore ||
                (call.event == SpeechEvent::result && call.phrase && call.phrase->arguments[1] != 0));
    };
    m_unnamedSides += !hears({SpeechEvent::fixture}, 0, played.kickOffFrame);
    // Each goal is looked at alone. After one in frame 1000 the leader must be named in frames
    // 1000 to 1899, and one line can serve two goals that fall close together.
    for (const int goal : played.goalFrames)
        m_unnamedLeaders += !hears({SpeechEvent::goalScore, SpeechEvent::winner, SpeechEvent::finalScore},
                                   goal, goal + kLatest);
    // The name and the score may come from different calls: a winner and a result with a score
    // will do, and so will a final score alone. A match adds at most 1, even if both are missing.
    const bool isNamed = hears({SpeechEvent::winner, SpeechEvent::finalScore}, 0, INT_MAX);
    m_unnamedResults += !isNamed || std::ranges::none_of(played.calls, tellsScore);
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
        // A call that was never heard counts among the calls and the unfit ones, but not in what
        // the listener gets.
        if (call.heardFrame < 0)
            continue;
        const bool isName = call.event == SpeechEvent::playerName;
        // Only a call that passes arguments without a fixed phrase can get a text that is too
        // general for it. Names of players are left out of that figure.
        const bool asksForBits = SPEECH_infoOf(call.event).argumentCount > 0 && !call.phrase;
        m_general += call.isGeneral && asksForBits && !isName;
        m_wrongScores += !isScoreTrue(call);
        events.insert(call.event);
        // Names are counted apart from the texts, because a player who is often at the ball is
        // rightly named again and again.
        if (isName)
            ++names;
        else
            ++heard[call.text];
    }
    // Counts texts and not how often they come: one heard once and another heard three times add 2
    // to m_texts and 1 to m_repeated, which makes 50 in a hundred heard once.
    for (const auto& [text, times] : heard)
    {
        ++m_texts;
        m_repeated += times > 1;
        m_different.insert(text);
    }
    for (const int goal : played.goalFrames)
        m_lateGoals += !isCalled(goal, played.calls);
    // One event of the list is enough, so a match can add up to 3: one each for its beginning, its
    // half-time and its end.
    const auto isMissing = [&](std::initializer_list<SpeechEvent> any)
    { return std::ranges::none_of(any, [&](SpeechEvent event) { return events.contains(event); }); };
    m_missingMoments += isMissing({SpeechEvent::introduction}) +
                        isMissing({SpeechEvent::halfTimeScore, SpeechEvent::halfTimeStats}) +
                        isMissing({SpeechEvent::verdict, SpeechEvent::result});
    addNames(played);
    // Both matches have the same seed, so a different hash means that speech has changed the
    // course of play.
    m_otherCourses += played.hash != silent.hash;
    m_leastNames = std::min(m_leastNames, float(names));
    m_leastShare = std::min(m_leastShare, played.spokenShare);
    m_mostShare = std::max(m_mostShare, played.spokenShare);
}

bool CommentaryFigures::check(bool strict) const
{
    // The divisor is at least 1, so that a run without calls or texts gives 0.
    const auto percent = [](int part, int all) { return 100.f * float(part) / float(std::max(all, 1)); };
    // `&=` doesn't stop at a failure as `&&` would, so the later figures are still measured.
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
    good &=
        expectWithin("matches whose sides are not named before the kick-off", float(m_unnamedSides), 0, 0);
    good &= expectWithin("goals after which the leader is not named", float(m_unnamedLeaders), 0, 0);
    good &= expectWithin("matches without the winner's name and the score at the end",
                         float(m_unnamedResults), 0, 0);
    if (strict) // a few matches don't have that many
        good &= expectWithin("different texts in all matches", float(m_different.size()), 300, 100000);
    return good;
}

// Returns by how many LU the commentator is louder than what is heard under him, while he speaks.
static float loudnessAboveCrowd(std::uint32_t seed, std::vector<std::string> settings)
{
    // 0.4 seconds.
    constexpr std::size_t kPiece = SoundRoom::kRate * 2 / 5;
    constexpr float kSpeaks = -45; // dBFS
    settings.insert(settings.end(), {"HALF_SECONDS=120", "SPEECH=1", "OPTIONS/MUSICVOLUME=0"});
    // Plays the same match twice, with all sounds and then with the voice alone. What the first
    // has beyond the second is the crowd, sample by sample: 0.5 less 0.3 leaves 0.2. This holds
    // only as long as both matches run alike, hence the one seed.
    const std::vector<float> all = playMatch(seed, settings).samples;
    settings.push_back("OPTIONS/GAMESFXVOLUME=0");
    const std::vector<float> voice = playMatch(seed, settings).samples;
    std::vector<float> crowd;
    for (std::size_t i = 0; i < std::min(all.size(), voice.size()); ++i)
        crowd.push_back(all[i] - voice[i]);
    // Weighed as a whole before the cut into pieces, so that no piece begins with a fresh filter.
    const std::vector<float> heardVoice = weighForEar(voice, SoundRoom::kRate),
                             heardCrowd = weighForEar(crowd, SoundRoom::kRate);
    std::vector<float> spoken, under;
    // Keeps only the pieces in which he speaks, for both sounds, so that his pauses don't lower
    // his level. A rest shorter than a piece is left out.
    for (std::size_t i = 0; i + kPiece <= crowd.size(); i += kPiece)
        if (levelOf(std::span(heardVoice).subspan(i, kPiece)) > kSpeaks)
        {
            const auto begin = std::ptrdiff_t(i), end = std::ptrdiff_t(i + kPiece);
            spoken.insert(spoken.end(), heardVoice.begin() + begin, heardVoice.begin() + end);
            under.insert(under.end(), heardCrowd.begin() + begin, heardCrowd.begin() + end);
        }
    // Both are levels in decibels, so the difference is the ratio: -20 over -28 gives 8.
    return levelOf(spoken) - levelOf(under);
}

bool checkLoudness()
{
    // There is an upper limit too, as a voice far above the crowd would drown it.
    constexpr float kLeast = 4, kMost = 15;
    bool good = true;
    const auto check = [&](const char* what, std::uint32_t seed, const std::vector<std::string>& settings)
    { good &= expectWithin(what, loudnessAboveCrowd(seed, settings), kLeast, kMost); };
    check("his voice above the crowd in LU, in rain", 1, {"OPTIONS/WEATHER=1", "LIGHTING=1"});
    check("at night", 2, {"LIGHTING=2"});
    check("by day", 3, {});
    return good;
}

bool checkMatches(int matches, bool strict)
{
    CommentaryFigures figures;
    // The seeds always begin at 1, so that two runs with the same count play the same matches.
    for (std::uint32_t seed = 1; seed <= std::uint32_t(matches); ++seed)
    {
        // The two differ in SPEECH alone, so that their hashes can be compared.
        const PlayedMatch played = playMatch(seed, {"HALF_SECONDS=240", "SPEECH=1"}),
                          silent = playMatch(seed, {"HALF_SECONDS=240", "SPEECH=0"});
        figures.addMatch(played, silent);
    }
    return figures.check(strict);
}

} // namespace Lab
