#include "audio/effects/mix.h"

#include "audio/commentary/speech.h"
#include "audio/crowd/chants.h"
#include "audio/effects/effects.h"
#include "audio/files.h"
#include "audio/match_kind.h"
#include "system/settings.h"

using V = AudioVariable;
constexpr std::array<MixEntry, kMixValues> kMixEntries = {{
    {"MISC_MUSIC_HIGHLIGHTS", V::highlightsMusic},
    {"CROWDEVT_WHISTLE", V::whistles},
    {"MISC_MUSIC_LOADLOOP", V::loadLoopMusic},
    {"MISC_CROWD_RAMLOOP", V::crowdRamLoop},
    {"SFX_WHISTLE", V::whistle},
    {"CROWDEVT_OH_SHORT", V::ohShort},
    {"MISC_MUSIC_MENU", V::menuMusic},
    {"CROWDEVT_BOO", V::boos},
    {"MASTER_MAIN", V::master, MixTarget::master},
    {"MASTER_PLAYERCALLS", V::playerCallsMaster},
    {"MISC_RAIN_LOOP", V::rain},
    {"SFX_SLIDE", V::slide},
    {"CROWDEVT_MULTIPLEPASSES", V::multiplePasses},
    {"MASTER_CHANTS", V::chant, MixTarget::chants},
    {"MASTER_ANTHEMS", V::count, MixTarget::anthems},
    {"SFX_CHEST", V::chest},
    {"SFX_TRAP", V::trap},
    {"CROWDEVT_APPLAUSE", V::applause},
    {"MISC_CRD_LOOP_INTENSITY", V::crowdIntensity},
    {"NIS_PLAYERS_CELEBRATE", V::scenePlayersCelebrate},
    {"SFX_PASS", V::pass},
    {"SFX_KICK", V::kick},
    {"NIS_3D_CROWD_CHEER", V::sceneCrowdCheer},
    {"SFX_CATCH", V::catchBall},
    {"MISC_CROWD_STRMLOOP", V::crowdStreamLoop},
    {"NIS_PLAYERS_ARGUING", V::scenePlayersArgue},
    {"NIS_TUNNEL_AMBIENCE", V::tunnelAmbience},
    {"MASTER_SFX", V::pitchMaster},
    {"SFX_COLLISION", V::collision},
    {"MISC_STREAM_PRIORITIZER", V::count, MixTarget::nothing},
    {"NIS_3D_CROWD_MAD", V::sceneCrowdMad},
    {"SFX_TRANSITION", V::transition},
    {"MISC_TICKER_STINGER", V::count, MixTarget::nothing},
    {"CROWDEVT_OH_LONG", V::ohLong},
    {"SFX_NET", V::net},
    {"CROWDEVT_CORNERKICKPRE", V::cornerKickPre},
    {"MISC_RAIN_LOOP_INTENSITY", V::rainIntensity},
    {"CROWDEVT_CHEER", V::cheer},
    {"MISC_PRACTICE_PITCH_AMBIENCE", V::practicePitch},
    {"CROWDEVT_CORNERKICKPOST", V::cornerKickPost},
    {"CROWDEVT_HOME_GOAL", V::homeGoal},
    {"SFX_POST", V::post},
    {"MASTER_ANNOUNCER", V::announcerMaster, MixTarget::announcer},
    {"SFX_PUNCH", V::punch},
    {"SFX_HEAD", V::head},
    {"SFX_BOUNCE", V::bounce},
}};

namespace
{

struct Mix
{
    std::array<int, kMixValues> values;
    float effectsScale = 0, announcerScale = 0; // the options, 0 to 1
};

} // namespace

// The value for kinds of sound that the mix file leaves out: full volume.
static constexpr int kNotGiven = 32768;
static Mix s_mix = []
{
    Mix mix;
    mix.values.fill(kNotGiven);
    return mix;
}();

static int levelOf(int value, float scale, int divisor, int most)
{
    return std::min(int(float(std::min(value, 32767)) * scale / float(divisor)), most);
}

static void apply(int index)
{
    constexpr int kMostStream = 127, kMostSpeech = 100;
    const MixEntry& entry = kMixEntries[index];
    const int value = s_mix.values[index], scaled = int(float(value) * s_mix.effectsScale);
    switch (entry.target)
    {
    case MixTarget::variable:
        AUDIO_setVariable(entry.variable, value);
        break;
    case MixTarget::master:
        AUDIO_setVariable(entry.variable, scaled);
        break;
    case MixTarget::chants:
        AUDIO_setVariable(entry.variable, scaled);
        CHANTS_setLevel(levelOf(value, s_mix.effectsScale, 258, kMostStream), 0);
        break;
    case MixTarget::anthems:
        CHANTS_setAnthemLevel(levelOf(value, s_mix.effectsScale, 258, kMostStream));
        break;
    case MixTarget::announcer:
        AUDIO_setVariable(entry.variable, value);
        SPEECH_setLevel(levelOf(value, s_mix.announcerScale, 327, kMostSpeech));
        break;
    case MixTarget::nothing:
        break;
    }
}

static void loadMixFile()
{
    const bool isPractice = AUDIO_isPracticeMode() || AUDIO_isPracticeStadium();
    const std::string name = isPractice                     ? "mix_prp.ini"
                             : VAR_getint("OPTIONS/SFXMIX") ? "mix_onp.ini"
                                                            : "mix_mot.ini";
    if (const auto text = FILE_readtext(AUDIO_findaudiofile(name)))
    {
        VAR_parseini(*text, name);
        VAR_applycommandline();
    }
}

void AUDIO_applyMix()
{
    loadMixFile();
    for (std::size_t i = 0; i < kMixEntries.size(); ++i)
        s_mix.values[i] = VAR_exists(kMixEntries[i].setting) ? VAR_getint(kMixEntries[i].setting) : kNotGiven;
    AUDIO_reapplyMix();
}

void AUDIO_reapplyMix()
{
    for (int i = 0; i < kMixValues && AUDIO_hasEffects(); ++i)
        apply(i);
}

void AUDIO_setMixValue(int value, int index)
{
    if (index < 0 || index >= kMixValues)
        return;
    s_mix.values[index] = value;
    if (AUDIO_hasEffects())
        apply(index);
}

static void reapplyIf(std::initializer_list<MixTarget> targets)
{
    for (int i = 0; i < kMixValues && AUDIO_hasEffects(); ++i)
        if (std::ranges::find(targets, kMixEntries[i].target) != targets.end())
            apply(i);
}

void AUDIO_setSfxVolume(int percent)
{
    s_mix.effectsScale = float(std::clamp(percent, 0, 100)) * 0.01f;
    reapplyIf({MixTarget::master, MixTarget::chants, MixTarget::anthems});
}

void AUDIO_setSpeechVolume(int percent)
{
    s_mix.announcerScale = float(std::clamp(percent, 0, 100)) * 0.01f;
    reapplyIf({MixTarget::announcer});
}
