/*
 * Compiles movies written as text, plays some of them on a Stage and compares messages, drawn
 * texts and traces. MovieHost::written() turns a map of sources into a function that gives the
 * movie for a name, and a Stage takes either such a map or such a function. The tests go from
 * faults in the text, over layout and the behaviour of the library's grid, to the check of names
 * that refer to things outside a movie.
 */
#include "forge/forge.h"
#include "forge/movie/references.h"
#include "kiv/stage.h"

TEST(ForgeMovie, saysWhereAndWhatIsWrong)
{
    // The place is the line and the column where the faulty piece starts, both counted from 1.
    // Columns count characters, not bytes: in the second case "clip" is at 9, though the é before
    // it takes two bytes in UTF-8. A text without an end is reported at its opening quote, here
    // 22.
    const std::pair<std::string, std::string> kCases[] = {
        {"text(width: 9, text: 'é) ", "main.movie:1:22: this text has no end"},
        {"/* é */ clip {\n  text(width: 9)", "main.movie:1:9: this has no \"}\""},
        {"script {\n  var a = 1\n  a++; }", "main.movie:3:3: expected \";\", not \"a\""},
        {"polygon(points: '0,0 9')", "main.movie:1:1: a point is written x,y"},
        {"picture(width: 9, height: 9, file: 'a.png')",
         "main.movie:1:1: the picture \"a.png\" cannot be read"},
        {"script { a = 1x; }", "main.movie:1:14: 1x is no number"},
        {"script { if (a === 1) {} }", "main.movie:1:16: scripts have no \"===\": write \"==\""},
        {"script { let a; }", "main.movie:1:10: scripts have no \"let\": write \"var\""},
        {"script { switch (a) { case 1: continue; } }", "main.movie:1:31: \"continue\" stands in no loop"},
        {"script { f() = 1; }", "main.movie:1:10: only a variable or a member can be changed"},
        {"script { Math.sqrt(2); }", "main.movie:1:15: the player has no Math.sqrt"},
        {"script { trace(1, 2); }", "main.movie:1:10: trace takes 1 argument"},
        {"script { function random() {} }", "main.movie:1:10: random is built in"},
        {"script { a.length = 0; }", "main.movie:1:12: a length cannot be set: shorten an array with splice"},
        {"script { var date; }",
         "main.movie:1:14: date would hide the class Date: the player does not mind the case"},
        {"script { score = 1; Score = 2; }",
         "main.movie:1:21: Score and score are one name: the player does not mind the case"},
        {"text title(width: 9, bind: 'title')",
         "main.movie:1:1: title is both an element and a variable of this clip"},
        {"script { function f() { function g(n) { g(n); } } }",
         "main.movie:1:41: a function inside a function cannot call itself: move g out"},
        {"script { function f() { var g = function (n) { g(n); }; } }",
         "main.movie:1:48: a function inside a function cannot call itself: move g out"},
        {"script { function f() { return function (a) { return function () { return a; }; }; } }",
         "main.movie:1:75: a is a local of an inner function: a function in that cannot keep it"},
        {"const N = 1 script { N = 2; }", "main.movie:1:22: N is a constant"},
        {"frame a { script { goTo('b'); } }", "main.movie:1:25: this clip has no frame b"},
        {"frame a { clip c {} } frame b { move c(x: 1) }", "main.movie:1:33: there is no element c above"},
        {"frame a(lenght: 2)", "main.movie:1:9: frame has no lenght; it has name, then, length"},
        {"text(size: 9)", "main.movie:1:1: this text needs a width"},
        {"clip(x: GAP * 2) {}", "main.movie:1:9: there is no constant GAP"},
        {"repeat i(2) { clip c {} }", "main.movie:1:15: there is an element c already"},
        {"symbol s { s() }", "main.movie:1:12: \"s\" cannot stand here, and there is no such symbol above"},
        {"symbol s(x: 1) {}",
         "main.movie:1:10: x is an attribute of every element: call the parameter otherwise"},
        {"import 'absent'", "main.movie:1:8: there is no such movie"},
        {"import 'circle'", "circle.movie:1:8: movies that import each other never load"}};
    for (const auto& [source, message] : kCases)
        try
        {
            // "circle" is there in all cases but matters only to the one that imports it. There
            // main imports circle and circle imports main, so the fault is found in circle.movie.
            Lab::MovieHost::written({{"main", source}, {"circle", "import 'main'"}})("main");
            ADD_FAILURE() << source;
        }
        catch (const Forge::Error& error)
        {
            // The whole message is compared, so a change of wording or of a column has to be made
            // in the table too.
            EXPECT_EQ(error.what(), message);
        }
}

