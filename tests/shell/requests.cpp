/*
 * Cuts request strings into a command and its arguments, reads the arguments back as text and
 * numbers, escapes a reply and looks up handlers by the name in a request. The tests share no
 * state.
 */
#include "shell/requests/handlers.h"

TEST(Requests, ArgumentsAreCutButNotDecoded)
{
    // A null value means that the name is absent or has no "=", while "b=" gives an empty string.
    // The first match wins whatever its case, so A=5 answers for a.
    const std::tuple<const char*, const char*, const char*> kCases[] = {
        {"cmd", "a", nullptr},         {"cmd?", "", nullptr},        {"cmd?a=1&b=&c=x?y", "b", ""},
        {"cmd?a=1&c=x?y", "c", "x?y"}, {"cmd?a=1&", "a", "1&"},      {"cmd?A=5&a=6", "a", "5"},
        {"cmd?s=%41+b", "s", "%41+b"}, {"cmd?x&&a=b=c", "a", "b=c"}, {"cmd?x&&a=b", "x", nullptr}};
    for (const auto& [request, name, value] : kCases)
    {
        const FeArgs arguments = FEARGS_parse(request);
        EXPECT_EQ(arguments.command, "cmd");
        EXPECT_STREQ(FEARGS_getString(arguments, name), value) << request;
    }
    // t is present but empty and reads as 0; the default of 7 is for absent names such as u.
    const FeArgs numbers = FEARGS_parse("cmd?t=&n= -12x");
    EXPECT_EQ(FEARGS_getIntOr(numbers, "t", 7), 0);
    EXPECT_EQ(FEARGS_getIntOr(numbers, "u", 7), 7);
    EXPECT_EQ(FEARGS_getInt(numbers, "n"), -12);
}

TEST(Requests, RepliesAreEscaped)
{
    FeReply reply;
    FEREPLY_addInt(reply, "a&b", -3);
    FEREPLY_addIndexedString(reply, "p", 10, "50% off = 1+1");
    EXPECT_EQ(reply, "a%26b=-3&p10=50%25 off %3D 1%2B1");
}

TEST(Requests, NamesAreFoundInTheirTables)
{
    const auto isData = [](std::string_view request)
    { return FEHANDLER_find(HandlerKind::data, FEHANDLER_nameOfRequest(request)).has_value(); };
    EXPECT_TRUE(isData("data_team.xml"));
    EXPECT_TRUE(isData("DATA_TEAM?id=3"));
    EXPECT_FALSE(isData("data_team.xml?id=3"));
    EXPECT_FALSE(isData("game_start"));
    EXPECT_FALSE(FEHANDLER_find(HandlerKind::draw, "TeamLogo_Home"));
    EXPECT_EQ(KIVINTEGRATION_getData("nonsense?a=1"), "");
}
