/*
 * Checks that registered names lead to types and variables while their entry lives, and that
 * messages reach the print hook. An entry adds itself to its table when made and leaves it when
 * destroyed.
 */
#include "qvgl/object/symbols.h"
#include "qvgl/object/image.h"

#include <gtest/gtest.h>

static void prepare(void*, DynamicLoader&, std::string_view) {}
static const QVGL::SymbolEntry kNumber(QVGL::gLoadableTypes, "Test::Number", {prepare, nullptr});

TEST(Symbols, leadFromAFileToTheProgram)
{
    EXPECT_EQ(HASHTABLE_find(QVGL::gLoadableTypes, "Test::Number").construct, prepare);
    // The whole name counts, and an unknown one gives an empty value.
    EXPECT_EQ(HASHTABLE_find(QVGL::gLoadableTypes, "Number").construct, nullptr);

    int* variable = MEM_new<int>("Test::Variable", 0, 5);
    {
        const QVGL::SymbolEntry entry(QVGL::gGlobalSymbols, "&Test::gVariable", variable);
        // The loader writes this word over a pointer of the file.
        const std::uint32_t word = HASHTABLE_find(QVGL::gGlobalSymbols, "&Test::gVariable").offset();
        // The 32-bit word must lead back to the very same variable.
        EXPECT_EQ(Ref<int>::fromOffset(word).get(), variable);
    }
    EXPECT_FALSE(HASHTABLE_find(QVGL::gGlobalSymbols, "&Test::gVariable"));
    MEM_delete(variable);
}

TEST(Symbols, messagesReachTheHookUpToLevel2)
{
    const ObjectLog log;
    // Levels 3 and 4 are dropped before the hook.
    for (int level = 0; level < 5; level++)
        QVGL::DebugPrintf(level, "%d ", level);
    EXPECT_EQ(log.text, "0 1 2 ");
}
