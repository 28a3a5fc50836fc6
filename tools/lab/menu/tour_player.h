// Follows the words of a tour (tours.h): presses keys, lets matches run, and checks what the menus and the
// match show. The game reads its devices from here. tour_words.cpp says what each word does.
#pragma once

#include "kiv/image/geometry.h"
#include "lab/menu/menu_session.h"
#include "platform/devices.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Lab
{

class TourPlayer
{
public:
    // Writes a picture of each screen into the folder, unless that is empty.
    TourPlayer(std::string_view words, std::string folder);
    ~TourPlayer();
    TourPlayer(const TourPlayer&) = delete;
    TourPlayer& operator=(const TourPlayer&) = delete;

    // To be called before each frame of the game.
    const DeviceState& advance();
    // To be called when the program has ended.
    void finish();
    int faults() const { return m_faults; }

private:
    // ---- The words

    static constexpr std::string_view kEnds = "ends";

    // By the whole word, or by its beginning up to the colon ("play:"), behind which the function's argument
    // stands. The functions of words that take time are called again before each frame, until they return
    // true.
    static const std::map<std::string_view, bool (*)(TourPlayer& tour, const std::string& argument)>
        kWordsThatTakeTime;
    static const std::map<std::string_view, void (*)(TourPlayer& tour, const std::string& argument)>
        kWordsDoneAtOnce;

    // Returns whether the word is done with.
    bool follow(const std::string& word);
    static bool isScreen(const std::string& word)
    {
        return word.find('/') != word.npos && word.find(':') == word.npos;
    }
    bool isEarlyPress() const { return m_next < m_words.size() && m_words[m_next].starts_with("early:"); }

    void report(const std::string& fault);
    void reportAll(const std::vector<std::string>& faults);
    // Reports the present word with this explanation, unless what it says holds.
    void expect(bool holds, const std::string& explanation);

    // ---- Devices and pictures

    void plugPads();
    void press(const std::string& key, MenuDevice device = MenuDevice::keyboard);
    // Moves the pointer to "300,200", a place on the stage, as a hand does: over everything that lies on the
    // way. There it rests, or clicks at once. Returns whether that is done.
    bool movePointer(const std::string& place, bool clicks);
    // Writes as a person does: five signs a second, each with its key, and Enter. Returns whether that is
    // done.
    bool writeLine(std::string_view text);
    void writePicture(std::string name);
    static void limitPictures(int perSecond);

    // ---- Menus

    // A press during a screen's motion is lost, so the steps on the screen are counted from now on.
    void await(const std::string& screen);
    // Called for each step of the game. Linked machines take the same steps, so that all of them see a screen
    // that one of them leaves at once; they read the devices more often or less often than that.
    void countStep();
    bool waitFor(const std::string& screen);
    // Over a match any screen, elsewhere the one that the next word names.
    bool hasScreenJustCome() const;
    // Returns whether "name=value" holds for a variable of the screen's script.
    static bool isSeen(const std::string& what);
    // Returns whether the focus is there.
    bool moveToRow(const std::string& row);
    // Puts words behind "columns": they choose each column of the statistics twice, and compare the screen
    // with the season after each time.
    void sortByAllColumns();
    // Reports what is different since the present word came for the first time in the tour.
    void compareState();

    // ---- The match

    void stepMatch() const;
    // Goals that fall after setScore() don't count, so that a tour knows how its match ends. Only the goal
    // with which the rules credit the winner of a shoot-out stays.
    void setScore(int home, int away);
    void keepScore() const;
    // The match's own loop keeps to the clock; a tour runs its steps as fast as it can.
    bool playMatch(const std::string& length);
    // Until the ball has gone out so often, and play goes on.
    bool playUntilOut(int times);
    // Past introductions, stoppages and replays, until everything shows that belongs to open play.
    bool playUntilOpen();
    bool playUntilPossession();
    // As a player in a hurry would. Done when the match is left, or when the second leg of a tie begins.
    bool finishMatch();
    // The first press may only skip a presentation.
    bool openPause();

    // ---- Other machines, and the program

    // While the game waits for other machines, it reads the devices much more often.
    bool isFrameOver();
    // Until that has ended the link. In a match, the first presses skip what is presented. A press may also
    // open the menu, which another one closes.
    bool holdEscape();
    // Returns whether the wait for other machines is over.
    bool escapeWait(bool endsLink);
    // From the first main menu on.
    void startAgain(int times);

    const std::string m_folder;
    std::vector<std::string> m_words, m_answers;              // m_answers: keys that finish a match
    std::map<std::string, std::vector<std::string>> m_states; // by the word that asked for each first
    std::size_t m_next = 0;                                   // the present word
    DeviceState m_devices;
    std::string m_held, m_pressed;
    MenuDevice m_pressingDevice = MenuDevice::keyboard;
    KivPoint m_pointer{}; // on the stage
    int m_pause = 0, m_lastPicture = 0, m_waited = 0, m_faults = 0;
    std::string m_awaited; // a screen
    int m_steps = 0;       // of the game, for the present word
    int m_stepsThere = 0, m_pictureOfStep = 0;
    bool m_hasSettled = false; // the awaited screen has come, and its motion was over
    bool m_hasWaited = false;  // for other machines
    bool m_isPatient = false;
    std::optional<int> m_finishedPass;
    struct
    {
        std::array<int, 2> goals;
        int pass; // the match that it belongs to, by GAME_pass; 0 for none
    } m_score{};
    int m_rounds = 0;
    std::size_t m_freeWhenWarm = 0;
    std::uint64_t m_lastFrame = 0;
    bool m_isAdvancing = false;
};

} // namespace Lab
