// Challenges: the player's own, and one that waits for his answer.

#include "db/texts.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/screens/online/lobby_state.h"
#include "shell/requests/handlers.h"
#include "system/print.h"

namespace GUI
{
namespace
{

using namespace Comm;
using State = CommLobbyChallenge::State;

// Two players have challenged each other, and this one has taken the other's challenge.
bool s_crossed = false;
// When the challenged player was first known to have accepted.
std::optional<std::uint32_t> s_acceptedSince;
std::string s_unsentTo; // whom the player challenges as soon as the session has time for it

CommLobbyChallenge* heldChallenge()
{
    QvMessenger* const messenger = QvMessenger::Find();
    return messenger ? messenger->GetChallenge() : nullptr;
}

void releaseChallenge()
{
    if (QvMessenger* const messenger = QvMessenger::Find())
        messenger->ReleaseChallenge();
}

State acceptState(CommLobbyChallenge& challenge)
{
    const State state = challenge.AcceptState();
    if (state == State::arrived)
        QvMessenger::Get().newChallenge = true;
    return state;
}

// An earlier match that was never begun must not be taken for the one that is about to be arranged.
void dropOldMatch()
{
    PRINT_message(CommLobby::Get().CheckForPlayMessage()
                      ? "Clearing a Bad play messages that is still in the queue\n"
                      : "No Play messages in Queue\n");
}

void sendChallenge()
{
    if (!s_unsentTo.empty() && CommLobby::Get().SendChallenge(s_unsentTo))
        s_unsentTo.clear();
}

void challengeUser(const FeArgs& arguments)
{
    dropOldMatch();
    s_crossed = false;
    s_acceptedSince.reset();
    s_unsentTo = FEARGS_getText(arguments, "challengedUser");
    sendChallenge();
}

void acceptChallenge(const FeArgs&)
{
    dropOldMatch();
    if (CommLobbyChallenge* const challenge = heldChallenge())
        challenge->Accept();
}

void declineChallenge(const FeArgs&)
{
    if (CommLobbyChallenge* const challenge = heldChallenge())
        challenge->Decline();
    releaseChallenge();
}

// ---- The one who was challenged

FeReply answerRevoked(const FeArgs&)
{
    CommLobbyChallenge* const challenge = heldChallenge();
    if (!challenge)
        return {};
    switch (acceptState(*challenge))
    {
    case State::arrived:
    case State::seen:
    case State::accepted:
    case State::matchArranged:
        return {};
    case State::disconnected:
        break;
    default:
        releaseChallenge();
    }
    return ONLINE_replyDone("hasRevoked", "1");
}

FeReply answerAccepted(const FeArgs&)
{
    CommLobbyChallenge* const challenge = heldChallenge();
    if (!challenge)
        return ONLINE_replyError("Error_ChallengeRevoked");
    const State state = acceptState(*challenge);
    switch (state)
    {
    case State::arrived:
    case State::seen:
    case State::accepted:
        return {};
    case State::disconnected:
        return ONLINE_replyError("Error_ErrorConnectingToServer");
    default:
        releaseChallenge();
    }
    return state == State::matchArranged ? FEREPLY_withInt("done", 1)
           : state == State::withdrawn   ? ONLINE_replyError("Error_ChallengeRevoked")
           : state == State::timedOut    ? ONLINE_replyTimeout()
                                         : ONLINE_replyError("Error_ErrorConnectingToServer");
}

// ---- The challenger

// Of two who challenge each other, only one may accept. Both find the same one: whoever has the greater place
// in the ranking, or the later name. If the other's options differ from his own, he is asked first: the match
// may be ranked. Returns whether he is.
bool checkCrossedChallenges()
{
    CommLobby& lobby = CommLobby::Get();
    CommLobbyChallenge* const challenge = heldChallenge();
    const KeyTableEqual isSame;
    if (s_crossed || lobby.state() != LobbyState::challengeSent || !challenge ||
        !isSame(challenge->Challenger(), lobby.ChallengeTarget()))
        return false;
    const int own = lobby.FindUser(lobby.Persona()), other = lobby.FindUser(challenge->Challenger());
    if (own < 0 || other < 0)
        return false;
    const LobbyUser &self = *lobby.Users()[own], &opponent = *lobby.Users()[other];
    const bool isLater = std::ranges::lexicographical_compare(opponent.name, self.name, {}, System::lowerCase,
                                                              System::lowerCase);
    if (opponent.rank > self.rank || (opponent.rank == self.rank && !isLater))
        return false;
    if (challenge->Options().values != LobbyMatchOptions::ofGame({}).values)
    {
        lobby.CancelChallenge();
        return true;
    }
    s_crossed = true;
    dropOldMatch();
    challenge->Accept();
    return false;
}

FeReply answerCrossed()
{
    CommLobbyChallenge* const challenge = heldChallenge();
    switch (challenge ? acceptState(*challenge) : State::none)
    {
    case State::arrived:
    case State::seen:
    case State::accepted:
        return {};
    case State::matchArranged:
        releaseChallenge();
        CommLobby::Get().CancelChallenge();
        return ONLINE_replyDone("hasAccepted", "1");
    case State::disconnected:
        s_crossed = false;
        return {};
    default:
        releaseChallenge();
        s_crossed = false;
        return {};
    }
}

// Whether the challenged player has left the room, or has accepted and then thought better of it, so that the
// lobby arranges no match.
bool isOpponentGone(CommLobby& lobby)
{
    constexpr std::uint32_t kPatience = 10 * TIMER_getfrequency();
    if (lobby.state() != LobbyState::challengeSent && lobby.state() != LobbyState::challengeAccepted)
        return false;
    if (lobby.state() == LobbyState::challengeAccepted && !s_acceptedSince)
        s_acceptedSince = TIMER_getticks();
    return lobby.FindUser(lobby.ChallengeTarget()) < 0 ||
           (s_acceptedSince && ONLINE_isPast(*s_acceptedSince + kPatience));
}

FeReply answerOwnChallenge(const FeArgs&)
{
    sendChallenge();
    if (checkCrossedChallenges())
        return ONLINE_replyDone("isAsked", "1");
    if (s_crossed)
        return answerCrossed();
    CommLobby& lobby = CommLobby::Get();
    ChallengeResult result = ChallengeResult::declined;
    if (isOpponentGone(lobby))
        lobby.CancelChallenge();
    else
        result = lobby.GetChallengeState();
    switch (result)
    {
    case ChallengeResult::declined:
    case ChallengeResult::blocked:
    case ChallengeResult::disconnected:
        return ONLINE_replyDone("hasAccepted", "0");
    case ChallengeResult::matchArranged:
        releaseChallenge();
        return ONLINE_replyDone("hasAccepted", "1");
    default:
        return {};
    }
}

// ---- Options

std::string textOf(std::span<const TextId> texts, int value)
{
    return value >= 0 && value < std::ssize(texts) ? std::string(DB::GetLocalizedText(texts[value])) : "-1";
}

// With "challengingUser", those of the challenge that waits; otherwise the player's own.
FeReply answerOptions(const FeArgs& arguments)
{
    constexpr TextId kHalfLength{10049};
    constexpr std::array kNotRanked = {TextId{6447}, TextId{6446}}, kOff = {TextId{5739}, TextId{5741}};
    constexpr std::array kDifficulties = {TextId{8251}, TextId{5770}, TextId{5772}, TextId{5774}},
                         kSpeeds = {TextId{6625}, TextId{5782}, TextId{5776}, TextId{5780}};
    LobbyMatchOptions options;
    if (!FEARGS_has(arguments, "challengingUser"))
        options = LobbyMatchOptions::ofGame({});
    else if (const CommLobbyChallenge* const challenge = heldChallenge())
        options = challenge->Options();
    const auto& [ranked, halfLength, difficulty, speed, injuries, bookings, fatigue, offside] =
        options.values;
    FeReply reply;
    FEREPLY_addString(reply, "ranked", textOf(kNotRanked, ranked != 0));
    FEREPLY_addString(reply, "halflength", FEFMT_langInt(kHalfLength, halfLength));
    FEREPLY_addString(reply, "difficulty", textOf(kDifficulties, difficulty));
    FEREPLY_addString(reply, "gamespeed", textOf(kSpeeds, speed));
    FEREPLY_addString(reply, "injuries", textOf(kOff, injuries != 0));
    FEREPLY_addString(reply, "bookings", textOf(kOff, bookings != 0));
    FEREPLY_addString(reply, "fatigue", textOf(kOff, fatigue != 0));
    FEREPLY_addString(reply, "offside", textOf(kOff, offside != 0));
    FEREPLY_addInt(reply, "done", 1);
    return reply;
}

const CommandHandler kChallenge("game_ol_challenge_user", challengeUser);
const CommandHandler kRevoke("game_ol_challenge_revoke",
                             [](const FeArgs&)
                             {
                                 s_unsentTo.clear();
                                 CommLobby::Get().RevokeChallenge();
                             });
const CommandHandler kAccept("game_ol_challenge_accept", acceptChallenge);
const CommandHandler kDecline("game_ol_challenge_decline", declineChallenge);
const DataHandler kRevoked("data_ol_challenge_revoked", answerRevoked);
const DataHandler kAccepted("data_ol_challenge_accepted", answerOwnChallenge);
const DataHandler kAcceptComplete("game_ol_challenge_acceptcomplete", answerAccepted);
const DataHandler kOptions("data_ol_challenge_game_settings", answerOptions);

} // namespace
} // namespace GUI
