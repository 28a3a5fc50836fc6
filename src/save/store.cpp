// The layout of a file: the tag, a header of 92 bytes, the content. All numbers have their low byte first.

#include "save/store.h"

#include "file/files.h"
#include "file/paths.h"
#include "file/requests.h"
#include "platform/files.h"
#include "system/byte_order.h"
#include "system/crc16.h"
#include "system/name_hash.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/shutdown.h"

#include <condition_variable>
#include <filesystem>
#include <set>

namespace fs = std::filesystem;

namespace
{

constexpr std::string_view kTag = "Vorn2004", kFolder = "user";

// Offsets from the file's beginning. The checksums leave out what stands before kSummedFrom.
enum HeaderOffset : std::size_t
{
    kFileSum = 8,
    kHeaderSum = 12,
    kFileSize = 16,
    kFileSizeAgain = 20,
    kContentHash = 24, // of another kind than the two sums, which miss one in 65,536 random changes
    kSummedFrom = 28,
    kStamp = 28,
    kType = 36,
    kTitle = 40,
    kContent = 100
};
constexpr std::size_t kTitleUnits = (kContent - kTitle) / sizeof(char16_t);
static_assert(kTitleUnits == kLongestSaveTitle + 1);

std::uint32_t sumOf(std::span<const std::byte> bytes)
{
    return CRC16_compute(bytes.subspan(kSummedFrom), kCrc16Start);
}

std::uint32_t hashOf(std::span<const std::byte> content)
{
    return NAME_hash({reinterpret_cast<const char*>(content.data()), content.size()});
}

std::uint32_t wordAt(std::span<const std::byte> file, std::size_t offset)
{
    return BYTES_readLittle<std::uint32_t>(file.data() + offset);
}

// Takes what the header says over into `file`, and returns whether it is sound.
bool readHeader(std::span<const std::byte> header, std::uint64_t fileSize, SavedFile& file)
{
    if (header.size() < kContent || std::memcmp(header.data(), kTag.data(), kTag.size()) != 0 ||
        wordAt(header, kFileSize) != fileSize || wordAt(header, kFileSizeAgain) != fileSize ||
        wordAt(header, kHeaderSum) != sumOf(header.first(kContent)) ||
        wordAt(header, kType) >= std::uint32_t(SaveType::count))
        return false;
    std::array<char16_t, kTitleUnits> title;
    std::memcpy(title.data(), header.data() + kTitle, sizeof title);
    file.title.assign(title.begin(), std::ranges::find(title, u'\0'));
    file.type = SaveType(wordAt(header, kType));
    file.id = BYTES_readLittle<std::uint64_t>(header.data() + kStamp);
    return true;
}

// Reads no more than the header.
bool readHeaderOf(const std::string& path, const FileStamp& stamp, SavedFile& file)
{
    if (!stamp.regular) // to open a pipe might take forever
        return false;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> opened(std::fopen(path.c_str(), "rb"), std::fclose);
    std::array<std::byte, kContent> header;
    const std::size_t read = opened ? PLATFORM_readAt(opened.get(), 0, header.data(), header.size()) : 0;
    return readHeader(std::span(header).first(read), stamp.size, file);
}

std::nullopt_t refuse(std::string_view source)
{
    PRINT_message("SAVE_open - %.*s is damaged, or no saved file of this game; it is left as it is\n",
                  int(source.size()), source.data());
    return std::nullopt;
}

std::string folderPath()
{
    return APP_getsavefolder().append("/").append(kFolder);
}

std::string pathOf(std::string_view fileName)
{
    return APP_savepath(kFolder, fileName);
}

bool writeTo(const std::string& path, const SaveImage& image)
{
    const std::vector<std::byte> file = SAVE_seal(image);
    return !path.empty() && FILESYS_makeDirs(path.substr(0, path.find_last_of('/'))) &&
           FILE_save(path, file.data(), file.size());
}

// Whether a file's name is a format's stem and a number.
bool hasNameOf(const SaveFormat& format, std::string_view name)
{
    return name.starts_with(format.fileStem) && name.size() > format.fileStem.size() &&
           name.find_first_not_of("0123456789", format.fileStem.size()) == name.npos;
}

std::array<std::optional<SaveFormat>, std::size_t(SaveType::count)>& formats()
{
    static std::array<std::optional<SaveFormat>, std::size_t(SaveType::count)> all;
    return all;
}

// Writes that are on their way, and those whose results the main thread has not heard yet.
struct BackgroundWrites
{
    struct Finished
    {
        std::function<void(bool)> done;
        bool written;
    };

