#include "server/squads.h"

#include "comm/service/http_download.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <vector>

namespace Server
{

namespace fs = std::filesystem;

bool isSquadsName(std::string_view name)
{
    constexpr std::size_t kLongestName = 29;
    constexpr std::string_view kAllowed = "-_.abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
    return !name.empty() && name.size() <= kLongestName && !name.starts_with('.') &&
           name.find_first_not_of(kAllowed) == name.npos;
}

std::string listSquads(const std::string& folder)
{
    std::error_code error;
    std::vector<fs::directory_entry> files;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder + "/squads", error))
        if (entry.is_regular_file(error) && entry.file_size(error) <= kLongestDownload &&
            isSquadsName(entry.path().filename().string()))
            files.push_back(entry);
    std::ranges::sort(files);

    constexpr std::size_t kLongestText = 1023;
    std::string text;
    for (const fs::directory_entry& file : files)
    {
        const auto written = std::chrono::file_clock::to_sys(file.last_write_time(error));
        const std::chrono::year_month_day date{std::chrono::floor<std::chrono::days>(written)};
        const std::string name = file.path().filename().string();
        char line[160];
        // Quotation marks and tabs, so that every reader finds the end of each value.
        std::snprintf(line, sizeof line, "NAME=\"%s\"\tVERSION=\"%04d-%02u-%02u\"\tURL=\"/squads/%s\"\n",
                      name.c_str(), int(date.year()), unsigned(date.month()), unsigned(date.day()),
                      name.c_str());
        if (text.size() + std::string_view(line).size() > kLongestText)
            break;
        text += line;
    }
    return text;
}

} // namespace Server
