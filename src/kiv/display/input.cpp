/*
 * Drains the queue of input words once a frame, sending pointer words to movePointer and key words
 * to useKey. Pointer and direction keys share one focus, a button that goes between up, over and
 * down, and `selectHeld` decides whether a move counts as rolling or dragging. Listening clips
 * hear of a word before the buttons do. Button transitions run scripts at once, so the focus may
 * be gone after any of them.
 */
#include "kiv/display/input.h"

#include "kiv/display/bounds.h"
#include "kiv/display/events.h"
#include "kiv/display/focus.h"
#include "kiv/display/timeline.h"
#include "kiv/host/runtime.h"

using namespace KivButtonState;
using namespace KivTransition;

// Key 0 doubles as the pointer's button: listeners hear it as mouse down and mouse up.
static constexpr std::uint32_t kSelect = 0;

void KivInputState::add(KivInputWord word)
{
    // Four pads send each of their keys under several sources.
    constexpr std::size_t kMostWords = 1024;
    // The limit also ends the loop in KivProcessInput: the queue is not cleared until the loop is
    // through, so callbacks that keep adding run into it.
    if (queue.size() < kMostWords)
        queue.push_back(word);
    else
        KivReport("too much input for one frame");
}

// ---- What lies under the pointer

// Counts the edges that a horizontal line from the point to the right crosses.
static bool isInside(KivPoint point, std::span<const KivPoint> corners)
{
    bool inside = false;
    KivPoint from = corners.back();
    for (const KivPoint to : corners)
    {
        // The first test holds just for edges with ends on different sides of the line, so the
        // division is never by zero. For point (1, 1) in (0, 0), (4, 0), (0, 4), the slanted edge
        // is met at x = 3, right of the point, and the upright one at 0, left of it: one crossing,
        // inside.
        if ((from.y > point.y) != (to.y > point.y))
            inside ^= point.x < from.x + (to.x - from.x) * (point.y - from.y) / (to.y - from.y);
        from = to;
    }
    return inside;
}

// Tests the upright box around the transformed rectangle, so a turned text field is hit in its
// corners too.
static bool covers(const KivBounds& rectangle, const KivMatrix& matrix, KivPoint point)
{
    KivBounds box;
    KivExtendBounds(matrix, box, rectangle);
    return box.holds(point);
}

static bool trianglesCover(const KivButtonRecord& button, const KivMatrix& matrix, KivPoint point)
{
    const auto holdsPoint = [&](const KivTriangle& triangle)
    {
        const auto corner = [&](int i) { return matrix.apply(button.vertices[triangle[i]]); };
        return isInside(point, std::array{corner(0), corner(1), corner(2)});
    };
    // The box is a cheap first test before the triangles, which belong to the button's record as a
    // whole and not to one part.
    return covers(button.hitBounds, matrix, point) &&
           std::ranges::any_of(std::span(button.triangles.get(), button.triangleCount), holdsPoint);
}

static bool isHit(const KivButton& button, const KivMatrix& drawnWith, KivPoint point)
{
    const auto isHitBy = [&](const KivButtonPart& part)
    {
        if (!(part.states & kHitTest))
            return false;
        const KivMatrix matrix = KivMultiplyMatrices(drawnWith, part.matrix);
        if (const auto* text = button.movie().character<KivEditTextRecord>(part.character))
            return covers(text->bounds, matrix, point);
        return button.movie().character<KivShapeRecord>(part.character) &&
               trianglesCover(button.record(), matrix, point);
    };
    return std::ranges::any_of(button.record().parts.all(), isHitBy);
}

static KivDisplayObject* KivHitTest(KivPoint point)
{
    // Topmost last in the list, so the search runs backwards and the first hit is the one in
    // front. An entry whose button is gone gives null and is passed over.
    for (const KivInputState::Hit& hit : kiv().input.hits | std::views::reverse)
        if (KivDisplayObject* object = hit.button.get();
            object && isHit(*object->button(), hit.matrix, point))
            return object;
    return nullptr;
}

// ---- The focus. Every transition runs scripts, which may remove any button.

static void change(const KivDisplayPtr button, std::uint32_t state, std::uint32_t transition)
{
    // The pointer is a copy, because callers pass the focus itself and the scripts run below may
    // clear it.
    if (!button)
        return;
    KivSetButtonState(*button, state);
    KivButtonTransition(*button, transition);
}

static void moveFocus(const KivDisplayPtr to)
{
    KivDisplayPtr& focus = kiv().input.focus;
    // Rolling out runs scripts that may remove the new target, which is why `to` is asked for its
    // button only afterwards.
    change(focus, kUp, kRollOut);
    focus = to && to->button() ? to : nullptr;
    change(focus, kOver, kRollOver);
}

