// The one way through a movie image, to every offset in it. Checking, relocating and turning back are three
// passes that go this way, so none can miss what another touches. The order numbers the values of the
// scripts.
//
// A pass derives from KivWalk<itself>, and has
//     T* follow(Ref<T>& word, std::size_t count)    the records behind a word, null for none
//     void onValue(Ref<KivValue>& word)             the next operand of a push or pool
// It may hide the hooks, which get what they need as arguments: whether a record's words are offsets or
// references at that moment depends on the pass.
#pragma once

#include "kiv/image/records.h"

// Calls to hooks and to `follow` go through pass(), so a member that the pass declares under the
// same name takes the place of the one here at compile time, without virtual functions. `follow`
// gets the word by reference and may turn it into its other form. So the walk reads records
// through the pointer that `follow` returns and not through the word afterwards.
template<class Pass>
class KivWalk
{
public:
    // Goes through characters, then imports, then exports. The movie's own timeline is not walked
    // from here: a timeline is reached through a character slot, in walkCharacter.
    void walk(KivMovie& movie)
    {
        const std::span slots = list(movie.characters);
        // The count is 0 for an empty slot and 1 for a filled one, so the pass sees the word of an
        // empty slot too, but no character is walked for it.
        for (std::size_t i = 0; i < slots.size(); ++i)
            if (KivCharacter* character = pass().follow(slots[i], bool(slots[i])))
                walkCharacter(*character, int(i));
        for (KivImport& import : list(movie.imports))
        {
            // The name is kept as a pointer because onImport cannot tell whether the word in the
            // import is an offset or a reference by then.
            const char* from = pass().text(import.movie);
            pass().text(import.symbol);
            pass().onImport(import, from);
        }
        for (KivExport& exported : list(movie.exports))
        {
            pass().text(exported.symbol);
            pass().onIndex(exported.character);
        }
    }

    // The hooks.
    const char* text(KivText& word) { return pass().follow(word, 0); }
    // For words that may be null: such a word gives null and does not reach text().
    const char* optionalText(KivText& word) { return word ? pass().text(word) : nullptr; }
    // The count is 0 because the word does not tell how long the stream is. walkActions finds that
    // out by reading on to KivAction::end.
    const KivAction* actionAt(KivCode& word) { return pass().follow(word, 0); }
    void onBytes(const void*, std::size_t) {} // about to be read, behind the head of a record
    void onCharacter(KivCharacter&, int) {}
    void onIndex(std::int32_t) {}
    void onTimeline(KivFrameList&) {}
    // The frame counts from 0, and the timeline is the one that onTimeline got before its frames
    // were walked.
    void onLabel(KivFrameList&, const char*, int) {}
    void onImport(KivImport&, const char*) {}
    void onAction(const KivAction*) {}
    void onOperands(const KivAction*) {} // about to be read, up to there
    // The first action of the stream, and the place just behind its end action.
    void onEndOfActions(const KivAction*, const KivAction*) {}
    // The place that a distance counts from, and the distance. For a target that is known by
    // itself the distance is 0.
    void onJump(const KivAction*, std::int64_t) {}
    void onRegister(std::uint32_t) {}
    void onFunction(KivFunctionBlock&) {}
    void onVertex(int) {}

private:
    Pass& pass() { return static_cast<Pass&>(*this); }

    // Follows even an empty list, with a count of 0, so that its word is not missed. The count
    // comes from the list as it stands; a pass that must limit it has to do so in `follow`.
    template<class T>
    std::span<T> list(KivList<T>& records)
    {
        return {pass().follow(records.items, records.count), records.count};
    }

    // Returns the whole record whose head has told its type, after the pass has looked at its other bytes.
    template<class Record, class Head>
    Record& whole(Head& head)
    {
        // `follow` with a count of 1 has covered no more than the head, so the pass must hear of
        // the remaining bytes before the caller reads them. The cast needs a Record that begins
        // with its Head.
        pass().onBytes(&head + 1, sizeof(Record) - sizeof(Head));
        return reinterpret_cast<Record&>(head);
    }

