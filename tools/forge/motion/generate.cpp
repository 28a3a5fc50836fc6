// Reads content/motion/clips: what to make of key poses and gaits.
//
//     loops run way 0 at 0 1.45 3.5           run0a, run0b, run0c: one cycle each, slowest first
//     clip shot_r shot_hard from run 5 to run 3.5
//         turn 45  slower 1.2  kick 0 22      lines that follow belong to it

#include "forge/motion/generate.h"

#include "forge/motion/lines.h"
#include "forge/motion/touch.h"
#include "forge/motion/track.h"
#include "system/angle.h"

namespace Motion
{

namespace
{

struct Recipe
{
    std::string name, place; // file and line, for complaints
    std::string keys;        // none: a loop of the gait that it comes from

    struct Run
    {
        const Gait* gait = nullptr;
        float speed = 0, way = 0;
        explicit operator bool() const { return gait; }
        operator Stride() const { return {gait, speed, way}; }
    };
    Run from, to;
    bool mirrored = false;
    float slower = 1, far = 1;
    float turn = 0;              // degrees, until the first touch or the middle
    float lead = 0;              // cycles that he runs before it begins
    int over = 8;                // frames in which run and keys are mixed
    int after = 0;               // frames that he runs on
    std::optional<float> height; // of the ball at its first touch
    BallFlight ball;
};

struct Sources
{
    Body body;
    Gaits gaits;
    KeyedMotions keys;
};

class RecipeReader
{
public:
    RecipeReader(const Sources& sources, std::string_view text, std::string_view file)
        : m_sources(sources), m_file(file), m_lines(text, file)
    {
    }

    std::vector<Recipe> read()
    {
        while (m_lines.next())
        {
            if (m_lines.indented() && m_recipes.empty())
                m_lines.fail("belongs to no clip");
            if (!m_lines.indented())
            {
                if (m_lines.take("loops"))
                {
                    readLoops();
                    continue;
                }
                if (!m_lines.take("clip"))
                    m_lines.fail("begins nothing: clip NAME KEYS …, or loops GAIT way DEGREES at SPEEDS");
                Recipe& recipe = begin(m_lines.word());
                recipe.keys = m_lines.word();
                if (!m_sources.keys.contains(recipe.keys))
                    m_lines.fail("no key poses are called \"" + recipe.keys + "\"");
            }
            while (m_lines.more())
                readOption(m_recipes.back());
        }
        return std::move(m_recipes);
    }

private:
    Recipe& begin(const std::string& name)
    {
        if (name.size() > 9 || name.find('.') != std::string::npos)
            m_lines.fail("\"" + name + "\": a clip's name has up to 9 characters and no dot");
        Recipe& recipe = m_recipes.emplace_back();
        recipe.name = name;
        recipe.place = m_file + ":" + std::to_string(m_lines.line());
        return recipe;
    }

    const Gait* gait()
    {
        const auto found = m_sources.gaits.find(m_lines.word());
        if (found == m_sources.gaits.end())
            m_lines.fail("there is no such gait");
        return &found->second;
    }

    void readLoops()
    {
        const std::string name = m_lines.word();
        const auto found = m_sources.gaits.find(name);
        if (found == m_sources.gaits.end() || !m_lines.take("way"))
            m_lines.fail("loops GAIT way DEGREES at SPEEDS");
        const std::string way = m_lines.word();
        if (!m_lines.take("at"))
            m_lines.fail("at which speeds?");
        for (char letter = 'a'; m_lines.more(); ++letter)
        {
            const float speed = m_lines.number();
            Recipe& recipe = begin(name + way + letter);
            recipe.from = {&found->second, speed, std::stof(way)};
        }
    }

    Recipe::Run run()
    {
        Recipe::Run run;
        run.gait = gait();
        run.speed = m_lines.number();
        if (m_lines.take("way"))
            run.way = m_lines.number();
        return run;
    }

    void readOption(Recipe& recipe)
    {
        const std::string word = m_lines.word();
        if (word == "from")
            recipe.from = run();
        else if (word == "to")
            recipe.to = run();
        else if (word == "mirrored")
            recipe.mirrored = true;
        else if (word == "slower")
            recipe.slower = m_lines.number();
        else if (word == "far")
            recipe.far = m_lines.number();
        else if (word == "turn")
            recipe.turn = m_lines.number();
        else if (word == "lead")
            recipe.lead = m_lines.number();
        else if (word == "over")
            recipe.over = int(m_lines.number());
        else if (word == "after")
            recipe.after = int(m_lines.number());
        else if (word == "height")
            recipe.height = m_lines.number();
        else if (word == "kick")
        {
            recipe.ball.way = m_lines.number();
            recipe.ball.speed = m_lines.number();
            recipe.ball.kicked = true;
        }
        else
            m_lines.fail("\"" + word + "\" says nothing about a clip");
    }

