/*
 * Lays out a movie's parts as two binary images, one for the movie and one for the values of its
 * scripts, in which references are offsets from the image's start. Writer walks the main timeline
 * and then the characters, and adds what a record refers to before the record itself. Scripts
 * append their values to one shared list on the way, so the order of the walk fixes the value
 * numbers. The movie record and the header of the values are reserved early and filled in last,
 * when their counts and offsets are known.
 */
#include "forge/movie/parts.h"

#include "kiv/value/value.h"

namespace Forge::Movie
{
namespace
{

// An image that grows at its end. What a record refers to is added before it.
class Image
{
public:
    std::uint32_t size() const { return std::uint32_t(m_bytes.size()); }
    void append(const void* bytes, std::size_t count)
    {
        m_bytes.insert(m_bytes.end(), static_cast<const std::byte*>(bytes),
                       static_cast<const std::byte*>(bytes) + count);
    }
    // Rounds up to a multiple of 4: 5 becomes 8, and 8 stays 8.
    void align() { m_bytes.resize((m_bytes.size() + 3) / 4 * 4); }

    // Copies the records as raw bytes, so T must be a plain type. An empty list gets the offset 0,
    // which no real record can have in the movie's image.
    template<class T>
    KivList<T> addAll(const std::vector<T>& records)
    {
        align();
        const auto first = Ref<T>::fromOffset(records.empty() ? 0 : size());
        append(records.data(), records.size() * sizeof(T));
        return {std::uint32_t(records.size()), first};
    }
    // As gives the reference another type than the record has, as when a KivMovie is referred to
    // as a KivCharacter.
    template<class As = void, class T>
    auto add(const T& record)
    {
        return Ref<std::conditional_t<std::is_void_v<As>, T, As>>::fromOffset(
            addAll(std::vector{record}).items.offset());
    }
    KivText addText(const std::string& text)
    {
        // Equal texts are stored once, and later calls return the first offset. Texts are not
        // aligned; addAll aligns whatever follows them.
        const auto [known, isNew] = m_texts.try_emplace(text, size());
        if (isNew)
            append(text.c_str(), text.size() + 1);
        return KivText::fromOffset(known->second);
    }
    // Writes over bytes that are already there, as many as the argument's type has, so the type
    // passed matters as much as the value.
    void replace(std::uint32_t offset, const auto& record)
    {
        std::memcpy(&m_bytes[offset], &record, sizeof record);
    }

    std::vector<std::byte> take() { return std::move(m_bytes); }

private:
    std::vector<std::byte> m_bytes;
    std::map<std::string, std::uint32_t> m_texts;
};

// Scripts must be written in the order in which the player walks them: that numbers their values.
class Writer
{
public:
    Images write(const Parts& parts)
    {
        m_image.add(std::to_array("Vorn movie")); // nothing else can lie at 0
        m_constants.add(KivConstantHeader{});

        KivMovie movie{.width = parts.width, .height = parts.height, .frameDuration = parts.frameDuration};
        // Added while still incomplete, because its offset is needed as slot 0 and in the header
        // of the values. The finished record replaces it below.
        const auto definition = m_image.add<KivCharacter>(movie);
        movie.timeline = timelineOf(parts.timeline);
        // The movie itself is character 0, so the first of parts.characters is number 1. While a
        // character is being written, m_slots.size() is its own number, which the handles and
        // imports rely on.
        m_slots = {definition};
        for (const Character& character : parts.characters)
            m_slots.push_back(std::visit([&](const auto& c) { return slotOf(c); }, character));
        movie.characters = m_image.addAll(m_slots);
        movie.imports = m_image.addAll(m_imports);
        movie.exports = listOf(parts.exports,
                               [&](auto& e) {
                                   return KivExport{m_image.addText(e.first), e.second};
                               });
        m_image.replace(definition.offset(), movie);

        // Only now have all scripts been written and all values been numbered.
        const KivList<KivConstant> values = m_constants.addAll(m_values);
        m_constants.replace(0, KivConstantHeader{"Vorn movie values", definition.offset(), values.count,
                                                 values.items.offset()});
        return {m_image.take(), m_constants.take()};
    }

private:
    // Makes all records first and adds them together afterwards. The make function may itself
    // write texts, lists or code to the image, and these would otherwise break up the list.
    template<class Sources, class Make>
    auto listOf(const Sources& sources, Make make) -> KivList<decltype(make(*sources.begin()))>
    {
        std::vector<decltype(make(*sources.begin()))> records;
        for (const auto& source : sources)
            records.push_back(make(source));
        return m_image.addAll(records);
    }

    // ---- Scripts

