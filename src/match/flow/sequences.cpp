#include "match/flow/sequences.h"

#include "match/flow/farewells.h"

#include <algorithm>

namespace
{

// --- the words that the table is written in

constexpr FlowStep kSuspendRecording{FLOW_stepSuspendRecording};
constexpr FlowStep kPostFlowEvent{FLOW_stepPostFlowEvent};
constexpr FlowStep kCompactHighlights{FLOW_stepCompactHighlights};
constexpr FlowStep kResetReplay{FLOW_stepResetReplay};
constexpr FlowStep kCaptureHighlight{FLOW_stepCaptureHighlight};
constexpr FlowStep kEndPresentation{FLOW_stepEndPresentation};
constexpr FlowStep kWaitForKick{FLOW_stepWaitForKick};
constexpr FlowStep kDefaultCamera{FLOW_stepDefaultCamera};
constexpr FlowStep kWaitCutScene{FLOW_stepWaitCutScene};
constexpr FlowStep kAfterCutScene{FLOW_stepAfterCutScene};
constexpr FlowStep kStandAll{FLOW_stepStandAll};
constexpr FlowStep kRestartPlay{FLOW_stepRestartPlay};
constexpr FlowStep kChooseSetPlay{FLOW_stepChooseSetPlay}, kFadeAfterChoice{FLOW_stepFadeAfterChoice};
constexpr FlowStep kClosePopup{FLOW_stepClosePopup};
constexpr FlowStep kResetPopups{FLOW_stepResetPopups};
constexpr FlowStep kHighlightReel{FLOW_stepHighlightReel};
constexpr FlowStep kInstantReplay{FLOW_stepInstantReplay};
constexpr FlowStep kReplayViewer{FLOW_stepReplayViewer};
constexpr FlowStep kPendingSubstitutions{FLOW_stepPendingSubstitutions};
constexpr FlowStep kNextFarewell{FLOW_stepNextFarewell};
constexpr FlowStep kFarewellCaption{FLOW_stepFarewellCaption};
constexpr FlowStep kEndFarewell{FLOW_stepEndFarewell};
constexpr FlowStep kShowScene{FLOW_stepShowScene, true}, kHideScene{FLOW_stepShowScene, false};
constexpr FlowStep kRestartCamera{FLOW_stepRestartCamera, int(ShotChange::cut)};
constexpr FlowStep kRepeatCutScene{FLOW_stepWaitCutScene, true};
constexpr FlowStep kReelBehindScreen{FLOW_stepHighlightReel, true};

constexpr FlowStep waitFor(int frames)
{
    return {FLOW_stepWait, frames};
}
constexpr FlowStep captureOpenPlayAfter(int frames)
{
    return {FLOW_stepCaptureOpenPlay, frames};
}
constexpr FlowStep transition(Transition kind)
{
    return {FLOW_stepTransition, int(kind)};
}
constexpr FlowStep playCutScene(CutSceneKind kind)
{
    return {FLOW_stepPlayCutScene, int(kind)};
}
constexpr FlowStep cameraShot(CameraShot shot, ShotChange change = ShotChange::cut)
{
    return {FLOW_stepCameraShot, int(shot), int(change)};
}
constexpr FlowStep restartCamera(ShotChange change)
{
    return {FLOW_stepRestartCamera, int(change)};
}
constexpr FlowStep showPopup(Popup popup)
{
    return {FLOW_stepShowPopup, int(popup)};
}
constexpr FlowStep showMatchScreen(MatchScreen screen)
{
    return {FLOW_stepShowMatchScreen, int(screen)};
}
constexpr FlowStep reactionShot(CloseUpSubject subject, int frames)
{
    return {FLOW_stepReactionShot, int(subject), frames};
}
constexpr FlowStep skippable(FlowStep step)
{
    step.passSkip = true;
    return step;
}

// A cut-scene starts at once, and nothing is recorded during it. Without this pause neither the spectators
// nor the replay would see how the foul ends.
constexpr FlowStep kSeeTheFall = waitFor(30);
// The same holds for a shoot-out's kick: the scene would hide the ball in the net, or how the keeper lands.
constexpr FlowStep kSeeTheKick = waitFor(45);

struct SequenceRow
{
    static constexpr int kMostSteps = 14;

