/*
 * Compiles text templates of rehearsed corners and free kicks into an index file and an archive of
 * binary records. compileSetPlays reads a template once for its play line, then again for each
 * pitch zone the play applies to, feeding the lines to a fresh PlayLayout whose ball lies in that
 * zone. addLine collects spots and counts the places used on each side; finish checks those
 * counts, shifts spots that are too near the ball or offside, and serialises the result.
 * buildSetPlays does this for the whole folder and writes its two files only after each play has
 * compiled.
 */
#include "forge/setplays/setplays.h"

#include "file/archive.h"
#include "forge/motion/moves.h"
#include "forge/records.h"
#include "geom2d/measure.h"
#include "match/pitch/pitch.h"
#include "match/pitch/zones.h"
#include "system/pack.h"

#include <sstream>

namespace
{

constexpr const char* kPlayFolder = "content/setplays";
// Templates give distances in yards, while points are in units of 48 to the yard, so 10 yards
// become 480.
constexpr float kYard = 48;

struct TemplateLine
{
    std::string where; // file and line
    // Reading consumes the words, so the order of the take calls is the grammar of a line.
    std::istringstream words;

    [[noreturn]] void refuse(const std::string& why) const { throw Forge::Error(where + ": " + why); }
    template<class Value>
    Value take(const char* what)
    {
        Value value{};
        if (!(words >> value))
            refuse(std::string("expected ") + what);
        return value;
    }
};

// Calls `visit` with the first word and the rest of each line, also of those that the file includes.
void forEachTemplateLine(const std::string& file, const Forge::SetPlaySources& sources,
                         const std::function<void(const std::string&, TemplateLine&)>& visit,
                         bool included = false)
{
    std::istringstream lines(sources.readText(file));
    std::string text;
    for (int number = 1; std::getline(lines, text); number++)
    {
        // Without a // in the text, find returns npos and substr keeps the whole line.
        TemplateLine line{file + ":" + std::to_string(number),
                          std::istringstream(text.substr(0, text.find("//")))};
        std::string word;
        if (!(line.words >> word))
            continue;
        // Includes go one level deep: inside an included file the word reaches visit like any
        // other, and addLine refuses it. The name is resolved against the folder of the including
        // file.
        if (word == "include" && !included)
            forEachTemplateLine(file.substr(0, file.rfind('/') + 1) + line.take<std::string>("a file"),
                                sources, visit, true);
        else
            visit(word, line);
    }
}

// One play for one place of the ball.
class PlayLayout
{
public:
    PlayLayout(const Forge::SetPlaySources& sources, SetPlayEntry entry, Vector3 ball)
        : m_sources(sources), m_entry(entry), m_ball(ball), m_goal{0, 0, sources.pitch.length / 2}
    {
    }

    void addLine(std::string word, TemplateLine& line)
    {
        // A spare line adds its man only while his side still has a free place. The wall grows and
        // shrinks with the ball's position, so spare defenders after it bring the side up to the
        // exact number that check demands.
        const bool spare = word == "spare";
        if (spare)
            word = line.take<std::string>("attacker or defender");
        // compileSetPlays has already parsed this line; returning here also skips the test for
        // leftover words, which would refuse its unread kind and number.
        if (word == "play")
            return;
        if (word == "taker")
            m_spots.push_back({SpotKind::takers, m_ball, 0, {element(SetPlaySide::taking, readMove(line))}});
        else if (word == "lay_off")
            addLayOff(line);
        else if (word == "wall")
            addWall(line.take<int>("the most men"));
        else if (word == "runner" || word == "pair")
            addPair(line, word == "runner");
        else if (word == "attacker" || word == "defender")
        {
            const SetPlaySide side = word == "attacker" ? SetPlaySide::taking : SetPlaySide::defending;
            // The place is read even if a spare man is then dropped, so that its words do not
            // count as leftovers below.
            const Vector3 point = readPlace(line);
            if (!spare || placesOf(side) < kSetPlayPlaces)
                m_spots.push_back({SpotKind::cornerStand,
                                   point,
                                   MATCHMATH_heading(point, m_ball),
                                   {element(side, "CORNER_KICK_STAND")}});
        }
        else
            line.refuse("unknown word " + word);
        if (line.words >> word)
            line.refuse("there is more on the line than belongs there");
    }