    KivConstant constantOf(const Operand& operand)
    {
        const auto of = [](KivType type, auto bits) {
            return KivConstant{std::uint32_t(type), std::uint32_t(bits)};
        };
        if (const auto* inRegister = std::get_if<Register>(&operand))
            return of(KivType::registerReference, inRegister->number);
        if (const auto* inPool = std::get_if<PoolEntry>(&operand))
            return of(KivType::poolReference, inPool->index);
        const Constant& value = std::get<Constant>(operand);
        // Texts used as values go into the image of the constants, unlike the names and labels in
        // the blocks, which go into the movie's image.
        if (const auto* text = std::get_if<std::string>(&value))
            return of(KivType::string, m_constants.addText(*text).offset());
        // Keeps the bits of the float, not its whole part: 1.0 is stored as 0x3F800000.
        if (const auto* number = std::get_if<float>(&value))
            return of(KivType::number, std::bit_cast<std::uint32_t>(*number));
        if (const auto* whole = std::get_if<std::int32_t>(&value))
            return of(KivType::integer, *whole);
        if (const auto* truth = std::get_if<bool>(&value))
            return of(KivType::boolean, *truth);
        return of(KivType::undefined, 0);
    }

    std::uint32_t numberOf(const Operand& operand)
    {
        // Every operand takes a new entry, even if an equal value is there already, since the
        // number must follow the order of the walk.
        m_values.push_back(constantOf(operand));
        return std::uint32_t(m_values.size() - 1);
    }

    // The words of its block. Where it leads to is filled in later.
    std::vector<std::uint32_t> blockOf(const Instruction& instruction)
    {
        const auto text = [&](const std::string& source) { return m_image.addText(source).offset(); };
        switch (instruction.action)
        {
        case KivAction::gotoFrame:
        case KivAction::gotoFrame2:
        case KivAction::storeRegister:
        case KivAction::jump:
        case KivAction::jumpIf:
        case KivAction::with:
            // For jumps and with, this word only holds the place until streamOf knows the goal.
            return {std::uint32_t(instruction.word)};
        case KivAction::setTarget:
        case KivAction::gotoLabel:
            return {text(instruction.texts[0])};
        case KivAction::getUrl:
            return {text(instruction.texts[0]), text(instruction.texts[1])};
        case KivAction::push:
        case KivAction::constantPool:
        {
            // This numbers the values, so blocks must be made in the order of the instructions.
            const auto values =
                listOf(instruction.values, [&](const Operand& value) { return numberOf(value); });
            return {values.count, values.items.offset()};
        }
        case KivAction::defineFunction:
        {
            // The first text is the function's name and the others are its parameters. The 0 in
            // the block below is the size of the body, which streamOf fills in.
            const auto parameters = listOf(std::span(instruction.texts).subspan(1), text);
            const KivValueBlock pool = KivFunctionBlock::unusedPool();
            return {text(instruction.texts[0]), parameters.count, parameters.items.offset(), 0, pool.count,
                    pool.items.offset()};
        }
        default:
            return {};
        }
    }

    KivCode streamOf(const Code& code)
    {
        const std::vector<Instruction>& instructions = code.instructions();
        // All blocks are made before the first action is written, because making them adds texts
        // and lists to the image, and those would land in the middle of the code.
        std::vector<std::vector<std::uint32_t>> blocks;
        for (const Instruction& instruction : instructions)
            blocks.push_back(blockOf(instruction));

        m_image.align();
        std::vector<std::uint32_t> starts;
        for (std::size_t i = 0; i < instructions.size(); ++i)
        {
            // An action is one byte, and its block, if it has one, starts at the next multiple of
            // 4. A jump at 100 has its word at 104, and the next action starts at 108.
            starts.push_back(m_image.size());
            m_image.append(&instructions[i].action, 1);
            if (!blocks[i].empty())
                m_image.addAll(blocks[i]);
        }
        // One more start, for the end of the code: the last instruction needs a place behind it,
        // and a jump may lead there. It also gives empty code a starts[0].
        starts.push_back(m_image.size());
        m_image.append("", 1);
        m_image.align();

        for (std::size_t i = 0; i < instructions.size(); ++i)
        {
            const KivAction action = instructions[i].action;
            // Padding goes before a block and never behind it, so a block ends exactly where the
            // next instruction starts, and its words can be found by counting back from there.
            const std::uint32_t behind = starts[i + 1];
            const auto goal = [&] { return starts[code.placeOf(instructions[i].to)]; };
            // Jumps are stored relative to the instruction behind them: with that at 108, a goal
            // at 140 gives 32. A goal at 60 gives -48, as the unsigned difference wraps to the
            // same bits.
            if (action == KivAction::jump || action == KivAction::jumpIf)
                m_image.replace(behind - 4, goal() - behind);
            else if (action == KivAction::with)
                m_image.replace(behind - 4, goal());
            else if (action == KivAction::defineFunction)
                m_image.replace(behind - sizeof(KivFunctionBlock) + offsetof(KivFunctionBlock, bodySize),
                                goal() - behind);
        }
        return KivCode::fromOffset(starts[0]);
    }

