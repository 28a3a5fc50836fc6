// forge module TEXT FOLDER; the game's build makes data/audio/NAME.abk, and NAME.ast with its streams, from
// each content/sound/modules/NAME.txt, the table of exports, and the mixes.

#include "forge/module/module.h"

#include "audio/effects/names.h"
#include "forge/forge.h"
#include "forge/sound/recipe.h"
#include "forge/sound/sound_stream.h"
#include "forge/text/words.h"
#include "snd/module/check.h"
#include "snd/module/module_set.h"
#include "system/byte_order.h"

#include <filesystem>
#include <set>
#include <sstream>

namespace fs = std::filesystem;

namespace Forge
{

namespace
{

constexpr const char *kFolder = "content/sound/modules/", *kSongFolder = "content/music/";

// Gathers one module's text, with what it includes, into a single ModuleText. It holds only a
// reference to the function it reads with, which must outlive it. take moves the result out, so it
// has to come last.
class ModuleReader
{
public:
    explicit ModuleReader(const std::function<std::string(const std::string&)>& read) : m_read(read) {}
    void read(const std::string& text, const std::string& name);
    ModuleText take() { return std::move(m_module); }

private:
    const std::function<std::string(const std::string&)>& m_read;
    ModuleText m_module;
};

void ModuleReader::read(const std::string& text, const std::string& name)
{
    static const std::set<std::string> kBankLines = {"sample", "sound", "layer"};
    std::istringstream lines(text);
    std::string line;
    // Belongs to this text alone: an included text starts outside a patch and needs an event of
    // its own before its first patch line.
    bool inPatch = false;
    for (int number = 1; std::getline(lines, line); ++number)
    {
        const std::string place = name + ":" + std::to_string(number);
        const std::vector<std::string> words = splitWords(line);
        if (words.empty())
            continue;
        // Includes recurse into the same m_module, so this collects their lines too. Together with
        // the songs' text added below, it is the key under which build remembers the finished
        // files.
        m_module.all += line + "\n";
        const bool isSound = kBankLines.contains(words[0]) || SoundRecipe::isPart(words[0]);
        if (words[0] == "include" && words.size() == 2)
            read(m_read(words[1]), words[1]);
        else if (words[0] == "variable")
        {
            SoundLine variable(line, place);
            m_module.variables.push_back(
                {variable.name, std::int32_t(variable.takeNumber("value", 0, INT32_MIN, INT32_MAX))});
            variable.finish();
        }
        else if (words[0] == "event")
        {
            // The event line is itself the first of its patch, so a patch is never empty and
            // errors can take their place from patch[0].
            m_module.patches.push_back({{place, line}});
            inPatch = true;
        }
        else if (isSound)
        {
            // The song's text is kept under its name for buildModule to look up, while the line
            // itself is stored whole. A sound line also ends the patch: patch lines after it need
            // a new event.
            if (const std::string song = SoundLine(line, place).take("song"); !song.empty())
                m_module.all += m_module.songs[song] = m_read(song);
            m_module.sounds.emplace_back(line, place);
            inPatch = false;
        }
        else if (inPatch)
            m_module.patches.back().push_back({place, line});
        else
            throw Error(place + ": \"" + words[0] + "\" begins no line that is known here");
    }
}

} // namespace

ModuleText readModuleText(const std::string& text, const std::string& name,
                          const std::function<std::string(const std::string&)>& read)
{
    ModuleReader reader(read);
    reader.read(text, name);
    return reader.take();
}

ModuleFiles buildModule(ModuleText text)
{
    const BankText bank = readBankLines(text.sounds,
                                        [&](const std::string& name)
                                        {
                                            const auto song = std::as_bytes(std::span(text.songs.at(name)));
                                            return std::vector<std::byte>(song.begin(), song.end());
                                        });
    // Each stream has its slot beforehand, so the parallel tasks write to separate elements and
    // the order stays that of the bank, whichever finishes first.
    std::vector<std::vector<std::byte>> streams(bank.streams.size());
    forEachInParallel(streams.size(), [&](std::size_t i)
                      { streams[i] = buildStream(bank.streams[i].sound, bank.streams[i].codec); });
    ModuleFiles files;
    PlayableSounds sounds{bank, {}};
    for (const std::vector<std::byte>& stream : streams)
    {
        // Each stream starts where the ones before it end: lengths of 100 and 50 bytes give
        // offsets of 0 and 100. The patches are compiled with these offsets, so this loop has to
        // finish first.
        sounds.streamOffsets.push_back(std::uint32_t(files.streams.size()));
        files.streams.insert(files.streams.end(), stream.begin(), stream.end());
    }
    std::vector<ModuleObject> objects;
    for (const std::vector<PatchLine>& patch : text.patches)
        objects.push_back(compilePatch(patch, sounds));
    files.module = writeModule(objects, bank.sounds.empty() ? std::vector<std::byte>()
                                                            : buildBank(bank.samples, bank.sounds));
    // The result is the fault's text; if it ends at its first character, none was found.
    if (const char* const fault = SND_findModuleFault(files.module); *fault)
        throw Error(text.patches[0][0].place + ": the module " + fault);
    return files;
}

// Both files as one block, for the cache.
static std::vector<std::byte> joinFiles(const ModuleFiles& files)
{
    // The module's length goes in front, since build needs it to find where the streams begin.
    // With 10 bytes of module and 6 of streams the block has 20, and the streams start at 14.
    std::vector<std::byte> all(4);
    BYTES_writeLittle<std::uint32_t>(all.data(), std::uint32_t(files.module.size()));
    all.insert(all.end(), files.module.begin(), files.module.end());
    all.insert(all.end(), files.streams.begin(), files.streams.end());
    return all;
}

std::vector<std::byte> buildExports(const std::vector<ModuleText>& modules)
{
    std::map<std::string, std::int32_t> values;
    // The declarations of all modules are gathered before any use is checked, so a patch can use a
    // variable that a later module declares. When a name is declared twice, emplace keeps the
    // first value.
    for (const ModuleText& module : modules)
        for (const ExportedVariable& variable : module.variables)
            values.emplace(variable.name, variable.value);
    std::set<std::string> known;
    // These names pass the check below without a declaration, but being known does not export
    // them.
    for (const AudioName& variable : kAudioVariables)
        known.emplace(variable.name);
    for (const ModuleText& module : modules)
        for (const std::vector<PatchLine>& patch : module.patches)
            for (const std::string& name : patchVariables(patch))
                if (name.find('.') != name.npos)
                    values.emplace(name, 0); // the number of the last take
                else if (!known.contains(name) && !values.contains(name))
                    throw Error(patch[0].place + ": nobody declares the variable \"" + name + "\"");
    std::vector<ExportedVariable> variables;
    for (const auto& [name, value] : values)
        variables.push_back({name, value});
    return writeExports(variables);
}

// A line of content/sound/mixes.txt is a setting and its value in each mix.
static void buildMixes(const Place& place)
{
    std::istringstream lines(place.readText("content/sound/mixes.txt"));
    std::vector<std::string> names, texts;
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number)
    {
        const std::vector<std::string> words = splitWords(line);
        if (words.empty())
            continue;
        if (names.empty())
        {
            // The first line with words is the heading: its first word is skipped and the others
            // name the mixes, and so the files.
            names.assign(words.begin() + 1, words.end());
            texts.resize(names.size());
            continue;
        }
        if (words.size() != names.size() + 1)
            throw Error("content/sound/mixes.txt:" + std::to_string(number) +
                        ": a value for each mix is needed");
        // With two mixes, a line "volume 80 60" adds "volume = 80" to the first text and "volume =
        // 60" to the second.
        for (std::size_t i = 0; i < names.size(); ++i)
            texts[i] += words[0] + " = " + words[i + 1] + "\n";
    }
    for (std::size_t i = 0; i < names.size(); ++i)
        place.write("data/audio/" + names[i] + ".ini", texts[i]);
}

