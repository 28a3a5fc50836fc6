// The named members of an object or clip. Names match without regard to case. Scripts that list members and
// the focus that looks for a neighbour go through the buckets in order, so hash, probing and growth are
// fixed.
#pragma once

#include "kiv/value/value.h"

#include <ranges>

class KivMemberTable : public KivHosted
{
public:
    struct Bucket
    {
        KivStringPtr key;  // null: never used, or removed
        KivValuePtr value; // not null in a removed one
    };

    // With 2 to the power of this many buckets, made when the first member comes.
    explicit KivMemberTable(int exponent = 4) : m_firstSize(1u << exponent) {}

    KivValue* Find(const KivName& name) const;      // null when it is absent
    void Set(const KivName& name, KivValue* value); // null removes it
    void Remove(const KivName& name);
    void Destroy(); // lets go of all members

    // In bucket order. The table must not change meanwhile.
    auto all() const
    {
        return m_buckets | std::views::filter([](const Bucket& bucket) { return bool(bucket.key); });
    }

private:
    const Bucket* bucketOf(const KivName& name) const;
    void insert(Bucket member);
    void grow();

    KivVector<Bucket> m_buckets;
    std::uint32_t m_firstSize, m_count = 0;
};
