/*
 * Covers the store of named settings: lookup in any case, globals bound to a name, pushed values,
 * callbacks and hooks, and the ways in from value texts, ini texts and the command line. The store
 * keeps pointers to bound globals and the functions given to it after a test has returned, so
 * tests take away what refers to their own locals.
 */
#include "system/settings.h"

#include <gtest/gtest.h>

// One store serves all tests of the process: each uses names of its own.

TEST(Settings, namesAreFoundInAnyCaseAmongThousands)
{
    for (int i = 0; i < 5000; ++i)
        VAR_setint("Many/Key_" + std::to_string(i), i);
    for (int i = 0; i < 5000; ++i)
        ASSERT_EQ(VAR_getint("MANY/key_" + std::to_string(i)), i);
    // Every length of the hash's head and tail.
    std::string name = "a";
    // The name grows by a letter each turn, from 1 to 39 characters, so no two turns share a
    // setting.
    for (int i = 1; i < 40; ++i, name += char('a' + i % 26))
    {
        VAR_setint(name, i);
        ASSERT_EQ(VAR_getint(name), i);
    }
    EXPECT_FALSE(VAR_exists("MANY/KEY_5000"));
    EXPECT_EQ(VAR_getint("MANY/KEY_5000"), 0);
    EXPECT_EQ(VAR_getstring("MANY/KEY_5000"), nullptr);
}

TEST(Settings, boundGlobalsFollow)
{
    std::int32_t first = 4, second = 6;
    float third = 0.5f;
    // Binding alone makes no setting: the variable keeps its value, and the name still doesn't
    // exist.
    VAR_bind("BOUND", &first);
    first = 5;
    VAR_bind("BOUND", &first); // the next match binds again
    VAR_bind("BOUND", &second);
    VAR_bind("BOUND", &third);
    EXPECT_FALSE(VAR_exists("BOUND"));
    EXPECT_EQ(first, 5);

    // Each bound variable gets the value in its own type: 2.75 is cut to 2 for the integers and
    // stays whole for the float.
    VAR_setfloat("BOUND", 2.75f);
    EXPECT_EQ(first, 2);
    EXPECT_EQ(second, 2);
    EXPECT_EQ(third, 2.75f);

    VAR_unbind(&first);
    // What is still bound goes back to the value it had before the setting came: second to 6,
    // third to 0.5. The variable first was let go before and keeps the 2.
    VAR_unset("BOUND");
    EXPECT_EQ(first, 2);
    EXPECT_EQ(second, 6);
    EXPECT_EQ(third, 0.5f);

    // Unlike VAR_bind, this makes the setting at once, with 0, and so overwrites the 6 in second.
    VAR_bindint("BOUND", &second);
    EXPECT_TRUE(VAR_exists("BOUND"));
    EXPECT_EQ(second, 0);
    // These are locals; a binding left behind would let a later set write to a dead stack frame.
    VAR_unbind(&second);
    VAR_unbind(&third);
}

TEST(Settings, pushIsForAWhile)
{
    std::int32_t global = 9;
    VAR_bind("PUSHED", &global);
    std::vector<int> heard;
    VAR_setcallback("PUSHED",
                    [&](std::string_view, const VarValue& value) { heard.push_back(value.integer); });
    VAR_pushint("PUSHED", 1);
    VAR_pushint("PUSHED", 2);
    EXPECT_EQ(global, 2);
    VAR_popint("PUSHED");
    EXPECT_EQ(global, 1);
    VAR_popint("PUSHED");
    EXPECT_EQ(global, 9);
    EXPECT_FALSE(VAR_exists("PUSHED"));
    VAR_popint("PUSHED"); // one too many is reported and changes nothing
    // The last pop leaves no setting: the callback hears 0 for that, while the global returns to
    // its own 9. The pop too many is not heard.
    EXPECT_EQ(heard, (std::vector<int>{1, 2, 1, 0}));
    VAR_setcallback("PUSHED", nullptr);
    VAR_unbind(&global);
}

TEST(Settings, aCallbackMaySetSettings)
{
    int calls = 0;
    VAR_setcallback("VOLUME",
                    [&](std::string_view name, const VarValue& value)
                    {
                        ++calls;
                        // Setting the name from its own callback must not call it again, or calls
                        // would pass 1.
                        VAR_setint(name, std::min(value.integer, 100));
                        // The value given to the callback must outlast both the new 100 and the
                        // growth of the store: VOLUME/2999 still gets 300.
                        for (int i = 0; i < 3000; ++i) // the store grows meanwhile
                            VAR_setint("VOLUME/" + std::to_string(i), value.integer);
                        VAR_setcallback(name, nullptr);
                    });
    VAR_setint("VOLUME", 300);
    EXPECT_EQ(VAR_getint("VOLUME"), 100);
    EXPECT_EQ(VAR_getint("VOLUME/2999"), 300);
    EXPECT_EQ(calls, 1);
}

TEST(Settings, aHookAnswersUntilItTakesItselfAway)
{
    VAR_setint("HOOKED", 1);
    const std::string name = "HOOKED of a length that lies on the heap";
    // The hook removes itself and then reads its captured name, so the function must live until it
    // returns. The name has 40 characters, which makes the first answer 41; the second is the
    // stored 1, since an answer is not written back.
    VAR_sethook("HOOKED",
                [name](std::string_view setting, std::int32_t value)
                {
                    VAR_sethook(setting, nullptr);
                    return value + int(name.size());
                });
    EXPECT_EQ(VAR_getint("HOOKED"), 1 + int(name.size()));
    EXPECT_EQ(VAR_getint("HOOKED"), 1);
}