    std::vector<std::byte> finish(const std::string& file)
    {
        check(file + ": " + SETPLAY_playName(m_entry));
        // Defenders are pushed back first because keepOnside derives its line from where they end
        // up. Corners skip the second step, as there is no offside offence directly from a corner
        // kick.
        keepDistance();
        if (m_entry.kind != SetPlayKind::corner)
            keepOnside();
        std::vector<std::byte> member;
        // The counts come before what they count: the head gives the number of spots, and each
        // spot record gives the number of element records that follow it.
        Forge::appendRecord(member, SetPlayHead{.entry = m_entry, .spots = int(m_spots.size())});
        for (const Spot& spot : m_spots)
        {
            Forge::appendRecord(member, SetPlaySpotRecord{spot.kind, 0, spot.angle, spot.point.x,
                                                          spot.point.z, int(spot.elements.size())});
            for (const SetPlayElementRecord& record : spot.elements)
                Forge::appendRecord(member, record);
        }
        return member;
    }

private:
    struct Spot
    {
        SpotKind kind;
        Vector3 point;
        float angle;
        std::vector<SetPlayElementRecord> elements;

        bool has(SetPlaySide side) const
        {
            return std::ranges::count(elements, side, &SetPlayElementRecord::side);
        }
    };

    // The count of places used so far is also the number that the side's next man gets.
    int& placesOf(SetPlaySide side) { return m_places[std::size_t(side)]; }

    SetPlayElementRecord element(SetPlaySide side, const std::string& move,
                                 SetPlayRole role = SetPlayRole::any)
    {
        // Men are numbered from 0 in the order of the template, so the order of lines decides who
        // belongs to the first seven that keepOnside relies on.
        SetPlayElementRecord record = {side, role, placesOf(side)++};
        // The name must be shorter than its field, because copy adds no terminator and the last
        // byte has to stay zero.
        if (!m_sources.moves.contains(move) || move.size() >= record.move.size())
            throw Forge::Error(m_where + ": there is no move " + move);
        move.copy(record.move.data(), move.size());
        return record;
    }

    std::string readMove(TemplateLine& line)
    {
        // element gets no TemplateLine, so the position is kept here for its error message.
        m_where = line.where;
        return line.take<std::string>("a move");
    }

    Vector3 readPlace(TemplateLine& line) const
    {
        const std::string origin = line.take<std::string>("a place");
        const float across = line.take<float>("yards across"), out = line.take<float>("yards into the pitch");
        // Distance of the defensive line from the goal line: 8 yards plus a quarter of the ball's
        // distance, held between 11 and 16. A ball 20 yards out gives 8 + 5 = 13; from 12 yards or
        // nearer it is 11, from 32 or farther 16.
        const float defence = std::clamp(8 * kYard + (m_goal.z - m_ball.z) / 4, 11 * kYard, 16 * kYard);
        if (origin != "goal" && origin != "line" && origin != "ball")
            line.refuse("a place begins with goal, line or ball");
        const Vector3 from = origin == "ball"   ? m_ball
                             : origin == "line" ? m_goal - Vector3{0, 0, defence}
                                                : m_goal;
        // Positive yards run away from the goal line being attacked, hence the minus: "goal 4 6"
        // is 192 units across and 288 in front of the goal's centre.
        return from + Vector3{across * kYard, 0, -out * kYard};
    }

    void addLayOff(TemplateLine& line)
    {
        if (m_spots.empty() || m_spots.back().kind != SpotKind::takers)
            line.refuse("a lay-off follows the taker");
        // The kicker's spot is still the last one, so the lay-off gives it its direction and a
        // second attacker instead of opening a spot of its own.
        m_spots.back().angle = MATCHMATH_heading(m_ball, readPlace(line));
        m_spots.back().elements.push_back(element(SetPlaySide::taking, readMove(line)));
    }

    // The wall covers the near post, with its first man in line with it. The wider the goal looks from the
    // ball, the more men it has.
    void addWall(int most)
    {
        constexpr float kDistance = 10.25f * kYard, kShoulders = 27, kMenPerTurnOfGoal = 110;
        const Vector3 post = {PitchModel::kGoalMouthHalfWidth, 0, 0};
        const float nearPost = MATCHMATH_heading(m_ball, m_goal + post);
        const float opening = nearPost - MATCHMATH_heading(m_ball, m_goal - post);
        // The opening is measured in turns: 0.04 gives 4.4, rounded to 4 men. The template's
        // maximum is applied last, so it wins even over the minimum of two.
        const int men = std::min(std::max(int(opening * kMenPerTurnOfGoal + 0.5f), 2), most);
        // One man's width as an angle seen from the ball: 27 units at 492 are about 0.055 radians,
        // or 0.0087 of a turn.
        const float step = kShoulders / kDistance * kTurnsPerRadian;
        for (int man = 0; man < men; man++)
        {
            // Headings fall from the near post towards the other one, so further men close the
            // goal from the near side inwards.
            const float heading = nearPost - step * float(man);
            // Each man is a spot of his own and uses up a defender's place. Adding half a turn
            // makes him face the ball.
            m_spots.push_back({SpotKind::wall,
                               PLANE_offset(m_ball, kDistance, heading),
                               MATCHMATH_wrapTurn(heading + 0.5f),
                               {element(SetPlaySide::defending, "SP_WALL_STAND")}});
        }
    }

