#include "system/memory_tags.h"

#include "system/text_hash.h"

struct MemTag
{
    std::size_t hash;
    std::string text;
};

// A tag's number is its position in this hash table, plus 1. Tags are never freed, because their numbers can
// be used until the process ends.
static constexpr std::uint32_t kPlaces = 1 << 15, kMostTags = kPlaces / 2;
static constinit std::array<std::atomic<const MemTag*>, kPlaces> s_tags{};
static constinit std::atomic<std::uint32_t> s_count = 0;

std::uint32_t MEMTAG_number(std::string_view text)
{
    const std::size_t hash = TEXT_hash(text);
    for (std::size_t place = hash % kPlaces;; place = (place + 1) % kPlaces)
    {
        const MemTag* tag = s_tags[place].load(std::memory_order_acquire);
        if (!tag)
        {
            // Some callers number their tags without end ("sound 0001", "sound 0002"). When the table is half
            // full, all new ones share this tag.
            constexpr std::string_view kOthers = "(other tags)";
            if (s_count >= kMostTags && text != kOthers)
                return MEMTAG_number(kOthers);
            auto added = std::make_unique<const MemTag>(hash, std::string(text));
            if (s_tags[place].compare_exchange_strong(tag, added.get()))
            {
                ++s_count;
                tag = added.release();
            }
        }
        if (tag->hash == hash && tag->text == text)
            return std::uint32_t(place + 1);
    }
}

std::string_view MEMTAG_text(std::uint32_t number)
{
    const MemTag* tag = number - 1 < kPlaces ? s_tags[number - 1].load(std::memory_order_acquire) : nullptr;
    return tag ? std::string_view(tag->text) : "unknown";
}
