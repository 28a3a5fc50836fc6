// A match between two computer sides, with its picture drawn off the screen by the game's own render driver.
#pragma once

#include "forge/shape/picture.h"
#include "lab/match/headless_match.h"
#include "platform/gpu/adapter.h"
#include "render/match/camera_view.h"

namespace Lab
{

// Opens the renderer at the size that the settings give, on this device or else on the real driver. Returns
// false, with a message, if that fails. The caller ends with SGR_shutdown either way.
bool startMatchRenderer(const std::vector<std::string>& settings,
                        std::unique_ptr<GpuSystem> device = nullptr);

// A view in place of the match camera's.
struct FixedView
{
    Vector3 eye, target;
    float degrees;         // the field of view, for 4:3
    bool mainShot = false; // counts as the open-play shot, which looks over the near stand
};

class ShownMatch
{
public:
    static constexpr std::uint32_t kSeed = 7;

    // Enters and starts the match. Returns null, with a message, if the game would refuse it. The renderer
    // must be up, and one match can be entered at a time.
    static std::unique_ptr<ShownMatch> enter(const std::vector<std::string>& settings,
                                             std::uint32_t seed = kSeed,
                                             Presentation presentation = Presentation::none);
    // Shows a match that has been entered but not started. Its owner starts and steps it, and calls
    // takeStep() after each step. Returns null, with a message, if there is no picture.
    static std::unique_ptr<ShownMatch> show(std::uint32_t seed = kSeed,
                                            Presentation presentation = Presentation::none);
    ~ShownMatch();

    void step(int steps = 1);
    void takeStep();
    bool isOver() const { return m_match->isOver(); }
    // Draws a frame. Unless a replay plays, a fixed view changes the camera's shot, and with that the course
    // of the match.
    // `fraction` is the moment between the last two steps, from 0 to 1.
    void draw(const std::optional<FixedView>& view = {}, float fraction = 1);
    // The same, and returns the picture. The projection and the match set-up stay as they were drawn.
    // `overlay` draws on top.
    Forge::Picture picture(
        const std::optional<FixedView>& view = {}, float fraction = 1,
        const std::function<void()>& overlay = [] {});

private:
    explicit ShownMatch(Presentation presentation) : m_presentation(presentation) {}

    std::unique_ptr<HeadlessMatch> m_match; // null if somebody else owns it
    Presentation m_presentation;
};

} // namespace Lab