static void movePointer(KivInputWord word)
{
    KivInputState& input = kiv().input;
    for (KivDisplayObject* listener : kiv().listeners.all())
        KivDispatchClipEvent(*listener, KivEvent::kMouseMove, word.bits);
    input.pointer = word.pointer();

    const KivDisplayPtr under = KivHitTest(input.pointer);
    const bool onFocus = input.focus == under.get();
    // With select up, the focus follows the pointer, even to nothing. With select held it stays,
    // and the button changes between down and over as the pointer enters and leaves it; a move
    // that changes neither does nothing.
    if (!input.selectHeld)
    {
        if (!onFocus)
            moveFocus(under);
    }
    else if (!input.focus)
    {
        if (under)
            KivButtonTransition(*under, kDragOver);
    }
    else if (input.focus->button()->state == (onFocus ? kOver : kDown))
        change(input.focus, onFocus ? kDown : kOver, onFocus ? kDragOver : kDragOut);
}

static void select(KivInputWord word)
{
    KivInputState& input = kiv().input;
    const KivDisplayPtr focus = input.focus;
    if (word.isPress() && !input.selectHeld)
    {
        input.selectHeld = true;
        change(focus, kDown, kPress);
    }
    else if (word.isRelease() && std::exchange(input.selectHeld, false) && focus)
    {
        // Still down means released on the button. Over means that the pointer was dragged off it:
        // it gets a release outside and then, as it keeps the focus, a roll-over.
        if (focus->button()->state == kDown)
            change(focus, kOver, kRelease);
        else if (focus->button()->state == kOver)
        {
            change(focus, kUp, kReleaseOutside);
            change(focus, kOver, kRollOver);
        }
    }
}

static void navigate(const KivDirection& direction)
{
    KivInputState& input = kiv().input;
    // Asked even while select is held, so a function stored for the direction is called although
    // the focus then stays.
    const KivWayOut way = input.focus ? KivNavigateByMembers(*input.focus, direction) : KivWayOut{};
    if (way.handled || input.selectHeld)
        return;
    // Without a place on the grid to start from, the first button that has one gets the focus, and
    // the step is then taken from there.
    if (!input.focus || !KivGridPositionOf(*input.focus))
    {
        auto buttons = kiv().buttons.all();
        const auto first =
            std::ranges::find_if(buttons, [](auto* b) { return KivGridPositionOf(*b).has_value(); });
        if (first != buttons.end())
            moveFocus(*first);
    }
    KivDisplayObject* target = way.target    ? KivFirstButtonIn(*way.target)
                               : input.focus ? KivNearestNeighbour(*input.focus, direction)
                                             : nullptr;
    if (target)
        moveFocus(target);
}

// ---- Keys

// Whether one of them has taken the key.
static bool tellListeners(KivInputWord word)
{
    bool taken = false;
    for (KivDisplayObject* listener : kiv().listeners.all())
    {
        const auto tell = [&](std::uint32_t event)
        { return KivDispatchClipEvent(*listener, event, word.bits); };
        if (word.key() != kSelect)
        {
            tell(word.isPress() ? KivEvent::kKeyDown : KivEvent::kKeyUp);
            // Each listener hears the key go down, but the key press is offered on only until one
            // takes it.
            taken = taken || (word.isPress() && tell(KivEvent::kKeyPress));
            continue;
        }
        tell(word.isPress() ? KivEvent::kMouseDown : KivEvent::kMouseUp);
        // Clips get press and release by their bounding box, not by their exact shape.
        if (KivGetGlobalBounds(*listener).holds(kiv().input.pointer))
            tell(word.isPress() ? KivEvent::kPress : KivEvent::kRelease);
        else if (word.isRelease())
            tell(KivEvent::kReleaseOutside);
    }
    return taken;
}

static void tellFirstButtonWithKey(KivInputWord word)
{
    // Only the first button with a matching condition gets the key; the return ends both loops.
    for (KivDisplayObject* object : kiv().buttons.all())
        for (const KivButtonCondition& condition : object->button()->record().conditions.all())
            if (condition.key() == word.key())
                return KivQueueActions(condition.actions.get(), *object->parent, word.bits);
}

static void useKey(KivInputWord word)
{
    if (!word.isPress() && !word.isRelease())
        return;
    const bool taken = tellListeners(word);
    // Select is no condition's key: 0 there means that it has none.
    if (word.key() == kSelect)
        return select(word);
    if (!word.isPress())
        return;
    if (!taken)
        tellFirstButtonWithKey(word);
    // Directions move the focus even when a listener or button has used the key.
    if (const KivDirection* direction = KivDirectionOf(word.key()))
        navigate(*direction);
}

void KivProcessInput()
{
    KivVector<KivInputWord>& queue = kiv().input.queue;
    // Goes by index and copies the word, since growing the queue may move its storage.
    for (std::size_t i = 0; i < queue.size(); ++i) // a callback may add to it
    {
        const KivInputWord word = queue[i];
        kiv().script.event = word.bits;
        (word.isKey() ? useKey : movePointer)(word);
    }
    kiv().script.event = 0;
    queue.clear();
}
