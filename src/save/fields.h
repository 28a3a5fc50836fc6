// Writes and reads a record field by field, so that a saved file never depends on how a struct lies in
// memory. The record's fields are listed once, in a function that serves all three classes below:
//
//     template<class Fields>
//     void listFields(Fields& fields, Result& result)
//     {
//         fields.number("goals", result.goals, 0, 99);
//         fields.text("scorer", result.scorer, 40);
//     }
//
// number() takes any integer type, text() a string up to a length, bytes() a vector, block() bytes of fixed
// number, and flags() bytes that are 0 or 1.
#pragma once

#include "system/byte_reader.h"
#include "system/text.h"

#include <algorithm>
#include <concepts>
#include <limits>
#include <string>

class SaveWriter
{
public:
    template<std::integral Number>
    void number(std::string_view, Number& value, Number = {}, Number = {})
    {
        append(&value, sizeof value);
    }
    void text(std::string_view, WideString& value, std::size_t longest)
    {
        const auto length = std::uint16_t(std::min(value.size(), longest));
        append(&length, sizeof length);
        append(value.data(), length * sizeof(char16_t));
    }
    void text(std::string_view, std::string& value, std::size_t longest)
    {
        const auto length = std::uint32_t(std::min(value.size(), longest));
        append(&length, sizeof length);
        append(value.data(), length);
    }
    void bytes(std::string_view, std::vector<std::byte>& value)
    {
        const auto size = std::uint32_t(value.size());
        append(&size, sizeof size);
        append(value.data(), size);
    }
    void block(std::string_view, std::span<std::byte> value) { append(value.data(), value.size()); }
    void flags(std::string_view, std::span<std::uint8_t> value) { append(value.data(), value.size()); }

    std::vector<std::byte> take() { return std::move(m_bytes); }

private:
    void append(const void* data, std::size_t size)
    {
        const auto* const from = static_cast<const std::byte*>(data);
        m_bytes.insert(m_bytes.end(), from, from + size);
    }

    std::vector<std::byte> m_bytes;
};

// After the last field, isComplete() says whether all fields were there and within their ranges, with nothing
// behind them. Read into a fresh record, and use it only then.
class SaveReader
{
public:
    explicit SaveReader(std::span<const std::byte> content) : m_reader(content) {}

    template<std::integral Number>
    void number(std::string_view, Number& value, Number lowest = std::numeric_limits<Number>::min(),
                Number highest = std::numeric_limits<Number>::max())
    {
        value = m_reader.take<Number>();
        m_inRange &= value >= lowest && value <= highest;
    }
    void text(std::string_view, WideString& value, std::size_t longest)
    {
        const std::size_t length = m_reader.take<std::uint16_t>();
        const auto characters = m_reader.take<char16_t>(length);
        value.assign(characters.begin(), characters.end());
        m_inRange &= length <= longest;
    }
    void text(std::string_view, std::string& value, std::size_t longest)
    {
        const std::size_t length = m_reader.take<std::uint32_t>();
        const auto characters = m_reader.take<char>(length);
        value.assign(characters.begin(), characters.end());
        m_inRange &= length <= longest;
    }
    void bytes(std::string_view, std::vector<std::byte>& value)
    {
        value = m_reader.take<std::byte>(m_reader.take<std::uint32_t>());
    }
    void block(std::string_view, std::span<std::byte> value)
    {
        std::ranges::copy(m_reader.takeBytes(value.size()), value.begin());
    }
    void flags(std::string_view name, std::span<std::uint8_t> value)
    {
        for (std::uint8_t& flag : value)
            number(name, flag, std::uint8_t(0), std::uint8_t(1));
    }

    bool isComplete()
    {
        const bool allRead = m_reader.good() && m_inRange;
        return allRead && m_reader.takeBytes(1).empty();
    }

private:
    ByteReader m_reader;
    bool m_inRange = true;
};

// Prints a record for `lab save`, one line a field.
class SavePrinter
{
public:
    template<std::integral Number>
    void number(std::string_view name, Number& value, Number = {}, Number = {})
    {
        add(name, std::to_string(value));
    }
    void text(std::string_view name, WideString& value, std::size_t)
    {
        add(name, System::VornString::fromWide(value));
    }
    void text(std::string_view name, std::string& value, std::size_t) { add(name, value); }
    void bytes(std::string_view name, std::vector<std::byte>& value) { block(name, value); }
    void block(std::string_view name, std::span<std::byte> value)
    {
        add(name, std::to_string(value.size()) + " bytes");
    }
    void flags(std::string_view name, std::span<std::uint8_t> value)
    {
        add(name, std::to_string(std::ranges::count(value, 1)) + " of " + std::to_string(value.size()));
    }

    const std::string& result() const { return m_text; }

private:
    void add(std::string_view name, std::string_view value)
    {
        m_text.append("    ").append(name).append(" = ").append(value).append("\n");
    }

    std::string m_text;
};
