// lab shape shows two sides on their slots, as the match places them: a table, and a picture with each
// player's cell of the pitch and the reference points.

#include "ai/team/formation/formation.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/formation/slots.h"
#include "ai/team/manager/plan.h"
#include "ai/team/space/space.h"
#include "ai/team/tactics/state.h"
#include "db/database.h"
#include "file/config.h"
#include "file/loader.h"
#include "lab/lab.h"
#include "lab/shape/shape_check.h"
#include "lab/shape/shape_picture.h"
#include "match/ball/possession.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/line_up/line_up.h"
#include "system/settings.h"
#include "tm/bridge/team_sheets.h"

namespace
{

struct Scene
{
    std::string title;
    PlayState state = PlayState::open;
    Vector3 ball;
    std::array<const FormationData*, 2> formations{};
};

std::vector<Scene> restarts()
{
    const PitchModel& pitch = match().pitch;
    return {{"kickoff", PlayState::kickOff, {}},
            {"throwin", PlayState::throwIn, {-pitch.halfWidth, 0, 600}},
            {"corner", PlayState::cornerKick, FIELD_cornerKickSpot({-1, 0, 1})},
            {"goalkick", PlayState::goalKick, FIELD_goalKickSpot({1, 0, -1})},
            {"freekick", PlayState::freeKick, {500, 0, 300}},
            {"penalty", PlayState::penaltyKick, pitch.penaltySpots[1]},
            {"shootout", PlayState::shootoutKick, pitch.penaltySpots[1]}};
}

std::vector<Scene> ninePlaces()
{
    std::vector<Scene> scenes;
    for (const int x : {1300, 0, -1300})
        for (const int z : {-1800, 0, 1800})
            scenes.push_back({"ball at " + std::to_string(x) + "," + std::to_string(z),
                              PlayState::open,
                              {float(x), 0, float(z)}});
    return scenes;
}

std::vector<Scene> everyFormation()
{
    std::vector<Scene> scenes;
    for (const FormationData* formation = FORMATION_first(); formation;
         formation = FORMATION_next(*formation))
        scenes.push_back(
            {.title = std::string(formation->name.view()), .formations = {formation, formation}});
    return scenes;
}

// None, with a message, when the words make no sense.
std::vector<Scene> chooseScenes(const Lab::Arguments& arguments)
{
    if (arguments.has("--all"))
        return everyFormation();
    const std::string home = arguments.words().empty() ? "4_4_2N" : arguments.words()[0];
    const std::string away = arguments.value("--against", home);
    const std::array formations = {FORMATION_findByName(home), FORMATION_findByName(away)};

    std::vector<Scene> scenes = {{home + " against " + away}};
    if (arguments.has("--nine"))
        scenes = ninePlaces();
    else if (arguments.has("--restarts") || arguments.has("--restart"))
        scenes = restarts();
    if (arguments.has("--restart"))
        std::erase_if(scenes,
                      [&](const Scene& scene) { return scene.title != arguments.value("--restart"); });
    Vector3 ball;
    const bool placed = std::sscanf(arguments.value("--ball").c_str(), "%f,%f", &ball.x, &ball.z) == 2;
    if (!formations[0] || !formations[1] || scenes.empty() || placed != arguments.has("--ball"))
    {
        std::printf(
            "lab shape FORMATION [--against FORMATION] [--ball X,Z] [--restart KIND]: one of them is not "
            "known\n");
        return {};
    }
    for (Scene& scene : scenes)
    {
        scene.formations = formations;
        scene.ball = placed ? ball : scene.ball;
    }
    return scenes;
}

void lineUp(const Scene& scene)
{
    BE_startmatch(1);
    for (MatchTeam& team : match().teams)
    {
        const FormationData& formation = *scene.formations[team.index];
        team.playerCount = formation.outfieldCount + 1;
        team.defendedEnd = team.index;
        LINEUP_assignPositions(formation, team);
    }
}

void setUp(const Scene& scene, bool awayWaits)
{
    lineUp(scene);
    const MatchTeam& home = match().teams[0];
    match().tactics.plans[1].defenceSetting = awayWaits ? DefenceSetting::standOff : DefenceSetting::normal;
    match().state.playState = scene.state;
    match().state.restartTeam = 0;
    BALL_reset(scene.ball, KeepHolder::no);
    match().ball.restartSpot = match().ball.outPoint = scene.ball;
    BALL_setPossessor(*home.players[scene.state == PlayState::goalKick ? 0 : 1], Touch::plain);
    // Until the last man has heard who has the ball.
    for (int step = 0; step < 600; step++)
        FORMATION_buildSlots(scene.state, true);
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            ACTOR_of(*player).setPosition(scene.state == PlayState::goalKick
                                              ? FORMATION_slotTarget(*player, scene.state)
                                              : FORMATION_slotPosition(*player));
    AISPACE_rebuildAll();
}

void printTable()
{
    const VoronoiDiagram& diagram = AISPACE_diagram(Partition::combined);
    for (const MatchTeam& team : match().teams)
    {
        const Vector3 reference = match().tactics.reference.points[team.index];
        std::printf("\n%s plays %s round %.0f,%.0f\n", team.index ? "away" : "home",
                    FORMATION_current(team.index)->name.letters.data(), double(reference.x),
                    double(reference.z));
        std::printf("slot position      x      z  square yards  opponent's position\n");
        for (const PlayerRef player : team.onPitch())
        {
            const Vector3 at = PLAYER_getPosition(*player);
            const float area = AISPACE_regionArea(AISPACE_regionOf(Partition::combined, *player), diagram);
            std::printf("%4d %8d %6.0f %6.0f %13.0f %9d\n", player->formationSlot, player->positionCode,
                        double(at.x), double(at.z), double(area / (48 * 48)),
                        AISPACE_ownerAtPlayer(*player)->positionCode);
        }
    }
}

std::optional<Partition> chooseCells(const std::string& whose)
{
    if (whose == "none")
        return {};
    return whose == "home" ? Partition::home : whose == "away" ? Partition::away : Partition::combined;
}

bool showScenes(const std::vector<Scene>& scenes, const Lab::Arguments& arguments)
{
    Lab::ShapePicture picture(int(scenes.size()));
    for (const Scene& scene : scenes)
    {
        setUp(scene, arguments.has("--wait"));
        picture.add(scene.title, chooseCells(arguments.value("--cells")));
        std::printf("\n%s\n", scene.title.c_str());
        printTable();
    }
    for (const char* option : {"--svg", "--png"})
        if (arguments.has(option) && !picture.save(arguments.value(option)))
            return false;
    return true;
}

int show(const Lab::Arguments& arguments)
{
    CONFIG_load(arguments.settings());
    DB::LoadFrontEndDatabases();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    if (!FORMATION_loadIndex())
        return 1;
    TM::buildTeamSheets(VAR_getint("HOME_TEAM"), VAR_getint("AWAY_TEAM"));
    BESIM_init();
    System::AsynchLoader::get().loadAll();
    bool good = false;
    if (arguments.has("--check"))
        good = Lab::checkShapes();
    else if (const std::vector<Scene> scenes = chooseScenes(arguments); !scenes.empty())
        good = showScenes(scenes, arguments);
    BESIM_endMatch();
    EVENT_clearAll();
    return good ? 0 : 1;
}

const Lab::Subject
    kSubject("shape", "two formations on the pitch, and whose part of it is where",
             {{"FORMATION", "the home side's; it is red, plays to the right and has the ball"},
              {"--against FORMATION", "the away side's"},
              {"--ball X,Z", "where the ball lies"},
              {"--restart KIND", "kickoff, throwin, corner, goalkick, freekick, penalty or shootout"},
              {"--wait", "the away side lets the home side come out of its own third"},
              {"--cells WHOSE", "home, away, both or none"},
              {"--nine", "the ball in nine places"},
              {"--restarts", "every restart"},
              {"--all", "every formation"},
              {"--png FILE", "draws the picture"},
              {"--svg FILE", "draws the picture as vectors"},
              {"--check", "compares partition and assignment with answers found by brute force"},
              Lab::kSettingsOption},
             show);

} // namespace
