/*
 * Writes movies into images and loads them, to test that offsets in an image are checked, put to
 * use in place and turned back on unloading. An image is two blocks of bytes, the movie and its
 * constants, and the header of the constants says where the movie record lies. One test loads the
 * same bytes twice, one damages chosen fields and expects the matching complaint, and one flips
 * random bits and plays what gets through.
 */
#include "kiv/image/check.h"
#include "kiv/image/relocate.h"
#include "kiv/stage.h"
#include "system/memory.h"
#include "system/random.h"

using namespace Forge::Movie;

namespace
{

// Every kind of record, character and operand.
Parts everything()
{
    Parts parts = partsOf(R"(
        symbol piece(speed: 1) { frame a {} frame b(length: 2, then: "a") { text(width: 9, bind: "speed") } }
        piece one(speed: 2.5)
        button(width: 50, height: 50) { on release { one.goTo("b"); } }
        script { function onKeyUp(a) { for (var k in {x: true}) attachMovie("piece", k, a); } })");
    // add returns the number by which later records refer to a character, so a shape or font is
    // added before the record that uses it.
    const int shape = parts.add(KivShapeRecord{.bounds = {0, 0, 9, 9}}), sound = parts.add(KivSoundRecord{});
    parts.add(KivBitmapRecord{});
    const int font = parts.add(Font{"Sans", {shape}});
    Code code;
    const Label end = code.newLabel();
    code.add({.action = KivAction::constantPool, .values = {Constant("one")}}).push(PoolEntry{0}).store({3});
    code.jump(KivAction::with, end)
        .push(Register{3}, Undefined())
        .place(end)
        .add({.action = KivAction::setTarget, .texts = {"one"}});
    code.add({.action = KivAction::gotoLabel, .texts = {"a"}})
        .add({.action = KivAction::getUrl, .texts = {"x", "y"}});
    parts.timeline.push_back(
        {code, KivWordRecord{KivRecordKind::sound, sound}, KivWordRecord{KivRecordKind::background, 7},
         placing(5, parts.add(KivMorphRecord{.from = shape, .to = shape})),
         placing(6, parts.add(StaticText{{}, {{{.font = font, .size = 1}, {{0, 20}}}}})),
         placing(
             7,
             parts.add(Button{
                 {{15, shape}}, {{4, saying("press")}}, {{0, 0}, {9, 0}, {0, 9}}, {{0, 1, 2}}, {{sound}}}))});
    return parts;
}

// Owns a copy of an image in memory from MEM_alloc. The player changes these bytes while the movie
// is loaded, and the original stays as it was for the comparison.
struct InRegion
{
    std::span<std::byte> bytes;

    explicit InRegion(std::span<const std::byte> image)
        : bytes(static_cast<std::byte*>(MEM_alloc("test", image.size())), image.size())
    {
        std::ranges::copy(image, bytes.begin());
    }
    ~InRegion() { MEM_free(bytes.data()); }
};

// The offset is not checked here, and the reference is good only until the vector is resized.
template<class T>
T& at(std::vector<std::byte>& image, std::uint32_t offset)
{
    return reinterpret_cast<T&>(image[offset]);
}

KivMovie& movieOf(Images& images)
{
    return at<KivMovie>(images.movie, at<KivConstantHeader>(images.constants, 0).movie);
}

} // namespace

TEST(KivImage, isTurnedBackIntoItsOwnBytesAndServesAgain)
{
    Parts parts = everything();
    parts.add(Imported{"library", "piece"});
    const Images images = writeImages(parts);
    const InRegion image(images.movie);
    Stage stage("", {{"library", "symbol piece {}"}});
    for (int round = 0; round < 2; ++round)
    {
        KivObjectPtr request = KivRequestMovie("resident");
        // The temporary pointer gives the loader a hold of its own, so request stays usable here.
        KivLoadMovie(KivObjectPtr(request).handOver(), image.bytes, images.constants);
        EXPECT_FALSE(KivIsMovieLoaded(request));
        KivLoadMovieInto("resident", "_level1");
        EXPECT_EQ(stage.after(2), "load library | bind 8 | sound 7 | background 7");
        // Characters count from 1 and the import was added last, so the size is its number. It now
        // leads to the library's sprite.
        EXPECT_TRUE(request->movie->character<KivSpriteRecord>(int(parts.characters.size())));

        // The request and the level both hold the movie, and both have to let go before the image
        // is turned back.
        request = nullptr;
        KivLoadMovieInto("", "_level1");
        EXPECT_TRUE(std::ranges::equal(image.bytes, images.movie));
    }
}

