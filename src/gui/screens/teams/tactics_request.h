// How movies ask for and set a side's tactics. All of the team's screens share this form: formation,
// mentality, defence, attack and offside trap, in this order.
#pragma once

#include "gui/team_sheet/team_info.h"
#include "shell/requests/handlers.h"

namespace GUI
{

// Adds the tactics and the formations to choose from.
void FE_addTactics(FeReply& reply, const FE_Tactics& tactics);

// Reads the tactics from the arguments with these names. Returns nothing when a value is missing from the
// list of formations or of choices.
std::optional<FE_Tactics> FE_readTactics(const FeArgs& arguments,
                                         const std::array<const char*, 5>& names = {
                                             "formation", "mentality", "defend", "attack", "offside"});

} // namespace GUI
