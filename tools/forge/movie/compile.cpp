/*
 * Builds the parts of a movie from its source text. The items are taken in source order:
 * constants, styles, imports and symbols take effect as they are met, in a workshop and a table of
 * constants that the whole run shares, while the items to show wait until the loop is through and
 * then become the main timeline. An import runs the same declarations on another movie's items,
 * recursively. The rest of the code finds sources in a folder and names movies relative to it.
 */
#include "forge/movie/compile.h"

#include "forge/forge.h"
#include "forge/movie/shapes.h"
#include "forge/movie/timeline.h"

#include <filesystem>
#include <set>

namespace fs = std::filesystem;

namespace Forge::Movie
{
namespace
{

// A symbol is placed by writing its name where a keyword stands, so a symbol named like one of
// these could not be told from the built-in item. Shape keywords are checked apart.
constexpr std::string_view kItemKeywords[] = {"import", "const",  "style", "stage", "symbol", "script",
                                              "on",     "repeat", "frame", "move",  "button", "text",
                                              "clip",   "up",     "over",  "down"};

// Makes one movie per object, since compile() moves the parts out of the workshop at its end. The
// sources are held by reference and must outlive it.
class Compiler
{
public:
    explicit Compiler(const Sources& sources) : m_sources(sources)
    {
        m_workshop.readPicture = sources.readPicture;
    }

    Parts compile(const std::string& movie)
    {
        const auto items = parse(movie);
        if (!items)
            throw Error(fileOf(movie) + ": cannot be read");
        // The movie itself counts as open, so that an import leading back to it is found.
        m_open = {movie};
        // Held back until the loop ends: what is shown may use a symbol or constant declared
        // further down, while the contents of a symbol see just what stands above it.
        std::vector<Item> shown;
        for (const Item& item : *items)
            if (item.keyword == "stage")
                setStage(item);
            else if (item.keyword == "symbol")
                addSymbol(item, [&](const Style& parameters)
                          { return timelineOf(item.items, m_constants, m_workshop, parameters); });
            else if (!declare(item))
                shown.push_back(item);

        Timeline& timeline = m_workshop.parts.timeline =
            timelineOf(shown, m_constants, m_workshop, {}, m_left);
        // Goes behind whatever the first frame holds already, so the timeline must have a frame by
        // now.
        if (m_background)
            timeline[0].emplace_back(KivWordRecord{KivRecordKind::background, *m_background});
        return std::move(m_workshop.parts);
    }

private:
    std::string fileOf(const std::string& movie) const
    {
        return m_sources.folder + movie + std::string(kSourceEnding);
    }

    // Empty if the source cannot be read; the caller reports that, since an import can point at
    // its own place in the importing file and the first movie cannot.
    std::optional<std::vector<Item>> parse(const std::string& movie) const
    {
        const auto source = m_sources.read(movie);
        return source ? std::optional(parseMovie(fileOf(movie), *source)) : std::nullopt;
    }

    // What a movie that imports this one gets too. False for any other item.
    bool declare(const Item& item)
    {
        // The attributes of a style are read before it is entered, so they see the constants and
        // styles above it but not the style itself.
        if (item.keyword == "import")
            import(item);
        else if (item.keyword == "const")
            declareConstant(item, m_constants);
        else if (item.keyword != "style")
            return false;
        else if (!m_workshop.styles.emplace(item.name, Attributes(item, m_constants, m_workshop.styles).all())
                      .second)
            item.where.fail("there is a style " + item.name + " already");
        return true;
    }

    // Constants and styles are taken from its source now; its symbols by the player, from its movie.
    void import(const Item& item)
    {
        const auto* movie = std::get_if<std::string>(&item.node.value);
        const auto items = movie ? parse(*movie) : std::nullopt;
        if (!items)
            item.node.where.fail("there is no such movie");
        // Must come before the check for repeated imports: with a importing b and b importing a,
        // the list holds a and b, and a is found in it. A circle that starts below the first movie
        // would otherwise be skipped silently.
        if (std::ranges::count(m_open, *movie))
            item.node.where.fail("movies that import each other never load");
        // Two movies may both import a third. Its second turn ends here, or its constants and
        // styles would fail as declared twice.
        if (!m_imported.insert(*movie).second)
            return;
        m_open.push_back(*movie);
        // Stage settings and shown items of the imported movie are passed over. In a nested import
        // the innermost movie is the one named as the symbol's home.
        for (const Item& inner : *items)
            if (!declare(inner) && inner.keyword == "symbol")
                addSymbol(inner, [&](const Style&) { return Imported{*movie, inner.name}; });
        m_open.pop_back();
    }

