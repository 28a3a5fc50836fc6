#include "lab/view/reference_shots.h"

#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/pitch/conditions.h"

namespace Lab
{

namespace
{

using ShotView = std::optional<FixedView>;

Vector3 mainCameraEye()
{
    return {match().pitch.halfWidth + 1900, 1200, 0};
}

ShotView broadcastView()
{
    return FixedView{mainCameraEye(), {}, 22, true};
}

ShotView boxView()
{
    return FixedView{mainCameraEye(), match().pitch.penaltySpots[1], 18, true};
}

ShotView bowlView()
{
    return FixedView{{match().pitch.halfWidth + 300, 700, match().pitch.halfLength + 200}, {0, 500, 0}, 70};
}

ShotView goalView()
{
    return FixedView{
        {150, 60, match().pitch.halfLength + 200}, match().pitch.penaltySpots[1] + Vector3{0, 60, 0}, 50};
}

ShotView standView()
{
    return FixedView{{0, 90, 0}, {-match().pitch.halfWidth - 900, 400, 0}, 30};
}

const MatchPlayer& fastestRunner()
{
    return *std::ranges::max_element(match().players, {}, PLAYER_getSpeed);
}

// From behind and a little to one side, to show name and number.
ShotView playerView()
{
    const MatchPlayer& runner = fastestRunner();
    const Vector3 waist = PLAYER_getPosition(runner) + Vector3{0, 52, 0};
    return FixedView{waist + MATCHMATH_fromHeading(PLAYER_getFacing(runner) + 0.42f, 300, 25), waist, 36};
}

ShotView faceView()
{
    const MatchPlayer& player = *std::ranges::min_element(match().players, {}, PLAYER_getSpeed);
    const Vector3 head =
        ACTOR_of(player).getBoneWorldPosition(Animation::kHeadBone).position + Vector3{0, 3, 0};
    return FixedView{head + MATCHMATH_fromHeading(PLAYER_getFacing(player) + 0.06f, 70, 2), head, 25};
}

} // namespace

const std::vector<ReferenceShot>& referenceShots()
{
    using enum LightCode;
    static const std::vector<ReferenceShot> s_shots = {
        {"broadcast", {sun, overcast, sunset, night, rain, nightRain}, broadcastView},
        {"game", {sun, night}, [] { return ShotView(); }},
        {"box", {sunset}, boxView},
        {"bowl", {night, sun}, bowlView},
        {"goal", {overcast}, goalView},
        {"player", {sun}, playerView},
        {"face", {sun}, faceView},
        {"stand", {sun}, standView}};
    return s_shots;
}

const ReferenceShot* findReferenceShot(std::string_view name)
{
    const auto found = std::ranges::find(referenceShots(), name, &ReferenceShot::name);
    return found == referenceShots().end() ? nullptr : &*found;
}

std::vector<std::string> settingsForLight(LightCode light, const std::vector<std::string>& more)
{
    constexpr Lighting kByCode[] = {Lighting::cloud, Lighting::sun,     Lighting::cloud,
                                    Lighting::night, Lighting::evening, Lighting::night};
    const bool rain = light == LightCode::rain || light == LightCode::nightRain;
    std::vector<std::string> settings = {"LIGHTING=" + std::to_string(int(kByCode[std::size_t(light)])),
                                         "OPTIONS/WEATHER=" + std::to_string(rain)};
    settings.insert(settings.end(), more.begin(), more.end());
    return settings;
}

} // namespace Lab
