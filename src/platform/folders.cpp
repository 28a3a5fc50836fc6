#include "platform/folders.h"

#include <cstdlib>
#include <filesystem>

static std::string variable(const char* name)
{
    const char* value = std::getenv(name);
    return value ? value : "";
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
    const std::string home = variable("HOME");
    return (home.empty() ? std::string("/tmp") : home) + "/.local/share";
}
