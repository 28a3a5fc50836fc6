/*
 * Builds a spoken line for an event by choosing a recording for each part of one of its templates.
 * Templates are tried in a weighted random order until one passes its tests and can be filled.
 * Filling first collects the variants that fit each part alone, then picks one for each: by a
 * search when a length limit or link words tie the parts together, otherwise by a draw that avoids
 * recent choices. Only a finished line writes to the bank's history, which conditions of later
 * lines read, so a failed template leaves no trace there.
 */
#include "snd/speech/line.h"

#include <algorithm>

// Draws a number below `count` that wasn't chosen lately for the same key. With a count of 6 the
// window is 3: a value is taken at once if at least 3 other choices followed its last one. If no
// draw gets that far, the one unused for longest wins.
int SpchRandom::belowWithMemory(int count, int key)
{
    constexpr int kMostDraws = 32, kMostRemembered = 10;
    constexpr std::size_t kMemory = 32;
    const int window = std::min(count / 2, kMostRemembered);
    // How many choices with this key were made after the value was last chosen.
    const auto choicesSince = [&](int value)
    {
        int choices = 0;
        for (const auto& [otherKey, other] : m_chosen)
            if (otherKey == key)
            {
                if (other == value)
                    return choices;
                ++choices;
            }
        return INT_MAX;
    };
    // Starting at -1 makes the first draw count even when the window is 0, as with a count of 1.
    int best = 0, longest = -1;
    for (int i = 0; i < kMostDraws && longest < window; ++i)
        if (const int value = below(count); choicesSince(value) > longest)
        {
            best = value;
            longest = choicesSince(value);
        }
    // All keys share these 32 places, so frequent draws for other keys shorten the memory of this
    // one.
    m_chosen.emplace_front(key, best);
    if (m_chosen.size() > kMemory)
        m_chosen.pop_back();
    return best;
}

void SpchPhrases::add(int handle, SpchPhrase phrase)
{
    // The ids must be read before the phrase is moved away. A later phrase with the same ids takes
    // over their entry.
    m_handles[{phrase.id, phrase.subId}] = handle;
    m_phrases.emplace(handle, std::move(phrase));
}

void SpchPhrases::remove(int handle)
{
    if (const SpchPhrase* phrase = get(handle))
    {
        // Comes first because `phrase` points into m_phrases and dangles once its entry is erased.
        m_handles.erase({phrase->id, phrase->subId});
        m_phrases.erase(handle);
    }
}

SpchPhrase* SpchPhrases::get(int handle)
{
    const auto found = m_phrases.find(handle);
    return found == m_phrases.end() ? nullptr : &found->second;
}

std::optional<int> SpchPhrases::find(int id, int subId) const
{
    const auto found = m_handles.find({id, subId});
    return found == m_handles.end() ? std::nullopt : std::optional(found->second);
}

void SpchPhrases::mark(std::uint32_t seed)
{
    for (auto& [handle, phrase] : m_phrases)
        phrase.mark(seed);
}

// Draws the templates by their weights; those without any come last.
std::vector<std::size_t> SpchLineBuilder::orderTemplates(const SpchEvent& event)
{
    // Holds the indexes not drawn yet; their order stays that of the event, since erase closes the
    // gap.
    std::vector<std::size_t> left(event.templates.size()), order;
    for (std::size_t i = 0; i < left.size(); ++i)
        left[i] = i;
    const auto weightOf = [&](std::size_t i) { return event.templates[i].weight; };
    while (!left.empty())
    {
        int sum = 0;
        for (const std::size_t i : left)
            sum += weightOf(i);
        std::size_t drawn = 0;
        // Steps through the weights until the value falls inside one. With weights 3 and 1, the
        // values 0 to 2 draw the first; 3 leaves 0 after the subtraction and draws the second. A
        // weight of 0 is stepped over while others remain; when the sum is 0, the first one left
        // is taken.
        if (sum > 0)
            for (int value = random.below(sum); value >= weightOf(left[drawn]); ++drawn)
                value -= weightOf(left[drawn]);
        order.push_back(left[drawn]);
        left.erase(left.begin() + std::ptrdiff_t(drawn));
    }
    return order;
}