TEST(ForgeMovie, laysOutTablesWithStylesAndParameters)
{
    // The constant and the styles come from the imported movie. Only r0c0 and r1c1 of the four
    // cells get a value, so the other two draw nothing. The symbol's parameter "word" must win
    // over the global variable of the same name.
    Stage stage(
        R"(
        import "house"
        stage(left: 100)
        repeat row(2) { repeat column(2) {
            text(style: wide, x: column * GAP, y: -row * GAP / 4, size: 10 + row, bind: "r" + row + "c" + column)
        } }
        tag(word: "given")
        tag()
        script { r0c0 = "a"; r1c1 = GAP; _global.word = "not this"; })",
        {{"house", R"(const GAP = 30 style plain(size: 1, width: 5) style wide(style: plain, width: 80)
                              symbol tag(word: "default") { text(style: plain, bind: "word") })"}});
    // An assertion, because the lines below need the second drawn text to exist.
    ASSERT_EQ(stage.picture(), "text a | text 30 | text given | text default");
    // Row 1, column 1: x is 30 plus the stage's left of 100, y is -30 / 4.
    EXPECT_EQ(stage.drawn[1].matrix, (KivMatrix{.tx = 130, .ty = -7.5f}));
    // The element's own size, 10 + 1, wins over the 1 which the style inherits.
    EXPECT_EQ(stage.drawn[1].text.size, 11);
    // "wide" is based on "plain", and its own width of 80 replaces the 5.
    EXPECT_EQ(stage.drawn[1].text.bounds.right, 80);
}

// The pieces of the game's own library, beyond what the example uses.
TEST(ForgeMovie, theGridPassesOverCellsAndOnlyTheOpenOneHears)
{
    // These bodies are empty: the library here only declares the symbols and parameters that main
    // needs to compile. What runs is the built library, which the Stage gets from the function
    // below.
    std::map<std::string, std::string> sources = {{"library", R"(
        symbol choice(label: "") {}
        symbol grid(columns: 1, rows: 1, wrap: true, cells: "", active: true) {})"},
                                                  {"main", R"(
        import "library"
        repeat c(4) { choice(name: "cell" + c + "_0") }
        grid bar(columns: 4, wrap: false)
        clip dialog {
            choice cell0_0()
            grid buttons(active: false)
            script { function onSelect() { trace("dialog"); buttons.close(); _parent.bar.open(); } }
        }
        script {
            cell0_0.disabled = true;
            cell2_0._visible = false;
            function onFocus(column) { trace(column); }
            function onSelect() { trace("bar"); bar.close(); dialog.buttons.open(); }
        })"}};
    const auto built = Lab::MovieHost::built();
    Stage stage([&](const std::string& movie)
                { return (movie == "main" ? Lab::MovieHost::written(sources) : built)(movie); });
    // 2 moves right, 1 moves left and 88 selects.
    for (const int key : {2, 2, 88, 1, 88, 1, 1})
    {
        stage.pressPad(key);
        // The movie gets two steps after each key, so that its scripts have run before the next
        // one comes.
        stage.step(2);
    }
    // Columns 0 and 2 never appear, being disabled and invisible. The 1 between the two 88s leaves
    // no trace, since the bar is closed then and the dialog has a single cell. Of the last two
    // keys only the first finds a column, 1: further left there is just the disabled one, and the
    // grid does not wrap.
    EXPECT_EQ(stage.takeLog(), "load library | trace 1 | trace 3 | trace bar | trace dialog | trace 1");
}

TEST(ForgeMovie, refusesNamesThatLeadNowhere)
{
    const Forge::Movie::KnownNames known = {[](int id) { return id == 6; },
                                            [](const std::string& movie) { return movie == "here"; }};
    const auto check = [&](const char* source)
    { Forge::Movie::checkReferences("main.movie", source, known); };
    // Names put together at run time, such as '$' + id, pass, because the source does not tell
    // what they will be.
    EXPECT_NO_THROW(check("'$6' '$' + id; command('game_start'); loadVariables('data_help?id=' + id); "
                          "loadMovie('here', this); loadMovie('flags/f' + id, this); extern.game_state"));
    // Here the names are complete or have a fixed beginning that nothing matches. "game_state" is
    // good after extern but is no command, so the kinds of names are kept apart.
    for (const char* source : {"'$7'", "command('game_state')", "loadVariables('nothing?id=' + id)",
                               "extern.nothing", "menus.enterScreen('gone')", "clip(_type: 'nothing')"})
        EXPECT_THROW(check(source), Forge::Error) << source;
}
