#include "render/frame/overlays.h"

#include "qvgl/font/font_file.h"
#include "render/frame/immediate.h"
#include "render/frame/renderer.h"
#include "system/print.h"

namespace
{

constexpr std::size_t kOverlayLineLength = 80;

struct OverlayLine
{
    std::array<char, kOverlayLineLength + 1> characters = {};
    std::size_t length = 0;

    std::string_view text() const { return {characters.data(), length}; }
};

struct QueuedText
{
    int x, y;
    OverlayLine line;
};

struct DebugBox
{
    Vector3 minimum, maximum;
};

struct Overlays
{
    std::array<QueuedText, 32> texts;
    std::size_t textCount = 0;
    std::array<OverlayLine, 16> log; // the newest first
    std::size_t logCount = 0;
    OverlayLine console;
    std::array<DebugBox, 64> boxes;
    std::size_t boxCount = 0;
};
Overlays s_overlays;
MessageMode s_messageMode = MessageMode::hidden;

void addLogLine(std::string_view text)
{
    auto& log = s_overlays.log;
    std::shift_right(log.begin(), log.end(), 1);
    log[0].length = text.copy(log[0].characters.data(), kOverlayLineLength);
    s_overlays.logCount = std::min(s_overlays.logCount + 1, log.size());
}

void addBoxEdges(const DebugBox& box)
{
    // Bits 0 to 2 of a corner's number choose the maximum in x, y and z. An edge joins two corners whose
    // numbers differ in one bit.
    const auto corner = [&](int number)
    {
        return Vector3{(number & 1 ? box.maximum : box.minimum).x, (number & 2 ? box.maximum : box.minimum).y,
                       (number & 4 ? box.maximum : box.minimum).z};
    };
    for (int from = 0; from < 8; ++from)
        for (const int axis : {1, 2, 4})
            if (!(from & axis))
            {
                SGR_addVertex(corner(from));
                SGR_addVertex(corner(from | axis));
            }
}

void drawDebugBoxes()
{
    constexpr std::uint32_t kBlue = 0xFF0000FF;
    SGR_setImmediateMatrix({});
    SGR_setTexture(nullptr);
    SGR_setColour(kBlue);
    SGR_beginPrim(PrimitiveKind::lines);
    for (const DebugBox& box : std::span(s_overlays.boxes).first(std::exchange(s_overlays.boxCount, 0)))
        addBoxEdges(box);
    SGR_endPrim();
}

void drawMessageLog(Font& font)
{
    constexpr int kLeft = 30, kAboveBottom = 35, kLineHeight = 12, kTopMargin = 10;
    int y = SGR_getScreenHeight() - kAboveBottom;
    for (const OverlayLine& line : std::span(s_overlays.log).first(s_overlays.logCount))
    {
        FONT_print(font, kLeft, float(y), line.text());
        if (y < kTopMargin)
            break;
        y -= kLineHeight;
    }
}

} // namespace

void SGR_printAt(int x, int y, const char* format, ...)
{
    if (s_overlays.textCount == s_overlays.texts.size())
        return;
    QueuedText& text = s_overlays.texts[s_overlays.textCount++] = {x, y};
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text.line.characters.data(), text.line.characters.size(), format, arguments);
    va_end(arguments);
    text.line.length = std::strlen(text.line.characters.data());
}

void SGR_print(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    SGR_printHook(format, arguments);
    va_end(arguments);
}

void SGR_printHook(const char* format, va_list arguments)
{
    char message[2048];
    std::vsnprintf(message, sizeof message, format, arguments);
    PRINT_message("%s", message);
    for (std::string_view rest = message; !rest.empty();)
    {
        const std::string_view line =
            rest.substr(0, std::min(rest.find_first_of("\r\n"), kOverlayLineLength));
        addLogLine(line);
        rest.remove_prefix(line.size());
        if (rest.starts_with('\r') || rest.starts_with('\n'))
            rest.remove_prefix(1);
    }
    if (s_messageMode == MessageMode::shownAtOnce && SGR_isInitialised() && !SGR_inFrame())
    {
        SGR_beginFrame(FrameClear::yes);
        SGR_endFrame();
    }
}

std::string_view SGR_getLogLine(int age)
{
    return std::size_t(age) < s_overlays.logCount ? s_overlays.log[age].text() : "";
}

void SGR_resetMessageLog()
{
    s_overlays = {};
}

void SGR_setMessageMode(MessageMode mode)
{
    s_messageMode = mode;
}

MessageMode SGR_getLogFlags()
{
    return s_messageMode;
}

void SGR_consoleKey(char character)
{
    constexpr std::string_view kIgnored = "\n\r\x1B";
    OverlayLine& line = s_overlays.console;
    if (character == '\b')
        line.length -= line.length > 0;
    else if (kIgnored.find(character) == std::string_view::npos && line.length < kOverlayLineLength)
        line.characters[line.length++] = character == '\t' ? ' ' : character;
}

void SGR_consoleClear()
{
    s_overlays.console = {};
}

std::string_view SGR_getConsoleLine()
{
    return s_overlays.console.text();
}

void SGR_debugBox(Vector3 minimum, Vector3 maximum)
{
    if (s_overlays.boxCount < s_overlays.boxes.size())
        s_overlays.boxes[s_overlays.boxCount++] = {minimum, maximum};
}

void SGR_debugBoxAround(Vector3 centre, float halfSize)
{
    const Vector3 half = {halfSize, halfSize, halfSize};
    SGR_debugBox(centre - half, centre + half);
}

void SGR_drawOverlays()
{
    if (s_overlays.boxCount)
        drawDebugBoxes();
    Font& font = FONT_getDefault();
    if (s_messageMode != MessageMode::hidden)
        drawMessageLog(font);
    for (const QueuedText& text : std::span(s_overlays.texts).first(std::exchange(s_overlays.textCount, 0)))
        FONT_print(font, float(text.x), float(text.y), text.line.text());
}
