/*
 * Loads a stadium's effect archive and place lists, sorts the effects into ten slots of jointly
 * drawn particles and steps them with match time. The files arrive through callbacks into
 * s_effects, the state shared by the functions here, and RMPARTICLES_init builds the page, the
 * slots and the emitters from it. The first rendering warms the slots up; after that the
 * background pass measures the step that both passes use, so it has to come first in a picture.
 * Splashes enter through the simulation's hook or, in a replay, from the ball's path.
 * RMPARTICLES_exit clears the whole state, so another init needs another load.
 */
#include "render/effects/match_particles.h"

#include "file/archive.h"
#include "file/loader.h"
#include "match/core/hooks.h"
#include "qvgl/shape/shape_file.h"
#include "render/effects/emitter.h"
#include "render/format/binding_table.h"
#include "render/format/text_lines.h"
#include "render/frame/projection.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/modules/random_tables.h"
#include "render/scene/match_setup.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/settings.h"

namespace
{

constexpr float kFramesOfSecond = 59.94f;
// At 59.94 steps a second this is about 0.83 seconds of emission.
constexpr int kWarmUpSteps = 50;
constexpr std::size_t kMostEmitters = 200; // in a slot

struct RMParticleEmitter
{
    VEXAEmitter emitter;
    // Steps in which it still emits; 0 is for ever. Below 0 its last particles die out, and it is deleted at
    // -1.
    int remaining;
};

// All particles of a slot are drawn together.
struct SlotDesign
{
    GpuCompare depthTest;
    QVGL::AlphaBlendMode blend;
    std::size_t capacity;
    bool inBackground, inForeground; // the passes; one that is in both is moved in the first only
    bool hiddenInOpenPlay;           // by the main camera, since it lies on the camera's side
    bool heldInOpenPlay;             // neither moved nor fed, though drawn
    bool warmUpOnly;                 // keeps the particles of the warm-up
    float alpha;
};
using enum GpuCompare;
using enum QVGL::AlphaBlendMode;
// The order matters: chooseSlot, kFlareSlot and kFlashSlot refer to the rows by index, and
// s_effects.slots runs parallel to them.
constexpr SlotDesign kSlots[] = {
    {always, add, 500, true, true, true, true, false, 0.35f},
    {always, add, 500, true, true, false, true, false, 0.35f},
    {lessOrEqual, add, 100, false, true, false, false, false, 0.35f},
    {lessOrEqual, add, 100, false, true, false, false, false, 0.35f},
    {always, blend, 300, false, true, false, false, false, 0.35f},
    {lessOrEqual, blend, 500, false, true, false, false, false, 0.35f},
    {always, add, 100, true, false, false, false, true, 0.35f},
    {lessOrEqual, add, 500, true, true, true, true, true, 1},
    {lessOrEqual, blend, 500, true, false, true, false, false, 0.35f},
    {lessOrEqual, blend, 500, true, false, true, false, false, 1},
};
constexpr std::size_t kFlareSlot = 8, kFlashSlot = 9;

// Emitters keep a reference to the particles of their slot. Members are destroyed in reverse
// order, so the emitters go first and that reference stays valid.
struct Slot
{
    VEXAParticle particles;
    // Held by pointer, so an emitter keeps its address when the vector grows. addRainLight relies
    // on this: it adds to the vector while it holds a reference to the lamp.
    std::vector<std::unique_ptr<RMParticleEmitter>> emitters;
};

struct NamedEffect
{
    std::string name;
    EffectDescription description;
};

struct StadiumEffects
{
    std::span<std::byte> archive; // the loader's; null while there is none
    // One group for each flash effect, filled in turn by readFlashPlaces and handed out by
    // addFlashes.
    std::array<std::vector<Vector3>, 3> flashes;
    std::vector<Vector3> flares; // up to three: white, red, blue

    QVGL::TAR* page = nullptr; // in the memory region, since draw records refer to it
    std::array<std::unique_ptr<Slot>, std::size(kSlots)> slots;
    std::vector<NamedEffect> splashes;
    std::optional<EffectDescription> rainLight;
    std::size_t flashGroups = 0; // in use
    // In frames of the match's clock; 0 also means that no picture has been shown yet.
    double lastFrame = 0;        // that the background pass has shown
    float step = 0;              // seconds from the last picture to this one
    int wholeSteps = 0;          // in which emitters emit in this picture
    // The fraction of a step, below 1, that measureStep carries over to the next picture.
    float pendingSteps = 0;
    bool warm = false;

