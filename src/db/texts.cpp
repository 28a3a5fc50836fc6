#include "db/texts.h"

#include "db/database.h"
#include "db/derived.h"

namespace DB
{

System::VornString GetLocalizedText(TextId text)
{
    const Table* table = FindNamedEntry("language");
    const std::size_t id = table ? table->FindColumn("textid") : kNoColumn;
    const std::uint32_t row = id == kNoColumn ? kNoRow : table->FindRow(id, text.id);
    return row == kNoRow ? System::VornString() : std::string(Record{*table, row}.Text("string"));
}

} // namespace DB
