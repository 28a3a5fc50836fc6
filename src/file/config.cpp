// Called by the program's start, and by whoever loads settings of their own later.

#include "file/config.h"

#include "file/archive.h"
#include "file/files.h"
#include "file/paths.h"
#include "platform/folders.h"
#include "system/print.h"
#include "system/settings.h"

std::vector<ConfigText> CONFIG_readarchives()
{
    std::vector<ConfigText> texts;
    for (const std::string path : {"data/cmn/ini.big", "data/cmn/ini_pc.big"})
    {
        const auto data = FILE_readtext(path);
        const auto archive =
            data ? Archive::open(std::as_bytes(std::span(*data)), path) : std::optional<Archive>();
        if (!archive)
            ERROR_report("CONFIG_readarchives - %s is missing or damaged\n", path.c_str());
        for (std::uint32_t i = 0; i < archive->count(); ++i)
            if (const ArchiveMember member = archive->member(i);
                member.name.find(".ini") != std::string_view::npos)
                texts.push_back(
                    {path + "|" + std::string(member.name), data->substr(member.offset, member.size)});
    }
    return texts;
}

static bool loadFile(const std::string& path, std::string_view prefix)
{
    const auto text = FILE_readtext(path);
    return text && VAR_parseini(*text, path, prefix) >= 0;
}

void CONFIG_load(std::vector<std::string> commandLine)
{
    VAR_setcommandline(std::move(commandLine));
    VAR_applycommandline();
    for (const ConfigText& text : CONFIG_readarchives())
        VAR_parseini(text.text, text.source);
    VAR_applycommandline(); // the save folder may be named there
    for (const std::string& folder : {PLATFORM_installFolder(), APP_getsavefolder()})
        for (const char* name : {"config.dat", "common.ini", "ai.ini", "sku.ini", "product.ini", "locale.ini",
                                 "demo.ini", "user.ini"})
            loadFile(folder + "/" + name, {});
    VAR_applycommandline();
}

bool VAR_loadinifile(std::string_view path, std::string_view prefix)
{
    const bool loaded = loadFile(std::string(path), prefix);
    VAR_applycommandline();
    return loaded;
}
