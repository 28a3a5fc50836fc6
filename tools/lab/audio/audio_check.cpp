#include "lab/audio/audio_check.h"

#include "audio/control.h"
#include "audio/crowd/reactions.h"
#include "audio/effects/effects.h"
#include "file/files.h"
#include "forge/module/module_writer.h"
#include "lab/audio/event_player.h"
#include "lab/audio/measure.h"
#include "lab/expect.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/core/periods.h"
#include "match/line_up/sheet.h"
#include "match/officials/signals.h"
#include "snd/core/exports.h"
#include "snd/module/module.h"

namespace Lab
{

namespace
{

class Verdict
{
public:
    void within(const std::string& what, float value, float least, float most)
    {
        m_good &= expectWithin(what.c_str(), value, least, most);
    }
    void that(bool condition, const std::string& otherwise)
    {
        if (!condition)
            std::printf("%s  FAILS\n", otherwise.c_str());
        m_good &= condition;
    }
    bool good() const { return m_good; }

private:
    bool m_good = true;
};

// Figures of recordings. Times of 0 are not compared.
struct ExpectedSound
{
    EventExample example;
    float centre, rise, length;
};

} // namespace

constexpr int kBooingTeam = 1318;

static void checkFigures(Verdict& verdict, const std::vector<std::string>& settings)
{
    using enum AudioEvent;
    const ExpectedSound sounds[] = {
        {{crowdRamLoop, {}, 30, 30}, 1450, 0, 0},
        {{cheer, {2}}, 1380, 0.4f, 7},
        {{ohShort, {2}}, 880, 0.3f, 2},
        {{applause, {2}}, 1970, 0.4f, 5},
        {{kick, {0, 500, 90}}, 440, 0, 0.05f},
        {{bounce, {0, 500, 12}}, 120, 0, 0.08f},
        {{post, {0, 500, 20}}, 1060, 0, 0.4f},
        {{net, {0, 500, 15}}, 3500, 0.015f, 0.3f},
        {{whistle, {0, 500, 0}}, 3460, 0.02f, 0},
        {{.event = boos, .arguments = {2}, .homeTeam = kBooingTeam}, 920, 0.5f, 5},
    };
    for (const ExpectedSound& sound : sounds)
    {
        const SoundFigures figures =
            measureSound(bothSidesOf(playEvent(sound.example, settings)), SoundRoom::kRate);
        const std::string name = sound.example.title();
        verdict.within(name + ", centre in Hz", figures.centre, sound.centre * 0.7f, sound.centre * 1.3f);
        if (sound.rise > 0)
            verdict.within(name + ", rise in s", figures.rise, sound.rise / 2, sound.rise * 2);
        if (sound.length > 0)
            verdict.within(name + ", length in s", figures.length, sound.length / 2, sound.length * 2);
        if (sound.example.event == crowdRamLoop)
            verdict.within("the crowd's swing in dB", figures.swing, 3, 9);
    }
}

// The chants are no events: they are files that the fans' streams play.
static void checkChants(Verdict& verdict, const std::vector<std::string>& settings)
{
    constexpr float kCentre = 1100, kSeconds = 8;
    constexpr float kLowest = 180, kHighest = 420, kLowPitch = 220, kHighPitch = 320; // Hz
    EventStage stage({AudioEvent::count}, settings);
    const std::vector<std::string> chants = FILE_find("data/audio/chants/*.asf");
    verdict.that(!chants.empty(), "there are no chants");
    for (const std::string& file : chants)
    {
        const std::size_t begin = stage.room.length() + SoundRoom::kRate; // the first second is softer
        playChant(stage.room, file, 1 + kSeconds);
        const SoundFigures figures = measureSound(stage.room.heard(begin), SoundRoom::kRate);
        verdict.within(file + ", centre in Hz", figures.centre, kCentre * 0.7f, kCentre * 1.3f);
        if (file.find("anthem") == file.npos) // a band plays those, an octave lower
            verdict.within(file + ", pitch in Hz",
                           pitchOf(stage.room.heard(begin), SoundRoom::kRate, kLowest, kHighest), kLowPitch,
                           kHighPitch);
    }
}

static void checkEvents(Verdict& verdict, const std::vector<std::string>& settings)
{
    constexpr float kSilence = -70;
    for (const EventExample& example : eventExamples())
    {
        EventStage stage(example, settings);
        SndInstance* const instance = AUDIO_startEvent(example.event, example.arguments);
        verdict.that(instance, example.title() + " does not start");
        stage.room.play(1.2);
        verdict.that(levelOf(stage.room.heard()) > kSilence, example.title() + " is silent");
        if (instance)
            SND_releaseInstance(instance);
        for (int step = 0; step < 25 * 60 && countLeftOvers() > 0; ++step)
            stage.room.playStep();
        verdict.that(countLeftOvers() == 0, example.title() + " leaves records or voices behind");
    }
}

static std::int32_t valueOf(const std::string& variable, std::int16_t id)
{
    SndHandle handle;
    SND_bindVariable(handle, {variable, kAudioGroup, id});
    const auto [object, result] = SND_resolveVariable(handle);
    return object ? object->value : -1;
}

static void checkTakes(Verdict& verdict, const std::vector<std::string>& settings)
{
    for (const AudioEvent event : {AudioEvent::kick, AudioEvent::pass, AudioEvent::bounce, AudioEvent::cheer})
    {
        EventStage stage({event}, settings);
        const std::string variable = std::string(kAudioEvents[std::size_t(event)].name) + ".take0";
        int last = -1, repeats = 0;
        for (int i = 0; i < 30; ++i)
        {
            AUDIO_playSfx(event, {0, 500, 50});
            stage.room.play(event == AudioEvent::cheer ? 10 : 0.5);
            const int take = valueOf(variable, Forge::exportId(variable));
            repeats += take == std::exchange(last, take);
        }
        verdict.that(repeats == 0, variable + ": a take comes twice running");
    }
}

static void checkHeldAgain(Verdict& verdict, const std::vector<std::string>& settings)
{
    using enum AudioEvent;
    for (const AudioEvent event :
         {homeGoal, sceneCrowdCheer, sceneCrowdMad, scenePlayersArgue, scenePlayersCelebrate})
    {
        EventStage stage({event}, settings);
        AUDIO_holdSfx(event);
        stage.room.play(0.5);
        AUDIO_releaseSfx(event);
        stage.room.play(0.1);
        const int fading = SND_countRecords();
        AUDIO_holdSfx(event);
        verdict.that(SND_countRecords() > fading, std::string(kAudioEvents[std::size_t(event)].name) +
                                                      " does not start again while it fades out");
        AUDIO_stopLoops();
    }
}

// An event that lowers the crowd must do so even if the last one of its kind has just ended, and is still
// letting the crowd come back.
static void checkLoweredAgain(Verdict& verdict, const std::vector<std::string>& settings)
{
    const auto listen = [&](std::optional<AudioEvent> over)
    {
        EventStage stage({AudioEvent::crowdRamLoop, {}, 0, 50}, settings);
        AUDIO_holdSfx(AudioEvent::crowdRamLoop);
        stage.room.play(4);
        for (const double pause : {0.1, 0.6})
        {
            if (over)
                AUDIO_holdSfx(*over);
            stage.room.play(1);
            if (over)
                AUDIO_releaseSfx(*over);
            stage.room.play(pause);
        }
        if (over)
            AUDIO_holdSfx(*over);
        stage.room.play(1);
        const std::size_t begin = stage.room.length();
        stage.room.play(5);
        const float level = levelOf(stage.room.heard(begin));
        AUDIO_stopLoops();
        return level;
    };
    const float plain = listen({});
    verdict.within("the crowd behind the commentator's next words in dB", listen(AudioEvent::ducker) - plain,
                   -12, -8);
    verdict.within("the crowd in the next pause in dB", listen(AudioEvent::pause) - plain, -200, -50);
}

// The first moments of a goal's roar drown the commentator, then it makes room for him.
static void checkGoalRoar(Verdict& verdict, const std::vector<std::string>& settings)
{
    const auto listen = [&](bool isSpokenOver)
    {
        EventStage stage({AudioEvent::homeGoal}, settings);
        if (isSpokenOver)
            AUDIO_holdSfx(AudioEvent::ducker);
        stage.room.play(1);
        const std::size_t begin = stage.room.length();
        AUDIO_holdSfx(AudioEvent::homeGoal, 2);
        stage.room.play(6);
        const std::size_t first = begin + SoundRoom::kRate * 3 / 2, later = begin + SoundRoom::kRate * 3;
        const std::array levels = {levelOf(stage.room.heard(begin, first)), levelOf(stage.room.heard(later))};
        AUDIO_stopLoops();
        return levels;
    };
    const auto alone = listen(false), spokenOver = listen(true);
    verdict.within("a goal's roar over the commentator's first words in dB", spokenOver[0] - alone[0], -1, 1);
    verdict.within("the roar behind his next words in dB", spokenOver[1] - alone[1], -8, -4);
}

static void checkCrowd(Verdict& verdict, const std::vector<std::string>& settings)
{
    const auto listen = [&](int intensity, AudioEvent over, double from, double to)
    {
        EventStage stage({AudioEvent::crowdRamLoop, {}, 0, intensity}, settings);
        AUDIO_holdSfx(AudioEvent::crowdRamLoop);
        stage.room.play(4);
        if (over != AudioEvent::count)
            AUDIO_holdSfx(over);
        const std::size_t begin = stage.room.length();
        stage.room.play(to);
        const SoundFigures figures =
            measureSound(stage.room.heard(begin + std::size_t(from * SoundRoom::kRate)), SoundRoom::kRate);
        AUDIO_stopLoops();
        return figures;
    };
    const SoundFigures calm = listen(0, AudioEvent::count, 0, 20),
                       wild = listen(100, AudioEvent::count, 0, 20);
    verdict.within("an excited crowd's level over a calm one's in dB", wild.level - calm.level, 6, 20);
    verdict.within("its centre, times the calm one's", wild.centre / calm.centre, 1.15f, 3);
    constexpr int kShot = 15; // the excitement that a usual shot has
    verdict.within("a crowd that sees a shot coming over a calm one in dB",
                   listen(kShot, AudioEvent::count, 0, 20).level - calm.level, 3, 10);
    const float plain = listen(50, AudioEvent::count, 1, 6).level,
                ducked = listen(50, AudioEvent::ducker, 1, 6).level,
                paused = listen(50, AudioEvent::pause, 1, 2).level;
    verdict.within("the crowd behind the commentator in dB", ducked - plain, -12, -8);
    verdict.within("the crowd in a pause in dB", paused, -200, -75);
}

// The home fans applaud whoever wins the tie, and not only its second match.
static void checkApplause(Verdict& verdict, const std::vector<std::string>& settings)
{
    const auto soundsAtEnd = [&](TieMode mode)
    {
        EventStage stage({AudioEvent::applause}, settings);
        REACTIONS_enterMatch();
        MATCH_setTieMode(mode);
        match().statistics.teams[0].goals = 1;
        TEAMSHEET_get(1).firstLegGoals = 3;
        const int before = SND_countRecords();
        EVENT_post(GameEvent::timeIsUp, SignalEvent{.matchOver = true});
        const int sounds = SND_countRecords() - before;
        match().statistics.teams[0].goals = TEAMSHEET_get(1).firstLegGoals = 0;
        EVENT_clearAll();
        return sounds;
    };
    const int won = soundsAtEnd(TieMode::drawStands), out = soundsAtEnd(TieMode::twoLegs);
    verdict.that(won > out, "the fans applaud a side that is out");
}

// The last match was left in a pause.
static void checkNextMatch(Verdict& verdict, const std::vector<std::string>& settings)
{
    EventStage stage({AudioEvent::crowdRamLoop}, settings);
    AUDIO_holdSfx(AudioEvent::pause);
    stage.room.play(1);
    AUDIO_leaveMatch();
    AUDIO_enterMatch();
    AUDIO_holdSfx(AudioEvent::crowdRamLoop);
    const std::size_t begin = stage.room.length();
    stage.room.play(3);
    verdict.within("the crowd of the next match in dB", levelOf(stage.room.heard(begin)), -50, -15);
    AUDIO_leaveMatch();
    EVENT_clearAll();
}

// Over the ends of the loops: no moment is much softer than its surroundings, no step larger than elsewhere.
static void checkLoops(Verdict& verdict, const std::vector<std::string>& settings)
{
    for (const AudioEvent event : {AudioEvent::crowdRamLoop, AudioEvent::crowdStreamLoop})
    {
        EventStage stage({event}, settings);
        AUDIO_holdSfx(event);
        stage.room.play(2);
        const std::size_t begin = stage.room.length();
        stage.room.play(95);
        const std::vector<float> samples = stage.room.heard(begin);
        AUDIO_stopLoops();
        float step = 0, peak = 0;
        for (std::size_t i = 1; i < samples.size(); ++i)
        {
            step = std::max(step, std::abs(samples[i] - samples[i - 1]));
            peak = std::max(peak, std::abs(samples[i]));
        }
        constexpr std::size_t kPiece = SoundRoom::kRate / 20;
        float softest = 0;
        const float level = levelOf(samples);
        for (std::size_t i = 0; i + kPiece <= samples.size(); i += kPiece)
            softest = std::max(softest, level - levelOf(std::span(samples).subspan(i, kPiece)));
        const std::string name(kAudioEvents[std::size_t(event)].name);
        verdict.within(name + ", its softest moment in dB", -softest, -20, 0);
        verdict.within(name + ", its largest step, times its peak", step / peak, 0, 0.8f);
    }
}

bool checkEventSounds(const std::vector<std::string>& settings)
{
    Verdict verdict;
    checkEvents(verdict, settings);
    checkFigures(verdict, settings);
    checkChants(verdict, settings);
    checkTakes(verdict, settings);
    checkCrowd(verdict, settings);
    checkHeldAgain(verdict, settings);
    checkLoweredAgain(verdict, settings);
    checkGoalRoar(verdict, settings);
    checkApplause(verdict, settings);
    checkNextMatch(verdict, settings);
    checkLoops(verdict, settings);
    return verdict.good();
}

} // namespace Lab
