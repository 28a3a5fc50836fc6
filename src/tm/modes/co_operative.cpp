#include "tm/modes/co_operative.h"

#include "match/core/setup.h"
#include "system/print.h"
#include "tm/modes/friendly_mode.h"

namespace TM
{

static void lockGroups(int controller, std::initializer_list<PositionGroup> groups)
{
    if (controller < 0 || controller >= int(MATCH_setup.lockedGroups.size()))
    {
        PRINT_message("CoOperative - there is no controller %d\n", controller);
        return;
    }
    auto& locked = MATCH_setup.lockedGroups[controller];
    locked = {};
    for (const PositionGroup group : groups)
        locked[std::size_t(group)] = true;
}

void CoOperative::assignRoles(int defenceAndAttack, int midfield)
{
    if (defenceAndAttack < 0)
        return;
    lockGroups(defenceAndAttack, {PositionGroup::midfield});
    if (midfield >= 0)
        lockGroups(midfield, {PositionGroup::defence, PositionGroup::attack});
}

void CoOperative::leave()
{
    setFriendlyMode(MatchMode::ordinary);
    MATCH_setup.lockedGroups = {};
}

} // namespace TM
