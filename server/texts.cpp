/*
 * Holds the fixed texts in English and German and picks a set by the client's language code. Both
 * sets are constants that exist as long as the program, so callers may keep the returned
 * reference.
 */
#include "server/texts.h"

namespace Server
{

static constexpr Texts kEnglish{.quickMessages = {"Hello!", "Who wants to play?", "Ready when you are",
                                                  "One moment, please", "Good luck!", "Well played!",
                                                  "Thanks for the match", "Another one?", "Sorry, not now",
                                                  "Bye, see you soon"},
                                .full = "This lobby is full. Please try again later.",
                                .closing = "This lobby is closing. Please try again later.",
                                .noNews = "There is no news."};

static constexpr Texts kGerman{.quickMessages = {"Hallo!", "Wer spielt mit?", "Von mir aus kann's losgehen",
                                                 "Einen Moment bitte", "Viel Glück!", "Gut gespielt!",
                                                 "Danke für das Spiel", "Noch eins?",
                                                 "Gerade nicht, tut mir leid", "Tschüs, bis bald"},
                               .full = "Diese Lobby ist voll. Bitte versuch es später noch einmal.",
                               .closing = "Diese Lobby schließt gerade. Bitte versuch es später noch einmal.",
                               .noNews = "Es gibt nichts Neues."};

// The limit counts bytes, not letters: "Danke für das Spiel" has 19 characters but takes 20 bytes
// in UTF-8. A message left out of the array would be empty and pass.
static constexpr bool fits(const Texts& texts)
{
    for (const std::string_view message : texts.quickMessages)
        if (message.size() > 29)
            return false;
    return true;
}
// A further language must be named here too, or its messages go unchecked.
static_assert(fits(kEnglish) && fits(kGerman));

const Texts& textsFor(std::string_view language)
{
    // Only exactly "de" selects German; "DE" or "de-AT" gets English.
    return language == "de" ? kGerman : kEnglish;
}

} // namespace Server
