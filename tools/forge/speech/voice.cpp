// forge voice: the commentator's voice, for speaker.cpp. It reads a line for each text, "MEAN DEVIATION
// STRETCH TEXT", and answers with the number of phonemes, the number of samples and the samples (16 bits, 16
// kHz).
//
// The voice draws from the C library's random numbers, so that each text gets the same ones, and several
// processes speak side by side. Only forge itself contains this file.

#include "forge/forge.h"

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
