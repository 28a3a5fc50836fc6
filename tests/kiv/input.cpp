/*
 * Feeds pointer positions, keys and clicks to a movie on a Stage and compares what the movie
 * reports. Handlers trace what happened to them, the traces gather in the stage's log along with
 * sounds and commands, and stepping the stage and taking the log gives the text to compare. Input
 * is sent before the step that should show its effect. The last tests walk through a built menu
 * and watch how much memory is held while scripts run on.
 */
#include "kiv/stage.h"

using namespace Forge::Movie;

static constexpr int kLeft = 1, kRight = 2, kUp = 14, kDown = 15, kCross = 88, kTriangle = 84, kCircle = 304;

static std::string button(const std::string& name, int x, int y)
{
    std::string source = "button " + name + "(x: " + std::to_string(x) + ", y: " + std::to_string(y) +
                         ", width: 10, height: 10) {";
    for (const std::string event :
         {"rollOver", "rollOut", "press", "release", "dragOver", "dragOut", "releaseOutside"})
        source += " on " + event + " { trace('" + event + " " + name + "'); }";
    return source + " }\n";
}

// Key 0 is the pointer's button. The last argument counts controllers from 1 and scripts count
// them from 0: the 1 here is 0 in Key.getController, and 102 further down is 101.
static void press(int key, KivKeyState state = KivKeyState::pressed)
{
    KivInputButton(key, state, 1);
}

static std::string without(const std::string& word, std::string text)
{
    // Each search begins at the start again. The word must not be empty, as an empty one would be
    // found for ever.
    for (std::size_t at; (at = text.find(word)) != text.npos;)
        text.erase(at, word.size());
    return text;
}

TEST(KivInput, thePointerTakesButtonsThroughTheirStates)
{
    // The doubled clip makes a reach from 100 to 120, on top of below, which ends at 110.
    Stage stage(button("below", 100, 0) + "clip(x: 100, xscale: 200) {" + button("a", 0, 0) + "}" +
                button("b", 200, 0));
    const auto to = [](int x) { return [x] { KivInputPointer(x, 5); }; };
    const auto down = [] { press(0); };
    const auto up = [] { press(0, KivKeyState::released); };
    // A pressed button keeps the pointer to itself, so b hears nothing at 205 while a is held.
    // Letting go outside gives releaseOutside and rollOver, and the next report, though from the
    // same place, gives rollOut. A press begun on no button brings dragOver b but no release. In
    // the last step 0x8000 does not count, so x is still 205.
    const std::pair<std::function<void()>, const char*> kSteps[] = {{to(105), "rollOver a"},
                                                                    {to(119), ""},
                                                                    {down, "press a"},
                                                                    {to(205), "dragOut a"},
                                                                    {to(101), "dragOver a"},
                                                                    {up, "release a"},
                                                                    {down, "press a"},
                                                                    {to(0), "dragOut a"},
                                                                    {up, "releaseOutside a | rollOver a"},
                                                                    {to(0), "rollOut a"},
                                                                    {down, ""},
                                                                    {to(205), "dragOver b"},
                                                                    {up, ""},
                                                                    {to(205 + 0x8000), "rollOver b"}};
    for (const auto& [act, expected] : kSteps)
    {
        act();
        EXPECT_EQ(without("trace ", stage.after(1)), expected);
    }
}

TEST(KivInput, aButtonShowsItsStateCallsItsHandlersAndMayRemoveItself)
{
    Stage stage(R"(
        frame shown {
            button b(width: 10, height: 10) {
                up { text(width: 9, text: "up") } over { text(width: 9, text: "over") } down { text(width: 9, text: "down") }
                on release { goTo("gone"); }
            }
            script { b.ONPRESS = function () { trace([this, Key.getController(), onPress]); }; }
        }
        frame gone {})");
    EXPECT_EQ(stage.picture(), "text up");
    KivInputPointer(5, 5);
    stage.step();
    EXPECT_EQ(stage.picture(), "text over");
    press(0);
    EXPECT_EQ(stage.after(1), "trace /b,0,[function]");
    EXPECT_EQ(stage.picture(), "text down");
    press(0, KivKeyState::released);
    // The release has led to a frame without the button. If it were still there, this click would
    // trace once more.
    stage.click(5, 5);
    EXPECT_EQ(stage.after(1), "");
    EXPECT_EQ(stage.picture(), "");
}

