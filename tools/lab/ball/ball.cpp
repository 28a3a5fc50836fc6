// lab ball [--kick NAME | --kick X,Y,Z [--from X,Z] [--spin S]] [--png FILE] [SETTING=VALUE …]
// Kicks the ball and follows its path: a line each thing that happens; FILE shows it from above and from the
// side. Without --kick every known kick is listed.

#include "match/ball/ball.h"
#include "file/config.h"
#include "file/loader.h"
#include "geom2d/measure.h"
#include "lab/drawing/board.h"
#include "lab/expect.h"
#include "lab/lab.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/ball/tables.h"
#include "match/core/match.h"
#include "match/pitch/boards.h"
#include "system/settings.h"

namespace
{

// Here x runs across the pitch, y up and z along it. Places are in units, velocities in units a
// frame at 60 frames a second.
struct Kick
{
    const char* name;
    const char* what;
    Vector3 from;
    Vector3 velocity;
    float spin = 0;
};
constexpr float kMetre = 52.5f;
// The roll's {7, 0, 5.25} is 8.75 units a frame long; times 60 and divided by kMetre, that is the
// 10 m/s of its text. A new row needs a name of its own, as kickFrom takes the first that matches.
constexpr Kick kKicks[] = {
    {"goalkick", "a goal kick, 32 m/s", {-464, 0, -2944}, {4, 17.5f, 22}},
    {"lob", "a long ball out of the own half", {-300, 0, -2000}, {3, 9, 17}},
    {"drive", "a low shot from 25 yards", {200, 0, 2000}, {-4, 3.5f, 29}},
    {"curl", "a free kick round the wall", {-450, 0, 2180}, {15, 6, 21}, -0.05f},
    {"post", "off the post", {0, 0, 2380}, {7.1f, 3, 28}},
    {"bar", "off the bar and back", {0, 0, 2380}, {0, 7.2f, 28}},
    {"net", "into the roof of the net", {60, 0, 2580}, {0, 6.6f, 25}},
    {"wide", "wide of the goal, off the boards", {300, 0, 2380}, {6, 3, 28}},
    {"roll", "along the ground to a team mate, 10 m/s", {0, 0, 0}, {7, 0, 5.25f}},
    {"drop", "dropped from 2 m", {0, 105, 0}, {0, 0, 0}},
};

struct Happening
{
    std::uint32_t flag;
    const char* what;
    Lab::Colour colour;
};
constexpr Happening kHappenings[] = {
    {kPathGround, "touches the ground", Lab::kOrange},
    {kPathApex, "is at its highest", Lab::kBlue},
    {kPathPost, "hits a post", Lab::kRed},
    {kPathBar, "hits the bar", Lab::kRed},
    {kPathEnteredGoal, "is in the goal", Lab::kGreen},
    {kPathPerimeter, "comes off a board", Lab::kPurple},
    {kPathHopStarts, "hops off a bump", Lab::kGrey},
};

// Used by both tell and View::path, so that what is printed and what is dotted in the picture
// agree. A top no higher than 3 units is left out.
bool isWorthTelling(const BallPathEntry& entry, const Happening& happening)
{
    return entry.flags & happening.flag && (happening.flag != kPathApex || entry.position.y > 3);
}

// The whole way of the ball until it rests, at most eight seconds.
std::vector<BallPathEntry> follow(const Kick& kick)
{
    BALL_reset(kick.from, KeepHolder::no);
    const float speed = MATCHMATH_planarLength(kick.velocity);
    BALL_launch(kick.velocity, kick.spin, BALL_liftFromVelocity(kick.velocity.y, speed), BallPath::kFrames);
    // Entry 0 is the start with no flags, so entry i stands for i frames after the kick, and a
    // search for the first touch cannot stop at the start.
    std::vector<BallPathEntry> way = {{kick.from, 0}};
    for (int frame = 0; frame < match().ball.path.count; frame++)
    {
        way.push_back(*BALL_getPathEntry(frame));
        if (way.back().flags & kPathAtRest)
            break;
    }
    return way;
}

// Prints what happens frame by frame, then how the way ends, then its distances and height. The
// way must not be empty, since its first and last entries are read; follow gives at least the
// start.
void tell(const std::vector<BallPathEntry>& way)
{
    std::uint32_t before = 0;
    const auto line = [&](std::size_t frame, const char* what)
    {
        const Vector3 p = way[frame].position;
        std::printf("%5.2f s  %7.0f %6.0f %7.0f  %s\n", double(frame) / 60, double(p.x), double(p.y),
                    double(p.z), what);
    };
    std::printf("   time        x      y       z\n");
    for (std::size_t i = 0; i < way.size(); i++)
    {
        for (const Happening& happening : kHappenings)
            if (isWorthTelling(way[i], happening))
                line(i, happening.what);
        const std::uint32_t now = way[i].flags;
        if (now & kPathNetParts && !(before & kPathNetParts))
            line(i, "is caught by the net");
        if (now & kPathOut && !(before & kPathOut))
            line(i, "is out");
        before = now;
    }
    line(way.size() - 1, way.back().flags & kPathAtRest ? "lies still" : "still moves after eight seconds");

    const auto touches = [](const BallPathEntry& entry)
    { return entry.flags & (kPathGround | kPathRolling); };
    const auto landing = std::find_if(way.begin(), way.end(), touches);
    const auto highest = std::max_element(way.begin(), way.end(),
                                          [](const BallPathEntry& a, const BallPathEntry& b)
                                          { return a.position.y < b.position.y; });
    // Measured straight from the start to the entry and not along the way, so the detour of a
    // curled shot does not count.
    const auto metres = [&](const BallPathEntry& entry)
    { return double(MATCHMATH_planarDistance(way[0].position, entry.position) / kMetre); };
    // Without any touch of the ground the last entry stands in for the landing, and the first two
    // figures are equal.
    std::printf("%.1f m to the first touch of the ground, %.1f m in all, %.1f m high\n",
                metres(landing == way.end() ? way.back() : *landing), metres(way.back()),
                double(highest->position.y / kMetre));
}

// What of the pitch is shown: as much as the balls need.
struct Extent
{
    // The corners begin inside out, so that the first point included sets both of them in x and z.
    // The heights begin at 0, so the ground is always in view.
    Vector3 low{1e9f, 0, 1e9f}, high{-1e9f, 0, -1e9f};

