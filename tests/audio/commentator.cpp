// The commentator's lines wait their turn, or interrupt, in an entered match with its sound.

#include "audio/commentary/phrases.h"
#include "audio/commentary/speech.h"
#include "audio/control.h"
#include "audio/music/music.h"
#include "audio/stream.h"
#include "lab/audio/match_sound.h"
#include "lab/audio/measure.h"
#include "match/core/events.h"
#include "system/settings.h"

#include <gtest/gtest.h>

namespace
{

class Commentator : public testing::Test
{
protected:
    Commentator() : m_match(Lab::HeadlessMatch::enter({})), m_sound(1)
    {
        SPEECH_setObserver(
            [this](const SpeechReport& report) {
                report.fragment ? void(++m_fragments[report.line]) : void(m_fates[report.line] = report.fate);
            });
    }
    ~Commentator() override { SPEECH_setObserver({}); }

    int say(PhraseName phrase) { return SPEECH_say(int(phrase->event), phrase->arguments); }
    void play(int steps)
    {
        for (; steps > 0; --steps)
        {
            SPEECH_update();
            m_sound.room().playStep();
        }
    }

    std::unique_ptr<Lab::HeadlessMatch> m_match;
    Lab::MatchSound m_sound;
    std::map<int, int> m_fragments; // by line
    std::map<int, SpeechFate> m_fates;
};

} // namespace

TEST_F(Commentator, IsInterruptedByWhatMattersAlone)
{
    const struct
    {
        PhraseName phrase;
        bool interrupts;
    } cases[] = {{"foul.penalty", true},
                 {"foul.penaltyRunUp", false},
                 {"save.great", true},
                 {"defending.shotBlocked", true},
                 {"clock.kickOff", false}};
    for (const auto& [phrase, interrupts] : cases)
    {
        const int before = say("verdict.drawnGoalless");
        play(20); // of at least 100
        const int line = say(phrase);
        EXPECT_EQ(m_fates[before] == SpeechFate::cut, interrupts) << phrase->name;
        play(300);
        EXPECT_EQ(m_fragments[line], 1) << phrase->name;
    }
}

TEST_F(Commentator, SpeaksTheWholeUtteranceOfAStep)
{
    play(1);
    const int lines[] = {say("miss.justWide"), say("chance.close"), say("missScore.lateLevel")};
    play(600);
    for (const int line : lines)
        EXPECT_EQ(m_fates[line], SpeechFate::heard);
}

TEST_F(Commentator, IsHeardInABreakButNotInAPause)
{
    constexpr float kSilence = -75; // dBFS
    constexpr int kFadeOfPause = 130;
    for (const auto& [screen, isHeard] :
         {std::pair{MatchScreen::periodBreak, true}, {MatchScreen::pause, false}})
    {
        EVENT_post(GameEvent::matchScreenShown, ScreenEvent{screen});
        AUDIO_suspend(); // the window loses the focus for a moment
        AUDIO_releasePendingSfx();
        play(kFadeOfPause);
        const std::size_t begin = m_sound.room().length();
        say("halfTimeSummary.highlightsFollow");
        play(60);
        EXPECT_EQ(Lab::levelOf(m_sound.room().heard(begin)) > kSilence, isHeard) << int(screen);
        EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{screen});
    }
}

// At full time he goes on behind the menu, from which the match can be left.
TEST_F(Commentator, LeavesTheMenusTheirMusicAtFullVolumeIfHeIsInterrupted)
{
    const auto volumeInMenus = []
    {
        AUDIO_leaveMatch();
        MUSIC_playSong(0, 0);
        return AUDIO_streamStatus(MUSIC_sharedStream());
    };
    const int usual = volumeInMenus();
    AUDIO_enterMatch();
    play(1);
    say("verdict.drawnGoalless");
    play(20);
    EXPECT_TRUE(SPEECH_isSpeaking());
    EXPECT_GT(usual, 0);
    EXPECT_EQ(volumeInMenus(), usual);
}

TEST_F(Commentator, IsSilentInPractice)
{
    VAR_setint("OPTIONS/GAMEMODE", 1);
    EXPECT_EQ(say("miss.justWide"), 0);
    VAR_setint("OPTIONS/GAMEMODE", 0);
}
