// How much room a display object takes, with all that it holds. Masks and morphs take none.
#pragma once

#include "kiv/display/object.h"

// As the matrix places the object's inside; its own matrix does not count.
KivBounds KivMeasureCharacter(const KivDisplayObject& object, const KivMatrix& matrix = {});
KivMatrix KivGetGlobalMatrix(const KivDisplayObject& object); // from its inside to the stage

inline KivBounds KivGetLocalBounds(const KivDisplayObject& object) // in its parent
{
    return KivMeasureCharacter(object, object.matrix);
}
inline KivBounds KivGetGlobalBounds(const KivDisplayObject& object)
{
    return KivMeasureCharacter(object, KivGetGlobalMatrix(object));
}
inline KivPoint KivGetGlobalOrigin(const KivDisplayObject& object)
{
    return KivGetGlobalMatrix(object).apply({0, 0});
}
