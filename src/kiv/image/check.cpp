/*
 * Tests a movie's two images before they are relocated and gives back the first fault it meets as
 * a text. The constant image's header leads to the movie's record, and from there the inherited
 * walk calls the hooks of Check. Records claim their words in a map, scripts mark where actions
 * begin, and values are counted; none of these tallies is reset, so a Check serves one run. A
 * failed test throws Damage, which KivCheckMovie turns into its result.
 */
#include "kiv/image/check.h"

#include "kiv/image/walk.h"
#include "kiv/value/value.h"

namespace
{

struct Damage
{
    const char* what;
};

void require(bool sound, const char* what)
{
    if (!sound) [[unlikely]]
        throw Damage{what};
}

// With its 0.
std::size_t sizeOfText(std::span<const std::byte> image, std::size_t offset)
{
    // Offset 0 stands for no reference, so no text may begin there.
    require(offset != 0 && offset < image.size(), "a text lies outside");
    const void* end = std::memchr(&image[offset], 0, image.size() - offset);
    require(end, "a text has no end");
    return static_cast<const std::byte*>(end) - &image[offset] + 1;
}

class Check : public KivWalk<Check>
{
public:
    Check(std::span<std::byte> image, std::span<const std::byte> constants)
        : m_image(image), m_constants(constants), m_uses((image.size() + 3) / 4), m_isAction(image.size())
    {
    }

    void run()
    {
        KivConstantHeader header;
        require(m_constants.size() >= sizeof header, "the constants are cut short");
        std::memcpy(&header, m_constants.data(), sizeof header);
        m_nextValue = header.values;

        require(header.movie != 0 && header.movie % 4 == 0 && holds(header.movie, sizeof(KivMovie)),
                "it has no definition");
        m_movie = reinterpret_cast<KivMovie*>(&m_image[header.movie]);
        const std::uint32_t table = m_movie->characters.items.offset();
        // Goes from left to right: slot(0) reads the table only once its offset is known to be
        // aligned and inside.
        require(m_movie->head.type == KivCharacterType::movie && m_movie->characters.count != 0 &&
                    table % 4 == 0 && holds(table, 4) && slot(0) == header.movie,
                "its definition is not its first character");
        require(std::int32_t(m_movie->frameDuration) > 0, "its frames take no time");
        walk(*m_movie);
    }

    // A record is claimed before its address is given out, so one that leaves the image is never
    // handed to the walk, and one reached a second time is refused as an overlap. A null word
    // passes only with a count of 0, which claims nothing.
    template<class T>
    T* follow(Ref<T>& word, std::size_t count)
    {
        require(word || count == 0, "a record is missing");
        require(word.offset() % 4 == 0, "a record is out of line");
        claim(word.offset(), count * sizeof(T), Use::record);
        return word ? reinterpret_cast<T*>(m_image.data() + word.offset()) : nullptr;
    }
    void onBytes(const void* first, std::size_t size) { claim(offsetOf(first), size, Use::record); }

    const char* text(KivText& word)
    {
        claim(word.offset(), sizeOfText(m_image, word.offset()), Use::text);
        return nullptr;
    }

    void onCharacter(KivCharacter& character, int index)
    {
        require(index == 0 || character.type != KivCharacterType::movie, "it has two definitions");
    }
    void onIndex(std::int32_t index)
    {
        require(std::uint32_t(index) < m_movie->characters.count, "it names a character that it has not");
    }
    void onVertex(int vertex) { require(vertex >= 0, "a button's triangle has no such corner"); }
    void onTimeline(KivFrameList& timeline)
    {
        require(timeline.frames.count != 0, "a timeline has no frame");
        // A word set here would be taken for a table in memory, which relocation would fill and
        // turning back would delete.
        require(!timeline.labels, "it is relocated already");
    }
    void onImport(KivImport& import, const char*)
    {
        onIndex(import.slot);
        require(slot(import.slot) == 0, "an import's slot is taken");
    }

