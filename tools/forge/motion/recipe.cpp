/*
 * Turns the text of clip recipes into Recipe records. An unindented line begins an item: one clip,
 * a copied family or a set of gait loops. Options on the rest of that line or on the indented
 * lines below it go to every recipe that the item has begun. Recipes are appended to one list in
 * the order of the text, so a clip can be modelled only on one that stands above it. Limits that
 * involve several options are checked after the last line, as options may come in any order.
 */
#include "forge/motion/recipe.h"

#include "forge/motion/lines.h"

namespace Motion
{

namespace
{

// A word that is followed by one number, and the float member that takes it. The pointer to member
// lets readOption serve the whole table with a single assignment.
struct Number
{
    std::string_view word;
    float Recipe::*value;
};
constexpr Number kNumbers[] = {{"slower", &Recipe::slower}, {"far", &Recipe::far},   {"turn", &Recipe::turn},
                               {"leave", &Recipe::leave},   {"lead", &Recipe::lead}, {"lean", &Recipe::lean}};
struct Count
{
    std::string_view word;
    int Recipe::*value;
};
// These numbers are cut to int, so 8.7 becomes 8.
constexpr Count kCounts[] = {{"over", &Recipe::over}, {"after", &Recipe::after}};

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
            if (!m_lines.indented())
                readHead();
            else if (m_recipes.empty())
                m_lines.fail("belongs to no clip");
            while (m_lines.more())
                readOptionForAll();
        }
        for (const Recipe& recipe : m_recipes)
            check(recipe);
        return std::move(m_recipes);
    }

