/*
 * Finds variables in a model's symbols by wildcard and hands out their data one at a time. Each
 * successful search stores a cursor, and its handle is the cursor's place in the list.
 */
#include "render/scene/method_variables.h"

#include "render/frame/overlays.h"
#include "system/text.h"

namespace
{

struct VariableCursor
{
    // The cursor refers to the scene model and fetches the symbols anew on each call, so it can
    // follow a reload.
    const SGR::SceneModel* model;
    std::string pattern;
    std::size_t nextSymbol = 0;

    void* next()
    {
        if (!model->model)
            return nullptr;
        const std::span<const ModelSymbol> symbols = model->model->GetSymbols();
        // Symbols without elements are passed over, even if the name matches.
        while (nextSymbol < symbols.size())
            if (const ModelSymbol& symbol = symbols[nextSymbol++];
                symbol.count && SGR_matchWildcard(pattern, symbol.name.get()))
                return symbol.data.get();
        return nullptr;
    }
};

std::vector<VariableCursor> s_variableCursors; // by handle, from 1

const ShellStep kDeleteVariables(RendererCleanUp::models, "method variables",
                                 [] { s_variableCursors.clear(); });

VariableCursor* cursorOf(MethodVariable handle)
{
    // Handle none is 0, which wraps round to a huge index and fails the bounds check.
    const std::size_t index = std::size_t(handle) - 1;
    return index < s_variableCursors.size() ? &s_variableCursors[index] : nullptr;
}

} // namespace

MethodVariable SGR_findMethodVariable(const SGR::SceneModel& model, std::string_view name)
{
    const VariableCursor cursor = {&model, std::string(name)};
    // The trial runs on a copy, so the stored cursor still starts at the first symbol.
    if (VariableCursor(cursor).next())
    {
        s_variableCursors.push_back(cursor);
        return MethodVariable(s_variableCursors.size());
    }
    SGR_print(
        "WARNING: couldn't QVGL variable '%s'! This probably means that a material is not named with an "
        "_all_XXX name.\n",
        cursor.pattern.c_str());
    return MethodVariable::none;
}

void* SGR_firstMethodVariable(MethodVariable handle)
{
    // The position belongs to the handle, so nested loops over one handle would disturb each
    // other.
    if (VariableCursor* cursor = cursorOf(handle))
        cursor->nextSymbol = 0;
    return SGR_nextMethodVariable(handle);
}

void* SGR_nextMethodVariable(MethodVariable handle)
{
    VariableCursor* const cursor = cursorOf(handle);
    return cursor ? cursor->next() : nullptr;
}

std::size_t SGR_countMethodVariables()
{
    return s_variableCursors.size();
}

bool SGR_matchWildcard(std::string_view pattern, std::string_view text)
{
    return System::matchesWildcard(pattern, text);
}
