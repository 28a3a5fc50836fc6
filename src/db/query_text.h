// The query language, with which the menus and `lab db` read the database:
//
//     select FIELD… from TABLE [join|outerjoin TABLE…]
//         [where FIELD lt|gt|le|ge|eq|ne NUMBER [and …] [sortby|reversedsortby FIELD]]
#pragma once

#include "db/select.h"

namespace DB
{

struct QueryCondition
{
    std::string field;
    Comparison comparison;
    std::int32_t value;
};

struct QueryText
{
    std::vector<std::string> fields;
    std::string from;
    std::optional<Join> join;
    std::vector<std::string> joined;
    std::vector<QueryCondition> conditions;
    std::string sortField; // empty: as the tables stand
    RowSet::Order order = RowSet::Order::lowestFirst;
    // Where reading gave up, in the text that was read; nothing when all of it was understood.
    std::optional<std::string_view> rest;
};
QueryText ParseQuery(std::string_view text);

RowSet RunQuery(const QueryText& query); // empty when the text was not understood

std::int32_t ToInt(std::string_view text); // "-" and digits, else 0

} // namespace DB
