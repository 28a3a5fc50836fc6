#include "kiv/value/objects.h"

#include "kiv/value/convert.h"

KivValue* KivArray::GetItem(int index) const
{
    return index >= 0 && index < length() && elements[index] ? elements[index].get() : KivUndefined;
}

bool KivArray::mayHold(std::size_t length)
{
    constexpr std::size_t kLongest = 1 << 20;
    if (length > kLongest)
        KivReport("an array would be too long");
    return length <= kLongest;
}

void KivArray::SetItem(int index, KivValue* value)
{
    if (index < 0 || !mayHold(std::size_t(index) + 1))
        return;
    if (index >= length())
        elements.resize(std::size_t(index) + 1);
    elements[index] = value;
}

bool KivArray::SetByName(std::string_view name, KivValue* value)
{
    const std::int32_t index = KivTextToInteger(name);
    if (index == 0 && !name.starts_with('0'))
        return false;
    SetItem(index, value ? value : KivUndefined);
    return true;
}

KivMemberTable* KivGetMemberTable(KivValue& value)
{
    if (KivObject* object = value.as<KivObject>())
        return &object->members;
    KivDisplayObject* shown = value.as<KivDisplayObject>();
    if (!shown)
        return nullptr;
    if (KivSprite* sprite = shown->sprite())
        return &sprite->members;
    return shown->textField() ? &shown->textField()->members : nullptr;
}
