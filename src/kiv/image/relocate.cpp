/*
 * Turns the offsets in a movie image into references in place, and back again, by two walks over
 * the same records. Relocation also gets handles from the host, builds label tables, asks for the
 * imported movies and makes the scripts' values; TurningBack gives these up and restores the
 * file's numbers. Nothing here tests an offset, so the images must have passed KivCheckMovie.
 * Binding waits until KivImportsReady says yes, since it reads the movies imported from.
 */
#include "kiv/image/relocate.h"

#include "kiv/host/requests.h"
#include "kiv/image/walk.h"
#include "kiv/value/members.h"

namespace
{

// Null for a character that the host has no part in.
KivHandle* handleOf(KivCharacter& character)
{
    if (character.type == KivCharacterType::shape)
        return &reinterpret_cast<KivShapeRecord&>(character).handle;
    if (character.type == KivCharacterType::sound || character.type == KivCharacterType::bitmap)
        return &reinterpret_cast<KivSoundRecord&>(character).handle;
    return nullptr;
}

class Relocation : public KivWalk<Relocation>
{
public:
    Relocation(std::span<std::byte> image, std::span<const std::byte> constants, void* hostData)
        : m_base(MEM_offsetof(image.data())), m_constants(constants), m_hostData(hostData)
    {
        KivConstantHeader header;
        std::memcpy(&header, constants.data(), sizeof header);
        m_values = constants.data() + header.values;
        m_movie = Ref<KivMovie>::fromOffset(m_base + header.movie);
    }

    KivMovie& movie() const { return *m_movie; }

    template<class T>
    T* follow(Ref<T>& word, std::size_t)
    {
        // Null has to stay null: with the base added it would lead to the image's first byte.
        if (word)
            word = Ref<T>::fromOffset(word.offset() + m_base);
        return word.get();
    }

    void onCharacter(KivCharacter& character, int index)
    {
        character.movie = m_movie;
        if (KivHandle* handle = handleOf(character))
            *handle =
                (character.type == KivCharacterType::shape   ? KivHost.resolveShape
                 : character.type == KivCharacterType::sound ? KivHost.resolveSound
                                                             : KivHost.resolveBitmap)(m_hostData, index);
    }

    void onLabel(KivFrameList& timeline, const char* label, int frame)
    {
        if (!timeline.labels)
            timeline.labels = new KivMemberTable(2);
        timeline.labels->Set(label, KivMakeInteger(frame).get());
    }

    // The reference stays with the image's word until TurningBack::onImport releases it.
    void onImport(KivImport& import, const char* from)
    {
        import.request = KivLoadRequests::FindOrAdd(from).handOver();
    }

    void onValue(Ref<KivValue>& word)
    {
        KivConstant constant;
        std::memcpy(&constant, m_values + word.offset() * sizeof constant, sizeof constant);
        const auto type = KivType(constant.type);
        if (type == KivType::undefined)
            word = nullptr;
        else
            word = (type == KivType::string ? string(constant.value) : scalar(constant)).handOver();
    }

private:
    // Scripts say the same few things again and again, and no value ever changes: what was made a moment ago
    // serves once more.
    KivValuePtr& recent(std::uint32_t key) { return m_recent[key * 0x9E3779B1 >> 22]; }

    KivValuePtr string(std::uint32_t offset)
    {
        const std::string_view text = reinterpret_cast<const char*>(&m_constants[offset]);
        KivValuePtr& made = recent(~offset);
        const KivStringValue* string = made ? made->as<KivStringValue>() : nullptr;
        // Different keys can meet in one slot, which may also hold a scalar, so the contents
        // decide and not the slot. At kMostShares references a new value takes the slot, and the
        // old one lives on where it is held.
        if (!string || string->text != text || made->count >= kMostShares)
            made = KivMakeString(text);
        return made;
    }

    KivValuePtr scalar(KivConstant constant)
    {
        const auto type = KivType(constant.type);
        const std::int32_t bits = type == KivType::boolean ? constant.value != 0 : constant.value;
        KivValuePtr& made = recent(constant.value * 8 + constant.type);
        // The type is compared before the bits are read, since a string can sit in this slot.
        if (!made || made->type != type || made->as<KivScalar>()->bits != bits || made->count >= kMostShares)
            made = KivMakeScalar(type, bits);
        return made;
    }

