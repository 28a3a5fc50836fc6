/*
 * Decides which rehearsed play a corner or free kick uses, and which texts are offered for it. The
 * ball's place gives a situation, and situation and slot pick a play from kSituations, either by
 * the table's default or by a person's stored choice. SETPIECE_choosePlay turns the result into a
 * play from the library, with a fallback if that play is not there. The texts go through the same
 * selection, so changes to the tables affect both.
 */
#include "ai/player/set_piece/play_choice.h"

#include "ai/player/set_piece/set_pieces.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/pitch/zones.h"
#include "match/rules/restart_spot.h"
#include "match/rules/state.h"

namespace
{

constexpr SetPlayCode cornerPlay(int number)
{
    return {SetPlayKind::corner, number};
}
constexpr SetPlayCode directPlay(int number)
{
    return {SetPlayKind::directFreeKick, number};
}
constexpr SetPlayCode indirectPlay(int number)
{
    return {SetPlayKind::indirectFreeKick, number};
}
// The fallback for free kicks when no situation applies or the chosen play cannot be loaded.
constexpr SetPlayCode kPlainShot = directPlay(3);
constexpr int kOtherCornerSituation = 7, kFirstMirroredSituation = 4;

// The defaults are positions in plays, not play numbers. In the corner row, slot 3 holds 6 and so
// means the seventh play.
struct SetPlaySituation
{
    std::array<int, 4> defaults; // the choice of each slot
    std::array<SetPlayCode, 10> plays;
};

constexpr SetPlaySituation kCornerSituation = {{2, 0, 1, 6},
                                               {cornerPlay(0), cornerPlay(1), cornerPlay(2), cornerPlay(3),
                                                cornerPlay(4), cornerPlay(5), cornerPlay(6), cornerPlay(7),
                                                cornerPlay(8), cornerPlay(9)}};

// The indirect plays come in two families of three, which begin at these numbers.
constexpr SetPlaySituation freeKickSituation(int family, int otherFamily, SetPlayCode ninth,
                                             SetPlayCode tenth)
{
    // With family 4 and other family 0, the slots 0 to 3 give the indirect plays 2, 1 and 4 and
    // then direct play 0. With the families swapped they give 6, 5, 0 and the same direct play.
    return {{5, 4, 0, 7},
            {indirectPlay(family), indirectPlay(family + 1), indirectPlay(family + 2),
             indirectPlay(otherFamily), indirectPlay(otherFamily + 1), indirectPlay(otherFamily + 2),
             indirectPlay(8), directPlay(0), ninth, tenth}};
}

// Indexed by situation: the first and last rows are the corners, and the families swap from row 4
// on, where the mirrored situations begin.
constexpr std::array<SetPlaySituation, kSetPlaySituations> kSituations = {
    kCornerSituation,
    freeKickSituation(4, 0, indirectPlay(3), indirectPlay(7)),
    freeKickSituation(4, 0, directPlay(1), directPlay(2)),
    freeKickSituation(4, 0, directPlay(1), directPlay(2)),
    freeKickSituation(0, 4, directPlay(1), directPlay(2)),
    freeKickSituation(0, 4, directPlay(1), directPlay(2)),
    freeKickSituation(0, 4, indirectPlay(3), indirectPlay(7)),
    kCornerSituation};

struct SetPlayLabel
{
    SetPlayCode code;
    int text, mirroredText; // for situations 0 to 3, and 4 to 7
};
// The two families exchange their texts on the mirrored side: indirect play 0 has 10764 and then
// 12079, indirect play 4 the reverse. Plays without a row here, such as indirect play 3, have no
// text.
constexpr SetPlayLabel kSetPlayLabels[] = {
    {cornerPlay(0), 12079, 12079},   {cornerPlay(1), 12080, 12080},   {cornerPlay(2), 12078, 12078},
    {cornerPlay(3), 10764, 10764},   {cornerPlay(4), 10765, 10765},   {cornerPlay(5), 10763, 10763},
    {cornerPlay(6), 10750, 10750},   {indirectPlay(0), 10764, 12079}, {indirectPlay(1), 10765, 12080},
    {indirectPlay(2), 10763, 12078}, {indirectPlay(4), 12079, 10764}, {indirectPlay(5), 12080, 10765},
    {indirectPlay(6), 12078, 10763}, {indirectPlay(8), 10750, 10750}, {directPlay(0), 10757, 10757}};

// Returns nothing for a free kick at which only a shot is possible.
std::optional<int> situationAt(PlayState restart, Vector3 ball)
{
    // Corners are told apart by the signs of x and z alone: opposite signs give situation 7.
    if (restart == PlayState::cornerKick)
        return ball.x * ball.z < 0 ? kOtherCornerSituation : 0;
    const int situation = AI_pitchZoneKind(ball);
    // Situation 0 belongs to the corners, so a zone kind of 0 means that no rehearsed free kick
    // applies.
    if (!match().referee.setPlay || situation == 0 || situation >= kSetPlaySituations)
        return {};
    return situation;
}

// On the other wing the tables call the far-post plays near-post ones and the reverse. Plays are mirrored
// with the ball, so the one that does what the label says is the twin from the other family.
SetPlayCode playBehindLabel(SetPlayCode code, int situation)
{
    constexpr int kFamilyBit = 4, kFamilySize = 3;
    // Flipping the bit exchanges 0, 1, 2 with 4, 5, 6: play 1 becomes 5 and play 6 becomes 2. The
    // numbers 3, 7 and 8 fail the test and stay.
    if (situation >= kFirstMirroredSituation && code.kind == SetPlayKind::indirectFreeKick &&
        (code.number & ~kFamilyBit) < kFamilySize)
        code.number ^= kFamilyBit;
    return code;
}

// Null means that the defaults apply: the team has stored no choices, or no person controls it.
const SetPlayChoices* takersChoices()
{
    const int team = match().state.restartTeam;
    const std::optional<SetPlayChoices>& choices = MATCH_setup.setPlayChoices[team];
    return choices && match().teams[team].humanControllers > 0 ? &*choices : nullptr;
}

} // namespace

