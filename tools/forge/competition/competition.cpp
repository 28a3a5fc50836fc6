// Writes the competitions' scripts, and the tables that tune careers.

#include "forge/competition/compiler.h"
#include "tm/script/career_tables.h"

namespace
{

constexpr const char* kFolder = "content/competitions";

void build(const Forge::Place& place)
{
    place.forEachFile(kFolder, ".txt",
                      [&](const std::string& source)
                      {
                          // "content/competitions/cup.txt" gives the name "cup", and so
                          // data/cmn/fe/cup.trm.
                          const std::size_t name = source.rfind('/') + 1;
                          place.write("data/cmn/fe/" + source.substr(name, source.rfind('.') - name) + ".trm",
                                      Forge::compileCompetitions(place, source));
                      });
    // These tables come from no text. They are written after the loop, so a source named
    // career.txt would lose its output to them.
    place.write("data/cmn/fe/career.trm", TM::xTable().write());
}

const Forge::Registration kRegistered({.name = "competition",
                                       .summary = "competitions: their groups, rules and dates",
                                       .sources = {kFolder},
                                       .build = build});

} // namespace
