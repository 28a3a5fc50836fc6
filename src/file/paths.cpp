/*
 * Turns the names that the game uses into paths on the disk, whatever their case and slashes.
 * APP_resolvepath tries a name as it stands, then as a member of an open archive, and last hands
 * it to APP_findinstallfile, which walks down from the install folder part by part. That walk uses
 * listFolder, whose listings are shared by all threads behind a lock. Save files take a way of
 * their own: APP_savepath checks each part of a name and puts it below APP_getsavefolder, without
 * searching.
 */
#include "file/paths.h"

#include "file/storage.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "system/settings.h"
#include "system/text.h"

#include <chrono>
#include <filesystem>

namespace fs = std::filesystem;

static constexpr std::size_t kLongestPath = 520;
static constexpr std::size_t kLongestSaveName = 255; // the disk's limit

static char normal(char c)
{
    return c == '\\' ? '/' : System::lowerCase(c);
}

std::string FILE_normalname(std::string_view path)
{
    std::string name(path);
    std::transform(name.begin(), name.end(), name.begin(), normal);
    return name;
}

// The first differing character decides, else the shorter name comes first: "DATA\a" against
// "data/a.x" gives -1.
int FILE_comparenames(std::string_view a, std::string_view b)
{
    const std::size_t common = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < common; ++i)
        if (const int difference = normal(a[i]) - normal(b[i]))
            return difference;
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

// Without a separator npos + 1 is 0 and the whole name comes back; "data/" gives an empty one. A
// "|" does not separate.
std::string_view FILE_filename(std::string_view path)
{
    return path.substr(path.find_last_of("/\\:") + 1);
}

namespace
{

// What a folder holds, by normal name. Kept until the folder changes.
struct Listing
{
    FileStamp stamp;
    bool settled; // a later change will show in the stamp
    // From the normal name to the spelling on the disk.
    std::unordered_map<std::string, std::string> names;
};

} // namespace

// Null when the folder is missing or is a file. The lock is not held while the disk is read, so
// two threads may list one folder at once; the later result replaces the other, and the shared
// pointer keeps the earlier one alive for whoever uses it.
static std::shared_ptr<const Listing> listFolder(const std::string& folder)
{
    static std::mutex lock;
    static std::unordered_map<std::string, std::shared_ptr<const Listing>> known;

    // Taken before the folder is read: a change during the reading then differs from this stamp,
    // and the next call lists again.
    const auto stamp = PLATFORM_stamp(folder);
    if (!stamp || !stamp->folder)
        return nullptr;
    {
        const std::lock_guard guard(lock);
        const auto found = known.find(folder);
        if (found != known.end() && found->second->settled && found->second->stamp == *stamp)
            return found->second;
    }
    // Two changes within a few milliseconds may carry one time.
    const auto age =
        std::chrono::system_clock::now().time_since_epoch() - std::chrono::nanoseconds(stamp->written);
    // A folder written 40 ms ago gives an unsettled listing, which serves this call but is read
    // anew at the next.
    auto listing = std::make_shared<Listing>(Listing{*stamp, age > std::chrono::milliseconds(100), {}});
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
    {
        // If several names differ only in case, the same one is always chosen.
        const std::string name = entry->path().filename().string();
        // A new key starts with an empty string. Of "Readme" and "README" the second stays, as 'E'
        // sorts before 'e'.
        std::string& kept = listing->names[FILE_normalname(name)];
        if (kept.empty() || name < kept)
            kept = name;
    }
    const std::lock_guard guard(lock);
    return known[folder] = listing;
}

static std::string withSlashes(std::string_view path)
{
    std::string result(path);
    std::replace(result.begin(), result.end(), '\\', '/');
    return result;
}

static bool isRefused(std::string_view path)
{
    return path.size() > kLongestPath || path.find('\0') != std::string_view::npos;
}

std::string APP_findinstallfile(std::string_view path)
{
    if (isRefused(path))
        return {};
    const std::string wanted = withSlashes(path);
    if (wanted.starts_with('/'))
        return wanted;
    static const std::string install = PLATFORM_installFolder();
    // A name spelled as on the disk is found with one question, without listing any folder.
    std::string found = install + "/" + wanted;
    if (PLATFORM_stamp(found))
        return found;

    found = install;
    // "Data/Menu.DAT" gives "Data" (0 to 4), then "Menu.DAT" (5 to 13); from becomes 14 and the
    // loop ends.
    for (std::size_t from = 0; from <= wanted.size();)
    {
        const std::size_t to = std::min(wanted.find('/', from), wanted.size());
        std::string name = wanted.substr(from, to - from);
        // A part that is not listed keeps its spelling, and so do those below it, since a missing
        // folder has no listing. ".." is never listed and stays as written.
        if (const auto listing = listFolder(found))
            if (const auto entry = listing->names.find(FILE_normalname(name)); entry != listing->names.end())
                name = entry->second;
        found += "/" + name;
        from = to + 1;
    }
    return found;
}

std::string APP_resolvepath(std::string_view path)
{
    if (isRefused(path))
        return {};
    if (path.find('|') != std::string_view::npos)
        return std::string(path);
    // A relative name is tried against the current folder first, so a file there hides one of the
    // same name in the install folder.
    if (std::string asItIs = withSlashes(path); PLATFORM_stamp(asItIs))
        return asItIs;
    if (STORAGE_isopenmember(path))
        return std::string(path);
    return APP_findinstallfile(path);
}

bool FILESYS_makeDirs(std::string_view path)
{
    std::error_code error;
    const fs::path folder = withSlashes(path);
    fs::create_directories(folder, error);
    // create_directories also returns false when the folder was there already, so its result does
    // not tell success; this question does.
    return fs::is_directory(folder, error);
}

std::string APP_getsavefolder()
{
    const char* chosen = VAR_getstring("SAVE_FOLDER");
    std::string folder = withSlashes(chosen ? chosen : "");
    // "saves//" becomes "saves". A lone "/" becomes empty and so means the default folder.
    while (folder.ends_with('/'))
        folder.pop_back();
    if (folder.empty())
        folder = PLATFORM_userDataFolder() + "/Vorn";
    folder = fs::absolute(folder).string(); // else new files would go to the install folder
    if (!VAR_exists("SAVE_FOLDER_CREATE") || VAR_getint("SAVE_FOLDER_CREATE"))
        FILESYS_makeDirs(folder);
    return folder;
}

static bool isBareName(std::string_view name)
{
    return !name.empty() && name.size() <= kLongestSaveName && name != "." && name != ".." &&
           std::none_of(name.begin(), name.end(),
                        [](unsigned char c) { return c < ' ' || c == '/' || c == '\\' || c == '|'; });
}

std::string APP_savepath(std::string_view folder, std::string_view name)
{
    std::string path = APP_getsavefolder();
    // "a/b" is taken as "a", then "b". A slash at the end does no harm, but "a//b" and "/a" have
    // an empty part and are refused.
    while (!folder.empty())
    {
        const std::size_t end = std::min(folder.find_first_of("/\\"), folder.size());
        if (!isBareName(folder.substr(0, end)))
            return {};
        path.append("/").append(folder.substr(0, end));
        folder.remove_prefix(std::min(end + 1, folder.size()));
    }
    path.append("/").append(name);
    // The limit holds for the finished path, save folder included.
    return isBareName(name) && path.size() <= kLongestPath ? path : std::string();
}
