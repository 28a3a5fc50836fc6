// lab ball [--kick NAME | --kick X,Y,Z [--from X,Z] [--spin S]] [--png FILE] [SETTING=VALUE …]
// Kicks the ball and follows its path: a line each thing that happens; FILE shows it from above and from the
// side. Without --kick every known kick is listed.

#include "match/ball/ball.h"
#include "file/config.h"
#include "file/loader.h"
#include "lab/board.h"
#include "lab/lab.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/ball/tables.h"
#include "match/core/boards.h"
#include "match/core/match.h"
#include "system/settings.h"

namespace
{

// A kick as it is given to the ball: where it starts, and its velocity in units a frame with y as
// the height. The texts are plain pointers, so they must outlive the kick; here they are literals.
struct Kick
{
    const char* name;
    const char* what;
    Vector3 from;
    Vector3 velocity;
    float spin = 0;
};
constexpr Kick kKicks[] = {
    {"lob", "a long ball out of the own half", {-300, 0, -1600}, {4, 9, 22}},
    {"drive", "a low shot from 25 yards", {200, 0, 1350}, {-5.5f, 3.4f, 38}},
    {"curl", "a free kick round the wall", {-450, 0, 1500}, {22, 6.2f, 30}, -0.03f},
    {"post", "off the post", {0, 0, 1700}, {7.3f, 3, 29}},
    {"bar", "off the bar and back", {0, 0, 1700}, {0, 7.8f, 32}},
    {"net", "into the roof of the net", {60, 0, 1900}, {0, 7.4f, 27}},
    {"wide", "wide of the goal, off the boards", {300, 0, 1700}, {6, 3, 33}},
    {"roll", "along the ground to a team mate", {0, 0, 0}, {12, 0, 9}},
};

struct Happening
{
    // Tested as a mask against the flags of a path entry.
    std::uint32_t flag;
    const char* what;
    Lab::Colour colour;
};
// The order here is the order of the lines told for one frame, and of the legend in the picture.
// The net and going out are not in it, because tell reports them only on entry.
constexpr Happening kHappenings[] = {
    {kPathGround, "touches the ground", Lab::kOrange},
    {kPathApex, "is at its highest", Lab::kBlue},
    {kPathPost, "hits a post", Lab::kRed},
    {kPathBar, "hits the bar", Lab::kRed},
    {kPathEnteredGoal, "is in the goal", Lab::kGreen},
    {kPathPerimeter, "comes off a board", Lab::kPurple},
    {kPathHopStarts, "hops off a bump", Lab::kGrey},
};

bool isWorthTelling(const BallPathEntry& entry, const Happening& happening)
{
    // An apex of 3 units or less is passed over, so a ball that hops itself to rest does not fill
    // the list with tiny peaks.
    return entry.flags & happening.flag && (happening.flag != kPathApex || entry.position.y > 3);
}

// The whole way of the ball until it rests, at most eight seconds.
std::vector<BallPathEntry> follow(const Kick& kick)
{
    BALL_reset(kick.from, KeepHolder::no);
    // Only the speed along the pitch goes into the lift here, without y: the lob's {4, 9, 22}
    // gives about 22.4.
    const float speed = std::sqrt(kick.velocity.x * kick.velocity.x + kick.velocity.z * kick.velocity.z);
    BALL_launch(kick.velocity, kick.spin, BALL_liftFromVelocity(kick.velocity.y, speed), BallPath::kFrames);
    // The start goes in front as frame 0, so that an index into the way divided by 60 is the time
    // in seconds. The entries are copied, because the next kick uses the path of the same match.
    std::vector<BallPathEntry> way = {{kick.from, 0}};
    for (int frame = 0; frame < match().ball.path.count; frame++)
    {
        way.push_back(*BALL_getPathEntry(frame));
        if (way.back().flags & kPathAtRest)
            break;
    }
    return way;
}

void tell(const std::vector<BallPathEntry>& way)
{
    // The flags of the frame before. They let the net and going out be told once on entry: while
    // any bit of the net's mask stays set, a change from one of its bits to another is not told
    // again.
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
}

// From above with z to the right, or from the side: the same z, and the height.
struct View
{
    Lab::Board& board;
    bool above;

    // Both views share one board: the side view stands on y = 0, and the one from above has its
    // middle at -2300. A ball at x = 500 is drawn at -2800, so greater x lies lower.
    Lab::Point at(Vector3 p) const { return {p.z, above ? -p.x - 2300 : p.y}; }
    void box(Vector3 a, Vector3 b) const
    {
        const Lab::Point p = at(a), q = at(b);
        // The first corner is repeated to close the outline.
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
            // Both corners have z = 0, so this box collapses into the halfway line.
            box({-w, 0, 0}, {w, 0, 0});
        }
        else
            board.line({-l - 300, 0}, {l + 300, 0}, Lab::kGrey, 1);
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
        // The dots come after the curve to lie on top of it. Where two things happen in one frame,
        // the later one in kHappenings covers the earlier.
        for (const BallPathEntry& entry : way)
            for (const Happening& happening : kHappenings)
                if (isWorthTelling(entry, happening))
                    board.dot(at(entry.position), happening.colour, 3);
    }
};

bool draw(const std::vector<std::vector<BallPathEntry>>& ways, const std::vector<std::string>& names,
          const std::string& file)
{
    Lab::Board board(1500, {-2900, 700, 2900, -4250});
    std::size_t number = 0;
    for (const bool above : {true, false})
    {
        const View view{board, above};
        view.pitch();
        // ways and names run in parallel: the same index gives a path and its name the same
        // colour.
        for (std::size_t i = 0; i < ways.size(); i++)
            view.path(ways[i], Lab::colourOf(i));
    }
    for (const std::string& name : names)
    {
        board.text({-2850 + 350 * double(number), 620}, name, Lab::colourOf(number), 16);
        number++;
    }
    double x = -2850;
    for (const Happening& happening : kHappenings)
    {
        board.dot({x, 540}, happening.colour, 4);
        board.text({x + 30, 528}, happening.what, Lab::kBlack, 12);
        x += 560;
    }
    return board.save(file);
}

// Fills all the numbers or returns false, which may leave some of them already written. For three
// numbers "1,2" ends too early, and "1,2,3,4" leaves a 4 behind; both fail.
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

// A known name wins and brings its own place and spin, so --from and --spin then have no effect.
// Otherwise the text must be three speeds; if they or --from cannot be read, the result is empty.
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
    // Text that is no number gives 0.
    kick.spin = std::strtof(arguments.value("--spin", "0").c_str(), nullptr);
    return kick;
}

int show(const Lab::Arguments& arguments)
{
    std::vector<std::string> settings = arguments.words();
    // Only the words with an equals sign are passed on as settings.
    std::erase_if(settings, [](const std::string& word) { return word.find('=') == std::string::npos; });
    // The settings are loaded first, for the size of the pitch is read from them.
    CONFIG_load(settings);
    FIELD_setDimensions(VAR_getfloat("FIELD_WIDTH"), VAR_getfloat("FIELD_LENGTH"));
    FIELD_loadCollisionFile(0);
    System::AsynchLoader::get().loadAll();
    BALL_init();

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
    // Without --png the printed text alone is a success; with it the picture must also be saved.
    return file.empty() || draw(ways, names, file) ? 0 : 1;
}

const Lab::Subject kSubject("ball", "kicks and the way the ball takes", show);

} // namespace
