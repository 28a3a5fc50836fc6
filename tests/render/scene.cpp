/*
 * Compiles stage texts with Forge, loads the result as a scene and draws frames of it, to check
 * which callbacks, models and levels of detail a scene picks. The scene reads its conditions from
 * gMatchSetup through named bindings, so a test changes a field there and draws another frame. The
 * callbacks note themselves in s_calls, which frame() hands over and empties. The last tests need
 * no renderer: they check the binding table against known offsets, and the compiler's messages and
 * includes.
 */
#include "render/scene/scene.h"
#include "file/files.h"
#include "file/folder.h"
#include "forge/forge.h"
#include "forge/stage/stage.h"
#include "qvgl/display/device_state.h"
#include "qvgl/object/object_file.h"
#include "render/fake_renderer.h"
#include "render/format/scene_file.h"
#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "render/scene/level_of_detail.h"

namespace
{

std::string s_calls;

// The letter is a template argument because the callback's own parameters have no room for it.
// Each instance is a plain function that fits the module table. A call for object B0 by
// noteCall<'r'> adds "rB0 ".
template<char letter>
void noteCall(SGR::ModelSet& set, void*)
{
    s_calls += letter + set.tag + " ";
}

class SceneManager : public FakeRenderer
{
protected:
    // gMatchSetup and s_calls are global and would carry over into the next test. The record is
    // emptied last, so that calls noted while the base is torn down are dropped too.
    void TearDown() override
    {
        FakeRenderer::TearDown();
        gMatchSetup = {};
        s_calls.clear();
    }
    void load(std::string_view text)
    {
        scene = SGSM_loadScene(Forge::compileStage(text, "test"), "test");
        SGSM_initScene(*scene);
    }
    // Returns the calls noted since the last frame, so those made by load() or by a purge in
    // between show up here as well. The refresh comes before the frame is begun, and the exchange
    // leaves the record empty for the next one.
    std::string frame()
    {
        SGSM_refresh(*scene);
        SGR_beginFrame(FrameClear::yes);
        SGSM_renderScene(*scene);
        SGR_endFrame();
        return std::exchange(s_calls, {});
    }

    // Declared before the scene and therefore destroyed after it, so the T_ names outlast the
    // scene that uses them.
    const SceneModule module{
        {{"T_init", noteCall<'i'>}, {"T_render", noteCall<'r'>}, {"T_purge", noteCall<'p'>}}};
    std::unique_ptr<SGSM::Scene> scene;
};

} // namespace

TEST_F(SceneManager, CallsModulesByPassSelectorAndVisibility)
{
    load(R"(passes first second
            object A
                init T_init
                render second T_render
                purge T_purge
                visible ball.bEnable
            for N in 0..1
                object B{N}
                    select stadium.nWhichStadium {N}
                    init T_init
                    render first T_render
                    purge T_purge
            end)");
    EXPECT_EQ(SGR_getLogLine(1), "SGSM: allocated 4 render slots out of a potential 14");
    // A is initialised although ball.bEnable is 0, and is only kept from rendering. B1 is not
    // selected, since nWhichStadium is 0, and gets no call at all.
    EXPECT_EQ(frame(), "iA iB0 rB0 ");
    gMatchSetup.ball.bEnable = 1;
    // The order of the passes counts, not that of the objects: B0 renders in the first pass, A in
    // the second. Neither is initialised again.
    EXPECT_EQ(frame(), "rB0 rA ");
    SGSM_setPassEnabled(*scene, 0, false);
    EXPECT_EQ(frame(), "rA ");

    SGR_deleteObjects();
    SGSM_purgeScene(scene.get());
    // The scene object still exists after the purge, so a frame can be drawn over it. Only the
    // purge calls are in the record, with no r after them.
    EXPECT_EQ(frame(), "pA pB0 ");
}

