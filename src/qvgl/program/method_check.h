// Checks the render methods and draw records of an object file once, when it is linked, so that the
// interpreter can trust them. Each function returns what is wrong, worded to follow the file's name, or an
// empty text.
#pragma once

#include "qvgl/object/loader.h"
#include "qvgl/program/render_method.h"

#include <unordered_map>

namespace QVGL
{

// Answers whether the data that a record of the file refers to exist, in the file or among its imports.
class FileExtents
{
public:
    explicit FileExtents(const DynamicLoader& file);

    const DynamicLoader& file() const { return m_file; }
    bool hasBytes(Ref<void> data, std::uint64_t size) const;
    // Returns how many constructed texture records follow each other from this address; 0 if there is none.
    std::uint32_t countTextures(Ref<void> data) const;

private:
    const DynamicLoader& m_file;
    std::unordered_map<std::uint32_t, DynamicLoader::Symbol> m_symbols; // by address
};

// Checks the parameter names and the PCode, apart from the effect.
std::string_view FindMethodFault(const RenderMethod& method, const DynamicLoader& file);
// Checks that the record has what every technique of its method reads.
std::string_view FindRecordFault(const DrawRecord* record, const FileExtents& extents);

} // namespace QVGL
