/*
 * Runs a draw callback in a window until that is closed, or just once off the screen when a file
 * is to be written or compared. The constructor reads both file names and opens the display, and
 * show chooses its way by the same two names. A comparison adds up the differences in small
 * squares and fails if one of them exceeds its limit.
 */
#include "lab/drawing/screen.h"

#include "forge/shape/picture.h"
#include "lab/drawing/screenshot.h"
#include "platform/clock.h"

namespace Lab
{

// Square by square: drivers round and filter a little differently, but one wrong letter must not drown in a
// large picture.
static bool looksLike(const QVGL::PCDisplay& display, const std::string& file)
{
    // The limit for a square's sum is 6 * 8 * 8 * 3 = 1152. One pixel that is wrong by 255 in
    // three channels adds 765 and passes, two add 1530 and fail.
    constexpr int kSide = 8, kTolerance = 6; // of 255, on average
    const std::optional<Forge::Picture> model = Forge::readPicture(file);
    const std::vector<std::byte> drawn = display.CaptureImage();
    // Equal widths and equal byte counts, at four bytes a pixel, leave no room for different
    // heights.
    if (!model || model->width != int(display.GetResolution().width) ||
        drawn.size() != model->pixels.size() * 4)
    {
        std::fprintf(stderr, "%s: is no picture of this size\n", file.c_str());
        return false;
    }
    const std::span<const std::byte> wanted = std::as_bytes(std::span(model->pixels));
    std::map<std::pair<int, int>, int> differences;
    // Every fourth byte is alpha and is left out. At a width of 800, byte 16040 belongs to pixel
    // 4010, which is x 10, y 5 and so square 1, 0.
    for (std::size_t i = 0; i < drawn.size(); ++i)
        if (const int pixel = int(i / 4); i % 4 != 3 && drawn[i] != wanted[i])
            differences[{pixel % model->width / kSide, pixel / model->width / kSide}] +=
                std::abs(int(drawn[i]) - int(wanted[i]));
    std::erase_if(differences,
                  [](const auto& square) { return square.second <= kTolerance * kSide * kSide * 3; });
    for (const auto& [square, difference] : differences)
        std::fprintf(stderr, "%s: differs at %d, %d\n", file.c_str(), square.first * kSide,
                     square.second * kSide);
    return differences.empty();
}

Screen::Screen(const Arguments& arguments, std::string_view title, int width, int height)
    : m_file(arguments.value("--png")), m_model(arguments.value("--like"))
{
    if (!m_file.empty() || !m_model.empty())
        WINDOW_useNoScreen();
    if (m_manager.Init())
    {
        QVGL::PCDisplay* display = m_manager.CreateDisplay();
        display->SetResolution(float(width), float(height));
        display->SetDepthBits(24);
        display->SetWindowMode(QVGL::WindowMode::windowed);
        display->SetWindowTitle(title);
        m_display = display->Open() ? display : nullptr;
    }
    // Reached with null both when the manager does not start and when the display does not open.
    if (!m_display)
        std::fprintf(stderr, "%s\n", m_manager.GetProblem().c_str());
}

int Screen::show(const std::function<void(float seconds)>& draw)
{
    if (!m_file.empty() || !m_model.empty())
    {
        // Time stands at 0 here, so that a moving subject gives the same picture in each run.
        draw(0);
        // Saving comes first, so a picture that fails the comparison is there to be looked at.
        const bool saved = m_file.empty() || saveScreenshot(*m_display, m_file);
        return saved && (m_model.empty() || looksLike(*m_display, m_model)) ? 0 : 1;
    }
    bool closed = false;
    setwindowhandler([&](const WindowMessage& message)
                     { return closed |= message.kind == WindowMessage::close; });
    const std::uint64_t start = PLATFORM_nanoseconds();
    while (!closed)
    {
        m_display->PumpMessages();
        draw(float(PLATFORM_nanoseconds() - start) / 1e9f);
        m_display->Flip();
    }
    return 0;
}

} // namespace Lab
