/*
 * Draws each character with equal chance from 56 letters and digits, which gives 16 characters
 * about 93 bits.
 */
#include "server/random_text.h"

#include <random>

std::string Server::randomText(std::size_t length)
{
    constexpr std::string_view kCharacters = "ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnpqrstuvwxyz23456789";
    std::random_device device; // reads the system's source of random numbers
    // Both bounds are included, hence the - 1.
    std::uniform_int_distribution<std::size_t> any(0, kCharacters.size() - 1);
    std::string text(length, ' ');
    for (char& c : text)
        c = kCharacters[any(device)];
    return text;
}
