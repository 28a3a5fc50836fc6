#include "render/frame/video_player.h"

#include "file/paths.h"
#include "input/controllers.h"
#include "input/input_system.h"
#include "render/frame/projection.h"
#include "render/frame/screen_quads.h"
#include "shell/state.h"
#include "snd/video/convert.h"
#include "system/periodic.h"
#include "system/settings.h"
#include "system/threads.h"

static bool s_scalesVideo = true;

void SGR_setVideoScaling(bool on)
{
    s_scalesVideo = on;
}

namespace
{

// Keeps the frame that is shown as a texture.
class TexturePresenter
{
public:
    ~TexturePresenter() { SGR_releaseTAR(m_texture.get()); }
    void Present(const AV::FRAME& frame);
    void Draw() const;

private:
    int m_width = 0, m_height = 0; // of the film; the texture's sides are powers of two
    OwnedShape m_texture;
};

void TexturePresenter::Present(const AV::FRAME& frame)
{
    m_width = frame.width;
    m_height = frame.height;
    if (!m_texture)
        m_texture = SHAPE_create({.width = int(std::bit_ceil(unsigned(frame.width))),
                                  .height = int(std::bit_ceil(unsigned(frame.height)))});
    if (!m_texture)
        return;
    SGR_releaseTAR(m_texture.get());
    AV::ConvertFrame(frame, SHAPE_getPixels(*m_texture), std::size_t(SHAPE_getPitch(*m_texture)),
                     AV::PixelKind::argb8888);
}

void TexturePresenter::Draw() const
{
    if (!m_texture)
        return;
    const auto screenWidth = float(SGR_getScreenWidth()), screenHeight = float(SGR_getScreenHeight());
    const float scale =
        s_scalesVideo ? std::min(screenWidth / float(m_width), screenHeight / float(m_height)) : 1;
    const int width = int(std::lround(scale * float(m_width))),
              height = int(std::lround(scale * float(m_height)));
    const float right = float(m_width) / float(m_texture->width),
                bottom = float(m_height) / float(m_texture->height);
    SGR_setBlendMode(BlendMode::opaque);
    SGR_setTextureFilter(GpuFilter::linear);
    SGR_setTextureAddress(GpuAddress::clamp);
    RMSCREENFX_drawFlatQuad(0xFFFFFFFF,
                            {(int(screenWidth) - width) / 2, (int(screenHeight) - height) / 2, width, height},
                            m_texture.get(), {{{0, 0}, {right, 0}, {0, bottom}, {right, bottom}}});
    SGR_setBlendMode(BlendMode::alpha);
}

} // namespace

std::unique_ptr<AV::VideoStream> SGSM_loadVideo(const std::string& fileName, AV::Sound sound)
{
    auto film = std::make_unique<AV::VideoStream>();
    return film->Open({.name = fileName}, AV::SourceKind::file, sound) ? std::move(film) : nullptr;
}

static void showFrame(const TexturePresenter* presenter)
{
    SGR_setScreenSpace(true);
    SGR_beginFrame(presenter ? FrameClear::yes : FrameClear::no);
    if (presenter)
        presenter->Draw();
    SGR_endFrame();
}

void SGSM_playVideo(AV::VideoStream& film, const std::function<bool()>& isOver)
{
    const bool wasScreenSpace = SGR_isScreenSpace();
    TexturePresenter presenter;
    for (AV::FRAME* frame = film.Start(); frame; frame = film.NextFrame())
    {
        presenter.Present(*frame);
        film.ReleaseFrame(frame);
        showFrame(&presenter);
        if ((isOver && isOver()) || FE_quitRequested || BE_exitReason == ExitReason::quit)
            break;
        while (!film.IsFrameDue())
        {
            SYNCTASK_run();
            THREAD_sleep(1);
        }
    }
    // So that no buffer of the display keeps a picture of the film.
    showFrame(nullptr);
    showFrame(nullptr);
    SGR_setScreenSpace(wasScreenSpace);
}

// Whether somebody presses a button, any key or the mouse. The press that started the film may still be held
// in the first frames.
static bool VIDEO_skipCallback(int frame)
{
    constexpr int kFirstFrames = 20, kAutomaticPress = 60;
    INPUTSYS_fetch();
    if (VAR_getint("AUTO_BUTTON_PRESSES"))
        return frame % kAutomaticPress == 0;
    const MouseState& mouse = MOUSE_getstate();
    return frame > kFirstFrames &&
           (INPUTSYS_anybutton() || std::ranges::count(KEYBOARD_getstate(), 1) || mouse.left || mouse.right);
}

void VIDEO_playMovie(std::string_view name, Skippable skippable)
{
    if (!VAR_getint("VIDEO") || !SGR_isInitialised())
        return;
    const auto film =
        SGSM_loadVideo(APP_resolvepath(name), VAR_getint("AUDIO") ? AV::Sound::on : AV::Sound::off);
    if (!film)
        return;
    int frame = 0;
    if (skippable == Skippable::yes)
        SGSM_playVideo(*film, [&] { return VIDEO_skipCallback(++frame); });
    else
        SGSM_playVideo(*film);
}
