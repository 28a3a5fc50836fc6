/*
 * Builds short recordings in code, compiles them with a small move script into a bank file in
 * memory, loads that file and checks what it reports against the numbers put in. The fixture loads
 * the clips into a pose engine before the bank, so the tests can compare paths, directions, ball
 * contacts, groups and chains with plain arithmetic. Further tests give the loader cut and altered
 * files, give the compiler wrong scripts, and send a hand-made file of scenes through writing and
 * reading. Angles in the code are whole turns, so 0.25 is a quarter turn to the left.
 */
#include "anim/bank/bank.h"
#include "anim/body.h"
#include "anim/pose/pose_list.h"
#include "file/archive.h"
#include "forge/motion/bank.h"
#include "forge/motion/faces_and_hands.h"
#include "forge/motion/skeleton_file.h"
#include "system/angle.h"

#include <gtest/gtest.h>

using namespace Animation;
using Motion::kUnitsPerMetre;

namespace
{

// He goes that way and turns meanwhile, lifting the left leg in the first half and the right one in the
// second.
Motion::Recording walk(const std::string& name, int frames, float metres, float way, float turn = 0)
{
    // Only a recording without a turn counts as a loop. Both ends of the way are stored, so 30
    // `frames` give 31 entries, the last of which has gone all of `metres`.
    Motion::Recording recording{.clip = {.name = name, .frames = {}}, .loop = turn == 0, .touches = {}};
    const auto [sine, cosine] = MATH_sincos(way);
    for (int i = 0; i <= frames; ++i)
    {
        // The sine covers one cycle: positive up to the middle, negative after it. A quarter of
        // the way in, the lift is 0.1 of a turn, or 36 degrees. Each leg takes one sign and rests
        // at 0 during the other.
        const float part = float(i) / float(frames), lift = 0.1f * MATH_sin(part);
        Motion::ClipFrame frame;
        frame.rootX = sine * metres * part;
        frame.rootZ = cosine * metres * part;
        frame.heading = turn * part;
        frame.pelvis = {0, 0.9f, 0};
        frame.rotations[18] = QUAT_rotation({1, 0, 0}, -std::max(lift, 0.0f));
        frame.rotations[22] = QUAT_rotation({1, 0, 0}, std::min(lift, 0.0f));
        recording.clip.frames.push_back(frame);
    }
    return recording;
}

// The ball lies to his left until he meets it at frame 12; then it flies straight ahead.
Motion::Recording kick(const std::string& name, float height = 0.11f)
{
    // The tiny turn keeps a kick from being marked as a loop; it is too small to bend the path
    // noticeably.
    Motion::Recording recording = walk(name, 30, 1, 0, 0.001f);
    for (int i = 0; i <= 30; ++i)
    {
        Motion::ClipFrame& frame = recording.clip.frames[i];
        // The place counts from the root, so taking off rootZ keeps the ball still at 1 m while he
        // walks. At frame 12 he has gone 0.4 m and the ball lies 0.6 m ahead; after that it moves
        // on by 0.2 m a frame.
        frame.ball = {0.3f, height, 1 - frame.rootZ + 0.2f * float(std::max(i - 12, 0))};
    }
    recording.touches = {{Motion::BallPart::leftFoot, 12, 12}};
    return recording;
}

const std::vector<Motion::Recording>& recordings()
{
    static const std::vector<Motion::Recording> kAll = {
        walk("stand", 60, 0, 0),
        walk("walk", 40, 1, 0),
        walk("run", 30, 2.5f, 0),
        walk("side", 40, 0.8f, 0.25f),
        walk("back", 40, 0.8f, 0.5f),
        walk("turn", 40, 1, 0, 0.25f),
        kick("kick"),
        kick("volley", 0.7f),
        kick("header", 1.7f),
    };
    return kAll;
}

// Angles are degrees and distances metres here, while the tests expect turns and units. The tests
// also rely on KICK having no `then` and on S_SHOT_CP naming its clips out of the order of their
// heights.
constexpr std::string_view kMoves = R"(
group PHASE_MOVEGROUP
    row stand walk run
    row stand side
    row stand back

move KICK
    clip kick
    category 20
    flags 0x42
mirror KICK_L of KICK
    flags 0x442
    with KICK left 1 ahead 2 turn 90

move TURN
    clip turn
    clip turn mirrored turn 45
    then KICK at 3
    slide 10 20 left 0.5

list S_SHOT_CP
    set height kick header volley
)";

