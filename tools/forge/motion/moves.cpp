/*
 * Turns the texts of moves into MoveText records. A line that is not indented opens a move,
 * mirror, group, list or set, and the indented lines after it add to the last one opened. The
 * readers share one Lines and use up its words, so the order of their calls is the order of the
 * words in a line. Metres become units, metres a second become units a frame, and degrees become
 * turns on the way.
 */
#include "forge/motion/moves.h"

#include "anim/pose/pose.h"
#include "forge/motion/figure.h"
#include "forge/motion/lines.h"
#include "system/settings.h"

namespace Motion
{

using Animation::ClipKind, Animation::EventKind, Animation::ItemType, Animation::SequenceEvent;

namespace
{

class MovesReader
{
public:
    MovesReader(std::vector<MoveText>& moves, std::string_view text, std::string_view file)
        : m_moves(moves), m_file(file), m_lines(text, file)
    {
    }

    void read()
    {
        // The list may already hold moves of other files, so a list with something in it would not
        // show that this text has opened a move.
        bool begun = false;
        while (m_lines.next())
        {
            if (!m_lines.indented())
                begin();
            else if (!begun)
                m_lines.fail("belongs to no move");
            else
                readLine(m_moves.back());
            begun = true;
            // The one check for leftovers: a reader may stop after the words it knows, and
            // whatever remains is refused here.
            if (m_lines.more())
                m_lines.fail("does not end with \"" + m_lines.word() + "\"");
        }
    }

private:
    // A mirror reads "mirror NAME of OTHER" and keeps the default type, sequence, as a plain move
    // does. Without "of" it falls through to the complaint.
    void begin()
    {
        MoveText move;
        move.place = m_file + ":" + std::to_string(m_lines.line()) + ": ";
        const std::string kind = m_lines.word();
        move.name = m_lines.word();
        if (kind == "mirror" && m_lines.take("of"))
            move.mirrorOf = m_lines.word();
        else if (kind == "group")
            move.type = ItemType::moveGroup;
        else if (kind == "list")
            move.type = ItemType::list;
        else if (kind == "set")
        {
            move.type = ItemType::speedSet;
            move.rows.push_back(readSet());
        }
        else if (kind != "move")
            m_lines.fail("begins with move, mirror … of, set, group or list");
        m_moves.push_back(std::move(move));
    }

    // Category and flags are tried first because they suit every type. In a list, "category",
    // "flags" and "set" at the start of a line are therefore keywords and cannot be the first
    // member named there.
    void readLine(MoveText& move)
    {
        if (m_lines.take("category"))
            move.category = whole(0, 0xFFFF);
        else if (m_lines.take("flags"))
            move.flags = flags();
        else if (move.type == ItemType::sequence)
            readMoveLine(move);
        else if (move.type == ItemType::moveGroup && m_lines.take("row"))
            move.rows.push_back({false, names()});
        else if (move.type == ItemType::moveGroup && m_lines.take("serves"))
        {
            // "serves 90 within 30 45" gives the direction 0.25 and the bounds 0.083 and 0.125.
            move.direction = turns();
            readWindow(move.below, move.above);
        }
        else if (move.type == ItemType::list && m_lines.take("set"))
            move.rows.push_back(readSet());
        else if (move.type == ItemType::list)
            for (std::string& name : names())
                move.members.push_back(std::move(name));
        else
            m_lines.fail("has no place here");
    }

    // "then again" has to be tried before "then", or "again" would be read as a target. A word not
    // listed here goes on to readEvent, which refuses what it does not know.
    void readMoveLine(MoveText& move)
    {
        const std::string word = m_lines.word();
        if (word == "clip")
            move.clips.push_back(readClip());
        else if (word == "enter")
            move.enter = readLink();
        else if (word == "then" && m_lines.take("again"))
            move.again = true;
        else if (word == "then")
            move.then = readLink();
        else if (word == "exit")
        {
            const int frame = whole();
            move.exits.push_back({frame, names()});
        }
        else if (word == "with")
            readPlace(move);
        else if (word == "parry" || word == "knock")
            move.rebound = {word == "parry" ? EventKind::ballPath : EventKind::ballKick, m_lines.number(),
                            m_lines.number()};
        else if (word == "slide")
            move.slides.push_back(readSlide());
        else if (word == "face" || word == "hands")
            readTracks(move, word);
        else
            readEvent(move, word);
    }

