/*
 * Plays example events one at a time and returns what they sound like. playEvent builds an
 * EventStage, which loads the settings, opens the room and then loads the banks; it starts the
 * event, releases it after its time and goes on until countLeftOvers finds nothing or a limit is
 * reached. The stage removes the banks when it goes. playChant works without a stage: it streams a
 * file into a room that the caller provides.
 */
#include "lab/audio/event_player.h"

#include "audio/control.h"
#include "audio/effects/effects.h"
#include "audio/effects/mix.h"
#include "audio/stream.h"
#include "file/config.h"
#include "snd/core/events.h"
#include "snd/core/locks.h"
#include "snd/module/module.h"
#include "snd/voice/voice.h"
#include "system/settings.h"

namespace Lab
{

std::string EventExample::title() const
{
    std::string text(kAudioEvents[std::size_t(event)].name);
    for (const int value : arguments)
        text += " " + std::to_string(value);
    // Trailing zeros say nothing, so 0 500 30 0 becomes 0 500 30. The space in the pattern keeps a
    // number such as 10 whole.
    while (text.ends_with(" 0"))
        text.resize(text.size() - 2);
    return text;
}

std::vector<EventExample> eventExamples()
{
    using enum AudioEvent;
    std::vector<EventExample> examples;
    for (const int strength : {30, 90})
        examples.push_back({kick, {0, 500, strength}});
    for (const AudioEvent event : {pass, bounce, chest, catchBall, net, post, trap, slide, collision})
        examples.push_back({event, {0, 500, event == pass ? 40 : 12}});
    for (const AudioEvent event : {head, punch})
        examples.push_back({event, {0, 500, 50, 14}});
    for (const int signal : {0, 1, 2})
        examples.push_back({whistle, {0, 500, signal}});
    for (int kind = 0; kind < 6; ++kind)
        examples.push_back({transition, {kind}});
    for (int language = 0; language < 9; ++language)
        examples.push_back({playerCalls, {0, 500, language}});
    for (const AudioEvent event : {cheer, applause, boos, ohLong, ohShort, homeGoal})
        for (const int level : {0, 1, 2})
            examples.push_back({event, {level}});
    for (const AudioEvent event : {cornerKickPre, cornerKickPost, multiplePasses, rainLoop, tunnelAmbience})
        examples.push_back({event});
    for (const AudioEvent event :
         {sceneCrowdCheer, sceneCrowdMad, scenePlayersArgue, scenePlayersCelebrate, practicePitch})
        for (const int kind : {0, 1})
            examples.push_back({event, {kind}});
    for (const int intensity : {0, 100})
        examples.push_back({crowdRamLoop, {}, 12, intensity});
    examples.push_back({crowdStreamLoop, {}, 20});
    return examples;
}

// The list is taken by value, so the added entries stay out of the caller's settings.
EventStage::Settings::Settings(const EventExample& example, std::vector<std::string> settings)
{
    if (example.event == AudioEvent::practicePitch)
        settings.push_back("STADIUM=53");
    if (example.event == AudioEvent::rainLoop)
        settings.push_back("OPTIONS/WEATHER=1");
    CONFIG_load(settings);
}

// Members are built in the order of their declaration: the settings are loaded, then the room
// opens, and only then does the body apply the mix and load the banks.
EventStage::EventStage(const EventExample& example, const std::vector<std::string>& settings)
    : m_settings(example, settings)
{
    AUDIO_applyMix();
    AUDIO_loadTeamBanks({{{example.homeTeam, 0}, {2, 1}}});
    AUDIO_setVariable(AudioVariable::crowdIntensity, example.intensity);
}

// The body of a destructor runs before its members are destroyed, so the room still exists while
// the banks are removed.
EventStage::~EventStage()
{
    AUDIO_removeBanks();
}

int countLeftOvers()
{
    const std::lock_guard guard(SND_mixerLock());
    return SND_countRecords() + int(std::ranges::count_if(SND_voices(), [](const SndVoice& voice)
                                                          { return voice.state != SndVoice::State::free; }));
}

std::vector<std::int16_t> playEvent(const EventExample& example, const std::vector<std::string>& settings)
{
    constexpr int kLongest = 25 * 60; // steps
    EventStage stage(example, settings);
    // A tenth of a second is played and thrown away, so that the recording begins with the event.
    stage.room.play(0.1);
    stage.room.frames().clear();
    SndInstance* const instance = AUDIO_startEvent(example.event, example.arguments);
    stage.room.play(example.seconds);
    if (instance)
        SND_releaseInstance(instance);
    // A sound that does not end by itself is cut off after 1,500 steps, which is 25 s.
    for (int step = 0; step < kLongest && countLeftOvers() > 0; ++step)
        stage.room.playStep();
    return std::move(stage.room.frames());
}

void playChant(SoundRoom& room, const std::string& file, double seconds)
{
    constexpr std::size_t kBuffer = 65536;
    AudioStream stream;
    if (!AUDIO_openStream(stream, "chant", 1, kBuffer, 16))
        return;
    AUDIO_queueStreamFile(stream, "data/audio/chants/" + file);
    AUDIO_setStreamVolume(stream, 127, 0);
    // The end is counted from the room's present length, because the room may already hold other
    // sound.
    const std::size_t end = room.length() + std::size_t(seconds * SoundRoom::kRate);
    while (room.length() < end && !AUDIO_streamIdle(stream))
        room.playStep();
    AUDIO_closeStream(stream);
}

} // namespace Lab
