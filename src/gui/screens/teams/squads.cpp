// The handlers with which screens change the squads for good, and open new competitions for saving.

#include "save/squads.h"
#include "db/database.h"
#include "db/texts.h"
#include "save/profiles.h"
#include "save/saved_files.h"
#include "shell/requests/handlers.h"
#include "system/memory.h"
#include "system/stamp.h"

namespace
{

FeReply answerSquadsChanged(const FeArgs&)
{
    const GUI::SaveFileEntry* const squads = GUI::GuioStatus::Get().FindFirst(SaveType::rosters);
    FeReply reply;
    FEREPLY_addBool(reply, "roster_different", squads && !squads->current);
    return reply;
}

FeReply answerBackFromMatch(const FeArgs&)
{
    const bool back = std::exchange(GUI::GUIO::Get().backFromMatch, false);
    const bool played =
        std::ranges::any_of(GUI::ProfileManager::Get().Profiles(), [](const GUI::UserProfile& profile)
                            { return profile.controllerSide != GUI::UserProfile::kNoSide; });
    FeReply reply;
    FEREPLY_addBool(reply, "coming_from_be_save", back && played);
    return reply;
}

void forgetSquads(const FeArgs& arguments)
{
    if (FEARGS_getInt(arguments, "type") == int(SaveType::rosters))
        DB::ResetAllTables();
    GUI::GuioStatus::Get().RemoveType(SaveType::rosters);
}

void openChampionship(const FeArgs&)
{
    Quor::KeepSquads();
    DB::ResetAllTables();
    GUI::GuioStatus::Get().AddEntryUtf8(SaveType::career, {}, "QUOR 1", TIME_stamp());
}

void openTournament(const FeArgs&)
{
    constexpr TextId kTournament{8869};
    GUI::GuioStatus::Get().AddEntryUtf8(SaveType::tournament, {}, DB::GetLocalizedText(kTournament),
                                        TIME_stamp());
}

const DataHandler kSquadsChanged("check_roster_changed", answerSquadsChanged);
const DataHandler kBackFromMatch("game_coming_from_be_save", answerBackFromMatch);
const CommandHandler kForgetMatch("data_clear_be_flag",
                                  [](const FeArgs&) { GUI::GUIO::Get().backFromMatch = false; });
const CommandHandler kForgetSquads("game_rosters", forgetSquads);
const CommandHandler kResetDatabase("game_reset_database", [](const FeArgs&) { DB::ResetAllTables(); });
const CommandHandler kKeepSquads("save_squads",
                                 [](const FeArgs&)
                                 {
                                     Quor::SavedSquads::Save();
                                     MEM_checkall();
                                 });
const CommandHandler kBringBackSquads("restore_squads",
                                      [](const FeArgs&)
                                      {
                                          Quor::SavedSquads::Restore();
                                          MEM_checkall();
                                      });
const CommandHandler kOpenChampionship("load_new_quor_tournament", openChampionship);
const CommandHandler kOpenTournament("load_new_tournament", openTournament);

} // namespace
