// Lays out the movies' texts and renders each into a texture, at the size that it has in the picture.
#pragma once

#include "kiv/host/callbacks.h"
#include "qvgl/state/tar.h"

struct KivAuxTextRecord
{
    OwnedShape picture; // covers the letters' ink; null for a text of blanks
    QVGL::TAR texture;
    KivBounds ink;        // where the picture lies, in the units of the request
    std::uint32_t colour; // 0xAARRGGBB
    bool cut;             // the text did not fit into its rectangle
};

// Registers the menus' fonts, unless they are there already.
void KivAuxFontsInit();

// `scale` is in pixels per unit. An unknown font's name means the first font. Returns null if no font is
// loaded. `lines` receives the number of all lines, shown or not.
KivAuxTextRecord* KivAuxCreateText(const KivTextRequest& request, float scale, int& lines);
void KivAuxReleaseText(void* record);
