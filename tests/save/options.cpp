/*
 * Follows the player's settings between the variables named OPTIONS/, the profile's text of
 * NAME=value pairs joined by &, and the user's settings file, and then puts profiles through the
 * requests of the menus. A profile must keep the player's own choices, even while the command
 * line, a linked game or a challenge has others in force. Variables, configuration and the profile
 * manager are global: SaveFolder resets the profiles and the save state, while the options test
 * clears its own configuration.
 */
#include "save/options.h"

#include "file/config.h"
#include "file/files.h"
#include "save/picture_options.h"
#include "save_folder.h"
#include "shell/requests/handlers.h"

TEST(Options, keepToTheirRangesAndLeaveCompetitionsAlone)
{
    const SaveFolder folder;
    CONFIG_load({"OPTIONS/GAME_SPEED=3", "SAVE_FOLDER=" + folder.path("save")});
    Options& options = Options::Get();

    // Names match in either case, and values are brought into range: 14 becomes 10 and -3 becomes
    // 0. GAMEMODE and QUALITY are not the profile's to set and stay as they were. The pieces "="
    // and "x" are passed over.
    options.ApplyProfileString(
        "HALF_LENGTH=6&CAMERA_HEIGHT=14&camera_zoom=-3&GAMEMODE=4&QUALITY=0&=&x&OFFSIDE=0");
    const std::pair<const char*, int> kExpected[] = {
        {"OPTIONS/HALF_LENGTH", 6}, {"OPTIONS/CAMERA_HEIGHT", 10}, {"OPTIONS/CAMERA_ZOOM", 0},
        {"OPTIONS/GAMEMODE", 0},    {"OPTIONS/QUALITY", 2},        {"OPTIONS/OFFSIDE", 0}};
    for (const auto& [name, value] : kExpected)
        EXPECT_EQ(VAR_getint(name), value) << name;

    // What the command line sets for one run does not change the profile.
    const std::string text = "&" + options.BuildProfileString("GAME_SPEED=1") + "&";
    // The & added at both ends lets each pair be searched with its borders, so that HALF_LENGTH=6
    // cannot be found in HALF_LENGTH=60. The argument of BuildProfileString is the earlier profile
    // text, from which GAME_SPEED=1 survives although 3 is in force.
    for (const char* pair : {"&HALF_LENGTH=6&", "&GAME_SPEED=1&", "&TEXT_LANGUAGE=eng&"})
        EXPECT_NE(text.find(pair), text.npos) << pair;
    for (const char* name : {"GAMEMODE", "TIEMODE", "QUALITY", "WIDESCREEN"})
        EXPECT_EQ(text.find(name), text.npos) << name;

    // Nor does the host of a linked game, by whose options a guest plays.
    {
        // Changes count as the host's for as long as this object lives, hence the block.
        const VarSource source(kHostOfLinkedGame);
        VAR_setint("OPTIONS/OFFSIDE", 1);
    }
    EXPECT_NE(options.BuildProfileString("OFFSIDE=0").find("OFFSIDE=0"), std::string::npos);

    options.RestoreOnlineOptions(); // without a save it does nothing
    options.SaveOnlineOptions();
    VAR_setint("OPTIONS/HALF_LENGTH", 2); // for a challenge: the profile keeps the player's own
    EXPECT_NE(options.BuildProfileString("HALF_LENGTH=6").find("HALF_LENGTH=6"), std::string::npos);
    options.RestoreOnlineOptions();
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 6);

    // The value alone is as long as the whole text may be, so with its name it cannot fit.
    VAR_setstring("OPTIONS/LONG", std::string(Options::kLongestText, 'x'));
    EXPECT_LE(options.BuildOptionsString().size(), Options::kLongestText);
    VAR_unset("OPTIONS/LONG");
    CONFIG_load({});
}

TEST(PictureOptions, replaceOneLineOfThePlayersFile)
{
    const std::string text = "// mine\n[DISPLAY]\nWIDTH = 800 // narrow\n[OPTIONS]\nCLOCK = 1\n";
    // Only the value is exchanged; the spacing and the comment behind it stay.
    EXPECT_EQ(PICTURE_replaceSetting(text, "DISPLAY/WIDTH", "1280"),
              "// mine\n[DISPLAY]\nWIDTH = 1280 // narrow\n[OPTIONS]\nCLOCK = 1\n");
    // A new setting goes to the very top with its full path. Further down it would fall under a
    // section such as [OPTIONS].
    EXPECT_EQ(PICTURE_replaceSetting(text, "DISPLAY/HEIGHT", "720"), "DISPLAY/HEIGHT = 720\n" + text);
}

