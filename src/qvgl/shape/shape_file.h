// Files of shapes (.fsh): a directory of names with four letters, then the shapes, which are used where they
// lie. `forge shape` writes them. This is the door for every shape that comes from outside.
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

// What is wrong with the shape that begins these bytes, as in "is cut short"; empty when it is sound and lies
// within them.
std::string_view SHAPE_findFault(std::span<const std::byte> bytes);

// Null, with one message that names the source, for a damaged file.
ShapeFile* SHAPE_openFile(std::span<std::byte> image, std::string_view source);
ShapeFile* SHAPE_loadFile(std::string_view path); // the same from disk; freed with MEM_free

// Empty or null where there is no such entry.
std::string_view SHAPE_getEntryName(const ShapeFile& file, std::size_t index);
SHAPE* SHAPE_getEntry(ShapeFile& file, std::size_t index);
SHAPE* SHAPE_findEntry(ShapeFile& file, std::string_view name);
