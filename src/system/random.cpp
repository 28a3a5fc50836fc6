// Both generators work alike: a step adds to each word its lower neighbours, with carry, and the last word
// counts the steps. They differ in the width of a word.
#include "system/random.h"

void RandomWords::seed(std::uint32_t seed)
{
    for (std::size_t i = 0; i < words.size(); ++i)
        words[i] = kUnseeded[i] + seed;
}

// Counts one step in the last word; an overflow is carried to the word before it.
static void countStep(std::array<std::uint32_t, 6>& words, std::uint32_t mask)
{
    for (std::size_t i = words.size(); i-- > 0;)
        if ((words[i] = (words[i] + 1) & mask) != 0)
            break;
}

int Random16::next()
{
    std::uint32_t below = words[5], carry = 0;
    for (std::size_t i = 5; i-- > 0;)
    {
        const std::uint32_t sum = below + (words[i] + carry); // seeds use all 32 bits, so this may overflow
        words[i] = below = sum & 0xFFFF;
        carry = sum >> 16;
    }
    countStep(words, 0xFFFF);
    return int(words[0]);
}

std::uint32_t Random32::next()
{
    std::uint32_t below = words[5], carry = 0;
    for (std::size_t i = 5; i-- > 0;)
    {
        const std::uint32_t sum = words[i] + below + carry;
        carry = sum < words[i];
        words[i] = below = sum;
    }
    countStep(words, 0xFFFFFFFF);
    return words[0];
}

static Random32 generator;
static Random16 generator16;

std::uint32_t RAND_next()
{
    return generator.next();
}

void RAND_seed(std::uint32_t seed)
{
    generator.seed(seed);
}

int RAND_next16()
{
    return generator16.next();
}

void RAND_seed16(std::uint32_t seed)
{
    generator16.seed(seed);
}

void RAND_seed16(const std::array<std::uint32_t, 6>& words)
{
    generator16.words = words;
}

void RAND_addTo(StateHash& hash)
{
    hash.add(generator.words, generator16.words);
}
