/*
 * Turns a spelt name into a string of phonemes in steps that have to run in this order. The
 * letters are looked up one after the other in a table, which gives a list of phonemes with vowel
 * and stress marks. Neighbouring sounds then change each other in that same list, which can drop,
 * merge or add vowels. A syllable is stressed after that, because counting from the end needs the
 * final number of vowels. Last, an unstressed "aa" at the end is weakened and the list is joined
 * into text.
 */
#include "forge/speech/pronunciation.h"

#include "forge/forge.h"

#include <algorithm>
#include <vector>

namespace Forge
{

namespace
{

struct Phoneme
{
    // Views a table entry or a literal, so it stays valid when phonemes are moved or erased.
    std::string_view name;
    bool isVowel = false;
    bool isStressed = false;
};

struct Spelling
{
    std::string_view letters, sound;
    bool isVowel = false;
};

// At each place the first that fits counts. "i" and "u" before a vowel are glides, unless they have an
// accent.
constexpr Spelling kSpellings[] = {
    {"ai", "ay", true}, {"ei", "ey", true}, {"oi", "oy", true}, {"au", "aw", true}, {"sh", "sh"},
    {"zh", "zh"},       {"ch", "ch"},       {"th", "th"},       {"a", "aa", true},  {"á", "aa", true},
    {"à", "aa", true},  {"â", "aa", true},  {"ã", "aa", true},  {"ä", "ae", true},  {"å", "ao", true},
    {"ă", "ah", true},  {"@", "ax", true},  {"e", "eh", true},  {"é", "ey", true},  {"è", "eh", true},
    {"ê", "eh", true},  {"ë", "eh", true},  {"æ", "eh", true},  {"i", "iy", true},  {"í", "iy", true},
    {"î", "iy", true},  {"ï", "iy", true},  {"ý", "iy", true},  {"y", "iy", true},  {"ı", "ih", true},
    {"o", "ow", true},  {"ó", "ow", true},  {"ô", "ow", true},  {"ò", "ow", true},  {"õ", "er", true},
    {"ö", "er", true},  {"ő", "er", true},  {"ø", "er", true},  {"u", "uw", true},  {"ú", "uw", true},
    {"û", "uw", true},  {"ů", "uw", true},  {"ü", "uw", true},  {"ű", "uw", true},  {"b", "b"},
    {"c", "k"},         {"d", "d"},         {"f", "f"},         {"g", "g"},         {"h", "hh"},
    {"j", "jh"},        {"k", "k"},         {"l", "l"},         {"m", "m"},         {"n", "n"},
    {"p", "p"},         {"q", "k"},         {"r", "r"},         {"s", "s"},         {"t", "t"},
    {"v", "v"},         {"w", "w"},         {"z", "z"},         {"ą", "ow", true},  {"ę", "eh", true},
    {"ě", "eh", true},  {"č", "ch"},        {"ć", "ch"},        {"ç", "s"},         {"ď", "d"},
    {"đ", "jh"},        {"ð", "dh"},        {"ł", "w"},         {"ń", "n"},         {"ñ", "n"},
    {"ň", "n"},         {"ř", "zh"},        {"š", "sh"},        {"ś", "sh"},        {"ş", "sh"},
    {"ș", "sh"},        {"ť", "t"},         {"þ", "th"},        {"ž", "zh"},        {"ż", "zh"},
    {"ź", "zh"}};

// Vowels that become another one together with an "iy" behind them.
struct Diphthong
{
    std::string_view first, whole;
};
constexpr Diphthong kDiphthongs[] = {{"aa", "ay"}, {"eh", "ey"}, {"ow", "oy"}};

bool isGlide(std::string_view letters)
{
    // An accented "í" fails this test and so stays a vowel of its own before another vowel.
    return letters == "i" || letters == "y" || letters == "u";
}

std::vector<Phoneme> readLetters(std::string_view word)
{
    std::vector<Phoneme> phonemes;
    std::string_view before; // the last letters, if they can be a glide
    while (!word.empty())
    {
        if (word[0] == '\'')
        {
            // The mark goes to the sound read last, and clearing `before` keeps that sound a
            // vowel: "maria" gives "m aa r y aa", while "mari'a" keeps its "iy" as the stressed
            // syllable. A mark at the very start has no sound to go to and is dropped.
            if (!phonemes.empty())
                phonemes.back().isStressed = true;
            word.remove_prefix(1);
            before = {};
            continue;
        }
        // The search runs from the top, so a pair such as "sh" must stand before "s" in the table.
        // An accented letter is several bytes long, hence the comparison of whole spellings.
        const auto* const spelling = std::ranges::find_if(kSpellings, [&](const Spelling& candidate)
                                                          { return word.starts_with(candidate.letters); });
        if (spelling == std::end(kSpellings))
            throw Error("no sound is known for \"" + std::string(word) + "\"");
        // In "ya" behind an "i" the "y" is the glide.
        if (spelling->isVowel && !before.empty() && spelling->letters != "y")
            phonemes.back() = {before == "u" ? "w" : "y"};
        // An entry that was turned into a glide above has lost its vowel mark and no longer counts
        // as a syllable.
        phonemes.push_back({spelling->sound, spelling->isVowel});
        before = isGlide(spelling->letters) ? spelling->letters : std::string_view();
        word.remove_prefix(spelling->letters.size());
    }
    return phonemes;
}

// What neighbouring sounds do to each other.
void adapt(std::vector<Phoneme>& phonemes)
{
    // A place beyond the end is no vowel, so the rules can look two sounds ahead.
    const auto isVowel = [&](std::size_t i) { return i < phonemes.size() && phonemes[i].isVowel; };
    // Nobody hears an "h" that no vowel follows, or a consonant twice.
    for (std::size_t i = phonemes.size(); i-- > 0;)
        if ((phonemes[i].name == "hh" && !isVowel(i + 1)) ||
            (i > 0 && !phonemes[i].isVowel && phonemes[i].name == phonemes[i - 1].name))
            phonemes.erase(phonemes.begin() + std::ptrdiff_t(i));
    // Goes from left to right, and each rule sees what was changed before it.
    for (std::size_t i = 0; i < phonemes.size(); ++i)
    {
        Phoneme& phoneme = phonemes[i];
        const std::string_view next = i + 1 < phonemes.size() ? phonemes[i + 1].name : "";
        // With no vowel on either side and no glide behind it, a consonant has to carry a syllable
        // itself.
        const bool isAlone = !isVowel(i + 1) && next != "y" && next != "w" && (i == 0 || !isVowel(i - 1)) &&
                             phonemes.size() > 1;
        if (!phoneme.isStressed && next == "iy" && !phonemes[i + 1].isStressed)
            if (const auto* const joined = std::ranges::find(kDiphthongs, phoneme.name, &Diphthong::first);
                joined != std::end(kDiphthongs))
            {
                // "may" is read as "m aa iy" and becomes "m ay" here. A stress mark on either
                // vowel keeps them apart.
                phoneme.name = joined->whole;
                phonemes.erase(phonemes.begin() + std::ptrdiff_t(i) + 1);
                // `next` still names the erased sound, so the rules below must not see it.
                continue;
            }
        // Has to come before the tests for "ng": "lang" then loses its "g", while "tanga" keeps it
        // because a vowel follows. "nkunku" begins with "ax ng k" for the same reason.
        if (phoneme.name == "n" && (next == "g" || next == "k"))
            phoneme.name = "ng";
        if (phoneme.name == "ng" && next == "g" && !isVowel(i + 2))
            phonemes.erase(phonemes.begin() + std::ptrdiff_t(i) + 1);
        else if (phoneme.name == "er" && next == "r" && !isVowel(i + 2))
            phonemes.erase(phonemes.begin() + std::ptrdiff_t(i) + 1);
        else if (phoneme.name == "r" && isAlone)
            phoneme = {"er", true}; // as in "Vrbanac"
        else if ((phoneme.name == "l" && isAlone && i > 0 && i + 1 < phonemes.size()) ||
                 (i == 0 && isAlone && (phoneme.name == "n" || phoneme.name == "m" || phoneme.name == "ng")))
            phonemes.insert(phonemes.begin() + std::ptrdiff_t(i++), {"ax", true}); // "Vltava", "Mbeki"
        else if (phoneme.name == "ow" && i + 2 < phonemes.size() && !isVowel(i + 1) &&
                 (next == "r" || !isVowel(i + 2)))
            phoneme.name = "ao";
    }
    // The size test leaves short words such as "de" alone and guards back() against an empty list.
    if (phonemes.size() > 2 && phonemes.back().name == "eh")
        phonemes.back().name = "ey"; // English words never end in the short sound
}

void stressSyllable(std::vector<Phoneme>& phonemes, Stress stress)
{
    // The "ax" that adapt() inserts bears no stress, so "vltava" has two vowels to choose from.
    std::vector<std::size_t> vowels;
    for (std::size_t i = 0; i < phonemes.size(); ++i)
        if (phonemes[i].isVowel && phonemes[i].name != "ax")
            vowels.push_back(i);
    if (vowels.empty() || std::ranges::any_of(phonemes, &Phoneme::isStressed))
        return;
    // A word with fewer vowels than asked for is stressed on its first: thirdLast with two vowels
    // takes vowels[2 - 2].
    const std::size_t fromEnd = stress == Stress::last         ? 1
                                : stress == Stress::secondLast ? 2
                                : stress == Stress::thirdLast  ? 3
                                                               : vowels.size();
    phonemes[vowels[vowels.size() - std::min(fromEnd, vowels.size())]].isStressed = true;
}

} // namespace

std::string phonemesOf(std::string_view word, Stress stress)
{
    std::vector<Phoneme> phonemes = readLetters(word);
    adapt(phonemes);
    stressSyllable(phonemes, stress);
    // Can be decided only once the stress is known. "costa" with Stress::secondLast ends up as "k
    // ao1 s t ax0". An empty word passes through all steps and gives an empty text.
    if (phonemes.size() > 2 && phonemes.back().name == "aa" && !phonemes.back().isStressed)
        phonemes.back().name = "ax";
    std::string text;
    for (const Phoneme& phoneme : phonemes)
        text += (text.empty() ? "" : " ") + std::string(phoneme.name) +
                (!phoneme.isVowel     ? ""
                 : phoneme.isStressed ? "1"
                                      : "0");
    return text;
}

} // namespace Forge
