// What each shot looks like in each style: the modes of the four stages and the library entries they use.

#include "pres/camera/shots.h"

#include "pres/camera/stages.h"

namespace
{

using Subject = SubjectMode;
using Placement = PlacementMode;

constexpr TargetChoice kFree{CameraTargetMode::subject}, kBox{CameraTargetMode::lazyBox},
    kOnPitch{CameraTargetMode::clamped, 48};
constexpr TransitionChoice kChase{TransitionMode::chase}, kDirect{TransitionMode::direct},
    kFollowAim{TransitionMode::followAim};
constexpr std::string_view kThrowInEntry = "Throwin Near";
constexpr TransitionChoice kDemoSmoothing{TransitionMode::smooth, 5};
constexpr TransitionChoice kOnToOpenPlay{TransitionMode::holdThenCut, 5, int(CameraShot::openPlay)};

// What a style sets for itself. Where it has no value, the generic shot is used.
struct StyleShots
{
    Placement placement = Placement::mirrorByPossession;
    std::string_view entryA, entryB; // for open play, far throw-ins and replays
    std::string_view throwIn;        // replaces entry B at a far throw-in
    std::optional<ShotRecipe> kickOff, walk;
};

constexpr ShotRecipe sweep(std::string_view start, std::string_view end, int tenths,
                           Placement placement = Placement::timedFadeByPossession)
{
    return {Subject::centreSpot, kFree, placement, start, end, kChase, tenths};
}
constexpr ShotRecipe walk(std::string_view entry, std::string_view waypoint = {},
                          Placement placement = Placement::mirrorByPossession)
{
    return {Subject::ball, kBox, placement, entry, {}, kChase, 0, waypoint};
}

// In the order of CameraStyle.
constexpr StyleShots kStyleShots[] = {
    {.entryA = "Player Pos"},
    {.entryA = "Broadcast Pos",
     .throwIn = "Broad Throw",
     .kickOff = sweep("Kickoff Broad Start", "Kickoff Broad End", 80),
     .walk = walk("Walk Cam Broad", "Mid Walk Cam Broad")},
    {.placement = Placement::fadeByPossession,
     .entryA = "End to End Pos",
     .entryB = "End to End Neg",
     .kickOff = sweep("Kickoff End Start", "Kickoff End End", 40, Placement::timedFade),
     .walk = walk("Walk Cam End", "Mid Walk Cam End", Placement::entry)},
    {Placement::fadeByPossession, "SexyCam Pos", "SexyCam Neg"},
    {.entryA = "Panoramic Pos"},
    {.entryA = "Action Pos",
     .kickOff = sweep("Kickoff Action Start", "Kickoff Action End", 40),
     .walk = walk("Walk Cam Action")},
    {.placement = Placement::fadeByPossession,
     .entryA = "End Dynamic Pos",
     .entryB = "End Dynamic Neg",
     .kickOff = ShotRecipe{Subject::centreSpot, kFree, Placement::entry, "Kickoff End", {}, kOnToOpenPlay},
     .walk = walk("Walk Cam End")},
    {.entryA = "Sideline Pos",
     .throwIn = "Side Throw",
     .kickOff = sweep("Kickoff Side Start", "Kickoff Side End", 40),
     .walk = walk("Walk Cam Side", "Mid Walk Cam Side")},
    {.entryA = "Tele Pos",
     .throwIn = "Tele Throw",
     .kickOff = sweep("Kickoff Tele Start", "Kickoff Tele End", 40),
     .walk = walk("Walk Cam Tele", "Mid Walk Cam Tele")},
    {.entryA = "Tower Pos", .throwIn = "Focus Throw"},
    {Placement::zones, "Demo Main"},
    {Placement::userOrbit},
};
static_assert(std::size(kStyleShots) == kCameraStyles);

std::optional<ShotRecipe> CAMERA_buildGeneric(CameraShot shot)
{
    using enum CameraShot;
    const auto goalKick = [](std::string_view high, std::string_view low)
    { return ShotRecipe{Subject::takerAndBall, kFree, Placement::timedFade, high, low, kChase, 25}; };
    const auto corner = [](Subject subject, std::string_view entry) {
        return ShotRecipe{subject, kFree, Placement::mirrorByHalf, entry};
    };
    const auto penaltyShot = [](std::string_view first, std::string_view last, int tenths)
    {
        return ShotRecipe{
            Subject::penaltySpotAtBall, kBox, Placement::timedFadeByHalf, first, last, kChase, tenths};
    };
    switch (shot)
    {
    case openPlayFromTower:
        return {{Subject::holderOrBall, kBox, Placement::mirrorByPossession, "Tower Pos"}};
    case throwInNear:
        return {{Subject::aimPoint, kFree, Placement::throwIn, kThrowInEntry}};
    case goalKickLeftNear:
        return goalKick("Goalkick Left High Near", "Goalkick Left Low Near");
    case goalKickRightNear:
        return goalKick("Goalkick Right High Near", "Goalkick Right Low Near");
    case goalKickLeftFar:
        return goalKick("Goalkick Left High Far", "Goalkick Left Low Far");
    case goalKickRightFar:
        return goalKick("Goalkick Right High Far", "Goalkick Right Low Far");
    case cornerNear:
        return corner(Subject::cornerAtBall, "Corner Near Start");
    case cornerFar:
        return corner(Subject::cornerAtBall, "Corner Far Start");
    case cornerNearEnd:
        return corner(Subject::chosenPlayer, "Corner Near End");
    case cornerFarEnd:
        return corner(Subject::chosenPlayer, "Corner Far End");
    case cornerNearGoal:
        return corner(Subject::chosenPlayer, "Corner Near Goal");
    case cornerFarGoal:
        return corner(Subject::chosenPlayer, "Corner Far Goal");
    case freeKickRight:
    case freeKickLeft:
        return {{Subject::takerAndBall, kFree, Placement::byTakersFoot, "Freekick Kick Right",
                 "Freekick Kick Left"}};
    case shortFreeKickRight:
    case shortFreeKickLeft:
        return {{Subject::ball, kFree, Placement::byTakersFoot, "Freekick Lob Right", "Freekick Lob Left",
                 kFollowAim}};
    case freeKickToReceiver:
        return {{Subject::takerAndBall, kBox, Placement::mirrorByTaker, "Freekick", {}, kFollowAim}};
    case penalty:
        return penaltyShot("Penalty High", "Penalty Low", 25);
    case shootoutPenalty:
        return penaltyShot("Penalty", "Penalty Zoom", 120);
    case closeUp:
        return {{.placement = Placement::closeUp}};
    case closeUpOnTrack:
        return {{.placement = Placement::closeUpOnTrack}};
    case cutScene:
        return {{.placement = Placement::sceneTrack, .transition = {TransitionMode::wobble}}};
    case orbit:
        return {{.placement = Placement::demoOrbit, .transition = kDirect}};
    case kickOff:
        return {{Subject::centreSpot, kFree, Placement::entry, "Kickoff", {}, kOnToOpenPlay}};
    case hold:
        return {{.placement = Placement::hold, .transition = kDirect}};
    case matchFacts:
        return {{.placement = Placement::entry, .entryA = "MatchFacts", .transition = kDirect}};
    case replayFocus:
        return {{Subject::director, kOnPitch, Placement::mirrorByPossession, "Focus float"}};
    case CameraShot::walk:
        return ::walk("Walk Cam", "Mid Walk Cam");
    default:
        return {};
    }
}

// Returns the style's own view of play, following that subject.
ShotRecipe playInStyle(CameraStyle style, Subject subject)
{
    const StyleShots& shots = kStyleShots[std::size_t(style)];
    ShotRecipe recipe{subject, kBox, shots.placement, shots.entryA, shots.entryB};
    if (style == CameraStyle::userOrbit || subject == Subject::director)
        recipe.target = kOnPitch;
    if (style == CameraStyle::demo)
        recipe.transition = kDemoSmoothing;
    return recipe;
}

ShotRecipe farThrowIn(CameraStyle style)
{
    ShotRecipe recipe = playInStyle(style, Subject::aimPoint);
    if (style == CameraStyle::action)
        recipe.entryA = "Action Throw";
    else if (const std::string_view entry = kStyleShots[std::size_t(style)].throwIn; !entry.empty())
        recipe.entryB = entry;
    return recipe;
}

CameraOverride stagesOf(const ShotRecipe& recipe)
{
    const auto find = [](std::string_view name)
    { return name.empty() ? kNoPresEntry : PRES_findEntry(name); };
    return {SubjectChoice{recipe.subject}, recipe.target,
            PlacementChoice{recipe.placement, find(recipe.entryA), find(recipe.entryB)}, recipe.transition};
}

} // namespace