    void addPair(TemplateLine& line, bool runner)
    {
        const Vector3 from = readPlace(line);
        if (line.take<std::string>("to") != "to")
            line.refuse("expected to");
        const float angle = MATCHMATH_heading(from, readPlace(line));
        const std::string move = readMove(line), answer = readMove(line);
        // Attacker and marker get the same role, chosen by the attacker's move alone: a name
        // beginning with SP_RUN asks for fast men, another for strong ones.
        const SetPlayRole role = !runner                      ? SetPlayRole::any
                                 : move.starts_with("SP_RUN") ? SetPlayRole::fast
                                                              : SetPlayRole::strong;
        // Runners get consecutive kinds in template order. A surplus one would run past the valid
        // kinds, but check rejects the play before it is written.
        const SpotKind kind = runner ? SpotKind(int(SpotKind::firstRunner) + m_runners++) : SpotKind::stand;
        // The defender comes last in the pair; keepOnside reads his number with elements.back().
        m_spots.push_back(
            {kind,
             from,
             angle,
             {element(SetPlaySide::taking, move, role), element(SetPlaySide::defending, answer, role)}});
    }

    void check(const std::string& name)
    {
        const int runners = m_entry.kind == SetPlayKind::directFreeKick ? 0 : kSetPlayRunners;
        if (m_places != std::array{kSetPlayPlaces, kSetPlayPlaces})
            throw Forge::Error(name + " has " + std::to_string(m_places[0]) + " attackers and " +
                               std::to_string(m_places[1]) + " defenders, not ten of each");
        // The count is tested first, so front is not reached when there are no spots.
        if (std::ranges::count(m_spots, SpotKind::takers, &Spot::kind) != 1 ||
            m_spots.front().kind != SpotKind::takers)
            throw Forge::Error(name + " must begin with its one taker");
        if (m_runners != runners)
            throw Forge::Error(name + " needs " + std::to_string(runners) + " runners");
        // Each spot holds at least one man, so a play that passed the first test has no more spots
        // than men, twice kSetPlayPlaces at most.
        static_assert(SETPLAY_fitsBuffer(2 * kSetPlayPlaces, 2 * kSetPlayPlaces));
    }

    void keepDistance()
    {
        constexpr float kLeast = 12.25f * kYard; // leaves room for a marker who stands beside his spot
        // The spot moves straight away from the ball, taking along an attacker who shares it. Wall
        // men are exempt, since they stand at 10.25 yards on purpose.
        for (Spot& spot : m_spots)
            if (spot.kind != SpotKind::wall && spot.has(SetPlaySide::defending) &&
                MATCHMATH_planarDistance(spot.point, m_ball) < kLeast)
                spot.point = PLANE_offset(m_ball, kLeast, MATCHMATH_heading(m_ball, spot.point));
    }

    // The line is set by the defenders that even a side of eight has.
    void keepOnside()
    {
        constexpr int kSurePlaces = 7;
        constexpr float kMargin = 8;
        // Nobody level with or behind the ball is offside, so the line starts there and only moves
        // towards the goal.
        float line = m_ball.z;
        for (const Spot& spot : m_spots)
            if (spot.has(SetPlaySide::defending) && spot.elements.back().orderKey < kSurePlaces)
                line = std::max(line, spot.point.z);
        // With the line at 2000, an attacker at 2100 goes to 1992 and one at 1995 stays. A pair
        // whose marker helped set the line cannot lie beyond it, so these moves leave the line
        // valid.
        for (Spot& spot : m_spots)
            if (spot.has(SetPlaySide::taking) && spot.point.z > line)
                spot.point.z = line - kMargin;
    }

