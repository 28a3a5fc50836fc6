// The video codec: turns a film's packets (format.h) into frames. A block is either coded by itself, as the
// coefficients of a cosine transform, or copied from the frame before, moved by whole pixels and a little
// lighter or darker.
#pragma once

#include "snd/video/format.h"

#include <memory>
#include <span>
#include <vector>

namespace AV
{

// 8-bit samples: luma, then both chroma planes at half the width and height.
struct FRAME
{
    int width = 0, height = 0;
    std::vector<std::uint8_t> samples;
    int users = 0; // the codec itself and those who have not released the frame

    std::size_t lumaSize() const { return std::size_t(width) * std::size_t(height); }
    const std::uint8_t* plane(int number) const // 0 luma, 1 blue, 2 red
    {
        return samples.data() + (number == 0 ? 0 : lumaSize() * std::size_t(number + 3) / 4);
    }
    std::uint8_t* plane(int number) { return const_cast<std::uint8_t*>(std::as_const(*this).plane(number)); }
};

// Hands the codec its packets, one at a time.
class PacketSource
{
public:
    virtual std::span<const std::byte> next() = 0; // empty at the end of the film
    virtual void release(std::span<const std::byte> packet) = 0;
    virtual int framesInFlight() const = 0; // that its user holds at a time

protected:
    ~PacketSource() = default;
};

class CODEC
{
public:
    void Reset(PacketSource* source);
    // Returns the frame with this number, or the next one that can be shown when it is late: disposable
    // frames are left out, and if more than two are due, all up to the next key frame. Null at the end of the
    // film, or where it is damaged.
    FRAME* Decode(int target);
    void ReleaseFrame(FRAME* frame); // null is ignored
    int GetDecodedCount() const { return m_taken; }
    float GetFrameRate() const { return m_frameRate; }

private:
    std::span<const std::byte> takePacket();
    void dropPacket();
    bool begin(const VideoPacket& packet);
    FRAME* takeFrame();
    void setReference(FRAME* frame);

    PacketSource* m_source = nullptr;
    std::span<const std::byte> m_packet; // that has been taken and not yet decoded
    int m_taken = 0;                     // packets, those left out included
    float m_frameRate = 0;
    int m_width = 0, m_height = 0;
    std::vector<std::unique_ptr<FRAME>> m_frames;
    FRAME* m_reference = nullptr;
};

} // namespace AV