    FlowSequence sequence;
    std::array<FlowStep, kMostSteps> steps{};
    std::size_t count;

    constexpr SequenceRow(FlowSequence name, std::initializer_list<FlowStep> list)
        : sequence(name), count(list.size())
    {
        std::ranges::copy(list, steps.begin());
    }
};

constexpr SequenceRow kSequenceTable[kSequences] = {
    {FlowSequence::spareIntermission, {waitFor(25), waitFor(5)}},
    {FlowSequence::intermission, {waitFor(25), waitFor(5)}},
    {FlowSequence::setUpRestartAgain,
     {waitFor(5), transition(Transition::fadeToBlack), kRestartCamera, kRestartPlay}},
    {FlowSequence::substitutionProtest,
     {kNextFarewell, playCutScene(CutSceneKind::substitutionProtest), waitFor(5),
      transition(Transition::wipe), kFarewellCaption, skippable(kWaitCutScene), kAfterCutScene, kEndFarewell,
      transition(Transition::fadeToBlack), kRestartCamera, kRestartPlay}},
    {FlowSequence::substitutionFarewell,
     {kNextFarewell, playCutScene(CutSceneKind::substitution), waitFor(5), transition(Transition::wipe),
      kFarewellCaption, skippable(kWaitCutScene), kAfterCutScene, kEndFarewell,
      transition(Transition::fadeToBlack), kRestartCamera, kRestartPlay}},
    {FlowSequence::pendingSubstitutions, {kPendingSubstitutions}},
    {FlowSequence::resumeAfterLineUps, {kEndPresentation}},
    {FlowSequence::kickOffAfterLineUps,
     {kShowScene, transition(Transition::fadeToBlack), waitFor(5), kEndPresentation, kRestartCamera,
      kResetReplay}},
    {FlowSequence::blankScreen, {waitFor(75), showMatchScreen(MatchScreen::blank)}},
    {FlowSequence::resumeAfterBlankScreen,
     {waitFor(50), transition(Transition::fadeToBlack), kEndPresentation}},
    {FlowSequence::beforeThrowIn, {waitFor(37), kSuspendRecording, kCompactHighlights}},
    {FlowSequence::throwInFar, {transition(Transition::wipe), kEndPresentation, kRestartCamera}},
    {FlowSequence::throwInNear, {transition(Transition::wipe), kEndPresentation, kRestartCamera}},
    {FlowSequence::goalKick,
     {waitFor(37), kCompactHighlights, transition(Transition::teamLogo), kEndPresentation, kRestartCamera}},
    {FlowSequence::corner,
     {kSuspendRecording, playCutScene(CutSceneKind::corner), waitFor(37), kCompactHighlights,
      transition(Transition::teamLogo), waitFor(5), skippable(kChooseSetPlay), kFadeAfterChoice,
      kAfterCutScene, kEndPresentation}},
    {FlowSequence::freeKickSetPlay,
     {kSuspendRecording, playCutScene(CutSceneKind::freeKick), transition(Transition::wipe),
      skippable(kChooseSetPlay), kFadeAfterChoice, kAfterCutScene, kEndPresentation, kRestartCamera}},
    {FlowSequence::practiceKickOff,
     {kSuspendRecording, transition(Transition::fadeToBlack), cameraShot(CameraShot::kickOff),
      kEndPresentation}},
    {FlowSequence::practiceCorner,
     {kSuspendRecording, waitFor(75), playCutScene(CutSceneKind::corner), transition(Transition::teamLogo),
      skippable(kChooseSetPlay), kFadeAfterChoice, kAfterCutScene, kEndPresentation}},
    {FlowSequence::practiceFreeKick,
     {kSuspendRecording, transition(Transition::fadeToBlack), kEndPresentation, kRestartCamera}},
    {FlowSequence::practiceSetPlay,
     {kSuspendRecording, playCutScene(CutSceneKind::freeKick), transition(Transition::wipe),
      skippable(kChooseSetPlay), kFadeAfterChoice, kAfterCutScene, kEndPresentation, kRestartCamera}},
    {FlowSequence::practiceRestart,
     {kSuspendRecording, transition(Transition::fadeToBlack), kEndPresentation, kRestartCamera}},
    {FlowSequence::practiceFoul,
     {kSuspendRecording, transition(Transition::fadeToBlack), kEndPresentation, kRestartCamera}},
    {FlowSequence::nearMissReaction,
     {waitFor(37), kSuspendRecording, kCaptureHighlight,
      skippable(reactionShot(CloseUpSubject::lastKicker, 75))}},
    {FlowSequence::nearMissReplay, {transition(Transition::fadeToReplay), skippable(kInstantReplay)}},
    {FlowSequence::afterNearMiss, {transition(Transition::teamLogo), kEndPresentation}},
    {FlowSequence::cornerAfterSave,
     {waitFor(50), kCaptureHighlight, transition(Transition::fadeToBlack), skippable(kInstantReplay),
      transition(Transition::teamLogo), playCutScene(CutSceneKind::corner), waitFor(5),
      skippable(kChooseSetPlay), kFadeAfterChoice, kAfterCutScene, kEndPresentation}},
    {FlowSequence::captureWoodwork, {captureOpenPlayAfter(25)}},
    {FlowSequence::captureHeader, {captureOpenPlayAfter(87)}},
    {FlowSequence::shootoutGoalScene,
     {kSeeTheKick, playCutScene(CutSceneKind::shootoutGoal), waitFor(5), skippable(kWaitCutScene),
      kAfterCutScene, transition(Transition::spiral), cameraShot(CameraShot::shootoutPenalty),
      kEndPresentation}},
    {FlowSequence::shootoutGoal,
     {waitFor(150), transition(Transition::teamLogo), cameraShot(CameraShot::shootoutPenalty),
      kEndPresentation}},
    {FlowSequence::shootoutMissScene,
     {kSeeTheKick, playCutScene(CutSceneKind::shootoutMiss), waitFor(5), skippable(kWaitCutScene),
      kAfterCutScene, transition(Transition::spiral), cameraShot(CameraShot::shootoutPenalty),
      kEndPresentation}},
    {FlowSequence::shootoutMiss,
     {waitFor(75), transition(Transition::teamLogo), cameraShot(CameraShot::shootoutPenalty),
      kEndPresentation}},
    {FlowSequence::tenseShootoutKick,
     {playCutScene(CutSceneKind::beforePenalty), waitFor(5), skippable(kWaitCutScene), kAfterCutScene,
      transition(Transition::teamLogo), cameraShot(CameraShot::shootoutPenalty), kEndPresentation}},
    {FlowSequence::cameraBack, {waitFor(37), kRestartCamera}},
    {FlowSequence::cameraBackLate, {waitFor(50), restartCamera(ShotChange::blendOrCut)}},
    {FlowSequence::cameraBackSoon, {waitFor(12), kRestartCamera}},
    {FlowSequence::cameraBackQuietly, {waitFor(37), restartCamera(ShotChange::quiet)}},
    {FlowSequence::cameraBlendBackLate, {waitFor(37), restartCamera(ShotChange::blend)}},
    {FlowSequence::cameraBackAtOnce, {kRestartCamera}},
    {FlowSequence::cameraBlendBack, {restartCamera(ShotChange::blend)}},
    {FlowSequence::cameraBackAfterShot, {kWaitForKick, waitFor(37), kRestartCamera}},
    {FlowSequence::cameraBackAfterKick, {kWaitForKick, waitFor(10), restartCamera(ShotChange::blendOrCut)}},
    {FlowSequence::cameraBackAfterContest, {waitFor(125), kDefaultCamera}},
    {FlowSequence::practiceGoal,
     {waitFor(75), transition(Transition::fadeToBlack), cameraShot(CameraShot::kickOff), kEndPresentation}},
    {FlowSequence::goalPopup, {waitFor(50), skippable(showPopup(Popup::goal))}},
    {FlowSequence::bigGoal,
     {waitFor(44), kCaptureHighlight, playCutScene(CutSceneKind::goalCelebration), waitFor(5),
      skippable(kWaitCutScene), kClosePopup}},
    {FlowSequence::bigGoalReplay,
     {transition(Transition::fadeToBlack), waitFor(2), kAfterCutScene, skippable(kInstantReplay),
      transition(Transition::spiral), cameraShot(CameraShot::kickOff), kEndPresentation}},
    {FlowSequence::normalGoal,
     {waitFor(50), kCaptureHighlight, skippable(reactionShot(CloseUpSubject::scorer, 75)), kClosePopup}},
    {FlowSequence::normalGoalReplay,
     {transition(Transition::fadeToBlack), skippable(kInstantReplay), transition(Transition::spiral),
      cameraShot(CameraShot::kickOff), kEndPresentation}},
    {FlowSequence::smallGoal,
     {waitFor(50), kCaptureHighlight, skippable(reactionShot(CloseUpSubject::scorer, 75)), kClosePopup}},
    {FlowSequence::smallGoalReplay,
     {transition(Transition::fadeToBlack), skippable(kInstantReplay), transition(Transition::spiral),
      cameraShot(CameraShot::kickOff), kEndPresentation}},
    {FlowSequence::goldenGoal,
     {waitFor(55), kCaptureHighlight, skippable(waitFor(120)), kClosePopup,
      transition(Transition::fadeToBlack), skippable(kInstantReplay), transition(Transition::squares),
      kRestartCamera, kEndPresentation}},
    {FlowSequence::seriousFoul,
     {kSeeTheFall, playCutScene(CutSceneKind::foul), transition(Transition::fadeToBlack),
      skippable(kWaitCutScene)}},
    {FlowSequence::seriousFoulReplay,
     {transition(Transition::fadeToBlack), kAfterCutScene, skippable(kInstantReplay),
      transition(Transition::teamLogo), kResetReplay}},
    {FlowSequence::booking,
     {kSeeTheFall, playCutScene(CutSceneKind::foul), transition(Transition::fadeToBlack),
      skippable(kWaitCutScene)}},
    {FlowSequence::bookingReplay,
     {transition(Transition::fadeToBlack), kAfterCutScene, skippable(kInstantReplay),
      transition(Transition::teamLogo)}},
    {FlowSequence::fouledPlayerCloseUp, {skippable(reactionShot(CloseUpSubject::fouledPlayer, 75))}},
    {FlowSequence::foulReplay,
     {waitFor(37), transition(Transition::fadeToBlack), skippable(kInstantReplay),
      transition(Transition::teamLogo)}},
    {FlowSequence::injury,
     {kSeeTheFall, kSuspendRecording, playCutScene(CutSceneKind::injury), transition(Transition::fadeToBlack),
      skippable(kWaitCutScene), kAfterCutScene, transition(Transition::teamLogo), kEndPresentation,
      kRestartCamera}},
    {FlowSequence::offside,
     {waitFor(50), transition(Transition::fadeToBlack), kCompactHighlights, skippable(kInstantReplay),
      transition(Transition::teamLogo), kEndPresentation, kRestartCamera, waitFor(37)}},
    {FlowSequence::walkOut,
     {kHideScene, kResetPopups, kPostFlowEvent, playCutScene(CutSceneKind::walkOut), kShowScene,
      transition(Transition::fadeFromBlack), skippable(showPopup(Popup::matchIntroduction)),
      skippable(kWaitCutScene), kResetPopups, transition(Transition::competitionLogo), waitFor(1),
      kAfterCutScene, cameraShot(CameraShot::kickOff), kEndPresentation}},
    {FlowSequence::practiceMenu, {skippable(waitFor(250)), showMatchScreen(MatchScreen::pause)}},
    {FlowSequence::practiceIntroduction,
     {kHideScene, kResetPopups, kPostFlowEvent, playCutScene(CutSceneKind::walkOut), kShowScene,
      kRepeatCutScene, kAfterCutScene}},
    {FlowSequence::extraTimeStart,
     {transition(Transition::fadeFromBlack), waitFor(2), kHideScene,
      playCutScene(CutSceneKind::beforeExtraTime), kShowScene, transition(Transition::fadeFromBlack),
      skippable(kWaitCutScene), kAfterCutScene, cameraShot(CameraShot::kickOff), kEndPresentation,
      transition(Transition::competitionLogo)}},
    {FlowSequence::scorePopup, {waitFor(50), showPopup(Popup::score)}},
    {FlowSequence::periodStart,
     {kPostFlowEvent, transition(Transition::competitionLogo), cameraShot(CameraShot::kickOff),
      kEndPresentation}},
    {FlowSequence::savedReplayStart, {transition(Transition::fadeFromBlack)}},
    {FlowSequence::cameraAfterKickOff, {waitFor(15), cameraShot(CameraShot::openPlay, ShotChange::blend)}},
    {FlowSequence::shootoutStart,
     {kHideScene, kResetPopups, kPostFlowEvent, kShowScene, transition(Transition::fadeFromBlack), kStandAll,
      cameraShot(CameraShot::orbit), showMatchScreen(MatchScreen::shootoutOrder),
      playCutScene(CutSceneKind::beforePenalty), transition(Transition::fadeFromBlack),
      skippable(kWaitCutScene), cameraShot(CameraShot::penalty), kEndPresentation,
      transition(Transition::competitionLogo)}},
    {FlowSequence::periodBreak,
     {playCutScene(CutSceneKind::periodEnd), waitFor(20), transition(Transition::squares),
      skippable(kWaitCutScene), transition(Transition::fadeToBlack), kAfterCutScene,
      cameraShot(CameraShot::orbit), showMatchScreen(MatchScreen::periodBreak)}},
    {FlowSequence::fullTime,
     {playCutScene(CutSceneKind::matchEnd), waitFor(25), transition(Transition::squares),
      showPopup(Popup::finalScore), skippable(kWaitCutScene), transition(Transition::fadeToBlack),
      kAfterCutScene, skippable(kHighlightReel), kStandAll, cameraShot(CameraShot::orbit),
      showMatchScreen(MatchScreen::fullTime)}},
    {FlowSequence::demoEnd,
     {playCutScene(CutSceneKind::periodEnd), waitFor(25), transition(Transition::squares),
      skippable(kWaitCutScene), transition(Transition::fadeToBlack), kAfterCutScene,
      skippable(kHighlightReel), kStandAll, cameraShot(CameraShot::orbit),
      showMatchScreen(MatchScreen::fullTime)}},
    {FlowSequence::abandoned,
     {playCutScene(CutSceneKind::matchEnd), showPopup(Popup::abandoned), skippable(kWaitCutScene),
      transition(Transition::squares), kAfterCutScene, skippable(kHighlightReel), kStandAll,
      cameraShot(CameraShot::orbit), showMatchScreen(MatchScreen::fullTime)}},
    {FlowSequence::drawChoice,
     {playCutScene(CutSceneKind::periodEnd), waitFor(25), transition(Transition::squares),
      skippable(kWaitCutScene), transition(Transition::fadeToBlack), kAfterCutScene,
      skippable(kHighlightReel), kStandAll, cameraShot(CameraShot::orbit),
      showMatchScreen(MatchScreen::draw)}},
    {FlowSequence::resumePlay, {kEndPresentation}},
    {FlowSequence::practicePause, {waitFor(75)}},
    {FlowSequence::fullTimeScreen, {showMatchScreen(MatchScreen::fullTime)}},
    {FlowSequence::highlightsBehindScreen, {kClosePopup, waitFor(20), skippable(kReelBehindScreen)}},
    {FlowSequence::closePopup, {kClosePopup}},
    {FlowSequence::highlightsAfterViewer, {waitFor(20), skippable(kReelBehindScreen)}},
    {FlowSequence::replayViewer, {kReplayViewer}},
    {FlowSequence::kickerCloseUp, {skippable(reactionShot(CloseUpSubject::lastKicker, 75))}},
    {FlowSequence::scorerCloseUp, {skippable(reactionShot(CloseUpSubject::scorer, 75))}},
};
static_assert(std::ranges::is_sorted(kSequenceTable, {}, &SequenceRow::sequence));

} // namespace

FlowSteps FLOW_getSequence(FlowSequence sequence)
{
    const SequenceRow& row = kSequenceTable[std::size_t(sequence)];
    return std::span(row.steps).first(row.count);
}

bool FLOW_isNeeded(FlowSequence sequence)
{
    static constexpr auto kNeededSteps = {
        FLOW_stepEndPresentation,      FLOW_stepRestartPlay,   FLOW_stepShowMatchScreen,
        FLOW_stepPendingSubstitutions, FLOW_stepReplayViewer,  FLOW_stepAfterCutScene,
        FLOW_stepCameraShot,           FLOW_stepRestartCamera, FLOW_stepDefaultCamera};
    return std::ranges::any_of(FLOW_getSequence(sequence), [](const FlowStep& step)
                               { return std::ranges::count(kNeededSteps, step.handler) > 0; });
}
