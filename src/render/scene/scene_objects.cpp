/*
 * Turns a scene image into SceneContents. SceneReader::read copies the header, collects the string
 * table, then converts the nested lists: list reads raw records and hands each to the convert
 * overload for its type, which may read further lists. Records refer to program variables and
 * functions by string number, and bind looks these up. Faults do not stop the calls: require keeps
 * the first one, after which bytes returns nothing and the loops end, and readScene discards the
 * result. A name that cannot be bound causes only a warning.
 */
#include "render/scene/scene_objects.h"

#include "qvgl/object/debug_print.h"
#include "render/format/file_name_format.h"
#include "render/format/scene_file.h"
#include "render/frame/overlays.h"
#include "render/scene/match_setup.h"

namespace SGSM
{

namespace
{

// The function number returns references to these, and a selector keeps the address, so they need
// static storage rather than being temporaries.
template<class Value>
constexpr Value kMinusOne = -1;
template<class Value>
constexpr Value kZero = 0;

// After the first fault the reader goes on with empty values, and its caller discards the result.
class SceneReader
{
public:
    // The budget covers the sum of all reads, with shared data counted each time: an image of 1000
    // bytes allows 64000.
    explicit SceneReader(std::span<const std::byte> image)
        : m_image(image), m_budget(image.size() * kMostReuse)
    {
    }

    SceneContents read();
    std::string_view fault() const { return m_fault; }

private:
    // Lists and texts may be shared, but not so often that a small file could exhaust the memory.
    static constexpr std::size_t kMostReuse = 64;

    // Only the first fault is kept, as later ones may just follow from it. The text is not copied,
    // so callers pass string literals.
    void require(bool condition, std::string_view fault)
    {
        if (!condition && m_fault.empty())
            m_fault = fault;
    }
    std::span<const std::byte> bytes(std::size_t offset, std::size_t size);
    std::string text(std::size_t offset);
    template<class Record>
    auto list(SceneFile::List<Record> records);
    void readStrings(SceneFile::List<char> strings);

    std::optional<std::string_view> nameText(SceneFile::Name name);
    SceneBinding bind(SceneFile::Name name, std::optional<BindingKind> kind);
    template<class Value>
    Value* address(SceneFile::Name name, BindingKind kind)
    {
        return static_cast<Value*>(bind(name, kind).variable);
    }
    template<class Value>
    const Value& number(SceneFile::Name name);

    WatchedInt convert(const SceneFile::WatchedInt& record);
    FileName convert(const SceneFile::FileName& record);
    TextureSwap convert(const SceneFile::TextureSwap& record);
    TextureGroup convert(const SceneFile::TextureGroup& record);
    ModelParam convert(const SceneFile::ModelParam& record);
    VariableExport convert(const SceneFile::VariableExport& record);
    GeometryGroup convert(const SceneFile::GeometryGroup& record);
    SceneObject convert(const SceneFile::SceneObject& record);
    LoadStep convert(const SceneFile::LoadStep& record);

