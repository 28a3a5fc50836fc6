/*
 * Replaces the host's drawing and message callbacks with ones that note what passes through them,
 * then turns the notes into a ScreenView. The callbacks fill one shared record, s_seen, while the
 * session runs and draws. A look empties the list of drawn texts, draws once, takes the commands
 * and faults gathered since the last look, and then checks the texts' places. The clips and
 * pointer areas are read from the runtime's own state instead, after that drawing.
 */
#include "lab/menu/screen_inspector.h"

#include "db/query_text.h"
#include "db/texts.h"
#include "gui/host/movie_files.h"
#include "gui/host/stage.h"
#include "gui/host/text_fields.h"
#include "kiv/display/bounds.h"
#include "kiv/host/runtime.h"
#include "kiv/script/variables.h"
#include "kiv/value/convert.h"
#include "shell/requests/handlers.h"

#include <cstdarg>

namespace Lab
{
namespace
{

struct DrawnText
{
    std::string words;
    KivBounds ink; // on the stage
    bool cut;
};

// There is one for the whole program, since the callbacks get no pointer to an inspector. So only
// one inspector may exist at a time: a second would reset these notes and save the first one's
// callbacks as the game's own.
struct Observations
{
    KivHostCallbacks host; // the game's own
    KivMatrix matrix;
    float alpha = 1;
    int masks = 0;
    // Filled when a text is created, since drawing passes only the record. A new text at an
    // address used before replaces the old words.
    std::map<void*, std::string> words; // of each text record
    std::vector<DrawnText> drawn;
    std::vector<std::string> faults;
    int commands = 0;
};
Observations s_seen;

void* observeNewText(const KivTextRequest& request, int& lines)
{
    std::string words(request.text);
    // A text such as "$12" stands for the database text 12, so its words are looked up here. The
    // host still gets the request unchanged.
    if (words.starts_with('$'))
        words = DB::GetLocalizedText({DB::ToInt(request.text.substr(1))});
    if (words.empty())
        s_seen.faults.push_back("missing text " + std::string(request.text));
    void* const record = s_seen.host.createText(request, lines);
    s_seen.words[record] = words;
    return record;
}

void observeText(void* record)
{
    const auto& text = *static_cast<const KivAuxTextRecord*>(record);
    // Texts that are fully transparent or drawn while a mask is open are not noted, so they can't
    // count as overlapping or cut.
    if (!text.picture || s_seen.alpha <= 0 || s_seen.masks > 0)
        return;
    DrawnText& drawn = s_seen.drawn.emplace_back(DrawnText{s_seen.words[record], {}, text.cut});
    KivExtendBounds(s_seen.matrix, drawn.ink, text.ink);
}

// A shape that covers the whole stage puts all earlier texts into the background.
void observeShape(KivHandle shape, KivMaskMode mode)
{
    s_seen.masks += int(mode);
    KivBounds box;
    if (const KivAuxModel* model = KivAuxFindModel(shape))
        KivExtendBounds(s_seen.matrix, box, model->head.bounds);
    // The box has straight sides, so holding two opposite corners of the stage means that it holds
    // all of it.
    if (box.holds({0, 0}) && box.holds({kStageWidth, kStageHeight}))
        s_seen.drawn.clear();
}

void observeMessage(const char* format, ...)
{
    std::array<char, 256> line;
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line.data(), line.size(), format, arguments);
    va_end(arguments);
    // Trace lines are dropped. Of other messages only the first line is kept, and at most 255
    // characters.
    if (const std::string text = line.data(); !text.starts_with("KivTrace"))
        s_seen.faults.push_back("warning " + text.substr(0, text.find('\n')));
}

void checkTexts(ScreenView& view)
{
    constexpr float kLeft = (kStageWidth - kStageSafeWidth) / 2, kRight = kLeft + kStageSafeWidth,
                    kTouching = 1;
    for (auto text = s_seen.drawn.begin(); text != s_seen.drawn.end(); ++text)
    {
        const KivBounds& a = text->ink;
        view.texts += text->words + '\n';
        if (text->cut)
            view.faults.push_back("cut text \"" + text->words + '"');
        if (a.left < kLeft || a.right > kRight || a.top < 0 || a.bottom > kStageHeight)
            view.faults.push_back("text outside the middle \"" + text->words + '"');
        // Compares each text only with those drawn before it, so a pair is reported once. Both the
        // shared width and the shared height must exceed 1: texts from 10 to 50 and from 49 to 90
        // share just 1 and pass.
        for (const auto& [words, b, cut] : std::span(s_seen.drawn.begin(), text))
            if (std::min(a.right, b.right) - std::max(a.left, b.left) > kTouching &&
                std::min(a.bottom, b.bottom) - std::max(a.top, b.top) > kTouching)
                view.faults.push_back("overlapping texts \"" + words + "\" and \"" + text->words + '"');
    }
}

std::string pathOf(KivDisplayObject& object)
{
    return std::string(KivGetTargetPath(object, KivPathForm::dots));
}

KivValue* variableOf(KivValue* clip, const char* name)
{
    const KivDisplayObject* const object = clip ? clip->as<KivDisplayObject>() : nullptr;
    return object && object->sprite() ? object->sprite()->members.Find(name) : nullptr;
}

// A missing clip or variable counts as not set, so callers needn't test for an owner first.
bool isSet(KivValue* clip, const char* name)
{
    KivValue* const value = variableOf(clip, name);
    return value && KivToInteger(*value) != 0;
}

void inspectClips(const KivDisplayList& list, ScreenView& view)
{
    for (const KivDisplayPtr& pointer : list)
    {
        KivDisplayObject* const clip = pointer.get();
        // Skipping a hidden clip also skips all its children, so nothing inside it is listed as a
        // control, focus or hint.
        if (!clip->sprite() || (clip->properties && clip->properties->visible < 0.5f))
            continue;
        KivValue* const owner = variableOf(clip, "owner");
        if (isSet(owner, "active") && !isSet(clip, "disabled"))
        {
            view.controls.insert(pathOf(*clip));
            // Compares the objects themselves, not their names, so a cell counts only if its
            // owner's variable holds this very clip.
            if (variableOf(owner, "focused") == clip)
                view.focus.push_back(pathOf(*clip));
        }
        // A clip named "hint_enter" adds "enter".
        if (constexpr std::string_view kHint = "hint_"; clip->name && clip->name->text.starts_with(kHint))
            view.hints.emplace(std::string_view(clip->name->text).substr(kHint.size()));
        inspectClips(clip->sprite()->children, view);
    }
}

} // namespace

