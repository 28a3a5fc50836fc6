// For the tests of the movie player: a host that checks at its end that it got everything back.
#pragma once

#include "lab/movie/movie_host.h"

#include <gtest/gtest.h>

namespace Movie = Forge::Movie;

struct HeldBefore
{
    Lab::MovieHost::Held before = Lab::MovieHost::held();
    ~HeldBefore() { EXPECT_EQ(Lab::MovieHost::held(), before) << "the player has kept something"; }
};

class Stage : HeldBefore, public Lab::MovieHost
{
public:
    // Each starts the movie "main"; the log then holds what its first frame did.
    explicit Stage(Finder finder) : MovieHost(std::move(finder))
    {
        start("main");
        std::erase(log, "load main");
    }
    explicit Stage(const std::string& source, std::map<std::string, std::string> others = {})
        : Stage(written((others["main"] = source, others)))
    {
    }
    explicit Stage(const Movie::Parts& parts)
        : Stage(Finder([parts](const std::string&) { return writeImages(parts); }))
    {
    }

    std::string after(int steps)
    {
        step(steps);
        return takeLog();
    }

    std::string picture()
    {
        std::string all;
        for (const Drawn& one : drawn)
            all += (all.empty() ? "" : " | ") + one.what;
        return all;
    }
};

// For what the source language does not say.
inline Movie::Code saying(const char* text)
{
    return Movie::Code().push(text).add(KivAction::trace);
}

inline Movie::Placing placing(int depth, int character, std::string name = "", float x = 0)
{
    return {{.flags = KivPlaceRecord::kCharacter | KivPlaceRecord::kMatrix,
             .depth = depth,
             .character = character,
             .matrix = {.tx = x}},
            std::move(name)};
}

inline Movie::Parts partsOf(const std::string& source)
{
    return Movie::compile("main", {"", [&](const std::string&) { return source; }});
}

// What it writes to the program's log.
inline std::string complaintsOf(auto work)
{
    testing::internal::CaptureStdout();
    work();
    return testing::internal::GetCapturedStdout();
}
