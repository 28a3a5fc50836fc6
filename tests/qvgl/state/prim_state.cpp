/*
 * Follows render state from its text to the device. ParamText cuts a description into named
 * statements, GeoPrimState::CreateFromText turns those into fields, and Apply sends the fields to
 * the device, leaving out what is already set. Stage blocks do the same for texture stages. Since
 * Apply relies on remembered settings, the tests also check that a lost device makes it send them
 * again.
 */
#include "qvgl/state/prim_state.h"
#include "qvgl/display/device_state.h"
#include "qvgl/display/fake_display.h"
#include "qvgl/object/image.h"
#include "qvgl/state/param_text.h"
#include "qvgl/state/stage_block.h"

using namespace QVGL;
using PrimState = OpenFakeDisplay;

TEST(ParamText, is_cut_into_statements)
{
    // Only the name next to the last "=" counts, so "a=b=c,,d" gives a with c, nothing and d.
    // Words without "=" are dropped, and spaces are kept.
    const std::pair<const char*, const char*> kCases[] = {{"", ""},
                                                          {";;=,a=1", "a(1)"},
                                                          {"a=1,2;b= x;", "a(1|2)b( x)"},
                                                          {"a=;b=", "a()b()"},
                                                          {"loose,words;a=b=c,,d", "a(c||d)"}};
    for (const auto& [text, wanted] : kCases)
    {
        std::string found;
        for (const ParamStatement& statement : ParamText::Parse(text))
        {
            found += statement.name + "(";
            for (const std::string& argument : statement.arguments)
                found += argument + "|";
            // Replaces the last "|". A statement without arguments would lose its bracket here and
            // read "a)", so "a()" means one empty argument.
            found.back() = ')';
        }
        EXPECT_EQ(found, wanted);
    }
}

TEST_F(PrimState, is_made_from_a_description)
{
    // The first description changes nothing: names without a meaning here and calls with the wrong
    // number of arguments are passed over without a message. In the blend call the order is
    // source, destination, operation.
    const std::pair<const char*, GeoPrimState> kCases[] = {
        {"UID=7;SetChromaColour=0xff;Unknown=1;SetCullEnable=True;SetShading=a,b;"
         "PCEXTOBJ_SetAlphaBlend=QVGL::PCBF_ONE,QVGL::PCBF_ONE",
         {}},
        {"SetPrimitiveType=QVGL::PT_QUADLIST;SetTextureEnable=false;SetAlphaTestEnable=no",
         {.primitiveType = GpuPrimitive(-1), .alphaTestEnable = 0, .textureEnable = 0}},
        {"PCEXTOBJ_SetAlphaBlend=QVGL::PCBF_DESTCOLOR,QVGL::PCBF_SRCCOLOR,QVGL::PCBO_MAX;SetAlphaBlendMode="
         "QVGL::ABM_CUSTOM",
         {.alphaBlendMode = AlphaBlendMode::custom,
          .blendOperation = GpuBlendOperation::most,
          .sourceBlend = GpuBlend::destinationColour,
          .destinationBlend = GpuBlend::sourceColour}},
        {"PCEXTOBJ_SetNumPatchSegments=2.5;PCEXTOBJ_SetZWritesEnable=false",
         {.patchSegments = 2.5f, .zWrites = 0}}};
    const ObjectLog log;
    for (const auto& [text, state] : kCases)
        EXPECT_TRUE(GeoPrimState::CreateFromText(text) == state) << text;
    EXPECT_EQ(log.text, "");

    // A known name with an unknown value is reported and the default kept. The space at the end is
    // enough to spoil the value, and %n must reach the log as plain text.
    EXPECT_EQ(GeoPrimState::CreateFromText("SetShading=QVGL::S_GOURAUD ;PCEXTOBJ_SetFillMode=%n").shading,
              Shading::flat);
    EXPECT_EQ(log.text, "INTERNAL ERROR: Invalid GeoPrimState function parameter 'QVGL::S_GOURAUD '\n"
                        "INTERNAL ERROR: Invalid GeoPrimState value %n\n");
}

TEST_F(PrimState, reaches_the_device_once_and_again_after_a_reset)
{
    const GeoPrimState state = {.shading = Shading::specular, .textureEnable = 0};
    // Gives the state something to clear: without textures, every stage up to this one has to be
    // emptied.
    GetDevice()->setTexture(5, GpuTexture(3));
    state.Apply();
    EXPECT_EQ(settings().stages[5].texture, GpuTexture::none);
    const auto changes = counts().changes;
    state.Apply();
    EXPECT_EQ(counts().changes, changes);

    loseDevice();
    state.Apply();
    EXPECT_EQ(settings()[GpuState::specular], 1u);
}

TEST_F(PrimState, writes_depth_as_the_display_does_unless_it_has_its_own_say)
{
    display->SetZWriteEnable(false);
    // 1 overrides the display, while the default state below follows it.
    GeoPrimState{.zWrites = 1}.Apply();
    EXPECT_EQ(settings()[GpuState::depthWrite], 1u);
    GeoPrimState().Apply();
    EXPECT_EQ(settings()[GpuState::depthWrite], 0u);
}

TEST_F(PrimState, stage_blocks_set_their_stages_and_turn_the_others_off)
{
    const auto operation = [&](std::size_t stage)
    { return GpuOperation(settings().stages[stage].states[0]); };
    auto block = TextureStageBlock::OfOneStage(GpuOperation::second);
    block.Set(1, GpuStageState::colourOperation, GpuOperation::add);
    // Stage 2 gets a value but lies above highestStage, so it must end up disabled all the same.
    block.Set(2, GpuStageState::colourOperation, GpuOperation::add);
    block.highestStage = 1;
    GetDevice()->setTexture(0, GpuTexture(3));
    GetDevice()->setStage(2, GpuStageState::colourOperation, GpuOperation::subtract);

    // While a pixel shader is set the block leaves the stages alone, so stage 0 still has its
    // initial modulate.
    SetPixelShaderCached(GpuPixelShader(1));
    block.Apply();
    EXPECT_EQ(operation(0), GpuOperation::modulate);
    ClearPixelShader();
    block.Apply();
    EXPECT_EQ((std::array{operation(0), operation(1), operation(2)}),
              (std::array{GpuOperation::second, GpuOperation::add, GpuOperation::disable}));
    EXPECT_EQ(settings().stages[0].texture, GpuTexture::none);
}