    // ---- Timelines

    KivActionRecord recordOf(const Code& code) { return {.actions = streamOf(code)}; }
    KivLabelRecord recordOf(const FrameLabel& label) { return {.label = m_image.addText(label.name)}; }
    KivWordRecord recordOf(const KivWordRecord& record) { return record; }
    KivPlaceRecord recordOf(const Placing& placing)
    {
        KivPlaceRecord record = placing.record;
        if (!placing.name.empty())
        {
            // The flag is set together with the field, and a placing without a name or actions
            // leaves both as its record had them.
            record.flags |= KivPlaceRecord::kName;
            record.name = m_image.addText(placing.name);
        }
        if (!placing.actions.empty())
        {
            record.flags |= KivPlaceRecord::kClipActions;
            // The record refers to the list's head, so the head is added as a record of its own,
            // behind the actions and their code.
            record.clipActions =
                m_image.add(listOf(placing.actions,
                                   [&](const ClipAction& action) {
                                       return KivClipAction{action.events, action.key, streamOf(action.code)};
                                   }));
        }
        return record;
    }

    KivFrameList timelineOf(const Timeline& timeline)
    {
        const auto addRecord = [&](const FrameRecord& record) {
            return std::visit([&](const auto& r) { return m_image.add<KivFrameRecord>(recordOf(r)); },
                              record);
        };
        // A frame is a list of references to its records, and the timeline is a list of such
        // frames. Each record is completed, with its scripts, before the reference to it is taken.
        return {listOf(timeline,
                       [&](const std::vector<FrameRecord>& frame) { return listOf(frame, addRecord); })};
    }

    // ---- Characters

    template<class Source>
    Ref<KivCharacter> slotOf(const Source& character)
    {
        return m_image.add<KivCharacter>(recordOf(character));
    }
    Ref<KivCharacter> slotOf(const Imported& import)
    {
        // The import notes the number of the slot that write is about to fill with the null
        // returned here.
        m_imports.push_back(
            {m_image.addText(import.movie), m_image.addText(import.symbol), std::int32_t(m_slots.size())});
        return nullptr;
    }

    KivSpriteRecord recordOf(const Timeline& timeline) { return {.timeline = timelineOf(timeline)}; }
    KivFontRecord recordOf(const Font& font)
    {
        return {.name = m_image.addText(font.name), .glyphs = m_image.addAll(font.glyphs)};
    }
    KivMorphRecord recordOf(const KivMorphRecord& record) { return record; }

    // Takes the records that have a handle and sets it to the character's own number. The
    // overloads that name their type exactly are preferred to this template.
    template<class Record>
    requires requires(Record record) { record.handle; }
    Record recordOf(Record record)
    {
        record.handle = KivHandle(m_slots.size());
        return record;
    }

    KivEditTextRecord recordOf(const EditText& field)
    {
        KivEditTextRecord record = field.record;
        record.text = m_image.addText(field.text);
        record.variable = m_image.addText(field.variable);
        return record;
    }

    KivButtonRecord recordOf(const Button& button)
    {
        KivButtonRecord record{.triangleCount = std::uint32_t(button.triangles.size()),
                               .vertices = m_image.addAll(button.vertices).items,
                               .triangles = m_image.addAll(button.triangles).items,
                               .parts = m_image.addAll(button.parts),
                               .sounds = button.sounds ? m_image.add(*button.sounds) : nullptr};
        // Each vertex counts as a box without size, so the bounds grow to take in all of them.
        for (const KivPoint vertex : button.vertices)
            KivExtendBounds({}, record.hitBounds, {vertex.x, vertex.y, vertex.x, vertex.y});
        record.conditions =
            listOf(button.conditions,
                   [&](const Button::Condition& condition) {
                       return KivButtonCondition{condition.transitions, streamOf(condition.code)};
                   });
        return record;
    }

    KivStaticTextRecord recordOf(const StaticText& text)
    {
        KivStaticTextRecord record = text.record;
        // The run is taken by value, because its record is changed here while the parts are const.
        record.runs = listOf(text.runs,
                             [&](StaticText::Run run)
                             {
                                 run.record.glyphs = m_image.addAll(run.glyphs);
                                 return run.record;
                             });
        return record;
    }

    Image m_image, m_constants;
    std::vector<Ref<KivCharacter>> m_slots;
    std::vector<KivImport> m_imports;
    // A value's position in this list is the number that scripts use for it.
    std::vector<KivConstant> m_values;
};

} // namespace

Images writeImages(const Parts& parts)
{
    // Each call needs a fresh Writer: write moves the images out and leaves its lists filled.
    return Writer().write(parts);
}

} // namespace Forge::Movie
