// The form in which a client sends its password to the lobby: printable characters of a fixed number, which
// look different at every log-in. The key has come over the same connection, so this form hides nothing from
// who can read along: the stream's encryption does (platform/tls.h).
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct PassCipherState
{
    std::array<std::uint8_t, 256> permutation{};
    std::uint8_t index = 0;
    std::uint32_t running = 0;
};

// With a negative number of rounds, the key is mixed into the state that there is. Returns the number of
// steps taken.
int PassCipherKey(PassCipherState& state, std::span<const std::byte> key, int rounds);
// Combines the buffer with the next bytes of the key stream; a second time with the same state, it comes
// back.
void PassCipherStream(PassCipherState& state, std::span<std::byte> buffer);

constexpr std::size_t kPasswordLength = 30; // of the longest password, and of every enciphered one
constexpr int kPasswordRounds = 16;

// Returns whether the text can be deciphered again: it must consist of ASCII 32 to 126, and must not be
// longer than `length`.
bool PassCipherCanEncode(std::string_view text, std::size_t length = kPasswordLength);

// Writes so many characters from 32 to 127. Not for two threads at once.
std::string PassCipherEncode(std::string_view text, std::span<const std::byte> key,
                             int rounds = kPasswordRounds, std::size_t length = kPasswordLength);
std::string PassCipherDecode(std::string_view enciphered, std::span<const std::byte> key,
                             int rounds = kPasswordRounds);
