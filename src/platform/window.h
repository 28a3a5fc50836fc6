// The program's windows and what happens to them from outside: the user closes one, leaves it, comes back.
// Keys, mouse and pads are read in platform/devices.h; their state is current after WINDOW_pump.
//
//     std::unique_ptr<Window> window = WINDOW_open("Vorn", 800, 600, WindowStyle::framed);
//     setwindowhandler([](const WindowMessage& message) { … });
//     for (;;)
//         WINDOW_pump();
//
// The game's main window is opened by its display (qvgl/display/display.h), which draws into it.
#pragma once

#include <functional>
#include <memory>
#include <string>

struct SDL_Window;

struct WindowSize
{
    int width, height;
    friend bool operator==(const WindowSize&, const WindowSize&) = default;
};

struct WindowPlace
{
    int x, y, width, height;
    friend bool operator==(const WindowPlace&, const WindowPlace&) = default;
};

enum class WindowStyle
{
    framed,     // with title and border; the user may resize it
    fullScreen, // over the whole screen, whose mode stays as it is
    hidden
};

class Window
{
public:
    ~Window(); // closes it
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    void setTitle(const std::string& title);
    void setStyle(WindowStyle style); // framed and fullScreen also show it
    void move(int x, int y);
    void resize(int width, int height); // but no larger than its screen has room for, with the title bar
    void centre();                      // on its screen, with the title bar in sight
    void minimise();
    void restore(); // from minimised
    void focus();   // in front, with the keys
    WindowSize size() const;

    // The program draws a picture of its own size. It fills the window as far as its proportions allow.
    void setPictureSize(WindowSize size) { m_picture = size; }
    WindowSize pictureSize() const { return m_picture; }
    WindowPlace picturePlace() const;

    // As if the user had closed it: a message to the handler.
    void requestClose();

    SDL_Window* handle() const { return m_handle; } // for platform/ alone

private:
    friend std::unique_ptr<Window> WINDOW_open(const std::string&, int, int, WindowStyle);
    explicit Window(SDL_Window* handle, WindowSize picture) : m_handle(handle), m_picture(picture) {}

    SDL_Window* const m_handle;
    WindowSize m_picture;
};

// In the middle of the screen, and no larger than it has room for. Null when the system refuses.
std::unique_ptr<Window> WINDOW_open(const std::string& title, int width, int height, WindowStyle style);

// Without a screen everything goes on in memory, windows included.
bool WINDOW_hasScreen();
void WINDOW_useNoScreen(); // before the first window: for tests and tools, which should not open any
WindowSize WINDOW_screenSize();
int WINDOW_refreshRate(); // in hertz, of the screen that shows the main window; 0 without one

void WINDOW_showCursor(bool show); // the system's mouse pointer, over all windows

struct WindowMessage
{
    enum Kind
    {
        close,
        focusLost,
        focusGained,
        resized
    } kind;
    Window* window;
};

// Hands every message that waits to the handler. The main thread calls it once a frame.
void WINDOW_pump();

// The shell's window and what it does with messages. The handler returns whether it has dealt with one.
using WindowHandler = std::function<bool(const WindowMessage&)>;
void setwindowhandler(WindowHandler handler);
bool handlewindowmessage(const WindowMessage& message);
void setmainwindow(Window* window);
Window* getmainwindow(); // null while there is none

// Where the game's pointer may be, in pixels of the picture; the last ones lie outside.
void setpointerlimits(int minX, int minY, int maxX, int maxY);

// Turns a mouse position in the main window into one in its picture, within those limits.
struct PointerPosition
{
    int x, y;
};
PointerPosition WINDOW_toPicture(int windowX, int windowY);
