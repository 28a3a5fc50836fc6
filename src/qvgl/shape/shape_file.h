// Shape files (.fsh), written by `forge shape`: a directory of four-character names, then the shapes, which
// are used in place. Every shape that comes from outside is validated here.
#pragma once

#include "qvgl/shape/shape.h"

#include <span>
#include <string_view>

struct [[gnu::packed]] ShapeFile
{
    struct [[gnu::packed]] Entry // `count` of them follow the header
    {
        char name[4];
        std::uint32_t offset; // from the file's start
    };
    char magic[4] = {'S', 'H', 'P', 'I'};
    std::uint32_t size = 0, count = 0;
    char id[4] = {};
};
static_assert(sizeof(ShapeFile) == 16 && sizeof(ShapeFile::Entry) == 8);

// Returns what is wrong with the shape at the start of these bytes, such as "is cut short", or an empty text
// if it is valid and lies within them.
std::string_view SHAPE_findFault(std::span<const std::byte> bytes);

// Returns null, with one message that names the source, for a damaged file.
ShapeFile* SHAPE_openFile(std::span<std::byte> image, std::string_view source);
ShapeFile* SHAPE_loadFile(std::string_view path); // the same from disk; freed with MEM_free

// These return an empty name or null if there is no such entry.
std::string_view SHAPE_getEntryName(const ShapeFile& file, std::size_t index);
SHAPE* SHAPE_getEntry(ShapeFile& file, std::size_t index);
SHAPE* SHAPE_findEntry(ShapeFile& file, std::string_view name);
