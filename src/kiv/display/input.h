// Pointer and keys: what the host has queued reaches the listening clips and the buttons, once in a frame.
#pragma once

#include "kiv/display/object.h"

struct KivInputWord
{
    std::uint32_t bits;

    static KivInputWord ofPointer(std::uint32_t x, std::uint32_t y) { return {x << 17 | (y & 0x7FFF) << 2}; }
    static KivInputWord ofKey(std::uint32_t key, std::uint32_t state, std::uint32_t source)
    {
        return {key << 17 | (state & 0x7F) << 10 | (source & 0xFF) << 2 | 1};
    }

    bool isKey() const { return bits & 1; }
    KivPoint pointer() const { return {float(bits >> 17), float(bits >> 2 & 0x7FFF)}; }
    std::uint32_t key() const { return bits >> 17; }
    bool isPress() const { return (bits >> 10 & 0x7F) == 0; }
    bool isRelease() const { return (bits >> 10 & 0x7F) == 1; }
    int source() const { return bits >> 2 & 0xFF; }
};

struct KivInputState
{
    // A button as it was last drawn.
    struct Hit
    {
        KivScope button;
        KivMatrix matrix;
    };

    KivVector<KivInputWord> queue;
    KivVector<Hit> hits; // the topmost last
    KivDisplayPtr focus; // a button
    bool selectHeld = false;
    KivPoint pointer = {-1, -1};

    void add(KivInputWord word);
};

void KivProcessInput();
