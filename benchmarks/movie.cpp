#include "hot_path.h"
#include "lab/movie/movie_host.h"

using namespace Forge::Movie;

static Parts partsOf(const std::string& source)
{
    return compile("main", {"", [&](const std::string&) { return source; }});
}

// Locals, integers, numbers, a comparison and a jump.
HOT_PATH("movie: simple actions", at_least(40, "M/s"))
{
    constexpr int kRounds = 10'000;
    const std::string loop = "for (var i = 0; i < 10000; i++) { sum = sum + i * 2; bits ^= i; }";
    const auto actionsOf = [](const std::string& body)
    {
        return std::get<Code>(
                   partsOf("script { function run() { var sum, bits, i; " + body + " } }").timeline[0][0])
            .instructions()
            .size();
    };
    const std::size_t perRound =
        actionsOf(loop) - actionsOf("i = 0;") - 1; // the jump into the loop is done once

    Lab::MovieHost host(
        Lab::MovieHost::written({{"main", "script { function run() { var sum, bits; " + loop + " } }"}}));
    host.start("main");
    for (auto _ : state)
        KivCallFunction("run");
    state.SetItemsProcessed(state.iterations() * kRounds * perRound);
}

// Checked, too. Scripts, texts and animations, as in a screen, but many times as much.
HOT_PATH("movie: relocate 1 MB", at_most(3, "ms"))
{
    const Images images = writeImages(partsOf(R"(repeat i(910) { clip {
        text label(width: 200, bind: "title" + i)
        frame a {} frame b(length: 4) { move label(x: 20) }
        script {
            function show(row) { if (row > i && _parent.shown) this["name" + row] = "$" + (1000 + row); else goTo("b"); }
        } } })"));
    if (images.movie.size() < 1 << 20)
        state.SkipWithError(("only " + std::to_string(images.movie.size()) + " bytes").c_str());
    Lab::MovieHost host([&](const std::string&) { return images; });
    host.loadsLate = true;
    for (auto _ : state)
    {
        state.PauseTiming();
        KivLoadMovieInto("", "_level0");
        KivLoadMovieInto("main", "_level0");
        host.step();
        state.ResumeTiming();
        host.answerLoads();
    }
}

// Each plays an animation in a loop; every fifth also has a script for each frame.
HOT_PATH("movie: update 500 clips", at_most(200, "us"))
{
    Lab::MovieHost host(Lab::MovieHost::written({{"main", R"(
        symbol mover { text t(width: 9, text: "x") frame on(length: 60, then: "on") { move t(x: 60) } }
        symbol thinker {
            text t(width: 9, text: "x") frame on(length: 60, then: "on") { move t(x: 60) }
            script { function onEnterFrame() { _y = ++ticks % 100; } }
        }
        repeat i(100) { mover() mover() mover() mover() thinker() })"}}));
    host.start("main");
    for (auto _ : state)
        KivUpdate(16);
}

HOT_PATH("movie: update and draw the example menu", at_most(10, "us"))
{
    Lab::MovieHost host(Lab::MovieHost::built());
    host.start("example/menu");
    for (auto _ : state)
        host.step();
}
