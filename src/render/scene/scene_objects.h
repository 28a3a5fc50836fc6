// A scene as the scene manager works with it: read from its file (scene_file.h), checked, and with every name
// bound to the program's variable or function. Only the scene manager uses these types.
#pragma once

#include "render/format/binding_table.h"
#include "render/scene/model_textures.h"

namespace SGSM
{

// A scene variable, and the value that it had when it was last applied.
template<class Value>
class Watched
{
public:
    explicit Watched(const Value& variable) : m_variable(&variable) {}

    Value value() const { return *m_variable; }
    bool hasChanged() const { return m_applied != *m_variable; } // true until the first take()
    Value take() { return *(m_applied = *m_variable); }
    void forget() { m_applied.reset(); }

private:
    const Value* m_variable;
    std::optional<Value> m_applied;
};
using WatchedInt = Watched<std::int32_t>;

// A file whose name may be built from variables.
struct FileName
{
    std::string format;
    std::vector<WatchedInt> arguments;
    bool requested = false;
    std::optional<LoadedFile> arrived; // from the loader's completion until the file is used
};

struct TextureSwap
{
    TextureCode slot;
    WatchedInt texture;
    int applications = 0;
    std::optional<SGRTEX::TarRef> reference;
};

struct TextureGroup
{
    std::string setName;
    std::vector<FileName> files;
    std::vector<TextureSwap> swaps;
    SGRTEX::TextureSet* set = nullptr;
};

struct ModelParam
{
    std::string groupName;
    WatchedInt shown;
};

struct VariableExport
{
    std::string methodVariable;
    std::int32_t* handle;
};

struct GeometryGroup
{
    int pass, detailGroup;
    FileName file;
    Watched<float> upperSize, lowerSize;
    WatchedInt visibility;
    const Matrix44* transform;
    const Vector4* shadowColour;
    std::vector<ModelParam> partSwitches;
    std::vector<VariableExport> exports;

    LoadedFile companion;
    SGR::SceneModel* model = nullptr;
};

struct SceneObject
{
    std::string tag;
    const std::int32_t* selector; // null if the object always exists
    std::int32_t selectorValue;
    WatchedInt visibility;
    std::span<Matrix44> pose;
    const Matrix44* lodMatrix;
    std::optional<SGR::Sphere> sphere;
    ModuleFunction init, render, purge;
    int renderPass;
    void* argument;
    std::vector<TextureGroup> textureGroups;
    std::vector<GeometryGroup> geometryGroups;

    SGR::ModelSet* set = nullptr; // null unless the object exists in this match
};

struct LoadStep
{
    std::optional<std::size_t> object;
    LoadCallback callback = nullptr;
};

struct SceneContents
{
    int passCount = 0;
    std::vector<SceneObject> objects;
    std::vector<LoadStep> loadSteps;
};

// Returns nothing, with one message that names the source, for a damaged file. A name that cannot be bound is
// only reported: such a variable reads as 0, and such a function is not called.
std::optional<SceneContents> readScene(std::span<const std::byte> image, std::string_view source);

} // namespace SGSM