    explicit Extent(const std::vector<std::vector<BallPathEntry>>& ways)
    {
        for (const auto& way : ways)
            for (const BallPathEntry& entry : way)
                include(entry.position);
        const float margin = std::max(80.0f, 0.05f * (high.z - low.z));
        include(low - Vector3{margin, 0, margin});
        include(high + Vector3{margin, 100, margin});
        // A ball that hardly moves along the pitch still needs room.
        const float more = std::max(0.0f, 500 - (high.z - low.z) / 2);
        // For a ball that stays at x = z = 0 the margin of 80 lets z run from -80 to 80; more is
        // then 420, and the length shown becomes 1000 units.
        low.z -= more;
        high.z += more;
    }
    void include(Vector3 p)
    {
        low = {std::min(low.x, p.x), 0, std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    // The units of the pitch that one pixel covers: 1000 units over 1500 pixels give 0.67. draw
    // multiplies its distances by this, so that the texts keep their places at any scale.
    double pixel() const { return double(high.z - low.z) / kWidth; }

    static constexpr int kWidth = 1500;
};

// From above with z to the right, or from the side: the same z, and the height.
struct View
{
    Lab::Board& board;
    const Extent& extent;
    bool above;

    // From above, extent.low.x lands 40 pixels under the ground line of the side view, and greater
    // x lies further down. With x from -80 to 80 and 0.67 units a pixel, that is from -26.7 to
    // -186.7.
    Lab::Point at(Vector3 p) const { return {p.z, above ? extent.low.x - p.x - 40 * extent.pixel() : p.y}; }
    // Takes two opposite corners in space and flattens them, so that one call shows the goal's
    // width and depth from above, and its height and depth from the side.
    void box(Vector3 a, Vector3 b) const
    {
        const Lab::Point p = at(a), q = at(b);
        const Lab::Point corners[] = {{p.x, p.y}, {q.x, p.y}, {q.x, q.y}, {p.x, q.y}, {p.x, p.y}};
        board.curve(corners, Lab::kGrey, 1);
    }
    void pitch() const
    {
        const PitchModel& pitch = match().pitch;
        const float w = pitch.halfWidth, l = pitch.halfLength;
        const float goal = PitchModel::kGoalMouthHalfWidth + PitchModel::kPostThickness;
        const float top = PitchModel::kCrossbarHeight + PitchModel::kBarThickness / 2;
        if (above)
        {
            box({-w, 0, -l}, {w, 0, l});
            box({-w, 0, 0}, {w, 0, 0});
        }
        else
            board.line({extent.low.z, 0}, {extent.high.z, 0}, Lab::kGrey, 1);
        for (const float side : {-1.0f, 1.0f})
        {
            if (above)
                box({-PitchModel::kPenaltyAreaHalfWidth, 0, side * pitch.penaltyAreaLine},
                    {PitchModel::kPenaltyAreaHalfWidth, 0, side * l});
            box({-goal, 0, side * l}, {goal, top, side * (l + PitchModel::kNetDepthHigh)});
        }
    }
    void path(const std::vector<BallPathEntry>& way, Lab::Colour colour) const
    {
        std::vector<Lab::Point> points;
        for (const BallPathEntry& entry : way)
            points.push_back(at(entry.position));
        board.curve(points, colour, 1.5);
        for (const BallPathEntry& entry : way)
            for (const Happening& happening : kHappenings)
                if (isWorthTelling(entry, happening))
                    board.dot(at(entry.position), happening.colour, 3);
    }
};

bool draw(const std::vector<std::vector<BallPathEntry>>& ways, const std::vector<std::string>& names,
          const std::string& file)
{
    const Extent extent(ways);
    // The 70 pixels over the highest point make room for the names, 25 below the top, and the
    // legend, 45 to 49 below it.
    const double pixel = extent.pixel(), left = extent.low.z, top = extent.high.y + 70 * pixel;
    // The greatest x shown is drawn 40 pixels further down than the width of the extent, and the
    // bottom is at 50, which leaves 10 pixels under it.
    Lab::Board board(Extent::kWidth, {left, top, extent.high.z, extent.low.x - extent.high.x - 50 * pixel});
    std::size_t number = 0;
    // The view from above must come first: the white room of the side view is laid over whatever
    // it drew too high.
    for (const bool above : {true, false})
    {
        const View view{board, extent, above};
        if (!above) // the pitch from above may reach up here
        {
            // Halfway between the ground line at 0 and the topmost x of the other view at -40
            // pixels, so the fill covers none of the paths seen from above.
            const double bottom = -20 * pixel, right = extent.high.z;
            const Lab::Point room[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
            board.fill(room, Lab::kWhite);
        }
        view.pitch();
        for (std::size_t i = 0; i < ways.size(); i++)
            view.path(ways[i], Lab::colourOf(i));
    }
    for (const std::string& name : names)
    {
        board.text({left + (15 + 110 * double(number)) * pixel, top - 25 * pixel}, name,
                   Lab::colourOf(number), 16);
        number++;
    }
    double x = left + 15 * pixel;
    for (const Happening& happening : kHappenings)
    {
        board.dot({x, top - 45 * pixel}, happening.colour, 4);
        board.text({x + 8 * pixel, top - 49 * pixel}, happening.what, Lab::kBlack, 12);
        x += 165 * pixel;
    }
    return board.save(file);
}

// Reads exactly as many numbers as the span holds. strtof skips leading blanks, so "4 9 22" is
// read as well as "4,9,22".
bool readNumbers(const std::string& text, std::span<float> numbers)
{
    const char* at = text.c_str();
    for (float& number : numbers)
    {
        char* end;
        number = std::strtof(at, &end);
        if (end == at)
            return false;
        at = *end == ',' ? end + 1 : end;
    }
    return *at == 0;
}

// Looks among the names first, and only then reads the text as a velocity. A kick made from
// numbers starts on the ground, because --from gives just x and z.
std::optional<Kick> kickFrom(const Lab::Arguments& arguments)
{
    const std::string wanted = arguments.value("--kick");
    for (const Kick& kick : kKicks)
        if (wanted == kick.name)
            return kick;
    Kick kick{"kick", "", {}, {}, 0};
    std::array<float, 3> velocity;
    std::array<float, 2> from;
    if (!readNumbers(wanted, velocity) || !readNumbers(arguments.value("--from", "0,0"), from))
        return {};
    kick.velocity = {velocity[0], velocity[1], velocity[2]};
    kick.from = {from[0], 0, from[1]};
    kick.spin = std::strtof(arguments.value("--spin", "0").c_str(), nullptr);
    return kick;
}

// --- the check: the dry ball against measurements of a real one

constexpr float kMetrePerSecond = kMetre / 60;

// Looks for the highest point from the first touch of the ground on, so that the 2 m at the start
// do not count. Without a touch the range is empty and the result is 0, less than check accepts.
float reboundOfDrop()
{
    const auto way = follow({"", "", {0, 2 * kMetre, 0}, {}});
    const auto bounce =
        std::ranges::find_if(way, [](const auto& entry) { return entry.flags & kPathGround; });
    float highest = 0;
    for (const BallPathEntry& entry : std::span(bounce, way.end()))
        highest = std::max(highest, entry.position.y);
    return highest / kMetre;
}

float lengthOfRoll()
{
    // 3.2 m/s is 2.8 units a frame. The ball starts at z = 0 and is sent straight along z, so its
    // last z is the distance.
    return follow({"", "", {}, {0, 0, 3.2f * kMetrePerSecond}}).back().position.z / kMetre;
}

float speedOfShotAfter25Metres()
{
    const auto way = follow({"", "", {}, {0, 9, 27.5f * kMetrePerSecond}});
    // 25 m are 1312.5 units. The speed is how far z advances in the frame that reaches this mark:
    // 17.5 units would be 20 m/s. Counting from 1 leaves an earlier entry to compare with. A shot
    // that falls short gives 0, which check does not accept.
    for (std::size_t i = 1; i < way.size(); i++)
        if (way[i].position.z >= 25 * kMetre)
            return (way[i].position.z - way[i - 1].position.z) / kMetrePerSecond;
    return 0;
}

// The index of the first record whose frame is not negative. If there is none, it is the size of
// the table.
int firstKickRecord()
{
    const auto& kicks = match().ball.tables.kicks;
    return int(std::ranges::find_if(kicks, [](const KickRecord& kick) { return kick.frame >= 0; }) -
               kicks.begin());
}

// Returns the smallest distance between a line of the pitch and a board.
float roomBehindTheLines()
{
    constexpr float kReach = 1000, kHeight = 16;
    constexpr int kProbes = 50; // along each half of a line
    const PitchModel& pitch = match().pitch;
    float room = kReach;
    // The fraction is the part of kReach covered before the contact: 0.3 means 300 units. If no
    // probe meets a board, room stays at 1000, more than check accepts.
    const auto probe = [&](Vector3 from, Vector3 outwards)
    {
        if (const auto contact = BALL_findPerimeterContact(from, from + outwards * kReach, 0))
            room = std::min(room, contact->fraction * kReach);
    };
    for (const float side : {-1.0f, 1.0f})
        for (int i = -kProbes; i <= kProbes; i++)
        {
            // Runs from -1 to 1, so that 101 probes go out from each of the four lines, the
            // corners included.
            const float share = float(i) / kProbes;
            probe({side * pitch.halfWidth, kHeight, share * pitch.halfLength}, {side, 0, 0});
            probe({share * pitch.halfWidth, kHeight, side * pitch.halfLength}, {0, 0, side});
        }
    return room;
}

bool check()
{
    // The &= below evaluates its right side even after a failure, so all five measurements are
    // taken each time.
    bool good = Lab::expectWithin("a drop from 2 m rises, m", reboundOfDrop(), 0.6f, 1);
    good &= Lab::expectWithin("a ball rolling at 3.2 m/s stops after, m", lengthOfRoll(), 4, 8);
    good &= Lab::expectWithin("a shot of 27.5 m/s keeps after 25 m, m/s", speedOfShotAfter25Metres(), 19, 22);
    good &= Lab::expectWithin("the kick table is filled from record", float(firstKickRecord()), 0, 14);
    good &=
        Lab::expectWithin("the nearest board stands behind its line, units", roomBehindTheLines(), 160, 480);
    return good;
}

// The settings come first because the size of the pitch is read from them. --check leaves only
// after BALL_init, since it follows kicks of its own, and before the list of kicks is made.
int show(const Lab::Arguments& arguments)
{
    CONFIG_load(arguments.settings());
    FIELD_setDimensions(VAR_getfloat("FIELD_WIDTH"), VAR_getfloat("FIELD_LENGTH"));
    FIELD_loadCollisionFile(0);
    System::AsynchLoader::get().loadAll();
    BALL_init();
    if (arguments.has("--check"))
        return check() ? 0 : 1;

    std::vector<Kick> kicks(std::begin(kKicks), std::end(kKicks));
    if (arguments.has("--kick"))
    {
        const auto kick = kickFrom(arguments);
        if (!kick)
        {
            std::printf("--kick takes a name that `lab ball` lists, or the speeds X,Y,Z in units a frame\n");
            return 1;
        }
        kicks = {*kick};
    }
    std::vector<std::vector<BallPathEntry>> ways;
    std::vector<std::string> names;
    for (const Kick& kick : kicks)
    {
        std::printf("%s%s%s\n", kick.name, *kick.what ? ": " : "", kick.what);
        ways.push_back(follow(kick));
        names.push_back(kick.name);
        tell(ways.back());
        std::printf("\n");
    }
    const std::string file = arguments.value("--png");
    // A picture that cannot be saved makes the command fail, although all the text has been
    // printed by then.
    return file.empty() || draw(ways, names, file) ? 0 : 1;
}

const Lab::Subject
    kSubject("ball", "kicks and the way the ball takes",
             {{"--kick KICK", "a known kick by name, or a velocity X,Y,Z; without it all are listed"},
              {"--from X,Z", "where the ball lies"},
              {"--spin S", "its spin"},
              {"--png FILE", "draws the path from above and from the side"},
              {"--check", "fails unless the dry ball bounces, rolls and flies like a real one"},
              Lab::kSettingsOption},
             show);

} // namespace
