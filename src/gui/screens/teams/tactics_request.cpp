#include "gui/screens/teams/tactics_request.h"

#include "ai/team/formation/formation_names.h"

namespace GUI
{

static void TMFE_addFormationList(FeReply& reply)
{
    int count = 0;
    for (const std::string& name : FORMATION_nameLists().base)
    {
        FEREPLY_addIndexedString(reply, "formationName", count, name);
        FEREPLY_addIndexedInt(reply, "formationId", count, count);
        ++count;
    }
    FEREPLY_addInt(reply, "formationNum", count);
}

void FE_addTactics(FeReply& reply, const FE_Tactics& tactics)
{
    FEREPLY_addInt(reply, "formation", tactics.formation);
    FEREPLY_addInt(reply, "mentality", int(tactics.mentality));
    FEREPLY_addInt(reply, "defend", tactics.defend);
    FEREPLY_addInt(reply, "attack", tactics.attack);
    FEREPLY_addInt(reply, "offside", tactics.offside);
    TMFE_addFormationList(reply);
}

std::optional<FE_Tactics> FE_readTactics(const FeArgs& arguments, const std::array<const char*, 5>& names)
{
    constexpr int kHighestMentality = int(SheetMentality::defensive), kHighestChoice = 3, kTrapOn = 1;
    const int highest[] = {int(FORMATION_nameLists().base.size()) - 1, kHighestMentality, kHighestChoice,
                           kHighestChoice, kTrapOn};
    std::array<int, 5> values;
    for (std::size_t i = 0; i < values.size(); ++i)
    {
        values[i] = FEARGS_getInt(arguments, names[i]);
        if (values[i] < 0 || values[i] > highest[i])
            return {};
    }
    const auto [formation, mentality, defend, attack, offside] = values;
    return FE_Tactics{formation, SheetMentality(mentality), attack, defend, offside};
}

} // namespace GUI
