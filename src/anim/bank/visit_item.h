// Dispatch on the type of a bank item, for the loader and the writer of banks.
#pragma once

#include "anim/bank/move_group.h"
#include "anim/bank/speed_set.h"

namespace Animation
{

// Calls the function with the item cast to its own class.
template<class Function>
void visitItem(BankItem& item, Function function)
{
    switch (item.type)
    {
    case ItemType::sequence:
        return function(static_cast<Sequence&>(item));
    case ItemType::ballScript:
        return function(static_cast<BankItem2&>(item));
    case ItemType::speedSet:
        return function(static_cast<SpeedSet&>(item));
    case ItemType::speedGroup:
        return function(static_cast<SpeedGroup&>(item));
    case ItemType::moveGroup:
        return function(static_cast<MoveGroup&>(item));
    case ItemType::list:
        return function(static_cast<ItemList&>(item));
    case ItemType::sceneKeys:
        return function(static_cast<SceneKeys&>(item));
    }
}

} // namespace Animation
