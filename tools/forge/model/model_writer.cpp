/*
 * Turns a tree of model sources into linked records in an object file. ModelWriter::add makes one
 * Family for a root model, whose addModel writes the model's record, the draw list with the
 * methods, PCode and data behind it, and then the children by recursion. Variables and textures
 * collect in the Family on the way, so the root's symbol and texture tables can only be written at
 * the end. Data is added first and its references are entered afterwards, since a reference needs
 * the places of both ends. Serial numbers and parameter names belong to the writer and carry over
 * from one model to the next.
 */
#include "forge/model/model_writer.h"

#include "forge/model/draws.h"
#include "qvgl/model/model.h"
#include "qvgl/object/loader.h"
#include "qvgl/program/render_method.h"

namespace Forge
{

namespace
{

using ParameterKind = MethodParameter::Kind;
using QVGL::Opcode;

constexpr std::uint32_t kWord = 4;
constexpr std::string_view kTextureType = "QVGL::TAR";

// Calls visit(position) for the vertices of a model and of the children that follow it.
void forEachPosition(const ModelSource& model, const std::function<void(Vector3)>& visit)
{
    // Variant 0 is the part's own mesh and variant n is variants[n - 1], hence the <=: two further
    // meshes give 0, 1 and 2. Visiting them all makes the bounds hold whichever is drawn.
    for (const ModelPart& part : model.parts)
        for (std::size_t variant = 0; variant <= part.variants.size(); ++variant)
            for (const MeshVertex& vertex : (variant ? part.variants[variant - 1] : part.mesh).vertices)
                visit(vertex.position);
    // Visitors nest with the recursion, so a grandchild's point goes through the grandchild's
    // matrix first and then through the child's. The matrix of a child placed inParent is ignored.
    for (const ModelSource& child : model.children)
        if (child.placement == ModelSource::Placement::inParent)
            forEachPosition(child, visit);
        else
            forEachPosition(child,
                            [&](Vector3 position) { visit(MAT4_transformpoint(position, child.matrix)); });
}

Vector4 asPoint(Vector3 position)
{
    return {position.x, position.y, position.z, 1};
}

Model recordOf(const ModelSource& source)
{
    Bounds bounds;
    forEachPosition(source, [&](Vector3 position) { bounds.include(position); });
    // Without a vertex the box would keep its infinite limits; one point at the origin makes it a
    // box of no size instead.
    if (bounds.isEmpty())
        bounds.include({});
    Model model{};
    model.matrix = source.matrix;
    model.boundsMin = asPoint(bounds.least);
    model.boundsMax = asPoint(bounds.most);
    model.sphereCentre = bounds.centre();
    // A second pass, because the radius is measured from the centre of the finished box. The
    // farthest vertex decides, not the box's corner: points at 1 and -1 on the x and y axes give a
    // radius of 1, while the corner is 1.41 away.
    forEachPosition(
        source, [&](Vector3 position)
        { model.sphereRadius = std::max(model.sphereRadius, VEC3_distance(position, bounds.centre())); });
    model.sphereRadius += source.sphereMargin;
    model.drawable = 1;
    return model;
}

// Takes the largest of the declared minimum, the number of meshes of each part and the same count
// for each child. A source that asks for 2 and has a part with three further meshes gives 4.
std::uint32_t countVariants(const ModelSource& model)
{
    std::size_t count = model.variants;
    for (const ModelPart& part : model.parts)
        count = std::max(count, 1 + part.variants.size());
    for (const ModelSource& child : model.children)
        count = std::max<std::size_t>(count, countVariants(child));
    return std::uint32_t(count);
}

// Returns none if no part has a group.
std::vector<std::string> groupsOf(const ModelSource& model)
{
    std::vector<std::string> groups;
    for (const ModelPart& part : model.parts)
        if (std::ranges::find(groups, part.group) == groups.end())
            groups.push_back(part.group);
    return groups == std::vector<std::string>{""} ? std::vector<std::string>() : groups;
}

// Refuses textures and values for which the method has no parameter of that name and kind, so that
// a misspelt name does not pass unnoticed. The opposite case, a texture that the method needs and
// the material lacks, is found in addParameter.
void checkMaterial(const Material& material, const Method& method)
{
    const auto require = [&](const std::string& name, ParameterKind kind)
    {
        const auto found = std::ranges::find(method.parameters, name, &MethodParameter::name);
        if (found == method.parameters.end() || found->kind != kind)
            throw Error("the method " + method.name + " has no such parameter as '" + name + "'");
    };
    for (const auto& [name, texture] : material.textures)
        require(name, ParameterKind::texture);
    for (const auto& [name, values] : material.values)
        require(name, ParameterKind::variable);
}

} // namespace

// Writes one model and its children, which share their variables and texture records.
class ModelWriter::Family
{
public:
    Family(ModelWriter& writer, const ModelSource& root)
        : m_writer(writer), m_file(writer.m_file), m_name(root.name), m_variants(countVariants(root))
    {
    }