TEST(Settings, oldTextsStay)
{
    VAR_setstring("LANGUAGE", "eng");
    const char* before = VAR_getstring("LANGUAGE");
    VAR_setstring("LANGUAGE", "eng");
    // Even an equal text gets a new place, and a pointer handed out earlier can still be read.
    EXPECT_NE(VAR_getstring("LANGUAGE"), before);
    EXPECT_STREQ(before, "eng");
}

TEST(Settings, valuesOfTexts)
{
    // A text such as Sum(1, 2,3) calls this, whatever the case of the name, and its arguments
    // arrive as texts still to be parsed.
    VAR_setfunction("sum",
                    [](const std::vector<std::string>& arguments)
                    {
                        int sum = 0;
                        for (const std::string& argument : arguments)
                            sum += VAR_parsevalue(argument).integer;
                        return VarValue::ofInt(sum);
                    });
    // Hexadecimal digits fill the 32 bits, so 0xFF00ff00 is 4278255360 - 4294967296 = -16711936. A
    // decimal beyond the integer range becomes floating, and what is no number stays a text.
    const struct
    {
        const char* text;
        VarType type;
        const char* value; // as VAR_format writes it
    } kCases[] = {
        {"12", VarType::integer, "12"},
        {" -7 ", VarType::integer, "-7"},
        {"0xFF00ff00", VarType::integer, "-16711936"},
        {"3000000000", VarType::floating, "3000000000.0000"},
        {"+.5", VarType::floating, "0.5000"},
        {"1e-2", VarType::floating, "0.0100"},
        {"inf", VarType::string, "inf"},
        {"-", VarType::string, "-"},
        {"1.2.3", VarType::string, "1.2.3"},
        {"0x", VarType::string, "0x"},
        {"\"12\"", VarType::string, "12"},
        {"Sum(1, 2,3)", VarType::integer, "6"},
        {"sum()", VarType::integer, "0"},
        {"other(1)", VarType::string, "other(1)"},
        {"\"", VarType::string, "\""},
    };
    for (const auto& expected : kCases)
    {
        const VarValue value = VAR_parsevalue(expected.text);
        VAR_set("VALUE", value);
        EXPECT_EQ(value.type, expected.type) << expected.text;
        EXPECT_EQ(VAR_format("VALUE"), expected.value) << expected.text;
    }
}

TEST(Settings, iniText)
{
    // The line "seed =" below has no value and must remove this setting, whereas "" sets an empty
    // text.
    VAR_setint("INI/MATCH/SEED", 4);
    const std::string_view text = "speed = 60 // steps a second\r\n"
                                  "\t// nothing = here\n"
                                  "[ Match ]\r\n"
                                  "url=\"http://here\" // = \"quoted\"\n"
                                  "seed =\n"
                                  "empty = \"\"\n"
                                  "word = two words // \"\n"
                                  "speed = 1.5lost";
    // The view ends before "lost", in the middle of the literal, so the parser may not read on to
    // a terminating zero. Six entries count: both speeds, url, seed, empty and word. The section
    // name joins the prefix to give INI/MATCH.
    EXPECT_EQ(VAR_parseini(text.substr(0, text.size() - 4), "a test", "ini"), 6);
    EXPECT_EQ(VAR_getint("INI/SPEED"), 60);
    EXPECT_STREQ(VAR_getstring("INI/MATCH/URL"), "http://here");
    EXPECT_FALSE(VAR_exists("INI/MATCH/SEED"));
    EXPECT_STREQ(VAR_getstring("INI/MATCH/EMPTY"), "");
    EXPECT_STREQ(VAR_getstring("INI/MATCH/WORD"), "two words");
    EXPECT_EQ(VAR_getfloat("INI/MATCH/SPEED"), 1.5f);
}

TEST(Settings, brokenIniTextIsRefusedWhole)
{
    using namespace std::string_view_literals;
    // The suffix keeps the zero character of the last case; a plain literal would end before it.
    for (const std::string_view broken :
         {"key"sv, "= 1"sv, "[section"sv, "[]"sv, "["sv, "key = \"text"sv, "key = \"a\" b"sv, "key = \0"sv})
    {
        testing::internal::CaptureStdout();
        EXPECT_EQ(VAR_parseini("GOOD = 1\n" + std::string(broken) + "\n", "broken.ini"), -1) << broken;
        EXPECT_NE(testing::internal::GetCapturedStdout().find("broken.ini:2 "), std::string::npos);
    }
    EXPECT_FALSE(VAR_exists("GOOD"));
}

TEST(Settings, theCommandLineHolds)
{
    // A bare switch counts as 1, the first = ends the name, // starts no comment here, and an
    // empty value removes the setting. Entries without a name are passed over.
    VAR_setcommandline({"-SKIP_FE", "team=12", "--", "=3", "path=a//b = c", "GONE="});
    VAR_applycommandline();
    VAR_parseini("TEAM = 1\nSKIP_FE = 0\nGONE = 1", "later.ini");
    // The ini text has just overwritten the values, so applying again is what puts those of the
    // command line back.
    VAR_applycommandline();
    EXPECT_EQ(VAR_getint("SKIP_FE"), 1);
    EXPECT_EQ(VAR_getint("TEAM"), 12);
    EXPECT_STREQ(VAR_getstring("PATH"), "a//b = c");
    EXPECT_FALSE(VAR_exists("GONE"));
    const std::vector<VarEntry> all = VAR_list();
    const auto team = std::find_if(all.begin(), all.end(), [](auto& entry) { return entry.name == "TEAM"; });
    ASSERT_NE(team, all.end());
    EXPECT_EQ(team->source, "command line");
    // The arguments are kept for the process; left in, they would come back whenever a later test
    // applies them.
    VAR_setcommandline({});
}
