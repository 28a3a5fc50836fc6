// The player's memory is the host's. Here is what takes it from there: records, strings and vectors; and the
// pointer that counts its references.
#pragma once

#include "kiv/host/callbacks.h"

#include <set>
#include <string>
#include <utility>
#include <vector>

void* KivAllocate(std::size_t size); // ends the program when the host has none
void KivFree(void* memory, std::size_t size);

// What a movie did wrong, for the log. A movie does it again in every frame, so each text is said once.
void KivReport(std::string_view what);
const std::set<std::string, std::less<>>& KivReports(); // since the player was started
void KivForgetReports();

// `new` and `delete` of what derives from this go to the host.
struct KivHosted
{
    static void* operator new(std::size_t size) { return KivAllocate(size); }
    static void operator delete(void* memory, std::size_t size) { KivFree(memory, size); }
};

template<class T>
struct KivAllocator
{
    using value_type = T;

    KivAllocator() = default;
    template<class Other>
    KivAllocator(KivAllocator<Other>)
    {
    }
    T* allocate(std::size_t count) { return static_cast<T*>(KivAllocate(count * sizeof(T))); }
    void deallocate(T* memory, std::size_t count) { KivFree(memory, count * sizeof(T)); }
    bool operator==(const KivAllocator&) const = default;
};

using KivString = std::basic_string<char, std::char_traits<char>, KivAllocator<char>>; // UTF-8
template<class T>
using KivVector = std::vector<T, KivAllocator<T>>;

// One reference to a value or a load request.
template<class T>
class KivPtr
{
public:
    KivPtr() = default;
    KivPtr(T* object) : m_object(object)
    {
        if (object)
            KivAddRef(object);
    }
    KivPtr(const KivPtr& other) : KivPtr(other.m_object) {}
    KivPtr(KivPtr&& other) noexcept : m_object(other.handOver()) {}
    template<std::derived_from<T> Derived>
    KivPtr(KivPtr<Derived> other) : m_object(other.handOver())
    {
    }
    ~KivPtr()
    {
        if (m_object)
            KivRelease(m_object);
    }
    // The old one goes last: its end may look at whoever held it.
    KivPtr& operator=(KivPtr other) noexcept
    {
        std::swap(m_object, other.m_object);
        return *this;
    }

    // Gives up the ownership of the reference, for places that store it as a plain word: images, the stack
    // and the host.
    T* handOver() { return std::exchange(m_object, nullptr); }
    static KivPtr takeOver(T* object)
    {
        KivPtr held;
        held.m_object = object;
        return held;
    }

    T* get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }
    bool operator==(const T* object) const { return m_object == object; }

private:
    T* m_object = nullptr;
};
