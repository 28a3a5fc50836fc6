#include "forge/ground/design.h"

#include "forge/text/lines.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

// Returns the number at this word of the statement, which must lie within the limits.
template<class Number>
Number figure(const MethodStatement& statement, std::size_t word, Number least, Number most)
{
    const Number value = statement.number<Number>(word);
    if (!(value >= least && value <= most))
        throw Error(statement.word(word) + " is out of range");
    return value;
}

// Returns the place of the word in a list of names.
std::size_t nameIndex(const MethodStatement& statement, std::size_t word, const auto& names)
{
    const auto found = std::ranges::find(names, statement.word(word));
    if (found == std::end(names))
        throw Error("'" + statement.word(word) + "' is none of the possible names");
    return std::size_t(found - std::begin(names));
}

bool says(const MethodStatement& statement, std::string_view keyword, std::size_t values)
{
    if (statement.keyword() == keyword)
        statement.expectWords(1 + values);
    return statement.keyword() == keyword;
}

void readStandStatement(const MethodStatement& line, StandDesign& stand)
{
    if (says(line, "tier", 7))
    {
        const SineCosine slope = MATH_sincos(figure(line, 2, 5.0f, 45.0f) / 360);
        stand.tiers.push_back({figure(line, 1, 1, 60), slope.sine / slope.cosine,
                               figure(line, 3, 0.5f, 15.0f), figure(line, 4, 0.0f, 15.0f),
                               readColour(line, 5)});
    }
    else if (stand.tiers.empty())
        throw Error("a stand begins with a tier");
    else if (says(line, "roof", 4))
        stand.roof = {figure(line, 1, 0.1f, 1.5f), figure(line, 2, 2.5f, 30.0f),
                      figure(line, 3, -10.0f, 20.0f), figure(line, 4, 0.0f, 0.9f)};
    else if (says(line, "vault", 1) && stand.roof.cover > 0)
        stand.roof.vault = figure(line, 1, 0.5f, 10.0f);
    else if (says(line, "bow", 1) && stand.roof.cover > 0)
        stand.roof.bow = figure(line, 1, 0.5f, 15.0f);
    else if (says(line, "tents", 1) && stand.roof.cover > 0)
        stand.roof.tents = figure(line, 1, 0.5f, 8.0f);
    else if (says(line, "arch", 1) && stand.roof.cover > 0)
        stand.archHeight = figure(line, 1, 3.0f, 50.0f);
    else if (says(line, "pylons", 1) && stand.roof.cover > 0)
        stand.pylonHeight = figure(line, 1, 10.0f, 80.0f);
    else if (says(line, "screen", 0))
        stand.hasScreen = true;
    else if (says(line, "lamps", 0) && stand.roof.cover > 0)
        stand.hasLamps = true;
    else if (says(line, "girder", 0) && stand.roof.cover > 0)
        stand.hasGirder = true;
    else
        throw Error("'" + line.keyword() + "' is no statement of a stand, or needs a roof");
}

// Returns false if the statement is not about the ground as a whole.
bool readGroundStatement(const MethodStatement& line, Design& design)
{
    constexpr int kFirstModel = 200, kLastModel = 249, kMostScenery = 500;
    if (says(line, "model", 1))
        design.number = figure(line, 1, kFirstModel, kLastModel);
    else if (says(line, "plan", 3))
    {
        design.sideGap = figure(line, 1, 9.0f, 40.0f);
        design.endGap = figure(line, 2, 7.0f, 60.0f);
        design.cornerRadius = figure(line, 3, 1.0f, 45.0f);
    }
    else if (says(line, "walls", 3))
        design.walls = readColour(line, 1);
    else if (says(line, "steel", 3))
        design.steel = readColour(line, 1);
    else if (says(line, "roofs", 3))
        design.roofs = readColour(line, 1);
    else if (says(line, "track", 3))
        design.track = readColour(line, 1);
    else if (says(line, "attendance", 1))
        design.attendance = figure(line, 1, 0.05f, 1.0f);
    else if (says(line, "masts", 1))
        design.mastHeight = figure(line, 1, 10.0f, 80.0f);
    else if (says(line, "houses", 1))
        design.houses = figure(line, 1, 0, kMostScenery);
    else if (says(line, "trees", 1))
        design.trees = figure(line, 1, 0, kMostScenery);
    else if (says(line, "cypresses", 1))
        design.cypresses = figure(line, 1, 0, kMostScenery);
    else if (says(line, "towers", 1))
        design.towers = figure(line, 1, 0, kMostScenery);
    else if (says(line, "drums", 1))
        design.drumHeight = figure(line, 1, 10.0f, 60.0f);
    else if (says(line, "fence", 1))
        design.fenceHeight = figure(line, 1, 1.0f, 5.0f);
    else if (says(line, "hills", 2))
    {
        design.hillHeight = figure(line, 1, 5.0f, 150.0f);
        design.slopes = Slopes(nameIndex(line, 2, std::array{"wooded", "rocky"}));
    }
    else if (says(line, "landmark", 4))
        design.landmarks.push_back({LandmarkKind(nameIndex(line, 1, kLandmarkNames)),
                                    figure(line, 2, 0.0f, 360.0f) / 360, figure(line, 3, 80.0f, 400.0f),
                                    figure(line, 4, 5.0f, 120.0f)});
    else
        return false;
    return true;
}

} // namespace

Design readDesign(const Place& place, const std::string& source)
{
    Design design;
    std::vector<StandDesign*> chosen;
    forEachLine(place, source,
                [&](const std::vector<std::string>& words)
                {
                    const MethodStatement line = {words, 0};
                    if (readGroundStatement(line, design))
                        return;
                    if (line.keyword() != "stands")
                    {
                        if (chosen.empty())
                            throw Error("'" + line.keyword() + "' is no statement of a ground");
                        for (StandDesign* stand : chosen)
                            readStandStatement(line, *stand);
                        return;
                    }
                    chosen.clear();
                    for (const std::string& name : std::span(words).subspan(1))
                    {
                        const auto sector = std::ranges::find(kSectorNames, name);
                        if (sector == kSectorNames.end())
                            throw Error("'" + name + "' is no side or corner");
                        chosen.push_back(&design.stands[sector - kSectorNames.begin()]);
                    }
                });
    if (!design.number || !design.cornerRadius)
        throw Error(source + ": a ground needs a model and a plan");
    return design;
}

} // namespace Forge::Ground
