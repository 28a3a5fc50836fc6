// How a compiled scene (.cs) lies on disk. `forge stage` writes these records, and the scene manager reads
// them. All words are 32 bits wide and little-endian. Gaps are ignored.
#pragma once

#include "system/vector.h"

#include <cstdint>

namespace SceneFile
{

// Bytes from the start of the file; 0 for none.
using Offset = std::uint32_t;

// The number of a string in the string table, which is a name of the binding table (binding_table.h). Where a
// number is wanted, the strings "0" and "-1" stand for these constants and no name stands for -1.
struct Name
{
    static constexpr std::int32_t kNone = -1;
    std::int32_t number = kNone;
};

template<class Record>
struct List
{
    std::uint32_t count = 0;
    Offset first = 0;
};

inline constexpr std::uint32_t kMostPasses = 31, kMostDetailGroups = 64, kMostNameArguments = 5;

struct WatchedInt
{
    Name variable;
    std::uint32_t gap = 0;
};

struct FileName
{
    Offset format = 0; // file_name_format.h
    List<WatchedInt> arguments;
};

struct TextureSwap
{
    std::uint32_t slot = 0; // the code under which the models know the texture
    Name variable;          // holds the code of the texture to show there
    std::uint32_t gap[3] = {};
};

struct TextureGroup
{
    List<FileName> files;
    List<TextureSwap> swaps;
    Offset setName = 0;
    std::uint32_t gap = 0;
};

// Shows a geometry group of the model while the variable is not 0.
struct ModelParam
{
    Offset groupName = 0;
    Name variable;
    std::uint32_t gap = 0;
};

// Stores the handle of a render-method variable in a scene variable.
struct VariableExport
{
    Offset methodVariable = 0;
    Name variable;
};

// One model file of an object, drawn in one pass.
struct GeometryGroup
{
    std::uint32_t pass = 0;
    Offset format = 0;
    Name upperSize;
    std::uint32_t gap0 = 0;
    Name lowerSize;
    std::uint32_t gap1 = 0;
    std::uint32_t detailGroup = 0, gap2 = 0;
    List<WatchedInt> arguments;
    List<ModelParam> partSwitches;
    List<VariableExport> exports;
    Name transform, visibility;
    std::uint32_t gap3 = 0;
    Name shadowColour;
    std::uint32_t gap4[2] = {};
};

struct SceneObject
{
    Name selector; // the object exists only if this variable has the value below when the scene is loaded
    std::int32_t selectorValue = -1;
    std::uint32_t gap0 = 0;
    Name visibility;
    std::uint32_t gap1 = 0;
    Name pose, lodMatrix;
    std::uint32_t hasSphere = 0;
    Vector3 sphereCentre;
    float sphereRadius = 0; // negative: never culled, and always the finest level of detail
    std::uint32_t gap2[2] = {~0u, 0};
    List<TextureGroup> textureGroups;
    List<GeometryGroup> geometryGroups;
    Name init, render;
    std::uint32_t renderPass = 0;
    Name purge, argument;
    std::uint32_t gap3 = 0;
    Offset tag = 0;
    std::uint32_t gap4 = 0;
};

// The steps give the order of loading. An object that no step names is never loaded or drawn.
struct LoadStep
{
    static constexpr std::uint32_t kObject = 0, kCallback = 1; // any other kind is a callback too
    std::uint32_t kind = kObject;
    std::int32_t value = 0; // the object's number, or the callback's name
};

struct Header
{
    char gap0[52] = "Vorn scene";
    std::uint32_t gap1 = 0;
    List<char> strings; // each is terminated, and further zero bytes between them are padding
    List<SceneObject> objects;
    std::uint32_t passCount = 0;
    std::uint32_t gap2[2] = {};
    List<LoadStep> loadSteps;
};

static_assert(sizeof(Header) == 92 && sizeof(SceneObject) == 104 && sizeof(GeometryGroup) == 80 &&
              sizeof(TextureGroup) == 24 && sizeof(TextureSwap) == 20 && sizeof(FileName) == 12 &&
              sizeof(ModelParam) == 12 && sizeof(VariableExport) == 8 && sizeof(WatchedInt) == 8);

} // namespace SceneFile
