/*
 * Measures the background loader and the index of the main archive. SmallFiles writes an archive
 * and its index to a temporary folder and opens them in the shared loader; smallFiles() builds
 * this once, on first use. The idle pass needs none of it and doesn't ask for it.
 */
#include "file/archive.h"
#include "file/loader.h"
#include "file/main_index.h"
#include "hot_path.h"

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

// A main archive of 5,000 small files; gone when the program ends.
class SmallFiles
{
public:
    SmallFiles()
    {
        fs::create_directories(m_folder);
        std::vector<ArchiveSource> members;
        // The sizes run from 100 to 1,099 bytes and then repeat: file 999 has 1,099 bytes and file
        // 1,000 has 100 again.
        for (int i = 0; i < 5000; ++i)
            members.push_back({name(i), std::vector<std::byte>(std::size_t(100 + i % 1000))});
        // The archive has to be on disk before the index is built, because the index is made from
        // the archive's path.
        const std::string archives[] = {write("small.big", BIG_build(members))};
        index = MainIndex::open(write("main.fat", MainIndex::build(archives)));
        System::AsynchLoader::get().openMain((m_folder / "main.fat").string());
    }
    ~SmallFiles() { fs::remove_all(m_folder); }

    static std::string name(int number) { return "data/cmn/be/texture" + std::to_string(number) + ".fsh"; }
    std::shared_ptr<const MainIndex> index;

private:
    std::string write(const char* file, const std::vector<std::byte>& data) const
    {
        // The stream is a temporary that closes at the end of this statement, so the data is
        // written out before the path is returned.
        std::ofstream(m_folder / file, std::ios::binary)
            .write(reinterpret_cast<const char*>(data.data()), std::streamsize(data.size()));
        return (m_folder / file).string();
    }
    fs::path m_folder = fs::temp_directory_path() / "vorn-bench-files";
};

static const SmallFiles& smallFiles()
{
    static const SmallFiles files;
    return files;
}

HOT_PATH("files: loader pass with nothing due", at_most(100, "ns"))
{
    for (auto _ : state)
        System::AsynchLoader::get().update();
}

HOT_PATH("files: find a name among 5,000 of the main archive", at_most(150, "ns"))
{
    const MainIndex& index = *smallFiles().index;
    std::vector<std::string> names;
    // 7919 and 5000 have no common factor, so each name comes up exactly once, in scattered order:
    // 0, 2919, 838 and so on. Neighbouring lookups thus don't ask for neighbouring names.
    for (int i = 0; i < 5000; ++i)
        names.push_back(SmallFiles::name(i * 7919 % 5000));
    std::size_t next = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(index.find(names[next++ % names.size()]));
}

// Each file takes two system calls to read. Where one of them takes a microsecond, 0.19 is reached.
HOT_PATH("files: small files loaded in the background", at_least(0.15, "M/s"))
{
    smallFiles();
    System::AsynchLoader& loader = System::AsynchLoader::get();
    for (auto _ : state)
    {
        for (int i = 0; i < 1000; ++i)
            loader.requestFile("Bench", SmallFiles::name(i), 1, 0,
                               [&](void* data, std::size_t, System::AsynchLoader::Handle)
                               { loader.release(data); });
        loader.loadAll();
    }
    // One pass counts as 1,000 items, so the rate is in files and not in passes.
    state.SetItemsProcessed(state.iterations() * 1000);
}
