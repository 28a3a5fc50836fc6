// The handlers that list and switch the languages, and the one that fills a text's placeholders.

#include "db/query_text.h"
#include "gui/host/language.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"

namespace
{

FeReply answerLanguageNames(const FeArgs&)
{
    FeReply reply;
    int count = 0;
    for (const std::string& code : GUI::Language::get().codes())
        FEREPLY_addIndexedString(reply, "Lang", count++, GUI::Language::nameText(code));
    FEREPLY_addInt(reply, "lang_total", count);
    FEREPLY_addString(reply, "language_cur", GUI::Language::nameText(VAR_format("OPTIONS/TEXT_LANGUAGE")));
    return reply;
}

FeReply answerLanguageCodes(const FeArgs&)
{
    FeReply reply;
    int count = 0;
    for (const std::string& code : GUI::Language::get().codes())
    {
        FEREPLY_addIndexedString(reply, "Lang", count, GUI::Language::nameRef(code));
        FEREPLY_addIndexedString(reply, "LangTag", count++, code);
    }
    const std::string current = VAR_format("OPTIONS/TEXT_LANGUAGE");
    FEREPLY_addInt(reply, "lang_total", VAR_getint("SPECIAL_LANGUAGE_SCREEN") == 1 ? 0 : count);
    FEREPLY_addString(reply, "language_cur", GUI::Language::nameText(current));
    FEREPLY_addString(reply, "language_curTag", current);
    return reply;
}

void switchLanguageByArgument(const FeArgs& arguments, std::string_view name)
{
    if (const char* code = FEARGS_getString(arguments, name))
    {
        FE_switchLanguage(code);
        TM::translateMatchNames();
    }
}

FeReply answerFilledText(const FeArgs& arguments)
{
    constexpr int kMostArguments = 5;
    FeFormatString format{DB::GetLocalizedText({FEARGS_getInt(arguments, "ID")})};
    for (int number = 1; const char* value = FEARGS_getString(arguments, "arg" + std::to_string(number));
         ++number)
    {
        if (number > kMostArguments)
            return {};
        std::array<char, 256> cut;
        System::copyUtf8(cut, *value == '$' ? DB::GetLocalizedText({DB::ToInt(value + 1)}) : value);
        FEFMT_fillString(format, cut.data());
    }
    FeReply reply;
    FEREPLY_addString(reply, "txt", format.text);
    return reply;
}

const DataHandler kLanguageNames("data_language", answerLanguageNames);
const DataHandler kLanguageCodes("data_quor_language", answerLanguageCodes);
const DataHandler kFilledText("lang_make_string", answerFilledText);
const CommandHandler kSwitchLanguage("game_language", [](const FeArgs& arguments)
                                     { switchLanguageByArgument(arguments, "game_language"); });
const CommandHandler kSetLanguage("game_set_language", [](const FeArgs& arguments)
                                  { switchLanguageByArgument(arguments, "lang"); });

} // namespace
