/*
 * Follows textures from shape to device through TAR records. Records of one shape share one
 * texture, which goes when the last of them lets go; the fake display counts the live textures, so
 * sharing and leaks both show. What cannot be drawn is replaced by a default shape instead of
 * failing. The later tests make records from object files, whose loader owns them and takes them
 * along, and from grabs of the screen.
 */
#include "qvgl/state/tar.h"
#include "forge/object/object_writer.h"
#include "forge/shape/shape.h"
#include "qvgl/display/fake_display.h"
#include "qvgl/object/image.h"
#include "qvgl/object/loader.h"
#include "qvgl/shape/shapes.h"
#include "qvgl/shape/swizzle.h"
#include "qvgl/state/prim_state.h"
#include "qvgl/state/screen_grab.h"

using namespace QVGL;
using Textures = OpenFakeDisplay;

static OwnedShape named(int type)
{
    // The name attachment matters: without one, CreateFromShape shows a replacement, as a later
    // test checks.
    return shapeOf({.width = 4, .height = 4, .type = type, .nameSize = kShapeNameSize});
}

TEST_F(Textures, of_one_shape_are_one_and_go_with_the_last_record)
{
    const OwnedShape home = named(32), away = named(32);
    {
        std::array<TAR, 11> shirts;
        for (int change = 0; change < 5; ++change)
        {
            // While the records move over one by one both textures exist; after the last one only
            // the new shape's is left.
            for (TAR& shirt : shirts)
                EXPECT_TRUE(shirt.SetShape(change % 2 ? away.get() : home.get()));
            EXPECT_EQ(system->textures, 1);
        }
        // Neither a proper copy nor one of the bytes inherits the texture.
        const OwnedShape clone = SHAPE_clone(*home);
        // Copies the name attachment of a shape that has a texture, so a record made from these
        // bytes must not take that texture for its own.
        std::memcpy(away.get(), home.get(), SHAPE_getChainSize(*home));
        shirts[0].CreateFromShape(*clone);
        shirts[1].CreateFromShape(*away);
        EXPECT_EQ(system->textures, 3);
        EXPECT_EQ(shirts[1].GetShape(), away.get());
        // Bound on purpose: when the records go, the stage must be emptied too.
        shirts[2].Bind();
    }
    EXPECT_EQ(system->textures, 0);
    EXPECT_EQ(settings().stages[0].texture, GpuTexture::none);
}

TEST_F(Textures, show_the_default_for_what_cannot_be_drawn)
{
    // The display is opened again below, so that it sees the shortened list of formats.
    std::erase(system->described.textures, GpuFormat::r8g8b8);
    ASSERT_TRUE(display->Open());
    TAR record;
    for (const OwnedShape& shape : {named(24), named(4), named(6666), SHAPE_swizzle(*named(32))})
    {
        record.CreateFromShape(*shape);
        EXPECT_EQ(record.GetShape(), &GetDefaultShape());
        // Falling back to the default still counts as success.
        EXPECT_TRUE(record.SetShape(shape.get()));
        EXPECT_EQ(record.GetShape(), &GetDefaultShape());
    }
    const OwnedShape nameless = shapeOf({4, 4});
    record.CreateFromShape(*nameless);
    EXPECT_EQ(record.GetShape(), SHAPE_findEntry(gDefaultShapeFile, "fail"));
    // SetShape takes the nameless shape that CreateFromShape has just replaced.
    record.SetShape(nameless.get());
    EXPECT_EQ(record.GetShape(), nameless.get());
    record.SetShape(nullptr);
    EXPECT_EQ(record.GetShape(), &GetDefaultShape());
}

TEST_F(Textures, come_back_on_the_next_device)
{
    const OwnedShape shape = named(32);
    TAR record;
    record.CreateFromShape(*shape);
    loseDevice();
    EXPECT_EQ(system->textures, 1);
    // The record outlives the display. It loses its texture here and must get another when it is
    // bound on the next one.
    manager.DestroyDisplay(display);
    EXPECT_EQ(system->textures, 0);

    display = manager.CreateDisplay();
    display->SetResolution(640, 480);
    display->SetWindowMode(WindowMode::windowed);
    ASSERT_TRUE(display->Open());
    record.Bind();
    EXPECT_NE(settings().stages[0].texture, GpuTexture::none);
}

