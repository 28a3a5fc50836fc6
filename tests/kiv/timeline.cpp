#include "kiv/stage.h"

using namespace Forge::Movie;

TEST(KivTimeline, loopsAndTellsLoadOnceThenEnterFrame)
{
    Placing child = placing(1, 1);
    child.actions = {{KivEvent::kLoad, saying("load")},
                     {KivEvent::kEnterFrame, saying("enter")},
                     {KivEvent::kPlaced, saying("placed")}};
    Stage stage(Parts{.timeline = {{saying("0"), child}, {saying("1")}},
                      .characters = {Timeline{{saying("child")}}}});
    EXPECT_EQ(stage.takeLog(), "trace placed | trace 0 | trace child | trace load");
    EXPECT_EQ(stage.after(1), "trace enter | trace 1");
    EXPECT_EQ(stage.after(1), "trace 0"); // the tick that goes back to the start does nothing else
    EXPECT_EQ(stage.after(1), "trace enter | trace 1");
}

TEST(KivTimeline, aJumpBackKeepsWhatStillBelongs)
{
    Stage stage(R"(
        clip kept { frame a {} frame b {} }
        clip moved(x: 1) {}
        text note(width: 9, text: "written")
        symbol piece {}
        frame first { clip both { script { trace("in first"); } } }
        frame second { clip both { script { trace("in second"); } } clip late {} }
        script {
            function forth() { goTo("second"); kept.goTo("b"); moved._x = 5; note.text = "changed"; attachMovie("piece", "made", 0); }
            function back() { held = late; heldNote = note; goTo("first"); }
            function state() { return [kept._currentframe, moved._x, made, late, held, heldNote.text, both._name]; }
        })");
    EXPECT_EQ(stage.takeLog(), "trace in first");
    KivCallFunction("forth");
    EXPECT_EQ(stage.after(1), "trace in second");
    KivCallFunction("back");
    EXPECT_EQ(stage.after(1), "trace in first");
    EXPECT_EQ(KivCallFunction("state"), "3,5,/made,,,written,both");
}

TEST(KivTimeline, theRingRunsHandlersFirstAndAllThatFollowsInTheSamePass)
{
    Stage stage(R"(
        clip a { script { function onEnterFrame() { trace("a"); } } }
        clip b { script { function onEnterFrame() {
            trace("b");
            _parent.goTo("two");
            _parent.inner.onLoad = function () { trace("loaded"); };
            delete onEnterFrame;
        } } }
        frame one {}
        frame two {
            clip inner { script { trace("inner"); } }
            script { trace("two"); }
        })");
    EXPECT_EQ(stage.after(1), "trace b | trace a | trace loaded | trace two | trace inner");
    EXPECT_EQ(stage.after(1), "trace a");
}

TEST(KivTimeline, aClipSentToAFrameBeforeItsFirstTickIsSetUpOnce)
{
    Stage stage(R"(
        frame one {}
        frame two {
            clip sent { script { trace("set up"); } frame a { script { trace("a"); } } frame b { script { trace("b"); } } }
            clip stopped { text(width: 9, text: "shown") }
        }
        script { function go() { goTo("two"); sent.goTo("b"); stopped.stop(); } })");
    KivCallFunction("go");
    EXPECT_EQ(stage.after(3), "trace set up | trace b");
    EXPECT_EQ(stage.picture(), "text shown");
}

TEST(KivTimeline, framesMoveTheirElementsAndGoOn)
{
    Stage stage(R"(
        text t(width: 9, text: "t", x: 10)
        frame in1(length: 4, then: "out") { move t(x: 50, alpha: 0) }
        frame skipped { script { trace("skipped"); } }
        frame out(length: 2) { move t(x: 10, ease: "in") })");
    std::vector<float> way;
    for (int i = 0; i < 8; ++i, stage.step())
        way.push_back(stage.drawn.at(0).matrix.tx);
    EXPECT_EQ(way, (std::vector<float>{20, 30, 40, 50, 40, 10, 10, 10}));
    EXPECT_EQ(stage.drawn[0].colour.multiply[0], 0);
    EXPECT_EQ(stage.takeLog(), "");
}

TEST(KivTimeline, goToHoldsAtEveryTickOfAFrameThatPlays)
{
    for (int steps = 0; steps < 5; ++steps)
        for (const std::string frame : {"off", "loop"})
        {
            Stage stage(R"(
                frame loop(length: 3, then: "loop") { script { trace("loop"); } }
                frame off {}
                script {
                    function send(frame) { goTo(frame); }
                    function sendFromHandler(frame) { this.onEnterFrame = function () { delete onEnterFrame; goTo(frame); }; }
                })");
            stage.step(steps);
            KivCallFunction(frame == "off" ? "sendFromHandler" : "send", "",
                            std::array{std::string_view(frame)});
            stage.step(2);
            stage.log.clear();
            EXPECT_EQ(stage.after(3), frame == "off" ? "" : "trace loop") << frame << " after " << steps;
        }
}

TEST(KivTimeline, framesTakeTheirTimeAndTimersTheirs)
{
    Stage stage(R"(
        stage(tick: 20)
        script {
            var timer = setInterval(function () { trace(getTimer()); if (++calls == 3) clearInterval(timer); }, 50);
            clearInterval(never);
            function fill() { for (var i = 0; i < 70; i++) last = setInterval(fill, 1e6); clearInterval(last); clearInterval(-1); return last; }
            function now() { return getTimer(); }
        })");
    for (const auto& [elapsed, now] : {std::pair{0, "0"}, {50, "40"}, {9, "40"}, {1, "60"}, {940, "1000"}})
    {
        KivUpdate(elapsed);
        EXPECT_EQ(KivCallFunction("now"), now);
    }
    EXPECT_EQ(stage.takeLog(), "trace 40 | trace 100 | trace 140");
    EXPECT_EQ(complaintsOf([] { EXPECT_EQ(KivCallFunction("fill"), "64"); }),
              "Kiv - all timers are in use\n");
}
