/*
 * Draws a model with its children, and finds its textures, groups and symbols by name. Drawing
 * publishes the matrix, fix-ups and variant as shared state before it executes the model's
 * records, and each child that is drawn then replaces that state with its own. Choose the variant
 * before replacing a texture, because only the current variant's records are changed.
 */
#include "qvgl/model/model.h"

#include "qvgl/display/display_manager.h"
#include "qvgl/program/interpreter.h"
#include "qvgl/program/render_method.h"

using namespace QVGL;

static bool isVisible(const Model& model, const Matrix44& world)
{
    // Without a display or a current view port, nothing counts as visible.
    const PCDisplay* display = GetLastCreatedDisplay();
    const ViewPort* viewPort = display ? display->GetCurrentViewPort() : nullptr;
    return viewPort &&
           viewPort->IsSphereVisible(MAT4_transformpoint(model.sphereCentre, world), model.sphereRadius);
}

void Model::Draw(const Matrix44& world)
{
    // Returning here also skips all children, even those with a matrix of their own.
    if (!drawable || !isVisible(*this, world))
        return;
    frameStamp = gFramesPresented;
    ViewPort::PublishModelMatrix(world);
    for (const FixUp& fixUp : GetFixUps())
        *fixUp.address = fixUp.value;
    // The parent's records must run before the children, which overwrite this global.
    gModelVariant = variant;
    ForEachShownRecord([](const DrawRecord& record) { record.method->Execute(record); });

    // Draw does not follow siblings itself, so the parent walks each list.
    for (Model* child = childrenInParent.get(); child; child = child->nextSibling.get())
        child->Draw(world);
    for (Model* child = childrenOnTheirOwn.get(); child; child = child->nextSibling.get())
        child->Draw(child->matrix);
    for (Model* child = childrenAfterParent.get(); child; child = child->nextSibling.get())
        child->Draw(MAT4_multiply(world, child->matrix));
}

bool Model::SetVariant(std::uint32_t number)
{
    if (number < variantCount)
        variant = number;
    return number < variantCount;
}

bool Model::SetNamedTexture(std::string_view name, SHAPE* shape)
{
    const NamedTextures records = FindNamedEntry(name);
    // An unknown name gives an empty list, so its variant of -1 is never used as an index.
    for (std::size_t i = 0; i < records.size(); ++i)
        records[i].SetShape(shape);
    return records.size() > 0;
}

NamedTextures Model::FindNamedEntry(std::string_view name) const
{
    NamedTextures found;
    ForEachNamedEntry(
        [&](const NamedTextures& entry)
        {
            // The walk cannot stop early; the variant, still -1 until a match, makes the first
            // entry win.
            if (found.variant < 0 && entry.name == name)
                found = entry;
        });
    return found;
}

ModelGroupState* Model::FindGroupState(std::string_view name) const
{
    for (std::uint32_t group = 0; group < groupCount; ++group)
        if (groupNames[group].get() == name)
            return &groupStates[1 + group];
    return nullptr;
}

static auto beginsWith(std::string_view prefix)
{
    return [prefix](const ModelSymbol& symbol)
    { return std::string_view(symbol.name.get()).starts_with(prefix); };
}

const ModelSymbol* Model::FindFirstSymbol(std::string_view prefix) const
{
    return std::find_if(symbols.get(), symbols.get() + symbolCount, beginsWith(prefix));
}

const ModelSymbol* Model::FindSymbolEnd(std::string_view prefix) const
{
    // Relies on the sorting, which keeps equal prefixes together: for A, B1, B2, C and the prefix
    // "B", the run is entries 1 to 2 and the end is 3.
    return std::find_if_not(FindFirstSymbol(prefix), symbols.get() + symbolCount, beginsWith(prefix));
}
