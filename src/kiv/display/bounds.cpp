/*
 * Works out bounding boxes by walking down the display tree: shapes and texts add their record's
 * bounds through the matrix built up on the way, and containers add just what their children add.
 */
#include "kiv/display/bounds.h"

static void measure(const KivDisplayObject& object, const KivMatrix& matrix, KivBounds& box)
{
    if (!object.instance)
        return;
    const KivCharacter& character = *object.instance->character;
    if (const auto* shape = character.as<KivShapeRecord>())
        KivExtendBounds(matrix, box, shape->bounds);
    else if (const auto* field = character.as<KivEditTextRecord>())
        KivExtendBounds(matrix, box, field->bounds);
    else if (const auto* text = character.as<KivStaticTextRecord>())
        KivExtendBounds(matrix, box, text->bounds);
    else if (const KivContainer* container = object.container())
        for (const KivDisplayPtr& child : container->children)
            if (child->instance && child->instance->clipDepth < 0)
                measure(*child, KivMultiplyMatrices(matrix, child->matrix), box);
}

KivBounds KivMeasureCharacter(const KivDisplayObject& object, const KivMatrix& matrix)
{
    KivBounds box;
    measure(object, matrix, box);
    return box;
}

// The parent's matrix goes on the left, so a point passes through the object's own matrix first;
// an object without a parent ends the recursion.
KivMatrix KivGetGlobalMatrix(const KivDisplayObject& object)
{
    return object.parent ? KivMultiplyMatrices(KivGetGlobalMatrix(*object.parent), object.matrix)
                         : object.matrix;
}
