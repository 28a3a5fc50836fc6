// What the source language cannot say, and the limits. The rest of the scripts' rules is `lab movie --check`.

#include "kiv/stage.h"

using namespace Forge::Movie;
using Action = KivAction;

// Wraps the code in a with block on the named object. The label ends the block and is also where
// the player goes on if there is no such object.
static Code within(const char* object, const Code& inside)
{
    Code code;
    const Label end = code.newLabel();
    code.push(object).add(Action::getVariable).jump(Action::with, end);
    for (const Instruction& instruction : inside.instructions())
        code.add(instruction);
    return code.place(end);
}

TEST(KivInterpreter, actionsThatNoScriptIsMadeOf)
{
    const auto text = [](Action action, std::vector<std::string> texts)
    { return Instruction{.action = action, .texts = texts}; };
    // The code is taken by value, so calls extend a copy and can be nested to trace several
    // variables in turn.
    const auto show = [](Code code, const char* name)
    { return code.push(name).add(Action::getVariable).add(Action::trace); };
    const auto pool = [](const char* entry)
    { return Instruction{.action = Action::constantPool, .values = {Constant(entry)}}; };
    // f is defined under the first pool and keeps it, so its entry 0 is "its own" even after the
    // second pool has come. Outside, entry 0 is then "later", and entry 1 lies beyond the pool and
    // traces as nothing. It is pushed first and so traced last.
    Code pooled;
    const Label end = pooled.newLabel();
    pooled.add(pool("its own")).add({.action = Action::defineFunction, .texts = {"f"}, .to = end});
    pooled.push(PoolEntry{0}).add(Action::returnValue).place(end).add(pool("later"));
    pooled.push(0, "f")
        .add(Action::callFunction)
        .add(Action::trace)
        .push(PoolEntry{1}, PoolEntry{0})
        .add(Action::trace)
        .add(Action::trace);

    // Inside a with, names that the object lacks are found on the timeline around it. setProperty
    // takes 7, 0 and "/inner" off the stack and leaves 0 and "inner" to getProperty. The label in
    // "inner:last" is looked up in inner, but it is main that goes to the frame found. call runs
    // the script of frame b while the current frame stays 2.
    const std::pair<Code, const char*> kCases[] = {
        {pooled, "trace its own | trace later | trace "},
        {show(within("inner", show(show(Code(), "v"), "outerOnly")), "v"),
         "trace inner | trace outer | trace main"},
        {show(within("nothing", saying("skipped")), "v"), "trace main"},
        {show(show(Code()
                       .add(text(Action::setTarget, {"inner"}))
                       .push("w", 1)
                       .add(Action::setVariable)
                       .push("")
                       .add(Action::setTarget2),
                   "w"),
              "inner.w"),
         "trace  | trace 1"},
        {Code()
             .push("inner", 0, "/inner", 0, 7)
             .add(Action::setProperty)
             .add(Action::getProperty)
             .add(Action::trace),
         "trace 7"},
        {show(Code().push("v").add(Action::defineLocal2), "v"), "trace main"},
        {show(Code().push(2.0f).add({Action::gotoFrame2, 0}), "_currentframe"), "trace 2"},
        {show(Code().push("inner:last").add({Action::gotoFrame2, 0}), "_currentframe"),
         "trace 3 | trace frame b"},
        {show(Code().add({Action::gotoFrame, 3}).add(Action::previousFrame), "_currentframe"),
         "trace 3 | trace frame b"},
        {show(Code().push("B").add(Action::call), "_currentframe"), "trace frame b | trace 2"},
        {Code()
             .add(Action(0x44))
             .add(text(Action::gotoLabel, {"b"}))
             .add(Action(0xFF))
             .push("on")
             .add(Action::trace),
         "trace on"},
        {Code()
             .add(text(Action::getUrl, {"FSCommand:go", "far"}))
             .add(text(Action::getUrl, {"page.html", ""})),
         "command go(far)"},
        {Code().push("data", "inner").add(Action::getUrl2), "ask data"},
        {Code().push("inner").add(Action::enumerate).add(Action::trace), "trace v"}};
    for (const auto& [code, expected] : kCases)
    {
        Parts parts = partsOf(R"(
            clip inner { script { v = "inner"; } }
            frame a {} frame b { script { trace("frame b"); } } frame c {}
            script { v = "main"; outerOnly = "outer"; })");
        std::get<Timeline>(parts.characters[0]).resize(3, {FrameLabel{"last"}});
        // Holds inner on its first frame, as it would otherwise play on into the added ones.
        std::get<Timeline>(parts.characters[0])[0].push_back(Code().add(Action::stop));
        // The loose script has frame 1 to itself and frame a is the second, so this code runs
        // where _currentframe is 2.
        parts.timeline[1].push_back(code);
        Stage stage(parts);
        EXPECT_EQ(stage.takeLog(), expected);
    }
}