    At addModel(const ModelSource& source, bool isRoot);

private:
    struct Variable
    {
        std::string name;
        std::vector<std::byte> contents;
        At at;
        std::uint32_t count = 1;
    };

    At addReferences(const std::vector<At>& targets);
    At addVariable(const std::string& name, std::span<const std::byte> contents, std::uint32_t count = 1);
    std::string textureSymbol(const MaterialTexture& texture);
    std::vector<At> addPart(const ModelPart& part);
    At addPCode(const Method& method, const ModelPart& part, const MeshDraw& draw);
    At addMethod(const Method& method, const ModelPart& part, const MeshDraw& draw);
    void addParameter(At entry, const Method& method, const MethodParameter& parameter,
                      const Material& material, const MeshDraw& draw);
    At addDrawList(const ModelSource& source, const std::vector<std::string>& groups);
    void addGroups(At model, const ModelSource& source, const std::vector<std::string>& groups);
    void addChildren(At model, const ModelSource& source);
    void addSymbols(At model);
    void addNamedTextures(At model);

    ModelWriter& m_writer;
    ObjectWriter& m_file;
    const std::string m_name;
    const std::uint32_t m_variants;
    std::vector<Variable> m_variables;
    std::map<std::string, std::map<std::string, std::string>> m_textures; // symbols by name and by settings
    std::map<std::tuple<std::string, std::string, decltype(Material::values)>, std::uint32_t> m_identities;
};

ObjectWriter::At ModelWriter::Family::addReferences(const std::vector<At>& targets)
{
    const At table = m_file.add(std::span(targets));
    for (std::uint32_t i = 0; i < targets.size(); ++i)
        m_file.refer(table + kWord * i, targets[i]);
    return table;
}

// Variables of the same name and contents are one.
ObjectWriter::At ModelWriter::Family::addVariable(const std::string& name,
                                                  std::span<const std::byte> contents, std::uint32_t count)
{
    // Both must match. The same name with other contents, as when two materials set one variable
    // differently, gives a second entry of that name. The count takes no part in the comparison.
    for (const Variable& variable : m_variables)
        if (variable.name == name && std::ranges::equal(variable.contents, contents))
            return variable.at;
    m_variables.push_back({name, {contents.begin(), contents.end()}, m_file.addBytes(contents), count});
    return m_variables.back().at;
}

// The loader makes the records from this description. Equal descriptions would share their records with the
// file's other models, so each carries a serial number.
std::string ModelWriter::Family::textureSymbol(const MaterialTexture& texture)
{
    if (texture.name.empty() || texture.name.size() > 4)
        throw Error("the name of the texture '" + texture.name + "' must have one to four letters");
    std::string settings = "SHAPENAME=" + texture.name + "," + std::to_string(m_variants);
    if (texture.clamped)
        settings += ";SetClampMode=QVGL::CM_CLAMP";
    if (texture.anisotropy > 1)
        settings += ";SetFilterMode=QVGL::FM_ANISOTROPIC;PCEXTOBJ_SetAnisotropy=" +
                    std::to_string(texture.anisotropy);
    // The settings without a serial number are the key, so materials with equal settings find the
    // symbol made for the first. A new key starts with an empty string, which marks a symbol still
    // to be made.
    std::string& symbol = m_textures[texture.name][settings];
    if (symbol.empty())
        symbol = std::string(DynamicLoader::kRuntimePrefix) +
                 "SERIAL=" + std::to_string(++m_writer.m_serial) + ";" + settings;
    return symbol;
}

// Returns the place of the size word that precedes the PCode.
ObjectWriter::At ModelWriter::Family::addPCode(const Method& method, const ModelPart& part,
                                               const MeshDraw& draw)
{
    std::vector<At> streams;
    for (const VertexStream& stream : method.streams)
    {
        std::vector<std::byte> bytes = draw.encode(part.mesh, stream);
        // The variants' vertices follow the mesh's in the same block: with 100 vertices in the
        // draw and one further mesh the block holds 200, while vertexCount stays 100 and
        // `variants` becomes 2.
        for (const Mesh& variant : part.variants)
            std::ranges::copy(draw.encode(variant, stream), std::back_inserter(bytes));
        streams.push_back(m_file.addBytes(bytes));
    }
    const At indices = m_file.add(std::span(draw.indices));

    std::vector<std::uint32_t> words = method.pcode;
    // The size is in bytes and leaves out this word itself: ten words of PCode give 40.
    words.insert(words.begin(), std::uint32_t(method.pcode.size()) * kWord);
    // Remembers fields inside `words` until the words have their place in the file. These are
    // pointers into the vector, so it must not grow between here and the loop that turns them into
    // offsets.
    std::vector<std::pair<const void*, At>> references;
    const auto fillVertices = [&](auto& stream)
    {
        stream.vertexCount = std::uint32_t(draw.vertices.size());
        stream.variants = std::int32_t(1 + part.variants.size());
        references.emplace_back(&stream.vertices, streams[stream.stream]);
    };
    const auto fill = [&](QVGL::Instruction& instruction, std::uint32_t)
    {
        if (instruction.operation() == Opcode::staticStream)
            fillVertices(instruction.as<QVGL::StaticStream>());
        else if (instruction.operation() == Opcode::skinnedStream)
            fillVertices(instruction.as<QVGL::SkinnedStream>());
        else if (instruction.operation() == Opcode::skinningSetUp)
            instruction.as<QVGL::SkinningCounts>() = draw.skinningCounts();
        else if (instruction.operation() == Opcode::staticIndices)
        {
            instruction.as<QVGL::StaticIndices>().count = std::uint32_t(draw.indices.size());
            references.emplace_back(&instruction.as<QVGL::StaticIndices>().indices, indices);
        }
    };
    // The first technique starts behind the size word. The walk goes on from where each call
    // returns and stops at a zero word, so the method's PCode has to end with one.
    for (std::uint32_t* technique = &words[1]; *technique;)
        technique = QVGL::ForEachInstruction(technique, fill);

    const At at = m_file.add(std::span(words));
    for (const auto& [place, target] : references)
        m_file.refer(at + kWord * At(static_cast<const std::uint32_t*>(place) - words.data()), target);
    return at;
}

// Writes a method record for one draw. Draws cannot share it, since the PCode it points to carries
// the draw's own vertices, indices and counts.
ObjectWriter::At ModelWriter::Family::addMethod(const Method& method, const ModelPart& part,
                                                const MeshDraw& draw)
{
    using QVGL::RenderMethod;
    const Material& material = part.material;
    const std::uint32_t serial = ++m_writer.m_serial;
    // Draws that agree in method, scope and values get the serial number of the first of them, as
    // try_emplace leaves an existing entry alone. If a part is split into draws with the serial
    // numbers 5 and 7, both have the identity 5.
    const std::uint32_t identity =
        m_identities.try_emplace({method.name, material.scope, material.values}, serial).first->second;
    if (!m_writer.m_parameterNames.contains(method.name))
        m_writer.m_parameterNames[method.name] = addParameterNames(m_file, method);

    const At sizeWord = addPCode(method, part, draw);
    const At at =
        m_file.add(RenderMethod{.identity = identity, .isChild = 1, .selector = selectorOf(method)});
    // `pcode` points behind the size word and `bindSource` at it: with the block at 100 they refer
    // to 104 and 100.
    m_file.refer(at + offsetof(RenderMethod, pcode), sizeWord + kWord);
    m_file.refer(at + offsetof(RenderMethod, bindSource), sizeWord);
    m_file.refer(at + offsetof(RenderMethod, parameterNames), m_writer.m_parameterNames[method.name]);
    m_file.refer(at + offsetof(RenderMethod, parent), "RenderMethod", method.name);
    m_file.refer(at + offsetof(RenderMethod, name), m_file.addText(method.name));
    m_file.name("RenderMethod", m_name + "/" + std::to_string(serial), at);
    return at;
}

// `entry` is the place of the parameter's reference to its data.
void ModelWriter::Family::addParameter(At entry, const Method& method, const MethodParameter& parameter,
                                       const Material& material, const MeshDraw& draw)
{
    const auto bytesOf = [](const auto& value) { return std::as_bytes(std::span(&value, 1)); };
    switch (parameter.kind)
    {
    case ParameterKind::counts:
    {
        const auto indices = std::uint32_t(draw.indices.size());
        return m_file.refer(entry, m_file.add(QVGL::DrawCounts{indices, std::uint32_t(draw.vertices.size()),
                                                               indices / 3, 0}));
    }
    case ParameterKind::import:
        return m_file.refer(entry, "", parameter.symbol);
    case ParameterKind::variable:
    {
        const auto given = material.values.find(parameter.name);
        const bool isGiven = given != material.values.end();
        std::vector<float> values = isGiven ? given->second : parameter.values;
        // The default's length decides. For a default of four numbers {1, 2} becomes {1, 2, 0, 0},
        // and a fifth number would be dropped.
        values.resize(parameter.values.size());
        // The scope is added only to values that the material gives. Defaults keep the plain name,
        // so materials that leave a variable alone share one copy.
        const std::string scope = isGiven && !material.scope.empty() ? material.scope + "::" : "";
        return m_file.refer(entry, addVariable(parameter.symbol + "::" + scope + parameter.name,
                                               std::as_bytes(std::span(values))));
    }
    // addSymbols looks for this exact name to add its second one, so the two must change together.
    case ParameterKind::state:
        return m_file.refer(
            entry, addVariable("GeoPrimState::State", bytesOf(material.state.value_or(method.state))));
    case ParameterKind::texture:
        if (!material.textures.contains(parameter.name))
            throw Error("a material of " + method.name + " names no texture for '" + parameter.name + "'");
        return m_file.refer(entry, kTextureType, textureSymbol(material.textures.at(parameter.name)));
    case ParameterKind::selector:
        return m_file.refer(
            entry, addVariable("ComputationIndex::" + parameter.name,
                               bytesOf(QVGL::SlotSelector{0, std::int16_t(method.effect.slotCount - 1)})));
    case ParameterKind::mixtures:
    {
        const std::vector<QVGL::SkinningEntry> entries = draw.skinningEntries();
        return m_file.refer(entry, m_file.add(std::span(entries)));
    }
    case ParameterKind::given:
        throw Error("the method " + method.name + " is not for models");
    }
}

// Returns the places of the part's draw records.
std::vector<ObjectWriter::At> ModelWriter::Family::addPart(const ModelPart& part)
{
    const auto found = m_writer.m_methods.find(part.material.method);
    if (found == m_writer.m_methods.end())
        throw Error("no method is called '" + part.material.method + "'");
    const Method& method = found->second;
    checkMaterial(part.material, method);
    // The draws are split for the mesh alone and then encode each variant in its place, so both
    // need the same number of vertices.
    for (const Mesh& variant : part.variants)
        if (variant.vertices.size() != part.mesh.vertices.size())
            throw Error("a variant has another number of vertices than its mesh");

    std::vector<At> records;
    for (const MeshDraw& draw : splitIntoDraws(part.mesh, method.paletteCapacity))
    {
        // A record is one word for the method, then two for each parameter: its count and the
        // reference to its data. The zeros are the places for references.
        std::vector<std::uint32_t> words{0};
        for (const MethodParameter& parameter : method.parameters)
            words.insert(words.end(),
                         {parameter.kind == ParameterKind::texture    ? m_variants
                          : parameter.kind == ParameterKind::mixtures ? std::uint32_t(draw.mixtures.size())
                                                                      : parameter.count,
                          0});
        // `entry` is a copy, so moving it on leaves the stored place as it is. For a record at 100
        // it starts at the method's word; a step of two words gives 108, the data of the first
        // parameter, whose count is at 104, then 116 for the second.
        At entry = records.emplace_back(m_file.add(std::span(words)));
        m_file.refer(entry, addMethod(method, part, draw));
        for (const MethodParameter& parameter : method.parameters)
            addParameter(entry += sizeof(QVGL::DrawParameter), method, parameter, part.material, draw);
    }
    return records;
}

// The list is a flag, then for each group its number of draws and the references to them. Group a
// with two draws and group b with one give 0, 2, a1, a2, 1, b1, of which only words 2, 3 and 5
// become references.
ObjectWriter::At ModelWriter::Family::addDrawList(const ModelSource& source,
                                                  const std::vector<std::string>& groups)
{
    std::vector<std::uint32_t> words{0}; // not prepared
    std::vector<std::size_t> references;
    for (const std::string& group : groups.empty() ? std::vector<std::string>{""} : groups)
    {
        const std::size_t count = words.size();
        words.push_back(0);
        for (const ModelPart& part : source.parts)
            for (const At record : part.group == group ? addPart(part) : std::vector<At>())
            {
                references.push_back(words.size());
                words.push_back(record);
                ++words[count];
            }
    }
    const At list = m_file.add(std::span(words));
    for (const std::size_t index : references)
        m_file.refer(list + kWord * At(index), words[index]);
    return list;
}

void ModelWriter::Family::addGroups(At model, const ModelSource& source,
                                    const std::vector<std::string>& groups)
{
    std::vector<At> names;
    // The states have one entry more than the names: entry 0 stands ahead of the groups, and group
    // i has its state at i + 1.
    std::vector<ModelGroupState> states(1);
    for (const std::string& group : groups)
    {
        names.push_back(m_file.addText(group));
        states.push_back({0, !source.hiddenGroups.contains(group)});
        Bounds bounds;
        for (const ModelPart& part : source.parts)
            for (std::size_t i = 0; part.group == group && i < part.mesh.vertices.size(); ++i)
                bounds.include(part.mesh.vertices[i].position);
        const Vector4 corners[] = {asPoint(bounds.least), asPoint(bounds.most)};
        addVariable("Coordinate4::" + group + "::Bounds", std::as_bytes(std::span(corners)),
                    std::size(corners));
    }
    m_file.refer(model + offsetof(Model, groupNames), addReferences(names));
    m_file.refer(model + offsetof(Model, groupStates), m_file.add(std::span(states)));
}

void ModelWriter::Family::addChildren(At model, const ModelSource& source)
{
    // Where the next child of each placement is linked in.
    At ends[] = {At(model + offsetof(Model, childrenInParent)),
                 At(model + offsetof(Model, childrenOnTheirOwn)),
                 At(model + offsetof(Model, childrenAfterParent))};
    for (const ModelSource& child : source.children)
    {
        const At at = addModel(child, false);
        // For children A and B of one placement, the parent's field refers to A and the end moves
        // on to A's nextSibling, which then refers to B. `ends` is indexed by Placement, so its
        // order must follow the enumeration's.
        m_file.refer(std::exchange(ends[std::size_t(child.placement)], at + offsetof(Model, nextSibling)),
                     at);
    }
}

// Must run after the last part and group are written, because later variables would be missing
// from the table.
void ModelWriter::Family::addSymbols(At model)
{
    // The renderer looks for the state of a shadow under this second name.
    std::vector<Variable> listed = m_variables;
    for (const Variable& variable : m_variables)
        if (variable.name == "GeoPrimState::State")
            listed.push_back({"State::State", {}, variable.at});
    std::ranges::stable_sort(listed, {}, &Variable::name);

    std::vector<ModelSymbol> symbols;
    for (const Variable& variable : listed)
        symbols.push_back({.count = variable.count});
    At entry = m_file.add(std::span(symbols));
    m_file.refer(model + offsetof(Model, symbols), entry);
    m_file.set(model + offsetof(Model, symbolCount), std::uint32_t(symbols.size()));
    for (const Variable& variable : listed)
    {
        m_file.refer(entry + offsetof(ModelSymbol, name), m_file.addText(variable.name));
        m_file.refer(entry + offsetof(ModelSymbol, data), variable.at);
        entry += sizeof(ModelSymbol);
    }
}

// The table holds for each name a reference to its text, the number of its records and the
// references to them, and ends with a zero word. One record of ball and two of wall take 3 + 4 + 1
// = 8 words.
void ModelWriter::Family::addNamedTextures(At model)
{
    std::vector<std::uint32_t> words;
    for (const auto& [name, records] : m_textures)
    {
        words.insert(words.end(), {0, std::uint32_t(records.size())});
        words.resize(words.size() + records.size());
    }
    words.push_back(0);
    At at = m_file.add(std::span(words));
    m_file.refer(model + offsetof(Model, namedTextures), at);
    for (const auto& [name, records] : m_textures)
    {
        m_file.refer(at, m_file.addText(name));
        at += 2 * kWord;
        for (const auto& [settings, symbol] : records)
            m_file.refer(std::exchange(at, at + kWord), kTextureType, symbol);
    }
}

// The record comes first because the rest is linked to fields at its place. The draw list, the
// groups and the children fill the family's variables and textures, so the root's two tables have
// to come last.
ObjectWriter::At ModelWriter::Family::addModel(const ModelSource& source, bool isRoot)
{
    const std::vector<std::string> groups = groupsOf(source);
    Model record = recordOf(source);
    record.groupCount = std::uint32_t(groups.size());
    const At model = m_file.add(record);
    m_file.refer(model + offsetof(Model, drawList), addDrawList(source, groups));
    if (!groups.empty())
        addGroups(model, source, groups);
    addChildren(model, source);
    if (isRoot)
    {
        addSymbols(model);
        addNamedTextures(model);
    }
    return model;
}

// The Family lives for one expression, so models added separately share no variables or texture
// records. An error gets the model's name in front and passes on; what was written before it stays
// in the file.
void ModelWriter::add(const ModelSource& model)
{
    try
    {
        m_file.name("Model", model.name, Family(*this, model).addModel(model, true));
    }
    catch (const Error& error)
    {
        throw Error("the model " + model.name + ": " + error.what());
    }
}

void ModelWriter::addTexture(std::string_view name, std::span<const std::byte> shape)
{
    m_file.name("SHAPE", "shape_" + std::string(name), m_file.addBytes(shape));
}

} // namespace Forge
