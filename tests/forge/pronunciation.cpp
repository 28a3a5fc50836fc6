/*
 * Turns spelt names into phonemes and compares the whole result. A table gives word, wanted stress
 * and phonemes; a word without letters must be refused with an error.
 */
#include "forge/speech/pronunciation.h"

#include "forge/forge.h"

#include <gtest/gtest.h>

using Forge::Stress;

TEST(Pronunciation, SpeaksWordsAsTheyAreSpelt)
{
    // The digit after a vowel is 1 where the stress lies and 0 elsewhere. In "vrbanats" the r
    // counts as a vowel, er, so the word has three syllables and the third from the end is the
    // first.
    const struct
    {
        const char* word;
        Stress stress;
        const char* phonemes;
    } cases[] = {
        {"kotsurenko", Stress::secondLast, "k ao0 t s uw0 r eh1 ng k ow0"},
        {"fındıkçı", Stress::last, "f ih0 n d ih0 k s ih1"},
        {"santibanye's", Stress::first, "s aa0 n t iy0 b aa0 n y eh1 s"}, // a mark overrules the stress
        {"vrbanats", Stress::thirdLast, "v er1 b aa0 n aa0 t s"},
        {"ndunguli", Stress::secondLast, "ax0 n d uw0 ng g uw1 l iy0"},
        {"byörkblad", Stress::first, "b y er1 k b l aa0 d"},
        {"noh", Stress::first, "n ow1"}};
    for (const auto& [word, stress, phonemes] : cases)
        EXPECT_EQ(Forge::phonemesOf(word, stress), phonemes) << word;
    EXPECT_THROW(Forge::phonemesOf("12", Stress::first), Forge::Error);
}
