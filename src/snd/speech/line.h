// Chooses the recordings of one spoken line.
#pragma once

#include "snd/speech/speech.h"
#include "system/random.h"

#include <deque>
#include <map>

class SpchRandom
{
public:
    explicit SpchRandom(std::uint32_t seed) { m_random.seed(seed); }

    int below(int count) { return int(m_random.next() % std::uint32_t(count)); }
    // Avoids what was chosen lately with the same key.
    int belowWithMemory(int count, int key);

private:
    Random32 m_random;
    std::deque<std::pair<int, int>> m_chosen; // key and value, the latest in front
};

// The phrase records by handle, and by id and sub-id.
class SpchPhrases
{
public:
    void add(int handle, SpchPhrase phrase);
    void remove(int handle);
    SpchPhrase* get(int handle);
    std::optional<int> find(int id, int subId) const;
    void mark(std::uint32_t seed);

private:
    std::map<int, SpchPhrase> m_phrases;
    std::map<std::pair<int, int>, int> m_handles;
};

struct SpchFragment
{
    int handle = 0, variant = 0;
    int set = 0; // the argument value whose recordings are used
};
using SpchLine = std::vector<SpchFragment>;

struct SpchLineBuilder
{
    SpchPhrases& phrases;
    SpchBank& bank;
    SpchRandom& random;
    int bytesPer100ms;
    int longest; // milliseconds; 0 for any length

    // Nothing if no template of the event fits the request.
    std::optional<SpchLine> build(const SpchEvent& event, const SpchRequest& request,
                                  const decltype(SpchHost::resolve)& resolve);

private:
    struct Choice
    {
        const SpchPart* part;
        int handle, set;
        std::vector<int> candidates; // variants
        std::size_t chosen = 0;      // one of them
    };

    std::vector<std::size_t> orderTemplates(const SpchEvent& event);
    std::optional<SpchLine> fill(const SpchTemplate& shape, const SpchRequest& request);
    std::optional<Choice> findCandidates(const SpchPart& part, const SpchRequest& request);
    bool fits(const SpchPart& part, const SpchVariant& variant, const SpchRequest& request) const;
    const SpchVariant& chosenVariantOf(const Choice& choice) const;
    bool combine(const SpchTemplate& shape, std::vector<Choice>& choices);
    bool agrees(const SpchTemplate& shape, const std::vector<Choice>& choices);
    void writeHistory(const std::vector<Choice>& choices);
};
