#include "ai/player/tackle/lunge_search.h"

#include "ai/player/receive/reception.h"
#include "ai/player/tackle/duel_moves.h"
#include "match/ball/predict.h"

namespace
{

struct LungeContact
{
    int frame;
    float angle, reach;
};

struct LungeMove
{
    const Animation::Sequence* sequence = nullptr;
    std::vector<LungeContact> contacts; // the earliest first
};

LungeMove g_sweepLunge, g_backpedalLunge, g_pokeLunge;

LungeMove indexLunge(std::string_view name)
{
    LungeMove move{Animation::ANIM_findSequence(name)};
    if (move.sequence)
        for (const Animation::SequenceEvent& event : move.sequence->events)
            if (event.kind == Animation::EventKind::ballContact && event.frame > 0)
                move.contacts.push_back({event.frame, event.contact.angle, float(event.contact.distance)});
    std::ranges::stable_sort(move.contacts, {}, &LungeContact::frame);
    return move;
}

bool isBackpedalling(const MatchPlayer& player)
{
    constexpr float kLeastSpeed = 2;
    const Animation::VORNActor& actor = ACTOR_of(player);
    return actor.getSpeed() > kLeastSpeed &&
           MATCHMATH_absWrapTurn(actor.getNodeFacing() - actor.getFacing()) > 0.375f;
}

std::optional<Lunge> fitLunge(const MatchPlayer& player, const LungeMove& move, const LungeContact& contact,
                              bool mirrored, float slideSpeed)
{
    constexpr float kLargestTurn = 1.0f / 6;
    const PlaneDifference way =
        PLANE_difference(BALL_predictPosition(contact.frame, Extend::yes), PLAYER_getPosition(player));
    const float shortfall = way.length - contact.reach;
    if (std::fabs(shortfall) >= slideSpeed * float(contact.frame))
        return {};
    const float bearing = MATH_atan2(way.dx, way.dz);
    const float facing = MATCHMATH_wrapTurn(bearing - (mirrored ? -contact.angle : contact.angle));
    if (MATCHMATH_absWrapTurn(facing - PLAYER_getFacing(player)) >= kLargestTurn)
        return {};
    return Lunge{move.sequence, mirrored, contact.frame, facing, MATCHMATH_fromHeading(bearing, shortfall)};
}

} // namespace

void LUNGE_indexMoves()
{
    g_sweepLunge = indexLunge("JOSTLE_CONS_SWEEP_LEFT_JOG");
    g_backpedalLunge = indexLunge("JOSTLE_CONS_BACKPEDAL_FWD_JOG");
    g_pokeLunge = indexLunge("STUPID_TACKLE_MISS");
}

std::optional<Lunge> LUNGE_find(const MatchPlayer& player, float slideSpeed, LungeChoice choice)
{
    const std::optional<ExpectedReception> touch = AI_pendingReception();
    const int framesToTouch = touch ? touch->arrivalFrame - DUEL_now() : -1;
    const bool backwards = isBackpedalling(player);
    std::optional<Lunge> found;
    for (const LungeMove* move :
         {backwards ? nullptr : &g_sweepLunge, backwards ? &g_backpedalLunge : &g_pokeLunge})
        for (const bool mirrored : {false, true})
            for (const LungeContact& contact :
                 move ? std::span(move->contacts) : std::span<const LungeContact>())
            {
                const bool mustBeatTouch = found || choice == LungeChoice::beforeTouch;
                if ((mustBeatTouch && contact.frame > framesToTouch) ||
                    (found && contact.frame >= found->contactFrame))
                    break;
                if (const std::optional<Lunge> lunge = fitLunge(player, *move, contact, mirrored, slideSpeed))
                    found = lunge;
                if (found && choice != LungeChoice::firstOrSooner)
                    return found;
            }
    return found;
}

const Animation::Sequence* LUNGE_missMove(const MatchPlayer& player)
{
    return (isBackpedalling(player) ? g_backpedalLunge : g_pokeLunge).sequence;
}
