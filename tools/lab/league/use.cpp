#include "lab/league/use.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/keeper/save_log.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/tasks/tasks.h"
#include "forge/text/words.h"
#include "match/core/actors.h"
#include "match/core/match.h"

namespace Lab
{
namespace
{

constexpr std::array<const char*, kTasks> kTaskNames = {"stoppageIdle",
                                                        "watchBall",
                                                        "runToPoint",
                                                        "restartPosition",
                                                        "openPlay",
                                                        "cpuOffsideRun",
                                                        "waitInjured",
                                                        "injuryStoppage",
                                                        "injuredDown",
                                                        "knockedDown",
                                                        "kickOff",
                                                        "kickOffPartner",
                                                        "throwIn",
                                                        "penaltyKick",
                                                        "shootoutKick",
                                                        "keeperAlert",
                                                        "keeperPrepare",
                                                        "keeperSave",
                                                        "keeperStepToTarget",
                                                        "keeperRecover",
                                                        "unused20",
                                                        "unused21",
                                                        "keeperWithBall",
                                                        "keeperCharge",
                                                        "keeperDistribute",
                                                        "keeperBackToAlert",
                                                        "keeperLeavePhase",
                                                        "restartWait",
                                                        "markingPosition",
                                                        "takePossession",
                                                        "tackleContact",
                                                        "unused31",
                                                        "attackingRun",
                                                        "stoppageGesture",
                                                        "runTackle",
                                                        "receiveBall",
                                                        "challengeHolder",
                                                        "genericJostle",
                                                        "testHarness",
                                                        "unused39",
                                                        "unused40",
                                                        "unused41",
                                                        "organicDefence",
                                                        "tackle",
                                                        "tacklerFall",
                                                        "consJostleTackle",
                                                        "tackleJostle",
                                                        "shield",
                                                        "jostleTest",
                                                        "supportRun",
                                                        "shortFreeKick",
                                                        "freeKickTaker",
                                                        "setPieceTaker",
                                                        "setPieceReceiver",
                                                        "setPiecePhase",
                                                        "setPieceStand",
                                                        "cornerStand",
                                                        "setPlayRun",
                                                        "randomPause"};
constexpr std::array<const char*, kOptionKinds> kOptionNames = {
    "shot", "groundPass", "throughBall", "lobPass", "dribble", "cross", "clearance"};
constexpr std::array<const char*, kDribbleKinds> kDribbleNames = {"plain", "sprint", "knock", "hold"};

// A move belongs to the first family with one of these beginnings of its name.
struct MoveFamily
{
    const char* name;
    const char* beginnings;
};
constexpr std::array<MoveFamily, kMoveFamilies> kFamilies = {{
    {"turnsWhileRunning", "JOG_TURN RUN_TURN"},
    {"turnsWithBall", "D_JOG_TURN D_RUN_TURN"},
    {"turnsInJostle", "D_JOSTLE_TURN"},
    {"ballsTakenAlong", "D_BOUNCE D_HIGH"},
    {"chippedShots", "J_CHIP_SHOT S_CHIP_SHOT"},
    {"shots", "S_SHOT_0 S_SHOT_4 S_SHOT_9 S_SHOT_1 J_SHOT R_SHOT J_NEAR J_FAR R_NEAR R_FAR"},
    {"overheadKicks", "S_SHOT_FOOTHH"},
    {"divingHeaders", "DIVE_HEADER"},
    {"passes", "S_PASS J_PASS R_PASS J_CAREFUL_PASS"},
    {"backHeels", "JOG_PASS_180"},
    {"lobs", "S_LOB J_LOB R_LOB J_CAREFUL_LOB"},
    {"shortLobs", "S_CHIP J_CHIP R_CHIP"},
    {"firstTimePasses", "spass jpass"},
    {"firstTimeShots", "sshot jshot"},
    {"headersInDuel", "duel 2PLAYER"},
    {"traps", "TRAP_STAND S_TRAP J_FOOT_TRAP strap jtrap"},
    {"feints", "FAKE_"},
    {"shielding", "SHIELD_"},
    {"standingTackles", "TABLE_TACKLE JOSTLE_CONS_BACKPEDAL JOSTLE_CONS_SWEEP"},
    {"tacklesInJostle", "JOSTLE_"},
    {"slidingTackles", "SLIDE"},
    {"strips", "STRIP"},
    {"blocks", "DEFEND_BLOCK"},
    {"missedTackles", "STUPID_TACKLE RECOVER_"},
    {"falls", "TACKLER_FALL HIT_ COLLIDE HT_FALL TRIPPED STUMBLE STAGGER FELLED"},
    {"gettingUp", "GETUP"},
    {"gestures", "JOY SCORER MISS_ CONCEDED LOST CLAIM PROTEST PULL_UP"},
    {"idles", "IDLE DEFAULT_IDLE"},
    {"kickOffs", "KICKOFF"},
    {"throwIns", "KI_THROW_IN THROW_IN"},
    {"shortFreeKicks", "SP_KICKOFF"},
    {"penalties", "PK_HARD PK_SOFT"},
    {"penaltySaves", "PK_"},
    {"freeKickShots", "SP_SHOT"},
    {"crossesOfSetPlays", "SP_CROSS SP_LAY_OFF"},
    {"walls", "SP_WALL"},
    {"finishesOfSetPlays", "SP_B_ B_HEAD"},
    {"pushesAndPulls", "B_ RUN_PUSHOFF"},
    {"runsOfSetPlays", "SP_"},
    {"catches", "KEEPER_CATCH"},
    {"parries", "KEEPER_PARRY KEEPER_DEFLECT"},
    {"beatenDives", "KEEPER_MISS KEEPER_NOCHANCE"},
    {"punches", "KEEPER_FREESAVEB KEEPER_FREESAVEC"},
    {"interceptions", "KEEPER_FREESAVE GOALIE_FREE KEEPER_STEP"},
    {"pickUps", "KEEPER_PICKUP"},
    {"distribution", "KEEPER_"},
}};

// Returns kMoveFamilies for a move that belongs to none, such as the officials'.
std::size_t familyOf(std::string_view move)
{
    static const auto beginnings = []
    {
        std::vector<std::pair<std::string, std::size_t>> all;
        for (std::size_t family = 0; family < kFamilies.size(); family++)
            for (const auto& word : Forge::splitWords(kFamilies[family].beginnings))
                all.emplace_back(word, family);
        return all;
    }();
    const auto found =
        std::ranges::find_if(beginnings, [&](const auto& entry) { return move.starts_with(entry.first); });
    return found == beginnings.end() ? kMoveFamilies : found->second;
}

// Returns the sequence that the player's body plays, or null while he runs or dribbles.
const Animation::Sequence* moveOf(const MatchPlayer& player)
{
    using Animation::NodeKind;
    const Animation::AnimNode& node = ACTOR_of(player).currentNode();
    const NodeKind kind = node.getKind();
    return kind == NodeKind::sequence || kind == NodeKind::setSequence || kind == NodeKind::speedBlend
               ? &static_cast<const Animation::ClipNode&>(node).getSequence()
               : nullptr;
}

bool isPlanWaiting(const MatchPlayer& player)
{
    const ReceivePlan* plan = AI_receivePlan(player);
    return plan && plan->kick.planned && !plan->kick.started;
}

} // namespace

const std::array<std::string, kUses>& useNames()
{
    static const auto names = []
    {
        std::array<std::string, kUses> all;
        auto next = all.begin();
        for (const char* name : kTaskNames)
            *next++ = std::string("task-") + name;
        for (const char* name : kOptionNames)
            *next++ = std::string("option-") + name;
        for (const char* name : kDribbleNames)
            *next++ = std::string("dribble-") + name;
        for (const MoveFamily& family : kFamilies)
            *next++ = std::string("moves-") + family.name;
        return all;
    }();
    return names;
}

// A save test that ran for this shot has left a plan for it.
void UseWatch::onShot(UseCounts& counts)
{
    for (const KeeperState& keeper : match().keepers)
        if (keeper.plan.plannedKick == match().ball.kickCount && GOALIE_lastLoggedShot() != LoggedShot::good)
        {
            counts.decidedSaves++;
            counts.savesWithoutMove += GOALIE_lastLoggedShot() == LoggedShot::upgraded;
        }
}

// A plan that ends has found no move, unless somebody else has touched the ball, he has been tackled, he
// would rather dribble now, or he has taken the ball along and plans anew.
void UseWatch::watchKickPlan(const MatchPlayer& player, Seen& seen, UseCounts& counts) const
{
    const bool awaited = std::exchange(seen.awaitsMove, isPlanWaiting(player));
    if (!awaited || seen.awaitsMove || match().state.playState != PlayState::open)
        return;
    const ReceivePlan* plan = AI_receivePlan(player);
    const bool found = plan && plan->kick.started;
    const bool prefersToDribble = match().decision.holder == player && !match().decision.lastWasKick;
    const bool runsOn = plan && AITASK_step<ReceiveStep>(player) == ReceiveStep::dribble;
    const bool isTackled = AITASK_isOutOfPlay(player.task);
    if (!found && (match().ball.kickCount != m_kickCount || isTackled || prefersToDribble || runsOn))
        return;
    counts.plannedKicks++;
    counts.kicksWithoutMove += !found;
}

void UseWatch::afterStep(UseCounts& counts)
{
    constexpr std::size_t kOptions = kTasks, kDribbles = kOptions + kOptionKinds,
                          kMoves = kDribbles + kDribbleKinds;
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
        {
            Seen& seen = m_seen[player.number()];
            if (std::exchange(seen.task, player->task) != player->task)
                counts.entries[std::size_t(player->task)]++;
            const Animation::Sequence* move = moveOf(*player);
            if (std::exchange(seen.move, move) != move && move)
                if (const std::size_t family = familyOf(move->name); family < kMoveFamilies)
                    counts.entries[kMoves + family]++;
            watchKickPlan(*player, seen, counts);
        }
    // After the last phase of a decision, its option has been carried out if a new one may begin.
    const CpuDecisionState& decision = match().decision;
    if (std::exchange(m_phase, decision.phase) == DecisionPhase::dribbles &&
        decision.phase == DecisionPhase::longBalls && decision.best.score > 0)
    {
        counts.entries[kOptions + std::size_t(decision.best.kind)]++;
        if (decision.best.kind == CpuOptionKind::OPTION_DRIBBLE)
            counts.entries[kDribbles + std::size_t(decision.best.dribble)]++;
    }
    m_kickCount = match().ball.kickCount;
}

} // namespace Lab
