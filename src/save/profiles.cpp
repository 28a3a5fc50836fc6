#include "save/profiles.h"

#include "ai/player/set_piece/play_choice.h"
#include "gui/host/language.h"
#include "input/mapping.h"
#include "save/options.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/stamp.h"

#include <algorithm>

namespace GUI
{

UserProfile::UserProfile() : id(TIME_stamp()), options(Options::Get().BuildProfileString({}))
{
    SETPIECE_resetProfileChoices(setPlays);
}

bool UserProfile::SetName(std::string_view utf8)
{
    WideString cleaned;
    for (const char16_t c : System::VornString::toWide(utf8))
        if (c >= u' ' && c != u'&' && c != u'=' && !(cleaned.empty() && (c == u'$' || c == u' ')) &&
            cleaned.size() < kLongestName)
            cleaned += c;
    while (cleaned.ends_with(u' '))
        cleaned.pop_back();
    if (cleaned.empty())
        return false;
    name = std::move(cleaned);
    return true;
}

int UserProfile::CountAccomplishments() const
{
    return int(tasksComplete.size() - std::size_t(std::ranges::count(tasksComplete, 0)));
}

void UserProfile::AddMatchResult(const ProfileResult& result)
{
    const int lead = result.userGoals - result.otherGoals;
    ProfileStatistics& all = statistics;
    ++all.games;
    all.wins += lead > 0;
    all.draws += lead == 0;
    all.losses += lead < 0;
    all.goalsFor += result.userGoals;
    all.goalsAgainst += result.otherGoals;
    all.yellowCards += result.yellowCards;
    all.redCards += result.redCards;
    all.cleanSheets += result.otherGoals == 0;
    ProfileStatistics::Extreme& extreme = lead > 0 ? all.bestWin : all.worstLoss;
    if (std::abs(lead) > std::abs(extreme.userGoals - extreme.otherGoals))
        extreme = {result.userTeam, result.otherTeam, result.userGoals, result.otherGoals};
}

ProfileManager& ProfileManager::Get()
{
    static ProfileManager manager;
    return manager;
}

UserProfile* ProfileManager::FindByIndex(int index)
{
    return index >= 0 && std::size_t(index) < m_profiles.size() ? &m_profiles[index] : nullptr;
}

UserProfile* ProfileManager::FindById(std::uint64_t id)
{
    const auto found = std::ranges::find(m_profiles, id, &UserProfile::id);
    return found != m_profiles.end() ? &*found : nullptr;
}

UserProfile* ProfileManager::FindByName(std::string_view utf8)
{
    const auto found = std::ranges::find(m_profiles, System::VornString::toWide(utf8), &UserProfile::name);
    return found != m_profiles.end() ? &*found : nullptr;
}

int ProfileManager::Put(UserProfile profile)
{
    auto place = std::ranges::find(m_profiles, profile.id, &UserProfile::id);
    if (place == m_profiles.end())
        place = std::ranges::find(m_profiles, profile.name, &UserProfile::name);
    if (place == m_profiles.end() && m_profiles.size() == kMostProfiles)
    {
        PRINT_message("GUI::ProfileManager::Put - there are %zu profiles already\n", kMostProfiles);
        return kNone;
    }
    if (place == m_profiles.end())
        place = m_profiles.insert(place, std::move(profile));
    else
    {
        profile.id = place->id;
        *place = std::move(profile);
    }
    return int(place - m_profiles.begin());
}

bool ProfileManager::AddOrUpdate(UserProfile profile)
{
    StoreLiveSettings();
    const int index = Put(std::move(profile));
    SetCurrent(index, false);
    return index != kNone;
}

void ProfileManager::StoreLiveSettings()
{
    if (UserProfile* const profile = Current())
    {
        profile->options = Options::Get().BuildProfileString(profile->options);
        profile->mapping = INPUTSYS_packmappings();
        profile->hasMapping = true;
    }
}

void ProfileManager::SetCurrent(int index, bool storeCurrent)
{
    UserProfile* const profile = FindByIndex(index);
    if (!profile)
        return;
    if (storeCurrent)
        StoreLiveSettings();
    m_current = index;
    profile->lastUse = std::ranges::max(m_profiles, {}, &UserProfile::lastUse).lastUse + 1;

    const std::string language = VAR_format("OPTIONS/TEXT_LANGUAGE");
    Options::Get().ApplyProfileString(profile->options);
    VAR_applycommandline();
    if (profile->hasMapping)
        INPUTSYS_unpackmappings(profile->mapping);
    if (VAR_getint("SPECIAL_LANGUAGE_SCREEN") == 1)
        return VAR_setstring("OPTIONS/TEXT_LANGUAGE", language);
    const Language& languages = Language::get();
    if (!languages.isAvailable(VAR_format("OPTIONS/TEXT_LANGUAGE")) && !languages.codes().empty())
        VAR_setstring("OPTIONS/TEXT_LANGUAGE", languages.codes().front());
    FE_switchLanguage(VAR_format("OPTIONS/TEXT_LANGUAGE"));
}

void ProfileManager::Remove(int index)
{
    if (!FindByIndex(index))
        return;
    m_profiles.erase(m_profiles.begin() + index);
    if (m_profiles.empty())
        m_current = kNone;
    else if (index == m_current)
        SetCurrent(std::min(index, int(m_profiles.size()) - 1), false);
    else
        m_current -= index < m_current;
}

} // namespace GUI
