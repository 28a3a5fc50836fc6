#include "lab/menu/wander.h"

#include <algorithm>
#include <array>
#include <random>

namespace Lab
{
namespace
{

// The rows of the main menu and of the screen with the other ways to play.
enum MainRow
{
    kKickOff,
    kSeasons,
    kModes,
    kLocalNetwork,
    kOnline,
    kSquads,
    kProfiles,
    kOptions
};
enum ModeRow
{
    kPractice,
    kSituation,
    kShootout,
    kTwoLegs,
    kDreamMatch,
    kSharedSide
};

// The focus begins on the row that was used last.
std::string select(int row)
{
    return " row:" + std::to_string(row) + " cross";
}

std::string openMain(MainRow row)
{
    return " main/01_main" + select(row);
}

std::string openMode(ModeRow row)
{
    return openMain(kModes) + " main/modes" + select(row);
}

std::string openSeason(int row)
{
    return openMain(kSeasons) + " championship/start" + select(row);
}

// Whom the keyboard and three pads lead, by the rules of the game: whoever asks for a match plays at home.
// But sides that were chosen hold for the next match, and for as long as several people play at this machine.
class Seats
{
public:
    // Returns the words with which this device asks for the match.
    std::string ask(int device)
    {
        if (!m_areChosen && std::ranges::count(m_sides, '.') >= int(m_sides.size()) - 1)
            seatAlone(device, 'h');
        return press(device);
    }
    void seatAlone(int device, char side)
    {
        m_sides = "....";
        m_sides[std::size_t(device)] = side;
        m_origin = "asked";
    }
    static std::string press(int device) { return device == 0 ? " cross" : " pad:cross"; }
    void choose(const std::string& sides)
    {
        m_sides = sides;
        m_origin = "chosen";
        m_areChosen = true;
    }
    void endMatch() { m_areChosen = false; }
    void forget() { m_sides = "...."; }

    std::string sides() const { return m_sides; }
    // Checks them at a kick-off, and compares the rest with that of the last such kick-off.
    std::string check(const std::string& mode) const
    {
        return " seats:" + m_sides + " same:" + mode + '_' + m_sides + '_' + m_origin;
    }

private:
    std::string m_sides = "....", m_origin;
    bool m_areChosen = false;
};

std::string otherSides(std::string sides)
{
    for (char& side : sides)
        side = side == 'h' ? 'a' : side == 'a' ? 'h' : side;
    return sides;
}

class Planner
{
public:
    Planner(unsigned seed, bool hasPartner) : m_random(seed), m_hasPartner(hasPartner) {}

    Wander plan(int changes)
    {
        using Step = void (Planner::*)();
        constexpr std::array kAlone = {&Planner::playFriendly,   &Planner::playPractice,
                                       &Planner::playSituation,  &Planner::playShootout,
                                       &Planner::playTwoLegs,    &Planner::playSharedSide,
                                       &Planner::playDreamMatch, &Planner::playChampionship,
                                       &Planner::playTournament, &Planner::watchReplay};
        constexpr std::array kTogether = {&Planner::playOnLocalNetwork, &Planner::partBeforeMatch,
                                          &Planner::playOnline};
        m_plan = {"main/title cross", "main/title cross patient"};
        if (m_hasPartner)
            m_plan.words += " patient";
        playPartnersFriendly();
        saveReplay();
        for (int i = 0; i < changes; ++i)
        {
            constexpr int kSharedOfTen = 3;
            const Step step = m_hasPartner && draw(10) < kSharedOfTen
                                  ? kTogether[std::size_t(draw(int(kTogether.size())))]
                                  : kAlone[std::size_t(draw(int(kAlone.size())))];
            (this->*step)();
            if (draw(2) == 0) // it ends some modes, which must not reach others either
                playFriendly();
        }
        m_plan.words += " main/01_main";
        m_plan.partnerWords += " main/01_main";
        return m_plan;
    }

private:
    int draw(int choices) { return int(m_random() % unsigned(choices)); }
    int drawDevice() { return draw(2); }
    void add(const std::string& words) { m_plan.words += words; }

