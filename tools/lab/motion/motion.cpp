// lab motion: lists the moves, draws contact sheets of them, and checks them all.

#include "lab/lab.h"
#include "lab/motion/motion_check.h"
#include "system/angle.h"
#include "system/number.h"

#include <set>

using namespace Animation;
using Lab::kMetres;

// Puts one event into a short phrase for the line of its move. The kind decides which member of
// the event is read, so a new kind needs a case that reads its own member. Lengths become metres
// through kMetres, and speeds, kept per frame, are also multiplied by 60 frames a second.
static std::string text(const SequenceEvent& event)
{
    char text[80];
    // Whatever exceeds the buffer is cut off, not written past its end: 79 characters at most, and
    // the degree sign may take more than one.
    const auto say = [&](const char* format, auto... values)
    { std::snprintf(text, sizeof text, format, values...); };
    const auto degrees = [](float turns) { return int(std::lround(turns * 360)); };
    switch (event.kind)
    {
    case EventKind::ballContact:
        say("%d: ball met %d° %.2f m, %.2f m high", event.frame, degrees(event.contact.angle),
            event.contact.distance * kMetres, event.contact.height * kMetres);
        break;
    case EventKind::ballPath:
    case EventKind::ballKick:
        // Component 1 of the normal, its height, is left out, so this is the direction over the
        // ground alone.
        say("%d: rebounds from a part that faces %d° at %.1f m/s", event.frame,
            degrees(MATH_atan2(event.part.normal[0], event.part.normal[2])), event.part.speed * 60 * kMetres);
        break;
    case EventKind::ballRelease:
        say("%d: ball let go %d° %.2f m, %.2f m high", event.frame, degrees(event.release.angle),
            event.release.distance * kMetres, event.release.height * kMetres);
        break;
    case EventKind::ballInHand:
    case EventKind::ballInOtherHand:
        // The hold covers a span of frames, so its last frame is printed as well as its first.
        say("%d to %d: ball in the %s hand", event.frame, event.hold.lastFrame,
            event.kind == EventKind::ballInHand ? "left" : "right");
        break;
    case EventKind::way:
        say("leads %d°", degrees(event.way.direction));
        break;
    case EventKind::idleWeight:
        say("weight %d", int(event.count));
        break;
    case EventKind::setSpeed:
        say("for %.1f", event.number);
        break;
    case EventKind::touchDelay:
        say("delay %d", int(event.count));
        break;
    // Other kinds still appear, by their number, so that the list doesn't hide them.
    default:
        say("%d: event %d", event.frame, int(event.kind));
    }
    return text;
}

static void listSequence(const Sequence& move)
{
    // The way from the first frame to the last in a straight line; a move that returns to its
    // start shows hardly any distance, however far it went between.
    const PlaneHeading way = move.getDisplacement(0, move.length(), 0, false);
    // Moves run at 60 frames a second: 90 frames last 1.5 s, and 3 m in that time are listed as
    // 2.0 m/s.
    const float seconds = move.length() / 60, far = way.distance * kMetres;
    const auto degrees = [](float turns) { return int(std::lround(turns * 360)); };
    // Below 2 cm the direction of the way means nothing, so 0 is printed instead.
    std::printf("%-28s %3d %8x %4.0f %6.2f m %5d° %5.1f m/s %5d°", move.name.c_str(), move.category,
                move.flags, move.length(), far, far < 0.02f ? 0 : degrees(MATCHMATH_wrapTurn(way.heading)),
                far / seconds, degrees(move.getTurn(false, 0, move.length())));
    // Comparing addresses finds the first event, which works because the loop takes references and
    // not copies.
    for (const SequenceEvent& event : move.events)
        std::printf("%s%s", &event == &move.events.front() ? "  " : "; ", text(event).c_str());
    // A move may have no default link, hence the test for null before its speed is read.
    if (const ItemLink* const enter = move.getDefaultLink(); enter && enter->speed > 0)
        std::printf("; enters at %.1f m/s, phase %.2f", enter->speed * 60 * kMetres, enter->phase);
    if (const ItemLink& next = move.successorLink; next.kind == ItemLink::Kind::moveGroup && next.speed > 0)
        std::printf("; runs on at %.1f m/s", next.speed * 60 * kMetres);
    std::printf("\n");
}

static void listGroup(const MoveGroup& group)
{
    std::printf("%-28s runs to all sides:", group.name.c_str());
    // Leaves out the last row. Written as i + 1 < size, the test also holds up for a group without
    // rows, where size - 1 would wrap round to a huge number. The direction changes its sign for
    // the list, and the speed is that of the row's last entry, so each listed row needs at least
    // one.
    for (std::size_t i = 0; i + 1 < group.rows.size(); ++i)
        std::printf(" %ld° to %.1f m/s", std::lround(MATCHMATH_wrapTurn(-group.rows[i].direction) * 360),
                    group.rows[i].group->entries.back().speed * 60 * kMetres);
    std::printf("\n");
}