    int ballFrame = 0;   // of the last step that was shown
    float ballClimb = 0; // of the ball in that step, in units
};
StadiumEffects s_effects;

bool contains(std::string_view name, std::string_view part)
{
    return name.find(part) != name.npos;
}

// Calls use(point, index) for each line of the text, with null for one that holds no point, until it returns
// false.
void forEachPlace(std::string_view text, const std::function<bool(const Vector3*, std::size_t)>& use)
{
    constexpr float kUnits = 100;
    TextLines lines(text);
    std::size_t index = 0;
    for (std::optional<std::string> line = lines.next(); line; line = lines.next())
    {
        Vector3 point;
        // The length is finite only if all three coordinates are, so this also turns away "nan"
        // and "inf", which sscanf accepts.
        const bool complete = std::sscanf(line->c_str(), "%f %f %f", &point.x, &point.y, &point.z) == 3 &&
                              std::isfinite(VEC3_length(point));
        // A line "1.5 0 -2" becomes the point 150, 0, -200.
        point = point * kUnits;
        if (!use(complete ? &point : nullptr, index++))
            return;
    }
}

void readFlashPlaces(std::string_view text)
{
    constexpr std::size_t kMostOfGroup = 200;
    forEachPlace(text,
                 [](const Vector3* point, std::size_t index)
                 {
                     // Lines are dealt out in turn: 0, 3 and 6 go to the first group, 1, 4 and 7
                     // to the second. A line without a point still uses up its turn, so the lines
                     // after it keep their groups.
                     std::vector<Vector3>& group = s_effects.flashes[index % s_effects.flashes.size()];
                     if (point)
                         group.push_back(*point);
                     // Reading ends for all groups as soon as the group of the current line is
                     // full.
                     return group.size() < kMostOfGroup;
                 });
}

void readFlarePlaces(std::string_view text)
{
    forEachPlace(text,
                 [](const Vector3* point, std::size_t)
                 {
                     if (point)
                         s_effects.flares.push_back(*point);
                     // Unlike with the flashes, a line without a point takes no number here: the
                     // next point moves up and gets its colour.
                     return s_effects.flares.size() < std::size(kFlareColours);
                 });
}

// The callback runs after this function has returned, hence the copy of `use` in it. `use` takes
// over the loaded bytes and has to see to their release; if loading fails it isn't called.
void requestStadiumFile(const char* format, const std::function<void(std::span<std::byte>)>& use)
{
    constexpr int kPriority = 10;
    std::array<char, 64> name;
    std::snprintf(name.data(), name.size(), format, gMatchSetup.stadium.nWhichStadium);
    System::AsynchLoader& loader = System::AsynchLoader::get();
    if (!loader.fileExists(name.data()))
        return PRINT_message("RMPARTICLES_load - there is no %s\n", name.data());
    loader.requestFile("Effects", name.data(), kPriority, 0,
                       [use](void* data, std::size_t size, System::AsynchLoader::Handle)
                       {
                           if (data)
                               use({static_cast<std::byte*>(data), size});
                       });
}

void requestPlaces(const char* format, void (*read)(std::string_view))
{
    requestStadiumFile(format,
                       [read](std::span<std::byte> file)
                       {
                           read({reinterpret_cast<const char*>(file.data()), file.size()});
                           // The points have been copied into s_effects by now, so the text can
                           // go. The archive, in contrast, is kept until RMPARTICLES_exit.
                           System::AsynchLoader::get().release(file.data());
                       });
}

// A flash goes by its name, whatever its type. Lamps go by the side of the pitch: those at x > 0
// get slot 0, which is hidden in open play, the others slot 1. The remaining types go by the
// table, so type 2 gets slot 4, and a type beyond its end gets slot 0.
std::size_t chooseSlot(const EffectDescription& effect, float x, std::string_view name)
{
    constexpr std::size_t kByType[] = {0, 2, 4, 5, 6, 7, kFlareSlot, kFlashSlot};
    if (contains(name, kFlashEffect))
        return kFlashSlot;
    const auto type = std::size_t(effect.layer.type);
    if (type == std::size_t(EffectType::lamp))
        return x > 0 ? 0 : 1;
    return type < std::size(kByType) ? kByType[type] : 0;
}

// Returns null if the slot is full.
VEXAEmitter* addEmitter(std::size_t number, EffectLayer layer, std::vector<Vector3> points,
                        const Matrix44& matrix)
{
    Slot& slot = *s_effects.slots[number];
    if (slot.emitters.size() >= kMostEmitters)
        return nullptr;
    // The layer is a copy, so the description keeps its own alpha and can be used again, as every
    // ball splash does.
    EFFECT_scaleAlpha(layer, kSlots[number].alpha);
    slot.emitters.push_back(std::make_unique<RMParticleEmitter>(
        VEXAEmitter(slot.particles, layer, std::move(points), matrix), int(layer.duration)));
    return &slot.emitters.back()->emitter;
}

// The angles are converted from radians to turns. The translation comes last, so that the
// rotations don't swing the place around the origin.
Matrix44 turnedBy(const std::array<float, 3>& radians, Vector3 place)
{
    Matrix44 matrix;
    MAT4_rotatex(matrix, radians[0] * kTurnsPerRadian);
    MAT4_rotatey(matrix, radians[1] * kTurnsPerRadian);
    MAT4_rotatez(matrix, radians[2] * kTurnsPerRadian);
    MAT4_translate(matrix, place);
    return matrix;
}

void addFlashes(const EffectDescription& effect)
{
    // Each flash effect takes the next group of places; once the three are used up, further ones
    // are dropped.
    if (s_effects.flashGroups == s_effects.flashes.size())
        return;
    constexpr std::uint32_t kWhite = 0xFFFFFF;
    const std::vector<Vector3>& points = s_effects.flashes[s_effects.flashGroups++];
    EffectLayer layer = effect.layer;
    EFFECT_scaleLengths(layer, kFlashEnlargement);
    // Flashes go on for the whole match, whatever duration the file gives.
    layer.duration = 0;
    for (EffectLayer::ColourKey& key : layer.keys)
        key.colour |= kWhite;
    // Several points are already places in the world, so the matrix stays at the origin. A single
    // point stands where the matrix does, so there the matrix has to carry the place.
    addEmitter(kFlashSlot, layer, points,
               turnedBy(effect.place.angles, points.size() == 1 ? points[0] : Vector3{}));
}

void addFlare(const EffectDescription& effect, std::string_view name)
{
    // The name up to its first dot picks the colour and with it the place of the same number. An
    // unknown name counts as the first colour; a flare without a place is left out.
    const auto colour = std::ranges::find(kFlareColours, name.substr(0, name.find('.')));
    const auto number = colour == std::end(kFlareColours) ? 0 : std::size_t(colour - kFlareColours);
    if (!contains(name, kFlareGlowEffect) && number < s_effects.flares.size())
        addEmitter(kFlareSlot, effect.layer, {{}}, turnedBy(effect.place.angles, s_effects.flares[number]));
}

// The rain that shines in a floodlight drifts from it towards the pitch.
void addRainLight(std::size_t slot, const VEXAEmitter& lamp, const Matrix44& matrix)
{
    constexpr float kTowardsPitch = 700, kDown = 1000, kFurtherDown = 800, kSideways = 300; // units/s²
    constexpr float kAlpha = 0.5f, kLeastGrowth = 0.5f, kGrowthRange = 0.75f;
    EffectLayer layer = s_effects.rainLight->layer;
    layer.acceleration = {RM_nextUnitRandom() * (lamp.position().x > 0 ? -kTowardsPitch : kTowardsPitch),
                          -kDown - RM_nextUnitRandom() * kFurtherDown, RM_nextSignedRandom() * kSideways};
    if (VEXAEmitter* const rain = addEmitter(slot, layer, {{}}, matrix))
    {
        EFFECT_scaleAlpha(rain->layer, kAlpha);
        // A random 0.4 gives a factor of 0.75 * 0.4 + 0.5 = 0.8, so neighbouring lamps don't look
        // the same.
        rain->layer.endSize *= kGrowthRange * RM_nextUnitRandom() + kLeastGrowth;
    }
}

void addAmbientEffect(const EffectDescription& effect, std::string_view name)
{
    constexpr float kAlpha = 0.5f, kAlphaInRain = 0.06f;
    if (effect.layer.flags & EffectLayer::kBurst)
        return;
    const bool fromCrowd = name.starts_with(kFlareEffect) || name.starts_with(kFlashEffect);
    if (fromCrowd && VAR_getint("PRACTICE_MODE")) // in practice there are no spectators
        return;
    if (name.starts_with(kFlareEffect))
        return addFlare(effect, name);
    if (name.starts_with(kFlashEffect))
        return addFlashes(effect);
    Matrix44 matrix = effect.place.matrix;
    // Only the translation is scaled to units; the fourth element of the row must stay as it is.
    for (float& coordinate : std::span(matrix[3], 3))
        coordinate *= EffectPlace::kUnits;
    // The side is judged by the first point in the world, so a description needs at least one
    // point.
    const std::size_t slot = chooseSlot(effect, matrix[3][0] + effect.points[0].x, name);
    VEXAEmitter* const emitter = addEmitter(slot, effect.layer, effect.points, matrix);
    if (!emitter)
        return;
    const bool isLamp = contains(name, kLampEffect);
    // This comes on top of the slot's alpha. In a slot with 0.35 a lamp ends at 0.35 * 0.5 = 0.175
    // in dry weather and at 0.35 * 0.06 = 0.021 in rain, where addRainLight adds further light.
    if (isLamp || contains(name, kHazeEffect))
        EFFECT_scaleAlpha(emitter->layer, isLamp && s_effects.rainLight ? kAlphaInRain : kAlpha);
    if (isLamp && s_effects.rainLight)
        addRainLight(slot, *emitter, matrix);
}

std::vector<NamedEffect> readEffects(std::span<std::byte> archive, const Archive& directory)
{
    std::vector<NamedEffect> effects;
    for (std::uint32_t i = 0; i < directory.count(); ++i)
    {
        const ArchiveMember member = directory.member(i);
        const std::string name(member.name);
        if (!name.starts_with("fx_") || !name.ends_with(kEffectEnding))
            continue;
        const System::UGroup* const root =
            System::UGroup::Relocate(archive.subspan(member.offset, member.size), name);
        if (const auto effect = root ? EffectDescription::read(*root) : std::nullopt)
            effects.push_back({name, *effect});
        else if (root)
            PRINT_message("RMPARTICLES_init - %s holds no complete effect\n", name.c_str());
    }
    return effects;
}

// Makes the texture from the first shape of the page file. Any failure on the way leaves the page
// null, which RMPARTICLES_render takes as "no effects".
bool createPage(std::span<std::byte> archive, const Archive& directory)
{
    const std::optional<std::uint32_t> index = directory.find(kEffectPage);
    if (!index)
        return false;
    const ArchiveMember member = directory.member(*index);
    ShapeFile* const file = SHAPE_openFile(archive.subspan(member.offset, member.size), member.name);
    SHAPE* const shape = file ? SHAPE_getEntry(*file, 0) : nullptr;
    s_effects.page = shape ? MEM_new<QVGL::TAR>("Effects::Particle page", 0) : nullptr;
    if (s_effects.page)
        s_effects.page->CreateFromShape(*shape);
    return s_effects.page;
}

// Needs the page, which becomes the slot's texture. Depth is tested as the design says but not
// written, so particles don't cut holes into those drawn after them.
std::unique_ptr<Slot> createSlot(const SlotDesign& design)
{
    auto slot = std::make_unique<Slot>();
    if (!slot->particles.Create(design.capacity))
        return nullptr;
    QVGL::GeoPrimState state;
    state.SetTransparencyMethod(QVGL::Transparency::alpha);
    state.SetDepthTestMethod(design.depthTest);
    state.SetAlphaBlendMode(design.blend);
    state.SetAlphaTestEnable(true);
    state.SetAlphaCompareValue(1);
    state.SetZWritesEnable(false);
    slot->particles.SetState(state);
    slot->particles.SetTexture(*s_effects.page);
    return slot;
}

void stepEmitters(Slot& slot, const EffectView& view, bool inView)
{
    constexpr int kAfterlife = 200;
    for (const auto& entry : slot.emitters)
    {
        int& remaining = entry->remaining;
        // With a duration of 3 the count runs 3, 2, 1 and emits three times, then jumps to -200.
        // From there it climbs by one a step without emitting, and 199 steps later the emitter is
        // deleted.
        if (remaining >= 0)
            entry->emitter.step(view, inView);
        if (remaining == 1)
            remaining = -kAfterlife;
        else if (remaining != 0)
            remaining += remaining > 1 ? -1 : 1;
    }
    std::erase_if(slot.emitters,
                  [&](const std::unique_ptr<RMParticleEmitter>& entry)
                  {
                      // Particles may outlast their emitter, so they have to let go of it before
                      // it is destroyed.
                      if (entry->remaining == -1)
                          slot.particles.Disown(&entry->emitter);
                      return entry->remaining == -1;
                  });
}

EffectView currentView()
{
    const Matrix44& view = SGR_getViewMatrix();
    // In view space what lies ahead has a negative z, so the direction is the negated third
    // column.
    return {gMatchSetup.camera.position, {-view[0][2], -view[1][2], -view[2][2]}};
}

bool isOpenPlayShot()
{
    return gPicture.shot == CameraShot::openPlay;
}

// Fills the air before the first picture.
void warmUp()
{
    const EffectView view = currentView();
    // Slots marked warmUpOnly get all the particles they will ever show here, as rendering doesn't
    // move them. It waits for the first picture because emission depends on the camera.
    for (int step = 0; step < kWarmUpSteps; ++step)
        for (const auto& slot : s_effects.slots)
        {
            slot->particles.Update(1 / kFramesOfSecond);
            stepEmitters(*slot, view, !isOpenPlayShot());
        }
    s_effects.warm = true;
}

void measureStep()
{
    constexpr float kLongestStep = 0.1f;
    const double frame = RM_getShownFrame();
    // The first picture and a clock that runs backwards give 0. The frame is stored even then, so
    // effects go on from the new time at once.
    const double elapsed = s_effects.lastFrame > 0 ? std::max(frame - s_effects.lastFrame, 0.0) : 0;
    s_effects.lastFrame = frame;
    s_effects.step = std::min(float(elapsed) / kFramesOfSecond, kLongestStep);
    // Steps of 2.6 frames each emit 2 times and carry 0.6, then emit 3 times and carry 0.2. After
    // a long jump the cap leaves just under 6 frames.
    s_effects.pendingSteps += s_effects.step * kFramesOfSecond;
    s_effects.wholeSteps = int(s_effects.pendingSteps);
    s_effects.pendingSteps -= float(s_effects.wholeSteps);
}

void moveSlot(Slot& slot)
{
    const EffectView view = currentView();
    // Particles move by the exact time, emitters in whole steps. Motion therefore stays smooth at
    // any picture rate, while the emission rate stays the same.
    slot.particles.Update(s_effects.step);
    for (int step = 0; step < s_effects.wholeSteps; ++step)
        stepEmitters(slot, view, !isOpenPlayShot());
}

// Live, the simulation tells of every bounce. In a replay the ball has bounced where its fall has turned into
// a climb since the last picture.
void splashInReplay()
{
    constexpr float kLeastFall = 0.5f; // units a step; a rolling ball doesn't splash
    constexpr int kMostSteps = 4;      // between two pictures
    const StatePair states = RM_chooseStates();
    // The frame is exchanged in live play too, so that a replay starts with a fresh one. Steps are
    // negative when it runs backwards.
    const int steps = states.newer.frame - std::exchange(s_effects.ballFrame, states.newer.frame);
    if (steps == 0)
        return;
    const Vector3 ball = states.older.ballPosition;
    const float climb = states.newer.ballPosition.y - ball.y,
                before = std::exchange(s_effects.ballClimb, climb);
    // A climb of -3 followed by one of 2 is a bounce. Jumps and backward play make no splash, but
    // their climb is still remembered for the next comparison.
    if (gPicture.replay && steps > 0 && steps <= kMostSteps && before < -kLeastFall && climb > 0)
        RMPARTICLES_ballSplash({ball.x, 0, ball.z});
}

// The scene calls it once the stands are drawn, and the screen effects draw the foreground.
const SceneModule kParticleModule({{"RMPARTICLES_render", [](SGR::ModelSet&, void*)
                                    { RMPARTICLES_render(ParticlePass::background); }}});

} // namespace