// The second change comes while the first is still being written.
TEST(PictureOptions, keepAllChangesAndThePlayersOtherLines)
{
    const SaveFolder folder;
    folder.write("save/user.ini", "MINE = 1\n");
    PictureOptions options = PICTURE_getOptions();
    options.width += 160;
    PICTURE_setOptions(options);
    PICTURE_saveOptions();
    options.fullScreen = !options.fullScreen;
    PICTURE_setOptions(options);
    PICTURE_saveOptions();
    // The writes run in the background, so the file may be read only after both are done.
    SAVE_waitForWrites();
    const std::string text = FILE_readtext(folder.path("save/user.ini")).value_or("");
    for (const char* line : {"DISPLAY/WIDTH = ", "DISPLAY/WINDOWED = ", "MINE = 1\n"})
        EXPECT_NE(text.find(line), text.npos) << line << text;
}

TEST(Profiles, answerTheMenus)
{
    const SaveFolder folder;
    auto& manager = GUI::ProfileManager::Get();
    // The & ends the argument, which cuts off Co, and the dollar signs are dropped with the space
    // between them.
    KIVINTEGRATION_doCommand("set_profile", "profileName=$ $5 Zoë & Co");
    ASSERT_EQ(manager.Profiles().size(), 1u);
    EXPECT_EQ(manager.Current()->name, u"5 Zoë");

    GUI::UserProfile& profile = *manager.Current();
    profile.SetName("Zoë");
    // One day, one hour, one minute and one second: the reply counts one day and has hours=1, not
    // 25.
    profile.playSeconds = 24 * 3600 + 3600 + 60 + 1;
    profile.challengePoints = 10001;
    // Three wins in 4 games are 75 per cent. Three cards in 4 games are 0.75 a match, sent as a
    // whole part of 0 and decimals of 75.
    profile.statistics = {.games = 4, .wins = 3, .yellowCards = 3};
    // The 99 comes back as 9 in the replies below.
    KIVINTEGRATION_doCommand("game_set_piece", "profile=Zoë&set_location2_play1=4&set_location8_play0=1&"
                                               "set_location0_play-1=1&set_location0_play2=99");
    // The header and detail requests count profiles from 1, so 0 finds none there, while
    // getProfileStats counts from 0.
    const std::tuple<const char*, const char*> kCases[] = {
        {"data_myvorn_header?profileId=1", "&hours=1&minutes=1&stars=5&"},
        {"data_myvorn_header?profileId=1", "&days=1"},
        {"data_myvorn_header?profileId=0", ""},
        {"data_profile_detail?ProfileID=1",
         "&taskRewardCount28=2&taskReward28_1=9641&taskRewardPoints28_1=2000&"
         "taskReward28_2=9642&"},
        {"getProfileStats?profileID=0", "&WinSuccessRate=75&WinSuccessRateDecimal=0&"},
        {"getProfileStats?profileID=0", "&YellowCardsPerMatch=0&YellowCardsPerMatchDecimal=75&"},
        {"getProfileStats?profileID=10", ""},
        {"data_set_piece?profile=Zoë", "&set_location2_play1=4&set_location2_play2=7&"},
        {"data_set_piece?profile=Zoë", "&set_location0_play2=9&"},
        {"data_set_piece?profile=nobody", ""}};
    for (const auto& [request, expected] : kCases)
    {
        const std::string reply = KIVINTEGRATION_getData(request);
        // An empty expectation means that the reply must be empty, not that anything will do.
        EXPECT_TRUE(*expected ? reply.find(expected) != reply.npos : reply.empty())
            << request << " " << reply;
    }

    // The eleventh is refused; a name that is taken is replaced, and keeps its file.
    const std::uint64_t id = profile.id;
    // Ten more names after the first make eleven.
    for (int i = 2; i <= 11; ++i)
        KIVINTEGRATION_doCommand("set_profile", "profileName=P " + std::to_string(i));
    EXPECT_EQ(manager.Profiles().size(), GUI::ProfileManager::kMostProfiles);
    EXPECT_EQ(GUI::GUIO::Get().problem, GUI::SaveProblem::tooMany);
    // The name exists, so the index 99 does not matter. \x00eb is the escaped form of ë. The
    // statistics start again at 0, but the id stays and with it the link to the file.
    KIVINTEGRATION_doCommand("data_userprofile", "profileindex=99&profilename=Zoë&firstname=Zo\\x00eb");
    EXPECT_EQ(manager.Profiles().size(), GUI::ProfileManager::kMostProfiles);
    EXPECT_EQ(manager.Current()->id, id);
    EXPECT_EQ(manager.Current()->firstName, u"Zoë");
    EXPECT_EQ(manager.Current()->statistics.games, 0);
}
