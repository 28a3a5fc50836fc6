// The handlers with which movies load, save and delete files. content/movies/README.md lists their arguments
// and replies. No handler remembers what a screen has listed: whoever wants to know more about a file, load
// it or delete it names the file and its type, and is refused if that file is of another type.

#include "save/saved_files.h"
#include "db/texts.h"
#include "file/paths.h"
#include "gui/screens/flow.h"
#include "gui/screens/replays/replay_files.h"
#include "gui/team_sheet/team_info.h"
#include "platform/files.h"
#include "save/autoload.h"
#include "save/documents.h"
#include "save/squads.h"
#include "shell/clock.h"
#include "shell/requests/handlers.h"
#include "system/print.h"

#include <ctime>

namespace
{

// Has the same value as kDamagedType. In a list request -1 therefore means every file, damaged
// ones included, and damaged files can't be listed on their own.
constexpr int kAnyType = -1;
// namedFile compares types exactly, so there -1 matches a damaged file and nothing else.
constexpr int kDamagedType = -1; // of a file whose header can't be read

GUI::GUIO& guio()
{
    return GUI::GUIO::Get();
}

// The type stored for a damaged file is not used, so such a file never turns up in a list for one
// particular type.
int typeOf(const SavedFile& file)
{
    return file.damaged ? kDamagedType : int(file.type);
}

int typeArgument(const FeArgs& arguments)
{
    return FEARGS_getIntOr(arguments, "type", kAnyType);
}

// The list is asked for again on each call, so it shows the files as they are now.
std::vector<SavedFile> filesOfType(int type)
{
    std::vector<SavedFile> files = SAVE_list();
    std::erase_if(files, [&](const SavedFile& file) { return type != kAnyType && typeOf(file) != type; });
    return files;
}

// Returns the file that "file" and "type" name, or nothing, with a message, if there is none of that type.
std::optional<SavedFile> namedFile(const FeArgs& arguments)
{
    const std::string_view name = FEARGS_getText(arguments, "file");
    const std::vector<SavedFile> files = SAVE_list();
    const auto found = std::ranges::find(files, name, &SavedFile::name);
    // A request without a type is refused, not taken to mean any type. The name alone never gets a
    // caller a file.
    if (found != files.end() && FEARGS_has(arguments, "type") &&
        typeOf(*found) == FEARGS_getInt(arguments, "type"))
        return *found;
    // The name is a view that need not end in a zero, so its length is passed along. The type is
    // printed as the text that arrived, which also shows one that is missing or not a number.
    PRINT_message("Saved files - there is no file \"%.*s\" of the type that was asked for (%s)\n",
                  int(name.size()), name.data(), std::string(FEARGS_getText(arguments, "type")).c_str());
    return std::nullopt;
}

// Tells whether a file is open: null means that no loaded document has its name. The pointer leads
// into the list of entries, so it must not be used after a load or deletion has changed that list.
const GUI::SaveFileEntry* documentOf(const SavedFile& file)
{
    const auto& entries = GUI::GuioStatus::Get().Entries();
    const auto found = std::ranges::find(entries, file.name, &GUI::SaveFileEntry::fileName);
    return found != entries.end() ? &*found : nullptr;
}

std::string dateOf(const SavedFile& file)
{
    constexpr std::int64_t kNanoseconds = 1'000'000'000;
    // The time is held in nanoseconds, and the division drops the fraction: 1,500,000,000 becomes
    // second 1.
    const std::time_t seconds = std::time_t(file.written / kNanoseconds);
    std::tm local{};
    std::array<char, 32> text{};
    // The buffer starts as zeros, so a time that can't be converted gives an empty date. With a
    // four-digit year the text has 17 characters, well within the 32.
    if (localtime_r(&seconds, &local))
        std::strftime(text.data(), text.size(), "%Y-%m-%d  %H:%M", &local);
    return text.data();
}

// A damaged file is shown under its file name, as its title can't be relied on.
std::string titleOf(const SavedFile& file)
{
    return file.damaged ? file.name : std::string(System::VornString::fromWide(file.title));
}

// Linked machines save nothing, and their menus must not wait for different times.
void addState(FeReply& reply)
{
    const bool isLinked = CLOCK_islinked();
    // While the machines are linked, the real state is not even asked for: the reply is false and
    // 0 whatever is going on here.
    FEREPLY_addBool(reply, "saving", !isLinked && guio().IsSaving());
    FEREPLY_addInt(reply, "problem", isLinked ? 0 : int(guio().problem));
}

FeReply answerAutoload(const FeArgs&)
{
    // Only a request that finds the autoload not yet done runs it, and it runs before the reply is
    // made. Later requests repeat the stored count of refused files.
    if (!SAVE_getAutoloadResult().done)
        SAVE_autoload();
    FeReply reply;
    FEREPLY_addBool(reply, "done", true);
    FEREPLY_addInt(reply, "refused", SAVE_getAutoloadResult().refusedFiles);
    return reply;
}

FeReply answerSavingState(const FeArgs&)
{
    FeReply reply;
    addState(reply);
    return reply;
}

FeReply answerFolderCheck(const FeArgs&)
{
    FeReply reply;
    // The folder is made before it is tested, since a first start may not have one. If it can't be
    // made, the answer is false without a test.
    FEREPLY_addBool(reply, "writable",
                    FILESYS_makeDirs(GUI::GUIO::GetUserFolder()) &&
                        PLATFORM_isWritable(GUI::GUIO::GetUserFolder()));
    return reply;
}

FeReply answerCanLoad(const FeArgs& arguments)
{
    FeReply reply;
    // Damaged files count only when no type, or -1, is given; a particular type needs at least one
    // readable file.
    FEREPLY_addBool(reply, "canload", !filesOfType(typeArgument(arguments)).empty());
    return reply;
}

// Looks at the open documents, not at the files on disk: there is something to save if one of them
// has the type, or if there is any document when no type is given.
FeReply answerCanSave(const FeArgs& arguments)
{
    const int type = typeArgument(arguments);
    FeReply reply;
    FEREPLY_addBool(reply, "cansave",
                    std::ranges::any_of(GUI::GuioStatus::Get().Entries(), [&](const auto& entry)
                                        { return type == kAnyType || int(entry.type) == type; }));
    return reply;
}

FeReply answerFile(const FeArgs& arguments)
{
    FeReply reply;
    const std::optional<SavedFile> file = namedFile(arguments);
    // The reply stays empty when the file is refused; namedFile has already printed why.
    if (!file)
        return reply;
    FEREPLY_addString(reply, "title", titleOf(*file));
    FEREPLY_addString(reply, "date", dateOf(*file));
    FEREPLY_addInt(reply, "size", int(file->size));
    FEREPLY_addBool(reply, "open", documentOf(*file) != nullptr);
    FEREPLY_addBool(reply, "damaged", file->damaged);
    return reply;
}

// In the form that the library's table shows: r<row>c<column>, from 1. "file<row>" and "type<row>" name the
// file in other requests.
FeReply answerFileTable(const FeArgs& arguments)
{
    // In the order of the index chosen below: 0 for a file that is not open, 1 for an open one, 2
    // for a damaged one.
    constexpr TextId kState[] = {TextId{90000460}, TextId{90000461}, TextId{90000462}};
    SAVE_waitForWrites(); // a file that is written for the first time would be missing
    const std::vector<SavedFile> files = filesOfType(typeArgument(arguments));
    FeReply reply;
    for (std::size_t i = 0; i < files.size(); ++i)
    {
        const SavedFile& file = files[i];
        const int row = int(i) + 1;
        FEREPLY_addCell(reply, row, 1, titleOf(file));
        FEREPLY_addCell(reply, row, 2, dateOf(file));
        // Damage is tested first, so a damaged file is shown as such even if a document with its
        // name is open.
        FEREPLY_addCell(reply, row, 3,
                        DB::GetLocalizedText(kState[file.damaged       ? 2
                                                    : documentOf(file) ? 1
                                                                       : 0]));
        FEREPLY_addIndexedString(reply, "file", row, file.name);
        // A damaged file is sent with -1, the value that namedFile expects for it. The screen can
        // pass it back unchanged, for instance to delete the file.
        FEREPLY_addIndexedInt(reply, "type", row, typeOf(file));
    }
    FEREPLY_addInt(reply, "count", int(files.size()));
    addState(reply);
    return reply;
}

// Answers for the first squads document in the list, or with an empty name when none is open.
FeReply answerSquadsName(const FeArgs&)
{
    const GUI::SaveFileEntry* const squads = GUI::GuioStatus::Get().FindFirst(SaveType::rosters);
    FeReply reply;
    FEREPLY_addString(reply, "rostername",
                      squads ? System::VornString::fromWide(squads->displayName) : System::VornString());
    return reply;
}

FeReply answerCutTitle(const FeArgs& arguments)
{
    const char* const name = FEARGS_getString(arguments, "name");
    FeReply reply;
    // A missing name is treated as an empty one. The cut is made after the conversion, so the
    // limit counts wide characters, not bytes, and a shorter name passes whole.
    FEREPLY_addWide(reply, "name", System::VornString::toWide(name ? name : "").substr(0, kLongestSaveTitle));
    return reply;
}

// Takes arguments it doesn't use so that it can be registered directly as a command; several
// commands below do nothing else.
void forgetProblem(const FeArgs&)
{
    guio().problem = GUI::SaveProblem::none;
}

void loadFile(const FeArgs& arguments)
{
    // Cleared first, so that a problem found afterwards belongs to this load and not to an earlier
    // action.
    guio().problem = GUI::SaveProblem::none;
    // A file still being written might be missing from the list, and namedFile would then refuse
    // it.
    SAVE_waitForWrites();
    const std::optional<SavedFile> file = namedFile(arguments);
    if (!file)
    {
        guio().problem = GUI::SaveProblem::refused;
        return;
    }
    GUI::FE_restoreTeams(); // what was changed for one match must not reach the squads or season that is
                            // loaded
    if (!guio().LoadFile(file->name))
        return;
    // A profile is loaded to be played with.
    const GUI::SaveFileEntry& entry = GUI::GuioStatus::Get().Entries().back();
    // The entry was taken from the end of the list, where LoadFile must have put the loaded
    // document. A replay is shown at once and has no profile to choose.
    if (entry.type == SaveType::replay)
        return FEREPLAY::showLoadedReplay();
    auto& manager = GUI::ProfileManager::Get();
    // An entry whose id belongs to no profile needs nothing more. Otherwise the pointer's distance
    // from the array's start is the index to choose, and the second argument is true only if that
    // profile isn't the current one already.
    if (const GUI::UserProfile* const profile = manager.FindById(entry.id))
        DOCUMENTS_chooseProfile(int(profile - manager.Profiles().data()), profile != manager.Current());
}

// Deletes a profile by its name, with or without a file.
void deleteProfile(std::string_view name)
{
    auto& manager = GUI::ProfileManager::Get();
    const GUI::UserProfile* const profile = manager.FindByName(name);
    // An unknown name is reported as a failed deletion, so the screen doesn't take it for success.
    if (!profile)
        guio().problem = GUI::SaveProblem::notDeleted;
    else
        DOCUMENTS_removeProfile(int(profile - manager.Profiles().data()));
}

void deleteFile(const FeArgs& arguments)
{
    guio().problem = GUI::SaveProblem::none;
    // A request that names a profile never looks at "file" or "type", because a profile that was
    // never saved has no file to name.
    if (FEARGS_has(arguments, "profile"))
        return deleteProfile(FEARGS_getText(arguments, "profile"));
    SAVE_waitForWrites(); // the file may be about to appear
    const std::optional<SavedFile> file = namedFile(arguments);
    if (!file)
    {
        guio().problem = GUI::SaveProblem::notDeleted;
        return;
    }
    const GUI::SaveFileEntry* const document = documentOf(*file);
    auto& manager = GUI::ProfileManager::Get();
    // The file of an open profile goes through DOCUMENTS_removeProfile, as the profile itself has
    // to go too. A profile's file that isn't open has no document and is deleted below like any
    // other.
    if (const GUI::UserProfile* const profile = document ? manager.FindById(document->id) : nullptr)
        return void(DOCUMENTS_removeProfile(int(profile - manager.Profiles().data())));
    // Worked out before the deletion, which may remove the entry that document points to.
    const bool areSquadsInUse = document && document->type == SaveType::rosters;
    // The squads in play change only if the deletion succeeded and they came from this very file;
    // deleting other squads leaves them alone.
    if (guio().DeleteFile(file->name) && areSquadsInUse)
    {
        GUI::FE_restoreTeams(); // or what was changed for the last match would bring back the deleted line-up
        Quor::UseOriginalSquads();
    }
}

// Saves what has changed; with a type, all documents of it.
void saveFiles(const FeArgs& arguments)
{
    // Marking makes SaveChanges write documents of that type even if nothing in them has changed.
    // Without a type, only those already marked are written.
    if (FEARGS_has(arguments, "type"))
        GUI::GuioStatus::Get().MarkChanged(SaveType(FEARGS_getInt(arguments, "type")));
    guio().SaveChanges();
}

void answerSaveQuestion(const FeArgs& arguments)
{
    // The old problem goes before the retry, or it would hide how the new attempt ended. An answer
    // other than 1 just dismisses the problem.
    forgetProblem(arguments);
    if (FEARGS_getInt(arguments, "retry") == 1)
        guio().SaveChanges();
}

// Only reports whether the autoload is done, whereas loadsave_autoload_run below also runs it when
// it is not.
const DataHandler kAutoloadDone("check_autoload_already_complete", [](const FeArgs&)
                                { return FeReply(SAVE_getAutoloadResult().done ? "1" : "0"); });
const DataHandler kAutoload("loadsave_autoload_run", answerAutoload);
// Autosave is reported as enabled without looking at any setting.
const DataHandler kAutosaveEnabled("loadsave_autosave_enabled", [](const FeArgs&) { return FeReply("1"); });
// Despite its name, this request starts nothing and only reports the state; the command
// loadsave_autosave starts the saving.
const DataHandler kAutosaveState("loadsave_autosave_run", answerSavingState);
const DataHandler kFolderCheck("loadsave_bootupcheck_run", answerFolderCheck);
const DataHandler kCanLoad("loadsave_canload", answerCanLoad);
const DataHandler kCanSave("loadsave_cansave", answerCanSave);
const DataHandler kFileInfo("loadsave_get_file_info", answerFile);
const DataHandler kFileTable("loadsave_get_file_info_for_listbox", answerFileTable);
const DataHandler kSquadsName("loadsave_getrostername", answerSquadsName);
const DataHandler kCutTitle("loadsave_limitfilelength", answerCutTitle);
const CommandHandler kAcceptTooMany("accepttoomany", forgetProblem);
// The type is not remembered here, since each later request has to name it again.
const CommandHandler kChooseLoadedType("canload", forgetProblem);
const CommandHandler kAnswerDialog("load_save_dialog_return", answerSaveQuestion);
// Runs the autoload even if it was done before, unlike the data request, which runs it once.
const CommandHandler kLoadAgain("loadsave_autoload", [](const FeArgs&) { SAVE_autoload(); });
const CommandHandler kAnswerAutoload("loadsave_autoload_dialog_return", forgetProblem);
const CommandHandler kAutosave("loadsave_autosave",
                               [](const FeArgs&)
                               {
                                   // A linked machine ignores the command, in keeping with
                                   // addState, which then reports that nothing is being saved.
                                   if (!CLOCK_islinked())
                                       guio().SaveChanges();
                               });
const CommandHandler kAnswerAutosave("loadsave_autosave_dialog_return", answerSaveQuestion);
// The folder is tested by the data request loadsave_bootupcheck_run; this command only clears the
// last problem.
const CommandHandler kCheckFolder("loadsave_bootupcheck", forgetProblem);
const CommandHandler kAnswerFolderCheck("loadsave_bootupcheck_dialog_return", forgetProblem);
const CommandHandler kSkipTitle("loadsave_bootupcheck_skipIntro",
                                [](const FeArgs&) { FE_firstStateRequest = false; });
const CommandHandler kDelete("loadsave_delete", deleteFile);
const CommandHandler kEnter("loadsave_enter", forgetProblem);
const CommandHandler kLoad("loadsave_load", loadFile);
const CommandHandler kSave("loadsave_save", saveFiles);

} // namespace