TEST_F(SceneManager, ChoosesTheLevelOfDetailWithHysteresis)
{
    // The ranges overlap between 0.6 and 0.65, and there the current level stays. Coming from 0.7,
    // a size of 0.62 keeps entry 0; coming from 0.5, the same 0.62 keeps entry 1, and only 0.66
    // goes back to 0. At 0.2, below the lower limit of both, nothing is chosen, which is -1.
    gMatchSetup.ball.high = {-1, 0.6f};
    gMatchSetup.ball.low = {0.65f, 0.3f};
    load(R"(passes only
            object bal
                follows ball.transform
                sphere 0 0 0 0
                for LEVEL in high low
                    model only missing_{LEVEL}.o
                        detail 0 ball.{LEVEL}
                end)");
    SGR_setPerspective({90, 1, 10000}); // one unit covers 320 pixels at a distance of 1
    const std::pair<float, int> course[] = {{0.7f, 0},  {0.62f, 0}, {0.5f, 1}, {0.62f, 1},
                                            {0.66f, 0}, {0.2f, -1}, {-5, 0}};
    for (const auto& [size, entry] : course)
    {
        // Turns a size into a distance: for 0.5 the object goes to z = -640, where one unit covers
        // 320 / 640 = 0.5 pixels. The last size, -5, gives z = +64, on the other side of the eye,
        // and must select entry 0.
        gMatchSetup.ball.transform.SetTranslation(0, 0, -320 / size);
        frame();
        EXPECT_EQ(SGR_getLodSelection(*SGR_findModelSet("bal"), 0), entry) << size;
    }
}

TEST_F(SceneManager, ReloadsALargerModelAndLinksOneThatIsSplitInTwo)
{
    const TestFolder folder;
    ASSERT_TRUE(SGR_loadRenderMethods());
    const std::string small = *FILE_readtext("data/lab/models/three_lights.o");
    const std::string large = *FILE_readtext("data/lab/models/figure.o");
    const std::string companionHead(sizeof(std::uint32_t), '\0');
    ObjectHeader header;
    // The header says where the sections start, which is where the file is cut in two. Copying it
    // out makes no demand on the alignment of the string's bytes.
    std::memcpy(static_cast<void*>(&header), large.data(), sizeof header);
    folder.write("m0.ord", small);
    folder.write("m1.ord", large.substr(0, header.sections));
    // The companion file has four bytes of its own before the sections, so the second half does
    // not start at its offset 0.
    folder.write("m1.orp", companionHead + large.substr(header.sections));
    load("passes all\nobject obj\nmodel all " + folder.path("m%d.ord") +
         " ball.nWhichBall\ntransform ball.transform");

    gMatchSetup.ball.transform.SetTranslation(0, 0, -500);
    const auto countTriangles = [&](int which)
    {
        // The field fills the %d of the model's file name, so 0, 1 and 2 ask for m0, m1 and m2.
        // The model on show changes only with the reload that follows.
        gMatchSetup.ball.nWhichBall = which;
        SGSM_reloadNow(*scene);
        SGR_setModelSetLodSphere(*SGR_findModelSet("obj"), {});
        frame();
        return QVGL::GetStatPolygons();
    };
    const std::uint32_t first = countTriangles(0);
    EXPECT_GT(first, 0u);
    EXPECT_GT(countTriangles(1), first);
    EXPECT_EQ(countTriangles(2), 0u); // missing
    // Going back from a missing model must give the same picture as at the start.
    EXPECT_EQ(countTriangles(0), first);
}

TEST_F(SceneManager, RefusesADamagedFileAndSurvivesUnboundNames)
{
    const std::vector<std::byte> image = Forge::compileStage(R"(passes only
            callback LOADCB_initscene
            object A
                visible ball.bEnable
                textures set
                    file kit%d.fsh ball.nWhichBall
                model only ball%02d.o ball.nWhichBall
                    part seams one)",
                                                             "test");
    // Overwrites the first place where the text occurs. The new text must be as long as the old,
    // so that no offset in the image shifts, and the old one must occur, or the copy would run
    // past the end.
    const auto changed = [&](std::string_view from, std::string_view to)
    {
        std::vector<std::byte> copy = image;
        std::ranges::copy(std::as_bytes(std::span(to)),
                          std::ranges::search(copy, std::as_bytes(std::span(from))).begin());
        return copy;
    };
    // The line supplies one integer. %s would take it for a pointer, and a second %d would ask for
    // a value that is not there.
    EXPECT_FALSE(SGSM_loadScene(changed("kit%d", "kit%s"), "test"));
    EXPECT_FALSE(SGSM_loadScene(changed("kit%d", "k%d%d"), "test"));
    // An image cut off at any of these lengths, beginning with the empty one, has to be refused.
    for (std::size_t size = 0; size < image.size(); size += 7)
        EXPECT_FALSE(SGSM::readScene(std::span(image).first(size), "test")) << size;
    // On a little-endian machine the fourth byte of a word is its highest, so each count or offset
    // in turn becomes 0x7F000000 or more.
    for (std::size_t word = offsetof(SceneFile::Header, strings); word + 4 <= image.size(); word += 4)
    {
        std::vector<std::byte> copy = image;
        copy[word + 3] = std::byte(0x7F);
        SGSM::readScene(copy, "test"); // it may be harmless, but must not crash
    }

    // A well-formed name without a binding does not stop the load: the field counts as 0, which
    // makes ball%02d.o into ball00.o.
    scene = SGSM_loadScene(changed("ball.nWhichBall", "ball.nWhichBell"), "test");
    SGSM_initScene(*scene);
    EXPECT_EQ(SGR_findModelSet("A")->models[0]->name, "ball00.o");
}

