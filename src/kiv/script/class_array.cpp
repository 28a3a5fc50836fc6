// The methods of arrays.

#include "kiv/script/calls.h"
#include "kiv/script/classes.h"
#include "kiv/script/operators.h"
#include "kiv/value/convert.h"
#include "system/number.h"

#include <list>

namespace
{

// The arguments from `first` on, in their order.
void insertArguments(KivArray& array, int at, KivArguments a, int first = 0)
{
    // The first argument lies at the top of the stack, just below `a.end`, so walking backwards
    // gives their order. With three arguments and `first` 2, the range holds `a.end[-3]` alone. If
    // the array may not grow so far, nothing is inserted, not even a part.
    if (first < a.count && KivArray::mayHold(array.elements.size() + a.count - first))
        array.elements.insert(array.elements.begin() + at, std::reverse_iterator(a.end - first),
                              std::reverse_iterator(a.end - a.count));
}

// The test for an empty array comes first, so the -1 that `pop` passes for one is not used as an
// index.
KivValuePtr take(KivArray& array, int at)
{
    if (array.elements.empty())
        return nullptr;
    KivValuePtr taken = std::move(array.elements[at]);
    array.elements.erase(array.elements.begin() + at);
    return taken;
}

// Leaves the array as it was and returns a new one. Array arguments are opened by one level:
// [1].concat([2, [3]], 4) gives 1, 2, [3], 4. One that would make the result too long is left out,
// and the arguments after it are still tried.
KivValuePtr concat(KivArray& self, KivArguments a)
{
    const KivPtr all = new KivArray;
    all->elements = self.elements;
    for (int i = 0; i < a.count; ++i)
        if (const KivArray* more = a[i].as<KivArray>(); !more)
            all->SetItem(all->length(), &a[i]);
        else if (KivArray::mayHold(all->elements.size() + more->elements.size()))
            all->elements.insert(all->elements.end(), more->elements.begin(), more->elements.end());
    return all;
}

KivValuePtr join(KivArray& self, KivArguments a)
{
    return new KivStringValue(KivJoin(self, a.count ? KivValueToString(a[0]) : ","));
}

KivValuePtr pop(KivArray& self, KivArguments)
{
    return take(self, self.length() - 1);
}

KivValuePtr shift(KivArray& self, KivArguments)
{
    return take(self, 0);
}

// Gives the length after the insertion, which is the old length if there was no room.
KivValuePtr push(KivArray& self, KivArguments a)
{
    insertArguments(self, self.length(), a);
    return KivMakeInteger(self.length());
}

KivValuePtr unshift(KivArray& self, KivArguments a)
{
    insertArguments(self, 0, a);
    return KivMakeInteger(self.length());
}

// Turns the array itself round and returns it, not a copy.
KivValuePtr reverse(KivArray& self, KivArguments)
{
    std::reverse(self.elements.begin(), self.elements.end());
    return &self;
}

// Gives the array, not what it took out.
KivValuePtr splice(KivArray& self, KivArguments a)
{
    if (a.count == 0)
        return nullptr;
    const int given = KivToInteger(a[0]);
    // A negative start counts from the end: with 5 elements, -2 gives 3, and -9 gives 0.
    const int first = std::clamp(given < 0 ? given + self.length() : given, 0, self.length());
    // Without a second argument everything from `first` on goes. With 5 elements and `first` 3, a
    // count of 9 becomes 2, and a negative one becomes 0.
    const int count = std::clamp(a.count > 1 ? KivToInteger(a[1]) : INT32_MAX, 0, self.length() - first);
    self.elements.erase(self.elements.begin() + first, self.elements.begin() + first + count);
    // The first two arguments are start and count; the rest takes the place of what was erased.
    insertArguments(self, first, a, 2);
    return &self;
}

// A script's function may contradict itself or change the array: a copy is sorted, by merging, which stays
// inside whatever it is told.
KivValuePtr sort(KivArray& self, KivArguments a)
{
    std::list<KivValuePtr> sorted;
    for (int i = 0; i < self.length(); ++i)
        sorted.emplace_back(self.GetItem(i));
    const KivScriptFunction* written = a[0].as<KivScriptFunction>();
    // The script's function is called on the clip that it was made in, or on undefined if that has
    // gone.
    const KivValuePtr scope = written && written->scope.get() ? written->scope.get() : KivUndefined;
    sorted.sort(
        [&](const KivValuePtr& one, const KivValuePtr& other)
        {
            // A negative result puts `one` before `other`. Elements that compare as equal keep
            // their order, since the sorting of a list is stable.
            return a.count ? KivToInteger(*KivCall(*scope, a[0], std::array{one, other})) < 0
                           : KivIsLess(*one, *other);
        });
    // Replaces the whole contents, and with them any change that the script's function has made to
    // the array meanwhile.
    self.elements.assign(sorted.begin(), sorted.end());
    return nullptr;
}

template<KivValuePtr (*method)(KivArray&, KivArguments)>
constexpr auto of = KivMethodOf<KivArray, method>;

constexpr KivMethod kMethods[] = {{"concat", of<concat>},   {"join", of<join>},   {"pop", of<pop>},
                                  {"push", of<push>},       {"shift", of<shift>}, {"unshift", of<unshift>},
                                  {"reverse", of<reverse>}, {"sort", of<sort>},   {"splice", of<splice>}};

} // namespace

// Tries the length, then an index, then the methods. So "length" and "2" give values at once, and
// other names are looked up as functions.
KivValuePtr KivArrayMethod(KivArray& array, const KivName& name)
{
    if (name.isInAnyCase(kKivLength))
        return KivMakeInteger(array.length());
    if (const auto index = NUMBER_read<int>(name.text))
        return array.GetItem(*index);
    return KivNativeOf(KivFindRow(kMethods, name, KivCase::any));
}
