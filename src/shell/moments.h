// The moments that have a table of steps (steps.h), and the places of each in their order.
#pragma once

#include "shell/steps.h"

// Once, when settings, files and the timer stand. What a step begins it ends through the shutdown list.
enum class StartUp
{
    device, // for drawing, where another than the machine's own is wanted
    window,
    input,
    maths,
    renderer,
    fonts,
    database,
    display,
    matchData, // what stays in memory for all matches
    language,
    savedFiles,
    commands,
    renderConfig,
    presentation,
    audio,
    link
};

enum class FrontEndEntry
{
    menus,
    fonts,
    colours,
    formations,
    season,
    results, // of the match that has just ended
    modes,
    saves // after the others, so that nothing of a special match gets into a file
};
enum class FrontEndStep // 1/60 s, with an input frame of its own
{
    network,
    menus,
    afterMenus // what calls their movies, or looks at what they have decided
};
enum class FrontEndExit
{
    competition,
    season,
    modes,
    menus,
    fonts,
    textures
};

// Each place is a block whose time is printed under its name (match.cpp).
enum class MatchEntry
{
    enter,
    loader,
    kits,
    flow,
    simulation,
    scripts,
    choreography,
    startGame,
    sound,
    weather,
    database,
    scene,
    loadFiles,
    loaded,
    audio,
    devices,
    replay,
    finished
};
enum class MatchStart // at the entry, and again when the match is played once more
{
    controllers,
    sheets,
    seed,
    simulation,
    weather,
    kits,
    replay,
    audio
};
enum class PeriodStart
{
    simulation,
    texts,
    replay,
    kits,
    scene
};
enum class MatchStep // 1/60 s, with an input frame of its own
{
    flow,
    menus,
    crowd,
    audio,
    tracking,
    replayViewer,
    simulation,
    camera,
    replay,
    cutScenes,
    link,
    period // whether it is over
};
enum class PausedMatchStep // the same while the match's clock is paused
{
    menus
};
enum class MatchEnd
{
    poses,     // captured for pictures; they hold nodes of the simulation's animation
    cutScenes, // the one that is playing gives the simulation's bodies back
    simulation,
    events,
    audio,
    scene,
    sketches,
    replay,
    texts,
    menus
};

// What a frame shows, from the back to the front, in menus and match alike.
enum class Picture
{
    scene,
    menus,
    notices // about the link to other machines
};