    // Options come in any order, and a repeated one replaces the earlier. From, to and overlap
    // stay empty when left out, which keeps "not said" apart from 0. "turn 90" is stored as 0.25.
    ClipText readClip()
    {
        ClipText clip;
        clip.name = m_lines.word();
        while (m_lines.more())
            if (m_lines.take("from"))
                clip.from = whole();
            else if (m_lines.take("to"))
                clip.to = whole();
            else if (m_lines.take("overlap"))
                clip.overlap = whole();
            else if (m_lines.take("turn"))
                clip.turn = turns();
            else if (m_lines.take("mirrored"))
                clip.mirrored = true;
            else
                m_lines.fail("\"" + m_lines.word() + "\" says nothing about a clip");
        return clip;
    }

    // Speed is written in metres a second and stored in units a frame, at 60 frames a second: 6
    // becomes the units of 0.1 m. Speed, phase and way stay empty when left out.
    LinkText readLink()
    {
        LinkText link;
        link.target = m_lines.word();
        while (m_lines.more())
            if (m_lines.take("speed"))
                link.speed = m_lines.number() * kUnitsPerMetre / 60;
            else if (m_lines.take("phase"))
                link.phase = m_lines.number();
            else if (m_lines.take("way"))
                link.way = turns();
            else if (m_lines.take("blend"))
                link.blend = whole();
            else if (m_lines.take("at"))
                link.startFrame = whole();
            else
                m_lines.fail("\"" + m_lines.word() + "\" says nothing about what follows");
        return link;
    }

    void readPlace(MoveText& move)
    {
        move.with = m_lines.word();
        while (m_lines.more())
            if (m_lines.take("left"))
                move.left = units();
            else if (m_lines.take("ahead"))
                move.ahead = units();
            else if (m_lines.take("turn"))
                move.turn = turns();
            else
                m_lines.fail("\"" + m_lines.word() + "\" is no place");
    }

    Animation::Sequence::Correction readSlide()
    {
        Animation::Sequence::Correction slide;
        slide.fromFrame = std::uint16_t(whole());
        slide.toFrame = std::uint16_t(whole());
        while (m_lines.more())
            if (m_lines.take("left"))
                slide.dx = units();
            else if (m_lines.take("ahead"))
                slide.dz = units();
            else
                m_lines.fail("\"" + m_lines.word() + "\" is no way");
        return slide;
    }

    // Returns a track that fades the given one out. The game fades in whatever overlaps an earlier track, so
    // the neutral face or hand is put over the last frames.
    static Animation::Sequence::Track fadeOutOf(Animation::Sequence::Track track)
    {
        constexpr int kFade = 10; // frames
        track.name = track.kind == ClipKind::face ? "FACEDFLT" : "HANDFTL";
        // A track from 20 to 50 is faded out from 40 to 50. One from 20 to 25 is shorter than the
        // fade, so its neutral track begins at 20 as well, not at 15.
        track.timeOffset = track.startFrame =
            std::uint16_t(std::max(track.endFrame - kFade, int(track.startFrame)));
        return track;
    }

    // With neither left nor right, "hands" means both, and one line yields four tracks: for each
    // hand its own and directly after it the fade, which has to follow the track it overlaps. The
    // first hand is the right one here, while readHold uses ballInHand for the left.
    void readTracks(MoveText& move, const std::string& what)
    {
        constexpr ClipKind kRightHand = ClipKind::firstHand, kLeftHand = ClipKind::secondHand;
        std::vector<ClipKind> kinds = {kLeftHand, kRightHand};
        if (what == "face")
            kinds = {ClipKind::face};
        else if (m_lines.take("left"))
            kinds = {kLeftHand};
        else if (m_lines.take("right"))
            kinds = {kRightHand};
        Animation::Sequence::Track track;
        track.name = m_lines.word();
        track.timeOffset = track.startFrame = std::uint16_t(whole());
        track.endFrame = std::uint16_t(whole());
        for (const ClipKind kind : kinds)
        {
            track.kind = kind;
            move.tracks.insert(move.tracks.end(), {track, fadeOutOf(track)});
        }
    }

