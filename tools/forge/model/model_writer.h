// Writes models into an object file, which the game links after data/qvglrm.o. README.md is the guide.
//
//     ModelWriter file(methods);
//     file.add({.name = "ball", .parts = {{sphere(5.8f, 24, 16), {"Irradiance", {{"Texture", {"ball"}}}}}}});
//     place.write("data/ball.o", file.write());
#pragma once

#include "forge/method/method.h"
#include "forge/model/mesh.h"

namespace Forge
{

struct MaterialTexture
{
    std::string name; // four letters: the game binds a shape by them
    bool clamped = false;
    int anisotropy = 1;
};

struct Material
{
    std::string method;
    std::map<std::string, MaterialTexture> textures;  // by parameter; each of the method's needs one
    std::map<std::string, std::vector<float>> values; // by parameter: in place of a variable's default
    // If not empty, the variables in `values` are listed as "TYPE::scope::NAME", so that the game can tell
    // them from those of other materials.
    std::string scope;
    std::optional<QVGL::GeoPrimState> state; // in place of the method's default
};

struct ModelPart
{
    Mesh mesh;
    Material material;
    std::string group;          // the game shows and hides parts by this name
    std::vector<Mesh> variants; // the vertices of variants 1 and up: as many as the mesh's, with its weights
};

struct ModelSource
{
    // How a child is placed.
    enum class Placement
    {
        inParent,    // by the parent's world matrix
        onItsOwn,    // by its own matrix
        afterParent, // by the parent's world matrix, then by its own
    };

    std::string name;
    std::vector<ModelPart> parts; // drawn group by group, in the order in which the groups first appear
    std::set<std::string> hiddenGroups;
    // Added to the radius of the sphere by which the model is culled: room for poses, for a scaling world
    // matrix and for the length of a shadow.
    float sphereMargin = 0;
    std::uint32_t variants = 1; // at least; each has texture records of its own
    std::vector<ModelSource> children;
    Placement placement = Placement::inParent;
    Matrix44 matrix;
};

// Every function throws an Error for what does not fit the methods.
class ModelWriter
{
public:
    explicit ModelWriter(const Methods& methods) : m_methods(methods) {}

    // The scene hands a file's models out in this order. A model's symbols and named textures include those
    // of its children.
    void add(const ModelSource& model);
    // Adds the shape (forge/shape/shape.h) that textures of this name show until the game binds another.
    void addTexture(std::string_view name, std::span<const std::byte> shape);
    ObjectWriter& file() { return m_file; } // for a skeleton and the like
    std::vector<std::byte> write() const { return m_file.write(); }

private:
    using At = ObjectWriter::At;
    class Family;

    const Methods& m_methods;
    ObjectWriter m_file;
    std::map<std::string, At> m_parameterNames; // by method
    std::uint32_t m_serial = 0;                 // makes the names of symbols unique
};

} // namespace Forge