void RMPARTICLES_load()
{
    requestPlaces("flr%02d.loc", readFlarePlaces);
    requestPlaces("fls%02d.loc", readFlashPlaces);
    requestStadiumFile("fx%02d.big", [](std::span<std::byte> file) { s_effects.archive = file; });
}

void RMPARTICLES_init()
{
    const auto directory = s_effects.archive.empty()
                               ? std::nullopt
                               : Archive::open(s_effects.archive, "the stadium's particle effects");
    // An existing page means that the effects are running, so a second call does nothing. The page
    // has to precede the slots, which take it as their texture.
    if (!directory || s_effects.page || !createPage(s_effects.archive, *directory))
        return;
    MATCH_hooks.ballSplash = RMPARTICLES_ballSplash;
    RM_fillRandomTables();
    std::ranges::transform(kSlots, s_effects.slots.begin(), createSlot);
    if (!std::ranges::all_of(s_effects.slots, [](const auto& slot) { return bool(slot); }))
        return RMPARTICLES_exit();

    std::vector<NamedEffect> effects = readEffects(s_effects.archive, *directory);
    const auto rainLight = std::ranges::find(effects, kRainLightEffect, &NamedEffect::name);
    if (rainLight != effects.end())
    {
        if (gMatchSetup.isRaining)
        {
            s_effects.rainLight = rainLight->description;
            EFFECT_scaleLengths(s_effects.rainLight->layer, kRainLightEnlargement);
            EFFECT_scaleAlpha(s_effects.rainLight->layer, 0.5f);
        }
        effects.erase(rainLight);
    }
    for (const NamedEffect& effect : effects)
        if (std::ranges::count(kSplashEffects, effect.name))
            s_effects.splashes.push_back(effect);
        else
            addAmbientEffect(effect.description, effect.name);
}

