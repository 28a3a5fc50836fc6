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
    std::string sortField; // empty: the order of the tables
    RowSet::Order order = RowSet::Order::lowestFirst;
    // The part of the text from the first word that couldn't be parsed; nothing if all of it was parsed.
    std::optional<std::string_view> rest;
};
QueryText ParseQuery(std::string_view text);

RowSet RunQuery(const QueryText& query); // empty if the text couldn't be parsed

std::int32_t ToInt(std::string_view text); // the text's whole number; 0 if it is none

} // namespace DB
