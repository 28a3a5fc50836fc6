// Packs a thousand files, loads them in the background while frames go on, and looks whether every byte
// arrived and no frame was held up.

#include "file/archive.h"
#include "file/loader.h"
#include "file/main_index.h"
#include "lab/lab.h"
#include "platform/clock.h"
#include "system/name_hash.h"
#include "system/pack.h"

#include <filesystem>
#include <fstream>
#include <future>
#include <random>

namespace fs = std::filesystem;

namespace
{

// One file of the test: what was packed beside what the loader gave back. `loaded` stays null
// until the loader's callback sets it, and show hands it back with release.
struct PackedFile
{
    std::string name; // for the loader
    std::vector<std::byte> content;
    void* loaded = nullptr;
    std::size_t loadedSize = 0;
};

} // namespace

// From a few bytes to a few MB, many small ones. Half are like tables and texts, which pack well, half like
// sound.
static std::vector<std::byte> makeContent(unsigned seed)
{
    // The seed comes from the file's name, so each run packs the same bytes.
    std::mt19937 random(seed);
    const double part = random() % 1000 / 1000.0;
    // The cube crowds the sizes at the small end: a part of 0 gives 16 bytes, 0.5 gives 16 *
    // 2^2.25 = 76, and 0.999 nearly 4 MB.
    std::vector<std::byte> content(std::size_t(16 * std::exp2(18 * part * part * part)));
    const bool packsWell = random() % 2;
    // In a file that packs well, each byte repeats the one 64 before it, except every sixteenth,
    // which is random like the first 64.
    for (std::size_t i = 0; i < content.size(); ++i)
        content[i] = packsWell && i >= 64 && i % 16 ? content[i - 64] : std::byte(random());
    return content;
}

// Runs on several threads at once. Each call fills in the content of its own files only, so the
// spans must not overlap.
static std::vector<std::byte> makeArchive(std::span<PackedFile> files)
{
    std::vector<ArchiveSource> members;
    for (PackedFile& file : files)
    {
        file.content = makeContent(NAME_hash(file.name));
        std::vector<std::byte> packed = PACK_encode(file.content);
        // A file that does not shrink goes in as it is, so the archives hold both packed and plain
        // members.
        members.push_back({file.name, packed.size() < file.content.size() ? packed : file.content});
    }
    return BIG_build(members);
}

static std::string write(const fs::path& path, std::span<const std::byte> data)
{
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(data.data()), std::streamsize(data.size()));
    return path.string();
}

// Most files lie in the main archive, some in archives inside another archive.
static std::vector<PackedFile> packFiles(const fs::path& folder)
{
    std::vector<PackedFile> files(1000);
    for (std::size_t i = 0; i < files.size(); ++i)
        files[i].name = "data/file" + std::to_string(i);
    // Files 0 to 449 and 450 to 899 go into the two main archives, 900 to 949 and 950 to 999 into
    // the two inner ones.
    const std::size_t ends[] = {0, 450, 900, 950, 1000};
    std::vector<std::future<std::vector<std::byte>>> archives;
    for (int i = 0; i < 4; ++i)
        archives.push_back(std::async(std::launch::async, makeArchive,
                                      std::span(files).subspan(ends[i], ends[i + 1] - ends[i])));

    const std::string main[] = {write(folder / "one.big", archives[0].get()),
                                write(folder / "two.big", archives[1].get())};
    write(folder / "main.fat", MainIndex::build(main));
    // The second inner archive is packed once more as a whole, so a member of it can be packed
    // twice over.
    const std::string outer =
        write(folder / "outer.big",
              BIG_build(std::vector<ArchiveSource>{{"plain.big", archives[2].get()},
                                                   {"packed.big", PACK_encode(archives[3].get())}}));
    // The loader finds these by a path through both archives, such as
    // outer.big|plain.big|data/file900. The names may change only now, after get() has waited for
    // the threads that read them.
    for (std::size_t i = ends[2]; i < files.size(); ++i)
        files[i].name = outer + (i < ends[3] ? "|plain.big|" : "|packed.big|") + files[i].name;
    return files;
}

