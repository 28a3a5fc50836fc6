// The handlers that tell movies in which build and under which circumstances they run.

#include "file/paths.h"
#include "input/machines.h"
#include "save/profiles.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"

namespace
{

// Returns whether the setting has this text. A missing setting equals no text, not even an empty one.
bool isSettingText(std::string_view name, std::string_view text)
{
    return VAR_exists(name) && VAR_format(name) == text;
}

FeReply bareSwitch(bool on)
{
    return on ? "1" : "0";
}

FeReply answerNorthAmerica(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addBool(reply, "NorthAmerica", isSettingText("ISO_TYPE", "na_eng"));
    return reply;
}

FeReply answerGlobalData(const FeArgs&)
{
    constexpr int kDemoLeague = 999;
    const GUI::UserProfile* const profile = GUI::ProfileManager::Get().Current();
    const bool demo = VAR_getint("DEMO_MODE") != 0;
    const int team = demo ? VAR_getint("DEMO_DEFAULT_TEAM") : profile ? profile->supportedTeam : 0;
    FeReply reply;
    FEREPLY_addString(reply, "global_platform", "1");
    FEREPLY_addInt(reply, "global_support", team);
    FEREPLY_addInt(reply, "global_team", team);
    FEREPLY_addInt(reply, "global_league", demo ? kDemoLeague : profile ? profile->supportedLeague : 0);
    FEREPLY_addInt(reply, "global_video_mode", VAR_getint("VIDEO_MODE"));
    FEREPLY_addInt(reply, "global_demo", VAR_getint("GUI_DEMO_FLOW"));
    if (const int timeout = VAR_getint("DEMO_INACTIVITY_TIMEOUT"); demo && timeout >= 1)
        FEREPLY_addInt(reply, "global_timeout", timeout);
    FEREPLY_addBool(reply, "global_korean",
                    isSettingText("ISO_TYPE", "kor") || isSettingText("ISO_TYPE", "roa"));
    return reply;
}

FeReply answerRegion(const FeArgs&)
{
    FeReply reply;
    if (VAR_exists("REGION_CODE"))
        FEREPLY_addString(reply, "region", VAR_format("REGION_CODE"));
    if (VAR_exists("OPTIONS/TEXT_LANGUAGE"))
        FEREPLY_addString(reply, "language", VAR_format("OPTIONS/TEXT_LANGUAGE"));
    if (VAR_exists("DEMO_RATING_ICON"))
        FEREPLY_addInt(reply, "ratingicon", VAR_getint("DEMO_RATING_ICON"));
    return reply;
}

int defaultLeague()
{
    constexpr int kKoreanLeague = 83, kEnglishLeague = 13;
    constexpr std::pair<std::string_view, int> kLeagues[] = {
        {"spa", 53}, {"fre", 16}, {"ger", 19}, {"ita", 31}, {"brp", 7}, {"dut", 10}, {"kor", kKoreanLeague},
        {"pol", 76}, {"swe", 56}, {"por", 308}};
    if (isSettingText("ISO_TYPE", "kor"))
        return kKoreanLeague;
    if (isSettingText("ISO_TYPE", "roa"))
        return kEnglishLeague;
    for (const auto& [language, league] : kLeagues)
        if (isSettingText("OPTIONS/TEXT_LANGUAGE", language))
            return league;
    return kEnglishLeague;
}

FeReply answerSettingText(const FeArgs& arguments)
{
    const char* const name = FEARGS_getString(arguments, "iniVar");
    FeReply reply;
    if (name && VAR_exists(name))
        FEREPLY_addString(reply, "iniString", VAR_format(name));
    return reply;
}

FeReply answerSettingNumber(const FeArgs& arguments)
{
    const char* const name = FEARGS_getString(arguments, "iniVar");
    FeReply reply;
    if (name && VAR_exists(name))
        FEREPLY_addInt(reply, "iniInt", VAR_getint(name));
    return reply;
}

FeReply answerBackground(const FeArgs&)
{
    constexpr int kBackgrounds = 4;
    static int shown = 0;
    shown = (shown + 1) % kBackgrounds;
    FeReply reply;
    FEREPLY_addString(reply, "back", "back/b" + std::to_string(shown + 1));
    return reply;
}

const DataHandler kProduct("game_sku", [](const FeArgs&) { return FeReply("pc"); });
const DataHandler kPlatform("game_platform", [](const FeArgs&) { return FeReply("1"); });
const DataHandler kIsPlayer("is_kiv", [](const FeArgs&) { return FeReply("1"); });
const DataHandler kAsianBuild("game_roa_build",
                              [](const FeArgs&) { return bareSwitch(isSettingText("ISO_TYPE", "roa")); });
const DataHandler kNorthAmerica("game_NA_build", answerNorthAmerica);
const DataHandler kPractice("game_in_practice",
                            [](const FeArgs&) { return bareSwitch(VAR_getint("PRACTICE_MODE") != 0); });
const DataHandler kGlobalData("data_global", answerGlobalData);
const DataHandler kRegion("data_region_language_code", answerRegion);
const DataHandler kDefaultLeague("data_default_league", [](const FeArgs&)
                                 { return FEREPLY_withInt("default_league", defaultLeague()); });
const DataHandler kSettingText("data_ini_var_string", answerSettingText);
const DataHandler kSettingNumber("data_ini_var_int", answerSettingNumber);
const DataHandler kBackground("data_get_background", answerBackground);
const DataHandler kMachine("data_machine_id",
                           [](const FeArgs&) { return FEREPLY_withInt("machine_id", INPUTSYS_thisMachine); });

// Switches for special builds of the game. This build has none of them, but a player can set them.
const DataHandler kJoint("game_joint_enabled",
                         [](const FeArgs&) { return bareSwitch(VAR_getint("JOINT_ENABLED") != 0); });
const DataHandler
    kControllerConfiguration("game_controller_config_enabled", [](const FeArgs&)
                             { return bareSwitch(VAR_getint("CONTROLLER_CONFIG_ENABLED") != 0); });
const DataHandler kLocalNetwork("game_lan_enabled",
                                [](const FeArgs&) { return bareSwitch(VAR_getint("LAN_ENABLED") != 0); });
const DataHandler kTitleMode("title_mode",
                             [](const FeArgs&) { return FeReply(std::to_string(VAR_getint("TITLE_MODE"))); });
const DataHandler kDemo("data_quor_demo_type",
                        [](const FeArgs&) { return FEREPLY_withInt("demo_type", VAR_getint("DEMO_TYPE")); });
const DataHandler kVideoMode("get_video_mode", [](const FeArgs&)
                             { return FEREPLY_withInt("global_video_mode", VAR_getint("VIDEO_MODE")); });
const DataHandler
    kSwedishChoice("data_sweden_check", [](const FeArgs&)
                   { return FEREPLY_withInt("display_lang_choice", VAR_getint("SWEDISH_LANG_HACK") == 1); });

} // namespace
