#include "forge/effects/effects.h"
#include "qvgl/display/fake_display.h"
#include "qvgl/object/image.h"
#include "render/effects/emitter.h"
#include "render/effects/screen_effects.h"
#include "render/modules/random_tables.h"

#include <list>

namespace
{

constexpr Vector3 kAhead = {0, 0, -1};
constexpr std::string_view kText = "picture dot 0.5 0 0.25\n"
                                   "fx_torch\n"
                                   "    shows dot type flare\n"
                                   "    count 6 life 0.1 size 1 to 2 colour FF8000 200 to 0000FF 0\n"
                                   "fx_stadium_light at lamps 2\n"
                                   "    shows dot type lamp still 3 size 10 colour FFFFFF 255\n";

class MatchEffects : public FakeDisplay
{
protected:
    void SetUp() override
    {
        FakeDisplay::SetUp();
        RM_fillRandomTables();
        particles = std::make_unique<VEXAParticle>();
        ASSERT_TRUE(particles->Create(100));
        const std::vector<Forge::Ground::LampGroup> lamps = {{{10, 20, 30}, 5}, {}, {{40, 20, 30}, 20}, {}};
        members = Forge::placeEffects(Forge::readEffects(kText, "test"), lamps);
    }
    std::optional<EffectDescription> read(std::size_t member, std::size_t cut = 0)
    {
        images.emplace_back(std::span(members[member].data).first(members[member].data.size() - cut));
        const System::UGroup* const root =
            System::UGroup::Relocate(images.back().bytes, members[member].name);
        return root ? EffectDescription::read(*root) : std::nullopt;
    }
    VEXAEmitter makeEmitter(const EffectDescription& effect, Vector3 place)
    {
        Matrix44 matrix;
        matrix.SetTranslation(place.x, place.y, place.z);
        return {*particles, effect.layer, effect.points, matrix};
    }

    std::unique_ptr<VEXAParticle> particles;
    std::vector<ArchiveSource> members;
    std::list<ObjectImage> images;
};

TEST_F(MatchEffects, ComeFromTextAsDescribed)
{
    ASSERT_EQ(members.size(), 3u);
    EXPECT_EQ(members[2].name, "fx_stadium_light.1.vxi");
    const auto lamp = read(2);
    ASSERT_TRUE(lamp);
    EXPECT_NEAR(lamp->place.matrix[3][0] * EffectPlace::kUnits, 40 * Forge::Ground::kMetre, 0.1);

    const auto torch = read(0);
    ASSERT_TRUE(torch);
    VEXAEmitter emitter = makeEmitter(*torch, {0, 0, -5000});
    emitter.step({{}, kAhead}, false);
    ASSERT_EQ(particles->GetCount(), 1u);
    const Particle& particle = particles->GetParticles()[0];
    const float halfDiagonal = particle.size / 2;
    EXPECT_NEAR(halfDiagonal * std::sqrt(2.0f), Forge::Ground::kMetre, 0.1) << "a square of one metre";
    EXPECT_NEAR(particle.growth, particle.size, 0.1);
    EXPECT_EQ(particle.birthColour, 0xC7FE7F00u);
    EXPECT_EQ(particle.deathColour, 0x000000FEu);
}

TEST_F(MatchEffects, DamagedTreesAreRefused)
{
    EXPECT_FALSE(read(0, 100));
    EffectLayer broken = {.frameCount = 99};
    std::memcpy(members[0].data.data() + members[0].data.size() - sizeof broken - 8, &broken, sizeof broken);
    EXPECT_FALSE(read(0));
}

// What starts close to the camera would cover the picture.
TEST_F(MatchEffects, ParticlesFadeNearTheCamera)
{
    for (const auto& [distance, alpha] : {std::pair(900.0f, 0), {1100.0f, 99}, {1300.0f, 199}})
    {
        particles->Clear();
        makeEmitter(*read(0), {0, 0, -distance}).step({{}, kAhead}, false);
        ASSERT_EQ(particles->GetCount(), 1u);
        EXPECT_EQ(int(particles->GetParticles()[0].birthColour >> 24), alpha) << distance;
    }
}

TEST(ScreenEffects, CompleteLinesAloneCount)
{
    ScreenEffects effects;
    RMSCREENFX_parseParameters("1 10 20 30 0.5 0.6 0.7 4\n"
                               "1 40 171 255 255 0 0 0 0 1\n"
                               "0 1 2 3\n",
                               effects);
    EXPECT_TRUE(effects.fogEnabled);
    EXPECT_EQ(effects.fog.blue, 30);
    EXPECT_TRUE(effects.grain.enabled);
    EXPECT_EQ(effects.grain.colours[0], 0x28ABFFFFu);
    EXPECT_EQ(effects.grain.blend, BlendMode::additive);
    EXPECT_TRUE(effects.skyFog.enabled);
    EXPECT_EQ(effects.skyFog.colours[1], 0x88404040u);
    EXPECT_EQ(effects.grainRepeat.u, 2.5f);
}

} // namespace
