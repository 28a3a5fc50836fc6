// The files of the speech library, version 3.15. All numbers are little-endian, except that a variant's start
// stands high byte first. tools/forge/speech writes these files; SpchBank and SpchPhrase read them.
//
// A bank holds the speech events of a channel. Offsets marked "words" count 4-byte words.
//
//     bank      0  u8    version, 3 and 15
//               8  u8    the two identifier bytes
//              16  u16   events
//              18  u16   history bytes, which parts of lines use to refer to earlier lines
//              20  u16   in mode 1: the longest line in milliseconds, and the lowest priority
//              24  u16   each event's offset from the bank, words
//
//     event     0  u16   number
//               2  u16   lifetime in clock units; 0 for ever
//               4  u16   priority
//               6  u8    templates
//               7  u8    argument entries (low four bits) and condition entries (high four bits)
//               8  u8    how often it may be played in a row; 0 for ever
//               9  u8    chance in percent
//              10  u8    SpchEventFlag
//              11  u8    arguments
//              12  u16   each template's offset from the event, words
//                        3-byte argument entries: {argument, code for the argument hook, 0}; each gives a
//                        flag, from bit 7 down, that templates test
//                        3-byte condition entries: {template, argument, bit that the argument must have}
//                        with the flag hasFollowUps: u8 count, then the events' numbers as u16
//
//     template  0  u8    weight: 4 to the power of the top three bits, times the low five
//               1  u8    chance in percent
//               2  u8    the flags that count, and the value that they must have
//               4  u8    4 * parts
//               5  u8    link words, by which the parts of one line refer to each other
//               8  u16   each part's offset from the template, words
//
//     part      0  u16   phrase record
//               2  u8    argument, from 1; 0 for none
//               3  u8    SpchSelection
//               4  u8    conditions
//               8        conditions of 8 bytes: u32 allowed values, u8 code, u8 link
//
// A condition restricts the variants of the phrase record by one of their condition bytes, which must be
// among the allowed values. Depending on its code, the value must also be the number of a bit that the
// request's argument of that number has; agree with a link; or be written to a link. A link below 128 is a
// history byte of the bank, any other a link word of the template.
//
//     phrase    0  u16   id, sub-id
//               4  u8    condition bytes a variant; +128 for partition bits
//               5  u8    variants
//               6  u8    places of the recent-use ring
//               7  u8    unit of all starts: 256 * (value + 1) bytes
//               8  u16   end of the last variant
//              10  u16   limit: argument values with availability bits and recordings of their own
//              12  u16   start of the first variant
//              14        each variant's condition bytes, and the start of the next
//                        aligned to 4: u32 allowed values for each condition byte
//                        with partition bits: u8 partitions, then a bit a variant
//                        the ring: u8 next place, then the places, 255 when empty
//                        the availability bits: a row of whole bytes for each argument value below the limit
//
// A recording that fits several values of a condition is entered once for each; these variants follow each
// other and have the same start.
#pragma once

#include <cstddef>
#include <cstdint>

inline constexpr std::uint8_t kSpchVersion[] = {3, 15};

enum class SpchEventFlag : std::uint8_t
{
    limitLength = 0x01, // in mode 1
    skipLow = 0x02,     // in mode 1: not if its priority is below the bank's lowest
    keep = 0x04,        // a later line does not replace it
    matchArguments = 0x08,
    hasFollowUps = 0x10, // the events to be played next, if any of them waits
    atOnce = 0x20
};

enum class SpchSelection : std::uint8_t
{
    byId = 0,
    bySubId = 1,  // the record whose sub-id is the argument
    available = 2 // the argument selects a row of the availability bits
};

enum class SpchCode : std::uint8_t
{
    none = 0, // 1 to 253: the request's argument of that number
    write = 254,
    read = 255
};

inline constexpr int kSpchMostParts = 12, kSpchFirstLinkWord = 128;
inline constexpr std::size_t kSpchBankHead = 24, kSpchEventHead = 12, kSpchTemplateHead = 8,
                             kSpchPartHead = 8, kSpchConditionSize = 8, kSpchPhraseHead = 14;
inline constexpr std::size_t kSpchUnit = 256; // bytes
