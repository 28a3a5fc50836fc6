// Copies the rules of the house, content/rules/LANGUAGE.txt, to data/gui/rules.LANGUAGE.txt, behind the three
// bytes that mark a text as UTF-8.

#include "forge/forge.h"

namespace
{

const std::string kRulesFolder = "content/rules";

void buildRules(const Forge::Place& place)
{
    for (const std::string& file : place.list(kRulesFolder, ".txt"))
        place.write("data/gui/rules." + file.substr(kRulesFolder.size() + 1),
                    "\xEF\xBB\xBF" + place.readText(file));
}

const Forge::Registration kRegistered({.name = "rules",
                                       .summary = "what whoever goes online agrees to",
                                       .sources = {kRulesFolder},
                                       .build = buildRules});

} // namespace
