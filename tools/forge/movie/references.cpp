/*
 * Slides along a movie's source one token at a time, looking up to three tokens ahead for patterns
 * that name something outside the movie. checkReferences recognises the pattern, checkArgument
 * decides by the word two tokens earlier what a text has to name, and requireHandler looks up
 * handlers. The first name that is not found ends the check with an error at its own place in the
 * source.
 */
#include "forge/movie/references.h"

#include "forge/movie/tokens.h"
#include "shell/requests/handler_names.h"
#include "system/number.h"

namespace Forge::Movie
{

static void requireHandler(HandlerKind kind, std::string_view name, const Where& where)
{
    if (!FEHANDLER_find(kind, name))
        where.fail("there is no handler " + std::string(name) + " of this kind");
}

// Checks the text that stands third in `word ( "text"` or `word : "text"`. It is whole unless a "+" follows.
static void checkArgument(const std::string& word, const std::string& text, bool isWhole, const Where& where,
                          const KnownNames& known)
{
    // A "?" is enough here: in "list?page=" + n the part before the "?" is already complete.
    if (word == "loadVariables" && (isWhole || text.find('?') != text.npos))
        requireHandler(HandlerKind::data, FEHANDLER_nameOfRequest(text), where);
    else if (word == "command" && isWhole)
        requireHandler(HandlerKind::command, text, where);
    else if (word == "_type" && isWhole)
        requireHandler(HandlerKind::draw, text, where);
    else if ((word == "loadMovie" || word == "enterScreen" || word == "replaceScreen") && isWhole &&
             !known.hasMovie(text))
        where.fail("there is no movie " + text);
}

void checkReferences(const std::string& file, std::string_view source, const KnownNames& known)
{
    for (Tokens tokens(file, source); !tokens.atEnd(); tokens.next())
    {
        const Token &first = tokens.peek(), &third = tokens.peek(2);
        // A "$" without a number behind it, as in "$name", passes as ordinary text.
        if (const auto* text = std::get_if<std::string>(&first.value); text && text->starts_with('$'))
            if (const auto id = NUMBER_read<int>(text->substr(1)); id && !known.hasText(*id))
                first.where.fail("there is no text " + *text);
        // Without a text in third place, `extern.name` may itself name a handler: a command where
        // "=" follows, data otherwise.
        if (const auto* text = std::get_if<std::string>(&third.value))
            checkArgument(first.text, *text, tokens.peek(3).text != "+", third.where, known);
        else if (first.text == "extern" && tokens.peek(1).text == "." && third.text != "in_kiv")
            requireHandler(tokens.peek(3).text == "=" ? HandlerKind::command : HandlerKind::data, third.text,
                           third.where);
    }
}

} // namespace Forge::Movie
