// Plays whole matches with their scenes and tells what can be heard: the ball above the crowd, how the crowd
// answers, and that no match ends in silence.

#include "ai/player/receive/receive_plan.h"
#include "audio/crowd/chants.h"
#include "audio/music/jukebox.h"
#include "audio/music/music.h"
#include "lab/audio/audio_check.h"
#include "lab/audio/match_sound.h"
#include "lab/audio/measure.h"
#include "lab/expect.h"
#include "match/ball/kick.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "snd/core/locks.h"
#include "snd/voice/voice.h"
#include "system/periodic.h"

namespace Lab
{

namespace
{

constexpr std::size_t kSecond = SoundRoom::kRate;

// What happens in a match, by its position in the recording.
struct HeardEvents
{
    // A new voice empties the whole list, whichever sound it belongs to.
    std::vector<int> expected; // steps of the contacts and whistles that no voice has followed yet
    int missed = 0, goals = 0, finalWhistles = 0;
    int step = 0;
    // Positions are lengths of the recording in samples at the moment of the event, so they can be
    // used as indices into the samples of PlayedMatch.
    std::vector<std::size_t> homeGoals, passes, shots, savedShots;
};

struct PlayedMatch
{
    std::vector<float> samples;
    std::size_t end = 0;      // where the full-time screen opens
    std::vector<bool> isOpen; // for each step, whether it was open play
    HeardEvents heard;
    // The home side comes first, then the away side.
    std::array<int, 2> chants{};
    std::uint64_t hash = 0;
    float clipped = 0; // samples in 10,000
};

// Rises in dB, over all matches.
struct Rises
{
    // The first two and the last come from riseAt; saves holds levels of a whole second relative
    // to the match's median.
    std::vector<float> passes, shots, saves, randomMoments;
};

} // namespace

// The handlers get no context of their own, so what they note is gathered here. playMatch clears
// it before a match and copies it out afterwards.
static HeardEvents s_heard;
static SoundRoom* s_room = nullptr;

// Notes that a voice is due. playAudibly later strikes the entry off or counts it as missed.
static void expectSound(GameEvent, const EventPayload&)
{
    s_heard.expected.push_back(s_heard.step);
}

static void noteKick(GameEvent, const EventPayload& payload)
{
    // The ball's own flags decide first whether it is a shot; then the payload tells whether it is
    // a ground pass. A kick that is neither is left out of both lists.
    if (match().ball.kickFlags & kKickShot)
        s_heard.shots.push_back(s_room->length());
    else if (EVENT_read<PlayEvent>(payload).subKind & int(KickKind::groundPass))
        s_heard.passes.push_back(s_room->length());
}

static void noteSave(GameEvent, const EventPayload&)
{
    constexpr std::size_t kLongestFlight = 3 * kSecond;
    // A touch by the keeper counts as a save if the latest shot is less than 3 s old.
    if (s_heard.shots.empty() || s_room->length() - s_heard.shots.back() >= kLongestFlight)
        return;
    const std::size_t shot = s_heard.shots.back();
    // The position of the shot is stored, not that of the save: addRises measures from there.
    if (s_heard.savedShots.empty() || s_heard.savedShots.back() != shot) // a keeper can touch the ball twice
        s_heard.savedShots.push_back(shot);
}

static void notePeriodEnd(GameEvent, const EventPayload& payload)
{
    // The flag adds 1 for the whistle that ends the match and 0 for other ends of a period;
    // checkMatchSound expects a sum of exactly 1.
    s_heard.finalWhistles += EVENT_read<SignalEvent>(payload).matchOver;
}

static void noteGoal(GameEvent, const EventPayload& payload)
{
    ++s_heard.goals;
    // All goals are counted, but the position is kept just for those that team 0 scored itself,
    // since checkLevels expects the loud answer of the home crowd after them.
    if (const auto goal = EVENT_read<GoalEvent>(payload); goal.byTeam0 && !goal.ownGoal)
        s_heard.homeGoals.push_back(s_room->length());
}

// The youngest serial of all voices: it grows with each sound that starts.
static int newestVoice()
{
    // The lock keeps the voices from changing during the search. Without a higher serial the
    // result is 0.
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

// Plays the same seed and settings without a MatchSound and returns the hash at the end.
// checkMatchSound compares it with the audible match to show that the audio does not change the
// game.
static std::uint64_t playSilently(std::uint32_t seed, const std::vector<std::string>& settings)
{
    const auto silent = HeadlessMatch::enter(settings, Presentation::full);
    silent->start(seed);
    while (!silent->isOver())
        silent->step();
    return hashOfMatch();
}

// Plays the match until the full-time screen opens. Returns for each step whether it was open play.
static std::vector<bool> playAudibly(HeadlessMatch& match, MatchSound& sound)
{
    constexpr int kLatest = 3; // steps: 50 ms
    std::vector<bool> isOpen;
    // Voices that already sound before the first step must not pass for an answer to a kick, so
    // the search starts from the newest of them.
    int newest = newestVoice();
    for (; !match.isOver(); ++s_heard.step)
    {
        match.step();
        sound.step();
        // The leading colons reach the game's own match(), which the parameter of the same name
        // hides. A step with a screen on it does not count as open play.
        isOpen.push_back(::match().state.playState == PlayState::open && !::match().flow.screen);
        // The match has stepped before the sound, so a kick and its voice can fall in the same
        // step. One new voice settles all contacts that are waiting.
        if (const int now = newestVoice(); now != std::exchange(newest, now))
            s_heard.expected.clear();
        // A contact at step 100 is still waiting at step 103 and is counted as missed at step 104.
        // A voice that starts in step 104 still saves it, because the list is emptied first.
        s_heard.missed +=
            int(std::erase_if(s_heard.expected, [](int step) { return s_heard.step - step > kLatest; }));
    }
    return isOpen;
}

// These steps add to the recording but not to isOpen, so the samples reach further than the
// open-play marks.
static void watchFullTimeScreen(HeadlessMatch& match, MatchSound& sound)
{
    for (int step = 0; step < kFullTimeScreenSteps; ++step)
    {
        match.step();
        sound.step();
    }
}

static std::optional<PlayedMatch> playMatch(std::uint32_t seed, const std::vector<std::string>& settings)
{
    const auto match = HeadlessMatch::enter(settings, Presentation::full);
    if (!match)
        return {};
    // The notes are cleared and the room is set before the handlers are registered, since the
    // handlers use both.
    s_heard = {};
    MatchSound sound(seed);
    s_room = &sound.room();
    // A kick and the final signal have two handlers each: this one waits for a voice, the one
    // below notes what happened.
    for (const GameEvent event : {GameEvent::kickMade, GameEvent::restartWhistle, GameEvent::timeIsUp})
        EVENT_register(event, expectSound);
    EVENT_register(GameEvent::kickMade, noteKick);
    EVENT_register(GameEvent::keeperContest, noteSave);
    EVENT_register(GameEvent::goalDetails, noteGoal);
    EVENT_register(GameEvent::timeIsUp, notePeriodEnd);
    match->start(seed);

    PlayedMatch played;
    played.isOpen = playAudibly(*match, sound);
    // The hash is taken before the full-time screen is watched, because playSilently stops at the
    // same point. Further steps could change the state and make the two differ.
    played.hash = hashOfMatch();
    played.end = s_room->length();
    watchFullTimeScreen(*match, sound);
    played.samples = s_room->heard();
    played.heard = s_heard;
    played.chants = CHANTS_countSung();
    // The sample is widened to int before abs, so -32,768 gives 32,768 without overflow and counts
    // as clipped too. With 30 such samples in 3,000,000 the figure below is 0.1.
    const auto clipped = std::ranges::count_if(s_room->frames(), [](std::int16_t sample)
                                               { return std::abs(sample) >= INT16_MAX; });
    played.clipped = 10'000 * float(clipped) / float(s_room->frames().size());
    return played;
}

// Returns the levels of the whole seconds of open play, the softest first.
static std::vector<float> levelsOfOpenPlay(const PlayedMatch& played)
{
    constexpr std::size_t kSteps = 60; // a second
    std::vector<float> levels;
    // Step 60 * n and sample kSecond * n mark the same moment, as 60 steps make a second. A second
    // with a single step outside open play is left out, and so is an unfinished one at the end.
    for (std::size_t second = 0; (second + 1) * kSteps <= played.isOpen.size(); ++second)
        if (const auto begin = played.isOpen.begin() + std::ptrdiff_t(second * kSteps);
            std::all_of(begin, begin + kSteps, std::identity()))
            levels.push_back(levelOf(std::span(played.samples).subspan(second * kSecond, kSecond)));
    // checkLevels and addRises rely on this order: they take the first, the middle and the last
    // entry as softest, median and loudest.
    std::ranges::sort(levels);
    return levels;
}

// Returns the length in seconds of the longest stretch in which nothing is heard.
static float longestSilence(std::span<const float> samples)
{
    constexpr std::size_t kPiece = kSecond / 10;
    constexpr float kSilence = -60; // dBFS
    std::size_t longest = 0, present = 0;
    for (std::size_t i = 0; i + kPiece <= samples.size(); i += kPiece)
    {
        // One audible piece sets the count back to 0. Eight silent pieces in a row give 0.8 s, so
        // the result is exact to a tenth of a second.
        present = levelOf(samples.subspan(i, kPiece)) < kSilence ? present + kPiece : 0;
        longest = std::max(longest, present);
    }
    return float(longest) / float(kSecond);
}

// Returns by how many dB the loudest moment right after this one rises out of what was heard before it, as
// far as small loudspeakers play it.
static std::optional<float> riseAt(std::span<const float> samples, std::size_t moment)
{
    constexpr std::size_t kPiece = 256, kBefore = 26 * kPiece, kAfter = 6 * kPiece; // 12, 302 and 70 ms
    constexpr float kLow = 300, kHigh = 6000;                                       // Hz
    // Too close to either end there is not enough sound to compare, and the moment gives no value
    // rather than a false one.
    if (moment < kBefore || moment + kAfter > samples.size())
        return {};
    const auto powerOf = [&](std::size_t begin)
    { return powerInBand(samples.subspan(begin, kPiece), SoundRoom::kRate, kLow, kHigh); };
    double before = 0, after = 0;
    // Each of the 26 pieces before the moment has a share of 1/26, which makes this a mean: a
    // single loud shout counts little.
    for (std::size_t i = moment - kBefore; i < moment; i += kPiece)
        before += powerOf(i) * kPiece / kBefore;
    // Afterwards the loudest piece counts, as a kick is short. Pieces overlap by half, so a kick
    // that straddles two of them is caught whole by a third.
    for (std::size_t i = moment; i + kPiece <= moment + kAfter; i += kPiece / 2)
        after = std::max(after, powerOf(i));
    // The ratio is one of powers: four times the power is a rise of about 6 dB.
    return float(10 * std::log10(after / before));
}

static void addRises(Rises& rises, const PlayedMatch& played, float medianLevel)
{
    const auto add = [&](std::vector<float>& to, std::size_t moment)
    {
        if (const std::optional<float> rise = riseAt(played.samples, moment))
            to.push_back(*rise);
    };
    for (const std::size_t pass : played.heard.passes)
        add(rises.passes, pass);
    for (const std::size_t shot : played.heard.shots)
        add(rises.shots, shot);
    // Takes one moment in each second of the match, if play is open there. These show how much the
    // crowd rises by itself, without a kick.
    for (std::size_t step = 0; step < played.isOpen.size(); step += 60)
        if (played.isOpen[step])
            add(rises.randomMoments, step * kSecond / 60);
    // The crowd needs time to answer, so the third second after the shot is measured. Even a very
    // late shot has these samples, because the recording goes on for 40 s behind the full-time
    // screen.
    for (const std::size_t shot : played.heard.savedShots)
        rises.saves.push_back(levelOf(std::span(played.samples).subspan(shot + 2 * kSecond, kSecond)) -
                              medianLevel);
}

static float medianOf(std::vector<float> values)
{
    // Sorts its own copy. With an even number of values the upper of the middle two is taken: 1,
    // 2, 3, 4 gives 3.
    std::ranges::sort(values);
    return values.empty() ? 0 : values[values.size() / 2];
}

static bool checkRises(const Rises& rises)
{
    constexpr std::size_t kEnough = 50; // for a median that differs little between matches
    bool good = true;
    const auto check = [&](const char* what, const std::vector<float>& values, float least)
    {
        std::printf("%4zu ", values.size());
        // Fewer than 50 values are printed but cannot fail the check, so a run of few matches may
        // leave some of these figures unjudged.
        if (values.size() >= kEnough)
            good &= expectWithin(what, medianOf(values), least, 40);
        else
            std::printf("%-58s %7.2f  (too few to judge)\n", what, double(medianOf(values)));
    };
    std::printf("median rise from 300 to 6,000 Hz at a random moment: %.1f dB\n",
                double(medianOf(rises.randomMoments)));
    check("passes rise out of the crowd by dB", rises.passes, 4);
    check("shots", rises.shots, 6);
    check("saves lift the stadium over the median by dB", rises.saves, 4);
    return good;
}

static bool checkLevels(std::span<const float> levels, const PlayedMatch& played)
{
    // The levels have to be sorted and must not be empty; levelsOfOpenPlay sorts them and
    // checkMatchSound skips a match without any.
    const float median = levels[levels.size() / 2];
    bool good = expectWithin("  open play in dBFS, the softest second", levels.front(), -38, -18);
    good &= expectWithin("  the median second", median, -32, -18);
    good &= expectWithin("  the loudest second", levels.back(), -32, -6);
    good &= expectWithin("  clipped samples in 10,000", played.clipped, 0, 1);
    const std::span samples = played.samples;
    constexpr float kHomeGoal = 9; // dB: the few fans of the visitors don't get that loud
    // Measures from 1 s to 2 s after the goal, when the crowd has had time to swell.
    for (const std::size_t goal : played.heard.homeGoals)
        good &= expectWithin("  a home goal, over the median in dB",
                             levelOf(samples.subspan(goal + kSecond, kSecond)) - median, kHomeGoal, 30);
    good &= expectWithin("  the longest silence behind the full-time screen in s",
                         longestSilence(samples.subspan(played.end)), 0, 1.5f);
    return good;
}

// Somebody pauses after a goal, lets the highlights end, and asks the jukebox for a song before he plays on.
static bool checkPauseAfterGoal(const std::vector<std::string>& settings)
{
    constexpr float kSilence = -75, kMusic = -50; // dBFS
    const auto match = HeadlessMatch::enter(settings, Presentation::full);
    if (!match)
        return false;
    MatchSound sound(1);
    match->start(1);
    const MatchState& state = ::match().state;
    const auto playSeconds = [&](int seconds)
    {
        for (int step = 0; step < 60 * seconds; ++step)
        {
            SYNCTASK_run();
            if (::match().flow.screen)
                BE_step(); // HeadlessMatch would answer the screen
            else
                match->step();
            sound.step();
        }
        // Only the last second is measured, so playSeconds(20) tells how it sounds after 20 s, not
        // on average.
        const std::vector<float> samples = sound.room().heard(sound.room().length() - kSecond);
        return levelOf(samples);
    };
    // Goes on past the goal itself until play is open again and no screen is shown, so that the
    // pause falls into running play.
    while (!match->isOver() && (::match().statistics.goals.count == 0 || state.playState != PlayState::open ||
                                ::match().flow.screen))
    {
        match->step();
        sound.step();
    }
    if (match->isOver())
    {
        std::printf("no goal fell before the pause  FAILS\n");
        return false;
    }
    playSeconds(2);
    EVENT_post(GameEvent::matchScreenShown, ScreenEvent{MatchScreen::pause});
    bool good =
        expectWithin("a pause after a goal, behind its highlights, in dBFS", playSeconds(4), kMusic, 0);
    // The lower bound lies beneath the -100 dBFS at which levelOf ends, so complete silence
    // passes.
    good &= expectWithin("after them", playSeconds(20), -200, kSilence);
    // The jukebox waits for a second on the machine's own clock.
    const auto waitForJukebox = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1200)); };
    JUKEBOX_next();
    waitForJukebox();
    good &= expectWithin("with a song of the jukebox", playSeconds(4), kMusic, 0);
    // Closing the pause has to end the song as well; the last check fails if music still owns the
    // shared stream.
    EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{MatchScreen::pause});
    playSeconds(4);
    waitForJukebox();
    good &= expectWithin("the crowd when play goes on, in dBFS", playSeconds(2), -38, -6);
    good &= expectWithin("songs that play on", float(MUSIC_ownsSharedStream()), 0, 0);
    return good;
}

