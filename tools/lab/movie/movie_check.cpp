#include "lab/movie/movie_check.h"

#include "forge/forge.h"
#include "lab/movie/movie_host.h"

#include <sstream>

namespace Lab
{
namespace
{

// A line is "statements; expression -> its text". Each runs twice: with its variables in the clip, and as
// locals of a function.
constexpr const char* kCases = R"cases(
// Numbers and their texts
1 + 2 -> 3
isInteger(1 + 2) -> true
1 + 2.5 -> 3.500000
1 + true -> 2
isInteger(true + true) -> false
2.0 -> 2
-7 -> -7
0 * -1 -> 0
7 / 2 -> 3.500000
1 / 0 -> undefined
1 % 0 -> undefined
-7 % 3 -> -1
5.5 % 2 -> 1.500000
"6" * "7" -> 42
"10" - 4 -> 6
2147483647 + 1 -> -2147483648
16777216 * 1 + 1 -> 16777216
var id = 30013333; id - 1 -> 30013332
1e10 -> 10000000000
0xFFFFFFFF -> -1
undefined + 1 -> 1
2 + 3 * 4 - (1 - 2) -> 15
var n = 4; -n + +"2" -> -2
parseInt("12 goals") -> 12
parseInt("  -3.9") -> -3
parseInt(-3.9) -> -3
parseInt("goals") -> 0
parseInt("99999999999") -> 2147483647
parseFloat("+2.5e1x") -> 25
Number("Nando") + Number("Infante") -> 0
isInteger(Number(3)) -> true
isInteger(Number("3")) -> false
var n = 5; n++; isInteger(n) -> true
var n = "5"; n++; n + "," + isInteger(n) -> 6,false
6 & 3 | 8 ^ 1 -> 11
~5 -> -6
1 << 33 -> 2
-8 >> 1 -> -4

// The player's own operators
action.add("1", "2") -> 3
action.equals(1, 1.0005) -> true
action.equals(1, 1.002) -> false
action.less("9", "10") -> true
action.and(2, "x") -> false
action.or(0, 0.5) -> true
action.not("text") -> true
action.equals2("ABC", "abc") -> true
action.stringEquals("ABC", "abc") -> false
action.equals2("1", true) -> false
action.equals2(undefined, 0) -> false
action.equals2({}, []) -> true
action.strictEquals("a", "b") -> true
action.strictEquals(1, "1") -> false
action.greater(2.9, 2.1) -> false
action.greater("b", "A") -> true
action.less2(2.1, 2.9) -> true
action.less2("2.5", 3) -> true
action.stringAdd(1, 2) -> 12
action.stringExtract("hello", 0, 2) -> he
action.stringExtract("hello", 2, -1) -> ello
action.stringExtract("hello", 9, 2) + "." -> .
action.stringExtract("Zürich", 2, 99) -> ürich

// Comparisons, as a script means them
2.9 > 2.1 -> true
var a = 2.1, b = 2.9; [a < b, a > b, a <= b, a >= b, a <= a, a >= a] -> true,false,true,false,true,true
"2.5" > 2 -> true
"10" < "9" -> true
"a" < "B" -> true
"ABC" == "abc" -> false
var a = "ABC", b = "abc"; [a == b, a != b, a == a] -> false,true,true
var a = "3", b = 3; [a == b, a == 3, b == "3"] -> true,true,true
var a = "2.5"; a == 2 -> false
var a = "name", b = 0; a == b -> false
0.1 + 0.2 == 0.3 -> true
var a = 30013333, b = 30013332; [a == b, a == 30013332, a > b] -> false,false,true
var u; [u == undefined, u == null, u == 0, u == false] -> true,true,false,false
[this == _root, left == right, left == left] -> true,false,true

// What is true
[!0, !1, !0.5, !-1, !"", !"a", !undefined] -> true,false,false,false,true,false,true
[!{}, ![1], !this, !isInteger, !new Date()] -> false,false,false,false,false
[!"0", !"false", ![]] -> true,true,true
var half = 0.5; half ? "yes" : "no" -> yes
1 / 2 ? "yes" : "no" -> yes
0 || "" || "third" -> third
"first" && {a: 1}.a && 0 -> 0
var n = 0; true || n++; false && n++; n -> 0
var r = ""; for (var i = 0; i < 4; i++) r += (i & 1 && !(i & 2)) || i == 2 ? "y" : "n"; r -> nyyn

// Statements
var s = 0; for (var i = 1, j = 10; i <= 4; i++, j--) s += i * j; s -> 80
var n = 0; while (n < 5) n += 2; n -> 6
var n = 9; do n++; while (n < 5); n -> 10
var r = ""; for (var i = 0; ; i++) { if (i == 1) continue; if (i == 4) break; r += i; }; r -> 023
var r = ""; for (var v of [1, 2, 3, 4]) { if (v == 2) continue; if (v == 4) break; r += v; }; r -> 13
var r = ""; for (var a of ["a", "b"]) for (var b of [1, 2]) r += a + b; r -> a1a2b1b2
var r = []; for (var k in {a: 1, b: 2, c: 3}) r.push(k); r.sort(); r -> a,b,c
var r = ""; for (var a of [1, 2]) for (var k in {x: 1, y: 2}) { r += a; break; }; r -> 12
var r = ""; for (var k in undefined) r += k; r + "." -> .
var r = ""; for (var v of [1, 2, 3, "x"]) switch (v) { case 1: r += "a"; case 2: r += "b"; break; default: r += "d"; continue; case "x": r += "x"; }; r -> abbdx
var r = "none"; switch ("A") { case "a": r = "small"; }; r -> none
var a, b; a = b = 3; a * b -> 9
var n = 7; n -= 1; n *= 3; n /= 2; n %= 5; n <<= 2; n |= 1; n -> 17
var n = 1; [n++, n, ++n, n--, --n] -> 1,2,3,3,1
var o = {n: 1}; [o.n++, o.n += 5, --o["n"], o.n] -> 1,7,6,6
var a = [5, 6], i = 0; a[i++] += 10; [a, i] -> 15,6,1

// Functions
function add(a, b) { return a + b; }; add(2, 3) -> 5
var r = later(); function later() { return "hoisted"; }; r -> hoisted
function nothing() {}; nothing() -> undefined
function second(a, b) { return b; }; [second(1), second(1, 2, 3)] -> ,2
function find() { for (var k in {a: 1, b: 2}) return; }; [find(), 1] -> ,1
var n = 0; function next() { return ++n; }; function pair(a, b) { return a + ":" + b; }; pair(next(), next()) -> 1:2
var n = 1; function bump() { return n += 10; }; n > bump() -> false
(function (x) { return x * 2; })(21) -> 42
var x = "outer"; function f(x) { var y = x; return y; }; f("inner") + x -> innerouter
function f() { var n; n = n + 1; return n; }; f(); f() -> 1
function f(a, A) { return a + A; }; f(1, 2) -> 3
function f(push) { var a = []; a.push(push); return a; }; f(4) -> 4
function f(_x) { return _x; }; f(30) + _x -> 30
var table = [function () { return "first"; }]; table[0]() -> first
missing(1, 2) -> undefined
isInteger -> [function]

// Objects
var o = {a: 1, "b c": 2, 3: "x"}; [o.a, o["b c"], o[3], o.z] -> 1,2,x,
var o = {Foo: 1}; o.FOO = 2; var r; for (var k in o) r = k; r + o.foo -> FOO2
var o = {a: 1}; [delete o.a, o.a, delete o.a] -> 1,,1
var o = {n: 2, twice: function () { return this.n * 2; }}; o.twice() -> 4
function Team(name) { this.name = name; }; Team.prototype.shout = function () { return this.name + "!"; }; new Team("Italy").shout() -> Italy!
function A() {}; A.prototype.c = 3; var o = new A(); o.a = 1; var r = []; for (var k in o) r.push(k); r -> c,a
function A() {}; function B() {}; A.prototype.v = "a"; B.prototype.__proto__ = A.prototype; B.prototype.v = "b"; B.prototype.up = function () { return super.v; }; new B().up() + new B().v -> ab
var o = {}; o.__proto__ = o; var r = o.nothing; delete o.__proto__; r -> undefined
var a = [1]; a.push(a); var r = String(a); a.pop(); r -> 1,
var o = {}; o.THIS = 1; o.THIS -> 1
new Missing(1) -> undefined
undefined.member -> undefined
_global.shared = 5; [shared, {}.shared] -> 5,5
[{}, Object.prototype, Math, Key, _global, new Sound(), new Color(left)] -> [object],[object (prototype)],[object],[object],[object],[sound],[object]
this["$123"] -> $123
var o = {}; for (var i = 0; i < 500; i++) o["r" + i] = i; for (i = 0; i < 500; i += 2) delete o["r" + i]; var s = 0; for (var k in o) s += o[k]; s -> 62500
var chain; for (var i = 0; i < 30000; i++) chain = [chain]; chain = 0; chain -> 0

// Strings
"a" + 1 + 2 -> a12
"a" + undefined + true -> atrue
'say "\u00e9"' + "\\" -> say "é"\
"Zürich".length -> 6
"Zürich".LENGTH -> 6
"Zürich".charAt(1) -> ü
["hello".charAt(5), "hello".charAt(-1)] -> ,
"a".concat(1, "b", [2, 3]) -> a1b2,3
["Hello".indexOf("l"), "Hello".indexOf(""), "Hello".indexOf("L"), "éa".indexOf("a")] -> 2,0,-1,1
"hello".slice(3, 1) -> el
"hello".slice(1, 1) -> undefined
"hello".slice(-3) -> llo
"hello".slice(-99, 2) -> he
"hello".slice() -> undefined
"hello".substring(0) -> hello
"hello".substring(-2, 99) -> hello
"hello".substr(1, 3) -> ell
"hello".substr(-2) -> lo
"hello".substr(1, 0) + "." -> .
"hello".substr(9) -> undefined
"a,b,,c".split(",").join("|") -> a|b|c
"a-b_c".split("-_").join("|") -> a|b|c
"abc".split("").join("|") -> a|b|c
"a,b,c".split(",", 2).join("|") -> a|b
"a,b".split().length -> 1
"ÄBC".toLowerCase() + "abc".toUpperCase() -> ÄbcABC
String.fromCharCode(65) + String.fromCharCode(0x263A) -> A☺
String.fromCharCode(undefined) -> undefined
String(12).length -> 2

// Arrays
var a = []; a[10] = 1; [a.length, a[3], a[11], a[-1]] -> 11,,,
var a = []; a[2] = "x"; a.join() -> ,,x
var a = [1, 2]; a["1"] = 5; a.tag = "t"; a[-1] = 9; [a["1"], a.tag, a.length] -> 5,t,2
var a = [1, 2, 3]; a[1.9] -> 2
new Array(1, 2).length -> 2
[1, 2].concat(3, [4, [5]]).length -> 5
var a = [1]; [a.push(2, 3), a] -> 3,1,2,3
var a = [3]; [a.unshift(1, 2), a] -> 3,1,2,3
[["a" + 1].pop(), ["b" + 2, 0].shift(), [].pop(), [].shift()] -> a1,b2,,
[1, 2, 3].reverse() -> 3,2,1
var a = [3, 10, 2.5]; a.sort(); a -> 2.500000,3,10
var a = ["b", "A", "c"]; a.sort(); a -> A,b,c
var a = [1, 3, 2]; a.sort(function (x, y) { return y - x; }); a -> 3,2,1
var a = []; for (var i = 0; i < 99; i++) a.push(i); a.sort(function () { a.pop(); return -1; }); a.length -> 99
[1].sort() -> undefined
["a", "b", "c"].splice(1, 1) -> a,c
["a", "b", "c"].splice(-1) -> a,b
["a", "b"].splice(1, 9, "x", "y") -> a,x,y
["a", "b"].splice(7, 1, "x") -> a,b,x
["a", "b"].splice(-7, 1) -> b

// Math and dates
[Math.round(2.5), Math.round(-2.5), Math.round(0.4), isInteger(Math.round(1))] -> 3,-3,0,true
[Math.floor(-1.5), Math.ceil(1.2), Math.abs(-3), Math.abs(2)] -> -2,2,3,2
[Math.min(2, 2), Math.min(3, 1, 2), Math.max(-1, "4")] -> 2,1,4
var m = Math; [m.max(1), m.floor(1, 2), m.round(), m.SIN] -> ,,,
[Math.sin(Math.PI / 6), Math.cos(0)] -> 0.500000,1
Math.atan2(1, 0) -> 1.570796
var ok = true; for (var i = 0; i < 999; i++) { var r = Math.random(), n = random(3); ok = ok && r >= 0 && r < 1 && n >= 0 && n < 3; }; ok -> true
[random(0), random(undefined)] -> 0,0
new Date() -> Mon Jan  1 12:00:00 1900
new Date(2004) -> Thu Jan  1 12:00:00 2004
new Date(99, 11, 31, 23, 59, 60) -> Sat Jan  1 00:00:00 2000
var d = new Date(2004, 5, 17); [d.getFullYear(), d.getYear(), d.getMonth(), d.getDate(), d.getDay(), d.GETHOURS()] -> 2004,104,5,17,4,12
var d = new Date(2004, 0); d.setDate(32); d.setMinutes(-1); d.setSeconds(); d -> Sun Feb  1 11:59:00 2004
var d = new Date(), r = []; for (var y of [2005, 99, 100]) { d.setYear(y); r.push(d.getFullYear()); }; r -> 2005,1999,2000
var d = new Date(2004, 0, 31); d.setMonth(-1); d.setFullYear(1950); d.setHours(7); d -> Sun Dec 31 07:00:00 1950
new Date(2147483647, 2147483647, 2147483647).getFullYear() -> 10000
[Key.getAscii(), Key.getController()] -> 0,-1

// Clips: `left` stands at 10, 20 and holds the text `label` of 100 by 30; `right` has the frames one and two
[this, left, left.label._target, targetPath(left.label), left._name] -> /,/left,/left/label,_level0.left.label,left
[_parent, left._parent == this, left.label._root, _level3] -> ,true,/,_level3
left.n = 1; [this["left.n"], this["left:n"], right["/left:n"], right["../left/n"], this["nowhere.n"]] -> 1,1,1,1,
[left._x, left._y, left._width, left._height, left._alpha, left._visible, left._xscale] -> 10,20,100,30,100,1,100
left._x = undefined; left._alpha = undefined; [left._x, left._alpha] -> 10,0
left._X = 5; [left._x, left._X] -> 5,
left._width = 200; [left._xscale, left._width] -> 200,200
left._rotation = 90; [left._rotation, left._width, left._height] -> 90,30,100
[turned._rotation, turned._xscale, turned._yscale] -> 0,-100,-100
right._width = 50; [right._xscale, right._width] -> 100,-2000000000
[left._xmouse, left.label._ymouse] -> -11,-21
[left.getBytesLoaded, left.getBytesTotal, left._url, left._totalframes] -> 1024,1024,,1
right.goTo("TWO"); right._currentframe -> 3
right.gotoAndStop(2); right.nextFrame(); right.nextFrame(); right.prevFrame(); right.goTo("none"); right._currentframe -> 2
left.label.nextFrame(); left.label.text = 12; left.label.text + 1 -> 121
var before = left.label.textColor; left.label.textColor = 255; [before, left.label.textColor] -> 16777215,255
attachMovie("PIECE", "made", 3); [made, made._currentframe] -> /made,1
attachMovie("piece", "made", 3); var held = made; removeMovieClip(made); [made, held, !held] -> ,,true
removeMovieClip(left); left -> /left
duplicateMovieClip(left, "twin", 1); [twin._x, twin.label.text] -> 10,Hello
)cases";

// What a function inside a function cannot do.
constexpr const char* kCasesInClips = R"cases(
function f(n) { return n < 2 ? 1 : n * f(n - 1); }; f(10) -> 3628800
function counter() { var n = 0; function next() { return ++n; } return next; }; var a = counter(), b = counter(); a(); [a(), b()] -> 2,1
function f(x) { var g = function (x) { return x; }; return g(2) + x; }; f(1) -> 3
var gone = 1; delete gone; gone -> undefined
var Score = 1; this.SCORE -> 1
)cases";

