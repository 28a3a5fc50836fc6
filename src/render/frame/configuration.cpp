/*
 * Switches between sets of render settings by loading ini files over one another, then tells the
 * listeners to refresh what they cached. The active configuration and the listener list are shared
 * by all functions here.
 */
#include "render/frame/configuration.h"

#include "file/config.h"
#include "system/print.h"
#include "system/settings.h"

static RenderConfig s_activeConfig = RenderConfig::none;
static std::vector<void (*)()> s_configListeners;

// The value indexes the file table, so `none` must not get here. A file that fails to load only
// causes a message.
static void loadConfigFile(RenderConfig config)
{
    constexpr const char* kFiles[] = {"data\\cmn\\cfg_def.ini", "data\\cmn\\cfg_pc_l.ini",
                                      "data\\cmn\\cfg_pc_m.ini", "data\\cmn\\cfg_pc_h.ini"};
    if (const char* file = kFiles[std::size_t(config)]; !VAR_loadinifile(file))
        PRINT_message("RMCONFIG_setActive - %s is missing or damaged\n", file);
}

void RMCONFIG_selectActive()
{
    RMCONFIG_clearListeners();
    RMCONFIG_setActive(RenderConfig::high);
}

void RMCONFIG_setActive(RenderConfig config)
{
    // The common file goes first so that the chosen one can override its values.
    loadConfigFile(RenderConfig::common);
    if (config != RenderConfig::common && config != RenderConfig::none)
        loadConfigFile(config);
    // Set before the calls, so a listener that asks for the active configuration gets the new one.
    s_activeConfig = config;
    RMCONFIG_callListeners();
}

RenderConfig RMCONFIG_getActive()
{
    return s_activeConfig;
}

void RMCONFIG_followQualityOption()
{
    constexpr RenderConfig kByQuality[] = {RenderConfig::low, RenderConfig::medium, RenderConfig::high};
    // Values out of range go to the nearest quality: 7 becomes 2, which is high.
    const int quality = std::clamp(VAR_getint("OPTIONS/QUALITY"), 0, int(std::size(kByQuality)) - 1);
    if (kByQuality[quality] != s_activeConfig)
        RMCONFIG_setActive(kByQuality[quality]);
}

void RMCONFIG_addListener(void (*listener)())
{
    if (!std::ranges::count(s_configListeners, listener))
        s_configListeners.push_back(listener);
}

void RMCONFIG_callListeners()
{
    // The index stays valid if the vector grows, and a listener added meanwhile is called in this
    // pass.
    for (std::size_t i = 0; i < s_configListeners.size(); ++i) // a listener may add another
        s_configListeners[i]();
}

void RMCONFIG_clearListeners()
{
    s_configListeners.clear();
}