void RMPARTICLES_exit()
{
    s_effects.slots = {};
    MEM_delete(s_effects.page);
    if (!s_effects.archive.empty())
        System::AsynchLoader::get().release(s_effects.archive.data());
    s_effects = {};
}

void RMPARTICLES_ballSplash(Vector3 position)
{
    constexpr std::array<float, 3> kAngles = {0, 1, 0};
    // Bounces before the first picture haven't been seen, so they make no splash.
    if (!gMatchSetup.isRaining || !s_effects.warm)
        return;
    for (const auto& [name, effect] : s_effects.splashes)
        addEmitter(chooseSlot(effect, position.x + effect.points[0].x, name), effect.layer, effect.points,
                   turnedBy(kAngles, position));
}

void RMPARTICLES_render(ParticlePass pass)
{
    if (!s_effects.page || VAR_getint("RMPARTICLES_DISABLED"))
        return;
    if (!s_effects.warm)
        warmUp();
    const bool isBackground = pass == ParticlePass::background, isOpenPlay = isOpenPlayShot();
    if (isBackground)
    {
        measureStep();
        splashInReplay();
    }
    SGR_setScreenSpace(false);
    for (std::size_t i = 0; i < std::size(kSlots); ++i)
    {
        const SlotDesign& design = kSlots[i];
        Slot& slot = *s_effects.slots[i];
        if (!(isBackground ? design.inBackground : design.inForeground) ||
            (isOpenPlay && design.hiddenInOpenPlay))
            continue;
        const bool isMoved = isBackground || !design.inBackground;
        if (isMoved && !design.warmUpOnly && !(isOpenPlay && design.heldInOpenPlay))
            moveSlot(slot);
        slot.particles.Draw();
    }
}

std::vector<Particle> RMPARTICLES_getParticles()
{
    std::vector<Particle> all;
    for (const auto& slot : s_effects.slots)
        if (slot)
            std::ranges::copy(slot->particles.GetParticles(), std::back_inserter(all));
    return all;
}
