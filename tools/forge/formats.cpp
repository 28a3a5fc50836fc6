#include "forge/forge.h"

#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace Forge
{

std::vector<const Format*>& formats()
{
    static std::vector<const Format*> all;
    return all;
}

Registration::Registration(const Format& format)
{
    formats().push_back(&format);
}

std::vector<std::string> Place::list(std::string_view folder, std::string_view ending) const
{
    std::vector<std::string> found;
    // As the folders are named: a link to another disk is one of them.
    const fs::path source = fs::path(m_source).lexically_normal();
    if (const fs::path top = sourcePath(folder); fs::is_directory(top))
        for (const auto& entry : fs::recursive_directory_iterator(top))
            if (entry.is_regular_file() && entry.path().string().ends_with(ending))
                found.push_back(entry.path().lexically_normal().lexically_relative(source).string());
    std::sort(found.begin(), found.end());
    return found;
}

std::string Place::readText(std::string_view source) const
{
    std::ifstream file(sourcePath(source), std::ios::binary);
    if (!file)
        throw Error(std::string(source) + ": cannot be read");
    return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<std::byte> Place::read(std::string_view source) const
{
    const std::string text = readText(source);
    const auto* bytes = reinterpret_cast<const std::byte*>(text.data());
    return {bytes, bytes + text.size()};
}

void Place::write(std::string_view target, std::span<const std::byte> data) const
{
    write(target, std::string_view(reinterpret_cast<const char*>(data.data()), data.size()));
}

void Place::write(std::string_view target, std::string_view text) const
{
    {
        const std::lock_guard guard(m_lock);
        m_written.emplace(target);
    }
    const fs::path path = targetPath(target);
    if (std::ifstream old(path, std::ios::binary);
        old && std::string{std::istreambuf_iterator<char>(old), {}} == text)
        return;
    fs::create_directories(path.parent_path());
    const fs::path fresh = path.string() + ".new";
    std::ofstream file(fresh, std::ios::binary);
    file.write(text.data(), std::streamsize(text.size()));
    file.close();
    if (!file)
        throw Error(path.string() + ": cannot be written");
    fs::rename(fresh, path);
}

} // namespace Forge
