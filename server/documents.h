// What anybody may download: the owner's news, such as "/news.en" and "/news.de", and squads, such as
// "/squads/summer.db". They are files of the service's folder; no path leads to any other.
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace Server
{

class Documents
{
public:
    explicit Documents(std::string folder) : m_folder(std::move(folder)) {}

    // Returns null if there is no such document, or if it is longer than players can load.
    std::shared_ptr<const std::string> find(std::string_view path);

private:
    std::shared_ptr<const std::string> findNews(std::string_view language);
    std::shared_ptr<const std::string> read(const std::string& name);

    struct File // as long as somebody downloads it
    {
        std::weak_ptr<const std::string> content;
        std::filesystem::file_time_type written;
    };
    std::string m_folder;
    std::map<std::string, File> m_files;
};

} // namespace Server
