#include "match/core/hash.h"

#include "match/core/match.h"
#include "system/random.h"

std::uint64_t MATCH_hash()
{
    StateHash hash;
    hash.add(match());
    RAND_addTo(hash);
    return hash.result();
}
