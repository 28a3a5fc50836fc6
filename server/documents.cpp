#include "server/documents.h"

#include "comm/service/http_download.h"
#include "server/squads.h"
#include "server/texts.h"

#include <algorithm>
#include <fstream>

namespace Server
{

std::shared_ptr<const std::string> Documents::find(std::string_view path)
{
    constexpr std::string_view kNews = "/news.", kSquads = "/squads/";
    if (path.starts_with(kNews))
        return findNews(path.substr(kNews.size()));
    if (path.starts_with(kSquads) && isSquadsName(path.substr(kSquads.size())))
        return read(std::string(path.substr(1)));
    return nullptr;
}

std::shared_ptr<const std::string> Documents::findNews(std::string_view language)
{
    constexpr std::size_t kLongestLanguage = 8;
    if (language.empty() || language.size() > kLongestLanguage ||
        !std::ranges::all_of(language, [](char c) { return c >= 'a' && c <= 'z'; }))
        return nullptr;
    if (auto news = read(std::string("news.").append(language)))
        return news;
    if (auto news = read("news.en"))
        return news;
    return std::make_shared<const std::string>(textsFor(language).noNews);
}

std::shared_ptr<const std::string> Documents::read(const std::string& name)
{
    namespace fs = std::filesystem;
    const fs::path path = fs::path(m_folder) / name;
    std::error_code error;
    const auto size = fs::is_regular_file(path, error) ? fs::file_size(path, error) : 0;
    const auto written = fs::last_write_time(path, error);
    if (error || size == 0 || size > kLongestDownload)
        return nullptr;
    File& file = m_files[name];
    if (auto known = file.content.lock(); known && file.written == written)
        return known;
    std::string content(size, '\0');
    std::ifstream stream(path, std::ios::binary);
    if (!stream.read(content.data(), std::streamsize(size)))
        return nullptr;
    const auto shared = std::make_shared<const std::string>(std::move(content));
    file = {shared, written};
    return shared;
}

} // namespace Server
