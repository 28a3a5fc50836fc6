// A movie as it lies in its two images: NAME.kiv holds characters, timelines and scripts, NAME.const the
// values that the scripts push. `forge movie` writes these records; relocate.h turns the offsets in them into
// references, in place, and back. Characters name each other by their index in the movie's table.
#pragma once

#include "kiv/host/callbacks.h"
#include "kiv/image/actions.h"

class KivMemberTable;
struct KivMovie;

struct KivConstantHeader
{
    char signature[20];
    std::uint32_t movie; // in the movie image
    std::uint32_t valueCount;
    std::uint32_t values; // KivConstant, in this image
};

struct KivConstant
{
    std::uint32_t type;  // a KivType
    std::uint32_t value; // of a string: where its text is, in the constant image
};

// What happens to a clip or button, as bits.
namespace KivEvent
{
inline constexpr std::uint32_t kLoad = 0x1, kEnterFrame = 0x2, kUnload = 0x4, kMouseMove = 0x8,
                               kMouseDown = 0x10, kMouseUp = 0x20, kKeyDown = 0x40, kKeyUp = 0x80,
                               kData = 0x100, kPlaced = 0x200, kPress = 0x400, kRelease = 0x800,
                               kReleaseOutside = 0x1000, kRollOver = 0x2000, kRollOut = 0x4000,
                               kDragOver = 0x8000, kDragOut = 0x10000, kKeyPress = 0x20000, kAll = 0xFFFFFF;
} // namespace KivEvent

// How a button goes from one state to another, as bits of a condition. A key's code lies above them.
namespace KivTransition
{
inline constexpr std::uint32_t kRollOver = 0x1, kRollOut = 0x2, kPress = 0x4, kRelease = 0x8, kDragOut = 0x10,
                               kDragOver = 0x20, kReleaseOutside = 0x40, kKeyShift = 9, kHighestKey = 0x7F;
} // namespace KivTransition

namespace KivButtonState
{
inline constexpr std::uint32_t kNew = 0, kUp = 1, kOver = 2, kDown = 4, kHitTest = 8;
} // namespace KivButtonState

// Depths from here on are the scripts'; a timeline uses those below.
inline constexpr std::int32_t kKivScriptDepth = 0x4000;

// ---- Timelines

enum class KivRecordKind : std::uint32_t
{
    actions = 1,
    label,
    place,
    remove,
    background,
    sound,
    unusedActions = 8 // relocated, never run
};

struct KivFrameRecord
{
    KivRecordKind kind;

    template<class Record>
    const Record& as() const
    {
        return reinterpret_cast<const Record&>(*this);
    }
};

struct KivActionRecord
{
    KivRecordKind kind = KivRecordKind::actions;
    KivCode actions;
};

struct KivUnusedActionRecord
{
    KivRecordKind kind = KivRecordKind::unusedActions;
    std::uint32_t unused;
    KivCode actions;
};

struct KivLabelRecord
{
    KivRecordKind kind = KivRecordKind::label;
    KivText label;
};

// The depth to empty, the background's colour, or the index of a sound.
struct KivWordRecord
{
    KivRecordKind kind;
    std::int32_t word;
};

struct KivClipAction
{
    std::uint32_t events;
    std::uint32_t key; // for kKeyPress
    KivCode actions;
};
using KivClipActions = KivList<KivClipAction>;

struct KivPlaceRecord
{
    static constexpr std::uint32_t kMove = 0x01, kCharacter = 0x02, kMatrix = 0x04, kColour = 0x08,
                                   kName = 0x20, kClipActions = 0x80;

    KivRecordKind kind = KivRecordKind::place;
    std::uint32_t flags = 0;
    std::int32_t depth = 0;
    std::int32_t character = 0;
    KivMatrix matrix;
    std::uint32_t multiply = 0xFFFFFFFF, add = 0; // 0xAARRGGBB
    float ratio = 0;                              // of a morph
    KivText name;
    std::int32_t clipDepth = -1; // it masks what lies above it up to this depth
    Ref<KivClipActions> clipActions;
};

using KivFrame = KivList<Ref<KivFrameRecord>>;

struct KivFrameList
{
    KivList<KivFrame> frames;
    Ref<KivMemberTable> labels; // while it is relocated, if it has any: the index of each label's frame
};

// ---- Characters

enum class KivCharacterType : std::uint32_t
{
    shape = 1,
    editText,
    font,
    button,
    sprite,
    sound,
    bitmap,
    morph,
    movie,
    staticText
};

struct KivCharacter
{
    KivCharacterType type;
    Ref<KivMovie> movie = noMovie(); // while it is relocated: the one whose table its indices mean

    static Ref<KivMovie> noMovie() { return Ref<KivMovie>::fromOffset(0x9876543); }
    // Null when it is of another type.
    template<class Record>
    const Record* as() const
    {
        return type == Record::kType ? reinterpret_cast<const Record*>(this) : nullptr;
    }
};

