/*
 * Keeps the index and the packed archive of set plays in memory and unpacks one play at a time.
 * SETPLAY_loadLibrary fills both through SETPLAY_buildIndex. A search then goes from
 * SETPLAY_findPlay to SETPLAY_loadEntry, which unpacks the member and has SETPLAY_parsePlay check
 * it and store it in the library's fixed arrays. The returned play points into those arrays, so
 * each load overwrites the one before.
 */
#include "ai/player/set_piece/library.h"

#include "anim/match_animation.h"
#include "file/archive.h"
#include "file/files.h"
#include "match/pitch/zones.h"
#include "system/byte_reader.h"
#include "system/pack.h"
#include "system/print.h"

AI::SetPlayLibrary& SETPLAY_library()
{
    static AI::SetPlayLibrary library;
    return library;
}

void SETPLAY_loadLibrary()
{
    // An unreadable file becomes an empty one and is left for SETPLAY_buildIndex to judge.
    const std::string index = FILE_readtext("data/cmn/be/setplays.bin").value_or("");
    const std::string archive = FILE_readtext("data/cmn/be/setplays.big").value_or("");
    SETPLAY_buildIndex(SETPLAY_library(), std::as_bytes(std::span(index)), std::as_bytes(std::span(archive)));
}

// Applied both to the index and to the head of each unpacked play.
static bool isValidEntry(const SetPlayEntry& entry)
{
    constexpr int kHighestNumber = 0xFFFF;
    return entry.kind >= SetPlayKind::corner && entry.kind < SetPlayKind::count && entry.number >= 0 &&
           entry.number <= kHighestNumber && entry.location >= 0 && entry.location < kPitchZones;
}

bool SETPLAY_buildIndex(AI::SetPlayLibrary& library, std::span<const std::byte> index,
                        std::span<const std::byte> archive)
{
    library.entries.clear();
    library.archive.assign(archive.begin(), archive.end());
    ByteReader reader(index);
    std::vector entries = reader.take<SetPlayEntry>(reader.take<std::uint32_t>());
    if (!reader.good() || !std::ranges::all_of(entries, isValidEntry))
    {
        PRINT_message("SETPLAY_buildIndex - setplays.bin is missing or damaged\n");
        return false;
    }
    if (!Archive::open(library.archive, "setplays.big"))
        return false;
    // The entries go in last, so after any failure the list is empty and SETPLAY_findPlay finds
    // nothing.
    library.entries = std::move(entries);
    return true;
}

// Reads one spot, whose elements go to the start of `room`.
static std::optional<SetPlayGroup> SETPLAY_parseGroup(ByteReader& reader, std::span<SetPlayElement> room)
{
    constexpr float kFarthest = 4096, kMostTurns = 2;
    const auto spot = reader.take<SetPlaySpotRecord>();
    // Written with <= so that a NaN fails the test as well.
    const bool placed = std::fabs(spot.x) <= kFarthest && std::fabs(spot.z) <= kFarthest &&
                        std::fabs(spot.angle) <= kMostTurns;
    if (!placed || spot.elements < 0 || spot.elements > std::ssize(room))
        return {};
    const std::span elements = room.first(std::size_t(spot.elements));
    for (SetPlayElement& element : elements)
    {
        const auto record = reader.take<SetPlayElementRecord>();
        // The name needs a zero within its field, because it is passed on as a C string. A name
        // that the bank does not know is accepted and leaves the move null.
        if ((record.side != SetPlaySide::taking && record.side != SetPlaySide::defending) ||
            std::ranges::count(record.move, 0) == 0)
            return {};
        element = {record.side, record.role, record.orderKey,
                   Animation::ANIM_findSequence(record.move.data())};
    }
    return SetPlayGroup{spot.kind, {spot.x, 0, spot.z}, spot.angle, spot.flip > 0, elements};
}

// Writes into the library while it reads, so even a failed parse spoils the play loaded before.
// Reading past the end is noticed only by the final reader.good().
const SetPlay* SETPLAY_parsePlay(AI::SetPlayLibrary& library, std::span<const std::byte> member)
{
    ByteReader reader(member);
    const auto head = reader.take<SetPlayHead>();
    if (!isValidEntry(head.entry) || head.spots < 0 || head.spots > std::ssize(library.spots))
        return nullptr;
    const std::span spots = std::span(library.spots).first(std::size_t(head.spots));
    std::size_t used = 0;
    for (SetPlayGroup& spot : spots)
    {
        // The spots share one array, packed one after another: spots with 3 and 2 elements take
        // places 0 to 2 and 3 to 4. Each gets only the room that is left.
        const auto parsed = SETPLAY_parseGroup(reader, std::span(library.elements).subspan(used));
        if (!parsed)
            return nullptr;
        spot = *parsed;
        used += spot.elements.size();
    }
    const std::span elements = std::span(library.elements).first(used);
    // The array has room for both sides together, so one side could still exceed its own places;
    // hence the count for each.
    for (const SetPlaySide side : {SetPlaySide::taking, SetPlaySide::defending})
        if (std::ranges::count(elements, side, &SetPlayElement::side) > kSetPlayPlaces)
            return nullptr;
    static_assert(SETPLAY_fitsBuffer(AI::SetPlayLibrary::kMostElements, AI::SetPlayLibrary::kMostElements));
    library.play = {head.entry, spots};
    return reader.good() ? &library.play : nullptr;
}

const SetPlay* SETPLAY_loadEntry(AI::SetPlayLibrary& library, const SetPlayEntry& entry)
{
    constexpr std::size_t kLargest =
        sizeof(SetPlayHead) +
        AI::SetPlayLibrary::kMostElements * (sizeof(SetPlaySpotRecord) + sizeof(SetPlayElementRecord));
    std::array<std::byte, kLargest> member;
    const std::string name = SETPLAY_memberName(entry); // short enough not to allocate
    const std::size_t size = PACK_decode(BIG_getdata(library.archive, name), member);
    const SetPlay* const play = SETPLAY_parsePlay(library, std::span(member).first(size));
    // The head has to name the play that was asked for, so a member stored under the wrong name is
    // refused.
    if (play && play->entry == entry)
        return play;
    PRINT_message("SETPLAY_loadEntry - %s of setplays.big is missing or damaged\n", name.c_str());
    return nullptr;
}

const SetPlay* SETPLAY_findPlay(AI::SetPlayLibrary& library, SetPlayCode code, int location)
{
    const SetPlayEntry wanted = {code.kind, code.number, location};
    // Starts at the first entry of the kind and stops at the first of another, so the index must
    // keep the entries of a kind together; a later group would not be found.
    for (auto entry = std::ranges::find(library.entries, code.kind, &SetPlayEntry::kind);
         entry != library.entries.end() && entry->kind == code.kind; ++entry)
        if (*entry == wanted)
            return SETPLAY_loadEntry(library, wanted);
    return nullptr;
}
