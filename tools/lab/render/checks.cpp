/*
 * Keeps a list of pointers to check objects, which enter themselves as they are constructed, and
 * runs them one after another in order of name. Projection and clear colour are reset before each
 * run, so what one check sets there does not reach the next. The remaining two functions are tools
 * for the checks: one turns drawing into a picture, the other measures how far two pixels are
 * apart.
 */
#include "lab/render/checks.h"

#include "lab/drawing/screenshot.h"
#include "render/frame/projection.h"
#include "render/frame/renderer.h"

namespace Lab
{

static std::vector<const RenderCheck*>& renderChecks()
{
    // A local static is constructed at its first use, so checks can register whatever the order in
    // which the files' static objects are initialised.
    static std::vector<const RenderCheck*> s_checks;
    return s_checks;
}

RenderCheck::RenderCheck(std::string_view checkName, Run check) : name(checkName), run(std::move(check))
{
    renderChecks().push_back(this);
}

bool runRenderChecks()
{
    std::ranges::sort(renderChecks(), {}, &RenderCheck::name);
    bool allPassed = true;
    for (const RenderCheck* check : renderChecks())
    {
        SGR_resetProjection();
        SGR_setClearColour(0, 0, 0);
        std::string figure;
        const bool passed = check->run(figure);
        std::printf("%-4s %-58s %s\n", passed ? "ok" : "FAIL", std::string(check->name).c_str(),
                    figure.c_str());
        allPassed &= passed;
    }
    return allPassed;
}

Forge::Picture captureFrame(const std::function<void()>& draw)
{
    SGR_beginFrame(FrameClear::yes);
    draw();
    Forge::Picture picture = takeScreenshot(SGR_getDisplay());
    SGR_endFrame();
    return picture;
}

int largestChannelDifference(std::uint32_t a, std::uint32_t b)
{
    int largest = 0;
    // Bits 24 to 31 are left out, so a difference in alpha alone gives 0. For 0x102030 and
    // 0x132028 the result is 8.
    for (const int shift : {0, 8, 16})
        largest = std::max(largest, std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)));
    return largest;
}

} // namespace Lab