// A fault in the text comes out as a Forge::Error, which the Moves test catches.
std::vector<std::byte> compile(std::string_view text)
{
    std::vector<Motion::MoveText> moves;
    Motion::readMoves(moves, text, "test.moves");
    return Motion::compileMoves(moves, recordings(), {}, body());
}

class Bank : public testing::Test
{
protected:
    Bank()
    {
        std::vector<Motion::Clip> clips;
        for (const Motion::Recording& recording : recordings())
            clips.push_back(recording.clip);
        POSE_loadAnimationNames(poses, Motion::encodeClips(body(), clips), "clips");
        bank = SequenceBank::load(compile(kMoves), "moves", poses);
    }

    // The cast to a reference throws std::bad_cast for an item of another kind, so asking for the
    // wrong type fails the test at once.
    template<class Item = Sequence>
    const Item& item(std::string_view name) const
    {
        return dynamic_cast<const Item&>(*MOVEGROUP_findByName(*bank, name));
    }

    // Where the pelvis looks.
    float facing(const PoseList& list) const
    {
        // The list is evaluated onto a copy, which leaves the default pose as it was for the next
        // call.
        Pose pose = poses.defaultPose;
        POSELIST_evaluate(list, false, pose, 0);
        const Matrix44 at = POSE_boneWorldMatrix(0, {}, pose);
        return MATH_atan2(-at[0][0], -at[0][2]); // a bone's x points back
    }

    // The order of these members matters: the engine is built from `match`, the handles from the
    // engine, and the bank is loaded with the engine. Destruction runs backwards, so the bank goes
    // first.
    MOQvglAnim match{BIG_build(std::vector<ArchiveSource>{
        {"!skel.o", Motion::encodeSkeleton(body())},
        {"!qvgl", Motion::encodeFacesAndHands(body(), "FACEDFLT_face left_eye 1 0 0", "")}})};
    MOPoseEngine poses{match};
    AnimHandleCache handles{poses};
    std::unique_ptr<SequenceBank> bank;
};

constexpr float kNear = 0.02f; // clips count 1/32 of a unit

} // namespace

TEST_F(Bank, a_kick_meets_the_ball_where_its_event_says)
{
    const Sequence& kick = item("KICK");
    for (const bool mirror : {false, true})
    {
        // The mirrored round plays KICK itself mirrored but takes the event from KICK_L. The
        // mirror image that the compiler stored must agree with the one made while playing: the
        // ball at 0.3 m to the left becomes -0.3 m.
        const Sequence& other = item(mirror ? "KICK_L" : "KICK");
        const SequenceEvent* const touch = other.findEvent(EventKind::ballContact);
        ASSERT_TRUE(touch);
        EXPECT_EQ(touch->frame, 12);
        const Vector3 ball = PLANE_offset({}, touch->contact.distance, touch->contact.angle);
        const Vector3 seen = kick.getSecondPointPosition(12, mirror);
        EXPECT_NEAR(ball.x, seen.x, 0.5f);
        EXPECT_NEAR(ball.z, seen.z, 0.5f);
        EXPECT_NEAR(seen.x, (mirror ? -0.3f : 0.3f) * kUnitsPerMetre, 0.1f);
        EXPECT_EQ(touch->contact.height, 0); // the ball lies on the ground
        EXPECT_NEAR(other.findEvent(EventKind::way)->way.direction, 0, 0.002f);
    }
    // The script names no successor for KICK, and the run group follows. The speed handed on is
    // the clip's own, 1 m in 30 frames.
    EXPECT_EQ(kick.successorLink.target.item, &item<MoveGroup>("PHASE_MOVEGROUP"));
    EXPECT_NEAR(kick.successorLink.speed, kUnitsPerMetre / 30, 0.1f);
}

