/*
 * Reads the device's picture into a shape, makes it opaque and builds a texture from it. One
 * request and one grab are held at a time: a newer request replaces the waiting one, and a new
 * grab first releases the last. The shape is kept beside the texture that was created from it, and
 * both go together.
 */
#include "qvgl/state/screen_grab.h"

#include "qvgl/display/device.h"
#include "qvgl/display/display_manager.h"
#include "qvgl/shape/blit.h"
#include "system/memory.h"
#include "system/print.h"

namespace
{

struct Size
{
    int width, height;
};

std::optional<Size> s_request;
// Plain pointers on purpose: when static objects are destroyed, the memory region may be gone already.
SHAPE* s_shape = nullptr;
QVGL::TAR* s_texture = nullptr;

// Sixteen bits per pixel would not tell this format from the other 16-bit ones, so it has a type
// number of its own.
int typeOf(ShapeCode code)
{
    return code == ShapeCode::a4r4g4b4 ? 4444 : SHAPE_getBitsPerPixel(code);
}

OwnedShape captureScreen(int width, int height)
{
    if (!QVGL::GetDevice())
        return nullptr;
    const ShapeCode code = QVGL::ShapeCodeOfFormat(QVGL::GetDevice()->setup().picture);
    // The shape takes the format of the picture, so the pixels are stored without converting their
    // colours. If the read fails, the OwnedShape gives the shape back on return.
    OwnedShape shape =
        SHAPE_create({.width = width, .height = height, .type = typeOf(code), .nameSize = kShapeNameSize});
    if (!shape)
        PRINT_message("Can't allocate space for back buffer shape in screen grab\n");
    else if (!QVGL::GetDevice()->read({SHAPE_getPixels(*shape), SHAPE_getPixelDataSize(*shape)}, width,
                                      height))
        return nullptr;
    return shape;
}

// Alpha lies in the last byte of a pixel, where there is any.
void makeOpaque(SHAPE& shape)
{
    // Only the alpha bits are set: all eight, the upper four, or the top one. Zero leaves pixels
    // without alpha unchanged.
    const auto alpha = std::byte(shape.code == ShapeCode::a8r8g8b8   ? 0xFF
                                 : shape.code == ShapeCode::a4r4g4b4 ? 0xF0
                                 : shape.code == ShapeCode::a1r5g5b5 ? 0x80
                                                                     : 0);
    const std::span pixels(SHAPE_getPixels(shape), SHAPE_getPixelDataSize(shape));
    const auto step = std::size_t(SHAPE_getStorageBits(shape.code) / 8);
    // For 32-bit pixels this visits bytes 3, 7, 11; for 16-bit pixels 1, 3, 5.
    for (std::size_t at = step - 1; at < pixels.size(); at += step)
        pixels[at] |= alpha;
}

} // namespace

void SGR_requestScreenGrabAt(int width, int height)
{
    s_request = {width, height};
}

QVGL::TAR* SGR_takeScreenGrab()
{
    // The request is cleared before the grab, so a grab that fails is not tried again in the next
    // frame.
    const std::optional<Size> size = std::exchange(s_request, std::nullopt);
    return size ? SGR_grabScreen(size->width, size->height) : nullptr;
}

QVGL::TAR* SGR_grabScreen(int width, int height)
{
    // This comes before the checks, so a refused or failed grab also leaves no earlier one behind.
    SGR_releaseScreenGrab();
    // A width of 512 passes, while 640, which is 512 + 128, does not; neither does 0.
    if (!std::has_single_bit(unsigned(width)) || !std::has_single_bit(unsigned(height)))
        return nullptr;
    s_shape = captureScreen(width, height).release();
    if (!s_shape)
        return nullptr;
    FONT_clearTarget(); // whoever drew into a shape before has to choose it again
    makeOpaque(*s_shape);
    s_texture = MEM_new<QVGL::TAR>("QVGL::TAR", 0);
    if (s_texture)
        s_texture->CreateFromShape(*s_shape);
    return s_texture;
}

QVGL::TAR* SGR_getScreenGrab()
{
    return s_texture;
}

void SGR_releaseScreenGrab()
{
    // The texture goes first, since it was created from the shape. Both pointers are cleared as
    // they are handed over, so a repeated call cannot free them twice.
    MEM_delete(std::exchange(s_texture, nullptr));
    SHAPE_free(std::exchange(s_shape, nullptr));
}
