// The handlers that tell what the people behind the profiles have achieved: results, play time, and 80 tasks
// that earn challenge points.

#include "save/profiles.h"
#include "shell/requests/handlers.h"

namespace
{

using GUI::ProfileManager;
using GUI::UserProfile;

constexpr int kNoReward = -1, kPointsReward = 9641;

struct ProfileTask
{
    int text, secondReward, points; // text ids
};
constexpr ProfileTask kProfileTasks[] = {{9560, kNoReward, 10000},
                                         {9561, kNoReward, 5000},
                                         {9562, kNoReward, 5000},
                                         {9563, kNoReward, 5000},
                                         {9564, kNoReward, 10000},
                                         {9565, kNoReward, 5000},
                                         {9568, kNoReward, 10000},
                                         {9569, kNoReward, 5000},
                                         {9570, kNoReward, 10000},
                                         {9571, kNoReward, 5000},
                                         {9572, kNoReward, 10000},
                                         {9573, kNoReward, 5000},
                                         {9574, kNoReward, 5000},
                                         {9575, kNoReward, 5000},
                                         {9576, kNoReward, 5000},
                                         {9577, kNoReward, 5000},
                                         {9578, kNoReward, 5000},
                                         {9579, kNoReward, 5000},
                                         {9580, kNoReward, 5000},
                                         {9581, kNoReward, 5000},
                                         {9582, kNoReward, 5000},
                                         {9583, kNoReward, 5000},
                                         {9584, kNoReward, 5000},
                                         {9585, kNoReward, 15000},
                                         {9586, kNoReward, 5000},
                                         {9587, kNoReward, 7500},
                                         {9588, kNoReward, 2500},
                                         {9589, 9642, 2000},
                                         {9590, 9643, 5000},
                                         {9591, 9643, 2500},
                                         {9592, 9643, 2500},
                                         {9593, 9643, 5000},
                                         {9594, 9643, 5000},
                                         {9595, 9643, 5000},
                                         {9596, 9643, 2500},
                                         {9597, 9643, 5000},
                                         {9598, 9643, 2500},
                                         {9599, 9643, 2500},
                                         {9600, 9643, 2500},
                                         {9601, 9643, 2500},
                                         {9602, 9643, 2500},
                                         {9603, 9643, 2500},
                                         {9604, 9643, 2500},
                                         {9605, 9643, 2500},
                                         {9606, 9643, 2500},
                                         {9607, 9643, 2500},
                                         {5787, 9643, 2500},
                                         {9608, 9643, 2500},
                                         {9609, 9644, 1500},
                                         {9610, kNoReward, 1000},
                                         {9611, kNoReward, 1000},
                                         {9612, kNoReward, 1000},
                                         {9613, 9644, 1500},
                                         {9614, kNoReward, 1000},
                                         {9617, 9644, 1500},
                                         {9618, kNoReward, 1000},
                                         {9619, 9644, 1500},
                                         {9620, 9644, 1000},
                                         {9621, 9644, 1500},
                                         {9622, kNoReward, 1000},
                                         {9623, kNoReward, 1000},
                                         {9624, kNoReward, 1000},
                                         {9625, kNoReward, 1000},
                                         {9626, kNoReward, 1000},
                                         {9627, 9644, 1000},
                                         {9628, kNoReward, 1000},
                                         {9629, kNoReward, 1000},
                                         {9630, 9644, 1000},
                                         {9631, kNoReward, 1000},
                                         {9632, kNoReward, 1000},
                                         {9633, 9644, 1000},
                                         {9634, kNoReward, 1000},
                                         {9635, kNoReward, 1000},
                                         {9636, kNoReward, 1000},
                                         {9637, 9645, 100000},
                                         {9638, 9646, 50000},
                                         {9639, 9648, 10000},
                                         {0, 9648, 0},
                                         {0, 0, 0},
                                         {0, 0, 0}};
static_assert(std::size(kProfileTasks) == UserProfile::kTasks);

int starsFor(int challengePoints)
{
    constexpr int kThresholds[] = {10000, 25000, 50000, 100000, 500000};
    int passed = 0;
    while (passed < int(std::size(kThresholds)) && challengePoints > kThresholds[passed])
        ++passed;
    return 2 * passed + 3;
}

constexpr int kSecondsPerHour = 3600, kHoursPerDay = 24;

int hoursOf(const UserProfile& profile) // without whole days
{
    return profile.playSeconds / kSecondsPerHour % kHoursPerDay;
}

int minutesOf(const UserProfile& profile)
{
    return profile.playSeconds / 60 % 60;
}

FeReply answerAllRecords(const FeArgs&)
{
    FeReply reply;
    const std::vector<UserProfile>& profiles = ProfileManager::Get().Profiles();
    FEREPLY_addInt(reply, "profile_num", int(profiles.size()));
    for (int number = 1; number <= int(profiles.size()); ++number)
    {
        const UserProfile& profile = profiles[number - 1];
        FEREPLY_addIndexedWide(reply, "profile", number, profile.name);
        FEREPLY_addIndexedInt(reply, "tasks_completed", number, profile.CountAccomplishments());
        FEREPLY_addIndexedInt(reply, "points", number, profile.challengePoints);
        FEREPLY_addIndexedInt(reply, "hours", number, hoursOf(profile));
        FEREPLY_addIndexedInt(reply, "minutes", number, minutesOf(profile));
        FEREPLY_addIndexedInt(reply, "controllerpreset", number, profile.controllerPreset);
    }
    if (!profiles.empty())
        FEREPLY_addInt(reply, "total_tasks", UserProfile::kTasks);
    return reply;
}

FeReply answerRecordHeader(const FeArgs& arguments)
{
    FeReply reply;
    ProfileManager& manager = ProfileManager::Get();
    if (!FEARGS_has(arguments, "profileId"))
    {
        FEREPLY_addInt(reply, "profileNum", int(manager.Profiles().size()));
        return reply;
    }
    const UserProfile* const profile = manager.FindByIndex(FEARGS_getInt(arguments, "profileId") - 1);
    if (!profile)
        return reply;
    FEREPLY_addWide(reply, "profileName", profile->name);
    FEREPLY_addInt(reply, "tasksComplete", profile->CountAccomplishments());
    FEREPLY_addInt(reply, "tasksTotal", UserProfile::kTasks);
    FEREPLY_addInt(reply, "challengePoints", profile->challengePoints);
    FEREPLY_addInt(reply, "hours", hoursOf(*profile));
    FEREPLY_addInt(reply, "minutes", minutesOf(*profile));
    FEREPLY_addInt(reply, "stars", starsFor(profile->challengePoints));
    FEREPLY_addInt(reply, "controllerpreset", profile->controllerPreset);
    FEREPLY_addInt(reply, "days", profile->playSeconds / (kSecondsPerHour * kHoursPerDay));
    return reply;
}

FeReply answerTasks(const FeArgs& arguments)
{
    FeReply reply;
    const UserProfile* const profile =
        ProfileManager::Get().FindByIndex(FEARGS_getIntOr(arguments, "ProfileID", 1) - 1);
    if (!profile)
        return reply;
    FEREPLY_addInt(reply, "numTasks", UserProfile::kTasks);
    for (int number = 1; number <= UserProfile::kTasks; ++number)
    {
        const ProfileTask& task = kProfileTasks[number - 1];
        FEREPLY_addIndexedInt(reply, "taskText", number, task.text);
        FEREPLY_addIndexedInt(reply, "taskRewardCount", number, task.secondReward == kNoReward ? 1 : 2);
        for (int reward = 1; reward <= (task.secondReward == kNoReward ? 1 : 2); ++reward)
        {
            const std::string name = std::to_string(number) + '_';
            FEREPLY_addIndexedInt(reply, "taskReward" + name, reward,
                                  reward == 1 ? kPointsReward : task.secondReward);
            FEREPLY_addIndexedInt(reply, "taskRewardPoints" + name, reward, task.points);
        }
        FEREPLY_addIndexedInt(reply, "taskComplete", number, profile->tasksComplete[number - 1]);
    }
    return reply;
}

void addCardsPerMatch(FeReply& reply, const std::string& name, int cards, int games)
{
    constexpr int kTwoDecimals = 100;
    FEREPLY_addInt(reply, name, cards);
    FEREPLY_addInt(reply, name + "PerMatch", games ? cards / games : 0);
    FEREPLY_addInt(reply, name + "PerMatchDecimal",
                   games ? int(std::int64_t(cards % games) * kTwoDecimals / games) : 0);
}

void addExtremeMatch(FeReply& reply, const std::string& name, const GUI::ProfileStatistics::Extreme& match)
{
    FEREPLY_addInt(reply, name + "UserTeamID", match.userTeam);
    FEREPLY_addInt(reply, name + "UserTeamScore", match.userGoals);
    FEREPLY_addInt(reply, name + "OtherTeamID", match.otherTeam);
    FEREPLY_addInt(reply, name + "OtherTeamScore", match.otherGoals);
}

FeReply answerStatistics(const FeArgs& arguments)
{
    FeReply reply;
    const UserProfile* const profile =
        ProfileManager::Get().FindByIndex(FEARGS_getIntOr(arguments, "profileID", ProfileManager::kNone));
    if (!profile)
        return reply;
    const GUI::ProfileStatistics& all = profile->statistics;
    // In tenths of a per cent, so that no fraction is rounded wrongly.
    const std::int64_t success = all.games ? std::int64_t(all.wins) * 1000 / all.games : 1000;
    FEREPLY_addWide(reply, "UserName", profile->name);
    FEREPLY_addInt(reply, "Games", all.games);
    FEREPLY_addInt(reply, "Wins", all.wins);
    FEREPLY_addInt(reply, "Draws", all.draws);
    FEREPLY_addInt(reply, "Losses", all.losses);
    FEREPLY_addInt(reply, "WinSuccessRate", int(success / 10));
    FEREPLY_addInt(reply, "WinSuccessRateDecimal", int(success % 10));
    FEREPLY_addInt(reply, "GoalsFor", all.goalsFor);
    FEREPLY_addInt(reply, "GoalsAgainst", all.goalsAgainst);
    FEREPLY_addInt(reply, "GoalDifferential", all.goalsFor - all.goalsAgainst);
    addExtremeMatch(reply, "BestWin", all.bestWin);
    addExtremeMatch(reply, "WorstLoss", all.worstLoss);
    addCardsPerMatch(reply, "YellowCards", all.yellowCards, all.games);
    addCardsPerMatch(reply, "RedCards", all.redCards, all.games);
    FEREPLY_addInt(reply, "CleanSheets", all.cleanSheets);
    return reply;
}

FeReply answerAccomplishments(const FeArgs&)
{
    FeReply reply;
    const UserProfile* const profile = ProfileManager::Get().Current();
    FEREPLY_addInt(reply, "completed", profile ? profile->CountAccomplishments() : 0);
    FEREPLY_addInt(reply, "total", UserProfile::kTasks);
    return reply;
}

const DataHandler kAllRecords("data_myvorn", answerAllRecords);
const DataHandler kRecordHeader("data_myvorn_header", answerRecordHeader);
const DataHandler kTasks("data_profile_detail", answerTasks);
const DataHandler kStatistics("getProfileStats", answerStatistics);
const DataHandler kAccomplishments("data_accomplishments", answerAccomplishments);

} // namespace