    void readEvent(MoveText& move, const std::string& word)
    {
        SequenceEvent event;
        const auto frame = [&] { event.frame = std::int16_t(whole()); };
        // Not a mere test: on a match it also sets the event's kind, so the branches below have
        // only values to read. Hold and event set the kind themselves.
        const auto is = [&](std::string_view name, EventKind kind)
        {
            if (word != name)
                return false;
            event.kind = kind;
            return true;
        };
        if (is("touch", EventKind::ballContact))
        {
            frame();
            readBall(event.contact.angle, event.contact.distance, event.contact.height);
        }
        else if (is("passes", EventKind::ballContact))
            readPassingBall(event);
        else if (is("release", EventKind::ballRelease))
        {
            frame();
            readBall(event.release.angle, event.release.distance, event.release.height);
            event.release.frames = event.frame;
        }
        else if (is("leads", EventKind::way) || is("side", EventKind::side))
        {
            event.way.direction = turns();
            // 45 degrees to either side, unless "within" replaces them.
            event.way.below = event.way.above = 0.125f;
            readWindow(event.way.below, event.way.above);
        }
        else if (is("pace", EventKind::setSpeed))
            event.number = m_lines.number() * kUnitsPerMetre / 60;
        else if (is("weight", EventKind::idleWeight) || is("delay", EventKind::touchDelay))
            event.count = whole();
        else if (is("partner", EventKind::partnerContact))
            frame();
        else if (is("contact", EventKind::bodyContact))
        {
            frame();
            event.lastFrame = std::int16_t(whole());
        }
        else if (word == "hold")
            readHold(event);
        else if (word == "event")
            readAnyEvent(event);
        else
            m_lines.fail("\"" + word + "\" says nothing about a move");
        move.events.push_back(event);
    }

    // The frame must have been read before, since this runs to the end of the line. The text gives
    // the height of the ball's centre; one less than the radius becomes 0.
    void readBall(float& angle, std::uint16_t& distance, std::uint16_t& height)
    {
        while (m_lines.more())
            if (m_lines.take("angle"))
                angle = turns();
            else if (m_lines.take("reach"))
                distance = std::uint16_t(std::lround(units()));
            else if (m_lines.take("height")) // the game wants its lowest point
                height = std::uint16_t(std::lround(std::max(units() - kBallRadius * kUnitsPerMetre, 0.0f)));
            else
                m_lines.fail("\"" + m_lines.word() + "\" says nothing about the ball");
    }

    void readPassingBall(SequenceEvent& event)
    {
        event.frame = std::int16_t(whole());
        // Braces make the three reads happen in the order x, y, z, which the arguments of an
        // ordinary call would not promise.
        const Vector3 ball{units(), units(), units()};
        const PlaneHeading way = PLANE_distanceheading(ball);
        event.contact = {way.heading, std::uint16_t(std::lround(way.distance)),
                         std::uint16_t(std::lround(std::max(ball.y - kBallRadius * kUnitsPerMetre, 0.0f)))};
    }

    void readHold(SequenceEvent& event)
    {
        event.frame = std::int16_t(whole());
        event.hold.lastFrame = std::int16_t(whole());
        event.kind = m_lines.take("left") ? EventKind::ballInHand : EventKind::ballInOtherHand;
        if (event.kind == EventKind::ballInOtherHand && !m_lines.take("right"))
            m_lines.fail("left or right?");
        // The place is in units, not metres, and kept as 1/1024 in 16 bits. 31.9 gives 32666,
        // while 32 would give 32768, one too many. Numbers outside are brought to the bound
        // without a complaint.
        for (std::int16_t* place : {&event.hold.x, &event.hold.y, &event.hold.z})
            *place = std::int16_t(std::lround(std::clamp(m_lines.number(), -31.9f, 31.9f) * 1024));
    }