    static constexpr int kMostShares = 1000;

    std::uint32_t m_base;
    std::span<const std::byte> m_constants;
    const std::byte* m_values;
    Ref<KivMovie> m_movie;
    void* m_hostData;
    // The shift by 22 in recent() leaves ten bits of a 32-bit product, 0 to 1023, so this size and
    // that shift change together.
    std::array<KivValuePtr, 1024> m_recent;
};

class TurningBack : public KivWalk<TurningBack>
{
public:
    explicit TurningBack(std::span<std::byte> image) : m_base(MEM_offsetof(image.data())) {}

    template<class T>
    T* follow(Ref<T>& word, std::size_t)
    {
        // Taken first, because the word no longer leads to the records once the base is
        // subtracted.
        T* records = word.get();
        if (word)
            word = Ref<T>::fromOffset(word.offset() - m_base);
        return records;
    }

    void onCharacter(KivCharacter& character, int index)
    {
        character.movie = KivCharacter::noMovie();
        // The character's index goes back into the record as the old handle goes to the host.
        if (KivHandle* handle = handleOf(character))
            (character.type == KivCharacterType::shape ? KivHost.releaseShape
             : character.type == KivCharacterType::sound
                 ? KivHost.releaseSound
                 : KivHost.releaseBitmap)(std::exchange(*handle, index));
    }
    void onTimeline(KivFrameList& timeline) { delete std::exchange(timeline.labels, nullptr).get(); }
    void onImport(KivImport& import, const char*)
    {
        KivRelease(std::exchange(import.request, nullptr).get());
    }
    // A definition that ran left its pool here; this puts back what a new block starts with.
    void onFunction(KivFunctionBlock& function) { function.pool = KivFunctionBlock::unusedPool(); }
    void onValue(Ref<KivValue>& word)
    {
        if (word)
            KivRelease(word.get());
        // An undefined value is null by now and keeps no number, so the numbers come from
        // counting: the third word visited gets 2, whatever it held. This needs the same order of
        // values that KivCheckMovie tested.
        word = Ref<KivValue>::fromOffset(m_valueCount++);
    }

private:
    std::uint32_t m_base, m_valueCount = 0;
};

} // namespace

KivMovie& KivRelocateMovie(std::span<std::byte> movieImage, std::span<const std::byte> constantImage,
                           void* hostData)
{
    Relocation relocation(movieImage, constantImage, hostData);
    relocation.walk(relocation.movie());
    return relocation.movie();
}

bool KivImportsReady(const KivMovie& movie)
{
    return std::ranges::all_of(movie.imports.all(), [](const KivImport& import)
                               { return import.request->state == KivLoadState::loaded; });
}

void KivBindMovie(KivMovie& movie, void* hostData)
{
    for (const KivImport& import : movie.imports.all())
    {
        const KivCharacter* found = KivFindExport(*import.request->movie, import.symbol.get());
        if (!found)
            KivReport(import.request->name + " does not export " + import.symbol.get());
        // A missing export leaves the slot null. One that is found belongs to the other movie, and
        // its own movie field tells whose table its indices mean.
        movie.characters.items[import.slot] = const_cast<KivCharacter*>(found);
    }
    // Runs after the imports are in place, so imported bitmaps are bound too, with the handle
    // already in their record.
    for (std::uint32_t i = 0; i < movie.characters.count; ++i)
        if (const auto* bitmap = movie.character<KivBitmapRecord>(i))
            KivHost.bindBitmap(hostData, i, bitmap->handle);
}

void KivUnrelocateMovie(KivMovie& movie, std::span<std::byte> movieImage)
{
    // The slots are emptied first, or the walk would go on into characters of other movies and
    // turn those back as well.
    for (const KivImport& import : movie.imports.all())
        movie.characters.items[import.slot] = nullptr;
    TurningBack(movieImage).walk(movie);
}

const KivCharacter* KivFindExport(const KivMovie& movie, std::string_view symbol)
{
    // The first match counts. Its character can still be null, when the export names an import's
    // slot that is not bound.
    for (const KivExport& exported : movie.exports.all())
        if (symbol == exported.symbol.get())
            return movie.character(exported.character);
    return nullptr;
}
