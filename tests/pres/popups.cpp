#include "pres/popups/popups.h"
#include "match/core/periods.h"
#include "match/rules/state.h"
#include "match/two_teams.h"
#include "shell/requests/handlers.h"

namespace
{

class Popups : public TwoTeams
{
protected:
    Popups()
    {
        DB::SetLanguageDatabase("data/cmn/fe/eng.db");
        begin();
        POPUP_enterMatch();
        for (const int team : {0, 1})
        {
            TeamSheet& sheet = TEAMSHEET_get(team);
            sheet.teamId = 1000 + team;
            sheet.name15 = team ? "Bread & Butter = 1" : "Albion";
            for (TeamSheetPlayer& listed : sheet.listed())
                listed.displayName = "Player " + std::to_string(listed.playerId);
        }
    }
    ~Popups() override { POPUP_leaveMatch(); }

    static std::string shown() { return KIVINTEGRATION_getData("data_popup"); }
    static void closeByMovie() { KIVINTEGRATION_doCommand("game_popup", ""); }
    static void book(MatchPlayer& player, Card card)
    {
        match().foul.offender = player;
        match().foul.card = card;
        STATS_recordBooking(player, card == Card::red, false);
        match().statistics.bookings.entries[0].seconds = 60;
    }
};

TEST_F(Popups, WaitInTheirOrderAndCloseByTheMoviesCommand)
{
    POPUP_enqueue(Popup::halfTime);
    POPUP_enqueue(Popup::playerOff, {1, 203});
    for (int i = 0; i < 20; i++)
        POPUP_enqueue(Popup::corners);
    EXPECT_TRUE(shown().starts_with("level=0&title1=Half-time&text1=&text2=&side1=none&side2=none&side3="))
        << shown();
    closeByMovie();
    EXPECT_NE(shown().find("title1=Substitution&text1=Player 203&text2=Coming off"), std::string::npos);
    for (int waiting = 15; waiting > 0; waiting--) // 16 wait at most; the others are dropped
    {
        closeByMovie();
        EXPECT_TRUE(POPUP_isShowing()) << waiting;
    }
    closeByMovie();
    EXPECT_FALSE(POPUP_isShowing());

    match().state.flags |= kMatchHalted; // a menu is open
    POPUP_enqueue(Popup::halfTime);
    EXPECT_FALSE(POPUP_isShowing());
    match().state.flags &= ~kMatchHalted;
    POPUP_enqueue(Popup::halfTime);
    POPUP_enqueue(Popup::halfTime);
    POPUP_enqueue(Popup::finalScore); // waits for nobody
    EXPECT_NE(shown().find("title1=Full time"), std::string::npos);
    POPUP_reset();
    EXPECT_FALSE(POPUP_isShowing());

    VAR_setint("OPTIONS/VISUALINDICATORS", 0); // the player has switched off all displays
    POPUP_enqueue(Popup::halfTime);
    EXPECT_FALSE(POPUP_isShowing());
}

TEST_F(Popups, LetACardComeAtOnce)
{
    POPUP_enqueue(Popup::playerOff, {1, 203});
    POPUP_enqueue(Popup::playerOn, {1, 204});
    book(player(0, 4), Card::red);
    POPUP_enqueue(Popup::card, {0, 104});
    for (const char* text : {"Player 104", "Player 203", "Player 204"})
    {
        EXPECT_NE(shown().find(text), std::string::npos) << shown();
        closeByMovie();
    }
    EXPECT_FALSE(POPUP_isShowing());
}

TEST_F(Popups, NamePlayersTogetherWhoComeOrGoTogether)
{
    for (const int player : {1, 2, 3, 4})
        POPUP_enqueue(Popup::playerOff, {0, 100 + player});
    POPUP_enqueue(Popup::playerOff, {1, 201});
    EXPECT_NE(shown().find("text1=Player 101&"), std::string::npos);
    EXPECT_NE(shown().find("&name2=Player 102&name3=Player 103"), std::string::npos) << shown();
    POPUP_enqueue(Popup::playerOff, {1, 202});
    closeByMovie();
    EXPECT_NE(shown().find("text1=Player 104&"), std::string::npos) << shown();
    closeByMovie();
    EXPECT_NE(shown().find("&name2=Player 202"), std::string::npos) << shown();
    POPUP_enqueue(Popup::playerOff, {1, 203}); // the movie has read its names
    closeByMovie();
    EXPECT_NE(shown().find("text1=Player 203&"), std::string::npos) << shown();
}

TEST_F(Popups, SayWhatHasHappened)
{
    const auto says = [](Popup popup, std::string_view text, const PopupSubject& subject = {})
    {
        const std::string built = POPUP_buildText(popup, subject);
        EXPECT_NE(built.find(text), std::string::npos) << built;
    };
    says(Popup::matchIntroduction,
         "title1=Friendly match&text1=Albion&text2=Bread %26 Butter %3D 1&side1=1000&side2=1001");
    says(Popup::card, "title1=Card&text1=can't disply popup");
    book(player(1, 4), Card::red);
    says(Popup::card, "title1=Red card&text1=Player 204&text2=1'&side1=red&side2=1");

    for (const auto& [seconds, minute] : {std::pair(89 * 60 + 30, "90'"), {89 * 60 + 29, "89'"}})
    {
        match().statistics.goals.add({.penalty = true, .scorerId = 109, .seconds = seconds});
        says(Popup::goal,
             "title1=Goal!&text1=Player 109&text2=" + std::string(minute) + " / Penalty&side1=1&side2=none");
    }
    match().statistics.goals.add({.ownGoal = true, .scorerId = 202});
    says(Popup::goal, "title1=Own goal&text1=Player 202");

    match().statistics.teams[0].players[3].injuryDays = 2;
    says(Popup::injury, "title1=Badly injured&text1=Player 103&text2=Substitution&side1=1&side2=injury",
         {0, 103});
    match().teams[0].humanControllers = 1; // people replace their players themselves, or don't
    says(Popup::injury, "text1=Player 103&text2=Still on the pitch", {0, 103});

    for (const auto& [round, title] : {std::pair(1, "Group stage"),
                                       {4, "Play-offs"},
                                       {5, "Round of 16"},
                                       {6, "Quarter-final"},
                                       {8, "Final"}})
    {
        VAR_setint("OPTIONS/ROUNDTYPE", round);
        says(Popup::cupRound, "title1=" + std::string(title) + "&");
    }

    match().statistics.teams[0].goals = 2;
    TEAMSHEET_get(1).firstLegGoals = 3;
    says(Popup::finalScore, "title1=Full time&text1=2 - 0");
    MATCH_setTieMode(TieMode::twoLegs); // of a friendly, a tournament or a championship
    says(Popup::finalScore, "title1=Score over both legs&text1=2 - 3");
    state.matchMode = MatchMode::twoLegs;
    VAR_setint("OPTIONS/LEG", 1);
    says(Popup::cupRound, "title1=Home and away&text1=Second leg&text2=First leg 0 - 3");

    VAR_setstring("OPTIONS/TEXT_LANGUAGE", "ger");
    EXPECT_EQ(POPUP_buildText(Popup::commentators, {}), "");
}

} // namespace
