/*
 * Keeps the registered members sorted by place and calls one chosen hook of each in that order,
 * skipping null hooks.
 */
#include "qvgl/display/device.h"

namespace QVGL
{

static std::vector<const DeviceMember*>& members()
{
    // Local to the function, so that it exists as soon as a static member in another file
    // registers itself.
    static std::vector<const DeviceMember*> s_members; // in their order
    return s_members;
}

DeviceMember::DeviceMember(DevicePlace where, const DeviceHooks& calls) : place(where), hooks(calls)
{
    // Inserting before the first later place keeps members of equal place in the order of their
    // registration.
    const auto after = std::find_if(members().begin(), members().end(),
                                    [&](const DeviceMember* member) { return member->place > place; });
    members().insert(after, this);
}

DeviceMember::~DeviceMember()
{
    std::erase(members(), this);
}

void DEVICE_run(void (*DeviceHooks::*hook)())
{
    for (const DeviceMember* member : members())
        if (const auto call = member->hooks.*hook)
            call();
}

} // namespace QVGL
