// What a shape file says about the scene's textures. A shape whose information attachment holds a layer text
// is a layer of a texture page; a page may also name rectangles within itself. `forge shape` writes both.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The name of a page, layer or sub-image: up to four characters, the first in the most significant byte.
using TextureCode = std::uint32_t;

constexpr TextureCode SGRTEX_code(std::string_view text)
{
    TextureCode code = 0;
    for (std::size_t i = 0; i < 4; ++i)
        code = code << 8 | (i < text.size() ? std::uint8_t(text[i]) : 0);
    return code;
}

struct TextureCodeText
{
    constexpr explicit TextureCodeText(TextureCode code)
        : characters{char(code >> 24), char(code >> 16), char(code >> 8), char(code)}
    {
    }
    const char* c_str() const { return characters.data(); }

    std::array<char, 5> characters;
};

enum class PageMode
{
    compose, // the layers are copied into a blank page, each at the position in its shape's header
    copy,    // the page is a copy of the layer
    inPlace  // the page is the layer's own shape, if its file stays loaded
};

// As text: "TXLY,page,mode,mips,width,height,value".
struct LayerDescription
{
    TextureCode page = 0;
    PageMode mode = PageMode::compose;
    bool mips = false;         // for a composed page
    int width = 0, height = 0; // of the page
    // Identifies the layer's content: pages whose layers have the same codes and values are shared. A layer
    // with the value 0 equals only itself.
    std::uint32_t value = 0;
};

// Returns nothing for any other text.
std::optional<LayerDescription> SGRTEX_parseLayerText(std::string_view text);
std::string SGRTEX_writeLayerText(const LayerDescription& layer);

// An entry of a page's sub-image table, in pixels.
struct SubImage
{
    TextureCode code = 0;
    std::uint32_t reserved = 0;
    std::int32_t x = 0, y = 0, width = 0, height = 0;
};
static_assert(sizeof(SubImage) == 24);
