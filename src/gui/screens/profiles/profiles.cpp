// The handlers that list, choose and change the players' profiles. Movies number profiles from 0 or from 1,
// as each handler's comment in content/movies/README.md says.

#include "save/profiles.h"
#include "db/database.h"
#include "db/select.h"
#include "db/texts.h"
#include "save/documents.h"
#include "save/saved_files.h"
#include "shell/requests/handlers.h"

namespace
{

using GUI::ProfileManager;
using GUI::UserProfile;

ProfileManager& profiles()
{
    return ProfileManager::Get();
}

// The size is cast to a signed int, so loops over indices and numbers here compare like with like.
int profileCount()
{
    return int(profiles().Profiles().size());
}

// Subtracting one turns the movie's number into the manager's index, so number 1 is index 0. The
// callers test the result for null before they use it.
UserProfile* profileByNumber(const FeArgs& arguments, std::string_view name) // from 1
{
    return profiles().FindByIndex(FEARGS_getInt(arguments, name) - 1);
}

// A null profile gives an empty name. Handlers can therefore pass the result of Current() or
// FindByIndex() straight in, with no test of their own.
std::string nameOf(const UserProfile* profile)
{
    return profile ? System::VornString::fromWide(profile->name) : System::VornString();
}

// Names and indices both count from 0 here: three profiles are answered under 0, 1 and 2, with 3
// as numProfiles.
FeReply answerProfiles(const FeArgs&)
{
    FeReply reply;
    for (int i = 0; i < profileCount(); ++i)
    {
        FEREPLY_addIndexedString(reply, "profileName", i, nameOf(profiles().FindByIndex(i)));
        FEREPLY_addIndexedInt(reply, "profileIndex", i, i);
    }
    FEREPLY_addInt(reply, "numProfiles", profileCount());
    return reply;
}

FeReply answerActiveIndex(const FeArgs&)
{
    FeReply reply;
    // The index goes out as the manager holds it, without the shift by one that other handlers
    // make.
    FEREPLY_addInt(reply, "activeProfileIndex", profiles().CurrentIndex());
    return reply;
}

FeReply answerActiveName(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addString(reply, "activeProfileName", nameOf(profiles().Current()));
    return reply;
}

// Here both the suffix and the value count from 1, so the second profile, at index 1, is answered
// as number 2.
FeReply answerNumbers(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "numProfiles", profileCount());
    for (int number = 1; number <= profileCount(); ++number)
        FEREPLY_addIndexedInt(reply, "profileId", number, number);
    return reply;
}

// The list starts with a guest entry that profile_num does not count: with two profiles,
// profile_num is 2 but the entries run from 0 to 2.
FeReply answerNamesWithGuest(const FeArgs&)
{
    constexpr TextId kGuest{7022};
    FeReply reply;
    FEREPLY_addInt(reply, "profile_num", profileCount());
    FEREPLY_addString(reply, "title0", DB::GetLocalizedText(kGuest));
    // The guest has no profile behind it, so its ID is kNone instead of an index.
    FEREPLY_addInt(reply, "ID0", ProfileManager::kNone);
    for (int number = 1; number <= profileCount(); ++number)
    {
        FEREPLY_addIndexedString(reply, "title", number, nameOf(profiles().FindByIndex(number - 1)));
        // The suffix is the place in the list and the value is the profile's index, so entry 2
        // carries ID 1.
        FEREPLY_addIndexedInt(reply, "ID", number, number - 1);
    }
    return reply;
}

FeReply answerControllerProfiles(const FeArgs&)
{
    constexpr TextId kActiveProfile{8976};
    FeReply reply;
    // This count is one higher than the number of names that follow: two profiles give 3, with
    // names under 1 and 2.
    FEREPLY_addInt(reply, "profile_num", profileCount() + 1);
    // The text and the name are joined directly, so a space between them has to come from the
    // localized text. With no current profile the text stands alone.
    FEREPLY_addString(reply, "active_profile",
                      DB::GetLocalizedText(kActiveProfile) + nameOf(profiles().Current()));
    for (int number = 1; number <= profileCount(); ++number)
        FEREPLY_addIndexedString(reply, "profile", number, nameOf(profiles().FindByIndex(number - 1)));
    return reply;
}