// Returns nothing if no template can be used. Each template gets one attempt.
std::optional<SpchLine> SpchLineBuilder::build(const SpchEvent& event, const SpchRequest& request,
                                               const decltype(SpchHost::resolve)& resolve)
{
    std::uint8_t flags = 0;
    // The first argument entry sets bit 7, the second bit 6 and so on; flags has 8 bits, so
    // further entries are ignored. Without a hook, an argument counts as set when it isn't 0.
    for (std::size_t i = 0; i < event.arguments.size() && i < 8; ++i)
    {
        const std::uint32_t argument = std::uint32_t(request.argumentAt(event.arguments[i].argument));
        const bool isSet =
            resolve ? resolve(argument, event.arguments[i].code, request.phraseId) : argument != 0;
        flags |= std::uint8_t(isSet ? 0x80 >> i : 0);
    }
    // Entries for other templates pass, so a template without conditions always holds.
    const auto holds = [&](std::size_t index)
    {
        return std::ranges::all_of(event.conditions,
                                   [&](const SpchConditionEntry& entry) {
                                       return entry.templateIndex != int(index) ||
                                              request.argumentAt(entry.argument) >> entry.bit & 1;
                                   });
    };
    for (const std::size_t index : orderTemplates(event))
    {
        const SpchTemplate& shape = event.templates[index];
        // A chance of 100 always passes and one of 0 never does, as the draw lies in 0..99.
        if (random.below(100) >= shape.chance || (flags & shape.flagMask) != shape.flagValue || !holds(index))
            continue;
        if (std::optional<SpchLine> line = fill(shape, request))
            return line;
    }
    return std::nullopt;
}

// Checks what can be decided for one variant alone. Conditions and condition bytes are paired by
// position, and those without a partner are ignored.
bool SpchLineBuilder::fits(const SpchPart& part, const SpchVariant& variant, const SpchRequest& request) const
{
    for (std::size_t i = 0; i < part.conditions.size() && i < variant.values.size(); ++i)
    {
        const SpchCondition& condition = part.conditions[i];
        const int value = variant.values[i];
        // The shift is valid because readPhrase refuses values above 31.
        if (!(condition.allowed >> value & 1))
            return false;
        if (condition.code == std::uint8_t(SpchCode::read))
        {
            // Links from 128 up depend on the other parts' choices and are left to agrees.
            if (condition.link < kSpchFirstLinkWord &&
                (condition.link >= bank.history.size() || bank.history[condition.link] != value))
                return false;
        }
        else if (condition.code != std::uint8_t(SpchCode::none) &&
                 condition.code != std::uint8_t(SpchCode::write) &&
                 !(std::uint32_t(request.argumentAt(condition.code)) >> value & 1))
            return false;
    }
    return true;
}

std::optional<SpchLineBuilder::Choice> SpchLineBuilder::findCandidates(const SpchPart& part,
                                                                       const SpchRequest& request)
{
    // The argument has two uses: as a sub-id it selects the record, or as a row number it selects
    // the availability bits.
    const int argument = request.argumentAt(part.argument);
    const std::optional<int> handle =
        phrases.find(part.phrase, part.selection == SpchSelection::bySubId ? argument : 0);
    if (!handle)
        return std::nullopt;
    const SpchPhrase& phrase = *phrases.get(*handle);
    // From the limit up there is no row, so availability doesn't restrict the variants and `set`
    // becomes 0.
    const bool isBelowLimit = argument >= 0 && std::size_t(argument) < phrase.available.size();
    const std::vector<bool>* available =
        part.selection == SpchSelection::available && isBelowLimit ? &phrase.available[argument] : nullptr;
    // Points to the part inside the event, which must outlive the choice.
    Choice choice{&part, *handle, available ? argument : 0, {}};
    int oldest = -1;
    std::ptrdiff_t oldestUse = std::ptrdiff_t(phrase.recent.size());
    for (std::size_t i = 0; i < phrase.variants.size(); ++i)
    {
        const SpchVariant& variant = phrase.variants[i];
        if (!variant.marked || (available && !(*available)[i]) || !fits(part, variant, request))
            continue;
        // The oldest use stands first in `recent`, so the smallest position is the longest ago.
        // With {5, 2, 8} and fitting recordings 8 and 2, the variant of 2 is remembered.
        const auto used = std::ranges::find(phrase.recent, variant.recording);
        if (used == phrase.recent.end())
            choice.candidates.push_back(int(i));
        else if (used - phrase.recent.begin() < oldestUse)
        {
            oldestUse = used - phrase.recent.begin();
            oldest = int(i);
        }
    }
    // When every fitting recording was used lately, the one used longest ago serves as the only
    // candidate, so the ring never silences a part.
    if (choice.candidates.empty() && oldest >= 0)
        choice.candidates.push_back(oldest);
    return choice.candidates.empty() ? std::nullopt : std::optional(std::move(choice));
}

// Needs a candidate list that isn't empty, which findCandidates ensures by returning nothing
// instead.
const SpchVariant& SpchLineBuilder::chosenVariantOf(const Choice& choice) const
{
    return phrases.get(choice.handle)->variants[choice.candidates[choice.chosen]];
}

