// Chooses by name what a subject runs, such as checks, drills and tours.
#pragma once

#include "lab/lab.h"

#include <functional>

namespace Lab
{

enum class NameMatch
{
    whole,
    part
};

// Returns the items that the words name, in the items' order, or all of them if there are no words. `name` is
// the member that holds an item's name. Throws UsageError if a word names no item: a check that is asked for
// by a mistyped name must not pass.
template<typename Item, typename Name>
std::vector<Item> chooseByName(std::vector<Item> items, Name name, std::span<const std::string> words,
                               NameMatch match = NameMatch::whole)
{
    const auto isNamedBy = [&](const Item& item, const std::string& word)
    {
        const std::string_view full = std::invoke(name, item);
        return match == NameMatch::whole ? full == word : full.find(word) != full.npos;
    };
    for (const std::string& word : words)
        if (std::ranges::none_of(items, [&](const Item& item) { return isNamedBy(item, word); }))
        {
            std::string message = "\"" + word + "\" is none of these:";
            for (const Item& item : items)
                message.append("\n  ").append(std::invoke(name, item));
            throw UsageError(message);
        }
    std::erase_if(items,
                  [&](const Item& item)
                  {
                      const auto namesItem = [&](const std::string& word) { return isNamedBy(item, word); };
                      return !words.empty() && std::ranges::none_of(words, namesItem);
                  });
    return items;
}

} // namespace Lab
