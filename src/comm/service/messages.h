// The lobby's vocabulary: what its service and its clients say to each other, in messages as tag_message.h
// describes them. Behind each command stand the tags of its text; what is in brackets may be missing.
//
// Every request is answered by one message with the same command, in the order of the requests. Its status is
// 0 or one of the LobbyError codes.
#pragma once

#include "comm/service/tag_message.h"

constexpr std::uint16_t kLobbyPort = 10400; // unless the owner of a service chooses another

// Requests of the client.
namespace LobbyCommand
{

// Where is the lobby? Asked on a connection of its own. Text: the product's tags, see below.
// Answer: SESS, MASK, and DIRECT=1 if the lobby answers at the same address and port, else ADDR and PORT. A
// lobby that takes nobody in answers DOWN, a sentence for people, and no address.
constexpr TagCode kDirectory = tagCode("@dir");
// ADDR PORT: the client's own, as it knows them. Gets no answer.
constexpr TagCode kAddress = tagCode("addr");
constexpr TagCode kSessionKey = tagCode("skey"); // SKEY MORE. Answer: SKEY, 16 bytes in binary form

// Accounts. PASS is a text put by TagFieldPutString(): "~" and 30 characters that PassCipherEncode() wrote.
constexpr TagCode kCreateAccount = tagCode("acct"); // NAME PASS MAIL [PMAIL] BORN GEND SPAM TOS FROM LANG
constexpr TagCode kChangeAccount = tagCode("edit"); // NAME PASS CHNG MAIL BORN GEND SPAM
constexpr TagCode kCheckPassword = tagCode("pass"); // PASS
constexpr TagCode kLostAccount = tagCode("lost");   // [NAME] [MAIL] FROM LANG
// TOS NAME PASS MID HWFLAG HWMASK and the product's tags.
// Answer: NAME ADDR PERSONAS (names joined by commas) QM1 to QM10 (quick messages) MAIL BORN GEND SPAM
constexpr TagCode kLogIn = tagCode("auth");

// Personas: the names under which an account is seen.
constexpr TagCode kSelectPersona = tagCode("pers"); // PERS. Answer: PERS LKEY [EX-tourney]
constexpr TagCode kCreatePersona = tagCode("cper"); // PERS ALTS
constexpr TagCode kDeletePersona = tagCode("dper"); // PERS

// Rooms and people.
// ROOMS USERS MESGS: which lists to keep up to date. Answer: MORE SLOTS
constexpr TagCode kSelectLists = tagCode("sele");
// NAME PASS; without a name, the client leaves its room.
// Answer: IDENT NAME COUNT FLAGS of the new room, LIDENT LCOUNT of the room that was left
constexpr TagCode kMove = tagCode("move");
// NAME PASS DESC [IGNEXIST] [NAMECHECK] CAP. Answer: as for a move
constexpr TagCode kCreateRoom = tagCode("room");
// PERS. Answer: M (name) N (persona) A (address) S (statistics)
constexpr TagCode kFindOnline = tagCode("onln");
constexpr TagCode kFindUser = tagCode("user"); // PERS, or NAME. Answer: NAME PERS ROOM ADDR STAT PERSONAS
constexpr TagCode kPeek = tagCode("peek");     // NAME
constexpr TagCode kReport = tagCode("rept");   // PERS: somebody who misbehaves, and the product's tags
constexpr TagCode kSay = tagCode("mesg");      // TEXT [PRIV, the only one who gets it] [ATTR, LobbyFlag]

// Matches. Both are answered at once; what comes of them is told by an arranged match (LobbyEvent).
constexpr TagCode kChallenge = tagCode("chal");  // PERS ("*" takes it back) HOST [P1]
constexpr TagCode kQuickMatch = tagCode("quik"); // KIND ("*" takes it back)
// The result of a match: AUTH RANKED SCORE0 DISC0 (whether he has left) of the host, SCORE1 DISC1 of the
// guest, and more that nobody reads.
constexpr TagCode kRank = tagCode("rank");
// INDEX CHAN START RANGE. Answer: CHAN RANGE, then a row for each place
constexpr TagCode kSnapshot = tagCode("snap");

// NAME: which text. Its answer has a status of its own: LobbyError::newsOfKind().
constexpr TagCode kNews = tagCode("news");

} // namespace LobbyCommand

// The product's tags: PROD VERS FROM LANG PCOD NETV REGN CLST.

