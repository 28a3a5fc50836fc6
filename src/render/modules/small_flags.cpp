/*
 * Places the supporters' flags in the scene set-up and makes them wave. A request at scene load
 * clears the old state and loads a text file; its callback parses the places, deals them out to
 * the two sides and rolls which flags are shown. The scene then calls init and render with one
 * flag as the argument. Flags of the same type and variant share a clock and a pose in s_flags, so
 * what one of them advances or animates holds for the others too.
 */
#include "render/modules/small_flags.h"

#include "file/loader.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "render/format/binding_table.h"
#include "render/format/text_lines.h"
#include "render/frame/configuration.h"
#include "render/frame/overlays.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/scene/level_of_detail.h"
#include "render/scene/model_light.h"
#include "render/scene/model_textures.h"
#include "render/scene/pose_buffers.h"
#include "render/scene/stadium_lighting.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

using Flag = SceneSmallFlags::Flag;
constexpr int kFlagTypes = 2, kWaveVariants = 3, kFlagBones = 14;

// All flags of one type and variant wave together, so that one pose serves them.
struct WaveClock
{
    float time = -1, applied = -1; // in frames of the animation; -1 before the first flag
    float speed = 0;               // frames of the animation in a step of the match
    int frame = 0;                 // of the match, up to which it has run
    std::array<Matrix44, kFlagBones> pose;
};

struct SmallFlags
{
    // The type that each flag was placed with, kept because nWhichFlag becomes 0 while a flag is
    // hidden. It is 0 where no flag was placed.
    std::array<std::int32_t, 2 * SceneSmallFlags::kFlagsOfSide> placedTypes{};
    std::bitset<2 * SceneSmallFlags::kFlagsOfSide> lit;
    std::array<std::array<WaveClock, kWaveVariants>, kFlagTypes> clocks;
    Random15 random; // apart from the match's
};
SmallFlags s_flags;

// The index comes from the address, so the flag must be the element of aFlag itself and not a
// copy.
std::size_t indexOfFlag(const Flag& flag)
{
    return std::size_t(&flag - gMatchSetup.smallFlags.aFlag);
}

WaveClock& clockOf(const Flag& flag)
{
    // A hidden flag has type 0, which the clamp turns into 1 so that the index stays in range. The
    // variant must have been chosen before.
    return s_flags.clocks[std::clamp(flag.nWhichFlag, 1, kFlagTypes) - 1][std::size_t(flag.variant)];
}

void placeFlag(const FlagLocation& location, std::array<int, 2>& counts)
{
    constexpr std::array<int, 2> kMostFlags = {15, 10};
    constexpr int kSmallerModels = 4; // of 16 flags
    // A place for either side goes to the side with fewer flags so far, and to the second one on a
    // tie: counts of 3 and 3 give side 1.
    const std::size_t side =
        location.side > 0 ? std::size_t(location.side - 1) : std::size_t(counts[0] >= counts[1]);
    // A place whose side is full is dropped.
    if (counts[side] == kMostFlags[side])
        return;
    Flag& flag =
        gMatchSetup.smallFlags.aFlag[side * SceneSmallFlags::kFlagsOfSide + std::size_t(counts[side]++)];
    flag = {.position = {location.position.x, location.position.y, location.position.z, 1},
            .reserved = {1, 1, 1, 1, 1},
            .nWhichFlag = s_flags.random.next() % 16 < kSmallerModels ? 2 : 1,
            .light = location.light};
}

// A share of the placed flags is shown, as the configuration says.
void rollShownFlags()
{
    // With the flags switched off the percentage is 0, and no roll from 0 to 99 is below it. With
    // 40, the rolls 0 to 39 show the flag.
    const int percentage = VAR_getint("RMCONFIG_DATA/SMALLFLAG_ENABLED")
                               ? VAR_getint("RMCONFIG_DATA/SMALLFLAG_ENABLED_PERCENTAGE")
                               : 0;
    for (Flag& flag : gMatchSetup.smallFlags.aFlag)
        flag.nWhichFlag =
            s_flags.random.next() % 100 < percentage ? s_flags.placedTypes[indexOfFlag(flag)] : 0;
}

