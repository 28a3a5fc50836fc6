// The callbacks through which the movie player gets memory, files and game data, sends commands, draws and
// plays sounds. The host fills KivHost before KivInitialize. Only `alloc` and `free` are required; the others
// do nothing by default.
#pragma once

#include "kiv/image/geometry.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

struct KivLoadRequest;

// The host's identifier of a shape, bitmap or sound. It has 32 bits because it is stored in the movie's
// image.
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
    // Must allocate from the memory region, because images hold 32-bit references to these blocks. A block
    // whose size is a multiple of 8 must be aligned to 8.
    void* (*alloc)(std::size_t size) = nullptr;
    void (*free)(void* memory) = nullptr;
    void (*freeSized)(void* memory, std::size_t size) = nullptr; // optional: `free` is used if this is null
    void (*assertFailed)(const char* message, const char* file, int line) = [](auto...) {};
    void (*setBackgroundColour)(std::uint32_t colour) = [](auto...) {};
    void (*debugPrint)(const char* format, ...) = printNothing;
    void (*recordInput)(const void* record, std::size_t size) = [](auto...) {};
    void (*recordFrame)(std::string_view file) = [](auto...) {};

    // Asks for a movie's files. The host receives one reference to the request and answers with KivLoadMovie,
    // at once or later. It must keep the images in place until `unloadMovieFiles` is called.
    void (*loadFile)(std::string_view movie, KivLoadRequest* request) = loadNothing;
    void (*unloadMovieFiles)(void* hostData) = [](auto...) {};
    void (*movieRelocated)(std::span<const std::byte> constants) = [](auto...) {};

    // Requests from scripts. A reply is null or a null-terminated text from `alloc`, which the player frees.
    void (*fsCommand)(std::string_view command, std::string_view argument) = [](auto...) {};
    char* (*loadVariables)(std::string_view source) = [](auto...) -> char* { return nullptr; };
    void (*setExternVariable)(std::string_view name, std::string_view value) = [](auto...) {};
    char* (*getExternVariable)(std::string_view name) = [](auto...) -> char* { return nullptr; };

    // Lays out a text and reports its number of lines. If the host returns null, the text is neither drawn
    // nor released.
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
    // Draws a clip that has a member "_type". The bounds are those of the clip's contents, in the coordinates
    // of the last setMatrix call.
    void (*customControl)(std::string_view type, std::string_view target,
                          const KivBounds& bounds) = [](auto, auto, auto&) {};

private:
    static void printNothing(const char*, ...) {}
    static void loadNothing(std::string_view, KivLoadRequest* request);
};

extern KivHostCallbacks KivHost;
