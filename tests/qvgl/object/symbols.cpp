#include "qvgl/object/symbols.h"
#include "qvgl/object/debug_print.h"
#include "system/memory.h"

#include <gtest/gtest.h>

static void prepare(void*, DynamicLoader&, std::string_view) {}
static const QVGL::SymbolEntry kNumber(QVGL::gLoadableTypes, "Test::Number", {prepare, nullptr});

TEST(Symbols, leadFromAFileToTheProgram)
{
    EXPECT_EQ(HASHTABLE_find(QVGL::gLoadableTypes, "Test::Number").construct, prepare);
    EXPECT_EQ(HASHTABLE_find(QVGL::gLoadableTypes, "Number").construct, nullptr);

    int* variable = MEM_new<int>("Test::Variable", 0, 5);
    {
        const QVGL::SymbolEntry entry(QVGL::gGlobalSymbols, "&Test::gVariable", variable);
        // The loader writes this word over a pointer of the file.
        const std::uint32_t word = HASHTABLE_find(QVGL::gGlobalSymbols, "&Test::gVariable").offset();
        EXPECT_EQ(Ref<int>::fromOffset(word).get(), variable);
    }
    EXPECT_FALSE(HASHTABLE_find(QVGL::gGlobalSymbols, "&Test::gVariable"));
    MEM_delete(variable);
}

static std::string s_shown;

TEST(Symbols, messagesReachTheHookUpToLevel2)
{
    QVGL::SetPrintHook(
        [](const char* format, va_list arguments)
        {
            char text[100];
            std::vsnprintf(text, sizeof text, format, arguments);
            s_shown += text;
        });
    for (int level = 0; level < 5; level++)
        QVGL::DebugPrintf(level, "%d ", level);
    QVGL::SetPrintHook(nullptr);
    EXPECT_EQ(s_shown, "0 1 2 ");
}
