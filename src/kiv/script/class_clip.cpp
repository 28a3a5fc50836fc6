// The methods of clips. Their frames count from 1.

#include "kiv/display/list.h"
#include "kiv/display/timeline.h"
#include "kiv/script/classes.h"
#include "kiv/script/timers.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"

namespace
{

// Fits a function on clips to the form of the method table. On a value that is no clip it does
// nothing. The result is null either way, so a method that has something to return cannot go
// through here.
template<void (*method)(KivDisplayObject& clip, KivArguments arguments)>
KivValuePtr ofClip(KivValue& self, KivArguments arguments)
{
    if (KivDisplayObject* clip = self.as<KivDisplayObject>())
        method(*clip, arguments);
    return nullptr;
}

template<bool play>
void setPlaying(KivDisplayObject& clip, KivArguments)
{
    KivSetPlaying(clip, play);
}

template<int by>
void step(KivDisplayObject& clip, KivArguments)
{
    KivStepFrame(clip, by);
}

template<bool play>
void goTo(KivDisplayObject& clip, KivArguments a)
{
    if (a.count == 0)
        return;
    // A string is taken as a label even if it spells a number.
    KivStringValue* label = a[0].as<KivStringValue>();
    // Scripts count frames from 1 and KivGotoFrame from 0, so 3 becomes 2. Zero and all negative
    // numbers become -1; the maximum is taken before the subtraction, which would overflow for the
    // lowest integer.
    KivGotoFrame(clip, label ? KivFindFrameLabel(clip, label->name()) : std::max(KivToInteger(a[0]), 0) - 1);
    // After the jump, and whether or not the label was found.
    KivSetPlaying(clip, play);
}

void attachMovie(KivDisplayObject& clip, KivArguments a)
{
    // For a clip that is no sprite the call ends without a message.
    if (!clip.sprite())
        return;
    const KivMovie& movie = clip.instance->movie();
    const KivString symbol = KivValueToString(a[0]);
    const std::span exports = movie.exports.all();
    const auto found = std::ranges::find_if(exports, [&](const KivExport& e)
                                            { return KivNameCompare(e.symbol.get(), symbol) == 0; });
    if (found == exports.end())
        return KivReport("attachMovie: there is no symbol " + symbol);
    // Script depths start at kKivScriptDepth, so a script's 0 lands right there. The minimum comes
    // before the addition and keeps the sum at or below INT32_MAX.
    KivPlace(clip, {.depth = std::min(KivToInteger(a[2]), INT32_MAX - kKivScriptDepth) + kKivScriptDepth,
                    .character = movie.character(found->character),
                    .name = KivValueToText(a[1]),
                    .replace = true});
    KivStartNewSprites();
}

void loadVariables(KivDisplayObject& clip, KivArguments a)
{
    if (a.count)
        KivLoadVariablesInto({&clip}, KivValueToString(a[0]));
}

// The two interval methods stand without ofClip: they get `self` as it is, and their results reach
// the script.
constexpr KivMethod kMethods[] = {{"play", ofClip<setPlaying<true>>},
                                  {"stop", ofClip<setPlaying<false>>},
                                  {"nextFrame", ofClip<step<1>>},
                                  {"prevFrame", ofClip<step<-1>>},
                                  {"gotoAndPlay", ofClip<goTo<true>>},
                                  {"gotoAndStop", ofClip<goTo<false>>},
                                  {"attachMovie", ofClip<attachMovie>},
                                  {"loadVariables", ofClip<loadVariables>},
                                  {"setInterval", KivSetInterval},
                                  {"clearInterval", KivClearInterval},
                                  {"setMask", KivDoNothing}};

} // namespace

// The spelling must match in case too, unlike for arrays, dates and strings.
KivValuePtr KivClipMethod(const KivName& name)
{
    return KivNativeOf(KivFindRow(kMethods, name, KivCase::exact));
}
