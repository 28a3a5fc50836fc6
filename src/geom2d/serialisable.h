// How the shapes of the plane and their parts are saved: each object is a record of its numbers in a fixed
// order, little-endian, without a header or padding.
#pragma once

#include <cstddef>
#include <initializer_list>
#include <span>

namespace Geom2D
{

class Serialisable
{
public:
    virtual ~Serialisable() = default;

    // Writes the record to the beginning of the room and returns its size in bytes, or 0 if it doesn't fit.
    virtual std::size_t save(std::span<std::byte> room) const = 0;
    // Reads a record from the beginning of the room and returns its size in bytes. If the record is cut off
    // or one of its numbers is not finite, returns 0 and leaves the object as it was.
    virtual std::size_t load(std::span<const std::byte> room) = 0;
};

// Save and load a record that consists of floats, for the classes' own functions.
std::size_t saveFloats(std::span<std::byte> room, std::initializer_list<float> numbers);
std::size_t loadFloats(std::span<const std::byte> room, std::initializer_list<float*> numbers);

} // namespace Geom2D