    void walkCharacter(KivCharacter& character, int index)
    {
        // There is no default: a type that no case names goes straight on to onCharacter, with
        // nothing but its head looked at.
        switch (character.type)
        {
        case KivCharacterType::shape:
            whole<KivShapeRecord>(character);
            break;
        case KivCharacterType::sound:
        case KivCharacterType::bitmap:
            whole<KivSoundRecord>(character);
            break;
        case KivCharacterType::editText:
            walkEditText(whole<KivEditTextRecord>(character));
            break;
        case KivCharacterType::font:
            walkFont(whole<KivFontRecord>(character));
            break;
        case KivCharacterType::button:
            walkButton(whole<KivButtonRecord>(character));
            break;
        case KivCharacterType::sprite:
            walkTimeline(whole<KivSpriteRecord>(character).timeline);
            break;
        case KivCharacterType::movie:
            walkTimeline(whole<KivMovie>(character).timeline);
            break;
        case KivCharacterType::morph:
        {
            // The two ends of a morph are indices of characters, not words to follow, so the pass
            // gets them through onIndex.
            const auto& morph = whole<KivMorphRecord>(character);
            pass().onIndex(morph.from);
            pass().onIndex(morph.to);
            break;
        }
        case KivCharacterType::staticText:
            for (KivGlyphRun& run : list(whole<KivStaticTextRecord>(character).runs))
            {
                pass().onIndex(run.font);
                // The result is dropped. The call is there to show the pass the word and count of
                // the glyphs.
                list(run.glyphs);
            }
            break;
        }
        // Comes after the contents, so when the pass gets the character, the words inside it have
        // been followed.
        pass().onCharacter(character, index);
    }

    void walkEditText(KivEditTextRecord& field)
    {
        pass().onIndex(field.font);
        pass().optionalText(field.text);
        pass().optionalText(field.variable);
    }

    void walkFont(KivFontRecord& font)
    {
        pass().optionalText(font.name);
        for (const std::int32_t shape : list(font.glyphs))
            pass().onIndex(shape);
    }

    void walkButton(KivButtonRecord& button)
    {
        // The record does not say how many vertices it has; the highest index in the triangles
        // tells. Triangles {0, 1, 2} and {2, 1, 3} make it 4, and no triangles make it 0. The
        // triangles must therefore be walked before the vertices are followed.
        std::size_t vertices = 0;
        for (const KivTriangle& triangle :
             std::span(pass().follow(button.triangles, button.triangleCount), button.triangleCount))
            for (const int vertex : triangle)
            {
                // Before the index is used below: the maximum is taken unsigned, where an index of
                // -2 would become a huge count.
                pass().onVertex(vertex);
                vertices = std::max<std::size_t>(vertices, vertex + 1);
            }
        pass().follow(button.vertices, vertices);
        for (const KivButtonPart& part : list(button.parts))
            pass().onIndex(part.character);
        for (KivButtonCondition& condition : list(button.conditions))
            walkActions(condition.actions);
        // The sounds are optional. As with the character slots, the bool serves as a count of 0 or
        // 1.
        if (const KivButtonSounds* sounds = pass().follow(button.sounds, bool(button.sounds)))
            for (const std::int32_t sound :
                 {sounds->rollOut, sounds->rollOver, sounds->press, sounds->release})
                pass().onIndex(sound);
    }

    void walkTimeline(KivFrameList& timeline)
    {
        // Before the frames, so that a pass can prepare the timeline for the labels that onLabel
        // will bring.
        pass().onTimeline(timeline);
        const std::span frames = list(timeline.frames);
        for (std::size_t i = 0; i < frames.size(); ++i)
            for (Ref<KivFrameRecord>& word : list(frames[i]))
                walkFrameRecord(*pass().follow(word, 1), timeline, int(i));
    }

