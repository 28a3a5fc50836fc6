/*
 * Finds the target of a direction key without moving the focus itself. KivNavigateByMembers asks
 * the parent's members for an explicit way; KivNearestNeighbour scores the numbered siblings and
 * climbs a level when there is none ahead. Candidates come from a sprite's member table, and
 * KivFirstButtonIn goes down from a chosen sprite to a button.
 */
#include "kiv/display/focus.h"

#include "kiv/script/calls.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"

const KivDirection* KivDirectionOf(std::uint32_t key)
{
    static constexpr KivDirection kDirections[] = {
        {1, "_left", -1, 0}, {2, "_right", 1, 0}, {14, "_up", 0, -1}, {15, "_down", 0, 1}};
    const KivDirection* found = std::ranges::find(kDirections, key, &KivDirection::key);
    return found == std::end(kDirections) ? nullptr : found;
}

static std::optional<int> takeLastNumber(std::string_view& name)
{
    // For a name without any non-digit, npos + 1 wraps to 0 and the whole name is taken.
    const std::string_view digits = name.substr(name.find_last_not_of("0123456789") + 1);
    name.remove_suffix(digits.size());
    return digits.empty() ? std::nullopt : std::optional(KivTextToInteger(digits));
}

std::optional<KivGridPosition> KivGridPositionOf(const KivDisplayObject& object)
{
    // The row is read first, from the end: "team2_3" gives 3, leaves "team2_", loses the
    // underscore and then gives 2.
    std::string_view name = object.name ? std::string_view(object.name->text) : "";
    const auto row = takeLastNumber(name);
    if (!row || !name.ends_with('_'))
        return std::nullopt;
    name.remove_suffix(1);
    const auto column = takeLastNumber(name);
    return column ? std::optional(KivGridPosition{*column, *row}) : std::nullopt;
}

static KivDisplayObject* focusable(KivValue* value)
{
    KivDisplayObject* object = value ? value->as<KivDisplayObject>() : nullptr;
    return object && object->container() ? object : nullptr;
}

KivWayOut KivNavigateByMembers(KivDisplayObject& focus, const KivDirection& direction)
{
    // Held here because the function called below may change the display tree. The focus must have
    // a parent.
    const KivDisplayPtr parent = focus.parent;
    KivValuePtr way = parent->sprite() ? parent->sprite()->members.Find(direction.member) : nullptr;
    if (way && way->as<KivStringValue>())
        way = KivFindTarget({parent.get()}, way->as<KivStringValue>()->name());
    else if (way && way->as<KivScriptFunction>())
    {
        // A function that gives no display object counts as having dealt with the key itself.
        way = KivCall(*parent, *way);
        if (!way->as<KivDisplayObject>())
            return {.handled = true};
    }
    return {focusable(way.get())};
}

// The members of a sprite that stand on its grid.
static auto candidatesIn(const KivSprite& sprite)
{
    return sprite.members.all() |
           std::views::transform([](const KivMemberTable::Bucket& member)
                                 { return focusable(member.value.get()); }) |
           std::views::filter([](KivDisplayObject* object) { return object && KivGridPositionOf(*object); });
}

KivDisplayObject* KivFirstButtonIn(KivDisplayObject& object)
{
    if (!object.sprite())
        return object.button() ? &object : nullptr;
    // A variable may hold a clip further up: that way leads in a circle.
    for (KivDisplayObject* candidate : candidatesIn(*object.sprite()))
        if (candidate->nesting > object.nesting)
            return KivFirstButtonIn(*candidate);
    return nullptr;
}

// Steps sideways cost ten times as much as steps ahead. Going right from column 2, row 3, column 5
// in the same row scores 3, but column 3, row 4 scores 1 + 10 = 11, so the former wins.
static KivDisplayObject* nearestBeside(const KivDisplayObject& current, const KivDirection& direction)
{
    const auto from = KivGridPositionOf(current);
    if (!from || !current.parent->sprite())
        return nullptr;
    KivDisplayObject* nearest = nullptr;
    std::int64_t lowest = 1'000'000'000;
    for (KivDisplayObject* candidate : candidatesIn(*current.parent->sprite()))
    {
        const KivGridPosition to = *KivGridPositionOf(*candidate);
        const std::int64_t columns = to.column - from->column, rows = to.row - from->row;
        const std::int64_t ahead = columns * direction.columns + rows * direction.rows;
        const std::int64_t score = ahead + 10 * std::abs(direction.columns ? rows : columns);
        // The current object has 0 ahead and so drops out; on equal scores the first one found
        // stays.
        if (ahead > 0 && score < lowest)
        {
            lowest = score;
            nearest = candidate;
        }
    }
    return nearest;
}

KivDisplayObject* KivNearestNeighbour(KivDisplayObject& focus, const KivDirection& direction)
{
    // The first level with a neighbour decides, even if no button is found inside that neighbour.
    for (KivDisplayObject* current = &focus; current->parent; current = current->parent.get())
        if (KivDisplayObject* nearest = nearestBeside(*current, direction))
            return KivFirstButtonIn(*nearest);
    return nullptr;
}
