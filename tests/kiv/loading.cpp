#include "kiv/stage.h"

using namespace Forge::Movie;

TEST(KivLoading, aMovieWaitsForItsImportsAndSharesThem)
{
    Stage stage("", {{"library", "symbol piece { script { trace(this); } }"},
                     {"a", "import 'library' piece p()"},
                     {"b", "import 'library' script { attachMovie('piece', 'q', 1); }"}});
    stage.loadsLate = true;
    KivLoadMovieInto("a", "_level1");
    KivLoadMovieInto("a", "_level2");
    KivLoadMovieInto("b", "_level2"); // in its place
    KivLoadMovieInto("none", "_level3");
    KivLoadMovieInto("a", "no.such.clip");
    for (const char* expected :
         {"missing none | load b | load a", "load library", "trace _level1/p | trace _level2/q"})
    {
        stage.step();
        stage.answerLoads();
        EXPECT_EQ(stage.takeLog(), expected);
    }
    for (const auto& [level, left] : {std::pair{"_level1", 3}, {"_level2", 1}})
    {
        KivLoadMovieInto("", level);
        EXPECT_EQ(stage.held().movies, left);
    }
}

TEST(KivLoading, aMovieMayUnloadItselfAndItsCodeGoesWithIt)
{
    Stage stage("clip place {} script { function ask() { return [kept(), place.mine]; } }",
                {{"old", R"(
                    frame a {} frame b { script { trace("too late"); } }
                    script {
                        var mine = 1;
                        _global.kept = function () { return "alive"; };
                        setInterval(function () { trace("timer"); }, 1);
                        function leave() { goTo("b"); loadMovie("new", this); return "went on"; }
                    })"},
                 {"new", "script { var mine = 2; }"}});
    KivLoadMovieInto("old", "place");
    EXPECT_EQ(stage.after(2), "load old | trace timer");
    EXPECT_EQ(KivCallFunction("ask"), "alive,1");
    EXPECT_EQ(KivCallFunction("place.leave", "place"), "went on");
    EXPECT_EQ(stage.after(3), "load new");
    EXPECT_EQ(KivCallFunction("ask"), ",2");
    EXPECT_EQ(stage.held().movies, 2);
}

TEST(KivLoading, aFunctionOfAnUnloadedMovieDoesNotLiveOnInWhatTakesItsPlace)
{
    Stage stage("clip place {} frame a {} frame b {} frame c {}", {{"old", R"(script {
                    unloadMovie(this);
                    _parent.goTo("c"); // this frame puts a new, empty clip into the place
                    _global.late = function () { return "alive"; }; })"}});
    KivLoadMovieInto("old", "place");
    stage.step();
    EXPECT_EQ(stage.held().movies, 1);
    EXPECT_EQ(KivCallFunction("late"), "");
}

TEST(KivLoading, moviesThatImportEachOtherOrWhatIsNotThereDoNoHarm)
{
    const auto finder = [](const std::string& name)
    {
        const Imported import = {name == "main" ? "empty" : name, "piece"};
        return writeImages(
            name == "empty" ? Parts{.timeline = Timeline(1)}
                            : Parts{.timeline = {{placing(1, 1), saying("runs")}}, .characters = {import}});
    };
    const auto play = [&]
    {
        Stage stage(finder);
        KivLoadMovieInto("circle", "_level1");
        EXPECT_EQ(stage.after(3), "load empty | trace runs | load circle");
    };
    EXPECT_EQ(complaintsOf(play), "Kiv - empty does not export piece\n");
}

TEST(KivLoading, scriptsAndHostTalk)
{
    Stage stage(R"(script {
        function ask(source) { a = b = c = success = undefined; loadVariables(source); return [a, b, c, success]; }
        function tell(first, second) { command("game_" + first, second); command("bare"); extern.volume = 3; return extern.name + this; }
    } clip other {})");
    for (const auto& [answer, stored] :
         {std::pair{"a=1&b=hello+world&c=%41%3d%zz%4", "1,hello world,A=%zz%4,"},
          {"a=1&broken&c=3", "1,,,"},
          {"=0&a=x=y&b=", "x=y,,,"},
          {"&success=1", ",,,1"}})
    {
        stage.answers["data"] = answer;
        EXPECT_EQ(KivCallFunction("ask", "", std::array<std::string_view, 1>{"data"}), stored);
    }
    stage.answers["name"] = "Vorn";
    stage.log.clear();
    EXPECT_EQ(KivCallFunction("tell", "other", std::array<std::string_view, 2>{"go", "a=1"}), "Vorn/other");
    EXPECT_EQ(stage.takeLog(), "command game_go(a=1) | command bare() | extern volume=3 | ask name");
    EXPECT_EQ(KivCallFunction("absent"), "");
}