static void listSet(const SpeedSet& set)
{
    std::printf("%-28s set:", set.name.c_str());
    for (const SpeedSet::Clip& clip : set.clips)
        std::printf(" %s", clip.sequence->name.c_str());
    std::printf("\n");
}

static void listList(const ItemList& list)
{
    std::printf("%-28s list:", list.name.c_str());
    for (const auto& item : list.items)
        std::printf(" %s", item->name.c_str());
    std::printf("\n");
}

// Prints a line for each sequence, move group, speed set and list. The type is tested before each
// cast, as static_cast checks nothing itself; items of other types, such as speed groups, get no
// line.
static int list(const SequenceBank& bank)
{
    std::printf("%-28s cat    flags len      way    to     speed  turns  events\n", "name");
    for (const auto& item : bank.items())
    {
        if (item->type == ItemType::sequence)
            listSequence(static_cast<const Sequence&>(*item));
        else if (item->type == ItemType::moveGroup)
            listGroup(static_cast<const MoveGroup&>(*item));
        else if (item->type == ItemType::speedSet)
            listSet(static_cast<const SpeedSet&>(*item));
        else if (item->type == ItemType::list)
            listList(static_cast<const ItemList&>(*item));
    }
    return 0;
}

static constexpr int kShots = 12;

// At least two, since framesToShow divides by one less than this. The sheet is laid out with the
// same number, so a row and its columns agree.
static int shotsOf(const Lab::Arguments& arguments)
{
    return std::max(arguments.number("--shots", kShots), 2);
}

// The frames in which something happens are among those shown.
static std::vector<int> framesToShow(const Sequence& move, const Lab::Arguments& arguments)
{
    // --from is held within the move, so a number past its end shows the last frame.
    const int last = int(move.length()), first = std::clamp(arguments.number("--from", 0), 0, last),
              shots = shotsOf(arguments);
    std::vector<int> frames;
    // Spreads the shots evenly, with both ends included: 12 shots of a move of 60 frames fall on
    // 0, 5, 11, 16, 22 and so on up to 60.
    for (int i = 0; i < shots; ++i)
        frames.push_back(first + int(std::lround(float(i * (last - first)) / float(shots - 1))));
    // Moves the nearest shot onto the contact instead of adding one, so the number of shots stays
    // the same. With the frames above, a contact at 18 replaces 16.
    for (const SequenceEvent& event : move.events)
        if (event.kind == EventKind::ballContact)
            *std::ranges::min_element(frames, {}, [&](int frame) { return std::abs(frame - event.frame); }) =
                event.frame;
    return frames;
}

// Adds one row to the sheet. An item that is neither a move group nor a sequence gets a row with
// its name but without shots or path.
static void draw(Lab::MotionSheet& sheet, Lab::MovePlayer& player, const BankItem& item,
                 const Lab::Arguments& arguments)
{
    std::vector<Lab::BodyShot> shots;
    std::vector<Vector3> path;
    if (item.type == ItemType::moveGroup)
    {
        const auto& group = static_cast<const MoveGroup&>(item);
        const float speed = NUMBER_read<float>(arguments.value("--speed")).value_or(5),
                    looks = NUMBER_read<float>(arguments.value("--looks")).value_or(0);
        for (int i = 0; i < shotsOf(arguments); ++i)
        {
            // Twelve shots stand at 0, 1/12 and so on to 11/12. They stop short of 1, where a loop
            // would show its first pose again.
            shots.push_back(player.shot(group, speed, looks, float(i) / float(shotsOf(arguments))));
            path.push_back(shots.back().root);
        }
    }
    else if (item.type == ItemType::sequence)
    {
        const auto& move = static_cast<const Sequence&>(item);
        for (const int frame : framesToShow(move, arguments))
            shots.push_back(player.shot(move, float(frame)));
        // The path takes every frame, both ends included, and not just those shown, so it stays
        // smooth when there are few shots.
        for (int i = 0; i <= int(move.length()); ++i)
            path.push_back(move.getRootPosition(float(i), false) * kMetres);
    }
    sheet.addRow(item.name, shots, path);
}