    std::mutex lock;
    std::condition_variable finishedOne;
    int pending = 0;
    std::multiset<std::string> paths; // of saved files that may not be on the disk yet
    std::vector<Finished> finished;
};

BackgroundWrites& backgroundWrites()
{
    static auto* const writes = new BackgroundWrites; // a worker may outlive the static objects
    return *writes;
}

} // namespace

std::vector<std::byte> SAVE_seal(const SaveImage& image)
{
    std::vector<std::byte> file(kContent + image.content.size());
    std::ranges::copy(image.content, file.begin() + kContent);
    std::memcpy(file.data(), kTag.data(), kTag.size());
    const auto write = [&](std::size_t offset, std::uint32_t word)
    { BYTES_writeLittle<std::uint32_t>(file.data() + offset, word); };
    write(kFileSize, std::uint32_t(file.size()));
    write(kFileSizeAgain, std::uint32_t(file.size()));
    write(kContentHash, hashOf(image.content));
    write(kType, std::uint32_t(image.type));
    BYTES_writeLittle<std::uint64_t>(file.data() + kStamp, image.id);
    std::array<char16_t, kTitleUnits> title{};
    WSTR_copy(title, image.title);
    std::memcpy(file.data() + kTitle, title.data(), sizeof title);
    write(kHeaderSum, sumOf(std::span(file).first(kContent)));
    write(kFileSum, sumOf(file));
    return file;
}

std::optional<SaveImage> SAVE_open(std::span<const std::byte> file, std::string_view source)
{
    SavedFile header;
    if (!readHeader(file, file.size(), header) || wordAt(file, kFileSum) != sumOf(file) ||
        wordAt(file, kContentHash) != hashOf(file.subspan(kContent)))
        return refuse(source);
    const auto content = file.subspan(kContent);
    return SaveImage{header.type, header.title, header.id, {content.begin(), content.end()}};
}

std::vector<SavedFile> SAVE_list()
{
    std::vector<SavedFile> files;
    std::error_code error;
    for (fs::directory_iterator entry(folderPath(), error), end; !error && entry != end;
         entry.increment(error))
    {
        SavedFile file{.name = entry->path().filename().string()};
        const bool ours = std::ranges::any_of(formats(), [&](const auto& format)
                                              { return format && hasNameOf(*format, file.name); });
        const std::optional<FileStamp> stamp = ours ? PLATFORM_stamp(entry->path()) : std::nullopt;
        if (!stamp || stamp->folder)
            continue;
        file.size = stamp->size;
        file.written = stamp->written;
        file.damaged = !readHeaderOf(entry->path(), *stamp, file);
        files.push_back(std::move(file));
    }
    std::ranges::sort(files, [](const SavedFile& a, const SavedFile& b)
                      { return a.written != b.written ? a.written > b.written : a.name > b.name; });
    return files;
}

std::optional<SaveImage> SAVE_load(std::string_view fileName)
{
    const std::string path = pathOf(fileName);
    const std::optional<FileStamp> stamp = PLATFORM_stamp(path);
    SavedFile header;
    if (stamp && !stamp->folder && !readHeaderOf(path, *stamp, header))
        return refuse(path); // a damaged file may be of any size
    const auto file = stamp ? FILE_readtext(path) : std::nullopt;
    if (!file)
    {
        PRINT_message("SAVE_load - %.*s cannot be read\n", int(fileName.size()), fileName.data());
        return std::nullopt;
    }
    return SAVE_open(std::as_bytes(std::span(*file)), path);
}

