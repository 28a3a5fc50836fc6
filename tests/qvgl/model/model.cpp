// From method text and meshes through forge, the loader and the interpreter to the device's draws.

#include "qvgl/model/model.h"
#include "forge/model/model_writer.h"
#include "forge/model/surfaces.h"
#include "qvgl/model/prelight.h"
#include "qvgl/object/image.h"
#include "qvgl/object/loader.h"
#include "qvgl/program/pcode.h"
#include "qvgl/program/render_method.h"
#include "qvgl/program/skinning.h"
#include "render/fake_renderer.h"
#include "render/frame/projection.h"

namespace
{

// Slots tells its techniques apart by slot. Slot 1 has two of them, and the first asks for texture
// stage 7, so the second with its three passes has to be taken. Slot 2 has only a technique that
// asks for stage 7. Skinned draws the same kind of mesh by way of bones.
constexpr std::string_view kTestMethods = R"(
    snippet parameters
        parameter State state
        parameter World import QVGL::ViewPort::gpModelMatrix
        parameter Texture texture
    snippet mesh
        state State
        texture Texture
        static_stream 0
        static_indices
        draw_indexed
    snippet plain_pass
        pass
            world_transform World
    method Slots
        stream position
        use parameters
        parameter Slot selector
        technique 0 fixed_function
            use mesh
            use plain_pass
        technique 1 fixed_function // no adapter has this many stages
            use mesh
            pass
                bind 7 Texture
        technique 1 fixed_function
            use mesh
            use plain_pass
            use plain_pass
            pass
        technique 2 fixed_function
            use mesh
            pass
                bind 7 Texture
    method Skinned
        stream position palette
        use parameters
        parameter Mixtures mixtures
        parameter Bones import QVGLAnimationBuffer 128
        technique 0 fixed_function
            state State
            skinning Mixtures
            processor_palette Bones
            skinned_stream 0
            static_indices
            draw_indexed
            pass)";

// The number of triangles tells the draws apart.
Forge::ModelPart stripOf(int quads, const char* group = "", const char* method = "Slots")
{
    // The texture is given by the name skin, under which a test can find and replace it in the
    // linked model.
    return {Forge::quad({0, 1, 0}, {1, 1, 0}, {1, 0, 0}, {0, 0, 0}, quads),
            {method, {{"Texture", {"skin"}}}},
            group};
}

// Assembles and loads the methods, then keeps one model file linked at a time. A test calls write
// for the bytes of a file, link to load them and draw to show one frame. The fake device notes the
// size of each draw in quads, and draw hands over these notes.
class LoadedModels : public testing::Test
{
protected:
    void SetUp() override
    {
        WINDOW_useNoScreen();
        auto system = std::make_unique<FakeGpuSystem>();
        // Stages 0 to 3 exist, so a technique that binds stage 7 is not valid here. It has to be
        // set before the system is moved to its new owner.
        system->described.abilities.stages = 4;
        // A quad is two triangles, which are six indices.
        system->onDraw = [this](const GpuDraw& draw) { quads.push_back(draw.count / 6); };
        SGR_setDisplayMode({.colourBits = 32, .windowed = true});
        ASSERT_TRUE(SGR_detectAdapter(std::move(system)) && SGR_init("test"));
        methodImage.emplace(Forge::writeMethods(methods));
        methodFile.emplace(methodImage->bytes, "methods.o");
    }
    void TearDown() override
    {
        // Undone in the opposite order of SetUp: the loaded files go while the display is still
        // there.
        file.reset();
        methodFile.reset();
        SGR_shutdown();
    }
    std::vector<std::byte> write(const Forge::ModelSource& source) const
    {
        Forge::ModelWriter writer(methods);
        writer.add(source);
        return writer.write();
    }
    // Gives null if the file is refused. The source must be named m to be found. A model is good
    // until the next call, which unloads its file and frees its bytes.
    Model* link(std::span<const std::byte> bytes)
    {
        // The old loader has to go before emplace frees the image that it works on.
        file.reset();
        return static_cast<Model*>(file.emplace(image.emplace(bytes).bytes, "test.o").GetAddr("Model", "m"));
    }
    std::vector<int> draw(Model& model, float z = -100)
    {
        // At -100 the model is in view, and a positive z puts it behind the viewer.
        Matrix44 world;
        world.SetTranslation(0, 0, z);
        SGR_beginFrame(FrameClear::no);
        model.Draw(world);
        SGR_endFrame();
        // Hands over the notes and leaves the list empty, so each call returns the draws of its
        // own frame.
        return std::exchange(quads, {});
    }

