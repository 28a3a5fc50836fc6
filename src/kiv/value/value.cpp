#include "kiv/value/value.h"

#include "kiv/display/object.h"
#include "kiv/value/objects.h"

static constinit KivValue g_undefined(KivType::undefined, KivValue::kForEver),
    g_extern(KivType::externObject, KivValue::kForEver);
static constinit KivScalar g_false(KivType::boolean, 0, KivValue::kForEver),
    g_true(KivType::boolean, 1, KivValue::kForEver);
KivValue* const KivUndefined = &g_undefined;
KivValue* const KivExtern = &g_extern;

static std::array<KivScalar*, 64> g_spares;
static std::size_t g_spareCount;

KivValuePtr KivMakeScalar(KivType type, std::int32_t bits)
{
    void* record = g_spareCount ? g_spares[--g_spareCount] : KivAllocate(sizeof(KivScalar));
    return KivValuePtr::takeOver(::new (record) KivScalar(type, bits, 1));
}

KivValuePtr KivMakeBoolean(bool value)
{
    return KivValuePtr::takeOver(value ? &g_true : &g_false);
}

void KivFreeSpareValues()
{
    while (g_spareCount)
        delete g_spares[--g_spareCount];
}

void KivStringValue::learnName()
{
    const KivName learnt{std::string_view(text)};
    m_hash = learnt.hash;
    m_kind = learnt.kind;
}

static void deleteRecord(KivValue* value)
{
    switch (value->type)
    {
    case KivType::nativeFunction:
        return delete static_cast<KivNativeFunction*>(value);
    case KivType::scriptFunction:
        return delete static_cast<KivScriptFunction*>(value);
    case KivType::sound:
        return delete static_cast<KivSound*>(value);
    case KivType::array:
        return delete static_cast<KivArray*>(value);
    case KivType::colour:
        return delete static_cast<KivColour*>(value);
    case KivType::date:
        return delete static_cast<KivDate*>(value);
    default:
        if (value->type >= KivType::shape && value->type <= KivType::level)
            return delete static_cast<KivDisplayObject*>(value);
        return delete static_cast<KivObject*>(value);
    }
}

// An object's end may be that of the next one in a chain of any length. They end in turn, not one inside the
// other.
static void endInTurn(KivValue* value)
{
    static std::vector<KivValue*> waiting;
    static bool ending = false;
    waiting.push_back(value);
    if (std::exchange(ending, true))
        return;
    while (!waiting.empty())
    {
        KivValue* next = waiting.back();
        waiting.pop_back();
        deleteRecord(next);
    }
    ending = false;
}

void KivDestroyObject(KivValue* value)
{
    if (KivScalar* scalar = value->as<KivScalar>())
    {
        if (g_spareCount < g_spares.size())
            g_spares[g_spareCount++] = scalar;
        else
            delete scalar;
    }
    else if (KivStringValue* string = value->as<KivStringValue>())
        delete string;
    else
        endInTurn(value);
}