void onLocationsLoaded(void* data, std::size_t size, System::AsynchLoader::Handle)
{
    if (!data)
        return;
    // The view refers to the loaded data, so parsing must be finished before the data is released.
    // The locations hold values of their own.
    const std::vector<FlagLocation> locations = RMFLAG_parseLocations({static_cast<const char*>(data), size});
    System::AsynchLoader::get().release(data);
    std::array<int, 2> counts{};
    for (const FlagLocation& location : locations)
        placeFlag(location, counts);
    // The types must be saved before the roll, which overwrites nWhichFlag.
    for (const Flag& flag : gMatchSetup.smallFlags.aFlag)
        s_flags.placedTypes[indexOfFlag(flag)] = flag.nWhichFlag;
    rollShownFlags();
}

void chooseCloth(SGR::ModelSet& set)
{
    constexpr TextureCode kDesigns[] = {SGRTEX_code("_fla"), SGRTEX_code("_flb"), SGRTEX_code("_flc")};
    for (const TextureCode code : kDesigns)
        if (const SGRTEX::TextureSet* const textures = SGSM_findTextureSetWith(set, code))
        {
            // Finding one design is enough to identify the texture set; the design to use is then
            // drawn from all three. If the set lacks it, the model keeps the texture it has.
            const TextureCode chosen = kDesigns[std::size_t(s_flags.random.next()) % std::size(kDesigns)];
            if (SGRTEX::Texture* const texture = SGRTEX_getTexture(*textures, chosen))
                SGR_setModelTexture(set, SGRTEX_code("xflc"), texture);
            return;
        }
}

void RMFLAG_init(SGR::ModelSet& set, void* argument)
{
    Flag& flag = *static_cast<Flag*>(argument);
    chooseCloth(set);
    // The variant is part of the clock's index, so it has to be drawn before clockOf is called.
    flag.variant = s_flags.random.next() % kWaveVariants;
    WaveClock& clock = clockOf(flag);
    SGR_setModelSetPose(set, clock.pose);

    flag.transform = {};
    // The division turns degrees into parts of a full turn: 90 becomes 0.25.
    MAT4_rotatex(flag.transform, flag.rotation.x / 360);
    MAT4_rotatey(flag.transform, flag.rotation.y / 360);
    MAT4_rotatez(flag.transform, flag.rotation.z / 360);
    MAT4_translate(flag.transform, {flag.position.x, flag.position.y, flag.position.z});
    SGR_selectAnimation(set, "");
    // Only the first flag of a clock picks the random start. Later ones find a time that is not
    // negative and join in.
    if (const int length = int(SGR_getAnimationValue(set)); clock.time < 0 && length > 0)
        clock.time = float(s_flags.random.next() % length);
    gMatchSetup.smallFlags.renderFlags = 1;
}

// In play nobody looks at the flags, so a slow machine may let them rest.
bool doFlagsWave()
{
    return MATCH_hooks.cutScenes.isPlaying() || VAR_getint("RMCONFIG_DATA/FLAG_ANIMATION_DURING_GAMEPLAY");
}

void advanceClock(WaveClock& clock, float length)
{
    const int frame = RM_chooseStates().newer.frame;
    // Each flag that shares the clock calls this, but after the first call for a match frame the
    // difference is 0, so the clock does not run faster with more flags.
    float step = float(frame - std::exchange(clock.frame, frame)) * clock.speed;
    // A step longer than the whole animation comes from a jump in time or from a clock that has
    // just started: at match frame 3000 and speed 0.3 it would be 900 frames. The clock then stays
    // where it is.
    if (std::fabs(step) > length)
        step = 0;
    clock.time += step;
    // The step is at most one length, so a single correction is enough. A step is negative when
    // the match frame goes back.
    if (clock.time > length)
        clock.time -= length;
    if (clock.time < 0)
        clock.time += length;
}

