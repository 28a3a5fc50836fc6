/*
 * Turns a set's sphere into a size in pixels per unit and picks from each detail group the model
 * whose range holds it. SGR_updateModelSetLod runs the whole path: it computes the size, which
 * also decides visibility, and then updates the selections. The other functions set the inputs or
 * look up entries.
 */
#include "render/scene/level_of_detail.h"

#include "render/frame/projection.h"

namespace
{

// The upper bound is exclusive and the lower one inclusive, so where 50 to 20 meets 20 to 0, a
// size of 20 fits only the first. A range of 0 and 0, the default, holds no size.
bool rangeHolds(DetailRange range, float size)
{
    const bool unbounded = range.fNear < 0;
    return size < 0 ? unbounded : (unbounded || size < range.fNear) && size >= range.fFar;
}

int findDetailEntry(const SGR::DetailGroup& group, auto isWanted)
{
    const auto found = std::ranges::find_if(group.entries, isWanted, &SGR::SceneModel::detailRange);
    return found == group.entries.end() ? SGR::DetailGroup::kNone : int(found - group.entries.begin());
}

void selectDetail(SGR::DetailGroup& group, float size)
{
    // The present entry is tested first. With ranges 100 to 40 and 50 to 0, a size of 45 keeps
    // whichever is selected; without a selection the first match in creation order wins. If none
    // fits, the group selects nothing.
    const auto holdsSize = [&](DetailRange range) { return rangeHolds(range, size); };
    if (group.selected == SGR::DetailGroup::kNone || !holdsSize(group.entries[group.selected]->detailRange))
        group.selected = findDetailEntry(group, holdsSize);
}

bool hasDetailGroup(const SGR::ModelSet& set, int group)
{
    // The cast turns a negative group into a huge number, which fails the test too.
    return std::size_t(group) < set.detailGroups.size();
}

} // namespace

void SGR_setModelSetLodSphere(SGR::ModelSet& set, SGR::Sphere sphere)
{
    set.lodSphere = sphere;
    set.lodSphereIsGiven = true;
}

void SGR_setModelSetLodMatrix(SGR::ModelSet& set, const Matrix44* sphereToWorld)
{
    set.lodMatrix = sphereToWorld;
}

void SGR_setModelLodRange(SGR::SceneModel& model, DetailRange range)
{
    model.detailRange = range;
}

bool SGR_isModelSetOnScreen(const SGR::ModelSet& set)
{
    return SGR_computeLodSize(set).has_value();
}

std::optional<float> SGR_computeLodSize(const SGR::ModelSet& set)
{
    const SGR::Sphere sphere = set.lodSphere;
    if (sphere.radius < 0)
        return kUnboundedLodSize;
    const Vector3 centre = set.lodMatrix ? MAT4_transformpoint(sphere.centre, *set.lodMatrix) : sphere.centre;
    if (sphere.radius > 0 && !SGR_isSphereVisible(centre, sphere.radius))
        return std::nullopt;
    // The view looks along negative z, hence the sign. A scale of 1000 at a distance of 20 gives
    // 50 pixels per unit. At zero or behind the camera the division is avoided.
    const float distance = -MAT4_transformpoint(centre, SGR_getViewMatrix()).z;
    return distance > 0 ? SGR_getProjectionScale() / distance : kUnboundedLodSize;
}

bool SGR_updateModelSetLod(SGR::ModelSet& set)
{
    const std::optional<float> size =
        set.enabled && !set.models.empty() ? SGR_computeLodSize(set) : std::nullopt;
    // A set that is off screen, disabled or empty keeps its old selections.
    if (size)
        for (SGR::DetailGroup& group : set.detailGroups)
            selectDetail(group, *size);
    return set.visible = size.has_value();
}

int SGR_getLodSelection(const SGR::ModelSet& set, int group)
{
    return hasDetailGroup(set, group) ? set.detailGroups[group].selected : SGR::DetailGroup::kNone;
}

int SGR_findLodEntry(const SGR::ModelSet& set, DetailRange range, int group)
{
    if (!hasDetailGroup(set, group))
        return SGR::DetailGroup::kNone;
    return findDetailEntry(set.detailGroups[group], [&](DetailRange own) { return own == range; });
}

void SGR_setLodEntryRange(SGR::ModelSet& set, int group, int entry, DetailRange range)
{
    if (!hasDetailGroup(set, group))
        return;
    if (const auto& entries = set.detailGroups[group].entries; std::size_t(entry) < entries.size())
        entries[entry]->detailRange = range;
}

void SGR_resetLodSelection(SGR::ModelSet& set)
{
    for (SGR::DetailGroup& group : set.detailGroups)
        group.selected = SGR::DetailGroup::kNone;
}
