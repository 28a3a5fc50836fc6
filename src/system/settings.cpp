// The store behind settings.h. Looking a name up costs one hash and one comparison, because menus do it in
// every frame; a match uses bound globals. settings_text.cpp parses values.

#include "system/settings.h"

#include "system/print.h"
#include "system/settings_copy.h"
#include "system/settings_search.h"
#include "system/text.h"
#include "system/text_hash.h"

namespace
{

// A setting's value, converted in advance to both integer and float.
struct Stored
{
    VarType type = VarType::raw;
    bool exists = false;
    std::int32_t integer = 0;
    float floating = 0;
    void* pointer = nullptr;
    const std::string* text = nullptr;
    std::uint32_t source = 0;
};

struct Binding
{
    std::int32_t* integer;
    float* floating;
    Stored before; // the global's value before it was bound, which it gets back when the setting is removed

    bool isFor(const void* global) const { return integer == global || floating == global; }
    void follow(const Stored& value) const
    {
        const Stored& now = value.exists ? value : before;
        if (integer)
            *integer = now.integer;
        if (floating)
            *floating = now.floating;
    }
};

struct Setting
{
    std::string name;
    Stored value;
    VarHook hook;
    VarCallback callback;
    bool inCallback = false;
    std::vector<Binding> bindings;
    std::vector<Stored> pushed;
};

struct Slot
{
    std::uint64_t hash = 0;
    Setting* setting = nullptr;
};

struct Store
{
    std::vector<Slot> slots = std::vector<Slot>(2048); // a power of two, at most half full
    std::deque<Setting> settings;
    // Every text that was ever set: VAR_getstring() promises that its results stay valid.
    std::deque<std::string> texts;
    std::vector<std::string> sources = {"program"};
    std::uint32_t source = 0;
};

} // namespace

// Never destroyed, because destructors of static objects call VAR_unbind().
static Store& store()
{
    static Store& all = *new Store;
    return all;
}

std::string VAR_normalname(std::string_view name)
{
    std::string normal(name);
    std::transform(normal.begin(), normal.end(), normal.begin(), System::upperCase);
    return normal;
}

static bool sameName(const std::string& known, std::string_view name)
{
    return known == name || std::equal(known.begin(), known.end(), name.begin(), name.end(),
                                       [](char a, char b) { return a == System::upperCase(b); });
}

// Returns the name's slot, or the free slot where it would be added.
static Slot& slotOf(Store& all, std::string_view name, std::uint64_t hash)
{
    const std::size_t mask = all.slots.size() - 1;
    for (std::size_t at = hash & mask;; at = (at + 1) & mask)
    {
        Slot& slot = all.slots[at];
        if (!slot.setting || (slot.hash == hash && sameName(slot.setting->name, name)))
            return slot;
    }
}

static Setting* find(std::string_view name)
{
    return slotOf(store(), name, TEXT_hash(name, kHashAnyCase)).setting;
}

static Setting& findOrAdd(std::string_view name)
{
    Store& all = store();
    const std::uint64_t hash = TEXT_hash(name, kHashAnyCase);
    if (Setting* known = slotOf(all, name, hash).setting)
        return *known;

    Setting& fresh = all.settings.emplace_back();
    fresh.name = VAR_normalname(name);
    if (all.settings.size() * 2 > all.slots.size())
    {
        const std::vector<Slot> old = std::exchange(all.slots, std::vector<Slot>(all.slots.size() * 2));
        for (const Slot& slot : old)
            if (slot.setting)
                slotOf(all, slot.setting->name, slot.hash) = slot;
    }
    slotOf(all, name, hash) = {hash, &fresh};
    return fresh;
}

static std::int32_t wholePart(float value)
{
    constexpr float kEnd = 2147483648.0f;
    if (std::isnan(value))
        return 0;
    return value >= kEnd ? INT32_MAX : value < -kEnd ? INT32_MIN : std::int32_t(value);
}

static Stored keep(const VarValue& value)
{
    Store& all = store();
    Stored kept{value.type, true, value.integer, value.floating, value.pointer, nullptr, all.source};
    switch (value.type)
    {
    case VarType::raw:
    case VarType::integer:
        kept.floating = float(value.integer);
        break;
    case VarType::floating:
        kept.integer = wholePart(value.floating);
        break;
    case VarType::string:
    case VarType::blob:
        kept.text = &all.texts.emplace_back(value.text);
        break;
    case VarType::pointer:
        break;
    }
    return kept;
}

static VarValue valueOf(const Stored& kept)
{
    return {kept.type, kept.integer, kept.floating, kept.text ? *kept.text : std::string(), kept.pointer};
}

static void change(Setting& setting, const Stored& value)
{
    setting.value = value;
    for (const Binding& binding : setting.bindings)
        binding.follow(value);
    if (!setting.callback || setting.inCallback)
        return;
    const VarCallback callback = setting.callback; // a copy, because the callback may remove itself
    setting.inCallback = true;
    callback(setting.name, valueOf(value));
    setting.inCallback = false;
}

