// Hashes of passwords, for services that keep them. A hash cannot be turned back, and is slow on purpose:
// about 70 ms, so that whoever steals a database can try few passwords. Any thread may call these.
#pragma once

#include <string>

enum class HashCost
{
    usual,
    testing // takes a twentieth of the time; for tests with many accounts
};

// Returns the hash, which names its method, cost and salt; empty if the system cannot make one.
std::string PASSWORD_hash(const std::string& password, HashCost cost = HashCost::usual);
bool PASSWORD_matches(const std::string& password, const std::string& hash);