TEST(SceneBindings, NameTheFieldsOfTheMatchSetup)
{
    // The offsets are spelled out as start + index * size + field, so a change in the layout of
    // the match setup fails here. A team's row holds 15 flags, which is why HOME [15] and AWAY [0]
    // are the same address.
    const std::pair<const char*, std::size_t> cases[] = {
        {"player[24]", 1184 + 24 * 4144},
        {"player[1].bAccsAnklesock", 1184 + 4144 + 3832},
        {"player[0].shadowTransform[3]", 1184 + 3328 + 192},
        {"kit[WV_KIT_LINESMEN].kitID", 480 + 4 * 140 + 68},
        {"allplayers.shadowLow.fFar", 104868},
        {"stadium.nBannerAssignment[WV_TEAM_AWAY][WV_BANNER_LOGOB]", 105580},
        {"crowd.group[WV_CROWD_AWAY].nAnimationFrame[3]", 105700},
        {"net[WV_TEAM_AWAY].k", 106096 + 112 + 104},
        {"smallFlags.aFlag[WV_TEAM_HOME][15]", 106320 + 15 * 124},
        {"smallFlags.aFlag[WV_TEAM_AWAY][0]", 106320 + 15 * 124},
        {"zero", 116388}};
    for (const auto& [name, offset] : cases)
        EXPECT_EQ(SCENEBIND_lookup(name).value_or(SceneBinding()).variable,
                  reinterpret_cast<std::byte*>(&gMatchSetup) + offset)
            << name;
}

TEST(ForgeStage, NamesTheLineOfAMistake)
{
    const std::pair<const char*, const char*> cases[] = {
        {"visible ball.bEnabled", "ball.bEnabled is not in the binding table"},
        {"follows ball.bEnable", "ball.bEnable is an integer, not a matrix"},
        {"render last RMPITCH_render", "last is no pass"},
        {"model only ball%s.o ball.nWhichBall", "needs one integer field"},
        {"shown one", "must follow a line `model`"},
        {"sphere 1 2 3", "expected: sphere X Y Z RADIUS"},
        {"for N in 0..3", "this loop has no end"}};
    for (const auto& [line, message] : cases)
        try
        {
            Forge::compileStage(std::string("passes only\nobject A\n") + line, "test");
            ADD_FAILURE() << line;
        }
        catch (const Forge::Error& error)
        {
            const std::string_view what = error.what();
            EXPECT_TRUE(what.starts_with("test:3: ") && what.find(message) != what.npos) << what;
        }
}

TEST(ForgeStage, IncludesFilesBesideItsOwn)
{
    // Any name but the first is answered with a text that includes loop.include again. That
    // include would never end by itself, so the compiler has to stop it with an error.
    const auto read = [](const std::string& source)
    { return source == "stages/match/a.include" ? "object A\nvisible one" : "\ninclude loop.include"; };
    // The include is looked up from the folder of the including stage: stages/ and
    // match/a.include. The images are equal although the stages are named differently, so the name
    // leaves no trace in them.
    EXPECT_EQ(Forge::compileStage("passes only\ninclude match/a.include", "stages/main.stage", read),
              Forge::compileStage("passes only\nobject A\nvisible one", "plain"));
    EXPECT_THROW(Forge::compileStage("include loop.include", "stages/main.stage", read), Forge::Error);
}
