#include "comm/service/pass_cipher.h"

namespace
{

constexpr std::uint8_t kEndMark = 127;
constexpr int kCharacters = 96; // 32 to 127

// The table of the usual CRC-32, whose polynomial is 0xEDB88320 with the lowest bit first.
constexpr auto kCrcTable = []
{
    std::array<std::uint32_t, 256> table{};
    for (std::uint32_t i = 0; i < table.size(); ++i)
    {
        std::uint32_t value = i;
        for (int bit = 0; bit < 8; ++bit)
            value = value >> 1 ^ (value & 1 ? 0xEDB88320 : 0);
        table[i] = value;
    }
    return table;
}();

std::uint32_t mix(std::uint32_t value, std::uint32_t with)
{
    return kCrcTable[(with ^ value) & 255] ^ value >> 8;
}

std::uint8_t nextKeyByte(PassCipherState& state)
{
    std::byte byte{};
    PassCipherStream(state, {&byte, 1});
    return std::uint8_t(byte);
}

// The source of the characters behind a text's end, which only have to be unpredictable.
PassCipherState& paddingState(std::span<const std::byte> key, int rounds)
{
    const auto bytes = [](std::string_view text) { return std::as_bytes(std::span(text)); };
    static PassCipherState state = [&]
    {
        PassCipherState first;
        PassCipherKey(first, bytes("kick-off at"), 10);
        return first;
    }();
    PassCipherKey(state, key, -rounds);
    PassCipherKey(state, bytes("half past 3."), -1);
    return state;
}

} // namespace

int PassCipherKey(PassCipherState& state, std::span<const std::byte> key, int rounds)
{
    if (rounds >= 0)
    {
        state = {};
        for (std::size_t i = 0; i < state.permutation.size(); ++i)
            state.permutation[i] = std::uint8_t(i);
    }
    if (key.empty())
        return 0;
    const int steps = std::abs(rounds) * 256;
    std::uint32_t running = 0;
    for (int n = 0; n < steps; ++n)
    {
        std::uint8_t& here = state.permutation[std::size_t(n) % 256];
        const std::uint32_t keyed = mix(running, std::uint32_t(key[std::size_t(n) % key.size()]));
        running = mix(keyed, here);
        std::swap(here, state.permutation[running & 255]);
    }
    return steps;
}

void PassCipherStream(PassCipherState& state, std::span<std::byte> buffer)
{
    for (std::byte& byte : buffer)
    {
        const std::uint8_t previous = state.permutation[state.index];
        std::uint8_t& here = state.permutation[++state.index];
        const std::uint8_t before = here;
        state.running = mix(state.running, previous);
        std::swap(here, state.permutation[state.running & 255]);
        byte ^= std::byte(state.permutation[std::uint8_t(before - here)]);
    }
}

bool PassCipherCanEncode(std::string_view text, std::size_t length)
{
    return text.size() <= length &&
           std::all_of(text.begin(), text.end(), [](char c) { return c >= 32 && c <= 126; });
}

std::string PassCipherEncode(std::string_view text, std::span<const std::byte> key, int rounds,
                             std::size_t length)
{
    PassCipherState state;
    PassCipherKey(state, key, rounds);
    PassCipherState& padding = paddingState(key, rounds);

    std::string enciphered;
    std::uint8_t character = 0, running = 0;
    for (std::size_t i = 0; i < length; ++i)
    {
        if (i <= text.size())
            character = i < text.size() ? std::uint8_t(text[i]) : 0;
        else
            character = std::uint8_t(((character ^ nextKeyByte(padding)) & 63) + 32);
        if (character < 32 || character > 126)
            character = kEndMark;
        running ^= nextKeyByte(state);
        enciphered += char(32 + (character - 32 + running % kCharacters) % kCharacters);
    }
    return enciphered;
}

std::string PassCipherDecode(std::string_view enciphered, std::span<const std::byte> key, int rounds)
{
    PassCipherState state;
    PassCipherKey(state, key, rounds);
    std::string text;
    std::uint8_t running = 0;
    for (const char c : enciphered)
    {
        running ^= nextKeyByte(state);
        const int place = std::clamp(c - 32, 0, kCharacters - 1); // what a stranger sends may lie outside
        const int character = 32 + (place + kCharacters - running % kCharacters) % kCharacters;
        if (character == kEndMark)
            break;
        text += char(character);
    }
    return text;
}
