// Makes data/gui/cred.txt, the reply that the credits screen shows, from content/credits.txt. There a line
// that begins with "# " is a heading. In the reply, line n is title<n> or text<n>, counted from 1, and
// "count" is the number of lines.

#include "forge/forge.h"
#include "shell/requests/reply.h"

#include <sstream>

namespace
{

const std::string kCreditsSource = "content/credits.txt";

void buildCredits(const Forge::Place& place)
{
    FeReply reply;
    int count = 0;
    std::istringstream lines(place.readText(kCreditsSource));
    for (std::string line; std::getline(lines, line);)
        if (line.starts_with("# "))
            FEREPLY_addIndexedString(reply, "title", ++count, line.substr(2));
        else if (!line.empty())
            FEREPLY_addIndexedString(reply, "text", ++count, line);
    FEREPLY_addInt(reply, "count", count);
    place.write("data/gui/cred.txt", "\xEF\xBB\xBF" + reply + "\n");
}

const Forge::Registration kRegistered({.name = "credits",
                                       .summary = "the lines of the credits screen",
                                       .sources = {kCreditsSource},
                                       .build = buildCredits});

} // namespace