    // Held by reference, so the sources must outlive the layout.
    const Forge::SetPlaySources& m_sources;
    const SetPlayEntry m_entry;
    const Vector3 m_ball, m_goal;
    std::vector<Spot> m_spots;
    std::array<int, 2> m_places{};
    int m_runners = 0;
    std::string m_where = kPlayFolder; // of the move that was read last
};

Forge::SetPlaySources readSetPlaySources(const Forge::Place& place)
{
    // The lambda keeps a reference to place, so the returned sources must not outlive it.
    Forge::SetPlaySources sources = {.pitch = Forge::readPitchSize(place.readText(Forge::kPitchSettings)),
                                     .readText = [&place](const std::string& file)
                                     { return place.readText(file); }};
    std::vector<Motion::MoveText> moves;
    for (const std::string& file : place.list("content/motion", ".moves"))
        Motion::readMoves(moves, place.readText(file), file);
    for (const auto& move : moves)
        sources.moves.insert(move.name);
    return sources;
}

void buildSetPlays(const Forge::Place& place)
{
    const Forge::SetPlaySources sources = readSetPlaySources(place);
    std::map<std::tuple<SetPlayKind, int, int>, Forge::CompiledSetPlay> plays; // each kind in one run
    // Each listed file needs a play line of its own or one it includes, otherwise compileSetPlays
    // throws. Fragments meant only for inclusion therefore need a name that this list does not
    // return.
    for (const std::string& file : place.list(kPlayFolder, ".play"))
        for (const Forge::CompiledSetPlay& play : Forge::compileSetPlays(file, sources))
            if (!plays.try_emplace({play.entry.kind, play.entry.number, play.entry.location}, play).second)
                throw Forge::Error(file + ": another file holds " + SETPLAY_playName(play.entry));
    std::vector<std::byte> index;
    std::vector<ArchiveSource> members;
    Forge::appendRecord(index, std::int32_t(plays.size()));
    // One loop fills both outputs, which keeps index entries and archive members in the same
    // order.
    for (const auto& [key, play] : plays)
    {
        Forge::appendRecord(index, play.entry);
        members.push_back({SETPLAY_memberName(play.entry), PACK_encode(play.member)});
    }
    place.write("data/cmn/be/setplays.bin", index);
    place.write("data/cmn/be/setplays.big", BIG_build(members));
}

// Moves and pitch size are listed as sources too, because the build checks names against the first
// and computes positions from the second.
const Forge::Registration kSetPlaysFormat({.name = "setplays",
                                           .summary = "rehearsed corners and free kicks",
                                           .sources = {kPlayFolder, "content/motion", Forge::kPitchSettings},
                                           .build = buildSetPlays});

} // namespace

std::vector<Forge::CompiledSetPlay> Forge::compileSetPlays(const std::string& file,
                                                           const SetPlaySources& sources)
{
    // The position in this array is cast to SetPlayKind, so the order must match the enumeration.
    constexpr std::array<std::string_view, 3> kKinds = {"corner", "direct", "indirect"};
    std::optional<SetPlayEntry> entry;
    std::string scope;
    forEachTemplateLine(
        file, sources,
        [&](const std::string& word, TemplateLine& line)
        {
            if (word != "play")
                return;
            const auto kind = std::ranges::find(kKinds, line.take<std::string>("a kind"));
            entry = {SetPlayKind(kind - kKinds.begin()), line.take<std::uint16_t>("a number")};
            // An unknown kind is refused here, before the entry is used. If the line ends after
            // the number, scope stays empty.
            if (kind == kKinds.end() || (line.words >> scope && scope != "everywhere"))
                line.refuse("expected corner, direct or indirect, a number, and perhaps everywhere");
        });
    if (!entry)
        throw Error(file + ": no line says which play this is");

    const bool corner = entry->kind == SetPlayKind::corner;
    const Vector3 flag = {sources.pitch.width / 2, 0, sources.pitch.length / 2};
    std::vector<CompiledSetPlay> plays;
    for (const PitchZone& zone : AI_pitchZones(flag.x, flag.z))
    {
        // A corner is laid out once, for location 0 with the ball at the flag. A free kick skips
        // the zones before the goal unless its play line says everywhere.
        if (corner ? zone.location != 0 : zone.kind == ZoneKind::beforeGoal && scope.empty())
            continue;
        entry->location = zone.location;
        // Counts and spots must start afresh for each zone. A free kick's ball lies in the middle
        // of its zone: an outer edge at 960 and a width of 480 put it at 720.
        PlayLayout layout(sources, *entry,
                          corner ? flag
                                 : Vector3{zone.outerX - zone.width / 2, 0, zone.outerZ - zone.depth / 2});
        forEachTemplateLine(file, sources,
                            [&](const std::string& word, TemplateLine& line) { layout.addLine(word, line); });
        plays.push_back({*entry, layout.finish(file)});
    }
    return plays;
}
