// A match as it sounds: the game's audio follows a headless match.
#pragma once

#include "lab/audio/sound_room.h"
#include "lab/match/headless_match.h"

#include <memory>

namespace Lab
{

// The highlights run once more behind the full-time screen. For this long, somebody looks at them.
inline constexpr int kFullTimeScreenSteps = 40 * 60;

class MatchSound
{
public:
    explicit MatchSound(std::uint32_t seed); // in an entered match, before it starts
    ~MatchSound();
    void step(); // after each step of the match
    SoundRoom& room() { return m_room; }

private:
    SoundRoom m_room;
};

} // namespace Lab
