#include "kiv/stage.h"

using namespace Forge::Movie;

TEST(KivRender, masksCoverTheirDepths)
{
    const auto mask = [](int depth, int character, int upTo)
    {
        Placing placed = placing(depth, character);
        placed.record.clipDepth = upTo;
        return placed;
    };
    Stage stage(Parts{.timeline = {{mask(1, 1, 4), mask(2, 2, 3), placing(3, 3), placing(4, 3), placing(5, 3),
                                    mask(6, 1, 8), mask(7, 2, 9)}},
                      .characters = {KivShapeRecord{}, KivShapeRecord{}, KivShapeRecord{}}});
    EXPECT_EQ(stage.picture(), "mask 1 | mask 2 | shape 3 | unmask 2 | shape 3 | unmask 1 | shape 3 | mask 1 "
                               "| mask 2 | unmask 2 | unmask 1");
}

TEST(KivRender, morphsFadeAndGlyphsAdvance)
{
    Placing morph = placing(1, 3);
    morph.record.ratio = 0.25f;
    const auto run = [](float y, std::vector<KivGlyph> glyphs) {
        return StaticText::Run{{.font = 4, .size = 2, .x = 5, .y = y}, glyphs};
    };
    const StaticText text = {{.matrix = {.tx = 100}},
                             {run(0, {{0, 200}, {7, 20}}), run(0, {{1, 20}}), run(30, {{0, 20}})}};
    Stage stage(Parts{.timeline = {{morph, placing(2, 5)}},
                      .characters = {KivShapeRecord{}, KivShapeRecord{}, KivMorphRecord{.from = 1, .to = 2},
                                     Font{"", {1, 2}}, text}});
    ASSERT_EQ(stage.picture(), "shape 1 | shape 2 | shape 1 | shape 2 | shape 1");
    EXPECT_EQ(stage.drawn[0].colour.multiply[0], 0.75f);
    EXPECT_EQ(stage.drawn[1].colour.multiply[0], 0.25f);
    EXPECT_EQ(stage.drawn[2].matrix, (KivMatrix{2, 0, 0, 2, 105, 0}));
    EXPECT_EQ(stage.drawn[3].matrix, (KivMatrix{2, 0, 0, 2, 116, 0}));
    EXPECT_EQ(stage.drawn[4].matrix, (KivMatrix{2, 0, 0, 2, 105, 30}));
}

TEST(KivRender, clipsPassOnMatrixAndColourOrAreTheHosts)
{
    Stage stage(R"(
        clip outer(x: 100, rotation: 90, alpha: 40) { clip inner(x: 10, alpha: 40) { text(width: 9, text: "deep") } }
        clip hidden { text(width: 9, text: "hidden") script { _visible = 0.4; } }
        clip crest(x: 7) { text(width: 64, height: 32, text: "not drawn") script { _type = "teamlogo_home"; } }
        script { new Color(outer.inner).setRGB(0xFF0033); })");
    ASSERT_EQ(stage.picture(), "text deep | control teamlogo_home /crest");
    EXPECT_EQ(stage.drawn[0].matrix, (KivMatrix{0, 1, -1, 0, 100, 10}));
    EXPECT_NEAR(stage.drawn[0].colour.multiply[0], 0.16f, 1e-6f);
    EXPECT_EQ(stage.drawn[0].colour.add, (std::array{0.0f, 1.0f, 0.0f, 0.2f}));
    EXPECT_EQ(stage.drawn[1].matrix.tx, 7);
    EXPECT_EQ(stage.drawn[1].text.bounds.right, 64);
}

TEST(KivRender, aFieldFollowsItsVariableAndIsMadeOnlyWhenItChanges)
{
    static int made;
    Stage stage(R"(
        text field(width: 9, bind: "score", text: "none")
        text(width: 9, bind: "label$12")
        script { function set(name, value) { this[name] = value == "3" ? 3 : value; } })");
    static const auto create = KivHost.createText;
    KivHost.createText = [](const KivTextRequest& request, int& lines)
    { return ++made, create(request, lines); };

    const struct
    {
        std::string_view name, value, shown;
        int made;
    } kSteps[] = {{"other", "1", "text none | ", 0},
                  {"score", "3", "text 3 | ", 1},
                  {"score", "3", "text 3 | ", 0},
                  {"field.text", "a\nb", "text a\nb | ", 1},
                  {"field.scroll", "9", "text a\nb | ", 1},
                  {"field.scroll", "1", "text a\nb | ", 0},
                  {"field.textColor", "3", "text a\nb | ", 1},
                  {"score", "", "", 0}};
    for (const auto& step : kSteps)
    {
        made = 0;
        KivCallFunction("set", "", std::array{step.name, step.value});
        stage.step(2);
        EXPECT_EQ(stage.picture(), std::string(step.shown) + "text $12") << step.name;
        EXPECT_EQ(made, step.made) << step.name;
    }
    KivReleaseCharacterData();
    stage.step();
    EXPECT_EQ(made, 1);
}

TEST(KivRender, aSoundIsAttachedByItsExactName)
{
    Parts parts = partsOf(
        R"(script { var s = new Sound(); s.attachSound("CLICK"); s.start(); s.attachSound("click"); s.start(); })");
    parts.exports = {{"click", parts.add(KivSoundRecord{})}};
    EXPECT_EQ(Stage(parts).takeLog(), "sound 1");
}
