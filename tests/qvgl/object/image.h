// An object file where the game would have it, and what is said about it.
#pragma once

#include "qvgl/object/debug_print.h"
#include "system/memory.h"

#include <algorithm>
#include <cstdio>
#include <span>
#include <string>

// Owns a copy of a file in memory from MEM_alloc. Loading writes into these bytes, so the caller's
// file stays as it was, and the image has to outlive its loader.
struct ObjectImage
{
    explicit ObjectImage(std::span<const std::byte> file)
        : bytes(static_cast<std::byte*>(MEM_alloc("Test::Object", file.size())), file.size())
    {
        std::ranges::copy(file, bytes.begin());
    }
    ~ObjectImage() { MEM_free(bytes.data()); }
    // A copy would free the same memory a second time.
    ObjectImage(const ObjectImage&) = delete;
    ObjectImage& operator=(const ObjectImage&) = delete;

    const std::span<std::byte> bytes;
};

// Gathers the messages while it lives.
class ObjectLog
{
public:
    ObjectLog()
    {
        // The text is static because the hook captures nothing. So there can be one log at a time,
        // and a new one starts empty.
        text.clear();
        QVGL::SetPrintHook(
            [](const char* format, va_list arguments)
            {
                // Longer messages are cut to 1999 characters.
                char message[2000];
                std::vsnprintf(message, sizeof message, format, arguments);
                text += message;
            });
    }
    ~ObjectLog() { QVGL::SetPrintHook(nullptr); }
    ObjectLog(const ObjectLog&) = delete;
    ObjectLog& operator=(const ObjectLog&) = delete;

    static inline std::string text;
};