ScreenInspector::ScreenInspector(MenuSession& session) : m_session(session)
{
    // Must come before the callbacks are replaced, as it copies the game's own for the destructor
    // to put back. It also resets all other notes.
    s_seen = {KivHost};
    KivHost.createText = observeNewText;
    KivHost.drawText = observeText;
    KivHost.drawShape = observeShape;
    KivHost.setMatrix = [](const KivMatrix& matrix) { s_seen.matrix = matrix; };
    KivHost.setColourTransform = [](const KivColourTransform& colour) { s_seen.alpha = colour.multiply[0]; };
    KivHost.debugPrint = observeMessage;
    gRequestObserver = [](HandlerKind kind, std::string_view name)
    {
        s_seen.commands += kind == HandlerKind::command;
        if (!FEHANDLER_isWritten(kind, name))
            s_seen.faults.push_back("no handler " + std::string(name));
    };
}

ScreenInspector::~ScreenInspector()
{
    KivHost = s_seen.host;
    gRequestObserver = nullptr;
}

ScreenView ScreenInspector::look()
{
    s_seen.drawn.clear();
    m_session.draw();
    // Taking the counts after drawing includes what the drawing itself caused, and leaves zero and
    // an empty list for the next look.
    ScreenView view{.screen = m_session.screen(),
                    .commands = std::exchange(s_seen.commands, 0),
                    .faults = std::exchange(s_seen.faults, {})};
    view.tab = KivValueToString(*KivGetVariable({&KivGetLevel(0)}, "guide.tabBar.selected", KivLocals::none));
    view.isAsking =
        KivToInteger(*KivGetVariable({&KivGetLevel(0)}, "guide.activeGrid.modal", KivLocals::none)) != 0;
    for (const std::string& report : KivReports())
        view.faults.push_back("warning " + report);
    checkTexts(view);
    inspectClips(kiv().levels, view);
    // Only text fields among a button's hit-test parts give a point. It is the middle of the
    // field's bounds, moved by the hit's matrix: bounds from 10 to 50 give 30 before the move. If
    // several parts fit, the last one stays.
    for (const KivInputState::Hit& hit : kiv().input.hits)
        for (const KivButtonPart& part : hit.button.get()->button()->record().parts.all())
            if (const auto* area =
                    hit.button.get()->instance->movie().character<KivEditTextRecord>(part.character);
                area && part.states & KivButtonState::kHitTest)
                view.buttons[pathOf(*hit.button.get())] =
                    hit.matrix.apply({(area->bounds.left + area->bounds.right) / 2,
                                      (area->bounds.top + area->bounds.bottom) / 2});
    return view;
}

} // namespace Lab
