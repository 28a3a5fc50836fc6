// Packs the game's files into the main archive, from which the background loader reads: an archive for each
// folder of data/, and the index data/vorn.fat.
//
// The loose files stay: whoever opens a file by its path reads those, and the next build compares with them.
// As every build ends with packing, both always hold the same. So change files in content/ and build; a file
// changed by hand in data/ reaches the loader with the next build, too.
//
// Sound is streamed from loose files and stays out.

#include "system/pack.h"
#include "file/files.h"
#include "file/main_index.h"
#include "forge/forge.h"
#include "platform/files.h"

#include <filesystem>
#include <future>

namespace fs = std::filesystem;

namespace Forge
{

// Packed when that makes it smaller. What is packed already stays as it is, so that it reads the same as the
// loose file.
static std::vector<std::byte> packMember(std::vector<std::byte> data)
{
    if (PACK_unpackedsize(data))
        return data;
    std::vector<std::byte> packed = PACK_encode(data);
    return packed.empty() || packed.size() >= data.size() ? data : packed;
}

static std::vector<std::byte> packFiles(const Place& place, std::span<const std::string> names)
{
    std::vector<ArchiveSource> members(names.size());
    forEachInParallel(names.size(),
                      [&](std::size_t i) {
                          members[i] = {names[i], packMember(place.read(names[i]))};
                      });

    std::vector<std::byte> archive = BIG_build(members);
    if (archive.empty())
        throw Error("the archive cannot be made");
    return archive;
}

namespace
{

// The files of one archive. The list, kept beside it, says what it was made from: a line a file, with size
// and time.
struct Group
{
    std::vector<std::string> names;
    std::string list;
};

} // namespace

// By the archive's name. Each folder of data/ has one, the files beside the folders another.
static std::map<std::string, Group> groupFiles(const Place& built)
{
    std::map<std::string, Group> groups;
    for (const std::string& name : built.list("data", ""))
    {
        const std::string path = name.substr(std::size("data"));
        const std::string folder = path.substr(0, path.find('/') + 1);
        const bool packed = folder.empty() && path.starts_with("vorn");
        if (packed || folder == ".made/" || folder == "audio/" || folder == "locale/")
            continue;
        const auto stamp = PLATFORM_stamp(built.sourcePath(name));
        if (!stamp)
            throw Error(name + ": cannot be read");
        Group& group =
            groups["data/vorn" + (folder.empty() ? "" : "-" + folder.substr(0, folder.size() - 1)) + ".big"];
        group.names.push_back(name);
        group.list += std::to_string(stamp->written) + " " + std::to_string(stamp->size) + " " + name + "\n";
    }
    return groups;
}

static void build(const Place& place)
{
    const Place built(place.targetPath(""), place.targetPath(""));
    const std::string index = built.targetPath("data/vorn.fat"), lists = "data/.made/packed/";
    const auto groups = groupFiles(built);

    // The index goes before an archive changes and comes back last: without it the loose files are read.
    for (const std::string& list : built.list(lists, ""))
        if (const std::string archive = "data/" + list.substr(lists.size()); !groups.contains(archive))
        {
            fs::remove(index);
            fs::remove(built.targetPath(archive));
            fs::remove(built.targetPath(list));
        }
    std::vector<std::string> archives;
    for (const auto& [archive, group] : groups)
    {
        archives.push_back(built.targetPath(archive));
        const std::string list = lists + archive.substr(std::size("data"));
        if (fs::exists(archives.back()) && FILE_readtext(built.targetPath(list)) == group.list)
            continue;
        fs::remove(index);
        built.write(archive, packFiles(built, group.names));
        built.write(list, group.list);
    }
    if (fs::exists(index))
        return;
    const std::vector<std::byte> fresh = MainIndex::build(archives);
    if (fresh.empty())
        throw Error(index + ": its archives cannot be read");
    built.write("data/vorn.fat", fresh);
}

static int packByHand(std::span<const std::string> arguments)
{
    if (arguments.size() != 2)
        throw Error("forge pack FOLDER ARCHIVE");
    const fs::path archive = fs::absolute(arguments[1]);
    const Place place(arguments[0], archive.parent_path().string());
    std::vector<std::string> names = place.list(".", "");
    std::erase_if(names, [&](const std::string& name)
                  { return fs::weakly_canonical(place.sourcePath(name)) == fs::weakly_canonical(archive); });
    if (names.empty())
        throw Error(arguments[0] + ": no files to pack");
    place.write(archive.filename().string(), packFiles(place, names));
    return 0;
}

static int listByHand(std::span<const std::string> arguments)
{
    const auto archive = arguments.size() == 1 ? StoredArchive::open(arguments[0]) : nullptr;
    if (!archive)
        throw Error("forge list ARCHIVE");
    std::printf("%12s %12s\n", "size", "stored");
    for (std::uint32_t i = 0; i < archive->directory().count(); ++i)
    {
        const StoredFile member = archive->member(i);
        std::printf("%12llu %12llu  %s\n", static_cast<unsigned long long>(member.size()),
                    static_cast<unsigned long long>(member.storedSize()),
                    std::string(archive->directory().member(i).name).c_str());
    }
    return 0;
}

static const Format kPack = {
    .name = "pack",
    .summary = "FOLDER ARCHIVE: packs files; the build packs all of data/",
    .sources = {},
    .build = build,
    .command = packByHand,
    .last = true,
};
static const Format kList = {
    .name = "list",
    .summary = "ARCHIVE: what an archive holds",
    .sources = {},
    .build = nullptr,
    .command = listByHand,
};
static const Registration kPackRegistration(kPack), kListRegistration(kList);

} // namespace Forge