FeReply answerProfileData(const FeArgs& arguments)
{
    FeReply reply;
    FEREPLY_addInt(reply, "profile_num", profileCount());
    const UserProfile* const profile = profileByNumber(arguments, "profileindex");
    // A number without a profile is answered with the count alone; the other fields are left out
    // of the reply.
    if (!profile)
        return reply;
    FEREPLY_addWide(reply, "profilename", profile->name);
    FEREPLY_addWide(reply, "firstname", profile->firstName);
    FEREPLY_addWide(reply, "lastname", profile->lastName);
    const DB::RowSet1 team = DB::Select("teams", DB::Condition("teamid", profile->supportedTeam));
    // A supported team without a row in the table gives an empty name, while team_id still carries
    // the stored number.
    FEREPLY_addString(reply, "myteam", team.Count() > 0 ? team.GetFirstStringByName("_teamname15") : "");
    FEREPLY_addInt(reply, "league_id", profile->supportedLeague);
    FEREPLY_addInt(reply, "team_id", profile->supportedTeam);
    return reply;
}

// In these two names, "\x" and up to four small hexadecimal digits stand for one character.
WideString decodeFullName(std::string_view text)
{
    // Four hexadecimal digits fill the 16 bits of a char16_t, so the value can't overflow. Digits
    // are taken greedily: "\xe9a" is the one character 0x0e9a, and only "\x00e9a" gives 0xe9
    // followed by the letter a.
    constexpr std::size_t kMostDigits = 4;
    WideString name;
    while (!text.empty())
    {
        std::size_t digits = 0;
        unsigned character = 0;
        if (text.starts_with("\\x"))
            while (digits < kMostDigits && 2 + digits < text.size() &&
                   std::string_view("0123456789abcdef").find(text[2 + digits]) != std::string_view::npos)
            {
                const char digit = text[2 + digits++];
                // The loop's condition has let through only 0-9 and a-f, so two cases are enough.
                // "\x4e" gives 4, then 4 * 16 + 14 = 78, the letter N.
                character = character * 16 + unsigned(digit <= '9' ? digit - '0' : digit - 'a' + 10);
            }
        // A "\x" with no digit after it is not a code and falls through to be kept as ordinary
        // text.
        if (digits > 0)
        {
            name += char16_t(character);
            text.remove_prefix(2 + digits);
            continue;
        }
        // The search starts at 1 so that a "\x" without digits at the front doesn't find itself.
        // At least one character is taken, which ends the loop. In "ab\x4e" next is 2: "ab" is
        // converted and the code waits for the next round.
        const std::size_t next = std::max<std::size_t>(1, std::min(text.find("\\x", 1), text.size()));
        name += System::VornString::toWide(text.substr(0, next));
        text.remove_prefix(next);
    }
    return name;
}

// Sets everything the screen edits except the profile's name, which the caller must first pass
// through SetName, as that can refuse it. A missing league becomes 1.
void fillProfile(UserProfile& profile, const FeArgs& arguments)
{
    profile.firstName = decodeFullName(FEARGS_getText(arguments, "firstname"));
    profile.lastName = decodeFullName(FEARGS_getText(arguments, "lastname"));
    profile.supportedTeam = std::int16_t(FEARGS_getInt(arguments, "myteam"));
    profile.supportedLeague = std::int16_t(FEARGS_getIntOr(arguments, "myleague", 1));
}

// Renames and changes a profile, or makes a new one. Another profile that has the name is replaced: the
// screen has asked.
void changeProfile(const FeArgs& arguments)
{
    const std::string_view name = FEARGS_getText(arguments, "profilename");
    UserProfile* profile = profileByNumber(arguments, "profileindex");
    if (!profile)
    {
        UserProfile fresh;
        fillProfile(fresh, arguments);
        // A refused name drops the new profile before it reaches the documents.
        if (fresh.SetName(name))
            DOCUMENTS_addProfile(std::move(fresh));
        return;
    }
    // The name is tried on a copy, so a refusal leaves the real profile untouched.
    UserProfile renamed = *profile;
    if (!renamed.SetName(name))
        return;
    // The search uses the name as SetName stored it, not as it arrived. Finding the profile itself
    // means that the name was kept, and nothing is removed. The distance from the array's start is
    // the index that removal needs.
    if (const UserProfile* const other = profiles().FindByName(nameOf(&renamed)); other && other != profile)
        if (!DOCUMENTS_removeProfile(int(other - profiles().Profiles().data())))
            return; // the problem is kept for the screen
    // Removing the other profile can move the array's elements and leave the old pointer on the
    // wrong one, so the profile is found again by its id.
    profile = profiles().FindById(renamed.id);
    fillProfile(*profile, arguments);
    profile->name = renamed.name;
    // The list of documents holds a name of its own, which would otherwise still show the old one.
    GUI::GuioStatus::Get().UpdateEntry(profile->id, profile->name, false);
}

