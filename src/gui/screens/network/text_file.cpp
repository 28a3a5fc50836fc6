#include "gui/screens/network/text_file.h"

#include "file/files.h"
#include "file/paths.h"
#include "shell/requests/handlers.h"
#include "system/byte_order.h"
#include "system/crc16.h"
#include "system/periodic.h"
#include "system/print.h"

#include <algorithm>
#include <span>
#include <vector>

namespace
{

// The file: checksum of all that follows it, length of the text, text.
constexpr std::size_t kLengthAt = 4, kTextAt = 8;

// Empty if the name would lead out of the save folder, or into one of its folders.
std::string PCFILE_path(std::string_view name)
{
    const bool isPlain = !name.empty() && name != "." && name != ".." &&
                         name.find_first_of(std::string_view("/\\:|\0", 5)) == name.npos;
    return isPlain ? APP_getsavefolder().append("/").append(name) : std::string();
}

std::uint32_t checksumOf(std::span<const std::byte> file)
{
    return CRC16_compute(file.subspan(kLengthAt), kCrc16Start);
}

} // namespace

bool PCFILE_save(std::string_view name, std::string_view text)
{
    const std::string path = PCFILE_path(name);
    std::vector<std::byte> file(kTextAt + text.size());
    BYTES_writeLittle<std::uint32_t>(&file[kLengthAt], std::uint32_t(text.size()));
    std::ranges::copy(std::as_bytes(std::span(text)), file.begin() + kTextAt);
    BYTES_writeLittle<std::uint32_t>(file.data(), checksumOf(file));
    SYNCTASK_run();
    if (!path.empty() && FILE_save(path, file.data(), file.size()))
        return true;
    PRINT_message("PCFILE_save - '%.*s' can't be written\n", int(name.size()), name.data());
    return false;
}

std::optional<std::string> PCFILE_load(std::string_view name)
{
    const std::string path = PCFILE_path(name);
    if (path.empty())
        return {};
    if (!FILE_exists(path))
        return "";
    const std::optional<std::string> content = FILE_readtext(path);
    if (!content)
        return {};
    const std::span<const std::byte> file = std::as_bytes(std::span(*content));
    if (file.size() < kTextAt || BYTES_readLittle<std::uint32_t>(&file[kLengthAt]) > file.size() - kTextAt)
        return {};
    const std::size_t length = BYTES_readLittle<std::uint32_t>(&file[kLengthAt]);
    const std::span<const std::byte> used = file.first(kTextAt + length);
    if (BYTES_readLittle<std::uint32_t>(file.data()) != checksumOf(used))
        return {};
    return content->substr(kTextAt, length);
}

// ---- The handlers

namespace
{

std::string s_fileName;

// Returns what follows the handler's name and its "?", as the movie has sent it.
std::string textOf(const FeArgs& arguments)
{
    std::string text = arguments.buffer; // in which a 0 ends each name and each value
    for (const FeArgs::Pair& pair : arguments.pairs)
        text[pair.value - 1] = '=';
    std::ranges::replace(text, '\0', '&');
    return text.substr(std::min(text.size(), arguments.command.size() + 1));
}

FeReply answerSave(const FeArgs& arguments)
{
    return FEREPLY_withInt("pc_save_status", PCFILE_save(s_fileName, textOf(arguments)));
}

FeReply answerLoad(const FeArgs&)
{
    const std::optional<std::string> text = PCFILE_load(s_fileName);
    FeReply reply(text.value_or(""));
    FEREPLY_addBool(reply, "pc_load_status", text.has_value());
    return reply;
}

const CommandHandler kFile("pc_game_file", [](const FeArgs& arguments)
                           { s_fileName = FEARGS_getText(arguments, "pc_file_name"); });
const DataHandler kSaveText("pc_data_file_save", answerSave);
const DataHandler kLoadText("pc_data_file_load", answerLoad);

} // namespace