// Slot 0 is fixed to its default; slots 1 to 3 can be chosen and are stored one place lower. A
// stored position beyond the row falls back to the default, and so does every slot while the link
// is active. Situation and slot themselves are not checked.
SetPlayCode SETPIECE_playCode(int situation, int slot, const SetPlayChoices* choices)
{
    const SetPlaySituation& row = kSituations[situation];
    const bool own = choices && slot > 0 && !MATCH_hooks.link.isActive() &&
                     (*choices)[situation][slot - 1] < row.plays.size();
    return row.plays[own ? (*choices)[situation][slot - 1] : row.defaults[slot]];
}

int SETPIECE_playTextId(int situation, int slot, const SetPlayChoices* choices)
{
    const auto label =
        std::ranges::find(kSetPlayLabels, SETPIECE_playCode(situation, slot, choices), &SetPlayLabel::code);
    if (label == std::end(kSetPlayLabels))
        return -1;
    return situation < kFirstMirroredSituation ? label->text : label->mirroredText;
}

void SETPIECE_resetProfileChoices(SetPlayChoices& choices)
{
    // Stores the table's own defaults, shifted by one because slot 0 has no stored choice.
    for (std::size_t situation = 0; situation < choices.size(); situation++)
        for (std::size_t slot = 0; slot < choices[situation].size(); slot++)
            choices[situation][slot] = std::uint16_t(kSituations[situation].defaults[slot + 1]);
}

std::array<int, 4> SETPIECE_offeredPlayTexts()
{
    const PlayState restart = match().state.restartKind;
    std::array texts = {-1, -1, -1, -1};
    // Uses the computed restart spot instead of the ball's position. Without a situation all four
    // texts stay -1.
    if (const auto situation = situationAt(restart, RULES_computeRestartSpot(restart)))
        for (int slot = 0; slot < std::ssize(texts); slot++)
            texts[slot] = SETPIECE_playTextId(*situation, slot, takersChoices());
    return texts;
}

// Returns null for other restarts, for a free kick outside the known zones, and when the fallback
// is not in the library either.
const SetPlay* SETPIECE_choosePlay()
{
    const MatchState& state = match().state;
    const Vector3 ball = match().ball.position;
    const bool corner = state.playState == PlayState::cornerKick;
    const std::optional<PitchZone> zone = AI_pitchZoneAt(ball);
    if (!corner && (state.playState != PlayState::freeKick || !zone))
        return nullptr;
    // Corner plays are filed under location 0; a free kick needs a play made for its own location.
    const int location = corner ? 0 : zone->location;
    const std::optional<int> situation = situationAt(state.playState, ball);
    // The slot stays as a person left it, so it does not count for the computer.
    const int slot = match().teams[state.restartTeam].humanControllers > 0 ? state.setPlaySlot : 0;
    if (situation)
        if (const SetPlay* play = SETPLAY_findPlay(
                SETPLAY_library(),
                playBehindLabel(SETPIECE_playCode(*situation, slot, takersChoices()), *situation), location))
            return play;
    // A corner always has a situation, so reading it here is valid. It falls back to the default
    // of slot 0, without anyone's choices.
    return SETPLAY_findPlay(SETPLAY_library(),
                            corner ? SETPIECE_playCode(*situation, 0, nullptr) : kPlainShot, location);
}
