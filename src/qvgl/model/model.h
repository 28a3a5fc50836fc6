// A model is a "Model" symbol of an object file (object/loader.h): draw records in groups that can be hidden,
// textures that can be replaced by name, variables that the game writes, and child models. It is checked when
// its file is linked and lives as long as the file. data/qvglrm.o must be linked first.
//
//     auto* ball = static_cast<Model*>(file.GetAddr("Model", "ball"));
//     ball->SetNamedTexture("ball", shape);
//     ball->Draw(world); // inside a view port
#pragma once

#include "qvgl/program/draw_record.h"
#include "qvgl/state/tar.h"
#include "system/matrix.h"

#include <span>
#include <string_view>

// A variable of a model. Its name begins with its type, which says what the items are:
//
//     "ComputationIndex…"        QVGL::SlotSelector      "IrradLight::IrradBlock…"  IrradianceBlock
//     "Coordinate4::…"           Vector4                 "Light…"                   QVGL::DirectionalLights
//     "GeoPrimState…", "State…"  QVGL::GeoPrimState      "Matrix…"                  Matrix44
//
// Several symbols may have the same name.
struct ModelSymbol
{
    Ref<const char> name;
    std::uint32_t unused;
    std::uint32_t count;
    Ref<void> data;

    template<class Item>
    std::span<Item> items() const
    {
        return {static_cast<Item*>(data.get()), count};
    }
};
static_assert(sizeof(ModelSymbol) == 16);

struct ModelGroupState
{
    std::uint16_t unused;
    std::uint16_t shown; // not 0: the group is drawn
};

// The texture records that a model lists under one name.
struct NamedTextures
{
    std::string_view name;
    std::int32_t variant = -1;                    // the model's; -1 if there is no such name
    std::span<const Ref<QVGL::TAR>> firstRecords; // of variant 0

    std::size_t size() const { return firstRecords.size(); }
    QVGL::TAR& operator[](std::size_t index) const { return firstRecords[index][variant]; }
};

struct Model
{
    struct FixUp // written before each draw
    {
        Ref<std::uint32_t> address;
        std::uint32_t value;
    };

    Ref<const ModelSymbol> symbols; // sorted by name
    std::uint32_t symbolCount;
    std::uint32_t unused8;
    Matrix44 matrix;   // a child's own; the scene keeps a model's world matrix here
    Vector4 boundsMin; // of all vertices; not used for drawing
    Vector4 boundsMax;
    std::uint32_t unused108[8];
    Vector3 sphereCentre; // in model space
    float sphereRadius;
    std::uint32_t groupCount; // 0: one list of draws that is always shown
    Ref<const Ref<const char>> groupNames;
    Ref<Model> childrenInParent;    // drawn with the parent's world matrix
    Ref<Model> childrenOnTheirOwn;  // drawn with their own matrix
    Ref<Model> childrenAfterParent; // drawn with the parent's world matrix, then their own
    Ref<Model> nextSibling;
    std::uint32_t unused180[2];
    Ref<const std::uint32_t> namedTextures; // a name, a count and that many records each; ends with null
    std::uint32_t variant;                  // selects vertices and texture records; see SetVariant
    Ref<ModelGroupState> groupStates;       // one unused entry, then one for each group
    std::uint32_t drawable;
    Ref<const std::uint32_t> drawList; // a "prepared" flag, then for each group a count and its records
    Ref<const std::uint32_t> fixUps;   // a count and that many FixUp, or null
    std::uint32_t variantCount;        // at run time: how many records each named texture has
    std::uint32_t unused216;
    std::uint32_t frameStamp; // gFramesPresented at the last draw

    // Draws the model and its children, unless its sphere lies outside the current view port. The sphere's
    // radius is not scaled by the matrix.
    void Draw(const Matrix44& world);

    bool SetVariant(std::uint32_t number); // returns false, and changes nothing, if there is no such variant

    // Attaches the shape to the current variant's records of that name; null attaches the default shape.
    // Returns whether there are any.
    bool SetNamedTexture(std::string_view name, SHAPE* shape);
    NamedTextures FindNamedEntry(std::string_view name) const;
    // Calls visit(const NamedTextures&) for each name.
    template<class Visit>
    void ForEachNamedEntry(Visit visit) const
    {
        for (const std::uint32_t* entry = namedTextures.get(); entry && entry[0]; entry += 2 + entry[1])
            visit(NamedTextures{Ref<const char>::fromOffset(entry[0]).get(),
                                std::int32_t(variant),
                                {reinterpret_cast<const Ref<QVGL::TAR>*>(entry + 2), entry[1]}});
    }

    ModelGroupState* FindGroupState(std::string_view name) const; // null if there is no such group
    // Calls visit(const QVGL::DrawRecord&) for each record of the groups that are shown.
    template<class Visit>
    void ForEachShownRecord(Visit visit) const
    {
        const std::uint32_t* list = drawList.get() + 1;
        for (std::uint32_t group = 0; group < std::max(groupCount, 1u); ++group, list += 1 + list[0])
            if (groupCount == 0 || groupStates[1 + group].shown)
                for (const std::uint32_t record : std::span(list + 1, list[0]))
                    visit(*Ref<const QVGL::DrawRecord>::fromOffset(record));
    }

    std::span<const FixUp> GetFixUps() const
    {
        return fixUps ? std::span(reinterpret_cast<const FixUp*>(fixUps.get() + 1), *fixUps)
                      : std::span<const FixUp>();
    }

    std::span<const ModelSymbol> GetSymbols() const { return {symbols.get(), symbolCount}; }
    // The run of symbols whose names begin with the prefix; both are the list's end if there is none.
    const ModelSymbol* FindFirstSymbol(std::string_view prefix) const;
    const ModelSymbol* FindSymbolEnd(std::string_view prefix) const;
    std::span<const ModelSymbol> FindSymbols(std::string_view prefix) const
    {
        return {FindFirstSymbol(prefix), FindSymbolEnd(prefix)};
    }
};
static_assert(sizeof(Model) == 224 && offsetof(Model, matrix) == 12 && offsetof(Model, boundsMax) == 92 &&
              offsetof(Model, sphereCentre) == 140 && offsetof(Model, nextSibling) == 176 &&
              offsetof(Model, namedTextures) == 188 && offsetof(Model, fixUps) == 208);