    const Sources& m_sources;
    std::string m_file;
    Lines m_lines;
    std::vector<Recipe> m_recipes;
};

BallPart mirrored(BallPart part)
{
    switch (part)
    {
    case BallPart::leftFoot:
        return BallPart::rightFoot;
    case BallPart::rightFoot:
        return BallPart::leftFoot;
    case BallPart::leftThigh:
        return BallPart::rightThigh;
    case BallPart::rightThigh:
        return BallPart::leftThigh;
    case BallPart::leftHand:
        return BallPart::rightHand;
    case BallPart::rightHand:
        return BallPart::leftHand;
    default:
        return part;
    }
}

Recording makeLoop(const Body& body, const Recipe& recipe)
{
    const Stride stride = recipe.from;
    const int cycle = int(std::lround(stride.cycle() * 60));
    const SineCosine way = MATH_sincos(stride.way / 360);
    Recording recording{.clip = {.name = recipe.name, .frames = {}}, .loop = true, .touches = {}};
    for (int i = 0; i <= cycle; ++i)
    {
        ClipFrame frame = stride.at(body, float(i % cycle) / float(cycle));
        const float far = stride.speed * float(i) / 60;
        frame.rootX = way.sine * far;
        frame.rootZ = way.cosine * far;
        recording.clip.frames.push_back(frame);
    }
    return recording;
}

Recording makeClip(const Body& body, const KeyedMotion& keys, const Recipe& recipe)
{
    Track track = trackOf(body, keys, recipe.slower, recipe.far);
    std::vector<KeyedTouch> touches = keys.touches();
    for (KeyedTouch& touch : touches)
    {
        touch.first *= recipe.slower;
        touch.last *= recipe.slower;
    }
    if (recipe.height && !touches.empty())
        touches.front().height = recipe.height;
    if (recipe.mirrored)
    {
        track = mirrored(body, track);
        for (KeyedTouch& touch : touches)
            touch.part = mirrored(touch.part);
    }
    const int over = std::min(recipe.over, int(track.size()) / 2);
    int begin = 0;
    if (recipe.from)
    {
        const Stride stride = recipe.from;
        begin = int(std::lround(recipe.lead * stride.cycle() * 60));
        const float phase = phaseLike(body, stride, track, 0) - float(begin) / (stride.cycle() * 60);
        track = joined(trackOf(body, stride, phase, begin + over), track, over);
    }
    for (KeyedTouch& touch : touches)
    {
        touch.first += float(begin);
        touch.last += float(begin);
    }
    if (recipe.turn != 0)
        turnBetween(track, 0, touches.empty() ? int(track.size()) / 2 : int(touches.front().first),
                    recipe.turn);
    if (recipe.to)
    {
        const Stride stride = recipe.to;
        const float phase = phaseLike(body, stride, track, int(track.size()) - over);
        track = joined(track, trackOf(body, stride, phase, over + recipe.after), over);
    }

    Recording recording{
        .clip = {.name = recipe.name, .frames = framesOf(body, track)}, .loop = false, .touches = {}};
    meetBall(body, recording.clip.frames, touches, recipe.ball);
    for (const KeyedTouch& touch : touches)
        recording.touches.push_back(
            {touch.part, int(std::lround(touch.first)), int(std::lround(touch.last))});
    return recording;
}

} // namespace

std::vector<Recording> generateRecordings(const Forge::Place& place)
{
    Sources sources;
    sources.body = readBody(place);
    constexpr std::string_view kGaits = "content/motion/gaits.txt";
    sources.gaits = readGaits(place.readText(kGaits), kGaits);
    for (const std::string& file : place.list("content/motion/poses", ".txt"))
        readKeys(sources.keys, place.readText(file), file);
    std::vector<Recipe> recipes;
    for (const std::string& file : place.list("content/motion/clips", ".txt"))
        std::ranges::move(RecipeReader(sources, place.readText(file), file).read(),
                          std::back_inserter(recipes));
    std::ranges::sort(recipes, {}, &Recipe::name);
    if (const auto twice = std::ranges::adjacent_find(recipes, {}, &Recipe::name); twice != recipes.end())
        throw Forge::Error(twice->place + ": there are two clips " + twice->name);

    std::vector<Recording> recordings(recipes.size());
    std::atomic<std::size_t> next = 0;
    const auto work = [&]
    {
        for (std::size_t i; (i = next++) < recipes.size();)
            recordings[i] =
                recipes[i].keys.empty()
                    ? makeLoop(sources.body, recipes[i])
                    : makeClip(sources.body, sources.keys.find(recipes[i].keys)->second, recipes[i]);
    };
    std::vector<std::jthread> workers;
    for (unsigned i = 1; i < std::max(std::thread::hardware_concurrency(), 1u); ++i)
        workers.emplace_back(work);
    work();
    workers.clear();
    return recordings;
}

} // namespace Motion
