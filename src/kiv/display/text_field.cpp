/*
 * Keeps three things in step: the variable that a field is bound to, the field's text, and the
 * host's text made from it. Reading, writing and refreshing each look at the variable first. Only
 * a refresh builds the host's text, and only when the text has changed or the host's was dropped.
 */
#include "kiv/display/text_field.h"

#include "kiv/script/variables.h"
#include "kiv/value/convert.h"

static std::string_view orEmpty(KivText text)
{
    return text ? text.get() : "";
}

void KivSetUpTextField(KivDisplayObject& object)
{
    KivTextField& field = *object.textField();
    const KivEditTextRecord& record = field.record();
    field.colour = record.colour;
    field.text = KivMakeString(orEmpty(record.text));
    const std::string_view variable = orEmpty(record.variable);
    // What stands before the first '$' is cut off: "a$b" gives "$b", and a name without one stays
    // whole.
    if (!variable.empty())
        field.variable =
            KivMakeString(variable.substr(variable.find('$') == variable.npos ? 0 : variable.find('$')));
    KivRefreshTextField(object);
}

// The text that it came with stays until the variable has had a value.
static void followVariable(KivDisplayObject& object)
{
    KivTextField& field = *object.textField();
    if (!field.variable)
        return;
    // A name of this kind is not looked up: it is itself the text.
    if (field.variable->name().kind == KivNameKind::textKey)
    {
        field.text = field.variable;
        return;
    }
    // Buttons have no members, so the search climbs past them to the nearest sprite; the field
    // must have one above it.
    KivDisplayObject* owner = object.parent.get();
    while (!owner->sprite())
        owner = owner->parent.get();
    const KivValuePtr value = KivGetVariable({owner}, field.variable->name(), KivLocals::none);
    if (!value->defined && !field.variableText)
        return;
    const KivStringPtr text = KivValueToText(*value);
    // A text set by a script stays until the variable changes: if the variable holds "5" and the
    // field is set to "7", it shows "7" until the variable is no longer "5".
    if (!field.variableText || field.variableText->text != text->text)
        field.text = field.variableText = text;
}

KivStringPtr KivGetFieldText(KivDisplayObject& object)
{
    followVariable(object);
    return object.textField()->text;
}

void KivSetFieldText(KivDisplayObject& object, KivValue& value)
{
    // Notes the variable's present value first, else the next look could take it for a change and
    // overwrite the new text.
    followVariable(object);
    object.textField()->text = KivValueToText(value);
}

void KivRefreshTextField(KivDisplayObject& object)
{
    KivTextField& field = *object.textField();
    followVariable(object);
    if (field.builtText && (field.builtText == field.text.get() || field.builtText->text == field.text->text))
        return;
    field.dropHostText();
    // Set after the drop, which clears it, and before the return, so that an empty text counts as
    // built.
    field.builtText = field.text;
    if (field.text->text.empty())
        return;
    const KivEditTextRecord& record = field.record();
    const auto* font = field.movie().character<KivFontRecord>(record.font);
    field.hostText = KivHost.createText({.font = font ? orEmpty(font->name) : "",
                                         .bounds = record.bounds,
                                         .alignment = record.alignment,
                                         .wordWrap = record.wordWrap != 0,
                                         .colour = field.colour,
                                         .size = record.size,
                                         .scroll = field.scroll,
                                         .text = field.text->text},
                                        field.maxScroll);
}

void KivReleaseHostData(const KivDisplayList& list)
{
    // Dropping clears builtText too, so a field that is refreshed later gets its host text anew.
    for (const KivDisplayPtr& object : list)
        if (KivTextField* field = object->textField())
            field->dropHostText();
        else if (const KivContainer* container = object->container())
            KivReleaseHostData(container->children);
}