void RMFLAG_render(SGR::ModelSet& set, void* argument)
{
    Flag& flag = *static_cast<Flag*>(argument);
    WaveClock& clock = clockOf(flag);
    // A flag that was hidden gets its own model when it is shown again.
    SGR_setModelSetPose(set, clock.pose);
    if (SGR_getAnimationValue(set) == 0 && !SGR_selectAnimation(set, ""))
        return;
    const bool waves = doFlagsWave();
    // The pose is calculated only if the clock has moved since the last time, and flags sharing it
    // reuse the result. Flags at rest still need one pose, hence the test for a negative value.
    if ((waves || clock.applied < 0) && clock.time != clock.applied)
    {
        SGR_animateModelSet(set, clock.time);
        clock.applied = clock.time;
    }
    if (std::exchange(gMatchSetup.smallFlags.renderFlags, waves) != waves)
        SGR_print("Flagging change - renderFlags = %d\n", int(waves));
    // The clock runs on even while the flags rest.
    advanceClock(clock, SGR_getAnimationValue(set));

    const std::size_t index = indexOfFlag(flag);
    // The light is calculated once for each place in aFlag, at its first render;
    // RMFLAG_requestLocations clears the marks.
    if (s_flags.lit[index])
        return;
    s_flags.lit[index] = true;
    const Vector3 position = {flag.position.x, flag.position.y, flag.position.z};
    IrradianceBlock light = LIGHTS_applyToModel(gStadiumLighting, position);
    IRRAD_scaleBlock(light, flag.light, 0xFFFFFFFF);
    SGR_setModelLight(set, light, gStadiumLighting.irradianceScale);
}

const SceneModule kFlagModule({{"RMFLAG_init", RMFLAG_init}, {"RMFLAG_render", RMFLAG_render}});

} // namespace

std::vector<FlagLocation> RMFLAG_parseLocations(std::string_view text)
{
    // As many as placeFlag can take for both sides, 15 + 10.
    constexpr std::size_t kMostLocations = 25;
    constexpr float kFileUnit = 100, kDarkest = 0.15f;
    std::vector<FlagLocation> locations;
    TextLines lines(text);
    while (locations.size() < kMostLocations)
    {
        const std::optional<std::string> line = lines.next();
        if (!line)
            break;
        FlagLocation location;
        Vector3& at = location.position;
        float red = 1, green = 1, blue = 1;
        const int values = std::sscanf(line->c_str(), "%f %f %f %d %f %f %f", &at.x, &at.y, &at.z,
                                       &location.side, &red, &green, &blue);
        // Three numbers are a position alone, which leaves either side and full light. Seven add
        // the side and a colour. Blank or partly readable lines are skipped and do not count
        // towards the limit.
        if ((values != 3 && values != 7) || location.side < 0 || location.side > 2)
            continue;
        at *= kFileUnit;
        // The mean of the strongest and the weakest component: 0.8, 0.5 and 0.2 give (0.8 + 0.2) /
        // 2 = 0.5. Black gives 0.15.
        location.light =
            std::max((std::max({red, green, blue}) + std::min({red, green, blue})) / 2, kDarkest);
        locations.push_back(location);
    }
    return locations;
}

void RMFLAG_requestLocations(std::uint32_t seed)
{
    constexpr int kPriority = 10; // before the scene, whose models depend on it
    constexpr float kSlowest = 0.3f, kFaster = 0.26666668f;
    s_flags = {.random = {seed}};
    for (auto& clocks : s_flags.clocks)
        for (int variant = 0; WaveClock & clock : clocks)
            clock.speed = kSlowest + kFaster * float(variant++);
    for (Flag& flag : gMatchSetup.smallFlags.aFlag)
        flag = {};
    // If the listener runs before the places arrive, the placed types are still 0 and all flags
    // stay hidden.
    RMCONFIG_addListener(rollShownFlags);
    // In practice there are no spectators. Otherwise flags are also placed while none is shown, since the
    // quality may change during the match.
    if (!VAR_getint("PRACTICE_MODE"))
        System::AsynchLoader::get().requestFile(
            "SGSM", "sle" + std::to_string(gMatchSetup.stadium.nWhichStadium) + ".loc", kPriority, 0,
            onLocationsLoaded);
}
