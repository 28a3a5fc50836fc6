// All that the movie player asks of the world: memory, files, the game's data and commands, drawing, sound.
// The host fills KivHost before KivInitialize. Only `alloc` and `free` must be set; the rest does nothing
// until it is.
#pragma once

#include "kiv/image/geometry.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

struct KivLoadRequest;

// The host's number for a shape, bitmap or sound. It lies in the movie's image: 32 bits.
using KivHandle = std::uint32_t;

enum class KivMaskMode
{
    pop = -1,
    none = 0,
    push = 1
};

enum class KivAlignment : std::int32_t
{
    left,
    right,
    centre
};

struct KivTextRequest
{
    std::string_view font;
    KivBounds bounds;
    KivAlignment alignment;
    bool wordWrap;
    std::uint32_t colour; // 0xAARRGGBB
    float size;
    int scroll;
    std::string_view text;
};

struct KivHostCallbacks
{
    // Out of the memory region, since images refer to it; aligned to 8 when the size is a multiple of 8.
    void* (*alloc)(std::size_t size) = nullptr;
    void (*free)(void* memory) = nullptr;
    void (*freeSized)(void* memory, std::size_t size) = nullptr; // not set: `free` serves
    void (*assertFailed)(const char* message, const char* file, int line) = [](auto...) {};
    void (*setBackgroundColour)(std::uint32_t colour) = [](auto...) {};
    void (*debugPrint)(const char* format, ...) = printNothing;
    void (*recordInput)(const void* record, std::size_t size) = [](auto...) {};
    void (*recordFrame)(std::string_view file) = [](auto...) {};

    // The host takes over one reference to the request and answers with KivLoadMovie, at once or later. The
    // images stay where they are until `unloadMovieFiles`.
    void (*loadFile)(std::string_view movie, KivLoadRequest* request) = loadNothing;
    void (*unloadMovieFiles)(void* hostData) = [](auto...) {};
    void (*movieRelocated)(std::span<const std::byte> constants) = [](auto...) {};

    // Answers are texts out of `alloc`, ended by a 0, or null. The player gives them to `free`.
    void (*fsCommand)(std::string_view command, std::string_view argument) = [](auto...) {};
    char* (*loadVariables)(std::string_view source) = [](auto...) -> char* { return nullptr; };
    void (*setExternVariable)(std::string_view name, std::string_view value) = [](auto...) {};
    char* (*getExternVariable)(std::string_view name) = [](auto...) -> char* { return nullptr; };

    // A text that the host could not make (null) is neither drawn nor released.
    void* (*createText)(const KivTextRequest& request, int& lines) = [](auto&, int&) -> void*
    { return nullptr; };
    void (*releaseText)(void* text) = [](auto...) {};
    void (*drawText)(void* text) = [](auto...) {};

    KivHandle (*resolveSound)(void* hostData, int character) = [](auto...) { return KivHandle(); };
    void (*releaseSound)(KivHandle sound) = [](auto...) {};
    void (*playSound)(KivHandle sound) = [](auto...) {};
    void (*playSoundById)(void* hostData, int negatedId) = [](auto...) {};

    KivHandle (*resolveBitmap)(void* hostData, int character) = [](auto...) { return KivHandle(); };
    void (*releaseBitmap)(KivHandle bitmap) = [](auto...) {};
    void (*bindBitmap)(void* hostData, int character, KivHandle bitmap) = [](auto...) {};
    KivHandle (*resolveShape)(void* hostData, int character) = [](auto...) { return KivHandle(); };
    void (*releaseShape)(KivHandle shape) = [](auto...) {};

    void (*setMatrix)(const KivMatrix& matrix) = [](auto&) {};
    void (*setColourTransform)(const KivColourTransform& colour) = [](auto&) {};
    void (*drawShape)(KivHandle shape, KivMaskMode mode) = [](auto...) {};
    // A clip with a member "_type" is the host's to draw. The bounds are those of what it holds, under the
    // matrix that was set last.
    void (*customControl)(std::string_view type, std::string_view target,
                          const KivBounds& bounds) = [](auto, auto, auto&) {};

private:
    static void printNothing(const char*, ...) {}
    static void loadNothing(std::string_view, KivLoadRequest* request);
};

extern KivHostCallbacks KivHost;
