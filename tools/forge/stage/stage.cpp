/*
 * Turns the text of a scene into the bytes of a scene file. compileText takes the lines with their
 * loops unrolled, follows `include` lines into further texts, and hands the rest to one
 * StageCompiler, which finds the statement in a table and runs its handler. Handlers fill drafts
 * of the latest object, texture group or model, so a line acts on what stands above it, and passes
 * must be named before they are used. The drafts' lists, the objects and the header are written by
 * finish(), after the last line.
 */
#include "forge/stage/stage.h"

#include "forge/forge.h"
#include "forge/stage/loops.h"
#include "render/format/binding_table.h"
#include "render/format/file_name_format.h"
#include "render/format/scene_file.h"
#include "render/format/texture_layer.h"
#include "system/number.h"

#include <filesystem>

namespace Forge
{

namespace
{

using Words = std::span<const std::string>;

// The records of an object, with the lists that are written once the object is complete.
struct TexturesDraft
{
    // Holds only the set's name until finishObject combines it with the two lists below.
    SceneFile::TextureGroup record;
    std::vector<SceneFile::FileName> files;
    std::vector<SceneFile::TextureSwap> swaps;
};
struct ModelDraft
{
    SceneFile::GeometryGroup record;
    // Set by a `detail` line. It keeps finishObject from replacing the group number that the text
    // chose.
    bool hasDetailGroup = false;
    std::vector<SceneFile::ModelParam> parts;
    std::vector<SceneFile::VariableExport> exports;
};
struct ObjectDraft
{
    SceneFile::SceneObject record;
    std::vector<TexturesDraft> textures;
    std::vector<ModelDraft> models;
};

template<class Number>
Number numberFrom(const std::string& word)
{
    const std::optional<Number> number = NUMBER_read<Number>(word);
    if (!number)
        throw Error(word + " is not a number that fits here");
    return *number;
}

// The reference points into the vector, so it must not be kept across a line that adds another
// draft.
template<class Draft>
Draft& lastOf(std::vector<Draft>& drafts, const std::string& statement)
{
    if (drafts.empty())
        throw Error("this line must follow a line `" + statement + "`");
    return drafts.back();
}

std::string describe(BindingKind kind)
{
    // The words are picked by the enum's value, so they must stand in the order of BindingKind,
    // and a new kind needs its words here at the same position.
    constexpr const char* kKinds[] = {"an integer", "a float",  "a matrix",          "a pose",
                                      "a colour",   "a record", "a module function", "a load callback"};
    return kKinds[std::size_t(kind)];
}

class StageCompiler
{
public:
    void compile(Words words);
    std::vector<std::byte> finish();

private:
    struct Statement
    {
        // Serves as the grammar, the source of the word count, and the message for a line that
        // doesn't match, so the words must be parted by single blanks.
        std::string_view form; // as in the guide; a last word "..." allows any number of further words
        void (*compile)(StageCompiler& self, Words words);
    };
    static const Statement kStatements[];

    SceneFile::SceneObject& object() { return lastOf(m_objects, "object").record; }
    TexturesDraft& textures() { return lastOf(lastOf(m_objects, "object").textures, "textures"); }
    ModelDraft& model() { return lastOf(lastOf(m_objects, "object").models, "model"); }

    template<class Record>
    SceneFile::List<Record> write(const std::vector<Record>& records);
    SceneFile::Offset text(const std::string& word);
    SceneFile::Name name(const std::string& word, std::optional<BindingKind> kind);
    std::uint32_t pass(const std::string& word) const;
    SceneFile::FileName fileName(Words formatAndArguments);

    void addPasses(Words words);
    void addObject(Words words);
    void addModel(Words words);
    void setDetail(Words words);
    void addSwap(Words words);
    SceneFile::SceneObject finishObject(ObjectDraft& draft);

