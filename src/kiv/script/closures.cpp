#include "kiv/script/closures.h"

#include <unordered_map>

// The objects that it holds itself. Clips do not count: they let go of everything when they leave the stage.
static void forEachHeldBy(KivObject& object, auto visit)
{
    const auto visitValue = [&](KivValue* value)
    {
        if (KivObject* held = value ? value->as<KivObject>() : nullptr)
            visit(held);
    };
    for (const KivMemberTable::Bucket& member : object.members.all())
        visitValue(member.value.get());
    if (const KivArray* array = object.as<KivArray>())
        for (const KivValuePtr& element : array->elements)
            visitValue(element.get());
    if (const KivScriptFunction* function = object.as<KivScriptFunction>())
        visitValue(function->captured.get());
}

// Goes on from each object to those for which `isNew` says so.
static void spread(std::vector<KivObject*> waiting, auto isNew)
{
    while (!waiting.empty())
    {
        KivObject* object = waiting.back();
        waiting.pop_back();
        forEachHeldBy(*object, [&](KivObject* held) { isNew(held) ? waiting.push_back(held) : void(); });
    }
}

// Returns, of all objects that the watched ones refer to, those that are no longer reachable from anywhere
// else.
static std::unordered_map<KivObject*, int> findForgotten(std::span<const KivPtr<KivObject>> watched)
{
    std::unordered_map<KivObject*, int> holders;
    std::vector<KivObject*> starts;
    for (const KivPtr<KivObject>& locals : watched)
        holders[starts.emplace_back(locals.get())] = 1;
    spread(std::exchange(starts, {}), [&](KivObject* held) { return ++holders[held] == 1; });

    for (const auto& [object, count] : holders)
        if (object->count != count)
            starts.push_back(object);
    for (KivObject* known : starts)
        holders.erase(known);
    spread(std::move(starts), [&](KivObject* held) { return holders.erase(held) != 0; });
    return holders;
}

void KivClosures::endForgotten()
{
    constexpr std::size_t kFew = 16;
    if (m_watched.size() <= m_lookAt + kFew)
        return;
    const auto forgotten = findForgotten(m_watched);
    std::erase_if(m_watched,
                  [&](const KivPtr<KivObject>& locals)
                  {
                      if (forgotten.contains(locals.get()))
                          locals->members.Destroy();
                      return forgotten.contains(locals.get());
                  });
    m_lookAt = 2 * m_watched.size();
}

void KivClosures::endAll()
{
    for (const KivPtr<KivObject>& locals : std::exchange(m_watched, {}))
        locals->members.Destroy();
}