    void walkFrameRecord(KivFrameRecord& record, KivFrameList& timeline, int frame)
    {
        switch (record.kind)
        {
        case KivRecordKind::actions:
            return walkActions(whole<KivActionRecord>(record).actions);
        case KivRecordKind::unusedActions:
            return walkActions(whole<KivUnusedActionRecord>(record).actions);
        case KivRecordKind::label:
            return pass().onLabel(timeline, pass().text(whole<KivLabelRecord>(record).label), frame);
        case KivRecordKind::place:
            return walkPlace(whole<KivPlaceRecord>(record));
        case KivRecordKind::sound:
            // The word of a sound record is the index of a character. Those of `remove` and
            // `background` below are not, so there the pass sees just the bytes.
            return pass().onIndex(whole<KivWordRecord>(record).word);
        case KivRecordKind::remove:
        case KivRecordKind::background:
            whole<KivWordRecord>(record);
        }
    }

    void walkPlace(KivPlaceRecord& place)
    {
        // Without the flag the field holds no index, and it must not reach onIndex.
        if (place.flags & KivPlaceRecord::kCharacter)
            pass().onIndex(place.character);
        pass().optionalText(place.name);
        // Two steps: the word leads to a list, and the list's own word leads to the clip actions.
        if (place.clipActions)
            for (KivClipAction& action : list(*pass().follow(place.clipActions, 1)))
                walkActions(action.actions);
    }

    template<class Block>
    Block& operands(const KivAction*& next)
    {
        // Taking the operands moves `next` behind them. The pass hears of the new place before the
        // caller reads anything from the block.
        Block& block = KivTakeOperands<Block>(next);
        pass().onOperands(next);
        return block;
    }

    // The bodies of functions are part of their stream.
    void walkActions(KivCode& word)
    {
        const KivAction* const first = pass().actionAt(word);
        // The loop has no limit of its own and stops at KivAction::end. onAction comes before each
        // action is read, which is where a pass can keep the walk inside the image.
        for (const KivAction* next = first;;)
        {
            pass().onAction(next);
            const KivAction action = *next++;
            if (action == KivAction::end)
                return pass().onEndOfActions(first, next);
            // Relies on the order of the enumeration: actions below gotoFrame have no operands. A
            // new action with operands must come at or after gotoFrame and get a case in
            // walkOperands, or its operands would be read as actions.
            if (action >= KivAction::gotoFrame)
                walkOperands(action, next);
        }
    }

    void walkOperands(KivAction action, const KivAction*& next)
    {
        switch (action)
        {
        case KivAction::gotoFrame:
        case KivAction::gotoFrame2:
            operands<std::int32_t>(next);
            break;
        case KivAction::storeRegister:
            pass().onRegister(operands<std::uint32_t>(next));
            break;
        case KivAction::jump:
        case KivAction::jumpIf:
        {
            // `next` is already behind the operands here, so the distance counts from the
            // following action: 0 leads to that one.
            const std::int32_t distance = operands<std::int32_t>(next);
            pass().onJump(next, distance);
            break;
        }
        case KivAction::with:
            // The operand leads to an action directly, so it is reported as a jump of no distance
            // from there. The walk itself does not go to it.
            pass().onJump(pass().actionAt(operands<KivCode>(next)), 0);
            break;
        case KivAction::getUrl:
        {
            auto& block = operands<KivUrlBlock>(next);
            pass().text(block.url);
            pass().text(block.target);
            break;
        }
        case KivAction::setTarget:
        case KivAction::gotoLabel:
            pass().text(operands<KivText>(next));
            break;
        case KivAction::constantPool:
        case KivAction::push:
            for (Ref<KivValue>& value : list(operands<KivValueBlock>(next)))
                pass().onValue(value);
            break;
        case KivAction::defineFunction:
        {
            auto& function = operands<KivFunctionBlock>(next);
            pass().text(function.name);
            for (KivText& parameter : list(function.parameters))
                pass().text(parameter);
            // Reports where the body ends, but leaves `next` at its start. The loop in walkActions
            // then goes on through the body, so nested functions need no recursion.
            pass().onJump(next, function.bodySize);
            pass().onFunction(function);
            break;
        }
        default:
            break;
        }
    }
};
