#include "platform/folders.h"

#include <cstdlib>
#include <filesystem>
#include <pwd.h>
#include <unistd.h>

static std::string variable(const char* name)
{
    const char* value = std::getenv(name);
    return value ? value : "";
}

// A system service may run without HOME. Not in /tmp, which many systems empty when they start.
static std::string homeFolder()
{
    if (const std::string home = variable("HOME"); !home.empty())
        return home;
    static const std::string s_listed = [] // once, as getpwuid() serves one thread at a time
    {
        const passwd* const user = getpwuid(geteuid());
        return std::string(user ? user->pw_dir : "");
    }();
    return s_listed.empty() ? "/tmp" : s_listed;
}

std::string PLATFORM_installFolder()
{
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    return error ? "." : program.parent_path().parent_path().string();
}

std::string PLATFORM_userDataFolder()
{
    // By the XDG rules, a relative path is invalid and counts as unset.
    if (const std::string folder = variable("XDG_DATA_HOME"); folder.starts_with('/'))
        return folder;
    return homeFolder() + "/.local/share";
}
