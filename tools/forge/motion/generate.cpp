/*
 * Reads the body, gaits, key poses and recipes, and makes one recording from each recipe. The
 * sources are read first, because readRecipes needs them. A recipe without keys becomes a loop of
 * one stride cycle; one with keys goes to recordingOf.
 */
#include "forge/motion/generate.h"

#include "forge/motion/take.h"
#include "system/angle.h"

namespace Motion
{

static Recording makeLoop(const Body& body, const Recipe& recipe)
{
    const Stride& stride = recipe.from.stride;
    // The loop needs whole frames at 60 a second: a cycle of 0.71 s becomes 43. The poses are
    // spread evenly over them, so the loop still closes.
    const int cycle = int(std::lround(stride.cycle() * 60));
    const SineCosine way = MATH_sincos(stride.way / 360);
    Recording recording{.clip = {.name = recipe.name, .frames = {}}, .loop = true, .touches = {}};
    const std::vector<ClipFrame> poses = stride.poses(body, 0, 1 / float(cycle), cycle);
    // One frame more than there are poses: the last shows the first pose again, with the root a
    // whole loop farther on.
    for (int i = 0; i <= cycle; ++i)
    {
        ClipFrame frame = poses[i % cycle];
        const float far = stride.speed * float(i) / 60;
        frame.rootX = way.sine * far;
        frame.rootZ = way.cosine * far;
        recording.clip.frames.push_back(frame);
    }
    return recording;
}

static Sources readSources(const Forge::Place& place)
{
    Sources sources;
    sources.body = readBody(place);
    constexpr std::string_view kGaits = "content/motion/gaits.txt";
    sources.gaits = readGaits(place.readText(kGaits), kGaits);
    // The other files use the poses of this one.
    constexpr std::string_view kPoses = "content/motion/named_poses.txt";
    readKeys(sources.keys, place.readText(kPoses), kPoses);
    for (const std::string& file : place.list("content/motion/poses", ".txt"))
        readKeys(sources.keys, place.readText(file), file);
    return sources;
}

std::vector<Recording> generateRecordings(const Forge::Place& place)
{
    const Sources sources = readSources(place);
    std::vector<Recipe> recipes;
    for (const std::string& file : place.list("content/motion/clips", ".txt"))
        std::ranges::move(readRecipes(sources, place.readText(file), file), std::back_inserter(recipes));
    // Sorting puts equal names side by side, where adjacent_find can see them.
    std::ranges::sort(recipes, {}, &Recipe::name);
    if (const auto twice = std::ranges::adjacent_find(recipes, {}, &Recipe::name); twice != recipes.end())
        throw Forge::Error(twice->place + ": there are two clips " + twice->name);

    // Has its full size beforehand, so each task writes only its own element and the order stays
    // that of the names, whichever finishes first.
    std::vector<Recording> recordings(recipes.size());
    Forge::forEachInParallel(recipes.size(),
                             [&](std::size_t i)
                             {
                                 recordings[i] = recipes[i].keys.empty()
                                                     ? makeLoop(sources.body, recipes[i])
                                                     : recordingOf(sources.body, recipes[i]);
                             });
    return recordings;
}

} // namespace Motion
