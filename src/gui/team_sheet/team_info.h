// The menus' editable picture of one side: its squad in the order in which the team's screens show it, its
// tactics and its set-piece takers. In the front end it is filled from the database, during a match from the
// match's team sheet; changes go back to where they count (see each function).
//
//     FE_TeamInfo& home = FE_openTeam(0, teamId, EditPurpose::match);
//     home.swapSheetPlayers(first, second); // for the coming match only
//     FE_closeTeams();
#pragma once

#include "db/rating.h"
#include "match/line_up/sheet.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace GUI
{

struct FE_PlayerInfo
{
    int playerId = 0;
    int jerseyNumber = -1;           // in this match
    int registeredJerseyNumber = -1; // in the squad
    bool staticJersey = false;       // he always wears that one
    int morale = 50;                 // 0..99
    int skill = -1;                  // at his position
    int pace = -1, shotpower = -1, shotaccuracy = -1, tackling = -1, passing = -1, dribbling = -1,
        stamina = -1;
    int shooting() const { return (shotpower + shotaccuracy) / 2; }
    int redCardCount = 0, yellowCardCount = 0;
    int injuryDaysOut = 0;
    bool injured = false;
    bool isSubstitute = false, isReserve = false;
    bool unavailable = false; // may not play now
    int position = kReservePosition, preferredPosition = 0;
    int placeOfLineUp = kReservePosition; // his position before the edit's changes of formation
    DB::PositionClass quorPosition = DB::PositionClass::none;
    std::string positionString, lastName, firstName, pseudonym, shortName;

    bool starts() const;
    void updatePositionInfo();
    void updateShortName(); // fills an empty one: the pseudonym, or the first letter and the last name
};

struct FE_Tactics
{
    int formation = 0; // its base (formation_names.h)
    SheetMentality mentality = SheetMentality::normal;
    int attack = 0, defend = 0, offside = 0;

    bool operator==(const FE_Tactics&) const = default;
};

// Player ids by role.
struct FE_KickTakers
{
    static constexpr std::size_t kRoles = 4;
    enum Role
    {
        leftCorner,
        rightCorner,
        freeKick,
        penalty
    };
    std::array<int, kRoles> ids{};
};

struct FormationIcon
{
    float x, y;
    int playerId;
};
struct DrawingArea
{
    float width, height;
};

enum class EditPurpose
{
    match,  // the coming or the running one, whose team sheet counts
    lasting // the database's line-up, whatever a match's sheet says
};

class FE_TeamInfo
{
public:
    static constexpr std::size_t kMostPlayers = 45; // the first of a larger squad, in line-up order

    FE_TeamInfo(int teamId, int side, EditPurpose purpose)
        : m_teamId(teamId), m_side(side), m_purpose(purpose)
    {
        load();
    }

    void load();
    int teamId() const { return m_teamId; }

    const std::vector<FE_PlayerInfo>& players() const { return m_players; } // in sheet order
    std::vector<const FE_PlayerInfo*> startingPlayers() const;
    std::vector<const FE_PlayerInfo*> benchPlayers() const;

    FE_Tactics getTactics() const;
    void setTactics(const FE_Tactics& tactics);    // for the coming or running match
    void commitTactics(const FE_Tactics& tactics); // for good; during a match, for this one
    // Where the players stand in a formation, from its top left corner.
    std::vector<FormationIcon> getFormationMatrix(int formation, SheetMentality mentality,
                                                  DrawingArea area) const;

    struct TakerChoice
    {
        std::vector<const FE_PlayerInfo*> candidates; // the weakest first
        FE_KickTakers takers;
    };
    // Replaces takers who do not play, at once.
    TakerChoice getValidKickTakers();
    void setKickTakers(const FE_KickTakers& takers);
    void commitKickTakers(const FE_KickTakers& takers);

    // Two players change places. Ids that are not in the squad change nothing.
    void swapSheetPlayers(int firstId, int secondId); // in the coming match's line-up
    void swapPlayers(int firstId, int secondId);      // for good; during a match it is a substitution

private:
    FE_PlayerInfo* findPlayer(int playerId);
    bool exchangeRecords(int firstId, int secondId);
    void loadFromDatabase();
    void loadFromMatch();
    void showPendingSubstitutions();
    void updateAvailability(FE_PlayerInfo& player) const;
    void sort();
    void assignShirtNumbers();
    int playersOnPitch() const;
    // Returns whether the match's team sheet contains this side. In that case the sheet is up to date, and
    // the database only tells how the side began the match.
    bool hasMatchSheet() const;

    void writeTacticsToSheet(const FE_Tactics& tactics);
    void applyFormation(const FE_Tactics& tactics);
    FE_KickTakers getKickTakers() const;
    void writeTakersToSheet(const FE_KickTakers& takers);
    void saveSnapshot();

    int m_teamId, m_side;
    EditPurpose m_purpose;
    std::vector<FE_PlayerInfo> m_players;
};

// The tactics in the match's team sheet. During a match a new formation moves the players at once. Returns
// whether the formation is new.
FE_Tactics FE_matchTactics(int side);
bool FE_setMatchTactics(int side, const FE_Tactics& tactics);

// The sides that are being edited. Null when no edit is open.
FE_TeamInfo* FE_findTeam(int side);
FE_TeamInfo& FE_openTeam(int side, int teamId, EditPurpose purpose); // loads it anew
void FE_closeTeams();
// Writes back what the sides were before their line-ups were changed for one match.
void FE_restoreTeams();
// Writes into the database how the sides that were changed for the last match began it, so that the team
// sheets of another one can be built like that. Call FE_restoreTeams() afterwards, or the changes would last.
void FE_storeTeamsOfMatch();

} // namespace GUI