std::int32_t VAR_getint(std::string_view name)
{
    const Setting* setting = find(name);
    if (!setting)
        return 0;
    if (!setting->hook)
        return setting->value.integer;
    const auto hook = setting->hook; // a copy, because the hook may remove itself
    return hook(setting->name, setting->value.integer);
}

float VAR_getfloat(std::string_view name)
{
    const Setting* setting = find(name);
    return setting ? setting->value.floating : 0;
}

const char* VAR_getstring(std::string_view name)
{
    const Setting* setting = find(name);
    return setting && setting->value.text ? setting->value.text->c_str() : nullptr;
}

bool VAR_exists(std::string_view name)
{
    const Setting* setting = find(name);
    return setting && setting->value.exists;
}

std::optional<VarValue> VAR_getvalue(std::string_view name)
{
    const Setting* setting = find(name);
    return setting && setting->value.exists ? std::optional(valueOf(setting->value)) : std::nullopt;
}

static std::string format(const Stored& value)
{
    char text[64] = "";
    switch (value.type)
    {
    case VarType::raw:
    case VarType::integer:
        return value.exists ? std::to_string(value.integer) : "";
    case VarType::floating:
        std::snprintf(text, sizeof text, "%.4f", double(value.floating));
        return text;
    case VarType::string:
    case VarType::blob:
        return *value.text;
    case VarType::pointer:
        break;
    }
    return "";
}

std::string VAR_format(std::string_view name)
{
    const Setting* setting = find(name);
    return setting ? format(setting->value) : "";
}

void VAR_set(std::string_view name, const VarValue& value)
{
    change(findOrAdd(name), keep(value));
}

void VAR_setint(std::string_view name, std::int32_t value)
{
    VAR_set(name, VarValue::ofInt(value));
}

void VAR_setfloat(std::string_view name, float value)
{
    VAR_set(name, VarValue::ofFloat(value));
}

void VAR_setstring(std::string_view name, std::string_view value)
{
    VAR_set(name, VarValue::ofString(value));
}

void VAR_unset(std::string_view name)
{
    Stored missing;
    missing.source = store().source;
    change(findOrAdd(name), missing);
}

void VAR_pushint(std::string_view name, std::int32_t value)
{
    Setting& setting = findOrAdd(name);
    setting.pushed.push_back(setting.value);
    change(setting, keep(VarValue::ofInt(value)));
}

void VAR_popint(std::string_view name)
{
    Setting& setting = findOrAdd(name);
    if (setting.pushed.empty())
    {
        PRINT_message("VAR_popint - %s was not pushed\n", setting.name.c_str());
        return;
    }
    const Stored before = setting.pushed.back();
    setting.pushed.pop_back();
    change(setting, before);
}

// Every match binds its globals again, so a global that is bound already isn't added twice.
static void bind(Setting& setting, const Binding& binding)
{
    const void* global = binding.integer ? static_cast<void*>(binding.integer) : binding.floating;
    for (Binding& known : setting.bindings)
        if (known.isFor(global))
        {
            // Without a value, the global's present contents are its new default.
            if (!setting.value.exists)
                known.before = binding.before;
            return known.follow(setting.value);
        }
    setting.bindings.push_back(binding);
    binding.follow(setting.value);
}

void VAR_bindint(std::string_view name, std::int32_t* global)
{
    if (!VAR_exists(name))
        VAR_setint(name, 0);
    VAR_bind(name, global);
}

void VAR_bind(std::string_view name, std::int32_t* global)
{
    Stored before;
    before.integer = *global;
    bind(findOrAdd(name), {global, nullptr, before});
}

void VAR_bind(std::string_view name, float* global)
{
    Stored before;
    before.floating = *global;
    bind(findOrAdd(name), {nullptr, global, before});
}

void VAR_unbind(const void* global)
{
    for (Setting& setting : store().settings)
        std::erase_if(setting.bindings, [=](const Binding& binding) { return binding.isFor(global); });
}

void VAR_setcallback(std::string_view name, VarCallback callback)
{
    findOrAdd(name).callback = std::move(callback);
}

void VAR_sethook(std::string_view name, VarHook hook)
{
    findOrAdd(name).hook = std::move(hook);
}

VarSource::VarSource(std::string_view name) : m_previous(store().source)
{
    std::vector<std::string>& names = store().sources;
    const auto known = std::find(names.begin(), names.end(), name);
    store().source = std::uint32_t(known - names.begin());
    if (known == names.end())
        names.emplace_back(name);
}

VarSource::~VarSource()
{
    store().source = m_previous;
}

std::vector<VarEntry> VAR_find(std::string_view prefix)
{
    std::vector<VarEntry> entries;
    for (const Setting& setting : store().settings)
        if (const Stored& value = setting.value;
            setting.name.starts_with(prefix) && (value.exists || value.source))
            entries.push_back({setting.name, format(value), store().sources[value.source]});
    std::sort(entries.begin(), entries.end(),
              [](const VarEntry& a, const VarEntry& b) { return a.name < b.name; });
    return entries;
}

std::vector<VarEntry> VAR_list()
{
    return VAR_find({});
}