    const Forge::Methods methods = Forge::assembleMethods(kTestMethods, "test");
    // Declared before the loaders and so destroyed after them, as a loader works in the bytes of
    // its image.
    std::optional<ObjectImage> methodImage, image;
    std::optional<DynamicLoader> methodFile, file;
    std::vector<int> quads; // of each draw
};

// Takes the third word of the draw list for the reference to a record, which holds for lists that
// begin with such a draw, as those of the models here do.
const QVGL::DrawRecord& firstRecordOf(const Model& model)
{
    return *Ref<const QVGL::DrawRecord>::fromOffset(model.drawList[2]);
}

// Goes from one instruction to the next and has no stop at the end, so ask only for an operation
// that the method of the first record contains.
QVGL::Instruction& findInstruction(const Model& model, QVGL::Opcode operation)
{
    QVGL::Instruction* at = QVGL::Instruction::at(firstRecordOf(model).method->pcode.get());
    while (at->operation() != operation)
        at = at->next();
    return *at;
}

} // namespace

TEST_F(LoadedModels, DrawTheirShownGroupsAndChildrenUnlessCulled)
{
    Model* model = link(write({.name = "m",
                               .parts = {stripOf(1, "a"), stripOf(2, "b"), stripOf(3, "c")},
                               .hiddenGroups = {"b"},
                               .variants = 2,
                               .children = {{.parts = {stripOf(4)}}}}));
    ASSERT_TRUE(model);
    // Group b starts hidden, so its 2 is absent. The child's 4 comes after the parts of the model
    // itself.
    EXPECT_EQ(draw(*model), (std::vector{1, 3, 4}));
    model->FindGroupState("b")->shown = 1;
    model->FindGroupState("c")->shown = 0;
    EXPECT_EQ(draw(*model), (std::vector{1, 2, 4}));
    // Behind the viewer the whole model is culled, with its child.
    EXPECT_TRUE(draw(*model, 100).empty());

    const OwnedShape skin = SHAPE_create({.width = 4, .height = 4});
    // Two variants have the numbers 0 and 1, so 2 is refused.
    EXPECT_FALSE(model->SetVariant(2));
    ASSERT_TRUE(model->SetVariant(1));
    model->SetNamedTexture("skin", skin.get());
    EXPECT_EQ(model->FindNamedEntry("skin")[0].GetShape(), skin.get());
    // A texture set by name belongs to the variant that was current, so variant 0 must still have
    // its own.
    model->SetVariant(0);
    EXPECT_NE(model->FindNamedEntry("skin")[0].GetShape(), skin.get());
    file.reset(); // before the shape goes
}

TEST_F(LoadedModels, RunEachPassOfTheSlotsFirstValidTechnique)
{
    Model* model = link(write({"m", {stripOf(5)}}));
    ASSERT_TRUE(model);
    // This is the selector in the loaded file itself. Writing to it changes the next draw with no
    // further call.
    QVGL::SlotSelector& selector = model->FindSymbols("ComputationIndex")[0].items<QVGL::SlotSelector>()[0];
    const std::pair<std::int16_t, std::size_t> kPassesBySlot[] = {{0, 1}, {1, 3}, {2, 0}, {9, 0}};
    for (const auto& [slot, passes] : kPassesBySlot)
    {
        selector.slot = slot;
        // The parentheses matter: they make as many elements as there are passes, each of 5 quads.
        // Slots 2 and 9 draw nothing, one for want of a valid technique, the other for want of
        // any.
        EXPECT_EQ(draw(*model), std::vector(passes, 5)) << slot;
    }
}