TEST(KivInterpreter, limitsAreSaidOnceAndThePlayerGoesOn)
{
    // With jump, each pass leaves a value behind and the stack fills. With an undefined value, the
    // with takes it off and skips to its label, which is the top again, so the stack stays level
    // and the script just never ends.
    const auto pushesForEver = [](Constant value, Action back)
    {
        Code code;
        const Label top = code.newLabel();
        return code.place(top).push(value).jump(back, top);
    };
    const auto only = [](Code code) { return Parts{.timeline = {{code}}}; };

    // f calls itself twice, so if only the deepest call were given up, the calls still to make
    // would double with each level. The whole script has to end. The clips lie too deep because
    // character 1 is placed inside itself.
    const std::pair<Parts, std::string> kCases[] = {
        {only(pushesForEver(1, Action::jump)), "a script has too many values on its stack"},
        {only(pushesForEver(Undefined(), Action::with)), "a script does not come to an end"},
        {only(Code().push(99, 99, "Array").add(Action::newObject).add(Action::setMember).add(Action::add)),
         "a script takes more than its stack holds"},
        {only(Code().push("", 22).add(Action::getProperty)), "a script names a property that there is not"},
        {only(Code().push(0).add(Action::call)), "calls lie too deep in each other"},
        {partsOf("script { function f() { f(); f(); } f(); }"), "calls lie too deep in each other"},
        {partsOf("script { for (;;) {} }"), "a script does not come to an end"},
        {partsOf("script { var a = []; a[2000000000] = 1; }"), "an array would be too long"},
        {partsOf("script { attachMovie('none', 'n', 1); }"), "attachMovie: there is no symbol none"},
        {partsOf("frame a { script { goTo('b'); } } frame b { script { goTo('a'); } }"),
         "a frame has too many scripts"},
        {{.timeline = {{placing(1, 1)}}, .characters = {Timeline{{placing(1, 1)}}}},
         "clips lie too deep in each other"},
        {partsOf("symbol s {} script { for (var i = 0; i < 20001; i++) attachMovie('s', 'n', i); }"),
         "the stage is full"}};
    for (auto [parts, limit] : kCases)
    {
        Placing witness = placing(-1, parts.add(Timeline(1)));
        witness.actions = {{KivEvent::kEnterFrame, saying("alive")}};
        // The witness goes in front so that it is on the stage before the failing script runs. Its
        // two traces show that frames go on afterwards.
        parts.timeline[0].insert(parts.timeline[0].begin(), witness);
        const auto play = [&parts = parts] { EXPECT_EQ(Stage(parts).after(2), "trace alive | trace alive"); };
        EXPECT_EQ(complaintsOf(play), "Kiv - " + limit + "\n");
    }
}

TEST(KivInterpreter, aValueHeldMoreOftenThanCanBeCountedStays)
{
    // 65540 holders are more than 65535, the most that 16 bits can count. splice leaves ten of
    // them; a count that had wrapped would free the text too early, and the memory could go to
    // other, so that all[0] was no longer a1.
    Lab::MovieHost host(Lab::MovieHost::written({{"main", R"(script {
        var text = "a" + 1, all = [];
        for (var i = 0; i < 65540; i++) all.push(text);
        all.splice(10);
        var other = "b" + 2;
        trace(all[0]); })"}}));
    host.start("main");
    EXPECT_EQ(host.log.back(), "trace a1");
}