TEST(KivInput, aShapeIsHitInItsTrianglesAndAButtonHasSounds)
{
    // The hit area is half of a 20 by 20 square. With the button at x 100, a click at (115, 15) is
    // (15, 15) within it, and 15 + 15 lies beyond the slanted side at 20, while (105, 5) is (5, 5)
    // and hits.
    const Button triangle = {{{KivButtonState::kHitTest, 1}},
                             {},
                             {{0, 0}, {20, 0}, {0, 20}},
                             {{0, 1, 2}},
                             {{.rollOver = 2, .release = 3}}};
    Stage stage(Parts{.timeline = {{placing(1, 4, "", 100)}},
                      .characters = {KivShapeRecord{}, KivSoundRecord{}, KivSoundRecord{}, triangle}});
    stage.click(115, 15);
    EXPECT_EQ(stage.after(1), "");
    stage.click(105, 5);
    EXPECT_EQ(stage.after(1), "sound 2 | sound 3");
}

TEST(KivInput, directionsMoveTheFocusOverTheGridOfNames)
{
    Stage stage("clip g0_0 {" + button("b0_0", 0, 0) + button("b1_0", 0, 0) + button("b0_1", 0, 0) +
                button("b9_1", 0, 0) + "}" + "clip g0_1 {" + button("c0_0", 0, 0) +
                "script { _left = '_parent.g0_0.b9_1'; function _right() { trace('asked'); return 1; } _down "
                "= _parent.g0_0.b1_0; } }");
    // The names give column and row. Right of b1_0 comes b9_1, further on though in another row;
    // left of b0_1 there is nothing, and down leaves the clip for g0_1. In c0_0 the clip's own
    // neighbours decide, given as a path, a function or the button itself. The function answers 1
    // and the focus stays, so _left still starts from c0_0.
    const std::pair<int, const char*> kSteps[] = {
        {kUp, "b0_0"},     {kRight, "b1_0"}, {kRight, "b9_1"}, {kLeft, "b0_1"}, {kLeft, ""}, {kDown, "c0_0"},
        {kRight, "asked"}, {kLeft, "b9_1"},  {kDown, "c0_0"},  {kDown, "b1_0"}, {kCross, ""}};
    for (const auto& [key, expected] : kSteps)
    {
        press(key, KivKeyState::released); // moves nothing
        press(key);
        stage.step();
        // A move may log the old button's rollOut too, so the last entry tells where the focus
        // went.
        const std::string last = stage.log.empty() ? "" : stage.log.back();
        EXPECT_EQ(without("rollOver ", without("trace ", last)), expected) << stage.takeLog();
        stage.log.clear();
    }
}

TEST(KivInput, listenersHearKeysAndClicksOnThemselves)
{
    // The inner clip reaches from 120 to 140, which is 100 plus twice its 10 to 20. So 115 misses,
    // and 140, the very edge, still hits.
    Stage stage(R"(clip(x: 100, xscale: 200) { clip(x: 10) {
        text(width: 10, height: 10)
        script {
            function onKeyUp() { trace([Key.getAscii(), Key.getCode(), Key.getController()]); }
            function onRelease() { trace("on"); }
            function onReleaseOutside() { trace("off"); }
        } } })");
    // getCode turns a, 97, into the capital's 65 and up, 14, into 38, but leaves 304 alone.
    for (const auto& [key, expected] :
         {std::pair{int('a'), "97,65,101"}, {kUp, "14,38,101"}, {304, "304,304,101"}})
    {
        KivInputButton(key, KivKeyState::released, 102);
        EXPECT_EQ(stage.after(2), std::string("trace ") + expected);
    }
    for (const auto& [x, expected] : {std::pair{115, "trace off"}, {140, "trace on"}})
    {
        stage.click(x, 5);
        EXPECT_EQ(stage.after(2), expected);
    }
}

