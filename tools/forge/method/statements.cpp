/*
 * Splits a method text into statements, one for each line that has words, and expands its snippets
 * on the way. Statements go to the current target, which is either the result or the snippet being
 * defined; `use` copies a snippet's statements there. Copies keep the line number of their
 * definition, so later errors point at it.
 */
#include "forge/method/statements.h"

#include "forge/text/words.h"

#include <sstream>

namespace Forge
{

const std::string& MethodStatement::word(std::size_t index) const
{
    if (index >= words.size())
        throw Error("'" + keyword() + "' needs more words");
    return words[index];
}

void MethodStatement::expectWords(std::size_t count) const
{
    // `count` includes the keyword, which the message leaves out.
    if (words.size() != count)
        throw Error("'" + keyword() + "' takes " + std::to_string(count - 1) + " words");
}

std::vector<MethodStatement> readMethodStatements(std::string_view text, std::string_view file)
{
    std::map<std::string, std::vector<MethodStatement>> snippets;
    std::vector<MethodStatement> statements;
    // May point into the map: adding further snippets doesn't move the existing ones.
    std::vector<MethodStatement>* target = &statements;
    std::istringstream lines{std::string(text)};
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number)
    {
        std::ranges::replace(line, ',', ' ');
        const MethodStatement statement{splitWords(line), number};
        if (statement.words.empty())
            continue;
        const std::string name = statement.words.size() == 2 ? statement.words[1] : "";
        const auto snippet = snippets.find(name);
        const auto fail = [&](const std::string& why)
        { throw Error(std::string(file) + ":" + std::to_string(number) + ": " + why); };

        if (statement.keyword() == "snippet")
        {
            if (name.empty() || snippet != snippets.end())
                fail("a snippet needs a name of its own");
            target = &snippets[name];
        }
        else if (statement.keyword() == "use")
        {
            // A snippet can't use itself, since insert must not copy a vector's own elements into
            // it.
            if (snippet == snippets.end() || &snippet->second == target)
                fail("no snippet above is called '" + name + "'");
            target->insert(target->end(), snippet->second.begin(), snippet->second.end());
        }
        else
        {
            // A snippet has no end mark; the next `method` or `snippet` closes it.
            if (statement.keyword() == "method")
                target = &statements;
            target->push_back(statement);
        }
    }
    return statements;
}

} // namespace Forge
