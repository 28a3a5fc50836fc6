// Writes object files, which the game links into itself (src/qvgl/object/loader.h). Whatever it refers to by
// a Ref<T> goes in as it lies in memory:
//
//     ObjectWriter file;
//     const auto bones = file.add(std::span(boneRecords));
//     const auto body = file.add(BodyRecord{.count = 3});
//     file.refer(body + offsetof(BodyRecord, bones), bones);
//     file.name("Body", "player", body);
//     place.write("data/player.o", file.write());
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Forge
{

class ObjectWriter
{
public:
    using At = std::uint32_t; // a place in the file's data

    At addBytes(std::span<const std::byte> bytes, std::size_t alignment = 16);
    template<class T, std::size_t count>
    At add(std::span<T, count> records)
    {
        static_assert(std::is_trivially_copyable_v<T>);
        return addBytes(std::as_bytes(records));
    }
    template<class T>
    At add(const T& record)
    {
        return add(std::span(&record, 1));
    }
    At addText(std::string_view text); // with a 0 behind it
    // Replaces a word that was added earlier.
    void set(At at, std::uint32_t word);

    // What the game finds by type and name.
    void name(std::string_view type, std::string_view name, At at);
    // The reference there leads to another place, or to what another file or the program has under this name.
    void refer(At reference, At to);
    void refer(At reference, std::string_view type, std::string_view name);

    std::vector<std::byte> write() const;

private:
    struct Symbol
    {
        std::string name;
        At at;
        bool own;
    };
    struct Reference
    {
        At at;
        std::uint32_t symbol;
    };
    std::vector<std::byte> m_data;
    std::vector<Symbol> m_symbols;
    std::vector<Reference> m_references;
    std::map<std::string, std::uint32_t, std::less<>> m_outside; // their symbols
};

} // namespace Forge
