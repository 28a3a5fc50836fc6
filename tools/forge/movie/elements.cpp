/*
 * Turns an item into an element: a character added to the movie's parts, with a look, perhaps a
 * name, and code that sets its parameters. elementOf() takes the common attributes first and then
 * leaves the rest to the function for the kind of item. Buttons call it again for their parts, and
 * forEachItem() feeds it there with constants known and repeats unrolled. Fonts, symbols and
 * styles are shared through the workshop, and names used by scripts are gathered in the clip's
 * ClipNames.
 */
#include "forge/movie/elements.h"

#include "forge/movie/script.h"
#include "forge/movie/shapes.h"
#include "forge/movie/timeline.h"
#include "kiv/value/name.h"
#include "system/angle.h"

namespace Forge::Movie
{

// Each present value is the default for its attribute, so a look can be changed in steps.
void Look::take(Attributes& attributes)
{
    x = attributes.number("x", x);
    y = attributes.number("y", y);
    xScale = attributes.number("xscale", xScale);
    yScale = attributes.number("yscale", yScale);
    rotation = attributes.number("rotation", rotation);
    alpha = float(attributes.whole("alpha", int(alpha), 0, 100));
    // Without a tint this unpacks the channels that were just packed, which leaves whole ones as
    // they were. The mask cuts off alpha, which is an attribute of its own.
    const std::uint32_t colour = attributes.colour("tint", multiplier() & 0xFFFFFF);
    tint = {float(colour >> 16), float(colour >> 8 & 0xFF), float(colour & 0xFF)};
}

// A share of 0 gives this look and 1 gives the goal. Rotation goes straight from number to number:
// halfway from 350 to 10 is 180, not 0.
Look Look::towards(const Look& goal, float share) const
{
    Look look;
    for (const auto member :
         {&Look::x, &Look::y, &Look::xScale, &Look::yScale, &Look::rotation, &Look::alpha})
        look.*member = std::lerp(this->*member, goal.*member, share);
    for (std::size_t i = 0; i < tint.size(); ++i)
        look.tint[i] = std::lerp(tint[i], goal.tint[i], share);
    return look;
}

KivMatrix Look::matrix() const
{
    // The angle goes in as a share of a full turn, so 90 degrees are 0.25.
    const auto [sine, cosine] = MATH_sincos(rotation / 360);
    return {cosine * xScale / 100, sine * xScale / 100, -sine * yScale / 100, cosine * yScale / 100, x, y};
}

std::uint32_t Look::multiplier() const
{
    std::uint32_t packed = 0;
    // Alpha comes first and so ends in the top byte. It is in per cent and the tint already in 0
    // to 255, hence the 2.55: the default look packs to 0xFFFFFFFF.
    for (const float channel : {alpha * 2.55f, tint[0], tint[1], tint[2]})
        packed = packed << 8 | std::uint32_t(std::lround(channel));
    return packed;
}

// A constant cannot hide another of the same name, so nested repeats need different names for
// their counters.
static void declare(const Item& item, Constant value, Constants& constants)
{
    if (!constants.emplace(item.name, std::move(value)).second)
        item.where.fail("there is a constant " + item.name + " already");
}

void declareConstant(const Item& item, Constants& constants)
{
    declare(item, evaluate(item.node, constants), constants);
}

// The constants are a copy: a const here is known to the items after it and to what is nested in
// those, but is gone when the call returns.
void forEachItem(std::span<const Item> items, Constants constants,
                 const std::function<void(const Item&, const Constants&)>& visit)
{
    for (const Item& item : items)
        if (item.keyword == "const")
            declareConstant(item, constants);
        else if (item.keyword != "repeat")
            visit(item, constants);
        else
        {
            const Constant count = evaluate(item.node, constants);
            if (!std::holds_alternative<std::int32_t>(count))
                item.node.where.fail("this must be a whole number");
            // Counts from 0, so a count of 3 gives 0, 1 and 2. A count of 0 or less visits
            // nothing.
            for (std::int32_t i = 0; i < std::get<std::int32_t>(count); ++i)
            {
                // Every turn starts from a fresh copy; in a shared one, the second turn would find
                // the counter declared already.
                Constants inner = constants;
                declare(item, i, inner);
                forEachItem(item.items, std::move(inner), visit);
            }
        }
}

static void requireNothingInside(const Item& item)
{
    if (!item.items.empty())
        item.items[0].where.fail("nothing can stand inside " + item.keyword);
}

static std::int32_t fontOf(const std::string& name, Workshop& workshop)
{
    // One font character per name, however many texts use it. The entry is made first and gets its
    // number if it is new.
    const auto [font, isNew] = workshop.fonts.try_emplace(name);
    if (isNew)
        font->second = workshop.parts.add(Font{name});
    return font->second;
}

static std::int32_t textOf(const Item& item, Attributes& attributes, ClipNames& clip, Workshop& workshop)
{
    requireNothingInside(item);
    EditText field;
    KivEditTextRecord& record = field.record = {};
    record.size = attributes.number("size", 18);
    // Without a height there is room for one line: size 18 gives 23.4, rounded up to 24.
    record.bounds = {0, 0, attributes.number("width", {}),
                     attributes.number("height", std::ceil(record.size * 1.3f))};
    record.font = fontOf(attributes.text("font"), workshop);
    record.colour = 0xFF000000 | attributes.colour("colour", 0xFFFFFF);
    // The position in the list is cast to the enumeration, so the order here must match that of
    // KivAlignment.
    record.alignment = KivAlignment(attributes.oneOf("align", {"left", "right", "centre"}));
    record.wordWrap = attributes.truth("wrap", false);
    field.text = attributes.text("text");
    field.variable = attributes.text("bind");
    // A plain member name belongs to the clip the text stands in, and is entered there so that its
    // scripts know of it.
    if (!field.variable.empty() && KivName(field.variable).kind == KivNameKind::member)
        clip.addVariable(field.variable, item.where);
    return workshop.parts.add(std::move(field));
}

static std::uint32_t transitionOf(const Item& item)
{
    using namespace KivTransition;
    constexpr std::pair<std::string_view, std::uint32_t> kEvents[] = {{"rollOver", kRollOver},
                                                                      {"rollOut", kRollOut},
                                                                      {"press", kPress},
                                                                      {"release", kRelease},
                                                                      {"dragOver", kDragOver},
                                                                      {"dragOut", kDragOut},
                                                                      {"releaseOutside", kReleaseOutside}};
    // Gathers the names passed on the way, which makes the list complete when no event matches and
    // the message needs it.
    std::string known;
    for (const auto& [name, transition] : kEvents)
        if (name == item.name)
            return transition;
        else
            known.append(" ").append(name);
    item.where.fail("a button has no event " + item.name + "; it has" + known);
}

static std::int32_t buttonOf(const Item& item, Attributes& attributes, const Constants& outer,
                             ClipNames& clip, Workshop& workshop)
{
    using namespace KivButtonState;
    Button button;
    // An empty text is what the pointer hits.
    const KivBounds area = {0, 0, attributes.number("width", {}), attributes.number("height", {})};
    // Reaches from the button's origin over its width and height. It goes in first, so the parts
    // that are seen are numbered from 1.
    button.parts.push_back({kHitTest, workshop.parts.add(EditText{{.bounds = area}})});

    const auto addPart = [&](std::uint32_t states, const Item& part, const Constants& constants)
    {
        const Element element = elementOf(part, constants, clip, workshop);
        // A button part has room for states, character, number, matrix and tint. A name or
        // parameters would be lost, so they are refused.
        if (!element.name.empty() || !element.parameters.instructions().empty())
            part.where.fail("what stands in a button has neither a name nor parameters");
        const auto& [red, green, blue] = element.look.tint;
        // The number is the count of parts before this one, so later items get higher ones. Alpha
        // and tint become factors from 0 to 1.
        button.parts.push_back({states,
                                element.character,
                                std::int32_t(button.parts.size()),
                                element.look.matrix(),
                                {{element.look.alpha / 100, red / 255, green / 255, blue / 255}}});
    };
    const auto addItem = [&](const Item& inner, const Constants& constants)
    {
        // Zero stands for any other keyword. Such an item is shown in all three states, while the
        // contents of up, over and down are shown in that state alone.
        const std::uint32_t state = inner.keyword == "up"     ? kUp
                                    : inner.keyword == "over" ? kOver
                                    : inner.keyword == "down" ? kDown
                                                              : 0;
        // Compiled with the constants of this place, so a script inside a repeat sees the counter
        // of its turn.
        if (inner.keyword == "on")
            button.conditions.push_back(
                {transitionOf(inner), ScriptCompiler::compile(inner.node, constants, clip)});
        else if (state)
            forEachItem(inner.items, constants, std::bind_front(addPart, state));
        else
            addPart(kUp | kOver | kDown, inner, constants);
    };
    forEachItem(item.items, outer, addItem);
    return workshop.parts.add(std::move(button));
}

static std::int32_t useOf(const Symbol& symbol, const Item& item, Attributes& attributes, Code& parameters)
{
    requireNothingInside(item);
    // Goes by the symbol's parameters, not by what was given, so an unknown attribute is left over
    // in the attributes. A parameter that was not given adds no code; its default is not set here.
    for (const auto& [name, otherwise] : symbol.parameters)
        if (const auto given = attributes.take(name))
            parameters.push(name, given->value).add(KivAction::setVariable);
    return symbol.character;
}

Element elementOf(const Item& item, const Constants& constants, ClipNames& clip, Workshop& workshop)
{
    const auto symbol = workshop.symbols.find(item.keyword);
    if (symbol == workshop.symbols.end() && item.keyword != "text" && item.keyword != "button" &&
        item.keyword != "clip" && !isShapeKeyword(item.keyword))
        item.where.fail("\"" + item.keyword + "\" cannot stand here, and there is no such symbol above");

    Attributes attributes(item, constants, workshop.styles);
    // Name and look are taken before the kind is looked at. That is why addSymbol() refuses
    // parameters with these names.
    Element element{.name = attributes.name()};
    element.look.take(attributes);
    if (item.keyword == "text")
        element.character = textOf(item, attributes, clip, workshop);
    else if (item.keyword == "button")
        element.character = buttonOf(item, attributes, constants, clip, workshop);
    else if (item.keyword == "clip")
    {
        // A clip gets a timeline of its own and is not handed the outer clip's names, unlike texts
        // and buttons.
        element.character = workshop.parts.add(timelineOf(item.items, constants, workshop));
        if (const std::string type = attributes.text("_type"); !type.empty())
            element.parameters.push("_type", type).add(KivAction::setVariable);
    }
    else if (isShapeKeyword(item.keyword))
    {
        requireNothingInside(item);
        element.character = shapeOf(item, attributes, workshop);
        // 0, for no mask, is what a shape gets without the attribute; a given number starts at 1.
        element.masks = attributes.whole("masks", 0, 1, kKivScriptDepth);
    }
    else
        element.character = useOf(symbol->second, item, attributes, element.parameters);
    // Has to come last, when each branch has taken the attributes it knows.
    attributes.finish();
    return element;
}

} // namespace Forge::Movie