    std::span<const std::byte> m_image;
    std::size_t m_budget; // bytes that may still be read
    std::string_view m_fault;
    // Filled before any record is converted and then left alone, since nameText hands out views
    // into it.
    std::vector<std::string> m_strings;
    std::vector<bool> m_objectHasStep;
};

std::span<const std::byte> SceneReader::bytes(std::size_t offset, std::size_t size)
{
    require(offset + size <= m_image.size(), "is cut short");
    require(size <= m_budget, "repeats its lists too often");
    if (!m_fault.empty())
        return {};
    // Charged for every read, even of bytes that were read before. The check above keeps this from
    // wrapping below zero.
    m_budget -= size;
    return m_image.subspan(offset, size);
}

std::string SceneReader::text(std::size_t offset)
{
    if (!offset)
        return {};
    // The search is clamped to the image. Without a zero byte, length + 1 reaches past the end and
    // bytes reports it: at offset 98 of 100 bytes, length is 2, and 98 + 3 exceeds 100.
    const auto rest = m_image.subspan(std::min(offset, m_image.size()));
    const auto length = std::size_t(std::ranges::find(rest, std::byte(0)) - rest.begin());
    const std::span<const std::byte> terminated = bytes(offset, length + 1);
    return terminated.empty() ? "" : reinterpret_cast<const char*>(terminated.data());
}

template<class Record>
auto SceneReader::list(SceneFile::List<Record> records)
{
    require(records.first || !records.count, "has a list without a place");
    std::vector<decltype(convert(Record()))> converted;
    for (auto rest = bytes(records.first, records.count * sizeof(Record)); !rest.empty() && m_fault.empty();
         rest = rest.subspan(sizeof(Record)))
    {
        Record record;
        // Copied, because a record in the image need not be aligned for its type.
        std::memcpy(&record, rest.data(), sizeof record);
        converted.push_back(convert(record));
    }
    return converted;
}

void SceneReader::readStrings(SceneFile::List<char> strings)
{
    require(strings.first || !strings.count, "has a list without a place");
    // Empty strings are skipped and do not count: with a count of 2, the strings "ab", an empty
    // one and "cd" give number 0 to "ab" and 1 to "cd". If the image ends too soon, the fault ends
    // the loop.
    for (std::size_t at = strings.first; m_strings.size() < strings.count && m_fault.empty();)
    {
        std::string string = text(at);
        at += string.size() + 1;
        if (!string.empty())
            m_strings.push_back(std::move(string));
    }
}

std::optional<std::string_view> SceneReader::nameText(SceneFile::Name name)
{
    if (name.number == SceneFile::Name::kNone)
        return std::nullopt;
    require(std::size_t(name.number) < m_strings.size(), "names a string that it lacks");
    // After any fault there is no name, so callers never use a number that is out of range.
    return m_fault.empty() ? std::optional<std::string_view>(m_strings[name.number]) : std::nullopt;
}

// Without a kind, any variable will do. The result's pointers are null if there is nothing to bind.
SceneBinding SceneReader::bind(SceneFile::Name name, std::optional<BindingKind> kind)
{
    const std::optional<std::string_view> wanted = nameText(name);
    // These two are constants, not names of variables, so they give no warning; number turns them
    // into values.
    if (!wanted || wanted == "0" || wanted == "-1")
        return {};
    const std::optional<SceneBinding> found = SCENEBIND_lookup(*wanted);
    const bool fits = found && (kind ? found->kind == kind : found->variable != nullptr);
    if (fits && (found->variable || found->function || found->callback))
        return *found;
    // Not a fault: the scene still loads, with null pointers here. The view covers a whole
    // std::string, so its data ends in a zero.
    SGR_print("WARNING: couldn't bind '%s' to a variable!\n", wanted->data());
    return {};
}

template<class Value>
const Value& SceneReader::number(SceneFile::Name name)
{
    // No name and "-1" both give -1; "0" and a name that cannot be bound give 0, since address
    // returns null for them. Otherwise the reference is to the program's own variable, so a later
    // read sees its changes.
    if (nameText(name).value_or("-1") == "-1")
        return kMinusOne<Value>;
    const Value* variable =
        address<Value>(name, std::is_same_v<Value, float> ? BindingKind::real : BindingKind::integer);
    return variable ? *variable : kZero<Value>;
}

WatchedInt SceneReader::convert(const SceneFile::WatchedInt& record)
{
    return WatchedInt(number<std::int32_t>(record.variable));
}

FileName SceneReader::convert(const SceneFile::FileName& record)
{
    require(record.arguments.count <= SceneFile::kMostNameArguments,
            "has a file name with too many arguments");
    FileName name = {text(record.format), list(record.arguments)};
    // Tried once with zeros, because prepareRequest later dereferences the formatted name without
    // a test.
    const std::vector<std::int32_t> values(name.arguments.size());
    require(SGSM_formatFileName(name.format, values).has_value(),
            "has a file name whose fields do not fit its arguments");
    return name;
}

TextureSwap SceneReader::convert(const SceneFile::TextureSwap& record)
{
    return {record.slot, WatchedInt(number<std::int32_t>(record.variable))};
}

TextureGroup SceneReader::convert(const SceneFile::TextureGroup& record)
{
    return {text(record.setName), list(record.files), list(record.swaps)};
}

ModelParam SceneReader::convert(const SceneFile::ModelParam& record)
{
    return {text(record.groupName), WatchedInt(number<std::int32_t>(record.variable))};
}

VariableExport SceneReader::convert(const SceneFile::VariableExport& record)
{
    return {text(record.methodVariable), address<std::int32_t>(record.variable, BindingKind::integer)};
}

GeometryGroup SceneReader::convert(const SceneFile::GeometryGroup& record)
{
    // Offset 0 would read as an empty format, which prepareRequest never requests. The model would
    // not be built, and refreshModel would dereference a null pointer.
    require(record.format != 0, "has a model without a file name");
    require(record.pass < SceneFile::kMostPasses, "has a model in a pass that cannot be");
    require(record.detailGroup < SceneFile::kMostDetailGroups, "has a level-of-detail group that cannot be");
    return {.pass = int(record.pass),
            .detailGroup = int(record.detailGroup),
            .file = convert(SceneFile::FileName{record.format, record.arguments}),
            .upperSize = Watched(number<float>(record.upperSize)),
            .lowerSize = Watched(number<float>(record.lowerSize)),
            .visibility = WatchedInt(number<std::int32_t>(record.visibility)),
            .transform = address<Matrix44>(record.transform, BindingKind::matrix),
            .shadowColour = address<Vector4>(record.shadowColour, BindingKind::colour),
            .partSwitches = list(record.partSwitches),
            .exports = list(record.exports)};
}

SceneObject SceneReader::convert(const SceneFile::SceneObject& record)
{
    Matrix44* const pose = address<Matrix44>(record.pose, BindingKind::pose);
    // A selector without a name stays null, which loads the object unconditionally. With "-1" or
    // "0" it points to a constant, which is compared with selectorValue as a variable would be.
    return {.tag = text(record.tag),
            .selector = nameText(record.selector) ? &number<std::int32_t>(record.selector) : nullptr,
            .selectorValue = record.selectorValue,
            .visibility = WatchedInt(number<std::int32_t>(record.visibility)),
            .pose = std::span(pose, pose ? kScenePoseBones : 0),
            .lodMatrix = address<Matrix44>(record.lodMatrix, BindingKind::matrix),
            .sphere = record.hasSphere ? std::optional(SGR::Sphere{record.sphereCentre, record.sphereRadius})
                                       : std::nullopt,
            .init = bind(record.init, BindingKind::function).function,
            .render = bind(record.render, BindingKind::function).function,
            .purge = bind(record.purge, BindingKind::function).function,
            .renderPass = int(record.renderPass),
            .argument = bind(record.argument, std::nullopt).variable,
            .textureGroups = list(record.textureGroups),
            .geometryGroups = list(record.geometryGroups)};
}

LoadStep SceneReader::convert(const SceneFile::LoadStep& record)
{
    if (record.kind != SceneFile::LoadStep::kObject)
        return {.callback = bind({record.value}, BindingKind::callback).callback};
    const auto object = std::size_t(record.value);
    require(object < m_objectHasStep.size(), "loads an object that it lacks");
    if (m_fault.empty())
    {
        // With a second step, enableObject would create another model set and list the object
        // twice.
        require(!m_objectHasStep[object], "loads an object twice");
        m_objectHasStep[object] = true;
    }
    return {.object = object};
}

SceneContents SceneReader::read()
{
    SceneFile::Header header;
    std::ranges::copy(bytes(0, sizeof header), reinterpret_cast<std::byte*>(&header));
    require(header.passCount <= SceneFile::kMostPasses, "has too many passes");
    readStrings(header.strings);
    // The strings must be in place by now, since the records name them by number. The object count
    // has to be known before the load steps are checked against it.
    SceneContents scene = {int(header.passCount), list(header.objects)};
    m_objectHasStep.resize(scene.objects.size());
    scene.loadSteps = list(header.loadSteps);
    return scene;
}

} // namespace

std::optional<SceneContents> readScene(std::span<const std::byte> image, std::string_view source)
{
    SceneReader reader(image);
    SceneContents scene = reader.read();
    // Tested once, after all reading, so that half-read contents do not reach the caller.
    if (reader.fault().empty())
        return scene;
    QVGL::ReportRefusal("SGSM_loadScene", source, reader.fault());
    return std::nullopt;
}

} // namespace SGSM
