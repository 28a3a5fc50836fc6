/*
 * Completes a list of moves in place, so that mirror images, rows of clip names and the missing
 * sides of groups all become ordinary moves. Names are collected first, because images may refer
 * to moves further down. Images are then filled in, rows get a move for each name, and groups last
 * gain mirrored rows, which needs every row's names to be known moves. The list grows on the way,
 * so moves are remembered by index, and references into it do not outlast an add().
 */
#include "forge/motion/move_expand.h"

#include "anim/pose/pose.h"
#include "geom2d/measure.h"

namespace Motion
{

using Animation::ClipKind, Animation::EventKind, Animation::ItemType, Animation::SequenceEvent;

namespace
{

// Swaps left and right in one event by turning the signs of sideways values. Kinds not listed are
// left as they are.
void mirror(SequenceEvent& event)
{
    switch (event.kind)
    {
    case EventKind::way:
    case EventKind::side:
        event.way = {-event.way.direction, event.way.above, event.way.below};
        break;
    case EventKind::ballRelease:
        event.release.angle = -event.release.angle;
        break;
    case EventKind::ballContact:
        event.contact.angle = -event.contact.angle;
        break;
    case EventKind::ballPath:
    case EventKind::ballKick:
        event.part.angle = -event.part.angle;
        event.part.normal[0] = -event.part.normal[0];
        event.part.direction[0] = -event.part.direction[0];
        break;
    case EventKind::ballInHand:
    case EventKind::ballInOtherHand:
        // Besides changing hands, the hold is turned over in z; the cast is needed because
        // negation widens the value to int.
        event.kind = event.kind == EventKind::ballInHand ? EventKind::ballInOtherHand : EventKind::ballInHand;
        event.hold.z = std::int16_t(-event.hold.z);
        break;
    default:
        break;
    }
}

class Expander
{
public:
    Expander(std::vector<MoveText>& moves, const Recordings& recordings)
        : m_moves(moves), m_recordings(recordings)
    {
    }

    void expand()
    {
        for (std::size_t i = 0; i < m_moves.size(); ++i)
        {
            const MoveText& move = m_moves[i];
            if (!m_places.emplace(move.name, i).second)
                fail(move, "there are two moves called " + move.name);
            if (!move.mirrorOf.empty())
            {
                // Both directions are noted, so a link from an image back to its original also
                // changes sides. When a move has several images, emplace keeps the first one as
                // its partner.
                m_images[move.name] = move.mirrorOf;
                m_images.emplace(move.mirrorOf, move.name);
            }
        }
        // The image replaces its entry at the same index, so m_places stays right.
        for (MoveText& move : m_moves)
            if (!move.mirrorOf.empty())
                move = mirrorImage(move);
        // The rows grow the list of moves.
        for (std::size_t i = 0; i < m_moves.size(); ++i)
            for (std::size_t row = 0; row < m_moves[i].rows.size(); ++row)
            {
                // The result waits in a local variable, because expandRow may reallocate m_moves;
                // the row is looked up again only afterwards.
                SetText expanded = expandRow(m_moves[i].rows[row], m_moves[i].place);
                m_moves[i].rows[row] = std::move(expanded);
            }
        for (std::size_t i = 0; i < m_moves.size(); ++i)
            if (m_moves[i].type == ItemType::moveGroup)
                addOtherSides(i);
    }

private:
    [[noreturn]] static void fail(const MoveText& move, const std::string& what)
    {
        throw Forge::Error(move.place + what);
    }

    // A move without an image stands for itself, so links to it keep their target.
    std::string imageOf(const std::string& name) const
    {
        const auto found = m_images.find(name);
        return found == m_images.end() ? name : found->second;
    }

    void mirror(LinkText& link) const
    {
        link.target = imageOf(link.target);
        // Half a cycle on, kept within 0 to 1: 0.2 becomes 0.7, and 0.7 becomes 0.2.
        if (link.phase)
            link.phase = *link.phase + (*link.phase < 0.5f ? 0.5f : -0.5f);
        if (link.way)
            link.way = -*link.way;
    }

