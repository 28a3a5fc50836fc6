// forge voice: the commentator's voice, for speaker.cpp. It reads a line for each text, "MEAN DEVIATION
// STRETCH TEXT", and answers with the number of phonemes, the number of samples and the samples (16 bits, 16
// kHz).
//
// The voice draws from the C library's random numbers, so that each text gets the same ones, and several
// processes speak side by side. Only forge itself contains this file.

#include "forge/forge.h"
#include "forge/speech/speaker.h"

#include <flite/flite.h>
#include <iostream>

extern "C" cst_voice* register_cmu_us_awb(const char* folder);

namespace Forge
{

static int countPhonemes(const cst_utterance* utterance)
{
    int count = 0;
    for (const cst_item* item = relation_head(utt_relation(utterance, "Segment")); item;
         item = item_next(item))
        count += std::string_view(item_feat_string(item, "name")) != "pau";
    return count;
}

// Makes the voice know a word for each group of phonemes, and returns a text of these words.
static std::string defineWords(const cst_voice* voice, const std::string& text)
{
    static constexpr std::string_view kWord = "vornname"; // is in no dictionary
    cst_lexicon* const lexicon = val_lexicon(feat_val(voice->features, "lexicon"));
    delete_val(lexicon->lex_addenda);
    lexicon->lex_addenda = nullptr;
    std::string words;
    std::istringstream groups(text.substr(1));
    char letter = 'a';
    for (std::string phonemes; std::getline(groups, phonemes, kPhonemesFollow); ++letter)
    {
        const std::string word = std::string(kWord) + letter;
        lexicon->lex_addenda =
            cons_val(cst_lex_make_entry(lexicon, (word + " 0 : " + phonemes).c_str()), lexicon->lex_addenda);
        words += word + " ";
    }
    return words;
}

static int speakLines(std::span<const std::string>)
{
    flite_init();
    cst_voice* const voice = register_cmu_us_awb(nullptr);
    for (std::string line; std::getline(std::cin, line);)
    {
        std::istringstream words(line);
        float mean, deviation, stretch;
        std::string text;
        std::getline(words >> mean >> deviation >> stretch >> std::ws, text);
        if (text.starts_with(kPhonemesFollow))
            text = defineWords(voice, text);
        flite_feat_set_float(voice->features, "int_f0_target_mean", mean);
        flite_feat_set_float(voice->features, "int_f0_target_stddev", deviation);
        flite_feat_set_float(voice->features, "duration_stretch", stretch);
        std::srand(1);
        cst_utterance* const utterance = flite_synth_text(text.c_str(), voice);
        const cst_wave* const wave = utt_wave(utterance);
        const std::uint32_t head[] = {std::uint32_t(countPhonemes(utterance)),
                                      std::uint32_t(wave->num_samples)};
        std::cout.write(reinterpret_cast<const char*>(head), sizeof head);
        std::cout.write(reinterpret_cast<const char*>(wave->samples), wave->num_samples * 2l);
        std::cout.flush();
        delete_utterance(utterance);
    }
    return 0;
}

static const Format kVoice = {
    .name = "voice", .summary = "speaks the lines of its input; called by speech", .command = speakLines};
static const Registration kRegistered(kVoice);

} // namespace Forge
