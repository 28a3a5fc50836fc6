// A folder of its own for a test, gone when the test ends.
#pragma once

#include <filesystem>
#include <fstream>
#include <span>
#include <string>
#include <unistd.h>

// Makes the folder when constructed and removes it with all its contents when destroyed. The name
// holds the process id, so test programs running side by side stay apart. Two objects in one
// process with the same parent would share one folder, and the first to end would empty it for
// both.
class TestFolder
{
public:
    explicit TestFolder(const std::filesystem::path& parent = std::filesystem::temp_directory_path())
        : m_path(parent / ("vorn-test-" + std::to_string(getpid())))
    {
        std::filesystem::create_directories(m_path);
    }
    ~TestFolder() { std::filesystem::remove_all(m_path); }
    // A copy would remove the folder while the original still uses it.
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    std::string name() const { return m_path.filename().string(); }
    std::string path(const std::string& file) const { return (m_path / file).string(); }
    std::string write(const std::string& file, std::span<const std::byte> data) const
    {
        // The name may hold folders of its own, such as "data/Cmn/Ini.BIG"; the stream would not
        // create them.
        std::filesystem::create_directories((m_path / file).parent_path());
        std::ofstream(m_path / file, std::ios::binary)
            .write(reinterpret_cast<const char*>(data.data()), std::streamsize(data.size()));
        return path(file);
    }
    std::string write(const std::string& file, const std::string& text) const
    {
        return write(file, std::as_bytes(std::span(text)));
    }

private:
    std::filesystem::path m_path;
};