static int show(const Lab::Arguments&)
{
    static constexpr double kFrame = 1e9 / 60, kFrameWork = 5e6, kMostOfFrame = 1e6; // nanoseconds
    // The clock's value in the name keeps the folders of different runs apart.
    const fs::path folder =
        fs::temp_directory_path() / ("vorn-lab-" + std::to_string(PLATFORM_nanoseconds()));
    fs::create_directories(folder);
    std::vector<PackedFile> files = packFiles(folder);

    System::AsynchLoader& loader = System::AsynchLoader::get();
    if (!loader.openMain((folder / "main.fat").string()))
        return 1;
    const std::uint64_t start = PLATFORM_nanoseconds();
    std::uint64_t end = start, worst = 0;
    std::size_t frames = 0, left = files.size();
    // Goes on until the callbacks have counted `left` down to 0, one for each file.
    for (; left; ++frames)
    {
        const std::uint64_t before = PLATFORM_threadNanoseconds();
        // All requests fall into the first frame, the hardest case for the budget. The callbacks
        // keep references into `files`, which must therefore not grow or move before the loop
        // ends.
        if (frames == 0)
            for (PackedFile& file : files)
                loader.requestFile("Lab", file.name, 1, 0,
                                   [&](void* data, std::size_t size, System::AsynchLoader::Handle)
                                   {
                                       file.loaded = data;
                                       file.loadedSize = size;
                                       --left;
                                   });
        loader.update();
        worst = std::max(worst, PLATFORM_threadNanoseconds() - before);
        // Taken before the wait, so that the rest of the last frame does not count against the
        // loading speed.
        end = PLATFORM_nanoseconds();

        // Reckoned from the first frame and not from the last one, so delays do not add up: frame
        // 60 is due one second after the start.
        const auto frameStart = start + std::uint64_t(double(frames) * kFrame);
        while (double(PLATFORM_nanoseconds()) < double(frameStart) + kFrameWork)
            ; // stands for the work of a frame
        // In a frame that is late the unsigned difference wraps round, the cast makes it negative,
        // and the sleep returns at once.
        std::this_thread::sleep_for(std::chrono::nanoseconds(
            std::int64_t(frameStart + std::uint64_t(kFrame) - PLATFORM_nanoseconds())));
    }

    std::size_t bytes = 0, wrong = 0;
    for (const PackedFile& file : files)
    {
        bytes += file.content.size();
        const auto* loaded = static_cast<const std::byte*>(file.loaded);
        // With both ends given, std::equal also fails on a different length, so a file cut short
        // counts as wrong.
        if (!loaded ||
            !std::equal(file.content.begin(), file.content.end(), loaded, loaded + file.loadedSize))
            std::printf("%s differs from what was packed\n", file.name.c_str()), ++wrong;
        loader.release(file.loaded);
    }
    loader.shutdown();
    fs::remove_all(folder);

    const double seconds = double(end - start) / 1e9;
    std::printf("%-44s %8zu\n", "files asked for in one frame", files.size());
    std::printf("%-44s %8.1f MB\n", "their size, unpacked", double(bytes) / 1e6);
    std::printf("%-44s %8.0f MB/s\n", "read and unpacked in the background", double(bytes) / 1e6 / seconds);
    std::printf("%-44s %8zu\n", "frames meanwhile, 60 a second", frames);
    std::printf("%-44s %8.2f ms (budget %.0f ms)\n", "most that loading took from one of them",
                double(worst) / 1e6, kMostOfFrame / 1e6);
    std::printf("%-44s %8zu\n", "files that differ from what was packed", wrong);
    // The subject fails, with exit code 1, for a single wrong file or for one frame in which
    // loading took more than 1 ms.
    return wrong || double(worst) > kMostOfFrame;
}

static const Lab::Subject kSubject("files", "loads 1,000 files in the background while frames go on", {},
                                   show);
