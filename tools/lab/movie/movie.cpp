// lab movie plays a movie without a screen: it prints what the movie asks of the game, then its tree of
// objects.

#include "db/database.h"
#include "db/texts.h"
#include "file/config.h"
#include "forge/forge.h"
#include "forge/text/words.h"
#include "kiv/display/text_field.h"
#include "kiv/host/runtime.h"
#include "kiv/value/convert.h"
#include "lab/drawing/board.h"
#include "lab/lab.h"
#include "lab/movie/movie_check.h"
#include "lab/movie/movie_host.h"

namespace
{

// The help text of --keys below names this number too, so the two must change together.
constexpr int kStepsPerKey = 15;

constexpr std::pair<std::string_view, int> kPadKeys[] = {
    {"left", 1},      {"right", 2},    {"up", 14},      {"down", 15},   {"cross", 88},
    {"triangle", 84}, {"circle", 304}, {"square", 305}, {"l1", 306},    {"r1", 307},
    {"l2", 308},      {"r2", 309},     {"start", 301},  {"select", 300}};

// A word that begins with two numbers and a comma between them, such as "300,200", is a click at
// that place. Anything else must match a name in kPadKeys exactly, or the run ends with an error.
void press(Lab::MovieHost& host, const std::string& word)
{
    int x, y;
    if (std::sscanf(word.c_str(), "%d,%d", &x, &y) == 2)
        return host.click(x, y);
    for (const auto& [name, key] : kPadKeys)
        if (name == word)
            return host.pressPad(key);
    throw Forge::Error("there is no key " + word);
}

// A key in the language of the game.
std::string translated(std::string_view text)
{
    // "$123" becomes the text with the number 123; a text without the dollar sign passes
    // unchanged.
    return text.starts_with('$') ? DB::GetLocalizedText({KivTextToInteger(text.substr(1))})
                                 : std::string(text);
}

void printVariables(const KivSprite& sprite, int indent)
{
    // The map puts the names in order, so the output does not depend on how the sprite keeps its
    // members. Display objects, functions and names that begin with @ are left out.
    std::map<std::string, std::string> sorted;
    for (const auto& [key, value] : sprite.members.all())
        if (!value->as<KivDisplayObject>() && !KivIsFunction(*value) && !key->text.starts_with('@'))
            sorted[std::string(key->text)] = KivValueToString(*value);
    if (sorted.empty())
        return;
    std::printf("%*s", indent, "");
    for (const auto& [name, value] : sorted)
        std::printf("%s=%s  ", name.c_str(), value.c_str());
    std::printf("\n");
}

// Prints an object's line, then its variables, then its children by calling itself. The indent
// comes from the object's own nesting, not from the depth of the calls.
void printTree(const KivDisplayList& list)
{
    constexpr const char* kKinds[] = {"shape", "clip", "button", "text", "glyphs", "morph", "movie", "empty"};
    for (const KivDisplayPtr& object : list)
    {
        const int indent = object->nesting * 4;
        // An object without a parent is shown by its target path, and one without a name by its
        // kind alone.
        const KivString name = !object->parent ? KivGetTargetPath(*object, KivPathForm::dots)
                               : object->name  ? object->name->text
                                               : "";
        // The kind is found by its distance from KivType::shape, so kKinds must keep the order of
        // the enumerators from there on.
        std::printf("%*s%s%s%s at %g, %g", indent, "", kKinds[int(object->type) - int(KivType::shape)],
                    name.empty() ? "" : " ", name.c_str(), object->matrix.tx, object->matrix.ty);
        if (const KivClip* clip = object->clip())
            std::printf("  %s", clip->request->name.c_str());
        // Frames count from 0 inside and from 1 in print. A sprite of a single frame gets no tick.
        if (const KivSprite* sprite = object->sprite(); sprite && sprite->frameCount() > 1)
            std::printf("  tick %d of %d%s", sprite->frame + 1, sprite->frameCount(),
                        sprite->playing ? ", playing" : "");
        if (object->textField())
            std::printf("  \"%s\"", translated(KivGetFieldText(*object)->text).c_str());
        std::printf("%s\n", object->properties && object->properties->visible < 0.5f ? "  invisible" : "");
        if (object->sprite())
            printVariables(*object->sprite(), indent + 6);
        if (object->container())
            printTree(object->container()->children);
    }
}

void drawText(Lab::Board& board, const Lab::MovieHost::Drawn& drawn)
{
    const KivTextRequest& text = drawn.text;
    const auto onStage = [&](KivPoint inside)
    {
        const KivPoint p = drawn.matrix.apply(inside);
        return Lab::Point{p.x, p.y};
    };
    // Channel 0 is the top byte of the colour and is passed last to the board. A byte of 200 with
    // a multiply of 0.5 and an add of 0.2 gives 100 + 51 = 151; the clamp keeps the result within
    // a byte.
    const auto channel = [&](int i)
    {
        const float own = float(text.colour >> (24 - 8 * i) & 0xFF);
        return std::uint8_t(
            std::clamp(own * drawn.colour.multiply[i] + drawn.colour.add[i] * 255, 0.0f, 255.0f));
    };
    std::vector<Lab::Point> outline;
    for (const KivPoint corner : text.bounds.corners())
        outline.push_back(onStage(corner));
    // The first corner once more closes the outline.
    outline.push_back(outline[0]);
    board.curve(outline, {255, 255, 255, 30}, 1);

    constexpr Lab::Align kAligns[] = {Lab::Align::left, Lab::Align::right, Lab::Align::centre};
    constexpr float kShares[] = {0, 1, 0.5f};
    // An alignment beyond the table is drawn as centre, its last entry. The share then picks the
    // anchor: a centred box from 100 to 300 is anchored at 200.
    const auto alignment = std::min(std::size_t(text.alignment), std::size(kAligns) - 1);
    // std::size counts the closing zero, so it gives 5 here, just the length of "text " that
    // createText's callback side puts before the words.
    board.text(onStage({std::lerp(text.bounds.left, text.bounds.right, kShares[alignment]),
                        text.bounds.top + text.size}),
               translated(drawn.what.substr(std::size("text"))),
               {channel(1), channel(2), channel(3), channel(0)}, text.size * std::abs(drawn.matrix.d),
               kAligns[alignment]);
}

// host.drawn holds only the last step, so the picture shows the end of the run. Shapes, masks and
// controls are passed over.
bool savePicture(const Lab::MovieHost& host, const KivMovie& movie, const std::string& file)
{
    Lab::Board board(movie.width, movie.height, {16, 32, 48});
    for (const Lab::MovieHost::Drawn& drawn : host.drawn)
        if (drawn.what.starts_with("text "))
            drawText(board, drawn);
    return board.save(file);
}

int play(const std::string& file, const Lab::Arguments& arguments)
{
    const bool isSource = file.ends_with(Forge::Movie::kSourceEnding);
    const auto [sources, name] = Forge::Movie::Sources::around(file);
    // An error in the first movie is told before anything runs.
    if (isSource)
        Forge::Movie::compile(name, sources);
    CONFIG_load({});
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    Lab::MovieHost host(isSource ? Lab::MovieHost::compiled(sources) : Lab::MovieHost::built());

    // Requests and replies stand by turns in the list; a request given twice keeps its later
    // reply.
    const std::vector<std::string> answers = arguments.values("--answer");
    for (std::size_t i = 0; i < answers.size(); i += 2)
        host.answers[answers[i]] = answers[i + 1];

    const std::vector<std::string> keys = Forge::splitWords(arguments.value("--keys"));
    // Key number k, from 0, comes at step 15 * (k + 1). Ten keys make 180 steps: the last is
    // pressed at step 150 and 30 steps remain to show its effect. A smaller --steps leaves the
    // later keys out.
    const int steps = arguments.number("--steps", std::max(120, int(keys.size() + 2) * kStepsPerKey));
    KivLoadMovieInto(isSource ? name : file, "_level0");
    for (int step = 0; step < steps; ++step)
    {
        // At step 0 the subtraction wraps round to a huge unsigned number, which fails the size
        // test, so no key is pressed before step 15.
        if (const std::size_t key = step / kStepsPerKey - 1; step % kStepsPerKey == 0 && key < keys.size())
        {
            // Noted before the press, so that whatever the key sets off is printed after it.
            host.log.push_back("key " + keys[key]);
            press(host, keys[key]);
        }
        host.step();
        // The exchange empties the log, so each line is printed once, under the step that brought
        // it. What the loading noted comes out under step 0.
        for (const std::string& line : std::exchange(host.log, {}))
            std::printf("%5d  %s\n", step, line.c_str());
    }
    std::printf("\n");
    printTree(kiv().levels);

    const KivMovie* movie = KivGetRootMovieInfo();
    // The run counts as failed if there is no root movie at the end, or if a picture was asked for
    // and could not be saved.
    return movie && (!arguments.has("--png") || savePicture(host, *movie, arguments.value("--png"))) ? 0 : 1;
}

int show(const Lab::Arguments& arguments)
{
    if (arguments.has("--check"))
        return Lab::checkMovieScripts() ? 0 : 1;
    return play(arguments.words().empty() ? "example/menu" : arguments.words()[0], arguments);
}

const Lab::Subject
    kSubject("movie", "plays a menu's movie without a screen; --check tries the script language",
             {{"FILE", "a source (.movie), an archive (.big), or the name of one of the game's movies"},
              {"--steps N", "how long it plays"},
              {"--keys KEYS", "a key or a click every 15 steps, e.g. \"down cross 300,200\""},
              {"--answer REQUEST REPLY", "what the game replies to that request; may be repeated"},
              {"--png FILE", "draws where the texts stand at the end; may end in .svg"},
              {"--check", "runs the test cases of the script language"}},
             show);

} // namespace
