// Hand-written records, and a bank loaded from an object file's bytes.
#pragma once

#include "forge/channels/channels.h"
#include "qvgl/anim/channel.h"
#include "qvgl/object/image.h"
#include "qvgl/object/loader.h"

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;

// The values one after the other, each as wide as its type.
template<class... Values>
std::vector<std::byte> bytes(Values... values)
{
    std::vector<std::byte> all;
    const auto add = [&](const auto& value)
    {
        const auto raw = std::as_bytes(std::span(&value, 1));
        all.insert(all.end(), raw.begin(), raw.end());
    };
    (add(values), ...);
    return all;
}

struct LoadedBank
{
    explicit LoadedBank(std::span<const std::byte> data)
        : image(data), file(image.bytes, "bank"),
          bank(static_cast<AnimationBank*>(file.GetAddr("AnimationBank", "bank")))
    {
    }
    std::unique_ptr<QVGLAnim::Controller> play(std::string_view name) const
    {
        return QVGLANIM_createChannel(bank->record(QVGLANIM_findChannelByName(*bank, name)));
    }
    const ObjectImage image;
    const DynamicLoader file;
    const AnimationBank* const bank;
};
