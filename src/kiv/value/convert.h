// Any value as an integer, a number or a text. Nothing is refused: what is no number is 0.
#pragma once

#include "kiv/value/value.h"

struct KivArray;

// The decimal number at the start of the text, behind any blanks.
std::int32_t KivTextToInteger(std::string_view text);
float KivTextToNumber(std::string_view text);
std::int32_t KivTruncate(float number); // towards 0; the nearest there is when it is too large

inline std::int32_t KivToInteger(KivValue& value)
{
    if (value.type == KivType::integer || value.type == KivType::boolean)
        return static_cast<KivScalar&>(value).bits;
    if (value.type == KivType::number)
        return KivTruncate(std::bit_cast<float>(static_cast<KivScalar&>(value).bits));
    return value.type == KivType::string ? KivTextToInteger(static_cast<KivStringValue&>(value).text) : 0;
}

inline float KivToNumber(KivValue& value)
{
    if (value.type == KivType::number)
        return std::bit_cast<float>(static_cast<KivScalar&>(value).bits);
    if (value.type == KivType::string)
        return KivTextToNumber(static_cast<KivStringValue&>(value).text);
    return float(KivToInteger(value));
}

KivString KivValueToString(KivValue& value);
// The value itself when it is a string.
inline KivStringPtr KivValueToText(KivValue& value)
{
    KivStringValue* string = value.as<KivStringValue>();
    return string ? string : new KivStringValue(KivValueToString(value));
}
KivStringPtr KivConcatValues(KivValue& a, KivValue& b);
KivString KivJoin(const KivArray& array, std::string_view separator);

// Takes a text that the host gave as its answer, and gives its memory back.
KivStringPtr KivTakeHostText(char* text);
