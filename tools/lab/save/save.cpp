// lab save lists saved files and prints what they hold. --check tries every kind of file with what can happen
// to it: damage, a full disk, and a program that is killed while it saves.

#include "db/database.h"
#include "file/paths.h"
#include "gui/host/language.h"
#include "lab/lab.h"
#include "lab/menu/menu_session.h"
#include "lab/menu/screen_inspector.h"
#include "platform/clock.h"
#include "save/documents.h"
#include "save/saved_files.h"
#include "system/print.h"
#include "system/random.h"
#include "system/settings.h"

#include <csignal>
#include <filesystem>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

constexpr SaveType kAllTypes[] = {SaveType::profile, SaveType::rosters, SaveType::career,
                                  SaveType::tournament, SaveType::replay};

// Set to true when check() begins. After that expect() can clear it but not set it again, so one
// failure decides the result.
bool s_good;

// A failure is printed and the run goes on, so that one run shows all that is wrong.
void expect(bool holds, const std::string& what)
{
    if (!holds)
        std::printf("FAILED %s\n", what.c_str());
    s_good &= holds;
}

int randomWithin(int lowest, int highest)
{
    // Both ends are included: for 1 and 4 the remainder is 0 to 3 and the result 1 to 4. `highest`
    // must not lie below `lowest`, because one less would divide by zero.
    return lowest + int(RAND_next() % std::uint32_t(highest - lowest + 1));
}

// Suppresses the log, because a thousand refused files would fill the screen.
struct QuietLog
{
    // The end of the scope turns the channel on, whatever it was before, so these must not be
    // nested.
    QuietLog() { PRINT_enablechannel(PrintChannel::general, false); }
    ~QuietLog() { PRINT_enablechannel(PrintChannel::general, true); }
};

int listFiles(const std::string& folder)
{
    if (!std::filesystem::is_directory(folder))
        return std::printf("there is no folder %s\n", folder.c_str()), 1;
    // SAVE_list() and SAVE_load() take no folder, so the setting must be in place before them.
    VAR_setstring("SAVE_FOLDER", folder);
    const std::vector<SavedFile> files = SAVE_list();
    for (const SavedFile& file : files)
    {
        // The text stays empty if the file cannot be loaded, if its type has no format or if the
        // format cannot print the content. All three are listed as damaged.
        const std::optional<SaveImage> image = SAVE_load(file.name);
        const SaveFormat* const format = image ? SAVE_findFormat(image->type) : nullptr;
        const std::string text = format ? format->print(image->content) : "";
        std::printf("%s  \"%s\"  %llu bytes%s\n%s", file.name.c_str(),
                    System::VornString::fromWide(file.title).c_str(),
                    static_cast<unsigned long long>(file.size), text.empty() ? "  DAMAGED" : "",
                    text.c_str());
    }
    std::printf("%zu files in %s\n", files.size(), GUI::GUIO::GetUserFolder().c_str());
    return 0;
}

// ---- A program that is killed while it saves

SaveImage imageOf(std::uint64_t id, std::size_t size)
{
    // The content is one byte value repeated. As the two images of checkKills() differ in value
    // and in length, a mixture or a part of them equals neither.
    return {SaveType::profile, u"killed", id, std::vector<std::byte>(size, std::byte(id))};
}

// Runs before anything has started a thread, which a forked process would miss.
void checkKills(int kills)
{
    const std::string name = "profile0";
    std::array<SaveImage, 2> images = {imageOf(1, 300'000), imageOf(2, 200'000)};
    // This first save is timed, and it also provides the old file for the first kill. Dividing by
    // 1000 gives the microseconds that usleep() takes: after a save of 3 ms, the processes live
    // for 0 to 6000 of them.
    const std::uint64_t began = PLATFORM_nanoseconds();
    expect(SAVE_write(name, images[0]), "a file can be written");
    // Half of the processes live longer than a save takes.
    const int longestLife = 2 * int((PLATFORM_nanoseconds() - began) / 1000);
    int replaced = 0;
    for (int i = 0; i < kills; ++i)
    {
        const pid_t child = fork();
        if (child == 0)
        {
            SAVE_write(name, images[1]);
            // The child must never return into the loop of its parent, so it waits here for the
            // signal even if its save is done.
            for (;;)
                pause();
        }
        usleep(useconds_t(randomWithin(0, longestLife)));
        kill(child, SIGKILL);
        // Waits until the child is gone, so that nothing writes while the file is read and no dead
        // process is left behind.
        waitpid(child, nullptr, 0);
        const std::optional<SaveImage> left = SAVE_load(name);
        const bool isNew = left && left->content == images[1].content;
        expect(isNew || (left && left->content == images[0].content),
               "a killed save leaves the old file or the new");
        replaced += isNew;
        // Keeps images[0] equal to what is on the disk. Without the swap, the next child would
        // write the content that is there already, and the old file could not be told from the
        // new.
        if (isNew)
            std::swap(images[0], images[1]);
    }
    std::printf("%d saves killed: %d left the old file, %d the new\n", kills, kills - replaced, replaced);
    SAVE_removeLeftovers();
    // The folder was made for this run, so the one entry that may remain is the saved file itself.
    expect(std::distance(std::filesystem::directory_iterator(GUI::GUIO::GetUserFolder()), {}) == 1,
           "what they leave behind is removed");
    SAVE_delete(name);
}