TEST_F(Bank, a_way_of_several_clips_goes_on_without_a_jump)
{
    const Sequence& turn = item("TURN");
    // Each clip has 40 steps but adds only 34 to the length; around the joint the first clip's
    // last six are shown together with the second clip.
    EXPECT_EQ(turn.length(), 34 + 34);
    for (const bool mirror : {false, true})
    {
        const float side = mirror ? -1.0f : 1.0f;
        // A quarter turn to the left cut short, 45 degrees more, and a quarter turn to the right.
        EXPECT_NEAR(turn.getFacingAt(34, mirror), side * (0.25f * 34 / 40 + 0.125f), 0.002f);
        // The two quarter turns are cut alike and cancel out: 0.2125 + 0.125 - 0.2125 leaves the
        // 45 degrees from the script.
        EXPECT_NEAR(turn.getTurn(mirror, 0, 67.9f), side * 0.125f, 0.003f);
        Vector3 before = turn.getRootPosition(0, mirror);
        for (float time = 0; time < turn.length(); time += 0.5f)
        {
            const Vector3 now = turn.getRootPosition(time, mirror);
            EXPECT_LT(VEC3_distance(now, before), 2.0f) << time;
            before = now;

            PoseList pose;
            turn.evaluatePose(0.1f, mirror, time, pose, handles, false);
            if (time < 34 || time > 40) // between them both clips show
            {
                // 0.1 is the direction he starts in, so the pelvis must look there plus whatever
                // the sequence has turned by then. Wrapping keeps a difference of a whole turn
                // from counting as an error.
                EXPECT_NEAR(MATCHMATH_wrapTurn(facing(pose) - 0.1f - turn.getFacingAt(time, mirror)), 0,
                            0.002f)
                    << time;
            }
        }
        // The slide of 0.5 m runs from frame 10 to 20, so at 15 half of it, 0.25 m, is done.
        EXPECT_NEAR(turn.getCorrections(0, 15, mirror).x, side * 0.25f * kUnitsPerMetre, kNear);
    }
}

TEST_F(Bank, runs_in_all_directions_at_all_speeds)
{
    const auto& group = item<MoveGroup>("PHASE_MOVEGROUP");
    ASSERT_EQ(group.rows.size(), 5u); // the right side is the left one's image, the last one the first
    // Speeds are units a frame: the length of the clip's way divided by its frames.
    const float walk = kUnitsPerMetre / 40, side = 0.8f * kUnitsPerMetre / 40,
                run = 2.5f * kUnitsPerMetre / 30;
    EXPECT_NEAR(MOVEGROUP_getTopSpeed(group, 0), run, 0.01f);
    EXPECT_NEAR(MOVEGROUP_getTopSpeed(group, 0.25f), side, 0.01f);
    EXPECT_NEAR(MOVEGROUP_getTopSpeed(group, -0.25f), side, 0.01f);
    // 0.125 is halfway between the row ahead and the side row at 0.25, so the top speed is the
    // mean of theirs.
    EXPECT_NEAR(MOVEGROUP_getTopSpeed(group, 0.125f), (run + side) / 2, 0.01f);
    // The rates are mixed, not the lengths: halfway between a walk of 40 frames and a run of 30,
    // the cycle takes 1 / (0.0125 + 0.01667) = 34.3 frames, not 35.
    EXPECT_NEAR(MOVEGROUP_getCycleLength(group, 0, (walk + run) / 2), 1 / (0.5f / 40 + 0.5f / 30), 0.01f);
    EXPECT_GT(MOVEGROUP_getPhaseDifference(group, 0, walk), 0);

    for (const GroupMotion& motion :
         {GroupMotion{0.3f, walk, 0.2f, 0}, GroupMotion{0.3f, side, 0.7f, 0.25f},
          GroupMotion{-0.4f, side, 0.2f, -0.25f}, GroupMotion{0.1f, side, 0, 0.5f}})
    {
        PoseList pose;
        MOVEGROUP_evaluatePose(group, motion, pose, handles, false);
        EXPECT_NEAR(MATCHMATH_wrapTurn(facing(pose) - motion.moveDirection - motion.relativeDirection), 0,
                    0.002f);
    }

    // All rows lift the same leg at the same phase.
    for (const MoveGroup::Row& row : group.rows)
    {
        const Sequence& loop = *row.group->entries.back().sequence;
        PoseList list;
        loop.evaluatePose(0, false, 0.25f * loop.length(), list, handles, false);
        Pose pose = poses.defaultPose;
        POSELIST_evaluate(list, false, pose, 0);
        // A quarter into the cycle the left leg is turned by 36 degrees, so w is the cosine of 18
        // degrees, 0.951, while the resting right leg has w near 1. A mirrored clip lifts the
        // right leg first, so a row made from one passes only if it starts half a cycle later.
        EXPECT_LT(pose[18].rotation.w, 0.96f) << loop.name;
        EXPECT_GT(pose[22].rotation.w, 0.999f) << loop.name;
    }
}

