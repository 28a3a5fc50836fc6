// A function holds the locals of the call that made it. When one of those holds the function, or an object
// that does, counting alone would never end either. So the locals that outlive their call are watched here.
#pragma once

#include "kiv/value/objects.h"

class KivClosures
{
public:
    void watch(KivObject& locals) { m_watched.emplace_back(&locals); }
    // While no script runs. Looks closely only when their number has doubled.
    void endForgotten();
    void endAll();

private:
    KivVector<KivPtr<KivObject>> m_watched;
    std::size_t m_lookAt = 0;
};
