// The players' profiles: name, options, controls, set plays and results of up to ten people. One of them is
// current: the menus show and change its options. The first start makes "P 1" (start.cpp).
//
// Main thread only. Pointers to profiles are valid until one is added or removed.
#pragma once

#include "input/mapping.h"
#include "match/core/setup.h"
#include "system/text.h"

#include <optional>

namespace GUI
{

// A match from the view of one side.
struct ProfileResult
{
    std::int32_t userTeam = 0, otherTeam = 0; // team ids
    std::int32_t userGoals = 0, otherGoals = 0;
    std::int32_t yellowCards = 0, redCards = 0;
};

struct ProfileStatistics
{
    struct Extreme
    {
        std::int32_t userTeam = 0, otherTeam = 0, userGoals = 0, otherGoals = 0;
    };

    std::int32_t games = 0, wins = 0, draws = 0, losses = 0, goalsFor = 0, goalsAgainst = 0;
    Extreme bestWin, worstLoss; // by the difference of goals; all 0 before the first
    std::int32_t yellowCards = 0, redCards = 0, cleanSheets = 0;
};

struct UserProfile
{
    static constexpr std::size_t kLongestName = 16, kMostOptions = 4096;
    static constexpr std::int32_t kHome = 0, kAway = 1, kNoSide = 2, kNoPosition = -1;
    static constexpr int kTasks = 80, kFeatures = 9;

    UserProfile(); // with the options and controls that are in force

    // Leaves out what a request to the game could not carry ("&", "=", a leading "$"), and what is too long.
    // False, and the name as it was, if nothing remains.
    bool SetName(std::string_view utf8);
    int CountAccomplishments() const; // completed tasks
    void AddMatchResult(const ProfileResult& result);

    std::int32_t controllerSide = kNoSide, controllerPosition = kNoPosition; // of the next match
    std::uint64_t id;
    WideString name = u"P 1", firstName, lastName;
    std::int16_t supportedTeam = 1318, supportedLeague = 78;
    std::int32_t playSeconds = 0, challengePoints = 0;
    std::array<std::uint8_t, kTasks> tasksComplete{};
    SetPlayChoices setPlays;
    std::int16_t controllerPreset = 0;
    ProfileStatistics statistics;
    std::array<std::uint8_t, kFeatures> features{};
    std::uint8_t hasMapping = 0;
    InputMappingBlock mapping{}; // keys and buttons
    std::string options;         // as Options::BuildOptionsString gives them
    std::uint32_t lastUse = 0;   // the highest of all profiles is that of the last player
    bool resultRecorded = false; // of the match that has just ended
};

class ProfileManager
{
public:
    static constexpr std::size_t kMostProfiles = 10;
    static constexpr int kNone = -1;

    static ProfileManager& Get();

    std::vector<UserProfile>& Profiles() { return m_profiles; }
    int CurrentIndex() const { return m_current; } // kNone before the start has loaded or made one
    UserProfile* Current() { return FindByIndex(m_current); }
    UserProfile* FindByIndex(int index);
    UserProfile* FindById(std::uint64_t id);
    UserProfile* FindByName(std::string_view utf8);

    // Replaces the profile with the same id or name, or else adds this one, and makes it current. One that is
    // replaced by name hands on its id, and with it its file. False, with a message, if there are ten others.
    bool AddOrUpdate(UserProfile profile);
    // The same without making it current. Returns its index, or kNone.
    int Put(UserProfile profile);
    // Puts the profile's options, language and controls in force. With `storeCurrent`, the profile before it
    // keeps those that are in force now.
    void SetCurrent(int index, bool storeCurrent);
    void StoreLiveSettings(); // in the current profile
    void Remove(int index);   // the next one becomes current

    bool isForGuests = false; // whether those who play the next match have all chosen "Guest"

private:
    std::vector<UserProfile> m_profiles;
    int m_current = kNone;
};

} // namespace GUI
