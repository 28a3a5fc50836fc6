// Which languages the installation offers, and which of them the player reads. A language is named by a code
// such as "eng", and its texts are the database data/cmn/fe/CODE.db.
#pragma once

#include "db/texts.h"

#include <vector>

namespace GUI
{

class Language
{
public:
    static Language& get();

    void reset(); // forgets the current language and reads the setting AVAILABLE_LANGS
    const std::vector<std::string>& codes() const { return m_codes; }
    bool isAvailable(std::string_view code) const;
    // Returns false, and keeps the current language, if the code is not available or its texts cannot be
    // loaded.
    bool select(std::string_view code);
    const std::string& currentCode() const { return m_current; }

    // A reference is "$" and a text's id. The menus show it in the current language.
    static std::string nameRef(std::string_view code);
    static std::string nameText(std::string_view code);
    static std::string positionRef(int position);

private:
    std::vector<std::string> m_codes;
    std::string m_current;
};

} // namespace GUI

// Returns the code of the user's locale, or an empty text if the game knows no such language.
std::string_view APP_getuserlanguage();
// Sets OPTIONS/TEXT_LANGUAGE to the first available of: the user's language, its own value, any language.
void APP_chooseTextLanguage();
void FE_initLanguage(); // chooses and selects the language at the program's start
// Selects a language, stores it in OPTIONS/TEXT_LANGUAGE and has the menus' texts made again.
void FE_switchLanguage(std::string_view code);