// What the service says by itself.
namespace LobbyEvent
{

// Comes every 30 seconds; the client sends it back with [TIME], the round trip that it has measured in ms.
// The service never answers one.
constexpr TagCode kPing = tagCode("~png");
// NAME SELF HOST OPPO [SESS] P1 to P4 ADDR (the other machine's) FROM (one's own) SEED WHEN AUTH: a match is
// arranged
constexpr TagCode kMatch = tagCode("+ses");
constexpr TagCode kMessage = tagCode("+msg"); // N (who) T (text) F (LobbyFlag)
constexpr TagCode kSelf = tagCode("+who"); // N F [RI RT R RF: the own room's number, people, name and flags]
// I F L (places) T (people) N H (host) P (ping) A. Without N, the room is gone.
constexpr TagCode kRoom = tagCode("+rom");
// Z: number/people of some rooms, all joined by the same separator
constexpr TagCode kCounts = tagCode("+pop");
// I F N P (ping) A R S X T (people in the room). Without N, they have left.
constexpr TagCode kUser = tagCode("+usr");
constexpr TagCode kRanking = tagCode("+rnk"); // A (rank, 0 removes) N S. D=-2 empties the list.
// P (the row with the highest is the first) R (place) N S
constexpr TagCode kSnapshotRow = tagCode("+snp");

} // namespace LobbyEvent

// What the client's own part tells in the same manner; never sent.
namespace LobbyNotice
{
constexpr TagCode kConnected = tagCode("conn");
constexpr TagCode kDisconnected = tagCode("disc");
constexpr TagCode kPinged = tagCode("ping");
constexpr TagCode kChat = tagCode("chat");
constexpr TagCode kBroadcast = tagCode("cast");
constexpr TagCode kPrivate = tagCode("priv");
constexpr TagCode kPlay = tagCode("play");
} // namespace LobbyNotice

// Bits of the tags F and ATTR.
namespace LobbyFlag
{
constexpr std::uint32_t kBroadcast = 1u << 2;  // "B": a message to everybody
constexpr std::uint32_t kPrivate = 1u << 16;   // "P": a message to one person; a room with a password
constexpr std::uint32_t kOwn = 1u << 21;       // "U": the receiver's own message or entry
constexpr std::uint32_t kChallenge = 1u << 30; // "3": a message about a match, read by the game
} // namespace LobbyFlag

namespace LobbyError
{

// Accounts and log-in
constexpr TagCode kTaken = tagCode("dupl");         // also personas and rooms
constexpr TagCode kWrongPassword = tagCode("pass"); // also of a room
constexpr TagCode kNoSuchAccount = tagCode("imst");
constexpr TagCode kNoSuchUser = tagCode("uusr");
constexpr TagCode kLoggedIn = tagCode("logn"); // on another machine
constexpr TagCode kLocked = tagCode("lock");
constexpr TagCode kBanned = tagCode("blak");
constexpr TagCode kRefused = tagCode("auth"); // ends the session
constexpr TagCode kBadName = tagCode("inam");
constexpr TagCode kForbiddenName = tagCode("filt"); // also of a room
constexpr TagCode kBadPassword = tagCode("inps");   // too short, too long or with other characters
constexpr TagCode kBadMail = tagCode("elen");
constexpr TagCode kNoMail = tagCode("neml");
constexpr TagCode kBadParentMail = tagCode("pmal");
constexpr TagCode kTooYoung = tagCode("tooy");

// Personas
constexpr TagCode kTooManyPersonas = tagCode("maxp");
constexpr TagCode kBadPersona = tagCode("iper"); // or none of that name
constexpr TagCode kWrongDevice = tagCode("cdev");

// Rooms
constexpr TagCode kFull = tagCode("full");   // also the lobby itself, for a log-in
constexpr TagCode kNoRoom = tagCode("room"); // there is none of that name, or the player is in none
constexpr TagCode kNoText = tagCode("text"); // an empty message

// Matches
constexpr TagCode kNoSuchMatch = tagCode("matc"); // arranged for this player, or he has reported it already

// Of all requests. Clients show a general message for these.
constexpr TagCode kNotYet = tagCode("logn");         // comes before the log-in or the choice of a persona
constexpr TagCode kUnknownCommand = tagCode("unkn"); // by this service
constexpr TagCode kTooMany = tagCode("many");        // new accounts from one address
constexpr TagCode kTooFast = tagCode("slow");        // the message was not passed on, the room not made
constexpr TagCode kNotStored = tagCode("disk");      // the service can't write

// "new1", "new2" and "new3" say that the text of this kind follows.
constexpr TagCode newsOfKind(int kind)
{
    return tagCode("new0") + TagCode(kind);
}

} // namespace LobbyError