    const KivAction* actionAt(KivCode& word)
    {
        require(word && holds(word.offset(), 1), "a script lies outside");
        return reinterpret_cast<const KivAction*>(&m_image[word.offset()]);
    }
    void onAction(const KivAction* action)
    {
        require(holds(offsetOf(action), 1), "a script has no end");
        // Only an action's first byte is marked, so a jump into the middle of operands finds no
        // mark.
        m_isAction[offsetOf(action)] = true;
    }
    void onOperands(const KivAction* end) { require(holds(offsetOf(end), 0), "a script has no end"); }
    void onJump(const KivAction* from, std::int64_t distance)
    {
        // The target may lie ahead, where nothing is marked yet, so it waits for the stream's end.
        // A jump back past the image's start wraps to a huge number, which the range test there
        // refuses.
        m_jumps.push_back(offsetOf(from) + distance);
    }
    void onEndOfActions(const KivAction* first, const KivAction* end)
    {
        claim(offsetOf(first), end - first, Use::record);
        // The marks of other streams are still set, so the range is tested as well as the mark.
        for (const std::size_t to : m_jumps)
            require(to >= offsetOf(first) && to < offsetOf(end) && m_isAction[to],
                    "a jump leads to no action");
        m_jumps.clear();
    }
    void onRegister(std::uint32_t number)
    {
        require(number < kKivRegisters, "it names a register beyond the four");
    }

    void onValue(Ref<KivValue>& word)
    {
        // KivUnrelocateMovie recounts these numbers from 0 as it walks, so they must already
        // follow that order. With header.values at 32, the third value is number 2 and is read at
        // 32 + 2 * 8 = 48.
        require(word.offset() == m_valueCount++, "its values are out of order");
        KivConstant constant;
        require(m_nextValue + sizeof constant <= m_constants.size(), "a value lies outside");
        std::memcpy(&constant, &m_constants[m_nextValue], sizeof constant);
        m_nextValue += sizeof constant;

        const auto is = [&](KivType type) { return constant.type == std::uint32_t(type); };
        if (is(KivType::string))
            sizeOfText(m_constants, constant.value);
        else if (is(KivType::registerReference))
            onRegister(constant.value);
        else
            require(is(KivType::undefined) || is(KivType::boolean) || is(KivType::number) ||
                        is(KivType::integer) || is(KivType::poolReference),
                    "a value is of no known type");
    }

private:
    enum class Use : std::uint8_t
    {
        none,
        record,
        text // texts are only read, and may be shared
    };

    bool holds(std::size_t offset, std::size_t size) const { return offset + size <= m_image.size(); }
    std::size_t offsetOf(const void* at) const { return static_cast<const std::byte*>(at) - m_image.data(); }
    std::uint32_t slot(std::int32_t index) const
    {
        return reinterpret_cast<const std::uint32_t*>(&m_image[m_movie->characters.items.offset()])[index];
    }

    void claim(std::size_t offset, std::size_t size, Use use)
    {
        require(holds(offset, size), "a record lies outside");
        // A text of 3 bytes at offset 6 ends before 9 and so takes words 1 and 2. Texts may share
        // a word with each other but not with a record, whose words relocation may rewrite.
        for (std::size_t word = offset / 4; word * 4 < offset + size; ++word)
        {
            const Use before = std::exchange(m_uses[word], use);
            require(before == Use::none || (before == Use::text && use == Use::text), "two records overlap");
        }
    }

    std::span<std::byte> m_image;
    std::span<const std::byte> m_constants;
    KivMovie* m_movie = nullptr;
    std::vector<Use> m_uses; // of each word
    std::vector<bool> m_isAction;
    std::vector<std::size_t> m_jumps; // of the stream at hand
    std::size_t m_nextValue = 0;
    std::uint32_t m_valueCount = 0;
};

} // namespace

const char* KivCheckMovie(std::span<std::byte> movieImage, std::span<const std::byte> constantImage)
{
    try
    {
        // A relocated word holds the image's MEM offset plus its own, so a base that is a multiple
        // of four keeps aligned records aligned.
        require(MEM_contains(movieImage.data(), movieImage.size()) &&
                    MEM_offsetof(movieImage.data()) % 4 == 0,
                "it does not lie where it can be relocated");
        // Relocation writes to one image while it still reads values from the other. Images that
        // only touch pass.
        require(std::to_address(constantImage.end()) <= movieImage.data() ||
                    std::to_address(movieImage.end()) <= constantImage.data(),
                "its two images overlap");
        Check(movieImage, constantImage).run();
        return nullptr;
    }
    catch (const Damage& damage)
    {
        return damage.what;
    }
}