static int drawMoves(Lab::MovePlayer& player, const Lab::Arguments& arguments)
{
    const std::string file = arguments.value("--png");
    if (file.empty())
    {
        std::fprintf(stderr, "lab motion: --png FILE must say where to draw the moves\n");
        return Lab::kUsageError;
    }
    // All names are looked up before anything is drawn, so a misspelt one ends the command without
    // writing a picture. The pointers refer to items of the player's bank, which has to outlive
    // them.
    std::vector<const BankItem*> items;
    for (const std::string& name : arguments.words())
    {
        const BankItem* const item = MOVEGROUP_findByName(player.bank(), name);
        if (!item)
        {
            std::printf("no move is called %s\n", name.c_str());
            return 1;
        }
        items.push_back(item);
    }
    Lab::MotionSheet sheet(shotsOf(arguments), int(items.size()));
    for (const BankItem* const item : items)
        draw(sheet, player, *item, arguments);
    if (!sheet.save(file))
        return 1;
    std::printf("%s\n", file.c_str());
    return 0;
}

// Collects the sequences that speed groups play; check tells findFaults which moves are among
// them. They are known by address, so the set fits only the bank it was made from.
static std::set<const Sequence*> loopsOf(const SequenceBank& bank)
{
    std::set<const Sequence*> loops;
    for (const auto& item : bank.items())
        if (item->type == ItemType::speedGroup)
            for (const SpeedGroup::Entry& entry : static_cast<const SpeedGroup&>(*item).entries)
                loops.insert(entry.sequence.item);
    return loops;
}

// Returns how many sets by height miss the ball.
static int checkSets(Lab::MovePlayer& player)
{
    constexpr float kMayMiss = 0.1f; // metres
    int faulty = 0;
    float worst = 0;
    for (const auto& item : player.bank().items())
    {
        if (item->type != ItemType::speedSet)
            continue;
        const Lab::SetMiss miss =
            Lab::worstMissOfSet(player, static_cast<const SpeedSet&>(*item)).value_or(Lab::SetMiss{});
        // Taken before the limit is applied, so the closing line also tells how near the sets
        // without a fault come: a miss of 8 cm is counted here but not reported.
        worst = std::max(worst, miss.metres);
        if (miss.metres < kMayMiss)
            continue;
        std::printf("%s: misses a ball %.1f units high by %.0f cm\n", item->name.c_str(), miss.height,
                    miss.metres * 100);
        ++faulty;
    }
    std::printf("the sets by height miss the ball by up to %.1f cm\n", worst * 100);
    return faulty;
}

// Runs the checks one after another and adds up what they find. The result serves as the exit
// code: 1 if there was a fault, otherwise 0.
static int check(Lab::MovePlayer& player)
{
    const std::set<const Sequence*> loops = loopsOf(player.bank());
    int moves = 0, faulty = 0;
    for (const auto& item : player.bank().items())
    {
        if (item->type != ItemType::sequence)
            continue;
        const auto& move = static_cast<const Sequence&>(*item);
        const std::vector<std::string> faults = Lab::findFaults(player, move, loops.contains(&move));
        for (const std::string& fault : faults)
            std::printf("%s: %s\n", move.name.c_str(), fault.c_str());
        ++moves;
        // Adds one for a move, however many faults it has. Missing feet and faulty sets are added
        // to the same total further down.
        faulty += !faults.empty();
    }
    for (const std::string& fault : Lab::findMissingFeet(player.bank()))
    {
        std::printf("%s\n", fault.c_str());
        ++faulty;
    }
    faulty += checkSets(player);
    std::printf("%d moves, %d faulty\n", moves, faulty);
    // Printed for information: the slides don't count as faults and leave the result as it is.
    for (const auto& item : player.bank().items())
        if (item->type == ItemType::moveGroup)
            std::printf("%s: between its loops a standing foot slides up to %.1f cm\n", item->name.c_str(),
                        Lab::slideBetweenLoops(player, static_cast<const MoveGroup&>(*item)) * 100);
    return faulty > 0;
}

static int show(const Lab::Arguments& arguments)
{
    Lab::MovePlayer player;
    if (!player.ready())
        return 1;
    // --check wins over --list, and --list over names to draw. Without names the moves are listed,
    // even if --png is given.
    if (arguments.has("--check"))
        return check(player);
    if (arguments.has("--list") || arguments.words().empty())
        return list(player.bank());
    return drawMoves(player, arguments);
}

// --speed and --looks are read for move groups only, --from for single moves only; given for the
// other sort, they are ignored without a message.
static const Lab::Subject kSubject(
    "motion", "how players move: lists, draws and checks all moves",
    {{"NAME ...", "moves to draw, a row each"},
     {"--png FILE", "where to draw them; may end in .svg"},
     {"--shots COUNT", "how many moments of each; fewer leave more room for one who lies"},
     {"--from FRAME", "the first frame to show"},
     {"--speed METRES", "for groups: the speed, in metres a second"},
     {"--looks DEGREES", "for groups: how far left of the path the player faces"},
     {"--list", "every move with its length, distance, speed and events"},
     {"--check", "checks feet, joints, ground, weight, loops, ends, mirror images, touches and sets"}},
    show);