// Whether the line is short enough and its parts fit each other by the template's link words.
bool SpchLineBuilder::agrees(const SpchTemplate& shape, const std::vector<Choice>& choices)
{
    std::vector<std::uint32_t> words(std::size_t(shape.linkWords));
    std::uint64_t size = 0;
    // Visits the link words that the chosen variants touch with this code, and stops as soon as
    // visit returns false.
    const auto forEachLink = [&](SpchCode code, auto visit)
    {
        for (const Choice& choice : choices)
        {
            const SpchVariant& variant = chosenVariantOf(choice);
            for (std::size_t i = 0; i < choice.part->conditions.size() && i < variant.values.size(); ++i)
                if (const SpchCondition& condition = choice.part->conditions[i];
                    condition.code == std::uint8_t(code) && condition.link >= kSpchFirstLinkWord &&
                    !visit(std::size_t(condition.link - kSpchFirstLinkWord), variant.values[i]))
                    return false;
        }
        return true;
    };
    for (const Choice& choice : choices)
    {
        const SpchVariant& variant = chosenVariantOf(choice);
        size += variant.end - variant.start;
    }
    // A `longest` of 0 means no limit. At 3200 bytes per 100 ms, 48000 bytes come to 1500 ms; the
    // 64-bit sum leaves room for the multiplication.
    return (longest == 0 || size * 100 / std::uint64_t(bytesPer100ms) <= std::uint64_t(longest)) &&
           forEachLink(SpchCode::write,
                       [&](std::size_t word, int value)
                       {
                           if (word < words.size())
                               words[word] |= 1u << value;
                           return true;
                       }) &&
           forEachLink(SpchCode::read, [&](std::size_t word, int value)
                       { return word < words.size() && words[word] >> value & 1; });
}

// Tries the combinations of the candidates, the last part's changing fastest.
bool SpchLineBuilder::combine(const SpchTemplate& shape, std::vector<Choice>& choices)
{
    constexpr int kMostTries = 2000; // twelve parts have more combinations than can ever be tried
    // Shuffles each list evenly, because the search below takes the first combination that agrees;
    // without it, the same variants would win each time.
    for (Choice& choice : choices)
        for (std::size_t i = choice.candidates.size(); i > 1; --i)
            std::swap(choice.candidates[i - 1], choice.candidates[random.below(int(i))]);
    for (int tries = 0; tries < kMostTries; ++tries)
    {
        if (agrees(shape, choices))
            return true;
        // Counts like an odometer: lists of 2 and 3 go through (0,0), (0,1), (0,2), (1,0) and so
        // on. Reaching part 0 means that all wheels have wrapped and no combination is left.
        std::size_t part = choices.size();
        while (part > 0 && ++choices[part - 1].chosen == choices[part - 1].candidates.size())
            choices[--part].chosen = 0;
        if (part == 0)
            return false;
    }
    return false;
}

// Runs only once the choice is final. The line's own reads were tested in fits before this, so
// they saw the values of earlier lines. If two parts write the same byte, the later part's value
// stays.
void SpchLineBuilder::writeHistory(const std::vector<Choice>& choices)
{
    for (const Choice& choice : choices)
    {
        const SpchVariant& variant = chosenVariantOf(choice);
        for (std::size_t i = 0; i < choice.part->conditions.size() && i < variant.values.size(); ++i)
            if (const SpchCondition& condition = choice.part->conditions[i];
                condition.code == std::uint8_t(SpchCode::write) && condition.link < bank.history.size())
                bank.history[condition.link] = variant.values[i];
    }
}

std::optional<SpchLine> SpchLineBuilder::fill(const SpchTemplate& shape, const SpchRequest& request)
{
    std::vector<Choice> choices;
    for (const SpchPart& part : shape.parts)
    {
        std::optional<Choice> choice = findCandidates(part, request);
        // One part without candidates rules out the whole template.
        if (!choice)
            return std::nullopt;
        choices.push_back(std::move(*choice));
    }
    // Without a limit or link words, any combination agrees, so each part can be drawn on its own.
    // The phrase's handle is the key, so parts that use the same record share their memory.
    if (longest > 0 || shape.linkWords > 0)
    {
        if (!combine(shape, choices))
            return std::nullopt;
    }
    else
        for (Choice& choice : choices)
            choice.chosen = std::size_t(random.belowWithMemory(int(choice.candidates.size()), choice.handle));
    writeHistory(choices);
    // Names each recording by handle, variant index and set. The phrases' `recent` lists stay as
    // they are; SpchPhrase::use changes them.
    SpchLine line;
    for (const Choice& choice : choices)
        line.push_back({choice.handle, choice.candidates[choice.chosen], choice.set});
    return line;
}
