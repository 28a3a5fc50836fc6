#include "comm/service/lobby_records.h"
#include "comm/service/tag_field.h"
#include "hot_path.h"
#include "system/random.h"

// A kilobyte of lines, and a tag at its end.
static std::array<char, 1200> longBody()
{
    std::array<char, 1200> body{};
    for (int i = 0; std::strlen(body.data()) < 1024; ++i)
        TagFieldPutInt(body, "FIELD" + std::to_string(i), i * 1000);
    TagFieldPutInt(body, "LAST", 1);
    return body;
}

HOT_PATH("lobby: a field found in 1 KB", at_most(1, "us"))
{
    const auto body = longBody();
    for (auto _ : state)
        benchmark::DoNotOptimize(TagFieldFind(body.data(), "LAST"));
}

HOT_PATH("lobby: a field put into 1 KB", at_most(1, "us"))
{
    auto body = longBody();
    int value = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(TagFieldPutInt(body, "LAST", ++value & 7));
}

HOT_PATH("lobby: 1,000 people sorted by name", at_most(1, "ms"))
{
    std::vector<LobbyUser> users(1000);
    SortedList<LobbyUser> list;
    list.setOrder([](const LobbyUser& a, const LobbyUser& b) { return a.name.compare(b.name); });
    Random32 random;
    for (LobbyUser& user : users)
    {
        user.name = "guest" + std::to_string(random.next());
        list.add(user);
    }
    for (auto _ : state)
    {
        state.PauseTiming();
        list.clear();
        for (LobbyUser& user : users)
            list.add(user);
        state.ResumeTiming();
        list.refresh();
    }
}
