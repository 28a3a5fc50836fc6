// What the service says to players, in their language.
#pragma once

#include <array>
#include <string_view>

namespace Server
{

struct Texts
{
    // For players without a keyboard: a pad's button says one of them. At most 29 bytes each.
    std::array<std::string_view, 10> quickMessages;
    std::string_view full, closing;
    std::string_view noNews; // in place of the owner's
};

// The language is that of the client's "LANG": "en", "de" and so on. English stands for those that are
// missing.
const Texts& textsFor(std::string_view language);

} // namespace Server