// ---- Every kind of file

// Random bytes in a file are noticed. With the checksums put right, its content must be refused or make
// sense.
void checkDamage(const std::string& kind, const std::vector<std::byte>& file, const SaveImage& image,
                 int changes)
{
    constexpr int kMostBytes = 4;
    const QuietLog quiet;
    bool refused = true;
    // Tries every shorter length, from the empty file to one that lacks its last byte.
    for (std::size_t length = 0; length < file.size(); ++length)
        refused &= !SAVE_open(std::span(file).first(length), kind);
    expect(refused, kind + ": a file that is cut short is refused");

    bool sound = true;
    for (int i = 0; i < changes; ++i)
    {
        std::vector<std::byte> damaged = file;
        // Changes one to four bytes. A place may be drawn twice, and a new value may equal the old
        // one.
        for (int byte = randomWithin(1, kMostBytes); byte > 0; --byte)
            damaged[randomWithin(0, int(file.size()) - 1)] = std::byte(randomWithin(0, 255));
        const std::optional<SaveImage> opened = SAVE_open(damaged, kind);
        // The draw can leave the file as it was, and then it may open.
        sound &= !opened || damaged == file;
    }
    expect(sound, kind + ": a file with random changes is refused");

    const SaveFormat& format = *SAVE_findFormat(image.type);
    const GUI::SaveFileEntry entry{.type = image.type, .fileName = kind, .id = image.id};
    bool untouched = true;
    // The packed state shows what is loaded at the moment, so comparing two of them tells whether
    // a refused load has changed anything.
    auto before = format.pack(entry);
    for (int i = 0; i < changes / 10; ++i)
    {
        std::vector<std::byte> forged = image.content;
        // The content goes straight to the format, past the checks of SAVE_open(), so the format
        // itself has to notice the change.
        forged[randomWithin(0, int(forged.size()) - 1)] = std::byte(randomWithin(0, 255));
        format.print(forged); // must not crash, whatever it says
        const bool loaded = format.load(entry, forged);
        auto after = format.pack(entry);
        untouched &= loaded || after == before;
        // Forged content that still makes sense is accepted and changes the state, so the next
        // round is compared with this state and not with the first.
        before = std::move(after);
    }
    expect(untouched, kind + ": content that is refused changes nothing");
    expect(format.load(entry, image.content), kind + ": the sound content loads after all others");
}

void checkKind(SaveType type, int changes)
{
    const SaveFormat* const format = SAVE_findFormat(type);
    // A type without a format is mentioned but is no failure.
    if (!format)
        return void(std::printf("type %d has not joined yet\n", int(type)));
    const std::string kind(format->fileStem);
    GUI::GuioStatus& files = GUI::GuioStatus::Get();
    // Empties the list, so that the entry found below belongs to this sample and not to the kind
    // checked before.
    files = {};
    if (format->makeSample)
        format->makeSample();
    const GUI::SaveFileEntry* const entry = files.FindFirst(type);
    if (!entry)
        return expect(false, kind + ": there is no sample");
    GUI::GUIO::Get().SaveChanges();
    // The file must be complete before it is read back.
    SAVE_waitForWrites();
    // A copy, so that the name and the id stay the same whatever the loading below does to the
    // list.
    const GUI::SaveFileEntry saved = *entry;
    const std::optional<SaveImage> image = SAVE_load(saved.fileName);
    if (!image)
        return expect(false, kind + ": it cannot be saved");

    // Clears what the sample has put into memory. Otherwise the comparison after loading could
    // succeed even if the load had brought nothing back.
    DB::ResetAllTables();
    GUI::ProfileManager::Get() = {};
    expect(GUI::GUIO::Get().LoadFile(saved.fileName), kind + ": it loads");
    const auto again = format->pack(saved);
    expect(again && *again == image->content, kind + ": it is read back as it was written");
    checkDamage(kind, SAVE_seal(*image), *image, changes);
    std::printf("%s: %zu bytes, cut at every length, %d random changes\n", kind.c_str(),
                image->content.size(), changes);
}

