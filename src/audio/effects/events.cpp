#include "audio/effects/events.h"

#include "audio/effects/effects.h"
#include "snd/core/events.h"

namespace
{

// The highest value of each parameter; the lowest is 0.
struct EventParameters
{
    int count = 0;
    AudioArguments highest{};
};

} // namespace

static constexpr int kTurn = 65535, kFarthest = 500;

static EventParameters parametersOf(AudioEvent event)
{
    using enum AudioEvent;
    switch (event)
    {
    case kick:
    case pass:
        return {3, {kTurn, kFarthest, 100}};
    case bounce:
    case chest:
    case catchBall:
    case net:
    case post:
    case trap:
        return {3, {kTurn, kFarthest, 60}};
    case head:
    case punch:
        return {4, {kTurn, kFarthest, 100, 60}};
    case slide:
    case collision:
        return {2, {kTurn, kFarthest}};
    case whistle:
        return {3, {kTurn, kFarthest, 2}};
    case playerCalls:
        return {3, {kTurn, kFarthest, 8}};
    case transition:
        return {1, {5}};
    case cheer:
    case applause:
    case boos:
    case ohLong:
    case ohShort:
    case homeGoal:
    case practicePitch:
        return {1, {2}};
    case sceneCrowdCheer:
    case sceneCrowdMad:
    case scenePlayersArgue:
    case scenePlayersCelebrate:
        return {1, {1}};
    default:
        return {};
    }
}

static std::array<SndHandle, std::size_t(AudioEvent::count)> s_events;
static std::array<SndHandle, std::size_t(AudioVariable::count)> s_variables;

static SndName nameOf(const AudioName& name)
{
    return {name.name, kAudioGroup, name.id};
}

SndInstance* AUDIO_startEvent(AudioEvent event, const AudioArguments& arguments)
{
    if (!AUDIO_hasEffects())
        return nullptr;
    const EventParameters parameters = parametersOf(event);
    std::array<std::int32_t, std::tuple_size_v<AudioArguments>> values{};
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] = std::clamp(arguments[i], 0, parameters.highest[i]);
    const auto given = std::span(values).first(std::size_t(parameters.count));

    // The handle isn't bound at first, nor after the export table has been replaced.
    SndHandle& handle = s_events[std::size_t(event)];
    SndStarted started = SND_startEvent(handle, given);
    if (started.result < 0 && SND_bindEvent(handle, nameOf(kAudioEvents[std::size_t(event)])) >= 0)
        started = SND_startEvent(handle, given);
    return started.instance;
}

void AUDIO_playSfx(AudioEvent event, const AudioArguments& arguments)
{
    if (SndInstance* const instance = AUDIO_startEvent(event, arguments))
        SND_releaseInstance(instance);
}

bool AUDIO_setVariable(AudioVariable variable, int value)
{
    SndHandle& handle = s_variables[std::size_t(variable)];
    const int allowed = std::clamp(value, 0, 32767);
    return SND_setVariable(handle, allowed) >= 0 ||
           (SND_bindVariable(handle, nameOf(kAudioVariables[std::size_t(variable)])) >= 0 &&
            SND_setVariable(handle, allowed) >= 0);
}

bool AUDIO_bindAllHandles()
{
    bool all = true;
    for (std::size_t i = 0; i < s_events.size(); ++i)
        all &= SND_bindEvent(s_events[i], nameOf(kAudioEvents[i])) >= 0;
    for (std::size_t i = 0; i < s_variables.size(); ++i)
        all &= SND_bindVariable(s_variables[i], nameOf(kAudioVariables[i])) >= 0;
    return all;
}
