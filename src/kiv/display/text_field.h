// What a text field says: its own text, the text of a variable in the sprite around it, or a key ("$123")
// that the host translates. The host makes a text once and draws it until it changes.
#pragma once

#include "kiv/display/object.h"

// All take a display object that shows a text field.
void KivSetUpTextField(KivDisplayObject& object);
KivStringPtr KivGetFieldText(KivDisplayObject& object);
void KivSetFieldText(KivDisplayObject& object, KivValue& value); // it holds until the variable changes
void KivRefreshTextField(KivDisplayObject& object);              // the host's text

void KivReleaseHostData(const KivDisplayList& list); // of all fields in it and below
