// The scene's textures. A texture set is built from shape files: each shape is a layer of a page
// (texture_layer.h), and each page becomes one texture, which is found by its code. Pages with the same
// layers are shared between sets. The scene manager builds and updates the sets; render modules look textures
// up.
#pragma once

#include "qvgl/state/tar.h"
#include "render/format/texture_layer.h"
#include "render/frame/screen_quads.h"
#include "render/scene/loaded_file.h"

#include <deque>

namespace SGRTEX
{

// Updating a set may replace its textures. Models and draw arrays follow by themselves, but a module that
// keeps a texture of such a set must look it up again.
struct Texture
{
    struct Layer
    {
        TextureCode code;
        std::uint32_t value;
    };

    TextureCode code = 0;
    SHAPE* shape = nullptr;    // null while the record is not in use
    std::vector<Layer> layers; // by descending code
    int references = 0;        // the number of sets that hold it

    OwnedShape pooledShape;          // the shape, unless that lies in a file
    std::shared_ptr<std::byte> file; // otherwise, that file
    std::optional<QVGL::TAR> record; // keeps the page on the device, so that swapping to it uploads nothing
};

struct TextureSet
{
    std::string name; // up to three characters
    std::vector<Texture*> textures;
};

struct TextureFile
{
    SGSM::LoadedFile file;
    bool mayBeKept = false; // whether pages may use its shapes in place, and so keep it loaded
};

} // namespace SGRTEX

// Damaged files and layers are reported and left out. The set lives until the renderer deletes its objects.
SGRTEX::TextureSet& SGRTEX_createTextureSet(std::string_view name,
                                            std::span<const SGRTEX::TextureFile> files);
// Rebuilds the pages that these files have layers of. A composed page keeps the layers that are not replaced.
void SGRTEX_updateTextureSet(SGRTEX::TextureSet& set, std::span<const SGRTEX::TextureFile> files);

inline constexpr TextureCode kTextTextureCode = SGRTEX_code("font");
// Adds a transparent texture of four bits a channel with that code, for drawing text into. Returns null
// if there is no room.
SGRTEX::Texture* SGRTEX_createTextTexture(SGRTEX::TextureSet& set, int width, int height, bool mips);

// Both return null if the set has no such texture, and the second also prints a warning.
SGRTEX::Texture* SGRTEX_findTexture(const SGRTEX::TextureSet& set, TextureCode code);
SGRTEX::Texture* SGRTEX_getTexture(const SGRTEX::TextureSet& set, TextureCode code);

struct TextureSize
{
    int width, height;
};
TextureSize SGRTEX_getTextureSize(const SGRTEX::Texture& texture);
// Returns nothing, with a warning, if the page has no such sub-image.
std::optional<SubImage> SGRTEX_getSubImage(const SGRTEX::Texture& texture, TextureCode code);

// Fills the shape's mip levels from its top level.
void SGRTEX_generateMips(SHAPE& shape);
// Sends the page to the device again, after its pixels were changed.
void SGRTEX_touchTexture(SGRTEX::Texture& texture);

// Conversions for adapters that lack a format. The renderer sets them at its start.
void SGRTEX_setDecompressDXT(bool on);
void SGRTEX_setConvert32To4444(bool on);

// The pool is the memory of all pages that do not lie in a file. It grows as it is needed.
std::size_t SGRTEX_getPoolSize(); // bytes
const std::deque<SGRTEX::Texture>& SGRTEX_getTextures();
const std::deque<SGRTEX::TextureSet>& SGRTEX_getTextureSets();

// Immediate drawing with scene textures. Null switches texturing off.
void SGR_setSceneTexture(const SGRTEX::Texture* texture);
void RMSCREENFX_drawTexturedQuad(ScreenRect rect, std::uint32_t colour, const SGRTEX::Texture* texture);
// Returns the texture coordinates of a sub-image's corners, or of the whole page if it has no such sub-image.
QuadCorners<TexCoord> RMSCREENFX_getTextureUVRect(const SGRTEX::Texture& texture, TextureCode subImage);
