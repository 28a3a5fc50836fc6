// Conditions on rows that a comparison of keys can't express, such as DB::AndTest(DB::FieldIntGt("fatigue",
// 0), …). Their fields may belong to any of the joined tables or be derived ones.
#pragma once

#include "db/row_set.h"

namespace DB
{

enum class Comparison
{
    equal,
    notEqual,
    less,
    lessOrEqual,
    greater,
    greaterOrEqual
};

class RowTest
{
public:
    RowTest() = default; // accepts every row
    RowTest(std::string_view field, Comparison comparison, std::int32_t value);

    friend RowTest AndTest(const RowTest& a, const RowTest& b);
    friend RowTest OrTest(const RowTest& a, const RowTest& b);
    friend class BoundRowTest;

private:
    enum class Kind
    {
        compare,
        both,  // the two conditions that follow in the list must hold
        either //
    };
    struct Part
    {
        Kind kind;
        std::size_t size; // number of list elements, including the conditions that belong to this one
        std::string field;
        Comparison comparison;
        std::int32_t value;
    };
    static RowTest Join(Kind kind, const RowTest& a, const RowTest& b);

    std::vector<Part> m_parts;
};

RowTest AndTest(const RowTest& a, const RowTest& b); // b is only evaluated if a holds
RowTest OrTest(const RowTest& a, const RowTest& b);
inline RowTest NewTrueTest()
{
    return {};
}
template<Comparison comparison>
RowTest CompareField(std::string_view field, std::int32_t value)
{
    return {field, comparison, value};
}
inline constexpr auto& FieldIntEq = CompareField<Comparison::equal>;
inline constexpr auto& FieldIntNe = CompareField<Comparison::notEqual>;
inline constexpr auto& FieldIntLt = CompareField<Comparison::less>;
inline constexpr auto& FieldIntLe = CompareField<Comparison::lessOrEqual>;
inline constexpr auto& FieldIntGt = CompareField<Comparison::greater>;
inline constexpr auto& FieldIntGe = CompareField<Comparison::greaterOrEqual>;

// A condition whose fields have been looked up in the tables of one query.
class BoundRowTest
{
public:
    BoundRowTest(const RowTest& test, std::span<const Table* const> tables);

    // Whether the tables have all of its fields. A missing field reads the first column, so code that changes
    // rows must ask this first.
    bool IsComplete() const { return m_complete; }
    bool Accepts(const std::uint32_t* rows) const { return m_parts.empty() || Accepts(m_parts.data(), rows); }

private:
    struct Part
    {
        RowTest::Kind kind;
        std::size_t size;
        FieldPlace place;
        Comparison comparison;
        std::int32_t value;
    };
    bool Accepts(const Part* part, const std::uint32_t* rows) const;

    std::span<const Table* const> m_tables;
    std::vector<Part> m_parts;
    bool m_complete = true;
};

} // namespace DB