    // Its values as the game keeps them: 4 bytes are a fraction or a whole number, 2 bytes a whole one.
    void readAnyEvent(SequenceEvent& event)
    {
        event.kind = EventKind(whole());
        const Animation::EventLayout* const layout = Animation::EVENT_layout(event.kind);
        // The layout is read through the pointer below, so this complaint must not return.
        if (!layout)
            m_lines.fail("there is no such event");
        event.frame = std::int16_t(whole());
        std::size_t at = 0;
        auto* const values = reinterpret_cast<std::byte*>(event.words.data());
        for (const std::size_t size : *layout)
        {
            // A size of 0 ends the layout. The line may end sooner, and the values it leaves out
            // stay as the event began with them.
            if (!size || !m_lines.more())
                break;
            if (size == Animation::kEventText)
            {
                event.text = m_lines.word();
                continue;
            }
            // Rounds up to a multiple of the value's size. Sizes 4, 2 and 4 go to 0, 4 and 8:
            // after the second, at is 6, and (6 + 3) / 4 * 4 is 8. A text takes no room here.
            at = (at + size - 1) / size * size;
            const VarValue value = readValue();
            // The type that was parsed decides, not the field: a whole number is stored with an
            // integer's bits even where the game reads a fraction. Two bytes take the integer's
            // first two, its low half on a little-endian machine.
            if (value.type == VarType::floating && size == 4)
                std::memcpy(values + at, &value.floating, size);
            else if (value.type == VarType::integer)
                std::memcpy(values + at, &value.integer, size);
            else
                m_lines.fail("an event's value of 2 bytes is a whole number");
            at += size;
        }
    }

    // "speed" is the default and may be left out. "mirrored" has to be looked for before names(),
    // which takes the rest of the line.
    SetText readSet()
    {
        const bool byHeight = m_lines.take("height");
        if (!byHeight)
            m_lines.take("speed");
        const bool mirrored = m_lines.take("mirrored");
        return {byHeight, names(), mirrored};
    }

    std::vector<std::string> names()
    {
        std::vector<std::string> all = {m_lines.word()};
        while (m_lines.more())
            all.push_back(m_lines.word());
        return all;
    }

    // Without "within" both bounds stay as they are, so a caller sets its defaults first.
    void readWindow(float& below, float& above)
    {
        if (!m_lines.take("within"))
            return;
        below = turns();
        above = turns();
    }

    // 12, 0x40 or 0.5
    VarValue readValue()
    {
        const std::string text = m_lines.word();
        const VarValue value = VAR_parsevalue(text);
        if (value.type != VarType::integer && value.type != VarType::floating)
            m_lines.fail("\"" + text + "\" is no number");
        return value;
    }

    // Wants at least one number and joins them bit by bit: "flags 0x40 3" gives 0x43, and a
    // repeated flag changes nothing.
    std::uint32_t flags()
    {
        std::uint32_t sum = 0;
        do
            if (const VarValue value = readValue(); value.type == VarType::integer)
                sum |= std::uint32_t(value.integer);
            else
                m_lines.fail("a flag is a whole number");
        while (m_lines.more());
        return sum;
    }

    // Fractions are refused, not rounded. The usual upper limit is the most that std::int16_t
    // holds, so the callers' casts to 16 bits cannot wrap.
    int whole(int lowest = 0, int highest = 0x7FFF)
    {
        const float value = m_lines.number();
        if (value != std::floor(value) || value < float(lowest) || value > float(highest))
            m_lines.fail("a whole number from " + std::to_string(lowest) + " to " + std::to_string(highest) +
                         " is wanted");
        return int(value);
    }
    float turns() { return m_lines.number() / 360; }
    float units() { return m_lines.number() * kUnitsPerMetre; }

    std::vector<MoveText>& m_moves;
    std::string m_file;
    Lines m_lines;
};

} // namespace

void readMoves(std::vector<MoveText>& moves, std::string_view text, std::string_view file)
{
    MovesReader(moves, text, file).read();
}

} // namespace Motion