std::string SAVE_findFreeName(std::string_view stem)
{
    BackgroundWrites& writes = backgroundWrites();
    const std::lock_guard guard(writes.lock);
    std::error_code error;
    for (int number = 0;; ++number)
    {
        const std::string name = std::string(stem) + std::to_string(number), path = pathOf(name);
        if (!writes.paths.contains(path) && !fs::exists(path, error))
            return name;
    }
}

bool SAVE_write(std::string_view fileName, const SaveImage& image)
{
    return writeTo(pathOf(fileName), image);
}

bool SAVE_delete(std::string_view fileName)
{
    std::error_code error;
    const std::string path = pathOf(fileName);
    const bool deleted = !path.empty() && (fs::remove(path, error), !error); // also if there was none
    if (!deleted)
        PRINT_message("SAVE_delete - %.*s cannot be deleted\n", int(fileName.size()), fileName.data());
    return deleted;
}

void SAVE_removeLeftovers()
{
    constexpr std::string_view kUnfinished = ".saving-"; // as FILE_save names them
    std::error_code error;
    for (fs::directory_iterator entry(folderPath(), error), end; !error && entry != end;
         entry.increment(error))
        if (entry->path().filename().string().starts_with(kUnfinished))
            fs::remove(entry->path(), error);
}

void SAVE_writeInBackground(std::string_view fileName, SaveImage image, std::function<void(bool)> done)
{
    const std::string path = pathOf(fileName);
    BackgroundWrites& writes = backgroundWrites();
    {
        const std::lock_guard guard(writes.lock);
        writes.paths.insert(path);
    }
    SAVE_runInBackground(
        [path, image = std::move(image)]
        {
            const bool written = writeTo(path, image);
            BackgroundWrites& mine = backgroundWrites();
            const std::lock_guard guard(mine.lock);
            mine.paths.erase(mine.paths.find(path));
            return written;
        },
        std::move(done));
}

void SAVE_runInBackground(std::function<bool()> work, std::function<void(bool)> done)
{
    constexpr int kSaveDevice = 30;
    BackgroundWrites& writes = backgroundWrites();
    {
        const std::lock_guard guard(writes.lock);
        ++writes.pending;
    }
    SYNCTASK_add(SAVE_update, 0, 0);
    SHUTDOWN_add(SAVE_waitForWrites);
    FILE_queueop(kSaveDevice, {[work = std::move(work), done = std::move(done)]
                               {
                                   const bool written = work();
                                   BackgroundWrites& mine = backgroundWrites();
                                   const std::lock_guard guard(mine.lock);
                                   mine.finished.push_back({done, written});
                                   --mine.pending;
                                   mine.finishedOne.notify_all();
                               }});
}

void SAVE_update()
{
    BackgroundWrites& writes = backgroundWrites();
    std::vector<BackgroundWrites::Finished> finished;
    {
        const std::lock_guard guard(writes.lock);
        finished.swap(writes.finished);
    }
    for (const BackgroundWrites::Finished& write : finished)
        write.done(write.written);
}

void SAVE_waitForWrites()
{
    BackgroundWrites& writes = backgroundWrites();
    {
        std::unique_lock guard(writes.lock);
        writes.finishedOne.wait(guard, [&] { return writes.pending == 0; });
    }
    SAVE_update();
}

SavedKind::SavedKind(SaveFormat format)
{
    auto& place = formats()[std::size_t(format.type)];
    if (place)
        ERROR_report("SavedKind - two formats are called \"%s\"\n", format.fileStem.data());
    place = std::move(format);
}

const SaveFormat* SAVE_findFormat(SaveType type)
{
    const auto& format = formats()[std::size_t(type)];
    return format ? &*format : nullptr;
}
