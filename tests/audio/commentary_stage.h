// A staged match for tests of the commentary: set up the match's state, post an event, and compare the calls.
#pragma once

#include "audio/commentary/director.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/state.h"
#include "match/core/hooks.h"
#include "match/two_teams.h"

using Calls = std::vector<std::string>;

class CommentaryStage
{
protected:
    CommentaryStage()
    {
        COMMENTARY_install();
        COMMENTARY_setCallListener(note);
    }
    ~CommentaryStage()
    {
        MATCH_hooks.commentary = {};
        COMMENTARY_setCallListener([](const SpokenCall&) {});
    }
    // Returns the calls since the last time: "miss.justWide", or the event alone if the arguments were
    // computed.
    static Calls takeCalls() { return std::exchange(s_calls, {}); }

private:
    static void note(const SpokenCall& call)
    {
        if (call.event == SpeechEvent::goalScore || call.event == SpeechEvent::halfTimeLeader ||
            call.event == SpeechEvent::finalScore)
            expectLeaderFirst(call.arguments[0]);
        std::string text(SPEECH_infoOf(call.event).name);
        if (call.phrase)
            text += "." + std::string(call.phrase->name);
        s_calls.push_back(text);
    }
    // Checks that a line that names both sides begins with the one that is ahead.
    static void expectLeaderFirst(std::uint32_t named)
    {
        const auto& [home, away] = match().statistics.teams;
        if (home.goals != away.goals)
        {
            EXPECT_EQ(named, SPEECH_sideNumber(TEAMSHEET_get(away.goals > home.goals).teamId));
        }
    }
    static inline Calls s_calls;
};

class CommentaryTest : CommentaryStage, public TwoTeams
{
protected:
    CommentaryTest()
    {
        for (const int team : {0, 1})
            TEAMSHEET_get(team).teamId = 1 + team;
        begin();
        takeCalls();
    }
    using CommentaryStage::takeCalls;

    static void setScore(int home, int away)
    {
        match().statistics.teams[0].goals = home;
        match().statistics.teams[1].goals = away;
    }
    // Sets the clock to the minute of a half of 45 minutes.
    static void setClock(int period, int minute)
    {
        MatchClock& clock = match().state.clock;
        clock.period = period;
        clock.periodLength = 45 * 60;
        clock.periodTime = minute * 60;
    }
    // Lets time pass for the director alone.
    static void wait(int frames)
    {
        match().state.clock.frame += frames;
        MATCH_hooks.commentary.update();
    }
};
