// The handlers that give screens their titles, hints and questions from the menus' database, the credits, and
// the characters of the on-screen keyboard.

#include "db/select.h"
#include "db/texts.h"
#include "file/files.h"
#include "input/controllers.h"
#include "shell/requests/handlers.h"

namespace
{

constexpr int kNoText = -1;

DB::RowSet1 selectByArgument(std::string_view table, std::string_view key, const FeArgs& arguments)
{
    return DB::Select(table, DB::Condition(key, FEARGS_getInt(arguments, key)));
}

// Returns a screen's title. Every screen asks for it when it opens, so this also ends text input on the
// previous screen.
FeReply answerScreen(const FeArgs& arguments)
{
    CONTROLLERS_typing = false;
    FeReply reply;
    if (const DB::RowSet1 rows = selectByArgument("screens", "screenid", arguments); rows.Count() > 0)
        FEREPLY_addInt(reply, "title", rows.GetFirstIntByName("title"));
    return reply;
}

FeReply answerPopup(const FeArgs& arguments)
{
    constexpr int kColumnsOfKind = 3;
    const DB::RowSet1 rows = selectByArgument("popups", "popupid", arguments);
    FeReply reply;
    const auto addKind = [&](const std::string& column, std::string_view name)
    {
        int count = 0;
        for (int i = 0; i < kColumnsOfKind; ++i)
            if (const int text = rows.GetFirstIntByName(column + std::to_string(i)); text != kNoText)
            {
                FEREPLY_addIndexedInt(reply, name, i, text);
                ++count;
            }
        FEREPLY_addInt(reply, column + "Count", count);
    };
    FEREPLY_addInt(reply, "title", rows.GetFirstIntByName("title"));
    addKind("text", "text");
    addKind("button", "buttonText");
    return reply;
}

FeReply answerHelp(const FeArgs& arguments)
{
    FeReply reply;
    if (const DB::RowSet1 rows = selectByArgument("help", "id", arguments); rows.Count() > 0)
        for (const char* button : {"triangle", "circle", "x", "select", "l2", "r1", "r2", "l1r1", "l2r2"})
            if (const int text = rows.GetFirstIntByName(button); text != kNoText)
                FEREPLY_addInt(reply, button, text);
    return reply;
}

// The file is the reply, between a byte-order mark and a final line feed.
FeReply answerCredits(const FeArgs&)
{
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    const std::optional<std::string> file = FILE_readtext("data/gui/cred.txt");
    if (!file)
        return "title1=Failed to open data/gui/cred.txt";
    if (file->size() <= kByteOrderMark.size())
        return {};
    return file->substr(0, file->size() - 1)
        .substr(file->starts_with(kByteOrderMark) ? kByteOrderMark.size() : 0);
}

// After this call, typed characters go to the screen, and letter keys no longer act as buttons.
FeReply answerKeyboard(const FeArgs&)
{
    CONTROLLERS_typing = true;
    constexpr int kLongestName = 16;
    constexpr TextId kSmallAccents{10680}, kCapitalAccents{10681};
    FeReply reply;
    FEREPLY_addString(reply, "charA", "abcdef123ghijkl456mnopqr789stuvwx0.-yz");
    FEREPLY_addString(reply, "charB", "ABCDEF123GHIJKL456MNOPQR789STUVWX0@-YZ");
    FEREPLY_addString(reply, "charC", DB::GetLocalizedText(kSmallAccents));
    FEREPLY_addString(reply, "charD", DB::GetLocalizedText(kCapitalAccents));
    FEREPLY_addInt(reply, "max_chars", kLongestName);
    return reply;
}

const DataHandler kScreenTitle("data_screen", answerScreen);
const DataHandler kPopupTexts("data_quor_popup", answerPopup);
const DataHandler kHelpLine("data_help", answerHelp);
const DataHandler kCredits("data_credits", answerCredits);
const DataHandler kKeyboardRows("data_keyboard", answerKeyboard);

} // namespace