static void build(const Place& place)
{
    const std::vector<std::string> names = place.list("content/sound/modules", ".txt");
    const auto readIncluded = [&](const std::string& name)
    { return place.readText((name.ends_with(".song") ? kSongFolder : kFolder) + name); };
    std::vector<ModuleText> modules;
    // All modules are read before the first is built, because buildExports has to see them
    // together.
    for (const std::string& name : names)
        modules.push_back(readModuleText(place.readText(name), name, readIncluded));
    place.write("data/audio/vorn2004.sxt", buildExports(modules));
    place.write("data/audio/vorn2004.a1c", std::vector<std::byte>(sizeof(SndModuleSet))); // without entries
    buildMixes(place);

    // One after the other: each uses all processors for its samples.
    for (std::size_t i = 0; i < names.size(); ++i)
    {
        const std::string stem = "data/audio/" + fs::path(names[i]).stem().string();
        const std::vector<std::byte> both =
            place.remember(modules[i].all, [&] { return joinFiles(buildModule(modules[i])); });
        // This only looks into the joined block, which has to live until both writes are done.
        const auto files = std::span(both).subspan(4);
        const auto size = BYTES_readLittle<std::uint32_t>(both.data());
        place.write(stem + ".abk", files.first(size));
        // A module without streams gets no .ast here, whereas command makes no such distinction.
        if (files.size() > size)
            place.write(stem + ".ast", files.subspan(size));
    }
}

static int command(std::span<const std::string> arguments)
{
    if (arguments.size() != 2)
    {
        std::printf("forge module TEXT FOLDER\n");
        return 1;
    }
    const fs::path text = arguments[0];
    const Place source(text.has_parent_path() ? text.parent_path().string() : ".", ""),
        target("", arguments[1]);
    // Includes and songs alike come from the text's own folder here, unlike in build, which looks
    // for songs in kSongFolder.
    const ModuleFiles files =
        buildModule(readModuleText(source.readText(text.filename().string()), text.string(),
                                   [&](const std::string& name) { return source.readText(name); }));
    target.write(text.stem().string() + ".abk", files.module);
    target.write(text.stem().string() + ".ast", files.streams);
    return 0;
}

static const Format kModule = {
    .name = "module",
    .summary = "sound modules, their exports and the mixes: TEXT FOLDER",
    .sources = {"content/sound/modules", "content/sound/mixes.txt", "content/music"},
    .build = build,
    .command = command};
// Has to stay below kModule: statics of one file are initialised in the order of their
// definitions.
static const Registration kRegistered(kModule);

} // namespace Forge
