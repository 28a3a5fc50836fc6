/*
 * Turns a layer's comma-separated text into a LayerDescription and back. The parser takes fields
 * off the front of one shrinking view, so its reads must stay in the order in which the writer
 * prints them.
 */
#include "render/format/texture_layer.h"

#include "system/number.h"

// Reads a number in decimal, in hexadecimal after "0x", or in octal after a leading zero.
static std::optional<std::uint32_t> readLayerValue(std::string_view text)
{
    if (text.starts_with("0x") || text.starts_with("0X"))
        return NUMBER_read<std::uint32_t>(text.substr(2), 16);
    // The signed 64-bit read covers the whole unsigned range, and the cast keeps the low 32 bits,
    // so -1 becomes 0xFFFFFFFF.
    const std::optional<std::int64_t> value = NUMBER_read<std::int64_t>(text, text.starts_with('0') ? 8 : 10);
    return value ? std::optional(std::uint32_t(*value)) : std::nullopt;
}

std::optional<LayerDescription> SGRTEX_parseLayerText(std::string_view text)
{
    text = text.substr(0, text.find('\0'));
    const auto nextField = [&]
    {
        const std::string_view field = text.substr(0, text.find(','));
        // The last field has no comma to skip, so the step is capped: "TXLY,ab" leaves "ab", then
        // nothing, and further fields come out empty.
        text.remove_prefix(std::min(field.size() + 1, text.size()));
        return field;
    };
    if (nextField() != "TXLY")
        return std::nullopt;
    const TextureCode page = SGRTEX_code(nextField());
    const auto mode = NUMBER_read<int>(nextField()), mips = NUMBER_read<int>(nextField());
    const auto width = NUMBER_read<int>(nextField()), height = NUMBER_read<int>(nextField());
    const auto value = readLayerValue(nextField());
    if (!mode || !mips || !width || !height || !value)
        return std::nullopt;
    // An unknown mode does not reject the text; the page is composed.
    const bool knownMode = *mode >= 0 && *mode <= int(PageMode::inPlace);
    return LayerDescription{
        page, knownMode ? PageMode(*mode) : PageMode::compose, *mips != 0, *width, *height, *value};
}

std::string SGRTEX_writeLayerText(const LayerDescription& layer)
{
    char text[80];
    std::snprintf(text, sizeof text, "TXLY,%s,%d,%d,%d,%d,0x%X", TextureCodeText(layer.page).c_str(),
                  int(layer.mode), int(layer.mips), layer.width, layer.height, layer.value);
    return text;
}
