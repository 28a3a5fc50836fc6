// What running scripts share: the stack of values, the registers, `this` and the locals of the call at hand,
// and the objects that every script can reach.
#pragma once

#include "kiv/script/closures.h"

#include <unordered_map>

class KivInterpreterContext
{
public:
    static constexpr int kStackSize = 16'384, kDeepestCalls = 200, kMostRounds = 1'000'000;

    std::array<KivValuePtr, kKivRegisters> registers;
    KivValueBlock pool;
    KivClosures closures;
    std::uint32_t event = 0;       // the input word that started the run; see KivInputWord
    KivValue* self = KivUndefined; // held by whoever set it, like the next
    KivObject* activation = nullptr;
    int depth = 0; // of runs inside each other
    // A limit was passed: all runs end, back to the outermost.
    bool givenUp = false;

    const KivPtr<KivObject> global = new KivObject(KivType::global), math = new KivObject(KivType::math),
                            key = new KivObject(KivType::key);

    // A run sees only what it has pushed itself: below that everything is undefined.
    void push(KivValuePtr value)
    {
        if (m_top == m_stack.data() + kStackSize) [[unlikely]]
            return giveUp("a script has too many values on its stack");
        *m_top++ = value ? value.handOver() : KivUndefined;
    }
    KivValuePtr pop()
    {
        if (m_top != m_floor) [[likely]]
            return KivValuePtr::takeOver(*--m_top);
        KivReport("a script takes more than its stack holds");
        return KivUndefined;
    }
    KivValue& top() const { return m_top != m_floor ? *m_top[-1] : *KivUndefined; }
    int size() const { return int(m_top - m_floor); }
    // Returns up to `count` arguments, as far as the stack has them; the first one lies on top.
    KivArguments arguments(int count) const { return {m_top, std::clamp(count, 0, size())}; }
    void drop(int count)
    {
        while (count-- > 0)
            pop();
    }

    // Called for each backward jump, so that an endless loop in a script can be stopped.
    void countRound()
    {
        if (++m_rounds > kMostRounds) [[unlikely]]
            giveUp("a script does not come to an end");
    }

    // One run of actions with a stack of its own. Values that the script leaves there are released.
    class Run
    {
    public:
        Run(KivInterpreterContext& context, KivValue& self, KivObject* activation);
        ~Run();
        Run(const Run&) = delete;

    private:
        KivInterpreterContext& m_context;
        KivValuePtr m_ownSelf;
        KivValue* m_self;
        KivObject* m_activation;
        KivValue** m_floor;
    };

    KivValuePtr nativeOf(const KivMethod& method); // the same value each time

    void tidy();       // at the end of an update
    void releaseAll(); // at the player's end

private:
    void giveUp(std::string_view why);

    int m_rounds = 0; // of the outermost run
    KivValue** m_top = m_stack.data();
    KivValue** m_floor = m_stack.data();
    std::unordered_map<const KivMethod*, KivPtr<KivNativeFunction>> m_natives;
    std::array<KivValue*, kStackSize> m_stack;
};
