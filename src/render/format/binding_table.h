// The names by which a scene file refers to the program: the fields of the match set-up, the entry functions
// of the render modules, and the load callbacks. `forge stage` checks scenes against this table, and the
// scene manager binds them through it.
//
// A render module has up to three entry functions, which the scene calls for each object that names them:
//
//     init      once, after all models and textures have loaded; the module finds its textures here
//     render    in every frame, in the object's render pass, inside an open frame
//     purge     once, when the scene is purged
//
// The table knows the names of all modules. A module supplies the functions from its own file:
//
//     static const SceneModule kPitch({{"RMPITCH_init", RMPITCH_init}, {"RMPITCH_render", RMPITCH_render}});
#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace SGR
{
struct ModelSet;
}

// Receives the model set of the calling scene object and the variable that the object names as its argument,
// or null if it names none.
using ModuleFunction = void (*)(SGR::ModelSet& set, void* argument);
// For the entry functions at which a module has nothing to do.
inline void SCENEBIND_doNothing(SGR::ModelSet&, void*) {}
using LoadCallback = void (*)();

enum class BindingKind
{
    integer, // std::int32_t
    real,    // float
    matrix,  // Matrix44
    pose,    // kScenePoseBones matrices
    colour,  // Vector4
    record,  // a whole struct, for a module's argument
    function,
    callback
};

struct SceneBinding
{
    BindingKind kind;
    void* variable = nullptr;
    ModuleFunction function = nullptr; // null while no module supplies it
    LoadCallback callback = nullptr;
};

// Returns nothing for an unknown name.
std::optional<SceneBinding> SCENEBIND_lookup(std::string_view name);

// Supplies functions for as long as it lives. Tools and tests may also add names that the table lacks.
class SceneModule
{
public:
    using Entry = std::pair<std::string_view, ModuleFunction>;

    explicit SceneModule(std::initializer_list<Entry> entries);
    ~SceneModule();
    SceneModule(const SceneModule&) = delete;
    SceneModule& operator=(const SceneModule&) = delete;

    const std::vector<Entry> entries;
};