TEST_F(LoadedModels, AreRefusedByNameWhenDamaged)
{
    using namespace QVGL;
    // One way to break a file. The function follows the pointers of a linked model to an address
    // within its image, and returns the word to write there. The word ~0u is no value but a sign
    // that the first child's reference is to be used.
    struct Damage
    {
        std::string_view message;
        std::function<std::pair<const void*, std::uint32_t>(const Model&)> place; // and the word to put there
    };
    constexpr std::size_t kMixtures = 4;
    const Damage kDamages[] = {
        {"unknown opcode",
         [](auto& m) { return std::pair(&findInstruction(m, Opcode::state), 78u << 16 | 1); }},
        {"wrong length", [](auto& m) { return std::pair(&findInstruction(m, Opcode::state), 33u << 16); }},
        {"index beyond its vertices",
         [](auto& m)
         {
             // One quad has the vertices 0 to 3, so 4 is the first index outside.
             return std::pair(
                 findInstruction(m, Opcode::staticIndices).template as<StaticIndices>().indices.get(), 4u);
         }},
        {"bone beyond the skeleton",
         [](auto& m) { return std::pair(firstRecordOf(m).parameters()[kMixtures].data.get(), 128u); }},
        {"beyond the skinning palette",
         [](auto& m)
         {
             const SkinnedStream& stream =
                 findInstruction(m, Opcode::skinnedStream).template as<SkinnedStream>();
             return std::pair(&stream.vertices[offsetof(SkinnedVertex, paletteEntry)], 1u);
         }},
        // A reference holds its target's place in the file, which the child's own reference gives.
        {"its own child", [](auto& m) { return std::pair(&m.childrenInParent->nextSibling, ~0u); }}};

    const Forge::ModelSource child = {.parts = {stripOf(1)}};
    // With two children the first has a reference to its sibling that can be turned back to
    // itself. Following such siblings would never end.
    const std::vector<std::byte> good =
        write({.name = "m", .parts = {stripOf(1, "", "Skinned")}, .children = {child, child}});
    for (const Damage& damage : kDamages)
    {
        // The sound file is linked first, because the places to damage are found through its
        // pointers.
        const Model* model = link(good);
        ASSERT_TRUE(model);
        // Works only for places inside the current image, whose bytes lie in the same order as
        // those of the file.
        const auto offsetOf = [&](const void* place)
        { return static_cast<const std::byte*>(place) - image->bytes.data(); };
        auto [place, word] = damage.place(*model);
        // The word is read from the untouched bytes, since linking has written over the references
        // in the image.
        if (word == ~0u)
            std::memcpy(&word, good.data() + offsetOf(&model->childrenInParent), sizeof word);
        std::vector<std::byte> bad = good;
        // The place must be turned into an offset before link is called again, as that frees the
        // image it points into.
        std::memcpy(bad.data() + offsetOf(place), &word, sizeof word);

        const ObjectLog log;
        EXPECT_FALSE(link(bad)) << damage.message;
        // The message has to name the file as well as the reason.
        EXPECT_TRUE(log.text.find("test.o") != log.text.npos &&
                    log.text.find(damage.message) != log.text.npos)
            << log.text;
    }
}

TEST(EffectBlocks, RefuseAStateWordOutsideTheStateAndAnEarlyEnd)
{
    // The word at 64 is accepted, the next one at 68 is outside, and 6 is no multiple of four.
    for (const auto& [offset, isSound] : {std::pair(64u, true), {68u, false}, {6u, false}})
    {
        const EffectBlock block = {
            .techniques = {{.assignments = {{EffectAssignment::Kind::stateWord, {offset, 1}}}}}};
        const std::vector<std::uint32_t> words = block.Write();
        EXPECT_EQ(EffectBlock::Parse(words).has_value(), isSound) << offset;
        // One word less must be noticed even in a block that is sound.
        EXPECT_FALSE(EffectBlock::Parse(std::span(words).first(words.size() - 1)));
    }
}

TEST(Prelight, AddsAmbientToTheClampedLightTimesTheColour)
{
    // The first light shines with 2 and the second, from behind, with 0 instead of -1. Red is 2,
    // held at 1 before it meets the colour, so 0x80 stays. Green is 2 * 0.25 = 0.5, which makes
    // 0x80 of 0xFF. Blue has only the ambient 0.2, which is 0x33.
    const QVGL::DirectionalLights lights = {
        .y = {2, -1}, .colours = {{{1, 0.25f, 0, 1}, {1, 1, 1, 1}}}, .ambient = {0, 0, 0.2f, 0}};
    struct
    {
        Vector3 normal = {0, 1, 0};
        std::uint32_t colour = 0xFF80FFFF;
    } vertex;
    auto* const bytes = reinterpret_cast<std::byte*>(&vertex);
    // Source and target are the same vertex. The colour is found behind the normal, at
    // sizeof(Vector3).
    QVGL::PrelightVertex(bytes, bytes, lights, sizeof(Vector3), 0);
    EXPECT_EQ(vertex.colour, 0xFF808033);
}

TEST(ForgeMethod, NamesTheLineOfAMistake)
{
    // Lines count from 1, and each message gives the line of the wrong word, even where the method
    // begins further up.
    const std::pair<const char*, const char*> kMistakes[] = {
        {"method A\nstream uv position", "test:2: 'position' is out of order"},
        {"method A\nstream position\ntechnique 0\nvertex_matrix WVP", "test:4: 'WVP' is no parameter"},
        {"method A\nuse nothing", "test:2: no snippet above is called 'nothing'"}};
    for (const auto& [text, message] : kMistakes)
        try
        {
            Forge::assembleMethods(text, "test");
            // Reached only if the mistake was accepted.
            ADD_FAILURE() << text;
        }
        catch (const Forge::Error& error)
        {
            EXPECT_STREQ(error.what(), message);
        }
}
