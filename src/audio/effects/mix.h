// How loud each kind of sound is: 46 values of a mix file, which depends on the kind of match, scaled by the
// user's volume options. Main thread only.
#pragma once

#include "audio/effects/names.h"

// What a value drives besides, or instead of, a variable of the modules.
enum class MixTarget : std::uint8_t
{
    variable,
    master,    // the variable, scaled by the volume of the effects
    chants,    // the same, and the level of the chants
    anthems,   // only the level of the anthems
    announcer, // the variable, and the level of the commentary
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