TEST_F(Bank, finds_moves_by_category_chain_and_height)
{
    // Both kicks have the bit 0x40. Passing the last find continues the search behind it, so it
    // yields KICK, then KICK_L, then null.
    const SequenceBank::Query kicks{.category = 20, .flags = 0x40};
    const BankItem* const first = bank->findItem(kicks);
    EXPECT_EQ(first, &item("KICK"));
    EXPECT_EQ(bank->findItem(kicks, first), &item("KICK_L"));
    EXPECT_EQ(bank->findItem(kicks, &item("KICK_L")), nullptr);
    // `exact` does not ask for equal flags: KICK_L has 0x442 and is found with 0x402 because it
    // holds both bits. KICK, with 0x42, holds only 0x2 of them.
    EXPECT_EQ(bank->findItem({.category = 20, .flags = 0x402, .exact = true}), &item("KICK_L"));
    EXPECT_EQ(bank->findItem({.category = 3}), nullptr);
    EXPECT_EQ(ANIM_getItem(first->id), first);
    EXPECT_EQ(ANIM_getItem(first->id | 4 << 16), nullptr);

    const std::uint32_t one = item("KICK").id, two = item("KICK_L").id;
    // The id of KICK_L, the second member, also gives the length and the head of the whole chain.
    EXPECT_EQ(bank->getChainLength(two), 2u);
    EXPECT_EQ(bank->getChainHead(two), first);
    EXPECT_EQ(bank->getChainEntry(one, 1), &item("KICK_L"));
    EXPECT_EQ(bank->getChainEntry(one, 2), nullptr);
    EXPECT_FLOAT_EQ(bank->getTurnBetween(one, two), 0.25f);
    EXPECT_NEAR(bank->getDisplacementBetween(one, two).distance, std::sqrt(5.0f) * kUnitsPerMetre, kNear);
    // The way back is seen in the axes of KICK_L, which is turned by 0.25. The offset (1, 2)
    // reversed points to -0.426; less 0.25 that is -0.676, and adding one turn gives 0.324.
    EXPECT_NEAR(bank->getDisplacementBetween(two, one).heading, MATH_atan2(-1, -2) - 0.25f + 1, 0.001f);

    const auto& shots = item<ItemList>("S_SHOT_CP");
    const ChosenSet chosen = ANIM_chooseClipSet(shots, 70, 0);
    ASSERT_TRUE(chosen.set && chosen.fits);
    // What is bracketed here is the height of contact, in spite of the name. The clips come out as
    // kick, volley, header, though the script has the header second. 40 is nearer to the volley,
    // and -5 lies below them all, which gives the lowest clip.
    const SpeedSet::Bracket pair = chosen.set->bracketSpeed(40);
    EXPECT_EQ(&pair.nearest(), &item("volley"));
    EXPECT_EQ(pair.high, &item("header"));
    EXPECT_EQ(&chosen.set->bracketSpeed(-5).nearest(), &item("kick"));
    EXPECT_FALSE(ANIM_chooseClipSet(shots, 70, 0.5f).fits);
}

TEST_F(Bank, refuses_damaged_files_whole)
{
    const std::vector<std::byte> good = compile(kMoves);
    // Whatever is printed about the many bad files stays out of the test's own output.
    testing::internal::CaptureStdout();
    int loaded = 0;
    for (std::size_t size = 0; size < good.size(); size += 7)
        loaded += SequenceBank::load(std::span(good).first(size), "cut", poses) != nullptr;
    EXPECT_EQ(loaded, 0);
    // What can be loaded can be played.
    for (std::size_t at = 4; at < good.size(); ++at)
        for (const int value : {0x00, 0x7F, 0xFF})
        {
            // Each round spoils one byte of a fresh copy, so faults do not add up. The loader may
            // refuse the result or take it, but what it takes must play without a crash.
            std::vector<std::byte> bad = good;
            bad[at] = std::byte(value);
            const auto changed = SequenceBank::load(bad, "changed", poses);
            if (!changed)
                continue;
            for (const auto& any : changed->items())
            {
                PoseList pose;
                if (const auto* const sequence = dynamic_cast<const Sequence*>(any.get()))
                    sequence->evaluatePose(0, false, sequence->length() / 2, pose, handles, true);
                else if (const auto* const set = dynamic_cast<const SpeedSet*>(any.get()))
                    set->bracketSpeed(9).nearest().evaluatePose(0, true, 3, pose, handles, true);
                else if (const auto* const group = dynamic_cast<const MoveGroup*>(any.get()))
                    MOVEGROUP_evaluatePose(*group, {0.1f, 5, 0.2f, 0.3f}, pose, handles, false);
                // A changed link could close a chain into a ring. A length within the number of
                // items shows that counting still ends.
                EXPECT_LE(changed->getChainLength(any->id), changed->items().size());
            }
        }
    testing::internal::GetCapturedStdout();
}

