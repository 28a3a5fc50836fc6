// Which rows are wanted, beyond equality of keys: DB::AndTest(DB::FieldIntGt("fatigue", 0), …). Fields are
// found by name over all joined tables, derived ones included.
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
        both,  // of the two tests behind it
        either //
    };
    struct Part
    {
        Kind kind;
        std::size_t size; // with the parts that belong to it
        std::string field;
        Comparison comparison;
        std::int32_t value;
    };
    static RowTest Join(Kind kind, const RowTest& a, const RowTest& b);

    std::vector<Part> m_parts;
};

RowTest AndTest(const RowTest& a, const RowTest& b); // b is only asked when a accepts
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

// The test for the tables of one query: its fields are looked up once.
class BoundRowTest
{
public:
    BoundRowTest(const RowTest& test, std::span<const Table* const> tables);

    // Whether the tables have all its fields. A missing one reads as the first column: who writes asks.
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
