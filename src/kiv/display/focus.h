// Where the focus goes when a direction is pressed: where the button's parent says, or to the nearest on the
// grid that the names spell: "team2_3" stands in column 2, row 3.
#pragma once

#include "kiv/display/object.h"

struct KivDirection
{
    std::uint32_t key;
    KivName member;
    int columns, rows; // one step
};
const KivDirection* KivDirectionOf(std::uint32_t key); // null for any other key

struct KivGridPosition
{
    std::int64_t column, row;
};
std::optional<KivGridPosition> KivGridPositionOf(const KivDisplayObject& object);

struct KivWayOut
{
    KivDisplayPtr target; // a button or sprite
    bool handled = false; // a function has seen to it
};
// Asks the parent's "_left", "_right", "_up" or "_down": a path, an object, or a function that gives one.
KivWayOut KivNavigateByMembers(KivDisplayObject& focus, const KivDirection& direction);

// Each gives a button, or null.
KivDisplayObject* KivNearestNeighbour(KivDisplayObject& focus, const KivDirection& direction);
KivDisplayObject* KivFirstButtonIn(KivDisplayObject& object); // a button gives itself
