// The states of a session in the lobby, and what its polls answer. The numbers are those that the menus'
// scripts know; in every list 0 stands for "nothing was asked" and 1 for "no answer yet".
#pragma once

namespace Comm
{

enum class LobbyState
{
    offline = 0,
    connecting = 1,
    connected = 2, // without an account yet
    accountSent = 3,
    loginSent = 4,
    loggedIn = 5, // chooses a persona
    selectSent = 6,
    createSent = 7,
    deleteSent = 8,
    idle = 9, // in the lobby; all that follow are left for this one
    moveSent = 10,
    roomSent = 11,
    challengeSent = 12,
    challengeBlocked = 13,
    challengeDeclined = 14,
    challengeAccepted = 15, // the lobby has yet to arrange the match
    matchArranged = 16,
    newsSent = 17,
    searchingMatch = 18,
    searchingUser = 19
};

enum class LobbyConnection
{
    none = 0,
    connecting = 1,
    failed = 2,
    timedOut = 3,
    connected = 4
};

enum class AccountResult // of a new or changed account
{
    none = 0,
    pending = 1,
    done = 2,
    timedOut = 3,
    failed = 4,
    forbiddenName = 5,
    badName = 6,
    taken = 7,
    wrongPassword = 8,
    badPassword = 9, // the new one
    badMail = 10,
    noMail = 11,
    badParentMail = 12,
    tooYoung = 13,
    disconnected = 14
};

enum class LoginResult
{
    none = 0,
    pending = 1,
    wrongPassword = 2,
    noSuchAccount = 3,
    inUse = 4, // on another machine
    locked = 5,
    banned = 6,
    failed = 7,
    timedOut = 8,
    disconnected = 9,
    done = 10 // also long after the log-in
};

enum class SelectPersonaResult
{
    none = 0,
    pending = 1,
    done = 2, // also while a new persona is being made
    disconnected = 3,
    locked = 4,
    inUse = 5,
    failed = 6,
    timedOut = 7,
    wrongDevice = 8
};

enum class CreatePersonaResult
{
    none = 0,
    pending = 1,
    done = 2,
    disconnected = 3,
    tooMany = 4,
    taken = 5,
    forbiddenName = 6,
    badName = 7,
    badPersona = 8,
    failed = 9,
    timedOut = 10
};

enum class DeletePersonaResult
{
    none = 0,
    pending = 1,
    done = 2,
    disconnected = 3,
    failed = 4,
    timedOut = 5
};

enum class LostAccountResult
{
    none = 0, // also without a connection
    pending = 1,
    badMail = 2,
    noMail = 3,
    noSuchAccount = 4,
    failed = 5,
    timedOut = 6,
    done = 7
};

enum class CreateRoomResult
{
    none = 0,
    pending = 1,
    done = 2,
    failed = 3,
    forbiddenName = 4,
    full = 5,
    taken = 6,
    timedOut = 7,
    disconnected = 8
};

enum class MoveResult
{
    none = 0,
    pending = 1,
    done = 2,
    wrongPassword = 3,
    failed = 4,
    timedOut = 5,
    disconnected = 6,
    full = 7
};

enum class SearchResult
{
    none = 0,
    pending = 1,
    done = 2, // CommLobby::FoundUser() tells whom
    noSuchUser = 3,
    failed = 4,
    timedOut = 5,
    disconnected = 6
};

enum class ChallengeResult // of a challenge that this player has sent
{
    none = 0,
    waiting = 1,
    declined = 2,
    blocked = 3,
    accepted = 4, // the lobby has yet to arrange the match
    matchArranged = 5,
    disconnected = 6
};

enum class QuickMatchResult
{
    none = 0,
    searching = 1,
    matchArranged = 2
};

enum class NewsState
{
    none = 0,
    pending = 1,
    arrived = 2,
    timedOut = 3,
    failed = 4,
    disconnected = 5
};

} // namespace Comm
