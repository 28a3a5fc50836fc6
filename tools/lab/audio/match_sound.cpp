/*
 * Enters the match audio on construction, leaves it on destruction and updates it before each
 * recorded step.
 */
#include "lab/audio/match_sound.h"

#include "audio/control.h"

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

} // namespace Lab
