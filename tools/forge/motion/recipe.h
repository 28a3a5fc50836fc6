// What to make of key poses and gaits: the files content/motion/clips/*.txt. Their README shows the words.
#pragma once

#include "forge/motion/touch.h"
#include "forge/motion/track.h"

namespace Motion
{

struct Sources
{
    Body body;
    Gaits gaits;
    KeyedMotions keys;
};

struct Recipe
{
    std::string name, place; // file and line, for complaints

    struct Run
    {
        Stride stride;
        std::optional<float> until; // another speed,
        int frames = 0;             // after so many frames
        explicit operator bool() const { return stride.gait; }
    };
    Run from, to;
    std::vector<KeyedMotion> keys; // none: a loop of the run that it comes from
    bool mirrored = false, running = false, misses = false;
    float slower = 1, far = 1, turn = 0, leave = 0, lead = 0, lean = 0;
    int over = 8, after = 0;
    std::optional<int> touch, frames;
    std::optional<int> hurries;   // about the frame of the first touch; only what comes before it is sped up
    bool catches = false;         // the hands keep the ball and draw it to the chest
    std::optional<float> height;  // of the ball's centre at the first touch
    std::optional<Vector3> meets; // the ball's centre when hands stop it, from the clip's start
    BallFlight ball;
};

std::vector<Recipe> readRecipes(const Sources& sources, std::string_view text, std::string_view file);

} // namespace Motion