    // Begins with room for the header, which finish() fills in last. Offsets count from the start
    // of this image, so no list or text lies at offset 0.
    std::vector<std::byte> m_image = std::vector<std::byte>(sizeof(SceneFile::Header));
    // A pass or a name is stored in the file as its position in these lists, so entries are only
    // ever appended.
    std::vector<std::string> m_passes, m_names;
    std::vector<ObjectDraft> m_objects;
    // Keeps `callback` and `object` lines in the order of the text.
    std::vector<SceneFile::LoadStep> m_steps;
};

using enum BindingKind;

// clang-format off
const StageCompiler::Statement StageCompiler::kStatements[] = {
    {"passes NAME ...", [](StageCompiler& c, Words w) { c.addPasses(w); }},
    {"callback FUNCTION", [](StageCompiler& c, Words w)
        { c.m_steps.push_back({SceneFile::LoadStep::kCallback, c.name(w[0], callback).number}); }},

    {"object TAG", [](StageCompiler& c, Words w) { c.addObject(w); }},
    {"select VARIABLE VALUE", [](StageCompiler& c, Words w)
        { c.object().selector = c.name(w[0], integer); c.object().selectorValue = numberFrom<int>(w[1]); }},
    {"visible VARIABLE", [](StageCompiler& c, Words w) { c.object().visibility = c.name(w[0], integer); }},
    {"pose VARIABLE", [](StageCompiler& c, Words w) { c.object().pose = c.name(w[0], pose); }},
    {"follows MATRIX", [](StageCompiler& c, Words w) { c.object().lodMatrix = c.name(w[0], matrix); }},
    {"sphere X Y Z RADIUS", [](StageCompiler& c, Words w)
        {
            // The `everywhere` statement sets the same flag with a radius of -1, so the later of
            // the two lines decides the radius.
            c.object().hasSphere = 1;
            c.object().sphereCentre = {numberFrom<float>(w[0]), numberFrom<float>(w[1]), numberFrom<float>(w[2])};
            c.object().sphereRadius = numberFrom<float>(w[3]);
        }},
    {"everywhere", [](StageCompiler& c, Words) { c.object().hasSphere = 1; c.object().sphereRadius = -1; }},
    {"init FUNCTION", [](StageCompiler& c, Words w) { c.object().init = c.name(w[0], function); }},
    {"render PASS FUNCTION", [](StageCompiler& c, Words w)
        { c.object().renderPass = c.pass(w[0]); c.object().render = c.name(w[1], function); }},
    {"purge FUNCTION", [](StageCompiler& c, Words w) { c.object().purge = c.name(w[0], function); }},
    {"argument VARIABLE", [](StageCompiler& c, Words w) { c.object().argument = c.name(w[0], std::nullopt); }},

    {"textures NAME", [](StageCompiler& c, Words w)
        { lastOf(c.m_objects, "object").textures.push_back({{.setName = c.text(w[0])}}); }},
    {"file FILE ...", [](StageCompiler& c, Words w) { c.textures().files.push_back(c.fileName(w)); }},
    {"swap CODE VARIABLE", [](StageCompiler& c, Words w) { c.addSwap(w); }},

    {"model PASS FILE ...", [](StageCompiler& c, Words w) { c.addModel(w); }},
    {"detail GROUP RANGE", [](StageCompiler& c, Words w) { c.setDetail(w); }},
    {"transform MATRIX", [](StageCompiler& c, Words w) { c.model().record.transform = c.name(w[0], matrix); }},
    {"shown VARIABLE", [](StageCompiler& c, Words w) { c.model().record.visibility = c.name(w[0], integer); }},
    {"shadow COLOUR", [](StageCompiler& c, Words w) { c.model().record.shadowColour = c.name(w[0], colour); }},
    {"part GROUP VARIABLE", [](StageCompiler& c, Words w)
        { c.model().parts.push_back({c.text(w[0]), c.name(w[1], integer)}); }},
    {"export NAME VARIABLE", [](StageCompiler& c, Words w)
        { c.model().exports.push_back({c.text(w[0]), c.name(w[1], integer)}); }}};
// clang-format on

void StageCompiler::compile(Words words)
{
    for (const Statement& statement : kStatements)
    {
        const std::string_view form = statement.form;
        // A form of one word, such as "everywhere", has no blank; find then returns npos and
        // substr yields the whole form.
        if (form.substr(0, form.find(' ')) != words[0])
            continue;
        const bool open = form.ends_with("...");
        // Each blank in the form stands for one more word: "render PASS FUNCTION" has two and
        // needs three words. The "..." isn't a word of its own, so "model PASS FILE ..." has three
        // blanks and needs at least three words.
        const auto needed = std::size_t(std::ranges::count(form, ' ')) + (open ? 0 : 1);
        if (words.size() < needed || (words.size() > needed && !open))
            throw Error("expected: " + std::string(form));
        // The handlers get the words after the statement's own. They index them without looking at
        // the size, relying on the count checked above.
        return statement.compile(*this, words.subspan(1));
    }
    throw Error(words[0] + " is no statement");
}

// Appends the records to the image as raw bytes and returns their number and offset. Record must
// therefore be trivially copyable, with the layout that the file needs, and whatever lists it
// refers to must have been written before it.
template<class Record>
SceneFile::List<Record> StageCompiler::write(const std::vector<Record>& records)
{
    // An empty list takes no space and leaves the image as it is.
    if (records.empty())
        return {};
    // Rounds up to a multiple of 4, so that each list starts aligned: a size of 13 becomes 16, and
    // 16 stays.
    m_image.resize((m_image.size() + 3) / 4 * 4);
    const SceneFile::List<Record> list = {std::uint32_t(records.size()), SceneFile::Offset(m_image.size())};
    std::ranges::copy(std::as_bytes(std::span(records)), std::back_inserter(m_image));
    return list;
}

SceneFile::Offset StageCompiler::text(const std::string& word)
{
    // The range takes in the ending zero, so even an empty word has a byte to point at. Equal
    // texts are written again each time, unlike names.
    return write(std::vector(word.c_str(), word.c_str() + word.size() + 1)).first;
}

// Without a kind, any variable will do.
SceneFile::Name StageCompiler::name(const std::string& word, std::optional<BindingKind> kind)
{
    // Where an integer or a float is expected, these two words may stand in for a variable. They
    // skip the table but are numbered among the names like the others.
    const bool constant = (kind == integer || kind == real) && (word == "0" || word == "-1");
    if (!constant)
    {
        const std::optional<SceneBinding> binding = SCENEBIND_lookup(word);
        if (!binding)
            throw Error(word + " is not in the binding table");
        if (kind ? binding->kind != kind : !binding->variable)
            throw Error(word + " is " + describe(binding->kind) + ", not " +
                        (kind ? describe(*kind) : "a variable"));
    }
    // A name that was used before keeps its first number: A, B, A give 0, 1, 0. For a new one the
    // search ends at the list's size, which is the position it then gets.
    const auto number = std::ranges::find(m_names, word) - m_names.begin();
    if (number == std::ssize(m_names))
        m_names.push_back(word);
    return {std::int32_t(number)};
}

std::uint32_t StageCompiler::pass(const std::string& word) const
{
    // Finds only passes named on earlier lines.
    const auto found = std::ranges::find(m_passes, word);
    if (found == m_passes.end())
        throw Error(word + " is no pass");
    return std::uint32_t(found - m_passes.begin());
}

SceneFile::FileName StageCompiler::fileName(Words formatAndArguments)
{
    const std::string& format = formatAndArguments[0];
    std::vector<SceneFile::WatchedInt> arguments;
    for (const std::string& word : formatAndArguments.subspan(1))
        arguments.push_back({name(word, integer)});
    if (arguments.size() > SceneFile::kMostNameArguments)
        throw Error("a file name takes five variables at most");
    // Without variables a '%' is refused outright, since nothing could fill the field. Otherwise a
    // trial run with a zero for each variable shows whether the fields and the variables match;
    // its text is thrown away.
    const bool lacksArguments = arguments.empty() && format.find('%') != format.npos;
    if (lacksArguments || !SGSM_formatFileName(format, std::vector<std::int32_t>(arguments.size())))
        throw Error(format + " needs one integer field, such as %d or %02d, for each variable");
    return {text(format), write(arguments)};
}

void StageCompiler::addPasses(Words words)
{
    for (const std::string& word : words)
    {
        // Each word is added before the next is checked, so this also finds a name repeated within
        // one line. Several `passes` lines continue the same numbering.
        if (std::ranges::count(m_passes, word))
            throw Error("there is a pass " + word + " already");
        m_passes.push_back(word);
    }
    if (m_passes.size() > SceneFile::kMostPasses)
        throw Error("a scene has " + std::to_string(SceneFile::kMostPasses) + " passes at most");
}

void StageCompiler::addObject(Words words)
{
    if (words[0].size() > 3)
        throw Error("a tag has three characters at most");
    // The step refers to the object by its position, so the size must be read before the draft is
    // added.
    m_steps.push_back({SceneFile::LoadStep::kObject, std::int32_t(m_objects.size())});
    m_objects.push_back({{.tag = text(words[0])}});
}

void StageCompiler::addModel(Words words)
{
    std::vector<ModelDraft>& models = lastOf(m_objects, "object").models;
    // Each model may need a detail group of its own in finishObject, so an object can't have more
    // models than there are groups.
    if (models.size() == SceneFile::kMostDetailGroups)
        throw Error("the object has too many models");
    const SceneFile::FileName file = fileName(words.subspan(1));
    models.push_back({{.pass = pass(words[0]), .format = file.format, .arguments = file.arguments}});
}

void StageCompiler::setDetail(Words words)
{
    SceneFile::GeometryGroup& record = model().record;
    model().hasDetailGroup = true;
    record.detailGroup = numberFrom<std::uint32_t>(words[0]);
    // The number is unsigned, so only its upper end needs a check.
    if (record.detailGroup >= SceneFile::kMostDetailGroups)
        throw Error("a group's number is below " + std::to_string(SceneFile::kMostDetailGroups));
    // RANGE names a record in the binding table, of which two float members are used: for a RANGE
    // of `x` these are `x.fNear` and `x.fFar`. Both must be in the table.
    record.upperSize = name(words[1] + ".fNear", real);
    record.lowerSize = name(words[1] + ".fFar", real);
}

void StageCompiler::addSwap(Words words)
{
    if (words[0].size() > sizeof(TextureCode))
        throw Error("a texture's code has four characters at most");
    textures().swaps.push_back({SGRTEX_code(words[0]), name(words[1], integer)});
}

// Writes from the inside out: a group's record holds the offsets of its own lists, so those are
// written first, then the groups, and the object's record is returned for finish() to write.
SceneFile::SceneObject StageCompiler::finishObject(ObjectDraft& draft)
{
    std::vector<SceneFile::TextureGroup> textureGroups;
    for (const TexturesDraft& group : draft.textures)
        textureGroups.push_back({write(group.files), write(group.swaps), group.record.setName});

    // Only one model of a level-of-detail group is drawn, so each model without one gets a group of its own.
    std::set<std::uint32_t> takenGroups;
    // Collects the chosen numbers of all models first, so that a model without one can't take a
    // number that a later model asks for.
    for (const ModelDraft& group : draft.models)
        if (group.hasDetailGroup)
            takenGroups.insert(group.record.detailGroup);
    std::vector<SceneFile::GeometryGroup> geometryGroups;
    for (ModelDraft& group : draft.models)
    {
        // insert tells whether the number was still free, and takes it if so. With 0 chosen by a
        // `detail` line, a model that starts at 0 gets 1, and the next such model gets 2. Models
        // with a chosen number may share it.
        while (!group.hasDetailGroup && !takenGroups.insert(group.record.detailGroup).second)
            ++group.record.detailGroup;
        group.record.partSwitches = write(group.parts);
        group.record.exports = write(group.exports);
        geometryGroups.push_back(group.record);
    }
    draft.record.textureGroups = write(textureGroups);
    draft.record.geometryGroups = write(geometryGroups);
    return draft.record;
}

std::vector<std::byte> StageCompiler::finish()
{
    std::vector<SceneFile::SceneObject> objects;
    for (ObjectDraft& draft : m_objects)
        objects.push_back(finishObject(draft));
    // The names lie one behind the other in the order of their numbers, each with its ending zero.
    // As they are one list, no padding comes between them.
    std::vector<char> strings;
    for (const std::string& string : m_names)
        strings.insert(strings.end(), string.c_str(), string.c_str() + string.size() + 1);
    // The list of strings counts names, while write() counts characters, so only its offset is
    // used.
    const SceneFile::Header header = {.strings = {std::uint32_t(m_names.size()), write(strings).first},
                                      .objects = write(objects),
                                      .passCount = std::uint32_t(m_passes.size()),
                                      .loadSteps = write(m_steps)};
    // Comes last because the offsets are known only now, and because write() can move the image's
    // memory while it grows.
    std::memcpy(m_image.data(), &header, sizeof header);
    return m_image;
}

// Replaces {NAME} by VALUE for each word NAME:VALUE.
std::string fillIn(std::string text, Words words)
{
    for (const std::string& word : words)
    {
        // Only the first colon parts the two, so the value may contain colons: A:b:c replaces {A}
        // by b:c.
        const std::size_t colon = word.find(':');
        if (colon == word.npos)
            throw Error("expected: include FILE NAME:VALUE ...");
        const std::string pattern = "{" + word.substr(0, colon) + "}", value = word.substr(colon + 1);
        // Goes on behind the inserted value, so a value that contains its own pattern doesn't loop
        // forever. Patterns of later words are still replaced inside it.
        for (std::size_t at = 0; (at = text.find(pattern, at)) != text.npos; at += value.size())
            text.replace(at, pattern.size(), value);
    }
    return text;
}

// Calls itself for included texts with the same compiler, so their lines carry on with the current
// object, and what they add stays current after the include.
void compileText(StageCompiler& compiler, std::string_view text, std::string_view source,
                 const ReadStageText& read, int depth)
{
    // The first text has depth 0, so includes can be nested eight deep. This also stops a file
    // that includes itself.
    constexpr int kDeepestInclude = 8;
    for (const StageLine& line : unrollLoops(text, source))
        try
        {
            if (line.words[0] != "include")
            {
                compiler.compile(line.words);
                continue;
            }
            if (line.words.size() < 2)
                throw Error("expected: include FILE NAME:VALUE ...");
            if (!read || depth == kDeepestInclude)
                throw Error("no file can be included here");
            // The path is relative to the folder of the including text: ../common/a.stage in
            // content/stages/b.stage gives content/common/a.stage.
            const std::string included =
                (std::filesystem::path(source).parent_path() / line.words[1]).lexically_normal();
            // The values are filled in before the loops are unrolled, so they can also appear in a
            // `for` line.
            compileText(compiler, fillIn(read(included), Words(line.words).subspan(2)), included, read,
                        depth + 1);
        }
        catch (const Error& error)
        {
            // An error inside an included text passes through here once for each level, so the
            // including lines are reported too.
            failAtLine(source, line, error.what());
        }
}

std::vector<std::byte> compileFile(const Place& place, const std::string& source)
{
    return compileStage(place.readText(source), source,
                        [&](const std::string& included) { return place.readText(included); });
}

void build(const Place& place)
{
    const std::string folder = "content/stages";
    // The folder below content/stages is kept: content/stages/a/b.stage becomes data/a/b.cs.
    for (const std::string& source : place.list(folder, ".stage"))
        place.write(
            std::filesystem::path("data" + source.substr(folder.size())).replace_extension(".cs").string(),
            compileFile(place, source));
}

int byHand(std::span<const std::string> arguments)
{
    if (arguments.size() != 2)
        throw Error("forge stage FILE.stage FILE.cs");
    const Place here(".", "");
    here.write(std::filesystem::absolute(arguments[1]).string(), compileFile(here, arguments[0]));
    return 0;
}

const Registration kRegistered({.name = "stage",
                                .summary = "FILE.stage FILE.cs: a scene, with its names checked",
                                .sources = {"content/stages"},
                                .build = build,
                                .command = byHand});

} // namespace

std::vector<std::byte> compileStage(std::string_view text, std::string_view source, const ReadStageText& read)
{
    StageCompiler compiler;
    compileText(compiler, text, source, read, 0);
    return compiler.finish();
}

} // namespace Forge