TEST(SpeedSet, needs_a_speed_of_every_clip)
{
    // The set points at the clip, so the clip is declared first and outlives it. A missing speed
    // and NaN are both refused; NaN compares false with every number and could not be put in
    // order.
    Sequence clip;
    SpeedSet set;
    set.clips.push_back({.sequence = {.index = 0, .item = &clip}});
    EXPECT_FALSE(ANIM_prepareSpeedSet(set));
    SequenceEvent& speed = clip.events.emplace_back();
    speed.kind = EventKind::setSpeed;
    speed.number = std::numeric_limits<float>::quiet_NaN();
    EXPECT_FALSE(ANIM_prepareSpeedSet(set));
    speed.number = 4;
    EXPECT_TRUE(ANIM_prepareSpeedSet(set));
}

TEST(Moves, say_what_is_wrong_and_where)
{
    // Whole messages are compared, line included. A word that cannot be read is reported at its
    // own line, 3 for `much`, while a fault in a move as a whole is reported where the move
    // begins.
    constexpr struct
    {
        const char *text, *fault;
    } kCases[] = {
        {"move A\n clip kick\n weight much", "test.moves:3: \"much\" is no number"},
        {"move A\n clip kick from 20 to 25", "test.moves:1: kick is too short: it has 31 frames"},
        {"move A\n clip gone", "test.moves:1: there is no clip gone"},
        {"move A\n clip kick\n then B", "test.moves:1: there is no move B"},
        {"move A\n clip kick\nmove A\n clip kick", "test.moves:3: there are two moves called A"},
        {"group G\n row walk run", "test.moves:1: the slowest loop of a row must stand still"},
        {"group G\n row stand kick", "test.moves:1: kick is not a single loop, as a row wants it"},
        {"move A\n clip turn\n category 20\n flags 1",
         "test.moves:1: A does not meet the ball, as its category and flags say"},
        {"mirror B of A\nmirror A of B",
         "test.moves:1: A cannot be mirrored: it is no move with clips of its own"},
    };
    for (const auto& [text, fault] : kCases)
        try
        {
            compile(text);
            ADD_FAILURE() << text;
        }
        catch (const Forge::Error& error)
        {
            EXPECT_STREQ(error.what(), fault);
        }
}

TEST(BankFile, keeps_scripts_of_scenes)
{
    BankFile file;
    auto sequence = std::make_unique<Sequence>();
    sequence->segments.push_back({.clipName = "clip", .lastFrame = 9});
    SequenceEvent& role = sequence->events.emplace_back();
    role.kind = EventKind::role;
    role.text = "captain";
    role.words = {1, 2, 3};
    auto script = std::make_unique<BankItem2>();
    script->keys.push_back(
        {.keyFrame = 3, .endFrame = 9, .distance = 1, .angle = 0.5f, .height = 2, .lob = 1});
    // `hold` must be filled before the next emplace_back, which may move the events and leave the
    // reference dangling.
    SequenceEvent& hold = script->events.emplace_back();
    hold.kind = EventKind::ballInHand;
    hold.frame = 4;
    hold.hold = {20, 0, -1024, 512, 7};
    SequenceEvent& path = script->events.emplace_back();
    path.kind = EventKind::ballKick;
    path.words.fill(0x3F800001);
    auto keys = std::make_unique<SceneKeys>();
    keys->keys.push_back({.keyFrame = 5, .channel = 7, .outTangent = 0.25f});
    file.items.push_back(std::move(sequence));
    file.items.push_back(std::move(script));
    file.items.push_back(std::move(keys));
    // Each item heads a chain of its own.
    for (std::uint16_t i = 0; i < 3; ++i)
        file.placements.push_back({.member = i, .chainHead = i});

    const std::optional<BankFile> read = ANIM_readBankFile(ANIM_writeBankFile(file), "scene");
    ASSERT_TRUE(read);
    // The casts to references check the kinds as well: an item read back as another kind or in
    // another place would throw.
    const SequenceEvent& captain = dynamic_cast<const Sequence&>(*read->items[0]).events[0];
    EXPECT_EQ(captain.text, "captain");
    EXPECT_EQ(captain.words[2], 3u);
    const auto& ball = dynamic_cast<const BankItem2&>(*read->items[1]);
    EXPECT_EQ(ball.keys[0].endFrame, 9);
    EXPECT_EQ(ball.keys[0].lob, 1u);
    EXPECT_EQ(ball.events[0].hold.lastFrame, 20);
    EXPECT_EQ(ball.events[0].hold.z, 7);
    EXPECT_EQ(ball.events[1].words[10], 0x3F800001u);
    const auto& camera = dynamic_cast<const SceneKeys&>(*read->items[2]);
    EXPECT_EQ(camera.keys[0].channel, 7);
    EXPECT_EQ(camera.keys[0].outTangent, 0.25f);
}
