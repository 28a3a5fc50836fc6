// The render configuration: which set of RMCONFIG_DATA/ settings is in force. Each set is a small ini file
// that is loaded over the common one. Modules that cache such settings register a listener.
#pragma once

enum class RenderConfig
{
    common, // the common file alone
    low,
    medium,
    high,
    none
};

// At start-up: forgets all listeners and activates the high configuration.
void RMCONFIG_selectActive();
// Loads the configuration's files and calls the listeners.
void RMCONFIG_setActive(RenderConfig config);
RenderConfig RMCONFIG_getActive();
// Activates the configuration that OPTIONS/QUALITY asks for, unless it is active already.
void RMCONFIG_followQualityOption();

// Listeners are called in the order of registration. Adding one that is registered already does nothing.
void RMCONFIG_addListener(void (*listener)());
void RMCONFIG_callListeners();
void RMCONFIG_clearListeners();
