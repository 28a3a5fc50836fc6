// What the menus and the start of the program do with a link: connect, and agree with the other machines on
// all that a match depends on. Main thread only.
#pragma once

#include "comm/control.h"
#include "db/texts.h"

#include <cstddef>
#include <span>

// Connects to the address set with COMM_setRemoteAddress, or listens, and sets the link up. Returns false if
// nobody answers within 30 seconds.
bool FECOMM_connect();
// The same for links that have been connected already.
bool FECOMM_setUpLink();

// The machines' names, by their numbers, from the set-up of the link on.
inline std::array<CommName, kMachines> FECOMM_names{};

// The key under which a lobby has arranged this match; empty for all others. The set-up of the link compares
// it, so that a stranger who asks first doesn't take the opponent's place. Starting the link forgets it.
inline std::string FECOMM_matchKey;

// Returns whether this machine has called it with the same value as the host, or on the host, whether any
// guest has. A machine that hasn't ends its link and tells its player why, and the others go on without it.
// Also false if the link breaks meanwhile.
bool FECOMM_agree(std::string_view value, TextId otherwise);

// Copies one machine's block to the others. If the link breaks meanwhile, the block stays as it was, and
// false is returned. Without a link nothing happens, and true is returned.
enum class InfoSender
{
    host,
    guest // of two peers; in a client-server game it is the host all the same
};
bool FECOMM_exchangeInfo(std::vector<std::byte>& block, InfoSender sender = InfoSender::host);
// For values of fixed size.
template<class Value>
bool FECOMM_exchangeValue(Value& value, InfoSender sender = InfoSender::host)
{
    static_assert(std::is_integral_v<Value>);
    const auto bytes = std::as_bytes(std::span(&value, 1));
    std::vector<std::byte> block(bytes.begin(), bytes.end());
    if (!FECOMM_exchangeInfo(block, sender) || block.size() != sizeof value)
        return false;
    std::ranges::copy(block, std::as_writable_bytes(std::span(&value, 1)).begin());
    return true;
}