// Only the name comes from the movie; the other fields keep the values a new UserProfile has. A
// refused name adds nothing.
void makeProfile(const FeArgs& arguments)
{
    UserProfile profile;
    if (profile.SetName(FEARGS_getText(arguments, "profileName")))
        DOCUMENTS_addProfile(std::move(profile));
}

FeReply answerFeatures(const FeArgs&)
{
    FeReply reply;
    FEREPLY_addInt(reply, "num_features", UserProfile::kFeatures);
    const UserProfile* const profile = profiles().Current();
    // Without a current profile each feature is answered as 0, so the reply has the same shape
    // either way. features[0] goes out as number 1.
    for (int i = 0; i < UserProfile::kFeatures; ++i)
        FEREPLY_addIndexedInt(reply, "feature", i + 1, profile ? profile->features[i] : 0);
    return reply;
}

void setFeature(const FeArgs& arguments)
{
    // Index 0 becomes -1 and wraps to a huge unsigned value, so the one comparison with the size
    // refuses numbers that are too low as well as too high.
    const auto index = std::size_t(FEARGS_getInt(arguments, "index") - 1);
    if (UserProfile* const profile = profiles().Current(); profile && index < profile->features.size())
        profile->features[index] = FEARGS_getInt(arguments, "onoff") != 0;
    GUI::GUIO::Get().UpdateProfileEntry();
}

void setSupportedTeam(const FeArgs& arguments)
{
    constexpr int kLeagueWithoutChoice = 13;
    UserProfile* const profile = profiles().Current();
    if (!profile)
        return;
    // The request comes in two forms: "teamid" together with "leagueid", or "support" alone, for
    // which the league is set to kLeagueWithoutChoice.
    const bool both = FEARGS_has(arguments, "teamid");
    profile->supportedTeam = std::int16_t(FEARGS_getInt(arguments, both ? "teamid" : "support"));
    profile->supportedLeague =
        std::int16_t(both ? FEARGS_getInt(arguments, "leagueid") : kLeagueWithoutChoice);
    GUI::GUIO::Get().UpdateProfileEntry();
}

void setControllerPresets(const FeArgs& arguments)
{
    // One request sets the presets of all profiles, not just the current one: "profile1" goes to
    // index 0, "profile2" to index 1.
    for (int i = 0; i < profileCount(); ++i)
        profiles().FindByIndex(i)->controllerPreset =
            std::int16_t(FEARGS_getInt(arguments, "profile" + std::to_string(i + 1)));
    // Several profiles may have changed, so the whole type is marked, not the current profile's
    // entry alone.
    GUI::GuioStatus::Get().MarkChanged(SaveType::profile);
}

// Each constant ties the name that a movie sends to its function. Data handlers return a reply,
// command handlers return nothing.
const DataHandler kProfiles("get_profile", answerProfiles);
const DataHandler kActiveIndex("get_active_profile_index", answerActiveIndex);
const DataHandler kActiveName("get_active_profile", answerActiveName);
const DataHandler kProfileNumbers("data_profile_list", answerNumbers);
const DataHandler kNamesWithGuest("profile_names", answerNamesWithGuest);
// The reply is the bare name itself, not a named field as in get_active_profile.
const DataHandler kBareActiveName("data_getactiveprofilename",
                                  [](const FeArgs&) { return FeReply(nameOf(profiles().Current())); });
const DataHandler kControllerProfiles("data_controller_profiles", answerControllerProfiles);
const DataHandler kProfileData("data_getuserprofile", answerProfileData);
const DataHandler kFeatures("newball_get", answerFeatures);
const CommandHandler kChangeProfile("data_userprofile", changeProfile);
const CommandHandler kMakeProfile("set_profile", makeProfile);
// This request counts from 0, and a missing argument becomes -1. game_setactiveprofile below
// counts from 1, so its 1 and this one's 0 choose the same profile.
const CommandHandler
    kChooseByIndex("set_active_profile", [](const FeArgs& arguments)
                   { DOCUMENTS_chooseProfile(FEARGS_getIntOr(arguments, "activeProfile", -1)); });
const CommandHandler kChooseByNumber("game_setactiveprofile", [](const FeArgs& arguments)
                                     { DOCUMENTS_chooseProfile(FEARGS_getInt(arguments, "index") - 1); });
const CommandHandler kSetFeature("newball_set", setFeature);
const CommandHandler kSetSupportedTeam("game_support", setSupportedTeam);
const CommandHandler kSetControllerPresets("game_controllerpresets", setControllerPresets);

} // namespace