private:
    void readHead()
    {
        // Set before the item begins a recipe, so that its options leave the clips of earlier
        // items alone.
        m_first = m_recipes.size();
        if (m_lines.take("loops"))
            readLoops();
        else if (m_lines.take("clips"))
            copyFamily();
        else if (!m_lines.take("clip"))
            m_lines.fail("begins nothing: clip NAME KEYS …, clips NAME like NAME …, or loops GAIT way …");
        else if (const std::string name = m_lines.word(); m_lines.take("like"))
            copy(name, m_lines.word());
        else
            addKeys(begin(name));
    }

    // Takes over all that the model has been given so far, options included; later options then
    // change the copy alone.
    void copy(const std::string& name, const std::string& model)
    {
        const auto found = std::ranges::find(m_recipes, model, &Recipe::name);
        if (found == m_recipes.end())
            m_lines.fail("no clip above is called \"" + model + "\"");
        // begin() grows m_recipes and may move its elements, which would leave found dangling, so
        // the model is copied out first.
        Recipe copied = *found;
        Recipe& recipe = begin(name);
        copied.name = recipe.name;
        copied.place = recipe.place;
        recipe = std::move(copied);
    }

    // A family is the clips whose names differ in a last letter, from "a" on.
    void copyFamily()
    {
        const std::string name = m_lines.word();
        if (!m_lines.take("like"))
            m_lines.fail("like which family?");
        const std::string model = m_lines.word();
        // With jumpa and jumpb above, "clips hop like jump" makes hopa and hopb and ends because
        // there is no jumpc. The letter a is not looked for beforehand, so an unknown family fails
        // in copy().
        char letter = 'a';
        do
            copy(name + letter, model + letter);
        while (std::ranges::count(m_recipes, model + ++letter, &Recipe::name));
    }

    // Goes back to the start of the option for each recipe, so that all of them read the same
    // words; after the last one the reader stands behind the option.
    void readOptionForAll()
    {
        const Lines before = m_lines;
        for (Recipe& recipe : std::span(m_recipes).subspan(m_first))
        {
            m_lines = before;
            readOption(recipe);
        }
    }

    void check(const Recipe& recipe) const
    {
        const auto fail = [&](const char* what) { throw Forge::Error(recipe.place + ": " + what); };
        if (recipe.slower <= 0 || recipe.over < 1 || recipe.after < 0 || recipe.lead < 0)
            fail("slower and over must be above 0, after and lead not below");
        // The clip's clock runs through 0, touch and frames, which have to rise: touch 12 needs
        // frames 13 or more.
        if (recipe.touch && (*recipe.touch < 1 || !recipe.frames || *recipe.frames <= *recipe.touch))
            fail("touch needs frames, and must lie within them");
        if (recipe.frames && *recipe.frames < 2)
            fail("frames must be 2 or more");
        if (recipe.running && !recipe.from)
            fail("running needs to know from which run");
        const auto meetsWithHand = [](const KeyedMotion& keys)
        { return std::ranges::any_of(keys.touches, isHand, &KeyedTouch::part); };
        // A recipe that misses loses its touches in wholeTake, but carryToBall starts from the
        // first of them, so the two options exclude each other.
        if (recipe.meets && (recipe.misses || !std::ranges::any_of(recipe.keys, meetsWithHand)))
            fail("meets needs keys in which a hand touches the ball");
        if (recipe.catches && !recipe.meets)
            fail("catches needs to know where it meets the ball");
        const auto touches = [](const KeyedMotion& keys) { return !keys.touches.empty(); };
        // hurriedClock takes for granted that some keys have a touch, and measures its pace up to
        // the first one.
        if (recipe.hurries &&
            (*recipe.hurries < 2 || recipe.frames || !std::ranges::any_of(recipe.keys, touches)))
            fail("hurries needs a touch, 2 frames or more until it, and does not go with frames");
    }

    // Appends a recipe with default options. The reference holds only until the next begin(),
    // which may move the elements.
    Recipe& begin(const std::string& name)
    {
        if (name.size() > 9 || name.find('.') != std::string::npos)
            m_lines.fail("\"" + name + "\": a clip's name has up to 9 characters and no dot");
        Recipe& recipe = m_recipes.emplace_back();
        recipe.name = name;
        recipe.place = m_file + ":" + std::to_string(m_lines.line());
        return recipe;
    }

    const KeyedMotion& readKeysName()
    {
        const std::string name = m_lines.word();
        const auto found = m_sources.keys.motions.find(name);
        if (found == m_sources.keys.motions.end())
            m_lines.fail("no key poses are called \"" + name + "\"");
        return found->second;
    }

    void addKeys(Recipe& recipe) { recipe.keys.push_back(readKeysName()); }

    // Blends into the motion that was added last and leaves those before it as they are. Without
    // any motion to blend into, mixed stays empty and the same complaint is made.
    void mixKeys(Recipe& recipe)
    {
        const KeyedMotion& other = readKeysName();
        const float share = m_lines.number();
        std::optional<KeyedMotion> mixed;
        if (!recipe.keys.empty())
            mixed = recipe.keys.back().mixedWith(other, share);
        if (!mixed)
            m_lines.fail("only motions with the same keys, touches, stands and rests can be mixed");
        recipe.keys.back() = std::move(*mixed);
    }

    // Points into m_sources. Recipes keep the pointer in their strides, so the Sources must
    // outlive them.
    const Gait* gait(const std::string& name)
    {
        const auto found = m_sources.gaits.find(name);
        if (found == m_sources.gaits.end())
            m_lines.fail("no gait is called \"" + name + "\"");
        return &found->second;
    }

    // Clip names are put together from the gait, the way cut to an integer, and a letter: "loops
    // jog way 90 at 3 4" begins jog90a with speed 3 and jog90b with speed 4. Whatever follows "at"
    // is read as a speed, so options for loops need indented lines.
    void readLoops()
    {
        const std::string name = m_lines.word();
        const Gait* const runs = gait(name);
        if (!m_lines.take("way"))
            m_lines.fail("which way?");
        const float way = m_lines.number();
        if (!m_lines.take("at"))
            m_lines.fail("at which speeds?");
        for (char letter = 'a'; m_lines.more(); ++letter)
            begin(name + std::to_string(int(way)) + letter).from.stride = {runs, m_lines.number(), way};
    }

    // The parts have a fixed order: "jog 3 way 90 until 5 in 12" changes from speed 3 to 5 within
    // 12 frames. A way put behind them would be left to readOption, which does not know that word.
    Recipe::Run run()
    {
        Recipe::Run run;
        run.stride.gait = gait(m_lines.word());
        run.stride.speed = m_lines.number();
        if (m_lines.take("way"))
            run.stride.way = m_lines.number();
        if (m_lines.take("until"))
        {
            run.until = m_lines.number();
            if (!m_lines.take("in"))
                m_lines.fail("in how many frames?");
            run.frames = int(m_lines.number());
        }
        return run;
    }

    // Braces evaluate from left to right, so the numbers of meets and kick are read in the order
    // of the text. A second "mirrored" undoes the first, which lets a copy of a mirrored clip turn
    // back. Since kick carries over the present upwards, the two may come in either order.
    void readOption(Recipe& recipe)
    {
        const std::string word = m_lines.word();
        const auto number = std::ranges::find(kNumbers, word, &Number::word);
        const auto count = std::ranges::find(kCounts, word, &Count::word);
        if (number != std::end(kNumbers))
            recipe.*number->value = m_lines.number();
        else if (count != std::end(kCounts))
            recipe.*count->value = int(m_lines.number());
        else if (word == "from")
            recipe.from = run();
        else if (word == "to")
            recipe.to = run();
        else if (word == "and")
            addKeys(recipe);
        else if (word == "mix")
            mixKeys(recipe);
        else if (word == "meets")
            recipe.meets = Vector3{m_lines.number(), m_lines.number(), m_lines.number()};
        else if (word == "mirrored")
            recipe.mirrored = !recipe.mirrored;
        else if (word == "running")
            recipe.running = true;
        else if (word == "misses")
            recipe.misses = true;
        else if (word == "touch")
            recipe.touch = int(m_lines.number());
        else if (word == "frames")
            recipe.frames = int(m_lines.number());
        else if (word == "hurries")
            recipe.hurries = int(m_lines.number());
        else if (word == "catches")
            recipe.catches = true;
        else if (word == "upwards")
            recipe.ball.upwards = m_lines.number();
        else if (word == "height")
            recipe.height = m_lines.number();
        else if (word == "kick")
            recipe.ball = {m_lines.number(), m_lines.number(), true, recipe.ball.upwards};
        else
            m_lines.fail("\"" + word + "\" says nothing about a clip");
    }

    const Sources& m_sources;
    std::string m_file;
    Lines m_lines;
    std::vector<Recipe> m_recipes;
    std::size_t m_first = 0; // of the recipes that the present item has begun
};

} // namespace

std::vector<Recipe> readRecipes(const Sources& sources, std::string_view text, std::string_view file)
{
    return RecipeReader(sources, text, file).read();
}

} // namespace Motion
