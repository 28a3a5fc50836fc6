/*
 * Holds one copy of the set-piece settings and fills it from the settings variables.
 * SETPIECE_loadTuning starts from the struct's defaults and overwrites only the fields whose
 * variable exists. SETPIECE_tuning hands the copy out by const reference, so a later load shows
 * through references that are already held.
 */
#include "ai/player/set_piece/tuning.h"

#include "system/settings.h"

static SetPieceTuning g_setPieceTuning;

template<class Value>
static void readIfSet(std::string_view name, Value& value)
{
    if (!VAR_exists(name))
        return;
    // The field's type picks the getter: an int or an optional int reads an integer, the others a
    // float.
    if constexpr (std::is_same_v<Value, int> || std::is_same_v<Value, std::optional<int>>)
        value = VAR_getint(name);
    else
        value = VAR_getfloat(name);
}

void SETPIECE_loadTuning()
{
    // Going back to the defaults first keeps a setting that has gone since the last load from
    // lingering.
    SetPieceTuning& tuning = g_setPieceTuning = {};
    readIfSet(VAR_name("KICKTAKERCOUNTDOWNJOSTLE"), tuning.jostleCountdown);
    readIfSet(VAR_name("KICKTAKERCOUNTDOWNRUN"), tuning.runCountdown);
    readIfSet(VAR_name("JOSTLECPUMOVETIMER"), tuning.cpuMoveTimer);
    readIfSet(VAR_name("JOSTLERSTIMEOUT"), tuning.shoveTimeout);
    readIfSet(VAR_name("JOSTLERSBONUSMULTIPLIER"), tuning.shoveBonus);
    readIfSet(VAR_name("JOSTLERSBONUSDETRACTOR"), tuning.shoveBonusDecay);
    readIfSet(VAR_name("CPUJOSTLEAGRESSIONMULTIPLIER"), tuning.cpuAggressionShare);
    readIfSet(VAR_name("JOSTLEMAXSPEED"), tuning.jostleMaxSpeed);
    readIfSet(VAR_name("JOSTLEMINSPEED"), tuning.jostleMinSpeed);
    readIfSet(VAR_name("JOSTLESTRENGTHMULTIPLIER"), tuning.strengthWeight);
    readIfSet(VAR_name("JOSTLERSFULCRUM"), tuning.fulcrum);
    readIfSet(VAR_name("RUNMINSPEED"), tuning.runMinSpeed);
    readIfSet(VAR_name("GOALIESKILLCPUMULTIPLIER"), tuning.keeperSkillLoss);
    // The optional fields stay empty unless their variable exists, so even a 0 counts as set.
    readIfSet(VAR_name("KICKTAKERRECEIVER"), tuning.receiver);
    readIfSet(VAR_name("CPURUNATTACKERATTRIB"), tuning.attackerGrade);
    readIfSet(VAR_name("CPURUNDEFENDERATTRIB"), tuning.defenderGrade);
    readIfSet(VAR_name("JOSTLESTRENGTHDIFF"), tuning.strengthDifference);
}

const SetPieceTuning& SETPIECE_tuning()
{
    return g_setPieceTuning;
}
