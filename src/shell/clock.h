// Time in frames of 1/60 s. Main thread only.
#pragma once

#include <cstdint>

constexpr int kFramesPerSecond = 60;
constexpr int kLinkedStepsPerSecond = 50; // while other machines take part, in menus and match

// Counts frames by the machine's clock without losing any between them. Of a long stall one second is made up
// for.
class FrameClock
{
public:
    explicit FrameClock(int framesPerSecond = kFramesPerSecond)
        : m_framesPerSecond(std::uint64_t(framesPerSecond))
    {
    }

    // In nanoseconds. What passes while not running is left out.
    void advance(std::uint64_t now, bool running);
    int due() const;
    void take();                   // one of the due frames, or the part of one that has passed
    void hold();                   // at the next frame, until it is taken
    void drop();                   // all of them
    std::int32_t fraction() const; // of the next frame that has passed, 16.16
    // When the next frame is due, by the machine's clock. While not running: a frame after the last advance.
    std::uint64_t next() const;

private:
    std::uint64_t m_framesPerSecond;
    bool m_running = true;
    std::uint64_t m_last = 0;
    std::uint64_t m_parts = 0; // nanoseconds x frames a second
};

// The match's clock. It stands still while it is paused or the window has lost the focus.
void CLOCK_reset(); // no frame is due, and it runs
void CLOCK_tick();  // looks at the time: once in every pass of the match's loop
FrameClock& CLOCK_get();
void CLOCK_pause();
void CLOCK_resume();
bool CLOCK_isPaused();
// With other machines in the game, a step runs whenever everybody's input for it is there (INPUTSYS_fetch).
// The clock then only tells how far the picture is between two steps.
void CLOCK_setlinked(bool linked);
bool CLOCK_islinked();