bool checkMatchSound(int matches, const std::vector<std::string>& given)
{
    // The figures are the crowd's: a commentator would lower it.
    std::vector<std::string> settings = {"HALF_SECONDS=240", "SPEECH=0"};
    // The caller's settings follow the two defaults in the list.
    settings.insert(settings.end(), given.begin(), given.end());
    bool good = true;
    std::array<int, 2> sung{};
    Rises rises;
    // The seeds run from 1 upwards, so a run with the same settings plays the same matches again.
    for (std::uint32_t seed = 1; seed <= std::uint32_t(matches); ++seed)
    {
        const std::uint64_t silentHash = playSilently(seed, settings);
        const std::optional<PlayedMatch> played = playMatch(seed, settings);
        if (!played)
            return false;
        const std::vector<float> levels = levelsOfOpenPlay(*played);
        // Chants are added up over all matches, and the checks below ask for at least one from
        // each side in the whole run, not in each match.
        for (const int side : {0, 1})
            sung[side] += played->chants[side];
        std::printf("match %u: %zu seconds of open play, %d goals, %d and %d chants\n", seed, levels.size(),
                    played->heard.goals, played->chants[0], played->chants[1]);
        // A match without one whole second of open play has no median to compare with, so the rest
        // of the checks are passed over.
        if (levels.empty())
            continue;
        good &= expectWithin("  kicks and whistles without a voice", float(played->heard.missed), 0, 0);
        good &= expectWithin("  final whistles", float(played->heard.finalWhistles), 1, 1);
        good &= checkLevels(levels, *played);
        addRises(rises, *played, levels[levels.size() / 2]);
        const bool isSame = played->hash == silentHash;
        if (!isSame)
            std::printf("  the match went another way than without sound  FAILS\n");
        good &= isSame;
    }
    good &= expectWithin("chants of the home side", float(sung[0]), 1, 1000);
    good &= expectWithin("chants of the away side", float(sung[1]), 1, 1000);
    good &= checkRises(rises);
    good &= checkPauseAfterGoal(settings);
    return good;
}

} // namespace Lab
