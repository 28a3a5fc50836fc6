#include "platform/password_hash.h"

#include <crypt.h>
#include <cstdint>
#include <memory>

static std::string hashWith(const std::string& password, const std::string& setting)
{
    const auto work = std::make_unique<crypt_data>(); // 32 KB, too much for the stack of a small thread
    const char* const hash = crypt_rn(password.c_str(), setting.c_str(), work.get(), sizeof(crypt_data));
    return hash && *hash != '*' ? hash : "";
}

std::string PASSWORD_hash(const std::string& password, HashCost cost)
{
    constexpr unsigned long kUsualCost = 0, kLeastCost = 1; // 0 selects the system's default
    char setting[CRYPT_GENSALT_OUTPUT_SIZE];
    if (!crypt_gensalt_rn("$y$", cost == HashCost::testing ? kLeastCost : kUsualCost, nullptr, 0, setting,
                          sizeof setting)) // no random bytes are given, so the system takes its own
        return {};
    return hashWith(password, setting);
}

bool PASSWORD_matches(const std::string& password, const std::string& hash)
{
    const std::string again = hashWith(password, hash);
    if (again.empty() || again.size() != hash.size())
        return false;
    // Compares all bytes, so that the time doesn't reveal where the hashes differ.
    std::uint8_t difference = 0;
    for (std::size_t i = 0; i < again.size(); ++i)
        difference |= std::uint8_t(again[i] ^ hash[i]);
    return difference == 0;
}
