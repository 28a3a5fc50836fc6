/*
 * Recognises weak adapters by words in their description and combines the result with the device's
 * capabilities. The description is lowered once and tried against the pattern table from the top,
 * and the first row that matches decides all quirks. Rows are not merged, so a new row's position
 * matters as much as its words.
 */
#include "render/frame/adapter.h"

#include "system/text.h"

#include <ranges>

namespace
{

// Quirks that a preset does not name stay false.
constexpr AdapterQuirks kSlowAdapter = {.noTripleBuffering = true, .lowEnd = true};
constexpr AdapterQuirks kSmallAdapter = {.noTripleBuffering = true, .lowEnd = true, .halfSizeTextures = true};
constexpr AdapterQuirks kWeakestAdapter = {true, true, true, true};

// A pattern matches if all its comma-separated words occur in the description. The strictest come first.
constexpr std::pair<std::string_view, AdapterQuirks> kAdapterPatterns[] = {
    {"rage,fury", kWeakestAdapter}, {"rage,pro", kWeakestAdapter},   {"xpert128", kWeakestAdapter},
    {"xpert 128", kWeakestAdapter}, {"xpert,2000", kWeakestAdapter}, {"voodoo", kSmallAdapter},
    {"intel,810", kSmallAdapter},   {"sis,315", kSmallAdapter},      {"viper", kSmallAdapter},
    {"velocity", kSmallAdapter},    {"intel,865", kSlowAdapter},     {"kyro", kSlowAdapter},
    {"3d,prophet", kSlowAdapter},   {"parhelia", kSlowAdapter},      {"matrox,g400", kSlowAdapter},
    {"matrox,g450", kSlowAdapter},  {"matrox,g550", kSlowAdapter},   {"radeon,7500", kSlowAdapter},
    {"radeon,7200", kSlowAdapter},  {"radeon,7000", kSlowAdapter},   {"radeon ve", kSlowAdapter},
    {"riva,tnt", kSlowAdapter}};

} // namespace

AdapterQuirks SGR_findAdapterQuirks(std::string_view description)
{
    std::string lowered(description);
    std::ranges::transform(lowered, lowered.begin(), System::lowerCase);
    // A word also matches inside a longer one, so 810 is found in 1810. The patterns must be in
    // lower case, as the description is.
    const auto occurs = [&](const auto& word)
    { return lowered.find(std::string_view(word.begin(), word.end())) != std::string::npos; };
    // Only commas split a pattern: a space belongs to its word and must occur in the description
    // too.
    for (const auto& [pattern, quirks] : kAdapterPatterns)
        if (std::ranges::all_of(std::views::split(pattern, ','), occurs))
            return quirks;
    // An adapter that no row matches has no limits.
    return {};
}

AdapterInfo SGR_describeAdapter(const QVGL::DeviceCaps& caps, std::size_t videoBytes)
{
    const auto accepts = [&](GpuFormat format)
    { return std::ranges::count(caps.textureFormats, format) > 0; };
    // The shift rounds down to whole megabytes: 134217728 bytes give 128, and less than 1048576
    // gives 0.
    return {.quirks = SGR_findAdapterQuirks(caps.description),
            .programmable = caps.abilities.vertexShader && caps.abilities.pixelShader,
            .compressedTextures = accepts(GpuFormat::dxt1),
            .trueColourTextures = accepts(GpuFormat::a8r8g8b8),
            .videoMegabytes = int(videoBytes >> 20)};
}