    // The lines of the image replace those of the original.
    MoveText mirrorImage(const MoveText& image) const
    {
        const auto original = m_places.find(image.mirrorOf);
        if (original == m_places.end())
            fail(image, "there is no move " + image.mirrorOf);
        // This is a copy, so the original stays untouched. Its mirrorOf is empty, as checked
        // below, which makes the result an ordinary move.
        MoveText move = m_moves[original->second];
        if (move.type != ItemType::sequence || !move.mirrorOf.empty())
            fail(image, image.mirrorOf + " cannot be mirrored: it is no move with clips of its own");

        for (ClipText& clip : move.clips)
        {
            // Toggled, not set: a clip that the original already plays mirrored is played plainly
            // in the image.
            clip.mirrored = !clip.mirrored;
            clip.turn = -clip.turn;
        }
        for (std::optional<LinkText>* link : {&move.enter, &move.then})
            if (*link)
                mirror(**link);
        for (ExitText& exit : move.exits)
            for (std::string& target : exit.targets)
                target = imageOf(target);
        for (SequenceEvent& event : move.events)
            Motion::mirror(event);
        for (Animation::Sequence::Correction& slide : move.slides)
            slide.dx = -slide.dx;
        // Tracks of the face have no side; those of the hands trade places.
        for (Animation::Sequence::Track& track : move.tracks)
            if (track.kind != ClipKind::face)
                track.kind = track.kind == ClipKind::firstHand ? ClipKind::secondHand : ClipKind::firstHand;

        // From here on, the image's own lines are applied. They come after the mirroring because
        // they are already written for the image's side and must not be turned over. These first
        // fields are taken even when the image leaves them at their defaults.
        move.place = image.place;
        move.name = image.name;
        move.with = image.with;
        move.left = image.left;
        move.ahead = image.ahead;
        move.turn = image.turn;
        const auto replace = [](auto& old, const auto& given)
        {
            if (given)
                old = given;
        };
        const auto replaceList = [](auto& old, const auto& given)
        {
            if (!given.empty())
                old = given;
        };
        replace(move.category, image.category);
        replace(move.flags, image.flags);
        replace(move.rebound, image.rebound);
        replace(move.enter, image.enter);
        replace(move.then, image.then);
        // An image can add the repetition but not take it away.
        move.again |= image.again;
        replaceList(move.clips, image.clips);
        replaceList(move.exits, image.exits);
        replaceList(move.tracks, image.tracks);
        replaceList(move.slides, image.slides);
        // Kinds are compared after mirroring, so a hand event is matched by its new hand. All
        // erasing is done before the insertion; otherwise the second of two given events of one
        // kind would remove the first.
        for (const SequenceEvent& given : image.events)
            std::erase_if(move.events, [&](const auto& old) { return old.kind == given.kind; });
        move.events.insert(move.events.end(), image.events.begin(), image.events.end());
        return move;
    }

    void add(MoveText move)
    {
        m_places.emplace(move.name, m_moves.size());
        m_moves.push_back(std::move(move));
    }

    // Lets a row name a clip directly: if no move has that name, one is made that plays just this
    // clip.
    void needMove(const std::string& name, const std::string& place)
    {
        if (m_places.contains(name))
            return;
        if (!m_recordings.contains(name))
            throw Forge::Error(place + "there is neither a move nor a clip called " + name);
        MoveText move;
        move.place = place;
        move.name = name;
        move.clips.push_back({.name = name});
        add(std::move(move));
    }

    // Returns the row with a move for each of its names. The arguments are copies: the list of moves grows.
    SetText expandRow(SetText row, std::string place)
    {
        std::vector<std::string> names;
        for (const std::string& name : row.clips)
        {
            const std::string family = name.substr(0, name.size() - 1);
            // "RUN_*" stands for RUN_a, RUN_b and so on up to the first letter without a
            // recording: with a, b and d, only a and b are taken. If there is no RUN_a, the name
            // is kept as written.
            if (!name.ends_with('*') || !m_recordings.contains(family + 'a'))
                names.push_back(name);
            else
                for (char letter = 'a'; m_recordings.contains(family + letter); ++letter)
                    names.push_back(family + letter);
        }
        for (std::string& name : names)
        {
            needMove(name, place);
            if (!row.mirrored)
                continue;
            MoveText image;
            image.place = place;
            // The original's name must be stored before the next line lengthens it in place. The
            // row then refers to the image, which is shared if another row has already made it.
            image.mirrorOf = name;
            image.name = name += "_MIRRORED";
            if (!m_places.contains(name))
                add(mirrorImage(image));
        }
        return {row.byHeight, std::move(names)};
    }

