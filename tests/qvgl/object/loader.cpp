/*
 * Takes object files from the writer through DynamicLoader. A small file with two linked parts is
 * loaded to see how references are resolved inside a file, between files and by makers of runtime
 * objects. Types are registered for the length of a test, and their functions write to the shared
 * log, which shows the order of making and freeing. The last test damages the same file in
 * thousands of ways.
 */
#include "qvgl/object/loader.h"
#include "forge/object/object_writer.h"
#include "qvgl/object/image.h"
#include "qvgl/object/symbols.h"

#include <gtest/gtest.h>
#include <random>

namespace
{

// The form of the data in the file. The two references stay empty until the loader fills them.
struct Part
{
    std::uint32_t number;
    Ref<const char> text;
    Ref<Part> next;
};

// Makes a chain: the first part has the given name and number and leads to last, which has the
// next number and leads to a part called outside, sought by name among the loaded files.
std::vector<std::byte> twoParts(std::string_view name, std::uint32_t number)
{
    Forge::ObjectWriter file;
    const auto text = file.addText("hello");
    const auto last = file.add(Part{number + 1, {}, {}});
    const auto first = file.add(Part{number, {}, {}});
    file.refer(first + offsetof(Part, text), text);
    file.refer(first + offsetof(Part, next), last);
    file.refer(last + offsetof(Part, next), "Test::Part", "outside");
    file.name("Test::Part", name, first);
    file.name("Test::Part", "last", last);
    return file.write();
}

// A second name for the log's text, so the hooks below write among the loader's messages.
std::string& s_log = ObjectLog::text;

} // namespace

TEST(DynamicLoader, links_a_file_into_the_program)
{
    // Declared before the loaders, so that the type is still registered when they free their
    // parts.
    const QVGL::SymbolEntry<QVGL::LoadableType> type(
        QVGL::gLoadableTypes, "Test::Part",
        {[](void* part, DynamicLoader&, std::string_view name)
         { s_log += std::string(name) + std::to_string(static_cast<Part*>(part)->number) + " "; },
         [](void* part) { s_log += "~" + std::to_string(static_cast<Part*>(part)->number) + " "; }});
    const ObjectLog log;

    const ObjectImage firstImage(twoParts("outside", 10)), secondImage(twoParts("mine", 20));
    // This file has a part called outside and also asks for one. It is held by pointer to be
    // unloaded before the second.
    auto first = std::make_unique<DynamicLoader>(firstImage.bytes, "first");
    EXPECT_NE(s_log.find("   outside\n"), s_log.npos); // a file does not serve itself
    s_log.clear();
    const DynamicLoader second(secondImage.bytes, "second");
    // Parts are prepared in the order of their names in the file. Nothing else is said, since the
    // first file now supplies outside.
    EXPECT_EQ(s_log, "mine20 last21 ");

    const auto* mine = static_cast<Part*>(second.GetAddr("Test::Part", "mine"));
    ASSERT_TRUE(mine);
    EXPECT_STREQ(mine->text.get(), "hello");
    EXPECT_EQ(mine->next->number, 21u);
    EXPECT_EQ(mine->next->next->number, 10u); // the other file's
    EXPECT_EQ(second.GetAddr("Test::Part", "outside"), mine->next->next.get());
    // The type has to match as a whole, not by its beginning.
    EXPECT_FALSE(second.GetAddr("Test", "mine"));

    std::vector<std::string> found;
    // FindSymbol moves index on by itself and returns null at the end, so the loop has no step.
    for (std::size_t index = 0; const auto* symbol = second.FindSymbol("Test::Part", index);)
        found.push_back(std::string(symbol->name) + (symbol->own ? "" : " of others"));
    EXPECT_EQ(found, (std::vector<std::string>{"outside of others", "mine", "last"}));

    s_log.clear();
    first.reset();
    // Parts are freed last first.
    EXPECT_EQ(s_log, "~11 ~10 ");
}

TEST(DynamicLoader, makes_what_a_file_describes)
{
    // Static because the functions below capture nothing.
    static int s_made = 0;
    const QVGL::SymbolEntry<QVGL::RuntimeType> type(
        QVGL::gRuntimeTypes, "Test::Made",
        {[](std::string_view description, DynamicLoader&) {
             // The maker gets the description without the prefix RUNTIME_ALLOC::, so seven77 gives
             // its length, 7.
             return QVGL::RuntimeType::Made{MEM_new<int>("Test::Made", 0, int(description.size())), 1};
         },
         [](void* made, std::uint32_t)
         {
             s_made += *static_cast<int*>(made);
             MEM_free(made);
         }});
    Forge::ObjectWriter file;
    const auto holder = file.add(Ref<int>());
    file.refer(holder, "Test::Made", "RUNTIME_ALLOC::seven77");
    file.name("Test::Holder", "it", holder);
    const ObjectImage image(file.write());
    {
        const DynamicLoader loader(image.bytes, "made");
        // One star reaches the reference in the file, the other the number that was made for it.
        EXPECT_EQ(**static_cast<Ref<int>*>(loader.GetAddr("Test::Holder", "it")), 7);
        EXPECT_EQ(s_made, 0);
    }
    // What was made lives as long as the loader.
    EXPECT_EQ(s_made, 7);
}

// Whatever a file holds, it is linked or refused, and nothing beside it is touched: the sanitizers watch.
TEST(DynamicLoader, refuses_damaged_files)
{
    const ObjectLog log;
    const std::vector<std::byte> good = twoParts("mine", 1);
    int refused = 0;
    // A fixed seed gives the same damage in each run, so the number in a failure leads back to its
    // file.
    std::mt19937 random(1);
    for (int i = 0; i < 3000; ++i)
    {
        std::vector<std::byte> bad = good;
        if (i % 10 == 0)
            bad.resize(random() % good.size());
        else // beyond the data, where all the tables are
            bad[random() % 2 ? random() % 52 : good.size() - 1 - random() % 500] = std::byte(random());
        const ObjectImage image(bad);
        s_log.clear();
        const DynamicLoader loader(image.bytes, "bad.o");
        const bool said = s_log.find("DynamicLoader - bad.o ") != s_log.npos;
        // A refusal is named in the log and leaves no symbols. The sound file has two, so a linked
        // one cannot look refused.
        EXPECT_EQ(said, loader.symbols().empty()) << i << s_log;
        refused += said;
    }
    // Only 300 files are cut short, so changed bytes must be refused too.
    EXPECT_GT(refused, 500);
}
