#include "platform/window.h"

#include <SDL.h>

#include <algorithm>
#include <climits>
#include <cstdint>
#include <cstdlib>
#include <string_view>
#include <utility>

namespace
{

struct Shell
{
    WindowHandler handler;
    Window* window = nullptr;
    PointerPosition first = {0, 0}, last = {INT_MAX, INT_MAX}; // the limits of the pointer's position
};

Shell& shell()
{
    static Shell* const s_shell = new Shell; // never destroyed: windows may outlive static objects
    return *s_shell;
}

constexpr const char* kNoScreen = "offscreen";
constexpr const char* kWindowKey = "window"; // where SDL's window keeps ours

bool startVideo()
{
    if (SDL_WasInit(SDL_INIT_VIDEO))
        return true;
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1"); // the program can be interrupted at any time
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    if (!std::getenv("XDG_RUNTIME_DIR")) // without it Wayland's library only complains
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,kmsdrm");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
    {
        WINDOW_useNoScreen();
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
            return false;
    }
    // What the driver draws into is ours (opengl.cpp): the window only shows it.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    SDL_GL_LoadLibrary(nullptr); // stays, so that the next window opens at once
    return true;
}

Window* windowOf(Uint32 id)
{
    SDL_Window* handle = SDL_GetWindowFromID(id);
    return handle ? static_cast<Window*>(SDL_GetWindowData(handle, kWindowKey)) : nullptr;
}

void dispatch(const SDL_Event& event)
{
    if (event.type == SDL_QUIT) // the session ends
    {
        if (Window* window = getmainwindow())
            handlewindowmessage({WindowMessage::close, window});
        return;
    }
    Window* window = event.type == SDL_WINDOWEVENT ? windowOf(event.window.windowID) : nullptr;
    if (!window)
        return;
    switch (event.window.event)
    {
    case SDL_WINDOWEVENT_CLOSE:
        handlewindowmessage({WindowMessage::close, window});
        break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
        handlewindowmessage({WindowMessage::focusLost, window});
        break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        handlewindowmessage({WindowMessage::focusGained, window});
        break;
    case SDL_WINDOWEVENT_SIZE_CHANGED:
        handlewindowmessage({WindowMessage::resized, window});
        break;
    }
}

// Returns the size of a window for a picture of this size: the picture's own, or what is left of the display
// for a picture that would push the window's frame out of sight.
WindowSize fitToDisplay(int display, int width, int height)
{
    constexpr double kShareOfDisplay = 0.94; // the rest is for the title bar
    const WindowSize whole = {std::max(width, 1), std::max(height, 1)};
    SDL_Rect room;
    if (!WINDOW_hasScreen() || SDL_GetDisplayUsableBounds(std::max(display, 0), &room) != 0)
        return whole;
    const double scale =
        kShareOfDisplay * std::min(double(room.w) / whole.width, double(room.h) / whole.height);
    return scale < 1 ? WindowSize{int(whole.width * scale), int(whole.height * scale)} : whole;
}

} // namespace

std::unique_ptr<Window> WINDOW_open(const std::string& title, int width, int height, WindowStyle style)
{
    if (!startVideo())
        return nullptr;
    const Uint32 flags = SDL_WINDOW_RESIZABLE | SDL_WINDOW_HIDDEN;
    const WindowSize size = fitToDisplay(0, width, height);
    const auto create = [&](Uint32 more)
    {
        return SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width,
                                size.height, flags | more);
    };
    SDL_Window* handle = create(SDL_WINDOW_OPENGL);
    if (!handle)
        handle = create(0); // without a driver
    if (!handle)
        return nullptr;
    std::unique_ptr<Window> window(new Window(handle, {width, height}));
    SDL_SetWindowData(handle, kWindowKey, window.get());
    window->setStyle(style);
    return window;
}

Window::~Window()
{
    if (shell().window == this)
        shell().window = nullptr;
    SDL_DestroyWindow(m_handle);
}

void Window::setTitle(const std::string& title)
{
    SDL_SetWindowTitle(m_handle, title.c_str());
}

// Without a window manager, nobody else gives the window the size of the screen.
static void coverScreen(SDL_Window* window)
{
    SDL_Rect screen;
    if (SDL_GetDisplayBounds(std::max(SDL_GetWindowDisplayIndex(window), 0), &screen) != 0)
        return;
    SDL_SetWindowPosition(window, screen.x, screen.y);
    SDL_SetWindowSize(window, screen.w, screen.h);
}