constexpr const char* kStage = R"(
symbol piece {}
clip left(x: 10, y: 20) { text label(width: 100, height: 30, text: "Hello") }
clip right { frame one {} frame two {} }
clip turned(rotation: 180) {}
script { function isInteger(value) { return action.strictEquals(value, parseInt(value)); } }
)";

std::string resultOf(const std::string& line, bool inFunction)
{
    const std::size_t last = line.rfind("; ");
    const std::size_t split = last == line.npos || line.find('}', last) < line.find('{', last) ? 0 : last + 2;
    std::string script = line.substr(0, split) + "result = " + line.substr(split) + ";";
    if (inFunction)
        script = "function test() { " + script + " } test();";
    try
    {
        MovieHost host(MovieHost::written(
            {{"case",
              kStage + ("script { " + script + " trace(result == undefined ? 'undefined' : result); }")}}));
        host.start("case");
        return host.log.back().substr(std::size("trace"));
    }
    catch (const Forge::Error& error)
    {
        return error.what();
    }
}

} // namespace

bool checkMovieScripts()
{
    int cases = 0, wrong = 0;
    MovieHost::Held held = MovieHost::held();
    for (const char* table : {kCases, kCasesInClips})
    {
        std::istringstream lines(table);
        for (std::string line; std::getline(lines, line);)
        {
            const std::size_t arrow = line.find(" -> ");
            if (arrow == line.npos)
                continue;
            ++cases;
            for (int inFunction = 0; inFunction <= (table == kCases); ++inFunction)
            {
                const std::string result = resultOf(line.substr(0, arrow), inFunction);
                const bool leaks = std::exchange(held, MovieHost::held()) != MovieHost::held();
                if (result == line.substr(arrow + 4) && !leaks)
                    continue;
                ++wrong;
                std::printf("%s\n    %s gives %s%s\n", line.c_str(), inFunction ? "in a function it" : "it",
                            result.c_str(), leaks ? ", and loses memory" : "");
            }
        }
    }
    std::printf("%d cases, %d wrong\n", cases, wrong);
    return wrong == 0;
}

} // namespace Lab
