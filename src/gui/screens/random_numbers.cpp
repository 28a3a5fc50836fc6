// The handlers that give movies random numbers.

#include "kiv/host/random.h"
#include "shell/clock.h"
#include "shell/requests/handlers.h"
#include "system/random.h"
#include "system/timer.h"

namespace
{

// The numbers from minValue to maxValue; 0 when there is none.
std::uint32_t rangeOf(const FeArgs& arguments)
{
    const std::int64_t range =
        std::int64_t(FEARGS_getInt(arguments, "maxValue")) - FEARGS_getInt(arguments, "minValue") + 1;
    return std::uint32_t(std::clamp<std::int64_t>(range, 0, UINT32_MAX));
}

// From 0 on. It goes by the clock, so that it never changes what the match draws. Linked machines need the
// same number, which their scripts' generator gives.
FeReply answerByClock(const FeArgs& arguments)
{
    const std::uint32_t range = rangeOf(arguments),
                        source = CLOCK_islinked() ? KivRandom() : TIMER_getticks();
    return FEREPLY_withInt("randValue", range ? std::int32_t(source % range) : 0);
}

// From minValue on.
FeReply answerDrawn(const FeArgs& arguments)
{
    const std::uint32_t range = rangeOf(arguments);
    const std::int64_t lowest = FEARGS_getInt(arguments, "minValue");
    return FEREPLY_withInt("randValue", range ? std::int32_t(lowest + RAND_next() % range) : 0);
}

const DataHandler kByClock("quor_pseudo_rand", answerByClock);
const DataHandler kDrawn("getRandValue", answerDrawn);

} // namespace
