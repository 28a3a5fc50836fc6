/*
 * Owns the displays and keeps track of which one is current. Init takes over the graphics system
 * and probes it through GetCaps, after which CreateDisplay can be used. Shutdown undoes this in
 * reverse, and the destructor calls it.
 */
#include "qvgl/display/display_manager.h"

#include "qvgl/display/device_caps.h"
#include "qvgl/display/published.h"

namespace QVGL
{

static DisplayManager* s_manager = nullptr;
static PCDisplay* s_current = nullptr;
static PCDisplay* s_lastCreated = nullptr;

DisplayManager* GetDisplayManager()
{
    return s_manager;
}

PCDisplay* GetCurrentDisplay()
{
    return s_current;
}

PCDisplay* GetLastCreatedDisplay()
{
    return s_lastCreated;
}

void SetCurrentDisplay(PCDisplay* display)
{
    s_current = s_lastCreated = display;
}

DisplayManager::DisplayManager()
{
    s_manager = this;
    s_current = nullptr;
}

DisplayManager::~DisplayManager()
{
    Shutdown();
    // A newer manager may have taken this place and must keep it.
    if (s_manager == this)
        s_manager = nullptr;
}

bool DisplayManager::Init(std::unique_ptr<GpuSystem> system)
{
    s_manager = this;
    // A repeated Init keeps the symbols but replaces the system.
    if (!m_symbols)
        m_symbols = std::make_unique<PublishedSymbols>();
    gGpuSystem = std::move(system);
    return gGpuSystem && PCDisplay::GetCaps();
}

void DisplayManager::Shutdown()
{
    // Displays go first, the newest before the others, because closing the device must come before
    // the system is released.
    while (!m_displays.empty())
        DestroyDisplay(m_displays.back().get());
    m_symbols.reset();
    gGpuSystem.reset();
    ForgetDeviceCaps();
}

const std::string& DisplayManager::GetProblem() const
{
    static const std::string s_noWindow = "no window can be opened";
    // The reference may point into gGpuSystem, so it is valid only until that is replaced or
    // released.
    return gGpuSystem && !gGpuSystem->problem.empty() ? gGpuSystem->problem : s_noWindow;
}

PCDisplay* DisplayManager::CreateDisplay()
{
    m_displays.push_back(std::make_unique<PCDisplay>());
    SetCurrentDisplay(m_displays.back().get());
    return s_current;
}

void DisplayManager::DestroyDisplay(PCDisplay* display)
{
    // The display is gone after this; below, its address is only compared.
    std::erase_if(m_displays, [&](const auto& owned) { return owned.get() == display; });
    if (s_current == display)
        s_current = m_displays.empty() ? nullptr : m_displays.back().get();
    // There is no fallback here: it stays null until the next SetCurrentDisplay.
    if (s_lastCreated == display)
        s_lastCreated = nullptr;
}

} // namespace QVGL
