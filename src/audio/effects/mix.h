// The volume of each kind of sound: 46 values from a mix file, which depends on the kind of match, scaled by
// the user's volume options. Main thread only.
#pragma once

#include "audio/effects/names.h"

// What a value of the mix file controls:
enum class MixTarget : std::uint8_t
{
    variable,
    master,    // a variable of the sound modules, scaled by the effects' volume
    chants,    // the same, and the volume of the chants
    anthems,   // only the volume of the anthems
    announcer, // a variable of the sound modules, and the volume of the commentary
    nothing
};
struct MixEntry
{
    std::string_view setting;
    AudioVariable variable = AudioVariable::count;
    MixTarget target = MixTarget::variable;
};
inline constexpr int kMixValues = 46;
extern const std::array<MixEntry, kMixValues> kMixEntries;

void AUDIO_applyMix(); // reads the mix file for the coming match and applies its values
void AUDIO_setMixValue(int value, int index);
void AUDIO_reapplyMix();

// The volume options, in percent.
void AUDIO_setSfxVolume(int percent);
void AUDIO_setSpeechVolume(int percent);
