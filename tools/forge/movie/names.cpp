/*
 * Settles what the names in a clip's scripts stand for, and refuses those that the player would
 * confuse. ClipNames compares a clip's variables, elements and labels without regard to case, and
 * judges the uses of labels only in checkLabels, since a script may go to a later frame. Scopes
 * keeps a stack of the functions being compiled: enter renames a function's locals, local searches
 * from the innermost function outwards, and leave must follow each enter. A written name that is
 * not a local is passed on to ClipNames.
 */
#include "forge/movie/names.h"

#include "kiv/value/name.h"

namespace Forge::Movie
{

// The predicate keeps only a view, so the name must outlive it.
static auto inAnyCase(std::string_view name)
{
    return [name](std::string_view other) { return KivNameCompare(name, other) == 0; };
}

void ClipNames::add(const std::string& name, bool isElement, const Where& where)
{
    for (const std::string builtIn : {"Object", "Array", "Date", "Sound", "Color"})
        if (inAnyCase(name)(builtIn))
            where.fail(name + " would hide the class " + builtIn + ": the player does not mind the case");
    // Relies on the order of KivNameKind: self and every kind after it are refused.
    if (KivName(name).kind >= KivNameKind::self)
        where.fail(name + " is the player's own");
    // The same name with the same spelling and kind may come again. After "count", "Count" is
    // refused.
    const auto known = std::ranges::find_if(m_known, inAnyCase(name), &Known::name);
    if (known == m_known.end())
        m_known.push_back({name, isElement});
    else if (known->isElement != isElement)
        where.fail(name + " is both an element and a variable of this clip");
    else if (known->name != name)
        where.fail(name + " and " + known->name + " are one name: the player does not mind the case");
}

void ClipNames::addLabel(const std::string& label, const Where& where)
{
    if (std::ranges::any_of(m_labels, inAnyCase(label)))
        where.fail("this clip has a frame " + label + " already");
    m_labels.push_back(label);
}

void ClipNames::checkLabels() const
{
    for (const auto& [label, where] : m_usedLabels)
        if (std::ranges::none_of(m_labels, inAnyCase(label)))
            where.fail("this clip has no frame " + label);
}

// Not those of the functions inside it.
static void forEachDeclared(const Node& node, const std::function<void(const std::string&)>& found)
{
    // A nested function's name belongs to the scope around it, so it is reported, but its parts
    // are not searched. A function without a name declares nothing.
    if ((node.kind == Node::Kind::declare || node.kind == Node::Kind::function) && !node.text.empty())
        found(node.text);
    if (node.kind != Node::Kind::function)
        for (const Node& part : node.parts)
            forEachDeclared(part, found);
}

Scopes::Locals Scopes::enter(const Node& function)
{
    auto& own = m_functions.emplace_back(Function{function.text}).locals;
    const auto declare = [&](const std::string& name, std::vector<std::string>& among)
    {
        // The count rises only for a new name and is not reset by leave, so no two locals of these
        // scopes share a name. With the count at 3, "count" becomes "count@3" and a following
        // "Count" becomes "Count@4".
        const auto [entry, isNew] = own.try_emplace(name, name + "@" + std::to_string(m_count));
        if (isNew)
            among.push_back(entry->second);
        m_count += isNew;
        return isNew;
    };
    Locals locals;
    // Part 0 is the body and the rest are parameters. A repeated parameter is an error, while a
    // repeated declaration in the body means the local that is already there.
    for (const Node& parameter : std::span(function.parts).subspan(1))
        if (!declare(parameter.text, locals.parameters))
            parameter.where.fail(parameter.text + " stands there twice");
    forEachDeclared(function.parts[0], [&](const std::string& name) { declare(name, locals.others); });
    return locals;
}

const std::string* Scopes::local(const Node& name) const
{
    for (std::size_t level = m_functions.size(); level-- > 0;)
    {
        const auto found = m_functions[level].locals.find(name.text);
        if (found == m_functions[level].locals.end())
            continue;
        // All calls of an inner function share its locals.
        const bool isOwn = level + 1 == m_functions.size();
        // Only the outermost function's locals can be used from further in. If f holds g and g
        // holds h, then h may use the locals of f but not those of g.
        if (!isOwn && level > 0)
            name.where.fail(name.text +
                            " is a local of an inner function: a function in that cannot keep it");
        // Here the name was found at level 0, so a function at level 1 exists. Without locals it
        // may call itself, as there is nothing for the calls to overwrite.
        if (!isOwn && m_functions[1].name == name.text && !m_functions[1].locals.empty())
            name.where.fail("a function inside a function cannot call itself: move " + name.text + " out");
        return &found->second;
    }
    return nullptr;
}

const Constant* Scopes::constant(const Node& name) const
{
    const auto found = m_constants.find(name.text);
    // A local hides a constant of the same name.
    return found == m_constants.end() || local(name) ? nullptr : &found->second;
}

bool Scopes::isFree(const Node& node, std::string_view name) const
{
    return node.kind == Node::Kind::name && node.text == name && !local(node) && !constant(node);
}

std::string Scopes::toWrite(const Node& name)
{
    if (constant(name))
        name.where.fail(name.text + " is a constant");
    if (!local(name))
        m_clip.addVariable(name.text, name.where);
    return toRead(name);
}

} // namespace Forge::Movie
