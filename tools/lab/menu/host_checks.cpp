#include "lab/menu/host_checks.h"

#include "file/archive.h"
#include "file/files.h"
#include "file/paths.h"
#include "forge/forge.h"
#include "gui/host/integration.h"
#include "gui/host/language.h"
#include "gui/host/movie_files.h"
#include "gui/host/pad_input.h"
#include "gui/host/screen_guard.h"
#include "gui/host/text_fields.h"
#include "input/mapping.h"
#include "kiv/host/player.h"
#include "kiv/host/runtime.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"
#include "lab/memory/bytes_in_use.h"
#include "lab/menu/menu_session.h"
#include "lab/menu/screen_inspector.h"
#include "render/frame/font_set.h"
#include "save/saved_files.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"

#include <regex>
#include <sstream>

namespace Lab
{
namespace
{

bool s_allHold;

void expect(bool holds, const std::string& what)
{
    if (!holds)
        std::printf("FAILED %s\n", what.c_str());
    s_allHold &= holds;
}

void checkReplies()
{
    const std::pair<const char*, const char*> kCases[] = {
        {"data_screen?screenid=1", "title=90000210"},
        {"data_screen?screenid=4711", ""},
        {"data_help?id=1", "triangle=90000205&x=90000204"},
        {"data_quor_popup?popupid=3",
         "title=90000283&text0=90000284&textCount=1&buttonText0=90000209&buttonCount=1"},
        {"data_language", "Lang0=English&Lang1=Deutsch&lang_total=2&language_cur=English"},
        {"lang_make_string?ID=2009&arg1=$30013183&arg2=A+B&arg4=x", "txt=Germany v A%2BB"},
        {"lang_make_string?ID=6&arg1=&arg2=&arg3=&arg4=&arg5=&arg6=", ""},
        {"database_query?q=select position _teamname15 from teamplayerlinks join teams where teamid eq 1318 "
         "and position eq 0",
         "num_results=1&d0_0=$600&d1_0=Germany"},
        {"database_query?q=select teamid from teams sortby teamid", "failed=1&at=sortby teamid"},
        {"database_query?q=select teamid from teams where teamid lt -1", "num_results=0"},
        {"database_query", "failed=1&at="},
        {"controlmap_waiting?controllerIndex=9&index=-1", "done=0"}};
    const MenuSession session("");
    for (const auto& [request, expected] : kCases)
    {
        const std::string reply = KIVINTEGRATION_getData(request);
        expect(reply == expected, std::string(request) + " gives " + reply);
    }
}

// Without an open edit the team's screens hear nothing and change nothing, whatever they ask.
void checkTeamHandlersWithoutEdit()
{
    constexpr const char* kArguments[] = {
        "", "side=-1&playerIndex=-1&player1=-1&player2=-5&formation0=-1&kicker0=-1",
        "side=2147483647&playerIndex=2147483647&player1=1&player2=2147483647&formation0=99&kicker0=99"};
    const MenuSession session("");
    KIVINTEGRATION_doCommand("quor_commit_changes", "");
    for (const char* const arguments : kArguments)
    {
        for (const std::string name : {"quor_player_list", "quor_get_player_stats", "quor_get_formations",
                                       "quor_get_formation_matrix", "quor_get_kick_takers"})
        {
            const std::string reply = KIVINTEGRATION_getData(name + "?" + arguments);
            expect(reply.empty(), name + " without an edit gives " + reply);
        }
        for (const char* const command : {"quor_fe_sub", "quor_fe_sub_pause", "quor_set_formations",
                                          "quor_set_formations_pause", "quor_set_kick_takers"})
            KIVINTEGRATION_doCommand(command, arguments);
    }
}

void checkMissingLanguage()
{
    const std::string offered = VAR_format("AVAILABLE_LANGS");
    GUI::Language& language = GUI::Language::get();
    VAR_setstring("AVAILABLE_LANGS", "eng,,xyz,");
    language.reset();
    expect(language.codes().size() == 2 && language.select("eng") && !language.select("xyz") &&
               !language.select("xyz") && language.currentCode() == "eng",
           "a language without texts is never current");
    VAR_setstring("AVAILABLE_LANGS", offered);
    language.reset();
}

void checkMapping()
{
    constexpr int kShoot = 1, kPass = 2, kKeyW = 17, kUpperButton = 1;
    MenuSession session("main/01_main");
    session.play("down down down down down down down cross r1 cross down cross square");
    expect(INPUTSYS_getmapping(kShoot) == kKeyW, "a key is captured");
    session.play("r1 up pad:cross pad:triangle");
    expect(INPUTSYS_getmappings().pads[kStandardPadClass].buttons[kPass] == kUpperButton &&
               session.screen() == "options/controls",
           "a pad's button is captured, and does nothing else");
    session.play("pad:triangle");
    expect(session.screen() == "options/game" && FILE_exists(INPUTSYS_getmappingspath()),
           "the menus ignore the mapping, and leaving saves it");
    session.play("cross");
    expect(session.screen() == "options/controls", "going back restores the focus");
    session.play("triangle triangle");
    expect(session.screen() == "main/01_main", "Escape goes back one screen");
}

// The next key after a pad has gone isn't meant for the question about it.
void checkLostPad()
{
    MenuSession session("options/controls");
    session.play("cross square");
    const InputMappingBlock own = MAPPING_pack(INPUTSYS_getmappings());
    constexpr std::pair<const char*, const char*> kQuestions[] = {{"r1 cross", "circle"},
                                                                  {"r1 up cross left", "cross"}};
    for (const auto& [question, key] : kQuestions) // for a button, and whether to restore all buttons
    {
        session.play(question);
        session.unplugPad();
        session.play(key);
        expect(MAPPING_pack(INPUTSYS_getmappings()) == own, "a question about a lost pad changes no key");
        session.plugPad();
        session.step();
    }
}

// The newest season is damaged: the one before it goes on, and the file stays.
void checkDamagedSeason()
{
    constexpr std::string_view kDamaged = "no season";
    MenuSession session("main/01_main");
    const std::string file = GUI::GUIO::GetUserFolder() + "tournament1";
    FILE_save(file, kDamaged.data(), kDamaged.size());
    session.play("down cross cross");
    expect(session.screen() == "championship/hub" && FILE_exists(file),
           "Continue takes the next season after a damaged one; it leads to " + session.screen());
}

void checkPointer()
{
    for (const char* size : {"640x512", "1260x540", "854x480"})
    {
        setPictureSize(size);
        MenuSession session("main/01_main");
        session.play("418,344"); // just inside the seventh entry's lower right corner
        expect(session.screen() == "options/game",
               std::string("the pointer hits what it is seen on at ") + size);
    }
}

std::string variableOfScreen(const std::string& name)
{
    return std::string(std::string_view(KivValueToString(
        *KivGetVariable({&KivGetLevel(0)}, KivName("holder.slide.content." + name), KivLocals::none))));
}

// A double click counts once, also where the screen stays, or where a question or another hint comes to its
// place.
void checkDoubleClicks()
{
    const struct
    {
        const char *screen, *season, *button, *variable, *value; // one click gives the variable this value
    } kCases[] = {{"championship/hub", "new", "cell0_1", "today", "16 October 2002"},
                  {"championship/fixtures", "new", "cell0_8", "target", "-1"}, // and nothing is simulated yet
                  {"modes/dream", "", "cell0_3", "slot", "1"},
                  {"team/squads", "", "hint_circle", "choosing", "true"},
                  {"tournament/teams", "", "cell3_1", "progress", "1 / 16"}};
    for (const auto& [screen, season, button, variable, value] : kCases)
    {
        gSessionSeason = season;
        MenuSession session(screen);
        session.settle();
        const std::map<std::string, KivPoint> buttons = ScreenInspector(session).look().buttons;
        const auto found = std::ranges::find_if(buttons, [&](const auto& one)
                                                { return one.first.find(button) != std::string::npos; });
        for (int click = 0; click < 2 && found != buttons.end(); ++click)
            session.click(found->second);
        session.settle();
        expect(variableOfScreen(variable) == value, std::string(screen) + ": a double click on " + button +
                                                        " makes " + variable + " " +
                                                        variableOfScreen(variable));
    }
    gSessionSeason.clear();
}

// A press counts at once on what another one has opened, but not yet on what has come by itself.
void checkFirstPresses()
{
    const struct
    {
        std::string first, keys, press, shown;
        bool isGuarded = false;
    } kCases[] = {{"main/01_main", "", "", "main/01_main"},
                  {"main/01_main", "", "cross", "friendly/teams"},
                  {"options/game", "right", "triangle", "main/01_main"},  // comes once the option is saved
                  {"championship/draw", "", "cross", "championship/hub"}, // comes once the season is set up
                  {"profile/list", "", "select", "profile/list"},         // asks whether to delete it
                  {"cst/52_nm_nw", "", "", "cst/52_nm_nw", true}};        // after the last match of a tie
    for (const auto& expected : kCases)
    {
        MenuSession session(expected.first);
        if (!expected.press.empty())
        {
            session.play(expected.keys);
            session.press(expected.press, MenuDevice::keyboard);
        }
        expect(session.screen() == expected.shown && SCREENGUARD_isOn() == expected.isGuarded,
               expected.first + " " + expected.press + ": the first press counts as it should");
    }
}

// The hand trembles on what it points at, and then crosses other rows and lists on its way to the hint.
void clickHintFor(MenuSession& session, KivPoint pointed, KivPoint hint)
{
    constexpr int kTrembles = 20, kStepsOfWay = 14;
    for (int i = 0; i < kTrembles; ++i)
        session.pointAt({pointed.x + float(i % 2), pointed.y});
    for (int i = 1; i < kStepsOfWay; ++i)
        session.pointAt({std::lerp(pointed.x, hint.x, float(i) / kStepsOfWay),
                         std::lerp(pointed.y, hint.y, float(i) / kStepsOfWay)});
    session.click(hint);
    session.settle();
}

void checkHints()
{
    constexpr int kProfiles = 5;
    constexpr KivPoint kEdgeOfSecondRow{300, 171.5f}, kRename{400, 455}, kThirdLeaderOfCards{620, 256},
        kCard{200, 455};
    gSessionProfiles = kProfiles;
    {
        MenuSession session("profile/list");
        session.settle();
        clickHintFor(session, kEdgeOfSecondRow, kRename);
        expect(session.screen() == "profile/name" && variableOfScreen("number") == "2",
               "Rename takes the profile that was pointed at, and not number " + variableOfScreen("number"));
    }
    gSessionProfiles = 1;
    gSessionSeason = "finals";
    {
        MenuSession session("championship/leaders");
        session.settle();
        const std::string name = variableOfScreen("reply2.r2c1");
        clickHintFor(session, kThirdLeaderOfCards, kCard);
        expect(session.screen() == "team/player" && variableOfScreen("cell0_0.value") == name,
               "Card shows " + variableOfScreen("cell0_0.value") + " for " + name);
    }
    gSessionSeason.clear();
}

void checkTextLayout()
{
    const MenuSession session("");
    const std::tuple<const char*, bool, int> kCases[] = {
        {"a\r\nb\nc\rd", false, 4}, {"word word word", true, 3}, {"word word", false, 1},
        {"wordwordword", true, 3},  {"wordwordword", false, 1},  {"\xFF\xC3", true, 1}};
    for (const auto& [text, wraps, expected] : kCases)
    {
        int lines = 0;
        KivAuxReleaseText(KivAuxCreateText(
            {.bounds = {0, 0, 40, 20}, .wordWrap = wraps, .size = 15, .text = text}, 2, lines));
        expect(lines == expected, std::string("the lines of ") + text);
    }
}

void checkBadFiles()
{
    const std::string file = *FILE_readtext("data/gui/pointer.big"), folder = VAR_format("FE_DIR");
    expect(FEFONT_register(std::as_bytes(std::span(file)), "a movie as a font") == 0,
           "a damaged font is refused");

    MenuSession session("no/such_screen");
    session.step(130);
    expect(session.screen() == "main/01_main", "a missing screen is no dead end");

    const auto mesh = BIG_getdata(std::as_bytes(std::span(file)), "pointer.mesh");
    std::vector<std::byte> wildIndex(mesh.begin(), mesh.end());
    wildIndex.back() = std::byte{0x7F};
    VAR_setstring("FE_DIR", APP_getsavefolder() + "/");
    int number = 0;
    for (const std::vector<std::byte>& shapes : {wildIndex, {mesh.begin(), mesh.end() - 1}})
    {
        const std::string movie = "damaged" + std::to_string(++number);
        const std::vector<std::byte> archive = BIG_build(std::array{ArchiveSource{movie + ".mesh", shapes}});
        FILE_save(VAR_format("FE_DIR") + movie + ".big", archive.data(), archive.size());
        expect(!KivAuxLoadMovieNow(movie), "damaged shapes are refused");
    }
    VAR_setstring("FE_DIR", folder);
}

void checkBackgroundLoading()
{
    constexpr int kMostRounds = 5;
    const std::size_t before = bytesInUse();
    {
        MenuSession session("profile/list");
        VAR_setint("NO_KIV_ASYNCH", 0);
        session.play("down cross");
        for (int round = 0; round < kMostRounds; ++round)
        {
            VornKivAsynchLoad::WaitAll();
            session.step();
        }
        // The screen that has just loaded sets this.
        expect(CONTROLLERS_typing, "movies load in the background");
        KivLoadMovieInto("main/credits", "_level1");
        session.step();
    }
    expect(bytesInUse() == before, "stopping during a load frees everything");
}

// Names of keys and buttons come from HUD_nameButton(): in a movie or a text they would be wrong on another
// keyboard, on a pad, or once the player has chosen other ones.
void checkNoFixedKeyNames()
{
    const std::regex inMovie(R"re("(([A-Z]|Esc|Enter|Space|F\d+|[LR][123]|START|Start|SELECT)( +|"))+)re"),
        inText(R"re(^(\d+) .*\b(Enter|Esc|Escape|F\d+|[LR][123])\b)re");
    const std::set<std::string> namesOfKeys = {"90000201", "90000202"}; // which HUD_nameButton() reads
    const Forge::Place place(".", ".");
    const auto search = [&](const std::string& folder, const std::string& ending, const std::regex& wanted)
    {
        for (const std::string& file : place.list(folder, ending))
        {
            std::istringstream lines(FILE_readtext(file).value_or(""));
            std::smatch match;
            for (std::string line; std::getline(lines, line);)
                if (std::regex_search(line, match, wanted) && !namesOfKeys.contains(match[1]))
                    expect(false, file + " names a key or button: " + line);
        }
    };
    search("content/movies", ".movie", inMovie);
    search("content/text", ".txt", inText);
}

void checkMemory()
{
    constexpr int kWarmUp = 20, kChanges = 1000;
    MenuSession session("main/01_main");
    session.play("down down down down down");
    const auto changeScreens = [&](int changes)
    {
        for (int i = 0; i < changes; ++i)
        {
            session.press(i % 2 ? "triangle" : "cross", MenuDevice::pad);
            session.draw();
        }
        return std::pair(bytesInUse(), FE_countPlayerBlocks());
    };
    const auto before = changeScreens(kWarmUp), after = changeScreens(kChanges);
    expect(after.first <= before.first && after.second <= before.second,
           "1,000 changes of screen take no memory");
}

} // namespace

bool runMenuHostChecks()
{
    s_allHold = true;
    for (const auto check :
         {checkReplies, checkTeamHandlersWithoutEdit, checkMissingLanguage, checkMapping, checkLostPad,
          checkDamagedSeason, checkPointer, checkDoubleClicks, checkFirstPresses, checkHints, checkTextLayout,
          checkBadFiles, checkBackgroundLoading, checkNoFixedKeyNames, checkMemory})
        check();
    return s_allHold;
}

} // namespace Lab
