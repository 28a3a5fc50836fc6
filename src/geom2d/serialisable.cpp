/*
 * Copies lists of floats to and from raw bytes, all or nothing: a save that doesn't fit writes
 * nothing, and a record that is cut off or holds a number that is not finite changes none of its
 * targets.
 */
#include "geom2d/serialisable.h"

#include <cmath>
#include <cstring>

namespace Geom2D
{

std::size_t saveFloats(std::span<std::byte> room, std::initializer_list<float> numbers)
{
    const std::size_t size = numbers.size() * sizeof(float);
    if (room.size() < size)
        return 0;
    std::memcpy(room.data(), std::data(numbers), size);
    return size;
}

std::size_t loadFloats(std::span<const std::byte> room, std::initializer_list<float*> numbers)
{
    const std::size_t size = numbers.size() * sizeof(float);
    if (room.size() < size)
        return 0;
    const auto read = [&](std::size_t index)
    {
        float number;
        std::memcpy(&number, &room[index * sizeof number], sizeof number);
        return number;
    };
    // Every number is checked before the first is stored, so a bad last one can't leave the object
    // half loaded.
    for (std::size_t i = 0; i < numbers.size(); i++)
        if (!std::isfinite(read(i)))
            return 0;
    for (std::size_t i = 0; i < numbers.size(); i++)
        *std::data(numbers)[i] = read(i);
    return size;
}

} // namespace Geom2D
