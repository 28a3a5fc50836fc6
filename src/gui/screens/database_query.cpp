// The handler through which list screens read the database: "database_query?q=select … from …". The reply is
// num_results, then each value under the name d<field>_<row>.

#include "db/query_text.h"
#include "gui/host/language.h"
#include "shell/requests/handlers.h"

namespace
{

// `column` is empty for a derived field, whose name begins with "_".
std::string queryValue(const DB::RowSet& rows, std::size_t row, const std::string& field,
                       std::optional<DB::Field> column)
{
    if (!column)
        return rows.GetStringByName(row, field);
    if (rows.IsNull(row, *column))
        return "-";
    if (field.find("position") != field.npos)
        return GUI::Language::positionRef(rows.GetInt(row, *column));
    return rows.GetString(row, *column);
}

FeReply answerQuery(const FeArgs& arguments)
{
    constexpr std::size_t kMostJoinedTables = 3;
    const char* const text = FEARGS_getString(arguments, "q");
    const DB::QueryText query = DB::ParseQuery(text ? text : "");
    if (query.rest)
        return "failed=1&at=" + std::string(*query.rest);
    if (query.joined.size() > kMostJoinedTables)
        return {};

    const DB::RowSet rows = DB::RunQuery(query);
    FeReply reply;
    FEREPLY_addInt(reply, "num_results", int(rows.Count()));
    if (rows.Count() == 0)
        return reply;
    std::vector<std::optional<DB::Field>> columns;
    for (const std::string& field : query.fields)
        columns.push_back(field.starts_with('_') ? std::nullopt : std::optional(rows.FieldIndex(field)));
    for (std::size_t row = 0; row < rows.Count(); ++row)
        for (std::size_t i = 0; i < columns.size(); ++i)
            FEREPLY_addIndexedString(reply, 'd' + std::to_string(i) + '_', int(row),
                                     queryValue(rows, row, query.fields[i], columns[i]));
    return reply;
}

const DataHandler kDatabaseQuery("database_query", answerQuery);

} // namespace
