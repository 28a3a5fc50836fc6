/*
 * Finds a text by its id in the language table, or returns an empty one.
 */
#include "db/texts.h"

#include "db/derived.h"

namespace DB
{

System::VornString GetLocalizedText(TextId text)
{
    const std::optional<Record> found = FindRecord("language", "textid", text.id);
    return found ? std::string(found->Text("string")) : System::VornString();
}

} // namespace DB
