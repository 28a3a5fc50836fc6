/*
 * Walks the display lists from the levels down and hands shapes and texts to the host. drawList
 * and KivRenderCharacter call each other, each level of the tree with its own copy of the context,
 * so nothing has to be undone on the way back. The host, however, keeps what was set last, so
 * matrix and colour must be set before each thing that is drawn. A mask is drawn twice, once to
 * open it and once to close it.
 */
#include "kiv/display/render.h"

#include "kiv/display/bounds.h"
#include "kiv/display/text_field.h"
#include "kiv/host/runtime.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"

namespace
{

// Handed down by value: the calls are the stack of matrices and colours.
struct KivRenderContext
{
    KivMatrix matrix;
    KivColourTransform colour;
    KivMaskMode mode = KivMaskMode::none;

    void ConcatMatrix(const KivMatrix& inner)
    {
        matrix = KivMultiplyMatrices(matrix, inner);
        KivHost.setMatrix(matrix);
    }

    // What is added further in is not dimmed by what multiplies further out.
    void ConcatColour(const KivColourTransform& inner)
    {
        for (std::size_t i = 0; i < 4; ++i)
        {
            colour.multiply[i] *= inner.multiply[i];
            colour.add[i] += inner.add[i];
        }
        KivHost.setColourTransform(colour);
    }
};

void drawList(const KivDisplayList& list, const KivRenderContext& context);

void drawShape(const KivMovie& movie, std::int32_t index, const KivRenderContext& context)
{
    if (const auto* shape = movie.character<KivShapeRecord>(index))
        KivHost.drawShape(shape->handle, context.mode);
}

void drawMorph(const KivMorphRecord& morph, float ratio, KivRenderContext context)
{
    for (const auto& [shape, alpha] : {std::pair{morph.from, 1 - ratio}, {morph.to, ratio}})
    {
        context.colour.multiply[0] = alpha;
        KivHost.setColourTransform(context.colour);
        drawShape(*morph.head.movie, shape, context);
    }
}

void drawStaticText(const KivStaticTextRecord& text, KivRenderContext context)
{
    constexpr float kPixelsPerAdvance = 0.05f;
    context.ConcatMatrix(text.matrix);
    const KivGlyphRun* before = nullptr;
    float advance = 0;
    for (const KivGlyphRun& run : text.runs.all())
    {
        // Runs with the same start follow one another, so the advance goes on across them; a
        // different start sets it back to 0.
        if (before && (run.x != before->x || run.y != before->y))
            advance = 0;
        before = &run;
        KivRenderContext ofRun = context;
        ofRun.ConcatColour(run.colour);
        const auto* font = text.head.movie->character<KivFontRecord>(run.font);
        for (const KivGlyph& glyph : run.glyphs.all())
        {
            KivRenderContext ofGlyph = ofRun;
            // The run's size scales the glyph. An advance of 200 moves the next glyph by 200 *
            // 0.05, thus 10 pixels, even if this one is not in the font and draws nothing.
            ofGlyph.ConcatMatrix({run.size, 0, 0, run.size, run.x + advance, run.y});
            if (font && glyph.glyph < font->glyphs.count)
                drawShape(*font->head.movie, font->glyphs.items[glyph.glyph], ofGlyph);
            advance += float(glyph.advance) * kPixelsPerAdvance;
        }
    }
}

void drawSprite(KivDisplayObject& object, const KivRenderContext& context)
{
    static constexpr KivName kType = "_type";
    KivSprite& sprite = *object.sprite();
    // Decided once for each instance: a "_type" that a script stores after the first drawing
    // changes nothing.
    if (!sprite.customControl)
        sprite.customControl = sprite.members.Find(kType) != nullptr;
    if (!*sprite.customControl)
        return drawList(sprite.children, context);
    const auto textOf = [&](const KivName& name)
    { return KivValueToString(*KivGetVariable({&object}, name, KivLocals::none)); };
    // The host gets the control in place of the sprite's children; within a mask neither is drawn.
    if (context.mode == KivMaskMode::none)
        KivHost.customControl(textOf(kType), textOf("_target"), KivMeasureCharacter(object));
}

// Masks consist only of shapes; other content is left out.
void KivRenderCharacter(KivDisplayObject& object, KivRenderContext context)
{
    // What is hidden takes all below it along, so its buttons are not noted as hits either.
    if (!object.instance || (object.properties && object.properties->visible < 0.5f))
        return;
    context.ConcatColour(object.colour);
    context.ConcatMatrix(object.matrix);

    const KivCharacter& character = *object.instance->character;
    const bool isMask = context.mode != KivMaskMode::none;
    if (object.sprite())
        drawSprite(object, context);
    else if (const KivButton* button = object.button())
    {
        // Noted before its children are drawn, so a button inside this one comes later in the
        // hits. The matrix already includes the button's own.
        if (!isMask)
            kiv().input.hits.push_back({KivScope(object), context.matrix});
        drawList(button->children, context);
    }
    else if (const KivTextField* field = object.textField(); field && !isMask)
    {
        // This may make or drop the host's text, so it comes before the test; an empty text has
        // none.
        KivRefreshTextField(object);
        if (field->hostText)
            KivHost.drawText(field->hostText);
    }
    else if (const auto* shape = character.as<KivShapeRecord>())
        KivHost.drawShape(shape->handle, context.mode);
    else if (const auto* morph = character.as<KivMorphRecord>())
        drawMorph(*morph, object.instance->ratio, context);
    else if (const auto* text = character.as<KivStaticTextRecord>())
        drawStaticText(*text, context);
}

void drawList(const KivDisplayList& list, const KivRenderContext& context)
{
    const auto clipDepthOf = [](const KivDisplayObject* object)
    { return object->instance ? object->instance->clipDepth : -1; };
    const auto drawAs = [&](KivMaskMode mode, KivDisplayObject* mask) {
        KivRenderCharacter(*mask, {context.matrix, context.colour, mode});
    };

    KivVector<KivDisplayObject*> masks;           // the one that reaches highest first
    for (std::size_t i = 0; i < list.size(); ++i) // a text that looks for its variable may make a level
    {
        KivDisplayObject* object = list[i].get();
        if (clipDepthOf(object) < 0)
        {
            // A mask with a clipDepth of 5 still holds for an object at depth 5 and is closed
            // before one at depth 6. The lowest reach is at the back, so the loop can stop at the
            // first mask that still holds.
            for (; !masks.empty() && clipDepthOf(masks.back()) < object->depth; masks.pop_back())
                drawAs(KivMaskMode::pop, masks.back());
            KivRenderCharacter(*object, context);
        }
        else if (context.mode == KivMaskMode::none)
        {
            // Sorted by reach, not by the order of opening: after a mask up to 5, one up to 9 goes
            // in front of it. While a mask is itself being drawn, masks inside it are passed over.
            masks.insert(std::ranges::upper_bound(masks, clipDepthOf(object), std::greater(), clipDepthOf),
                         object);
            drawAs(KivMaskMode::push, object);
        }
    }
    // Masks that reach past the end of the list are closed here, so that none holds for what the
    // caller draws next.
    for (KivDisplayObject* mask : masks)
        drawAs(KivMaskMode::pop, mask);
}

} // namespace

void KivRenderLevels(const KivDisplayList& levels)
{
    drawList(levels, {});
    // Otherwise the host would keep the matrix of the last object drawn.
    KivHost.setMatrix({});
}
