// A match that two players have agreed on elsewhere, in a league for example. Each has an invitation: the
// file "invitation.txt" in his save folder, in which every line is a call of CFEBGameInterface with its
// value, such as "SetTeamId 1354", and "Play" stands last. invitation.cpp connects both games; the answers,
// the running score and the result go into "invitation.result". Main thread only.
#pragma once

#include "match/core/match.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What the invitation has said. The texts are cut to the lengths that leagues know.
struct MatchMakingRecord
{
    static constexpr std::size_t kNameLength = 25, kIdLength = 32, kAddressLength = 63, kKeyLength = 128;

    int reportStatus = 0; // the last one
    std::string localUserName, peerUserName, localPlayerId, peerPlayerId;
    bool isHost = false;
    std::int32_t gameType = 0, halfLength = 0, skill = 0;
    bool injuries = false, bookings = false, offside = false;
    std::int32_t opponentTeamId = 0, teamId = 0;
    int hostSide = 0;          // in the match, before which both may have changed sides
    bool isSideShared = false; // both play for it, against the computer, so neither has goals of his own
    // How a level match ends: 0 by a golden goal, 1 by a silver goal, 2 by a shoot-out.
    static constexpr std::int32_t kUnknownEnd = 7; // in place of any other number
    std::int32_t gameEndType = 0;
    bool isProPlay = false;
    std::string peerAddress, peerLocalAddress;
    std::string LKey, GKey; // two players with the same LKey find each other by the lobby's address service

    // On both machines in the same order
    int hostTeam() const { return isHost ? teamId : opponentTeamId; }
    int guestTeam() const { return isHost ? opponentTeamId : teamId; }
    const std::string& hostPlayer() const { return isHost ? localPlayerId : peerPlayerId; }
    const std::string& guestPlayer() const { return isHost ? peerPlayerId : localPlayerId; }
};

enum class MatchMakingStatus
{
    nothing = 0,
    invited = 1, // "Play" was called
    linked = 2
};

inline MatchMakingRecord MM_record;
inline MatchMakingStatus MM_status = MatchMakingStatus::nothing;

// The calls of an invitation. `answer` gets the text of those that ask something. Returns false for an
// unknown name.
class CFEBGameInterface
{
public:
    bool call(std::string_view name, std::string_view value, std::string& answer);
};

// Carries out the file's calls. Returns whether it has come to "Play".
bool FEB_run();
std::string FEB_invitationPath();
void FEB_write(std::string_view line); // to the result's file

void MM_applyMatchOptions();
std::string MM_settingsDigest(); // the same on both machines
// Remembers who plays for which side. A machine that has left plays for neither any more.
void MM_noteSides();
// If both have played for the same side, the match is reported like one that has ended early, without a
// score.
std::string MM_resultText(std::optional<int> machineThatLeft);
void MM_sendTieMode(); // the running score, on the host only, and only if the two play against each other
std::string MM_teamList();
