/*
 * Keeps members in a hash table with linear probing, in a vector whose size is a power of two. A
 * lookup walks from the name's home bucket until it meets one that was never used; a removed
 * bucket keeps a value without a key, so the walk goes on past it. Set looks before it inserts,
 * which keeps names unique, and insert doubles the table through grow when the buckets in reach
 * are taken.
 */
#include "kiv/value/members.h"

const KivMemberTable::Bucket* KivMemberTable::bucketOf(const KivName& name) const
{
    const std::size_t size = m_buckets.size();
    for (std::size_t probe = 0; probe < size; ++probe)
    {
        // The mask wraps the walk around: with 16 buckets, a hash of 15 goes on to bucket 0.
        const Bucket& bucket = m_buckets[(name.hash + probe) & (size - 1)];
        if (!bucket.value)
            break;
        if (bucket.key && (bucket.key == name.value || name.isInAnyCase(bucket.key->name())))
            return &bucket;
    }
    return nullptr;
}

KivValue* KivMemberTable::Find(const KivName& name) const
{
    const Bucket* bucket = bucketOf(name);
    return bucket ? bucket->value.get() : nullptr;
}

void KivMemberTable::Set(const KivName& name, KivValue* value)
{
    if (!value)
        return Remove(name);
    const auto key = [&] { return name.value ? name.value : KivMakeString(name.text); };
    Bucket* bucket = const_cast<Bucket*>(bucketOf(name));
    if (!bucket)
        return insert({key(), value});
    // A new spelling replaces the key but leaves the member in its bucket, so the order stays.
    if (bucket->key != name.value && std::string_view(bucket->key->text) != name.text)
        bucket->key = key();
    bucket->value = value;
}

void KivMemberTable::Remove(const KivName& name)
{
    if (Bucket* bucket = const_cast<Bucket*>(bucketOf(name)))
    {
        --m_count;
        *bucket = {nullptr, KivUndefined};
    }
}

void KivMemberTable::Destroy()
{
    m_count = 0;
    // The swap empties the table before the members are released, so whatever their end sets off
    // finds no buckets here.
    KivVector<Bucket>().swap(m_buckets);
}

// The table grows when a member finds no room near its home, not when it is full.
void KivMemberTable::insert(Bucket member)
{
    constexpr std::size_t kNear = 16;
    // No growth parts names of one hash: a table this empty lets them lie further off.
    constexpr std::size_t kEmptiest = 64;

    if (m_buckets.empty())
        m_buckets.resize(m_firstSize);
    const std::uint32_t hash = member.key->name().hash;
    for (;; grow())
    {
        const std::size_t size = m_buckets.size();
        const std::size_t reach = size >= kEmptiest * m_count ? size : kNear;
        for (std::size_t probe = 0; probe < reach; ++probe)
            if (Bucket& bucket = m_buckets[(hash + probe) & (size - 1)]; !bucket.key)
            {
                bucket = std::move(member);
                ++m_count;
                return;
            }
    }
}

void KivMemberTable::grow()
{
    KivVector<Bucket> old = std::exchange(m_buckets, KivVector<Bucket>(m_buckets.size() * 2));
    // insert counts the members anew, and buckets without a key are left behind.
    m_count = 0;
    for (Bucket& bucket : old)
        if (bucket.key)
            insert(std::move(bucket));
}