    void chooseTeams() { add(" friendly/teams cross friendly/teams cross"); }

    // Asks for the match on its last screen, and compares it.
    void kickOff(const std::string& mode, const std::string& untilPlay = "")
    {
        add(" friendly/match" + m_seats.ask(drawDevice()));
        add(untilPlay + " play:100" + m_seats.check(mode));
    }

    void leave()
    {
        add(" leave");
        m_seats.endMatch();
    }

    // Keyboard and first pad each go somewhere.
    void chooseSides()
    {
        constexpr std::string_view kPlaces = "h.a";
        m_seats.ask(0);
        std::string sides = m_seats.sides(), moves;
        for (const std::size_t device : {0, 1})
        {
            const auto from = int(kPlaces.find(sides[device])), to = draw(int(kPlaces.size()));
            for (int i = 0; i < std::abs(to - from); ++i)
                moves += std::string(device == 0 ? " " : " pad:") + (to > from ? "right" : "left");
            sides[device] = kPlaces[std::size_t(to)];
        }
        add(" friendly/match down down cross friendly/08_ss" + moves + " wait:10 cross friendly/match");
        m_seats.choose(sides);
    }

    // Looks into another part of the menus, and comes back.
    void lookAround()
    {
        // Whoever has an account comes into the lobby at once, where a partner may be waiting to play him.
        const std::string ways[] = {m_hasAccount ? "" : openMain(kOnline) + " online/58_ps2 triangle",
                                    openMain(kLocalNetwork) + " network/games triangle",
                                    openMode(kPractice) + " friendly/teams triangle main/modes triangle",
                                    openMode(kShootout) + " friendly/teams triangle main/modes triangle",
                                    openMain(kSquads) + " team/squads triangle",
                                    openMain(kOptions) + " options/game triangle"};
        add(ways[draw(int(std::size(ways)))]);
    }

    void playFriendly()
    {
        constexpr int kMostLooks = 3;
        if (draw(3) == 0)
        {
            add(openMain(kKickOff));
            chooseTeams();
            chooseSides();
            add(" triangle friendly/teams triangle triangle");
        }
        for (int looks = draw(kMostLooks); looks > 0; --looks)
            lookAround();
        add(openMain(kKickOff));
        chooseTeams();
        kickOff("friendly");
        if (draw(2) == 0) // in a pause, left and right move nobody
        {
            const std::string same = " same:pause" + std::to_string(++m_pauses);
            add(" play:open wait:5" + same +
                " pause pause/B1_pause right right left triangle play:open wait:5" + same +
                " seats:" + m_seats.sides() + " pause pause/B1_pause up cross left cross");
            m_seats.endMatch();
            return;
        }
        leave();
    }

    void playPractice()
    {
        add(openMode(kPractice));
        chooseTeams();
        kickOff("practice", " play:screen pause/B3a_pse cross");
        leave();
    }

    void playSituation()
    {
        add(openMode(kSituation));
        chooseTeams();
        add(" modes/situation up cross");
        kickOff("situation");
        leave();
    }

    void playShootout()
    {
        add(openMode(kShootout));
        chooseTeams();
        kickOff("shootout", " play:screen pause/kickers cross");
        leave();
    }

    void playTwoLegs()
    {
        add(openMode(kTwoLegs));
        chooseTeams();
        add(" modes/legs cross");
        kickOff("first_leg");
        add(" score:21 finish play:100 seats:" + otherSides(m_seats.sides()) + " finish cst/52_nm_nw cross");
        m_seats.endMatch();
    }

    void playSharedSide()
    {
        add(openMode(kSharedSide));
        chooseTeams();
        m_seats.choose("hh..");
        add(" modes/coop up cross");
        kickOff("shared");
        add(" shared:1");
        leave();
    }

