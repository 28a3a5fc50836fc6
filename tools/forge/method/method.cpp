/*
 * Turns the texts in the method folder into one object file of render methods. readMethods
 * assembles file after file into a single map by name; writeMethods then adds a record for each
 * method and points it at its PCode, effect, parameter names and name. The registration at the end
 * joins the two as the build step of the `method` format.
 */
#include "forge/method/method.h"

#include "qvgl/program/render_method.h"

namespace Forge
{

Methods readMethods(const Place& place)
{
    Methods methods;
    for (const std::string& file : place.list(kMethodFolder, ".method"))
    {
        Methods more = assembleMethods(place.readText(file), file);
        methods.merge(more);
        // merge leaves in `more` the methods whose names were taken already, so anything left is a
        // duplicate.
        if (!more.empty())
            throw Error(file + ": another file has a method called " + more.begin()->first);
    }
    return methods;
}

ObjectWriter::At addParameterNames(ObjectWriter& file, const Method& method)
{
    // The extra entry stays 0 after the last name. The others are filled in by refer, 4 bytes
    // apart.
    std::vector<std::uint32_t> references(method.parameters.size() + 1);
    const ObjectWriter::At table = file.add(std::span(references));
    for (std::uint32_t i = 0; i < method.parameters.size(); ++i)
        file.refer(table + 4 * i, file.addText(method.parameters[i].name));
    return table;
}

// The result is an index into the parameters, where `Parameters` is 0. If there are several
// selectors, the first counts.
std::int32_t selectorOf(const Method& method)
{
    const auto found =
        std::ranges::find(method.parameters, MethodParameter::Kind::selector, &MethodParameter::kind);
    return found == method.parameters.end() ? QVGL::RenderMethod::kNoSelector
                                            : std::int32_t(found - method.parameters.begin());
}

std::vector<std::byte> writeMethods(const Methods& methods)
{
    using QVGL::RenderMethod;
    ObjectWriter file;
    for (const auto& [name, method] : methods)
    {
        const std::vector<std::uint32_t> effect = method.effect.Write();
        const ObjectWriter::At record = file.add(RenderMethod{.noBind = 1, .selector = selectorOf(method)});
        file.refer(record + offsetof(RenderMethod, pcode), file.add(std::span(method.pcode)));
        file.refer(record + offsetof(RenderMethod, effectData), file.add(std::span(effect)));
        file.refer(record + offsetof(RenderMethod, parameterNames), addParameterNames(file, method));
        file.refer(record + offsetof(RenderMethod, name), file.addText(name));
        file.name("RenderMethod", name, record);
    }
    return file.write();
}

static const Registration kRegistered({
    .name = "method",
    .summary = "the shared render methods: PCode, effects and shaders",
    .sources = {std::string(kMethodFolder)},
    .build = [](const Place& place) { place.write("data/qvglrm.o", writeMethods(readMethods(place))); },
});

} // namespace Forge
