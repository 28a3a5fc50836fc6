#include "audio/files.h"

#include "file/paths.h"

std::string AUDIO_findaudiofile(const std::string& name)
{
    const std::string path = "data/audio/" + name;
    return FILE_exists(path) ? APP_resolvepath(path) : name;
}

LoadedFile AUDIO_openaudiofile(const std::string& name)
{
    return APP_loadfile("Audio", AUDIO_findaudiofile(name));
}

LoadedFile AUDIO_openlocalefile(const std::string& name)
{
    const std::string path = "data/locale/" + name;
    return APP_loadfile("Audio", FILE_exists(path) ? APP_resolvepath(path) : name);
}
