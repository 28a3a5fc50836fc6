#include "gui/host/language.h"

#include "db/database.h"
#include "kiv/host/player.h"
#include "match/line_up/sheet.h"
#include "platform/locale.h"
#include "system/settings.h"

#include <sstream>

namespace
{

struct KnownLanguage
{
    std::string_view code, locale;
    TextId name;
};
// The first stands in for all unknown codes.
constexpr KnownLanguage kKnownLanguages[] = {
    {"eng", "en", TextId{10548}}, {"brp", "", TextId{10558}},   {"dut", "nl", TextId{10553}},
    {"fre", "fr", TextId{10549}}, {"ger", "de", TextId{10551}}, {"ita", "it", TextId{10550}},
    {"spa", "es", TextId{10552}}, {"swe", "sv", TextId{10554}}, {"jpn", "ja", TextId{6616}},
    {"kor", "ko", TextId{10557}}, {"dbg", "", TextId{6561}},    {"por", "pt", TextId{10555}},
    {"pol", "pl", TextId{10556}}, {"dan", "da", TextId{10557}}, {"grk", "el", TextId{10548}},
    {"heb", "he", TextId{10548}}};

TextId languageName(std::string_view code)
{
    const auto found = std::ranges::find(kKnownLanguages, code, &KnownLanguage::code);
    return (found != std::end(kKnownLanguages) ? found : kKnownLanguages)->name;
}

} // namespace

namespace GUI
{

Language& Language::get()
{
    static Language language;
    return language;
}

void Language::reset()
{
    *this = {};
    std::istringstream list(VAR_format("AVAILABLE_LANGS"));
    for (std::string code; std::getline(list, code, ',');)
        if (!code.empty())
            m_codes.push_back(code);
}

bool Language::isAvailable(std::string_view code) const
{
    return std::ranges::find(m_codes, code) != m_codes.end();
}

bool Language::select(std::string_view code)
{
    if (!isAvailable(code) ||
        (code != m_current && !DB::SetLanguageDatabase("data/cmn/fe/" + std::string(code) + ".db")))
        return false;
    m_current = code;
    return true;
}

std::string Language::nameRef(std::string_view code)
{
    return code == "dbg" ? "DEBUG" : code == "lng" ? "LONG" : '$' + std::to_string(languageName(code).id);
}

std::string Language::nameText(std::string_view code)
{
    return code == "lng" ? "LONG" : DB::GetLocalizedText(languageName(code));
}

std::string Language::positionRef(int position)
{
    constexpr int kFirstName = 600;
    const int named = LINEUP_isOnBench(position) ? kBenchPosition : std::min(position, kReservePosition);
    return '$' + std::to_string(kFirstName + named);
}

} // namespace GUI

std::string_view APP_getuserlanguage()
{
    const std::string locale = PLATFORM_userLocale();
    for (const KnownLanguage& language : kKnownLanguages)
        if (!language.locale.empty() && locale.substr(0, locale.find_first_of("_.@")) == language.locale)
            return language.code;
    return {};
}

void APP_chooseTextLanguage()
{
    const GUI::Language& language = GUI::Language::get();
    if (language.isAvailable(APP_getuserlanguage()))
        VAR_setstring("OPTIONS/TEXT_LANGUAGE", APP_getuserlanguage());
    else if (!language.isAvailable(VAR_format("OPTIONS/TEXT_LANGUAGE")) && !language.codes().empty())
        VAR_setstring("OPTIONS/TEXT_LANGUAGE", language.codes().front());
}

void FE_initLanguage()
{
    GUI::Language::get().reset();
    APP_chooseTextLanguage();
    GUI::Language::get().select(VAR_format("OPTIONS/TEXT_LANGUAGE"));
}

void FE_switchLanguage(std::string_view code)
{
    GUI::Language& language = GUI::Language::get();
    if (code == language.currentCode() || !language.select(code))
        return;
    VAR_setstring("OPTIONS/TEXT_LANGUAGE", code);
    KivReleaseCharacterData();
}
