// A movie before it is laid out in its two images: the player's records, with vectors and strings where those
// have offsets. It has room for every kind of character, also for shapes, bitmaps and sounds.
#pragma once

#include "forge/movie/code.h"
#include "forge/shape/picture.h"
#include "kiv/image/mesh_file.h"
#include "kiv/image/records.h"

#include <functional>
#include <optional>

namespace Forge::Movie
{

struct ClipAction
{
    std::uint32_t events;
    Code code;
    std::uint32_t key = 0;
};

// An element that is placed on the stage. `record` needs no name, actions, or flags for these two: the writer
// adds them from `name` and `actions`.
struct Placing
{
    KivPlaceRecord record;
    std::string name;
    std::vector<ClipAction> actions;
};

struct FrameLabel
{
    std::string name;
};

using FrameRecord = std::variant<Code, FrameLabel, Placing, KivWordRecord>;
using Timeline = std::vector<std::vector<FrameRecord>>;

struct EditText
{
    KivEditTextRecord record;
    std::string text, variable;
};

struct Font
{
    std::string name;
    std::vector<std::int32_t> glyphs;
};

struct Button
{
    struct Condition
    {
        std::uint32_t transitions;
        Code code;
    };

    std::vector<KivButtonPart> parts;
    std::vector<Condition> conditions;
    std::vector<KivPoint> vertices; // where a shape is the part to hit
    std::vector<KivTriangle> triangles;
    std::optional<KivButtonSounds> sounds;
};

struct StaticText
{
    struct Run
    {
        KivGlyphRun record;
        std::vector<KivGlyph> glyphs;
    };

    KivStaticTextRecord record;
    std::vector<Run> runs;
};

struct Imported
{
    std::string movie, symbol;
};

using Character = std::variant<Timeline, EditText, Font, Button, StaticText, Imported, KivShapeRecord,
                               KivSoundRecord, KivBitmapRecord, KivMorphRecord>;

struct Mesh
{
    KivMeshHead head;
    std::vector<KivMeshVertex> vertices;
    std::vector<std::uint32_t> indices;
};

// Returns the picture in a file that a movie names, or nothing if it cannot be read.
using PictureReader = std::function<std::optional<Picture>(const std::string& file)>;

struct Parts
{
    std::int32_t width = 640, height = 480;
    std::uint32_t frameDuration = 16;
    Timeline timeline;
    std::vector<Character> characters; // from index 1 on: 0 is the movie itself
    std::vector<std::pair<std::string, std::int32_t>> exports;
    std::vector<Mesh> meshes;
    std::vector<std::pair<std::int32_t, Picture>> bitmaps; // with their characters

    std::int32_t add(Character character)
    {
        characters.push_back(std::move(character));
        return std::int32_t(characters.size());
    }
};

struct Images
{
    std::vector<std::byte> movie, constants;
};
Images writeImages(const Parts& parts);

} // namespace Forge::Movie