    // All are exported, the imported ones again: attachMovie looks there.
    void addSymbol(const Item& item, auto characterOf)
    {
        if (item.name.empty() || std::ranges::count(kItemKeywords, item.name) || isShapeKeyword(item.name) ||
            m_workshop.symbols.contains(item.name))
            item.where.fail("a symbol needs a name that means nothing yet");
        Attributes parameters(item, m_constants, m_workshop.styles);
        const Style all = parameters.all();
        // Takes out what any element understands; the results are thrown away. An attribute that
        // was there before and is gone now, such as x, would be used up by the element and never
        // reach the symbol as a parameter.
        parameters.name();
        Look().take(parameters);
        for (const auto& [name, setting] : all)
            if (!parameters.all().contains(name))
                setting.where.fail(name + " is an attribute of every element: call the parameter otherwise");
        // The character is made before the name is entered, so a symbol that contains itself fails
        // as unknown.
        const std::int32_t character = m_workshop.parts.add(characterOf(all));
        m_workshop.symbols[item.name] = {character, all};
        m_workshop.parts.exports.emplace_back(item.name, character);
    }

    void setStage(const Item& item)
    {
        Parts& parts = m_workshop.parts;
        Attributes attributes(item, m_constants, m_workshop.styles);
        // The present values serve as defaults, so a later stage item changes just what it gives.
        parts.width = attributes.whole("width", parts.width, 1, 0x7FFF);
        parts.height = attributes.whole("height", parts.height, 1, 0x7FFF);
        parts.frameDuration = attributes.whole("tick", parts.frameDuration, 1, 1000);
        m_left = attributes.number("left", m_left);
        // Has to be asked before colour() takes the attribute out. The colour is then made opaque:
        // 0x102030 is kept as 0xFF102030.
        const bool hasBackground = attributes.all().contains("background");
        if (const std::uint32_t colour = attributes.colour("background", 0); hasBackground)
            m_background = 0xFF000000 | colour;
        attributes.finish();
    }

    const Sources& m_sources;
    Workshop m_workshop;
    Constants m_constants;
    std::vector<std::string> m_open; // each imports the next
    std::set<std::string> m_imported;
    float m_left = 0;
    std::optional<std::int32_t> m_background;
};

} // namespace

Sources Sources::inFolder(const std::string& path, const std::string& shownAs)
{
    // The functions copy the path because they are called after this one has returned.
    return {shownAs + "/",
            [path](const std::string& movie) -> std::optional<std::string>
            {
                const std::string file = movie + std::string(kSourceEnding);
                const Place place(path, "");
                return fs::is_regular_file(place.sourcePath(file)) ? std::optional(place.readText(file))
                                                                   : std::nullopt;
            },
            [path](const std::string& file) { return Forge::readPicture(path + "/" + file); }};
}

std::pair<Sources, std::string> Sources::around(const std::string& file)
{
    const fs::path path = fs::absolute(file).lexically_normal();
    fs::path folder = path.parent_path();
    // For /work/movies/main/01_main.movie this stops at /work/movies, and the name becomes
    // main/01_main. At the root no relative path is left, which ends the climb.
    while (folder.has_relative_path() && folder.filename() != "movies")
        folder = folder.parent_path();
    if (!folder.has_relative_path())
        folder = path.parent_path();
    return {inFolder(folder, fs::proximate(folder)), path.lexically_relative(folder).replace_extension()};
}

Parts compile(const std::string& movie, const Sources& sources)
{
    return Compiler(sources).compile(movie);
}

} // namespace Forge::Movie
