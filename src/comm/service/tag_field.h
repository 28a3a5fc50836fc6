// The texts that the online services and their clients send each other: lines "TAG=value", each ended by a
// line feed. The functions find, put and remove such lines and convert their values.
//
// A text that is read is a string_view; one that is written lies in the caller's buffer, as in
//     char body[256] = "";
//     TagFieldPutString(body, "NAME", name);
// Tags consist of letters, digits and "_"; their case does not matter.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// What follows "TAG=", to the end of the line; nothing if there is no such line. Strings are still encoded.
using TagValue = std::optional<std::string_view>;

TagValue TagFieldFind(std::string_view body, std::string_view tag);

// Putting replaces the line that has the tag, or else adds one. All of these return the length of the line, 0
// if the same line is there already, or -1 if there is no room for it: the body is then unchanged. Without a
// tag
// (""), the body becomes the bare value.
//
// The line is written as it is given: it may not hold what a stranger has typed. A line that begins with "~"
// is always added.
int TagFieldPut(std::span<char> body, std::string_view line);
int TagFieldPutInt(std::span<char> body, std::string_view tag, std::int32_t value);
int TagFieldPutFlags(std::span<char> body, std::string_view tag, std::uint32_t bits); // bit 31 is lost
int TagFieldPutAddr(std::span<char> body, std::string_view tag, std::uint32_t host);
int TagFieldPutToken(std::span<char> body, std::string_view tag, std::uint32_t token); // four characters
// Any text; nothing (std::nullopt) removes the line.
int TagFieldPutString(std::span<char> body, std::string_view tag, TagValue text);
int TagFieldPutBinary(std::span<char> body, std::string_view tag, std::span<const std::byte> bytes);
// Makes a text unreadable to a casual eye. It keeps no secret: who has seen the key can read it.
int TagFieldPutScrambled(std::span<char> body, std::string_view tag, std::string_view key,
                         std::string_view text);
int TagFieldPutDate(std::span<char> body, std::string_view tag, std::uint32_t secondsSince1970); // 0 is now
// Puts the text's lines one after the other, up to one that begins with ":" or "=". Returns their number.
int TagFieldMerge(std::span<char> body, std::string_view lines);

// Removes the line. Returns 0, or -1 if there is none.
int TagFieldDelete(std::span<char> body, std::string_view tag);

// These convert the value that TagFieldFind() has found. The default stands for a value that is missing or
// malformed; a number without digits is 0.
std::int32_t TagFieldGetInt(TagValue value, std::int32_t defaultValue = 0);
std::uint32_t TagFieldGetFlags(TagValue value, std::uint32_t defaultValue = 0);
std::uint32_t TagFieldGetAddr(TagValue value, std::uint32_t defaultValue = 0);
std::uint32_t TagFieldGetToken(TagValue value, std::uint32_t defaultValue = 0);
// At most size - 1 bytes, cut between two UTF-8 characters.
std::string TagFieldGetString(TagValue value, std::size_t size, std::string_view defaultValue = {});
// The same for what people have written, without control characters: no line feed can feign another one's
// line.
std::string TagFieldGetLine(TagValue value, std::size_t size);
// One item, counted from 0, of a list that is joined by the separator.
std::string TagFieldGetItem(TagValue value, std::size_t size, std::string_view defaultValue, int index,
                            char separator);
// Returns the number of bytes written, or, without an output, the number that there are; -1 if the value
// isn't binary.
int TagFieldGetBinary(TagValue value, std::span<std::byte> output);
// The inverse of TagFieldPutScrambled().
std::string TagFieldGetScrambled(TagValue value, std::string_view key);
// Seconds since 1970, of a year up to 2099. A default of 0 stands for the current time.
std::uint32_t TagFieldGetDate(TagValue value, std::uint32_t defaultValue = 0);

// Unpacks hexadecimal numbers and strings, separated by commas, into a record. Its format is a row of items:
//     b w l     a number of 1, 2 or 4 bytes, low byte first
//     20s       a string in a field of 20 bytes, always terminated
//     3a        3 bytes are left as they are
//     *         repeats the item before it until the record is full
//     #name=    is skipped
// Returns the number of bytes from the record's start that have been dealt with.
int TagFieldGetStruct(TagValue value, std::span<std::byte> record, std::string_view format);

// Copies what fits before a terminating 0. Returns the number of characters copied.
int TagFieldCopy(std::span<char> output, std::string_view text);
