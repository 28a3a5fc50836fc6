/*
 * Turns a match's setup into a block of little-endian 32-bit numbers and back. takeAll walks
 * through the setup in both directions, with SetupWriter appending each field or SetupReader
 * checking and storing it, so its order is the format itself. A change there has to reach both
 * machines.
 */
#include "comm/match_setup_block.h"

#include "system/byte_order.h"

namespace
{

// Both take the fields in the same order, each as a number of 32 bits.
struct SetupWriter
{
    std::vector<std::byte> block;

    template<class Field>
    void take(const Field& field, int, int)
    {
        block.resize(block.size() + 4);
        BYTES_writeLittle<std::uint32_t>(&block[block.size() - 4], std::uint32_t(field));
    }
};

struct SetupReader
{
    std::span<const std::byte> rest;
    bool good = true;

    template<class Field>
    void take(Field& field, int lowest, int highest)
    {
        // A block that is too short yields lowest - 1, which fails the range check. After the
        // first failure nothing more is stored.
        const auto value =
            rest.size() >= 4 ? std::int32_t(BYTES_readLittle<std::uint32_t>(rest.data())) : lowest - 1;
        good = good && value >= lowest && value <= highest;
        if (!good)
            return;
        rest = rest.subspan(4);
        field = Field(value);
    }
};

template<class Fields, class Value>
bool takePresence(Fields& fields, std::optional<Value>& value)
{
    // When writing, this is the value's own state; when reading, take() replaces it by the
    // block's. An absent value costs 4 bytes, and none of its fields follow.
    bool present = value.has_value();
    fields.take(present, 0, 1);
    if (present && !value)
        value.emplace();
    else if (!present)
        value.reset();
    return present;
}

template<class Fields>
void takeAll(Fields& fields, MatchSetup& setup)
{
    constexpr int kMany = 1'000'000, kLastChoice = 9;
    fields.take(setup.stadium, -1, kMany);
    fields.take(setup.afterTwoLegs, 0, int(ExtraTime::penalties));
    fields.take(setup.everybodyFresh, 0, 1);
    for (std::optional<SetPlayChoices>& choices : setup.setPlayChoices)
        if (takePresence(fields, choices))
            for (auto& slots : *choices)
                for (std::uint16_t& choice : slots)
                    fields.take(choice, 0, kLastChoice);
    for (auto& groups : setup.lockedGroups)
        for (bool& locked : groups)
            fields.take(locked, 0, 1);
    fields.take(setup.yellowCardLimit, 0, kMany);
    fields.take(setup.suspensionsWaived, 0, 1);
    for (bool& qualifies : setup.qualifiesByWinning)
        fields.take(qualifies, 0, 1);
    for (RecentForm& form : setup.form)
    {
        fields.take(form.won, 0, kMany);
        fields.take(form.unbeaten, 0, kMany);
    }
    if (takePresence(fields, setup.competitionPopup))
        fields.take(*setup.competitionPopup, 0, kPopups - 1);
}

} // namespace

std::vector<std::byte> MATCHSETUP_pack(const MatchSetup& setup)
{
    SetupWriter writer;
    // takeAll needs a setup that it may change, though with a writer it changes nothing.
    MatchSetup copy = setup;
    takeAll(writer, copy);
    return std::move(writer.block);
}

bool MATCHSETUP_unpack(std::span<const std::byte> block, MatchSetup& setup)
{
    SetupReader reader{block};
    MatchSetup read;
    takeAll(reader, read);
    // Bytes left over are refused too: the block is longer than the fields it announces.
    if (!reader.good || !reader.rest.empty())
        return false;
    setup = read;
    return true;
}