std::optional<ShotRecipe> CAMERA_findRecipe(CameraStyle style, CameraShot shot)
{
    const StyleShots& own = kStyleShots[std::size_t(style)];
    const bool fromEnd = style == CameraStyle::endToEnd || style == CameraStyle::endDynamic;
    if (shot == CameraShot::openPlay)
        return playInStyle(style, style == CameraStyle::demo ? Subject::ball : Subject::holderOrBall);
    if (fromEnd && (shot == CameraShot::throwInNear || shot == CameraShot::throwInFar))
        return {{Subject::aimPoint, kFree, Placement::throwInEitherSide, kThrowInEntry}};
    if (shot == CameraShot::throwInFar)
        return farThrowIn(style);
    if (shot == CameraShot::replayFocus && style != CameraStyle::demo)
        return playInStyle(style, Subject::director);
    if (shot == CameraShot::kickOff && own.kickOff)
        return own.kickOff;
    if (shot == CameraShot::walk && own.walk)
        return own.walk;
    return CAMERA_buildGeneric(shot);
}

void CAMERA_buildShot(CameraShot shot, ShotChange how)
{
    constexpr int kFadeDelay = 5;
    CameraOverride stages;
    if (shot == CameraShot::custom)
        stages = g_camera.custom;
    else if (const std::optional<ShotRecipe> recipe = CAMERA_findRecipe(g_camera.style, shot))
    {
        stages = stagesOf(*recipe);
        if (recipe->fadeTime)
        {
            g_camera.param(CameraParam::fadeDelay) = kFadeDelay;
            g_camera.param(CameraParam::fadeTime) = recipe->fadeTime;
        }
        if (!recipe->waypoint.empty())
            g_camera.param(CameraParam::waypointEntry) = PRES_findEntry(recipe->waypoint);
    }
    if (stages.subject)
        CAMERA_setSubject(*stages.subject);
    if (stages.target)
        CAMERA_setTarget(*stages.target);
    if (stages.placement)
        CAMERA_setPlacement(*stages.placement, how);
    if (stages.transition)
        CAMERA_setTransition(*stages.transition, how);
}
