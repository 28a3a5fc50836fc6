/*
 * Runs the Kiv player without a game around it: the constructor fills the KivHost callbacks, and
 * these turn what the player asks into lines of log and entries of drawn. Movies come from a
 * Finder, which reads built archives, compiles sources from files or compiles sources held in
 * memory. A load request is answered at once, or waits for answerLoads when loadsLate is set. The
 * callbacks reach the host through g_host, so only one host can be at work at a time, while g_held
 * counts what the player holds across hosts.
 */
#include "lab/movie/movie_host.h"

#include "file/archive.h"
#include "file/config.h"
#include "file/files.h"
#include "system/memory.h"
#include "system/settings.h"

#include <cstdarg>
#include <filesystem>

namespace Lab
{

using Forge::Movie::Images;

static MovieHost* g_host;
// Outlives the hosts, so that checkMovieScripts can compare the counts before and after a run and
// tell when something was not given back.
static MovieHost::Held g_held;

MovieHost::Finder MovieHost::built()
{
    CONFIG_load({});
    return [](const std::string& movie) -> std::optional<Images>
    {
        // A name that ends in .big is taken as a path; other names are looked up in FE_DIR.
        const auto file = FILE_readtext(
            movie.ends_with(".big") ? movie : std::string(VAR_getstring("FE_DIR")) + movie + ".big");
        if (!file)
            return std::nullopt;
        const auto member = [&](const char* ending)
        {
            // Only the stem names the members: "example/menu" looks for menu.kiv and menu.const.
            const std::string name = std::filesystem::path(movie).stem().string() + ending;
            const auto bytes = BIG_getdata(std::as_bytes(std::span(*file)), name);
            return std::vector(bytes.begin(), bytes.end());
        };
        return Images{member(".kiv"), member(".const")};
    };
}

MovieHost::Finder MovieHost::compiled(Forge::Movie::Sources sources)
{
    // The finder keeps its own copy of the sources, and compiles anew at each request.
    return [sources](const std::string& movie)
    { return sources.read(movie) ? std::optional(writeImages(compile(movie, sources))) : std::nullopt; };
}

MovieHost::Finder MovieHost::written(std::map<std::string, std::string> sources)
{
    return compiled({"", [sources](const std::string& movie)
                     { return sources.contains(movie) ? std::optional(sources.at(movie)) : std::nullopt; }});
}

MovieHost::MovieHost(Finder finder) : m_finder(std::move(finder))
{
    // The host and its callbacks must stand before KivInitialize, which may already use them.
    g_host = this;
    install();
    KivInitialize();
}

MovieHost::~MovieHost()
{
    // Requests that still wait are ended without data before the shutdown. The callbacks are
    // cleared last, since the player gives its memory back through them.
    for (KivLoadRequest* request : m_waiting)
        KivLoadMovie(request);
    KivShutdown();
    KivHost = {};
}

MovieHost::Held MovieHost::held()
{
    return g_held;
}

void MovieHost::start(std::string_view movie)
{
    KivLoadMovieInto(movie, "_level0");
    step();
}

void MovieHost::step(int steps)
{
    while (steps-- > 0)
    {
        KivUpdate(16);
        // Cleared before each rendering, so drawn never mixes two steps.
        drawn.clear();
        KivRender();
    }
}

void MovieHost::pressPad(int key)
{
    // Only the release is sent, once for each of the four sources; no press goes before it.
    for (const int source : {100, 102, 103, 2})
        KivInputButton(key, KivKeyState::released, source);
}

void MovieHost::click(int x, int y)
{
    // The pointer moves first, so that the press and the release fall on the new place.
    KivInputPointer(x, y);
    KivInputButton(0, KivKeyState::pressed, 1);
    KivInputButton(0, KivKeyState::released, 1);
}

std::string MovieHost::takeLog()
{
    std::string all;
    for (const std::string& line : std::exchange(log, {}))
        all += (all.empty() ? "" : " | ") + line;
    return all;
}

namespace
{

// Both images in one block of the region.
void* copyToRegion(const Images& images)
{
    auto* block =
        static_cast<std::byte*>(MEM_alloc("Lab::movie", images.movie.size() + images.constants.size()));
    // The inner copy returns the end of the movie, where the constants begin. load() finds that
    // border again from the movie's size, so the order must stay.
    std::copy(images.constants.begin(), images.constants.end(),
              std::copy(images.movie.begin(), images.movie.end(), block));
    return block;
}

void note(std::string_view what, std::string_view detail)
{
    // The word, one space, the detail: resultOf in the script check cuts "trace " off by its
    // length and relies on this form.
    g_host->log.push_back(std::string(what).append(" ").append(detail));
}

void print(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    char text[4096];
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    const std::string_view line = text;
    const std::size_t colon = line.find(": ");
    // Takes what stands between the first ": " and the closing newline: "KivTrace: 42\n" has its
    // colon at 8 and 13 characters, so 2 are taken from 10 on, "42".
    note(line.starts_with("KivTrace") ? "trace" : "warning", line.substr(colon + 2, line.size() - colon - 3));
}

char* answer(std::string_view question)
{
    note("ask", question);
    const auto found = g_host->answers.find(std::string(question));
    if (found == g_host->answers.end())
        return nullptr;
    // The reply is copied into memory from KivHost.alloc, closing zero included, and so counts as
    // a block until the player frees it. A question without a reply gets null.
    return std::strcpy(static_cast<char*>(KivHost.alloc(found->second.size() + 1)), found->second.c_str());
}

KivHandle resolve(void*, int character)
{
    ++g_held.handles;
    // The handle is the character's own number, so the log and drawn name shapes and sounds by it.
    return KivHandle(character);
}

struct Text
{
    KivTextRequest request;
    std::string text;
};

void* createText(const KivTextRequest& request, int& lines)
{
    ++g_held.texts;
    // Only newlines are counted, with no wrapping: "a\nb" makes 2 lines, an empty text 1.
    lines = 1 + int(std::ranges::count(request.text, '\n'));
    auto* text = new Text{request, std::string(request.text)};
    // The views in the request are emptied because the text may outlive what they point to; the
    // words live on in the string beside it.
    text->request.text = text->request.font = {};
    return text;
}

} // namespace

void MovieHost::load(const std::string& movie, KivLoadRequest* request)
{
    const auto images = m_finder(movie);
    note(images ? "load" : "missing", movie);
    // The request is ended even when nothing was found, just without data.
    if (!images)
        return KivLoadMovie(request);
    ++g_held.movies;
    auto* block = static_cast<std::byte*>(copyToRegion(*images));
    // The block goes along as the last argument, to come back to unloadMovieFiles, which frees
    // movie and constants in one go.
    KivLoadMovie(request, {block, images->movie.size()},
                 {block + images->movie.size(), images->constants.size()}, block);
}

void MovieHost::answerLoads()
{
    // The list is emptied first, so requests that arrive during these loads wait for the next
    // call.
    for (KivLoadRequest* request : std::exchange(m_waiting, {}))
        load(std::string(request->name), request);
}

void MovieHost::install()
{
    KivHost = {};
    KivHost.alloc = [](std::size_t size)
    {
        ++g_held.blocks;
        return MEM_alloc("Kiv", size);
    };
    KivHost.free = [](void* memory)
    {
        --g_held.blocks;
        MEM_free(memory);
    };
    KivHost.debugPrint = print;

    KivHost.loadFile = [](std::string_view movie, KivLoadRequest* request)
    { g_host->loadsLate ? g_host->m_waiting.push_back(request) : g_host->load(std::string(movie), request); };
    KivHost.unloadMovieFiles = [](void* block)
    {
        // Takes off one for a block and nothing for null.
        g_held.movies -= block != nullptr;
        MEM_free(block);
    };
    KivHost.resolveShape = KivHost.resolveBitmap = KivHost.resolveSound = resolve;
    KivHost.releaseShape = KivHost.releaseBitmap = KivHost.releaseSound = [](KivHandle) { --g_held.handles; };
    KivHost.bindBitmap = [](void*, int character, KivHandle) { note("bind", std::to_string(character)); };

    KivHost.fsCommand = [](std::string_view command, std::string_view argument)
    { note("command", std::string(command).append("(").append(argument).append(")")); };
    KivHost.setExternVariable = [](std::string_view name, std::string_view value)
    { note("extern", std::string(name).append("=").append(value)); };
    KivHost.loadVariables = KivHost.getExternVariable = answer;
    KivHost.playSound = [](KivHandle sound) { note("sound", std::to_string(sound)); };
    KivHost.setBackgroundColour = [](std::uint32_t colour)
    { note("background", std::to_string(colour & 0xFFFFFF)); };

    // Each entry takes the matrix and colour last set, so the player's setMatrix and
    // setColourTransform must come before the drawing they belong to.
    static constexpr auto draw = [](std::string what, const KivTextRequest& text = {}) {
        g_host->drawn.push_back({std::move(what), g_host->m_matrix, g_host->m_colour, text});
    };
    KivHost.setMatrix = [](const KivMatrix& matrix) { g_host->m_matrix = matrix; };
    KivHost.setColourTransform = [](const KivColourTransform& colour) { g_host->m_colour = colour; };
    KivHost.createText = createText;
    KivHost.drawText = [](void* text)
    { draw("text " + static_cast<Text*>(text)->text, static_cast<Text*>(text)->request); };
    KivHost.releaseText = [](void* text)
    {
        --g_held.texts;
        delete static_cast<Text*>(text);
    };
    KivHost.drawShape = [](KivHandle shape, KivMaskMode mode)
    {
        // A mode other than none and push is written as unmask.
        draw((mode == KivMaskMode::none   ? "shape "
              : mode == KivMaskMode::push ? "mask "
                                          : "unmask ") +
             std::to_string(shape));
    };
    // A control has no text; its request carries only the bounds.
    KivHost.customControl = [](std::string_view type, std::string_view target, const KivBounds& bounds)
    { draw(std::string("control ").append(type).append(" ").append(target), {.bounds = bounds}); };
}

} // namespace Lab