// In the file a handle is the character's own index.
struct KivShapeRecord
{
    static constexpr auto kType = KivCharacterType::shape;
    KivCharacter head{kType};
    KivBounds bounds;
    KivHandle handle;
};

template<KivCharacterType kItsType>
struct KivHandleRecord
{
    static constexpr auto kType = kItsType;
    KivCharacter head{kType};
    KivHandle handle;
};
using KivSoundRecord = KivHandleRecord<KivCharacterType::sound>;
using KivBitmapRecord = KivHandleRecord<KivCharacterType::bitmap>;

struct KivEditTextRecord
{
    static constexpr auto kType = KivCharacterType::editText;
    KivCharacter head{kType};
    KivBounds bounds;
    std::int32_t font;
    KivAlignment alignment;
    std::uint32_t colour; // 0xAARRGGBB
    float size;
    std::uint32_t unused1, wordWrap, unused2;
    KivText text, variable;
};

struct KivFontRecord
{
    static constexpr auto kType = KivCharacterType::font;
    KivCharacter head{kType};
    KivText name;
    KivList<std::int32_t> glyphs; // shapes, for static text
};

struct KivButtonPart
{
    std::uint32_t states;
    std::int32_t character, layer;
    KivMatrix matrix;
    KivColourTransform colour;
};

struct KivButtonCondition
{
    std::uint32_t transitions;
    KivCode actions;

    std::uint32_t key() const { return transitions >> KivTransition::kKeyShift & KivTransition::kHighestKey; }
};

// 0 is none.
struct KivButtonSounds
{
    std::int32_t rollOut, rollOver, press, release;
};

using KivTriangle = std::array<std::int16_t, 3>;

struct KivButtonRecord
{
    static constexpr auto kType = KivCharacterType::button;
    KivCharacter head{kType};
    std::uint32_t unused1;
    KivBounds hitBounds;
    std::uint32_t triangleCount, unused2;
    Ref<KivPoint> vertices;
    Ref<KivTriangle> triangles;
    KivList<KivButtonPart> parts;
    KivList<KivButtonCondition> conditions;
    Ref<KivButtonSounds> sounds;
};

struct KivSpriteRecord
{
    static constexpr auto kType = KivCharacterType::sprite;
    KivCharacter head{kType};
    KivFrameList timeline;
};

struct KivMorphRecord
{
    static constexpr auto kType = KivCharacterType::morph;
    KivCharacter head{kType};
    std::int32_t from, to; // shapes
};

struct KivGlyph
{
    std::uint32_t glyph;  // in the font's list
    std::int32_t advance; // in twentieths of a pixel
};

struct KivGlyphRun
{
    KivColourTransform colour;
    std::int32_t font;
    float size, x, y;
    KivList<KivGlyph> glyphs;
};

struct KivStaticTextRecord
{
    static constexpr auto kType = KivCharacterType::staticText;
    KivCharacter head{kType};
    KivBounds bounds;
    KivMatrix matrix;
    KivList<KivGlyphRun> runs;
};

struct KivImport
{
    KivText movie, symbol;
    std::int32_t slot;
    Ref<KivLoadRequest> request; // held while the image is relocated
};

struct KivExport
{
    KivText symbol;
    std::int32_t character;
};

// The movie itself is its character 0.
struct KivMovie
{
    static constexpr auto kType = KivCharacterType::movie;
    KivCharacter head{kType};
    KivFrameList timeline;
    KivList<Ref<KivCharacter>> characters; // an import's slot is null until the movie is bound
    std::int32_t width, height;
    std::uint32_t frameDuration; // in milliseconds
    KivList<KivImport> imports;
    KivList<KivExport> exports;
    std::uint32_t unused;

    const KivCharacter* character(std::int32_t index) const { return characters.items[index].get(); }
    // Null when it is missing or of another type: an import can be anything.
    template<class Record>
    const Record* character(std::int32_t index) const
    {
        return character(index) ? character(index)->as<Record>() : nullptr;
    }
};

static_assert(sizeof(KivConstantHeader) == 32 && offsetof(KivConstantHeader, movie) == 20);
static_assert(sizeof(KivPlaceRecord) == 64 && offsetof(KivPlaceRecord, name) == 52);
static_assert(sizeof(KivShapeRecord) == 28 && sizeof(KivSoundRecord) == 12 && sizeof(KivFontRecord) == 20);
static_assert(sizeof(KivEditTextRecord) == 60 && offsetof(KivEditTextRecord, colour) == 32);
static_assert(sizeof(KivButtonRecord) == 64 && offsetof(KivButtonRecord, vertices) == 36);
static_assert(sizeof(KivButtonPart) == 68 && sizeof(KivClipAction) == 12 && sizeof(KivImport) == 16);
static_assert(sizeof(KivStaticTextRecord) == 56 && sizeof(KivGlyphRun) == 56);
static_assert(sizeof(KivMovie) == 60 && offsetof(KivMovie, frameDuration) == 36 &&
              offsetof(KivMovie, timeline) == offsetof(KivSpriteRecord, timeline));