TEST(KivInput, aKeyGoesToAButtonUnlessAListenerTakesIt)
{
    const Button keyed = {
        {},
        {{KivTransition::kPress, saying("pressed")}, {'k' << KivTransition::kKeyShift, saying("button")}}};
    Placing listener = placing(2, 2);
    listener.actions = {{KivEvent::kKeyPress, saying("other key"), 'j'},
                        {KivEvent::kKeyPress, saying("listener"), 'k'}};
    for (const bool listens : {false, true})
    {
        Parts parts{.timeline = {{placing(1, 1)}}, .characters = {keyed, Timeline(1)}};
        if (listens)
            parts.timeline[0].emplace_back(listener);
        Stage stage(parts);
        press('k');
        // The button has no hit area, so this click must not bring "pressed" into the log.
        stage.click(0, 0);
        EXPECT_EQ(stage.after(2), listens ? "trace listener" : "trace button");
    }
    press('k'); // no object listens for keys any more
}

// The game's own files, from here on.
static Lab::MovieHost::Finder startingWith(const std::string& source)
{
    return [=, built = Lab::MovieHost::built()](const std::string& movie)
    { return built(movie == "main" ? source : movie); };
}

TEST(KivMenu, theExampleIsWalkedWithPadAndPointer)
{
    Stage stage(startingWith("example/menu"));
    stage.answers["data_options"] = "DIFFICULTY_LEVEL=3&OFFSIDE=1";
    const auto after = [&](std::initializer_list<int> keys)
    {
        for (const int key : keys)
        {
            stage.pressPad(key);
            stage.step(3);
        }
        return stage.takeLog();
    };
    EXPECT_EQ(after({kCross}), "load library | command game_start()");
    EXPECT_EQ(after({kUp, kUp, kCross}), "load example/options | ask data_options");
    // Right takes the difficulty from 3 round to 0, and left takes offside from 1 to 0.
    EXPECT_EQ(after({kRight, kDown, kLeft, kCross}),
              "command game_options(DIFFICULTY_LEVEL=0&OFFSIDE=0) | load example/menu");
    // The menu has come back with the options chosen, so cross alone opens them. Triangle leaves
    // without sending a command.
    EXPECT_EQ(after({kCross, kTriangle}), "load example/options | ask data_options | load example/menu");
    stage.click(300, 250);
    EXPECT_EQ(stage.after(1), "command game_exit_to_windows()");
}

TEST(KivMenu, nothingIsLostInAHundredThousandSteps)
{
    Stage stage(startingWith("example/menu"));
    constexpr int kRound[] = {kDown, kCross, kRight, kDown, kCross, kUp, kCross, kLeft, kCircle, kCircle};
    long most[2] = {};
    for (int step = 0; step < 100'000; step += 10)
    {
        stage.pressPad(kRound[step / 10 % std::size(kRound)]);
        stage.step(10);
        stage.log.clear();
        // Index 0 keeps the peak of the first 1000 steps, ten rounds of the keys, and index 1 that
        // of all later ones. A leak would raise the second.
        long& ofItsTime = most[step >= 1000];
        ofItsTime = std::max(ofItsTime, stage.held().blocks);
    }
    EXPECT_LE(most[1], most[0]);
}

TEST(KivMenu, functionsThatHoldEachOtherEnd)
{
    // all holds next, and next holds the scope with all, so counting references alone would never
    // free them. One such ring is dropped in each frame: 2000 steps may add fewer than 500 blocks,
    // while kept has to survive and count to 2001.
    Stage stage(R"(script {
        function counter() { var all = {n: 0, next: function () { return ++all.n; }}; return all.next; }
        var kept = counter();
        function onEnterFrame() { counter(); kept(); }
    })");
    const long before = stage.held().blocks;
    stage.step(2000);
    EXPECT_LT(stage.held().blocks, before + 500);
    EXPECT_EQ(KivCallFunction("kept"), "2001");
}