TEST(KivImage, damageIsRefusedByName)
{
    Code code;
    const Label end = code.newLabel();
    code.jump(KivAction::jump, end).store({0}).push("text").place(end);
    const Images sound = writeImages({.timeline = {{code, placing(1, 1)}}, .characters = {Timeline(1)}});
    const auto record = [](Images& i, int which)
    {
        return at<std::uint32_t>(
            i.movie,
            at<KivFrame>(i.movie, movieOf(i).timeline.frames.items.offset()).items.offset() + 4 * which);
    };
    // Word 0 is the jump, 1 its distance, 2 the store and 3 its register; the cases below use
    // these numbers.
    const auto word = [&](Images& i, int which) -> std::uint32_t&
    {
        return at<std::uint32_t>(i.movie,
                                 at<KivActionRecord>(i.movie, record(i, 0)).actions.offset() + 4 * which);
    };
    const auto value = [](Images& i) -> KivConstant&
    { return at<KivConstant>(i.constants, at<KivConstantHeader>(i.constants, 0).values); };

    // Offset 4 in the character list is character 1, and pointing it at the placement makes one
    // record serve as two. A jump of 4 lands inside an instruction, one of -12 before the first.
    // Register 4 is one too many, as they count from 0.
    const std::pair<std::function<void(Images&)>, std::string> kCases[] = {
        {[](Images& i) { i.constants.resize(31); }, "the constants are cut short"},
        {[](Images& i) { i.movie.resize(40); }, "it has no definition"},
        {[](Images& i) { movieOf(i).frameDuration = 0; }, "its frames take no time"},
        {[](Images& i) { movieOf(i).timeline.frames.count = 0; }, "a timeline has no frame"},
        {[](Images& i) { movieOf(i).timeline.frames.count = 0x20000001; }, "a record lies outside"},
        {[&](Images& i)
         { at<std::uint32_t>(i.movie, movieOf(i).characters.items.offset() + 4) = record(i, 1); },
         "two records overlap"},
        {[&](Images& i) { at<KivPlaceRecord>(i.movie, record(i, 1)).character = 2; },
         "it names a character that it has not"},
        {[&](Images& i) { word(i, 1) = 4; }, "a jump leads to no action"},
        {[&](Images& i) { word(i, 1) = -12; }, "a jump leads to no action"},
        {[&](Images& i) { word(i, 3) = 4; }, "it names a register beyond the four"},
        {[&](Images& i) { value(i).type = 9; }, "a value is of no known type"},
        {[&](Images& i) { value(i).value = 5000; }, "a text lies outside"}};
    for (const auto& [damage, what] : kCases)
    {
        Images images = sound;
        damage(images);
        const auto start = [&]
        {
            Stage stage([&](const std::string&) { return images; });
            EXPECT_FALSE(KivGetRootMovieInfo());
        };
        // The text is compared whole, so a second complaint would fail the case as well.
        EXPECT_EQ(complaintsOf(start), "KivLoadMovie - main is damaged: " + what + "\n");
    }
}

// Under the sanitizers this is what shows that the check lets nothing through that the player trusts.
TEST(KivImage, whatPassesTheCheckPlays)
{
    const Images sound = writeImages(everything());
    Random32 random;
    int played = 0;
    complaintsOf(
        [&]
        {
            for (int round = 0; round < 3000; ++round)
            {
                Images images = sound;
                // One round in eight, 375 of the 3000, hits the constants instead of the movie.
                auto& image = round % 8 ? images.movie : images.constants;
                image[random.next() % image.size()] ^= std::byte(1 << random.next() % 8);
                Stage stage([&](const std::string&) { return images; });
                played += KivGetRootMovieInfo() != nullptr;
                stage.click(2, 2);
                stage.step(4);
            }
        });
    // If nearly all images were refused, or nearly none, the rounds would try only one side of the
    // check.
    EXPECT_GT(played, 500);
    EXPECT_LT(played, 2500);
}
