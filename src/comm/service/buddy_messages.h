// What friends' clients and the service say to each other, on the lobby's port and in its manner
// (messages.h). A connection that begins with "AUTH" belongs to a friend's client; it stays while its player
// plays a match.
#pragma once

#include "comm/service/tag_message.h"

namespace BuddyCommand
{

// PROD VERS PRES USER ("name/resource") and LKEY, the key that came with the persona, or PASS. Answer: a
// status.
constexpr TagCode kLogIn = tagCode("AUTH");
constexpr TagCode kLeave = tagCode("DISC"); // gets no answer
// The service asks, and the client sends it back as it is.
constexpr TagCode kPing = tagCode("PING");

// LRSC LIST ("B": friends, "I": blocked people) PRES ID. Answer: ID SIZE, then so many entries with the same
// ID.
constexpr TagCode kGetList = tagCode("RGET");
constexpr TagCode kListEntry = tagCode("ROST"); // ID USER GROUP

// LRSC ID LIST USER [PRES GROUP]. Answer: ID, and for a new entry FUSR, the name as its owner writes it.
constexpr TagCode kAdd = tagCode("RADD");
constexpr TagCode kRemove = tagCode("RDEL");
// Watch somebody who is on neither list. LRSC USER. No answer.
constexpr TagCode kWatch = tagCode("PADD");
constexpr TagCode kUnwatch = tagCode("PDEL");

// RSRC SHOW [STAT] [PROD]: what friends are to see of the player. No answer.
constexpr TagCode kSetPresence = tagCode("PSET");
constexpr TagCode kPresence = tagCode("PGET"); // the service: USER SHOW [STAT] [PROD] of a friend

// TYPE USER SUBJ BODY SECS: how long to keep the message for somebody who is away. Answer: a status.
constexpr TagCode kSend = tagCode("SEND");
constexpr TagCode kReceive = tagCode("RECV"); // the service: USER ("name@domain/resource") TYPE SUBJ BODY
constexpr TagCode kAnnouncement = tagCode("ADMN"); // the service, to everybody: BODY

} // namespace BuddyCommand

namespace BuddyError
{

constexpr TagCode kRefused = tagCode("auth"); // the key is wrong or too old
constexpr TagCode kNoSuchUser = tagCode("user");
constexpr TagCode kNetwork = tagCode("netw");
constexpr TagCode kFull = tagCode("full"); // the list, or the place for waiting messages
constexpr TagCode kAway = tagCode("away"); // and the message is not to be kept
constexpr TagCode kTooFast = tagCode("slow");
constexpr TagCode kNotStored = tagCode("disk");

} // namespace BuddyError
