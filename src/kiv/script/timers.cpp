/*
 * Keeps interval functions in a fixed table of slots, where a slot with a null function is free
 * and the slot's index is the timer's number. KivSetInterval fills the first free slot;
 * KivRunTimers counts the used ones down and calls those whose time has passed. Slots are freed by
 * KivClearInterval, by KivClearTimersOf for one movie, or when a timer comes due and its function
 * has no scope left.
 */
#include "kiv/script/timers.h"

#include "kiv/host/runtime.h"
#include "kiv/script/calls.h"
#include "kiv/value/convert.h"

KivValuePtr KivSetInterval(KivValue&, KivArguments arguments)
{
    if (!arguments[0].defined)
        return KivMakeInteger(0);
    KivTimers& timers = kiv().timers;
    const auto free = std::ranges::find_if(timers, [](const KivTimer& timer) { return !timer.function; });
    if (free == timers.end())
        KivReport("all timers are in use");
    else
        *free = {&arguments[0], KivToNumber(arguments[1]), KivToNumber(arguments[1])};
    return KivMakeInteger(int(free - timers.begin()));
}

KivValuePtr KivClearInterval(KivValue&, KivArguments arguments)
{
    // A variable that holds no timer yet does not mean somebody else's timer 0.
    const auto number = std::uint32_t(KivToInteger(arguments[0]));
    if (arguments[0].defined && number < kiv().timers.size())
        kiv().timers[number].function = nullptr;
    return nullptr;
}

void KivRunTimers(std::uint32_t milliseconds)
{
    for (KivTimer& timer : kiv().timers)
    {
        // A free slot is not counted down. With an interval of 100 and steps of 60, remaining goes
        // to 40, then to -20; the call follows and 80 are left, so the excess is not lost.
        if (!timer.function || (timer.remaining -= float(milliseconds)) >= 0)
            continue;
        const KivScriptFunction* function = timer.function->as<KivScriptFunction>();
        if (KivDisplayObject* scope = function ? function->scope.get() : nullptr)
        {
            // Must come before the call, which may restart this timer.
            timer.remaining += timer.interval;
            KivCall(*scope, *timer.function);
        }
        else
            timer.function = nullptr;
    }
}

void KivClearTimersOf(const KivMovie& movie)
{
    for (KivTimer& timer : kiv().timers)
        if (const auto* function = timer.function ? timer.function->as<KivScriptFunction>() : nullptr)
            if (function->movie == &movie)
                timer.function = nullptr;
}