    void playDreamMatch()
    {
        add(openMode(kDreamMatch) + " modes/dream select modes/dream cross friendly/match" +
            m_seats.ask(drawDevice()));
        add(" play:100 seats:" + m_seats.sides()); // its players are drawn anew each time
        leave();
    }

    void playSeason()
    {
        const int device = drawDevice();
        ++m_seasons;
        add(" championship/hub" + Seats::press(device) + " play:50 seats:" + (device == 0 ? "1..." : ".1..") +
            " own:30 finish championship/hub triangle");
        m_seats.seatAlone(device, 'h');
        m_seats.endMatch();
    }

    void playChampionship()
    {
        // A season keeps its own length and difficulty.
        add(openSeason(1) + " championship/draw cross championship/hub" + select(8) +
            " options/game right down right triangle championship/hub row:0");
        playSeason();
    }

    void playTournament()
    {
        add(openSeason(2) + " tournament/rules left up cross tournament/teams square circle cross");
        playSeason();
    }

    void saveReplay()
    {
        add(openMain(kKickOff));
        chooseTeams();
        kickOff("friendly");
        add(" play:2500 game_replay_enter play:10 game_replay_save wait:40 game_replay_exit play:10");
        leave();
    }

    void watchReplay()
    {
        add(openMain(kProfiles) + " profile/list r1 profile/record r1 profile/plays r1 profile/files down");
        for (int i = 0; i < m_seasons; ++i) // the newest file comes first
            add(" down");
        add(" cross play:10 wait:10 game_replay_exit profile/files triangle");
    }

    // ---- With the partner

    // He comes back from each match together with his own options.
    void playPartnersFriendly()
    {
        m_plan.partnerWords += openMain(kKickOff) +
                               " friendly/teams cross friendly/teams cross friendly/match "
                               "cross play:100 same:partner leave";
    }

    void meet()
    {
        add(openMain(kLocalNetwork) + " network/games cross network/room see:pc_machine_num=2 left cross");
        m_plan.partnerWords +=
            openMain(kLocalNetwork) + " network/games wait:150 see:pc_game_num=1 right cross";
    }

    // The match ends when the partner leaves it. If his side doesn't get the ball before half-time, his pause
    // is that break, in which the home side comes first.
    void playTogether(const std::string& mode, const std::string& backTo)
    {
        add(" friendly/08_ss left see:away=1 cross friendly/teams cross friendly/match turn cross play:open "
            "wait:5 seats:h... same:" +
            mode + " play:screen online/70_ps2 wait:60 cross " + backTo + " triangle");
        m_plan.partnerWords +=
            " friendly/08_ss right friendly/teams turn right cross play:open wait:5 seats:a... same:" + mode +
            " play:300 pause turn pause/B1_pause up cross left cross " + backTo + " triangle";
        playPartnersFriendly();
        m_seats.forget();
        m_seats.endMatch();
    }

    void playOnLocalNetwork()
    {
        meet();
        playTogether("network", "network/games");
    }

    // The host leaves while both choose their sides.
    void partBeforeMatch()
    {
        meet();
        add(" friendly/08_ss wait:60 triangle wait:20 left cross network/games triangle");
        m_plan.partnerWords += " friendly/08_ss network/games triangle";
    }

    void playOnline()
    {
        const std::string enter =
            openMain(kOnline) + (m_hasAccount ? " online/lobby" : " online/58_ps2 cross online/lobby");
        m_hasAccount = true;
        add(enter + " cross online/search");
        m_plan.partnerWords += enter + " see:cell1_1.who=Player wait:300 cross online/search";
        playTogether("online", "online/lobby");
    }

    std::mt19937 m_random;
    const bool m_hasPartner;
    Wander m_plan;
    Seats m_seats;
    int m_pauses = 0, m_seasons = 0; // so far
    bool m_hasAccount = false;       // whoever has one comes into the lobby without a press
};

} // namespace

Wander planWander(unsigned seed, int changes, bool hasPartner)
{
    return Planner(seed, hasPartner).plan(changes);
}

} // namespace Lab
