// `lab tackles`: duels of every kind between two players, counted by outcome or drawn as film strips.
#include "lab/expect.h"
#include "lab/lab.h"
#include "lab/tackles/duels.h"
#include "lab/tackles/film.h"
#include "lab/tackles/match_fouls.h"
#include "match/ball/ball.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/body/ball_hits.h"
#include "render/frame/renderer.h"

namespace Lab
{

namespace
{

// Sums up many duels. The counts overlap, so they needn't add up to the number of duels: one foul
// can also be an attempt, a card and an injury.
struct DuelTally
{
    int duels = 0, attempts = 0, won = 0, missed = 0, dodged = 0, brokenOut = 0, fouls = 0, cards = 0,
        injuries = 0;
    int attemptsWon = 0, manFirst = 0, manFirstUnpunished = 0, unfinished = 0;
    float farthestFoul = 0; // units between the two
    std::bitset<kTasks> tasks;

    void add(const Ring& ring)
    {
        const DuelRecord& duel = ring.record;
        const bool attempted = duel.count(GameEvent::tackleWon) > 0;
        // An attempt has failed if it brought neither the ball nor a foul and the attacker didn't
        // have to break out of it. It is then counted as either missed or dodged.
        const bool failed = attempted && !duel.ballWon && !duel.foul && !duel.brokenOut;
        // He dodged if he was steered off the straight line, which is heading 0, and still has the
        // ball. This reads the live match, so add() must be called before the next begin().
        const bool swerved = ring.heading != 0 && match().ball.possessor == ring.attacker();
        duels++;
        attempts += attempted;
        won += duel.ballWon && !duel.foul;
        attemptsWon += attempted && duel.ballWon;
        missed += failed && !swerved;
        dodged += failed && swerved;
        brokenOut += duel.brokenOut;
        fouls += duel.foul;
        cards += duel.card;
        injuries += duel.injury;
        farthestFoul = std::max(farthestFoul, duel.foulDistance);
        manFirst += duel.manFirst;
        manFirstUnpunished += duel.manFirst && !duel.foul;
        // Once play has stopped, a duel isn't counted as unfinished, whatever tasks the two are
        // in.
        unfinished += ring.isDuelling() && match().state.playState == PlayState::open;
        tasks |= duel.tasks;
    }
};

void printTally(const char* name, const DuelTally& tally)
{
    std::printf("%-20s %6d %6d %6d %6d %6d %6d %6d %6d %6d  ", name, tally.duels, tally.attempts, tally.won,
                tally.missed, tally.dodged, tally.brokenOut, tally.fouls, tally.cards, tally.injuries);
    // The tasks before waitInjured are left out of the list; the others are shown by number.
    for (std::size_t task = std::size_t(Task::waitInjured); task < tally.tasks.size(); task++)
        if (tally.tasks[task])
            std::printf(" %zu", task);
    std::printf("\n");
}

// Returns how many balls, shot at a player's trunk from all sides, come out behind him.
int countBallsThroughTrunk(Ring& ring, Random16& dice, int shots)
{
    constexpr float kFastest = 48;
    int through = 0;
    for (int shot = 0; shot < shots; shot++)
    {
        ring.begin({});
        // begin() has given the attacker the ball, and it must be free before it can be shot.
        BALL_clearPossessor(ring.attacker());
        ring.placeDefender(0, 600, between(dice, -0.5f, 0.5f), 0);
        // Every second shot has the greatest speed, at which the ball moves furthest in a frame
        // and could most easily skip a body between two frames.
        const float speed = shot % 2 ? kFastest : between(dice, 16, kFastest),
                    heading = between(dice, -0.5f, 0.5f);
        const Vector3 trunk = PLAYER_getPosition(ring.defender()) + Vector3{0, between(dice, 54, 72), 0};
        // The negative distance puts the ball before the trunk on its own line of flight: with
        // heading 0 and a distance of 100 it starts 100 units towards -z and flies to +z, into the
        // player.
        BALL_reset(PLANE_offset(trunk, -between(dice, 60, 150), heading), KeepHolder::no);
        BALL_kickWithVelocity(MATCHMATH_fromHeading(heading, speed, 0.3f), ring.attacker(), 0, 0, 0);
        ring.play(12);
        // The attacker is named as the kicker, so the defender becomes the last kicker only if the
        // ball has come off him. The ball's final place isn't looked at.
        through += match().ball.lastKicker != ring.defender();
    }
    return through;
}

// Returns whether the referee gives a penalty for a keeper's slide that takes the man.
bool isKeeperPunished(Ring& ring, Random16& dice)
{
    constexpr int kTries = 100, kLongestAdvantage = 1200;
    // The record may still hold a foul from an earlier duel, so it is only trusted after the first
    // try.
    for (int tries = 0; tries < kTries && !(tries > 0 && ring.record.foul); tries++)
        playKeeperSlide(ring, dice);
    // The penalty may come some time after the contact, so the whole match plays on until it is
    // given or 1200 steps have passed.
    return ring.playMatchUntil([] { return match().state.playState == PlayState::penaltyKick; },
                               kLongestAdvantage);
}

int checkDuels(Ring& ring, int count)
{
    Random16 dice;
    // Keyed by the names in duelKinds(), which the checks below repeat. A name that no kind has
    // would get an empty tally there: "slide" would then give 0 %, below its lower limit of 5, and
    // the check would fail.
    std::map<std::string_view, DuelTally> tallies;
    DuelTally all;
    std::printf("%-20s %6s %6s %6s %6s %6s %6s %6s %6s %6s   tasks\n", "", "duels", "tried", "won", "missed",
                "dodged", "broken", "fouls", "cards", "hurt");
    for (const DuelKind& kind : duelKinds())
    {
        for (int duel = 0; duel < count; duel++)
        {
            kind.play(ring, dice);
            tallies[kind.name].add(ring);
            all.add(ring);
        }
        printTally(kind.name, tallies[kind.name]);
    }

    // The floor of 1 avoids a division by zero: no attempts at all give 0 %.
    const auto percent = [](int part, int whole) { return 100 * float(part) / float(std::max(whole, 1)); };
    // Counts the tasks that none of the duels reached: tackleContact, and the range from
    // organicDefence to jostleTest, the same ones that Ring::isDuelling() looks for.
    int tasksMissing = !all.tasks[std::size_t(Task::tackleContact)];
    for (auto task = std::size_t(Task::organicDefence); task <= std::size_t(Task::jostleTest); task++)
        tasksMissing += !all.tasks[task];
    const DuelTally &front = tallies["standing, front"], &slides = tallies["slide"];
    // If the smallest of these counts is at least 1, each of the outcomes has occurred.
    const int rarest =
        std::min({all.won, all.missed, all.dodged, all.brokenOut, all.fouls, all.cards, all.injuries});
    bool good = expectWithin("times that the rarest outcome occurs", float(rarest), 1, float(all.duels));
    // `&=` doesn't stop at the first failure as `&&` would, so the remaining checks still run.
    good &= expectWithin("tasks of duels that are never entered", float(tasksMissing), 0, 0);
    good &= expectWithin("duels that never end", float(all.unfinished), 0, 0);
    good &= expectWithin("standing tackles from the front that win, %",
                         percent(front.attemptsWon, front.attempts), 25, 85);
    // The distance stays 0 if no contact was reported in any of these duels, and that fails the
    // lower limit of 1.
    good &= expectWithin("units between the two at a foul from the front", front.farthestFoul, 1, 60);
    const DuelTally& lunges = tallies["lunge from behind"];
    good &=
        expectWithin("lunges from behind that are fouls, %", percent(lunges.fouls, lunges.duels), 50, 100);
    good &= expectWithin("slides that meet the man first, %", percent(slides.manFirst, slides.duels), 5, 60);
    good &= expectWithin("of those, the ones that are no foul", float(slides.manFirstUnpunished), 0, 0);
    good &= expectWithin("outnumbered defenders who slide, %",
                         percent(tallies["tactical foul"].attempts, count), 25, 100);
    good &= expectWithin("balls that pass through a trunk", float(countBallsThroughTrunk(ring, dice, count)),
                         0, 0);
    // This comes last because it lets the whole match play on, and begin() wouldn't put the other
    // players back where they were.
    good &= expectWithin("penalties for a keeper who takes the man", isKeeperPunished(ring, dice), 1, 1);
    return good ? 0 : 1;
}

// Films the first duel of the kind in which something happens.
void filmDuel(Ring& ring, DuelFilm& film, const DuelKind& kind, Random16& dice)
{
    constexpr int kTries = 50;
    std::vector<DuelShot> shots;
    ring.film = &shots;
    // Plays the kind at least once, since a climax left from the last strip says nothing about
    // this one. If all 50 tries pass without one, the last is drawn with the climax at -1, which
    // the film treats as its beginning.
    for (int tries = 0; tries < kTries && !(tries > 0 && ring.record.climax >= 0); tries++)
    {
        shots.clear();
        kind.play(ring, dice);
    }
    // `shots` ends with this function, so the ring must not keep a pointer to it.
    ring.film = nullptr;
    const DuelRecord& duel = ring.record;
    // A foul outranks the rest, as in the tally: a ball won by a foul is titled as a foul.
    const char* const outcome = duel.foul        ? "foul"
                                : duel.brokenOut ? "broken out of"
                                : duel.ballWon   ? "won"
                                                 : "not won";
    film.addStrip(std::string(kind.name) + ": " + outcome, shots, duel.climax);
}

int showTackles(const Arguments& arguments)
{
    constexpr int kStripsOfOneKind = 8;
    // Cards and injuries are among the outcomes that checkDuels() requires, so both are switched
    // on.
    std::vector<std::string> settings = {"OPTIONS/INJURIES=1", "OPTIONS/BOOKINGS=1"};
    for (const std::string& setting : arguments.settings())
        settings.push_back(setting);
    if (arguments.has("--match") && arguments.has("--png"))
    {
        const bool drawn =
            drawMatchFouls(arguments.value("--png"), settings, std::uint32_t(arguments.number("--match", 1)),
                           arguments.has("--person") ? HomeSide::eagerPerson : HomeSide::computer);
        SGR_shutdown();
        return drawn ? 0 : 1;
    }
    Ring ring(settings);
    // The result is 1 only if a check fails and --check is given. Without it the table and the
    // checks are printed, but the command succeeds.
    if (!arguments.has("--png"))
        return checkDuels(ring, arguments.number("--duels", 1000)) && arguments.has("--check");

    std::vector<DuelKind> kinds(duelKinds().begin(), duelKinds().end());
    if (arguments.has("--kind"))
        kinds.assign(kStripsOfOneKind, kinds[std::size_t(arguments.number("--kind", 0)) % kinds.size()]);
    DuelFilm film(int(kinds.size()));
    // One generator serves all the strips, so several strips of one kind are drawn from different
    // numbers.
    Random16 dice;
    for (const DuelKind& kind : kinds)
        filmDuel(ring, film, kind, dice);
    return film.save(arguments.value("--png")) ? 0 : 1;
}

const Subject
    kTacklesSubject("tackles", "duels for the ball: tackles, slides, jostles, shielding, feints and blocks",
                    {{"--duels COUNT", "how many of each kind are counted (1000)"},
                     {"--check", "fails if an outcome is missing or out of its range"},
                     {"--png FILE", "draws a film strip of each kind instead"},
                     {"--kind N", "with --png: eight strips of one kind, counted from 0"},
                     {"--match SEED", "with --png: the fouls of a whole match, as the game draws them"},
                     {"--person", "with --match: the home side's player tackles as often as he can"},
                     kSettingsOption},
                    showTackles);

} // namespace

} // namespace Lab
