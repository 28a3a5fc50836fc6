#include "match/flow/sequences.h"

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
constexpr FlowStep kChooseSetPlay{FLOW_stepChooseSetPlay};
constexpr FlowStep kClosePopup{FLOW_stepClosePopup};
constexpr FlowStep kResetPopups{FLOW_stepResetPopups};
constexpr FlowStep kHighlightReel{FLOW_stepHighlightReel};
constexpr FlowStep kInstantReplay{FLOW_stepInstantReplay};
constexpr FlowStep kReplayViewer{FLOW_stepReplayViewer};
constexpr FlowStep kPendingSubstitutions{FLOW_stepPendingSubstitutions};
constexpr FlowStep kShowScene{FLOW_stepShowScene, true}, kHideScene{FLOW_stepShowScene, false};
constexpr FlowStep kRestartCamera{FLOW_stepRestartCamera, int(ShotChange::cut)};
constexpr FlowStep kRepeatCutScene{FLOW_stepWaitCutScene, true};
constexpr FlowStep kReelBehindScreen{FLOW_stepHighlightReel, true};

constexpr FlowStep waitFor(int frames)
{
    return {FLOW_stepWait, frames};
}
constexpr FlowStep transition(Transition kind)
{
    return {FLOW_stepTransition, int(kind)};
}
constexpr FlowStep playCutScene(CutSceneKind kind)
{
    return {FLOW_stepPlayCutScene, int(kind)};
}
constexpr FlowStep cameraShot(CameraShot shot)
{
    return {FLOW_stepCameraShot, int(shot)};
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

struct SequenceRow
{
    static constexpr int kMostSteps = 14;

    Sequence sequence;
    std::array<FlowStep, kMostSteps> steps{};
    std::size_t count;

    constexpr SequenceRow(Sequence name, std::initializer_list<FlowStep> list)
        : sequence(name), count(list.size())
    {
        std::ranges::copy(list, steps.begin());
    }
};

constexpr SequenceRow kSequenceTable[kSequences] = {
    {Sequence::spareIntermission, {waitFor(25), waitFor(5)}},
    {Sequence::intermission, {waitFor(25), waitFor(5)}},
    {Sequence::setUpRestartAgain,
     {waitFor(5), transition(Transition::fadeToBlack), kRestartCamera, kRestartPlay}},
    {Sequence::substitutionProtest,
     {playCutScene(CutSceneKind::substitutionProtest), waitFor(5), transition(Transition::wipe),
      skippable(kWaitCutScene), kAfterCutScene, transition(Transition::fadeToBlack), kRestartCamera,
      kRestartPlay}},
    {Sequence::substitutionFarewell,
     {playCutScene(CutSceneKind::substitution), waitFor(5), transition(Transition::wipe),
      skippable(kWaitCutScene), kAfterCutScene, transition(Transition::fadeToBlack), kRestartCamera,
      kRestartPlay}},
    {Sequence::pendingSubstitutions, {kPendingSubstitutions}},
    {Sequence::resumeAfterLineUps, {kEndPresentation}},
    {Sequence::kickOffAfterLineUps,
     {kShowScene, transition(Transition::fadeToBlack), waitFor(5), kEndPresentation, kRestartCamera,
      kResetReplay}},
    {Sequence::blankScreen, {waitFor(75), showMatchScreen(MatchScreen::blank)}},
    {Sequence::resumeAfterBlankScreen, {waitFor(50), transition(Transition::fadeToBlack), kEndPresentation}},
    {Sequence::beforeThrowIn, {waitFor(37), kSuspendRecording, kCompactHighlights}},
    {Sequence::throwInFar, {transition(Transition::wipe), kEndPresentation, kRestartCamera}},
    {Sequence::throwInNear, {transition(Transition::wipe), kEndPresentation, kRestartCamera}},
    {Sequence::goalKick,
     {waitFor(37), kCompactHighlights, transition(Transition::teamLogo), kEndPresentation, kRestartCamera}},
    {Sequence::corner,
     {kSuspendRecording, playCutScene(CutSceneKind::corner), waitFor(37), kCompactHighlights,
      transition(Transition::teamLogo), waitFor(5), skippable(kChooseSetPlay),
      transition(Transition::fadeToBlack), kAfterCutScene, kEndPresentation}},
    {Sequence::freeKickSetPlay,
     {kSuspendRecording, playCutScene(CutSceneKind::freeKick), transition(Transition::wipe),
      skippable(kChooseSetPlay), transition(Transition::fadeToBlack), kAfterCutScene, kEndPresentation,
      kRestartCamera}},
    {Sequence::practiceKickOff,
     {kSuspendRecording, transition(Transition::fadeToBlack), cameraShot(CameraShot::kickOff),
      kEndPresentation}},
    {Sequence::practiceCorner,
     {kSuspendRecording, waitFor(75), playCutScene(CutSceneKind::corner), transition(Transition::teamLogo),
      skippable(kChooseSetPlay), transition(Transition::fadeToBlack), kAfterCutScene, kEndPresentation}},
    {Sequence::practiceFreeKick,
     {kSuspendRecording, transition(Transition::fadeToBlack), kEndPresentation, kRestartCamera}},
    {Sequence::practiceSetPlay,
     {kSuspendRecording, playCutScene(CutSceneKind::freeKick), transition(Transition::wipe),
      skippable(kChooseSetPlay), transition(Transition::fadeToBlack), kAfterCutScene, kEndPresentation,
      kRestartCamera}},
    {Sequence::practiceRestart,
     {kSuspendRecording, transition(Transition::fadeToBlack), kEndPresentation, kRestartCamera}},
    {Sequence::practiceFoul,
     {kSuspendRecording, transition(Transition::fadeToBlack), kEndPresentation, kRestartCamera}},
    {Sequence::nearMissReaction,
     {waitFor(37), kSuspendRecording, kCaptureHighlight,
      skippable(reactionShot(CloseUpSubject::lastKicker, 75))}},
    {Sequence::nearMissReplay, {transition(Transition::fadeToReplay), skippable(kInstantReplay)}},
    {Sequence::afterNearMiss, {transition(Transition::teamLogo), kEndPresentation}},
    {Sequence::cornerAfterSave,
     {waitFor(50), kCaptureHighlight, transition(Transition::fadeToBlack), skippable(kInstantReplay),
      transition(Transition::teamLogo), kEndPresentation}},
    {Sequence::captureWoodwork, {waitFor(25), kCaptureHighlight}},
    {Sequence::captureHeader, {waitFor(87), kCaptureHighlight}},
    {Sequence::shootoutGoalScene,
     {playCutScene(CutSceneKind::shootoutGoal), waitFor(5), skippable(kWaitCutScene), kAfterCutScene,
      transition(Transition::spiral), cameraShot(CameraShot::shootoutPenalty), kEndPresentation}},
    {Sequence::shootoutGoal,
     {waitFor(150), transition(Transition::teamLogo), cameraShot(CameraShot::shootoutPenalty),
      kEndPresentation}},
    {Sequence::shootoutMissScene,
     {playCutScene(CutSceneKind::shootoutMiss), waitFor(5), skippable(kWaitCutScene), kAfterCutScene,
      transition(Transition::spiral), cameraShot(CameraShot::shootoutPenalty), kEndPresentation}},
    {Sequence::shootoutMiss,
     {waitFor(75), transition(Transition::teamLogo), cameraShot(CameraShot::shootoutPenalty),
      kEndPresentation}},
    {Sequence::tenseShootoutKick,
     {playCutScene(CutSceneKind::beforePenalty), waitFor(5), skippable(kWaitCutScene), kAfterCutScene,
      transition(Transition::teamLogo), cameraShot(CameraShot::shootoutPenalty), kEndPresentation}},
    {Sequence::cameraBack, {waitFor(37), kRestartCamera}},
    {Sequence::cameraBackLate, {waitFor(50), kRestartCamera}},
    {Sequence::cameraBackSoon, {waitFor(12), kRestartCamera}},
    {Sequence::cameraBackQuietly, {waitFor(37), restartCamera(ShotChange::quiet)}},
    {Sequence::cameraBlendBackLate, {waitFor(37), restartCamera(ShotChange::blend)}},
    {Sequence::cameraBackAtOnce, {kRestartCamera}},
    {Sequence::cameraBlendBack, {restartCamera(ShotChange::blend)}},
    {Sequence::cameraBackAfterShot, {kWaitForKick, waitFor(37), kRestartCamera}},
    {Sequence::cameraBackAfterKick, {kWaitForKick, waitFor(10), kRestartCamera}},
    {Sequence::cameraBackAfterContest, {waitFor(125), kDefaultCamera}},
    {Sequence::practiceGoal,
     {waitFor(75), transition(Transition::fadeToBlack), cameraShot(CameraShot::kickOff), kEndPresentation}},
    {Sequence::goalPopup, {waitFor(50), skippable(showPopup(Popup::goal))}},
    {Sequence::bigGoal,
     {waitFor(44), kCaptureHighlight, playCutScene(CutSceneKind::goalCelebration), waitFor(5),
      skippable(kWaitCutScene), kClosePopup}},
    {Sequence::bigGoalReplay,
     {transition(Transition::fadeToBlack), waitFor(2), kAfterCutScene, skippable(kInstantReplay),
      transition(Transition::spiral), cameraShot(CameraShot::kickOff), kEndPresentation}},
    {Sequence::normalGoal,
     {waitFor(50), kCaptureHighlight, skippable(reactionShot(CloseUpSubject::scorer, 75)), kClosePopup}},
    {Sequence::normalGoalReplay,
     {transition(Transition::fadeToBlack), skippable(kInstantReplay), transition(Transition::spiral),
      cameraShot(CameraShot::kickOff), kEndPresentation}},
    {Sequence::smallGoal,
     {waitFor(50), kCaptureHighlight, skippable(reactionShot(CloseUpSubject::scorer, 75)), kClosePopup}},
    {Sequence::smallGoalReplay,
     {transition(Transition::fadeToBlack), skippable(kInstantReplay), transition(Transition::spiral),
      cameraShot(CameraShot::kickOff), kEndPresentation}},
    {Sequence::goldenGoal,
     {waitFor(55), kClosePopup, kCaptureHighlight, transition(Transition::fadeToBlack),
      skippable(kInstantReplay), transition(Transition::squares), kRestartCamera, kEndPresentation}},
    {Sequence::seriousFoul,
     {playCutScene(CutSceneKind::foul), transition(Transition::fadeToBlack), skippable(kWaitCutScene)}},
    {Sequence::seriousFoulReplay,
     {transition(Transition::fadeToBlack), kAfterCutScene, skippable(kInstantReplay),
      transition(Transition::teamLogo), kResetReplay}},
    {Sequence::booking,
     {playCutScene(CutSceneKind::foul), transition(Transition::fadeToBlack), skippable(kWaitCutScene)}},
    {Sequence::bookingReplay,
     {transition(Transition::fadeToBlack), kAfterCutScene, skippable(kInstantReplay),
      transition(Transition::teamLogo)}},
    {Sequence::fouledPlayerCloseUp, {skippable(reactionShot(CloseUpSubject::fouledPlayer, 75))}},
    {Sequence::foulReplay,
     {waitFor(37), transition(Transition::fadeToBlack), skippable(kInstantReplay),
      transition(Transition::teamLogo)}},
    {Sequence::injury,
     {kSuspendRecording, playCutScene(CutSceneKind::injury), transition(Transition::fadeToBlack),
      skippable(kWaitCutScene), kAfterCutScene, transition(Transition::teamLogo), kEndPresentation,
      kRestartCamera}},
    {Sequence::offside,
     {waitFor(50), transition(Transition::fadeToBlack), kCompactHighlights, skippable(kInstantReplay),
      transition(Transition::teamLogo), kEndPresentation, kRestartCamera, waitFor(37)}},
    {Sequence::walkOut,
     {kHideScene, kResetPopups, kPostFlowEvent, playCutScene(CutSceneKind::walkOut), kShowScene,
      transition(Transition::fadeFromBlack), skippable(showPopup(Popup::matchIntroduction)),
      skippable(kWaitCutScene), kResetPopups, transition(Transition::competitionLogo), waitFor(1),
      kAfterCutScene, cameraShot(CameraShot::kickOff), kEndPresentation}},
    {Sequence::practiceMenu, {skippable(waitFor(250)), showMatchScreen(MatchScreen::pause)}},
    {Sequence::practiceIntroduction,
     {kHideScene, kResetPopups, kPostFlowEvent, playCutScene(CutSceneKind::walkOut), kShowScene,
      kRepeatCutScene, kAfterCutScene}},
    {Sequence::extraTimeStart,
     {transition(Transition::fadeFromBlack), waitFor(2), kHideScene,
      playCutScene(CutSceneKind::beforeExtraTime), kShowScene, transition(Transition::fadeFromBlack),
      skippable(kWaitCutScene), kAfterCutScene, cameraShot(CameraShot::kickOff), kEndPresentation,
      transition(Transition::competitionLogo)}},
    {Sequence::scorePopup, {waitFor(50), showPopup(Popup::score)}},
    {Sequence::periodStart,
     {kPostFlowEvent, transition(Transition::competitionLogo), cameraShot(CameraShot::kickOff),
      kEndPresentation}},
    {Sequence::savedReplayStart, {transition(Transition::fadeFromBlack)}},
    {Sequence::cameraAfterKickOff, {waitFor(15), cameraShot(CameraShot::openPlay)}},
    {Sequence::shootoutStart,
     {kHideScene, kResetPopups, kPostFlowEvent, kShowScene, transition(Transition::fadeFromBlack), kStandAll,
      cameraShot(CameraShot::orbit), showMatchScreen(MatchScreen::shootoutOrder),
      playCutScene(CutSceneKind::beforePenalty), transition(Transition::fadeFromBlack),
      skippable(kWaitCutScene), cameraShot(CameraShot::penalty), kEndPresentation,
      transition(Transition::competitionLogo)}},
    {Sequence::periodBreak,
     {playCutScene(CutSceneKind::periodEnd), waitFor(20), transition(Transition::squares),
      skippable(kWaitCutScene), transition(Transition::fadeToBlack), kAfterCutScene,
      cameraShot(CameraShot::orbit), showMatchScreen(MatchScreen::periodBreak)}},
    {Sequence::fullTime,
     {playCutScene(CutSceneKind::matchEnd), waitFor(25), transition(Transition::squares),
      showPopup(Popup::finalScore), skippable(kWaitCutScene), transition(Transition::fadeToBlack),
      kAfterCutScene, skippable(kHighlightReel), kStandAll, cameraShot(CameraShot::orbit),
      showMatchScreen(MatchScreen::fullTime)}},
    {Sequence::demoEnd,
     {playCutScene(CutSceneKind::periodEnd), waitFor(25), transition(Transition::squares),
      skippable(kWaitCutScene), transition(Transition::fadeToBlack), kAfterCutScene,
      skippable(kHighlightReel), kStandAll, cameraShot(CameraShot::orbit),
      showMatchScreen(MatchScreen::fullTime)}},
    {Sequence::abandoned,
     {playCutScene(CutSceneKind::matchEnd), showPopup(Popup::abandoned), skippable(kWaitCutScene),
      transition(Transition::squares), kAfterCutScene, skippable(kHighlightReel), kStandAll,
      cameraShot(CameraShot::orbit), showMatchScreen(MatchScreen::fullTime)}},
    {Sequence::drawChoice,
     {playCutScene(CutSceneKind::periodEnd), waitFor(25), transition(Transition::squares),
      skippable(kWaitCutScene), transition(Transition::fadeToBlack), kAfterCutScene,
      skippable(kHighlightReel), kStandAll, cameraShot(CameraShot::orbit),
      showMatchScreen(MatchScreen::draw)}},
    {Sequence::resumePlay, {kEndPresentation}},
    {Sequence::practicePause, {waitFor(75)}},
    {Sequence::fullTimeScreen, {showMatchScreen(MatchScreen::fullTime)}},
    {Sequence::highlightsBehindScreen, {kClosePopup, waitFor(20), skippable(kReelBehindScreen)}},
    {Sequence::closePopup, {kClosePopup}},
    {Sequence::highlightsAfterViewer, {waitFor(20), skippable(kHighlightReel)}},
    {Sequence::replayViewer, {kReplayViewer}},
    {Sequence::kickerCloseUp, {skippable(reactionShot(CloseUpSubject::lastKicker, 75))}},
    {Sequence::scorerCloseUp, {skippable(reactionShot(CloseUpSubject::scorer, 75))}},
};
static_assert(std::ranges::is_sorted(kSequenceTable, {}, &SequenceRow::sequence));

} // namespace

FlowSequence FLOW_getSequence(Sequence sequence)
{
    const SequenceRow& row = kSequenceTable[std::size_t(sequence)];
    return std::span(row.steps).first(row.count);
}