void Window::setStyle(WindowStyle style)
{
    if (style == WindowStyle::hidden)
    {
        SDL_HideWindow(m_handle);
        return;
    }
    if (style == WindowStyle::fullScreen && !(SDL_GetWindowFlags(m_handle) & SDL_WINDOW_FULLSCREEN))
        coverScreen(m_handle);
    SDL_SetWindowFullscreen(m_handle, style == WindowStyle::fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
    SDL_ShowWindow(m_handle);
}

void Window::move(int x, int y)
{
    SDL_SetWindowPosition(m_handle, x, y);
}

void Window::resize(int width, int height)
{
    const WindowSize size = fitToDisplay(SDL_GetWindowDisplayIndex(m_handle), width, height);
    SDL_SetWindowSize(m_handle, size.width, size.height);
}

void Window::centre()
{
    const int display = SDL_GetWindowDisplayIndex(m_handle);
    SDL_Rect room;
    if (display < 0 || SDL_GetDisplayUsableBounds(display, &room) != 0)
        return;
    int titleBar = 0;
    SDL_GetWindowBordersSize(m_handle, &titleBar, nullptr, nullptr, nullptr);
    const WindowSize own = size();
    move(room.x + std::max((room.w - own.width) / 2, 0),
         room.y + std::max((room.h - own.height) / 2, titleBar));
}

void Window::minimise()
{
    SDL_MinimizeWindow(m_handle);
}

void Window::restore()
{
    SDL_RestoreWindow(m_handle);
}

void Window::focus()
{
    SDL_RaiseWindow(m_handle);
}

WindowSize Window::size() const
{
    WindowSize size = {};
    SDL_GetWindowSize(m_handle, &size.width, &size.height);
    return size;
}

WindowPlace Window::picturePlace() const
{
    const WindowSize whole = size();
    WindowSize part = whole;
    if (std::int64_t(whole.width) * m_picture.height > std::int64_t(whole.height) * m_picture.width)
        part.width = int(std::int64_t(whole.height) * m_picture.width / m_picture.height);
    else if (m_picture.width > 0)
        part.height = int(std::int64_t(whole.width) * m_picture.height / m_picture.width);
    return {(whole.width - part.width) / 2, (whole.height - part.height) / 2, part.width, part.height};
}

void Window::requestClose()
{
    SDL_Event event = {};
    event.window.type = SDL_WINDOWEVENT;
    event.window.event = SDL_WINDOWEVENT_CLOSE;
    event.window.windowID = SDL_GetWindowID(m_handle);
    SDL_PushEvent(&event);
}

bool WINDOW_hasScreen()
{
    return startVideo() && std::string_view(SDL_GetCurrentVideoDriver()) != kNoScreen;
}

void WINDOW_useNoScreen()
{
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, kNoScreen, SDL_HINT_OVERRIDE);
}

WindowSize WINDOW_screenSize()
{
    SDL_DisplayMode mode = {};
    if (startVideo())
        SDL_GetDesktopDisplayMode(0, &mode);
    return {mode.w, mode.h};
}

int WINDOW_refreshRate()
{
    SDL_DisplayMode mode = {};
    if (const Window* const window = getmainwindow(); window && WINDOW_hasScreen())
        SDL_GetDesktopDisplayMode(SDL_GetWindowDisplayIndex(window->handle()), &mode);
    return mode.refresh_rate;
}

void WINDOW_showCursor(bool show)
{
    SDL_ShowCursor(show ? SDL_ENABLE : SDL_DISABLE);
}

void WINDOW_pump()
{
    SDL_Event event;
    while (SDL_PollEvent(&event))
        dispatch(event);
}

void setwindowhandler(WindowHandler handler)
{
    shell().handler = std::move(handler);
}

bool handlewindowmessage(const WindowMessage& message)
{
    const WindowHandler handler = shell().handler; // which may set another
    return handler && handler(message);
}

void setmainwindow(Window* window)
{
    shell().window = window;
}

Window* getmainwindow()
{
    return shell().window;
}

void setpointerlimits(int minX, int minY, int maxX, int maxY)
{
    shell().first = {minX, minY};
    shell().last = {std::max(minX, maxX - 1), std::max(minY, maxY - 1)};
}

PointerPosition WINDOW_toPicture(int windowX, int windowY)
{
    const PointerPosition first = shell().first, last = shell().last;
    PointerPosition position = {windowX, windowY};
    if (const Window* window = getmainwindow())
    {
        const WindowPlace place = window->picturePlace();
        const WindowSize picture = window->pictureSize();
        position.x = (windowX - place.x) * picture.width / std::max(place.width, 1);
        position.y = (windowY - place.y) * picture.height / std::max(place.height, 1);
    }
    return {std::clamp(position.x, first.x, last.x), std::clamp(position.y, first.y, last.y)};
}