    // The name is looked up without a check, so this may only be called for rows that expandRow
    // has been through.
    const Recording& recordingOf(const MoveText& group, const std::string& name) const
    {
        const MoveText& move = m_moves[m_places.find(name)->second];
        const auto found =
            move.clips.size() == 1 ? m_recordings.find(move.clips[0].name) : m_recordings.end();
        if (found == m_recordings.end() || !found->second->loop)
            fail(group, name + " is not a single loop, as a row wants it");
        return *found->second;
    }

    // From where he looks to where the row's fastest loop goes.
    float wayOf(const MoveText& group, const SetText& row) const
    {
        // The starting distance is a threshold per frame: a loop that covers 1.2 in 30 frames
        // counts as 0.04, while a row with nothing above 0.0005 keeps heading 0.
        PlaneHeading farthest{0.0005f, 0}; // who stands looks ahead
        for (const std::string& name : row.clips)
        {
            const auto& frames = recordingOf(group, name).clip.frames;
            PlaneHeading way = PLANE_distanceheading({frames.back().rootX, 0, frames.back().rootZ});
            way.distance /= float(frames.size());
            if (way.distance > farthest.distance)
                farthest = way;
        }
        return farthest.heading;
    }

    void addOtherSides(std::size_t groupAt)
    {
        // A copy, since otherSideOf adds moves and could leave a reference dangling.
        const MoveText group = m_moves[groupAt];
        std::vector<float> ways;
        for (const SetText& row : group.rows)
            ways.push_back(wayOf(group, row));
        constexpr float kNear = 0.04f;
        // Runs over the original rows only; the ones appended here are images already.
        for (std::size_t i = 0; i < ways.size(); ++i)
        {
            // Opposite ways add up to about nothing: 0.79 and -0.78 leave 0.01, which is below
            // kNear. Wrapping makes straight back its own opposite as well.
            const bool hasImage =
                std::any_of(ways.begin(), ways.end(),
                            [&](float way) { return std::fabs(MATCHMATH_wrapTurn(way + ways[i])) < kNear; });
            if (hasImage) // its own, when it goes ahead or back
                continue;
            SetText row;
            for (const std::string& name : group.rows[i].clips)
                row.clips.push_back(otherSideOf(group, name));
            m_moves[groupAt].rows.push_back(std::move(row));
        }
    }

    // Half a cycle later the mirrored loop stands on the same foot.
    std::string otherSideOf(const MoveText& group, const std::string& name)
    {
        // The name serves as a memory: a loop used in several rows gets its other side only once.
        const std::string image = name + "_OTHER_SIDE";
        if (m_places.contains(image))
            return image;
        const Recording& recording = recordingOf(group, name);
        const int last = int(recording.clip.frames.size()) - 1;
        MoveText move;
        move.place = group.place;
        move.name = image;
        // With 31 frames, last is 30: the move plays 15 to 30 and then 0 to 15, both mirrored. The
        // seam in the middle is the loop's own end and start, so no overlap is needed.
        ClipText clip{
            .name = recording.clip.name, .from = last / 2, .to = last, .overlap = 0, .mirrored = true};
        move.clips.push_back(clip);
        clip.from = 0;
        clip.to = last / 2;
        move.clips.push_back(clip);
        move.again = true;
        add(std::move(move));
        return image;
    }

    std::vector<MoveText>& m_moves;
    const Recordings& m_recordings;
    // Indices into m_moves rather than pointers, which the growing list would invalidate.
    std::map<std::string, std::size_t, std::less<>> m_places;
    std::map<std::string, std::string, std::less<>> m_images;
};

} // namespace

void expandMoves(std::vector<MoveText>& moves, const Recordings& recordings)
{
    Expander(moves, recordings).expand();
}

} // namespace Motion