namespace
{

// Its two references are 4 bytes each, so modelFile fills them in at model and model + 4.
struct Model
{
    Ref<TAR> described;
    Ref<GeoPrimState> state;
};

std::vector<std::byte> modelFile(const std::vector<std::byte>& shape)
{
    Forge::ObjectWriter file;
    const auto model = file.add(Model{});
    file.name("Test::Model", "model", model);
    file.refer(
        model, "QVGL::TAR",
        "RUNTIME_ALLOC::SetFilterMode=QVGL::FM_POINT;SHAPENAME=kits_home,3;SetClampMode=QVGL::CM_MIRROR;"
        "PCEXTOBJ_SetClampV=QVGL::PCCM_BORDER;PCEXTOBJ_SetStage=QVGL::STAGE_TWO;SetMIPMAPLODBias=-0.5");
    file.refer(model + 4, "QVGL::GeoPrimState", "RUNTIME_ALLOC::SetCullEnable=true");
    const auto stored = [&](const char* letters, std::uint32_t u, std::uint32_t v)
    {
        // A stored record keeps the four letters of its shape in word 1 and the U and V modes in
        // words 7 and 8. The letters "kits" lead to the symbol "shape_kits"; for "gone" there is
        // none.
        std::array<std::uint32_t, 12> words = {0, 0, 0, 0, 0, 0, 0, u, v};
        std::memcpy(&words[1], letters, 4);
        file.name("QVGL::TAR", letters, file.add(words));
    };
    stored("kits", 0, 1);
    stored("gone", 2, 0);
    file.name("SHAPE", "shape_kits", file.addBytes(shape));
    return file.write();
}

} // namespace

TEST_F(Textures, come_out_of_object_files_and_go_with_them)
{
    const ObjectLog log;
    const ObjectImage image(modelFile(Forge::makeShape({1, 1, {0}}, {})));
    {
        const DynamicLoader file(image.bytes, "model.o");
        const auto& model = *static_cast<Model*>(file.GetAddr("Test::Model", "model"));
        const TAR &third = model.described[2], &kits = *static_cast<TAR*>(file.GetAddr("QVGL::TAR", "kits")),
                  &gone = *static_cast<TAR*>(file.GetAddr("QVGL::TAR", "gone"));
        EXPECT_TRUE(model.state->cullEnable);
        EXPECT_EQ(third.GetShape(), file.GetAddr("SHAPE", "shape_kits"));
        // SetClampMode sets both directions and SetClampV then replaces V, so U mirrors and V has
        // a border. STAGE_TWO is index 1. The filter is linear although the text asks for
        // FM_POINT.
        EXPECT_EQ(std::tuple(third.stage, third.addressU, third.addressV, third.filter, third.mipBias),
                  std::tuple(1, GpuAddress::mirror, GpuAddress::border, GpuFilter::linear, -0.5f));
        EXPECT_EQ(std::tuple(kits.GetShape(), kits.addressU, kits.addressV),
                  std::tuple(third.GetShape(), GpuAddress::clamp, GpuAddress::wrap));
        // Stored modes are 0 for clamp and 1 for wrap; the invalid 2 is logged and becomes wrap.
        EXPECT_EQ(std::tuple(gone.GetShape(), gone.addressU, gone.addressV),
                  std::tuple(&GetDefaultShape(), GpuAddress::wrap, GpuAddress::clamp));
        EXPECT_NE(log.text.find("Invalid U wrap/clamp setting '2'"), log.text.npos);
        // One texture for the shape that three of the records share, one for the default.
        EXPECT_EQ(system->textures, 2);
    }
    EXPECT_EQ(system->textures, 0);
}

TEST_F(Textures, of_a_damaged_shape_refuse_their_object_file)
{
    std::vector<std::byte> shape = Forge::makeShape({1, 1, {0}}, {});
    // The header now claims 9000 rows where the data holds one, and the whole object file is
    // refused for it.
    reinterpret_cast<SHAPE&>(shape[0]).height = 9000;
    const ObjectLog log;
    const ObjectImage image(modelFile(shape));
    EXPECT_TRUE(DynamicLoader(image.bytes, "model.o").symbols().empty());
    EXPECT_NE(log.text.find("model.o has a picture that is cut short"), log.text.npos);
    EXPECT_EQ(system->textures, 0);
}

TEST_F(Textures, grabbed_from_the_screen_are_opaque_and_as_large_as_asked)
{
    EXPECT_FALSE(SGR_takeScreenGrab());
    for (const int side : {2, 8})
    {
        SGR_requestScreenGrabAt(side, side);
        const TAR* grab = SGR_takeScreenGrab();
        ASSERT_TRUE(grab);
        // Nothing has been drawn, so the grab is black, with full alpha.
        EXPECT_EQ(pixelsOf(*grab->GetShape()), Pixels(std::size_t(side * side), 0xFF000000));
        // Taking a grab uses up the request, but the last grab can still be had from
        // SGR_getScreenGrab.
        EXPECT_FALSE(SGR_takeScreenGrab());
        EXPECT_EQ(SGR_getScreenGrab(), grab);
    }
    EXPECT_FALSE(SGR_grabScreen(8, 6));
    EXPECT_EQ(system->textures, 0);
}