// ---- A disk that is full, or a folder that cannot be written

// While it lives, no file can grow: as on a full disk.
struct FullDisk
{
    FullDisk()
    {
        // By default this signal ends the process when a file reaches the limit. Ignored, it lets
        // the write fail with an error that the program can report.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        // Lowers the soft limit to 100 bytes and keeps the hard one, so that the destructor may
        // raise it again without special rights.
        const rlimit none{100, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &none);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
    rlimit before{};
};

// A player changes an option and leaves the screen. Returns whether he is told that it was not saved.
bool isFailureShown(Lab::MenuSession& session)
{
    session.play("right triangle");
    const bool told = Lab::ScreenInspector(session).look().texts.find("Not saved") != std::string::npos;
    session.play("cross");
    return told;
}

void checkFullDisk(const std::string& folder)
{
    const std::string user = folder + "/user", aside = folder + "/aside";
    Lab::MenuSession session("");
    session.play("cross down down down down down down down cross"); // from the title to the options
    const std::string name = GUI::GuioStatus::Get().FindFirst(SaveType::profile)->fileName;
    const auto before = SAVE_load(name);
    // Declared outside the block, because the limit must be lifted and the log back before the
    // result is printed and the file read.
    bool shown;
    {
        const QuietLog quiet; // the log may be a file too
        const FullDisk full;
        shown = isFailureShown(session);
    }
    expect(shown, "a full disk is reported on the screen");
    const auto after = SAVE_load(name);
    expect(before && after && before->content == after->content, "a full disk leaves the old file");

    // The real folder is set aside with its files, and a link to a place where nothing can be
    // created takes its name.
    std::filesystem::rename(user, aside);
    std::filesystem::create_symlink("/proc/nowhere", user);
    session.play("cross");
    expect(isFailureShown(session), "a folder that cannot be written is reported on the screen");
    // This removes the link and not what it points to, so that the real folder can have its name
    // back.
    std::filesystem::remove(user);
    std::filesystem::rename(aside, user);
    session.play("cross");
    expect(!isFailureShown(session), "the next save works again");
    expect(SAVE_load(name)->content != before->content, "and holds the changes");
}

int check(const Lab::Arguments& arguments)
{
    const bool brief = arguments.has("--brief");
    std::string folder = std::filesystem::temp_directory_path() / "vorn-save-XXXXXX";
    // Replaces the X's in the string itself, so `folder` holds the real name from here on.
    if (!mkdtemp(folder.data()))
        return 1;
    s_good = true;
    VAR_setstring("SAVE_FOLDER", folder);
    checkKills(brief ? 30 : 200);
    std::vector<std::string> settings = arguments.settings();
    // Given a second time for startMenus(). The call above served checkKills(), which runs before
    // the menus exist.
    settings.push_back("SAVE_FOLDER=" + folder);
    if (!Lab::startMenus(settings, false))
        return 1;
    // isFailureShown() looks for English words on the screen.
    FE_switchLanguage("eng");
    for (const SaveType type : kAllTypes)
        checkKind(type, brief ? 1000 : 10'000);
    checkFullDisk(folder);
    std::filesystem::remove_all(folder);
    std::puts(s_good ? "all good" : "FAILED");
    return !s_good;
}

int show(const Lab::Arguments& arguments)
{
    if (arguments.has("--check"))
        return check(arguments);
    if (!Lab::startMenus(arguments.settings(), false))
        return 1;
    // Of several folders, the first is listed.
    return listFiles(arguments.words().empty() ? APP_getsavefolder() : arguments.words()[0]);
}

const Lab::Subject
    kSubject("save", "lists saved files and prints what they hold",
             {{"FOLDER", "the save folder; without one, the player's"},
              {"--check", "tries every kind of file: damage, kills during a save, a full disk"},
              {"--brief", "with --check: fewer of each"},
              Lab::kSettingsOption},
             show);

} // namespace
