// Plays single sound events through the game's modules, as lab audio shows and checks them.
#pragma once

#include "audio/effects/events.h"
#include "lab/audio/sound_room.h"

#include <functional>
#include <string>
#include <vector>

namespace Lab
{

struct EventExample
{
    AudioEvent event;
    AudioArguments arguments{};
    double seconds = 4; // until it is released; a short sound plays out anyway
    int intensity = 50; // of the crowd
    int homeTeam = 1;   // the fans of some teams boo, all others whistle

    std::string title() const;
};
std::vector<EventExample> eventExamples(); // one or more of each event that sounds

// With the modules that the event needs, in a stadium or in practice.
class EventStage
{
    struct Settings
    {
        Settings(const EventExample& example, std::vector<std::string> settings);
    };
    const Settings m_settings; // are loaded before the room opens

public:
    EventStage(const EventExample& example, const std::vector<std::string>& settings);
    ~EventStage();
    SoundRoom room;
};
// What was heard until all was silent again.
std::vector<std::int16_t> playEvent(const EventExample& example, const std::vector<std::string>& settings);
// Plays one of the fans' songs from data/audio/chants/, for so long or to its end.
void playChant(SoundRoom& room, const std::string& file, double seconds);
// Records of modules and voices that still live, once the events are over.
int countLeftOvers();

} // namespace Lab
