// VORN_ASSERT states what the types cannot: an index is in range, a reference is not empty. It is checked in
// the sanitized build (./test --sanitize) and costs nothing otherwise, so the condition must have no side
// effects. It is not for outside input, which is checked where it enters and refused with a message.
#pragma once

// Prints the condition and its place, and aborts.
[[noreturn]] void ASSERT_fail(const char* condition, const char* file, int line);

#ifdef VORN_ASSERTIONS
#define VORN_ASSERT(...) ((__VA_ARGS__) ? void() : ASSERT_fail(#__VA_ARGS__, __FILE__, __LINE__))
#else
#define VORN_ASSERT(...) void(sizeof(!(__VA_ARGS__)))
#endif
