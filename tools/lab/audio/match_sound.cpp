#include "lab/audio/match_sound.h"

#include "audio/control.h"
#include "audio/crowd/chants.h"
#include "lab/audio/audio_check.h"
#include "lab/audio/measure.h"
#include "lab/expect.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "snd/core/locks.h"
#include "snd/voice/voice.h"

namespace Lab
{

MatchSound::MatchSound(std::uint32_t seed)
{
    AUDIO_enterMatch();
    AUDIO_resetForMatchLoad(seed);
}

MatchSound::~MatchSound()
{
    AUDIO_leaveMatch();
}

void MatchSound::step()
{
    AUDIO_update();
    m_room.playStep();
}

namespace
{

// Contacts and whistles that must be heard at once, and the voices that started since.
struct HeardEvents
{
    std::vector<int> expected; // steps
    int missed = 0, goals = 0;
    std::vector<std::size_t> homeGoals; // positions in the recording
    int step = 0;
};

} // namespace

static HeardEvents s_heard;
static SoundRoom* s_room = nullptr;

static void expectSound(GameEvent, const EventPayload&)
{
    s_heard.expected.push_back(s_heard.step);
}

static void noteGoal(GameEvent, const EventPayload& payload)
{
    ++s_heard.goals;
    if (const auto goal = EVENT_read<GoalEvent>(payload); goal.byTeam0 && !goal.ownGoal)
        s_heard.homeGoals.push_back(s_room->length());
}

// The youngest serial of all voices: it grows with each sound that starts.
static int newestVoice()
{
    const std::lock_guard guard(SND_mixerLock());
    int newest = 0;
    for (const SndVoice& voice : SND_voices())
        newest = std::max(newest, voice.handle);
    return newest;
}

static std::uint64_t hashOfMatch()
{
    StateHash hash;
    match().addTo(hash);
    return hash.result();
}

static std::uint64_t playSilently(std::uint32_t seed, const std::vector<std::string>& settings)
{
    const auto silent = HeadlessMatch::enter(settings);
    silent->start(seed);
    while (!silent->isOver())
        silent->step();
    return hashOfMatch();
}

// Plays the match to its end. Returns for each step whether it was open play.
static std::vector<bool> playAudibly(HeadlessMatch& match, MatchSound& sound)
{
    constexpr int kLatest = 3; // steps: 50 ms
    std::vector<bool> isOpen;
    int newest = newestVoice();
    for (; !match.isOver(); ++s_heard.step)
    {
        match.step();
        sound.step();
        isOpen.push_back(::match().state.playState == PlayState::open && !::match().flow.screen);
        if (const int now = newestVoice(); now != std::exchange(newest, now))
            s_heard.expected.clear();
        s_heard.missed +=
            int(std::erase_if(s_heard.expected, [](int step) { return s_heard.step - step > kLatest; }));
    }
    return isOpen;
}

static constexpr std::size_t kSecond = SoundRoom::kRate;

// Returns the levels of the whole seconds of open play, the softest first.
static std::vector<float> levelsOfOpenPlay(std::span<const float> samples, const std::vector<bool>& isOpen)
{
    constexpr std::size_t kSteps = 60; // a second
    std::vector<float> levels;
    for (std::size_t second = 0;
         (second + 1) * kSecond <= samples.size() && (second + 1) * kSteps <= isOpen.size(); ++second)
        if (const auto begin = isOpen.begin() + std::ptrdiff_t(second * kSteps);
            std::all_of(begin, begin + kSteps, std::identity()))
            levels.push_back(levelOf(samples.subspan(second * kSecond, kSecond)));
    std::ranges::sort(levels);
    return levels;
}

static bool checkLevels(std::span<const float> levels, std::span<const float> samples)
{
    bool good = expectWithin("  open play in dBFS, the softest second", levels.front(), -38, -18);
    good &= expectWithin("  the median second", levels[levels.size() / 2], -32, -18);
    good &= expectWithin("  the loudest second", levels.back(), -32, -6);
    const auto clipped = std::ranges::count_if(s_room->frames(), [](std::int16_t sample)
                                               { return std::abs(sample) >= INT16_MAX; });
    good &= expectWithin("  clipped samples in 10,000",
                         10'000 * float(clipped) / float(s_room->frames().size()), 0, 1);
    for (const std::size_t goal : s_heard.homeGoals)
        if (goal > 2 * kSecond && goal + 2 * kSecond < samples.size())
            good &= expectWithin("  a home goal lifts the level by dB",
                                 levelOf(samples.subspan(goal + kSecond, kSecond)) -
                                     levelOf(samples.subspan(goal - 2 * kSecond, 2 * kSecond)),
                                 6, 30);
    return good;
}

bool checkMatchSound(int matches, const std::vector<std::string>& given, bool strict)
{
    // The figures are the crowd's: a commentator would lower it.
    std::vector<std::string> settings = {"HALF_SECONDS=60", "SPEECH=0"};
    settings.insert(settings.end(), given.begin(), given.end());
    bool good = true;
    std::array<int, 2> sung{};
    for (std::uint32_t seed = 1; seed <= std::uint32_t(matches); ++seed)
    {
        const std::uint64_t silentHash = playSilently(seed, settings);
        const auto match = HeadlessMatch::enter(settings);
        if (!match)
            return false;
        s_heard = {};
        MatchSound sound(seed);
        s_room = &sound.room();
        for (const GameEvent event : {GameEvent::kickMade, GameEvent::restartWhistle, GameEvent::timeIsUp})
            EVENT_register(event, expectSound);
        EVENT_register(GameEvent::goalDetails, noteGoal);
        match->start(seed);
        const std::vector<bool> isOpen = playAudibly(*match, sound);

        const std::vector<float> samples = sound.room().heard(), levels = levelsOfOpenPlay(samples, isOpen);
        const std::array<int, 2> chants = CHANTS_countSung();
        sung[0] += chants[0];
        sung[1] += chants[1];
        std::printf("match %u: %zu seconds of open play, %d goals, %d and %d chants\n", seed, levels.size(),
                    s_heard.goals, chants[0], chants[1]);
        if (levels.empty())
            continue;
        good &= expectWithin("  kicks and whistles without a voice", float(s_heard.missed), 0, 0);
        good &= checkLevels(levels, samples);
        const bool isSame = hashOfMatch() == silentHash;
        if (!isSame)
            std::printf("  the match went another way than without sound  FAILS\n");
        good &= isSame;
    }
    good &= expectWithin("chants of the home side", float(sung[0]), 1, 1000);
    good &= expectWithin("chants of the away side", float(sung[1]), 1, 1000);
    return good || !strict;
}

} // namespace Lab
