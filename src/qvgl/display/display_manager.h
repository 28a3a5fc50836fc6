// The root object of the graphics library. It connects to the graphics system, owns the displays and
// publishes the library's symbols. The renderer creates one for the whole run.
#pragma once

#include "qvgl/display/display.h"

namespace QVGL
{

class PublishedSymbols;

class DisplayManager
{
public:
    DisplayManager();  // GetDisplayManager returns the newest manager
    ~DisplayManager(); // calls Shutdown
    DisplayManager(const DisplayManager&) = delete;
    DisplayManager& operator=(const DisplayManager&) = delete;

    // Returns false if the machine cannot draw; GetProblem then gives the reason.
    bool Init(std::unique_ptr<GpuSystem> system = GPU_openSystem());
    void Shutdown();
    const std::string& GetProblem() const;

    PCDisplay* CreateDisplay(); // the new display becomes the current one
    void DestroyDisplay(PCDisplay* display);

    // The numbers of buffers for which room is reserved when a display opens. The tables grow beyond them.
    void SetVertexBufferLimit(int limit) { m_vertexBufferLimit = limit; }
    void SetIndexBufferLimit(int limit) { m_indexBufferLimit = limit; }
    int GetVertexBufferLimit() const { return m_vertexBufferLimit; }
    int GetIndexBufferLimit() const { return m_indexBufferLimit; }
    int GetGlyphCapacity() const { return 1024; } // glyphs in one draw of text
    void SetWindowed() { m_windowed = true; }     // GetCaps then probes the adapter in a window
    bool IsWindowed() const { return m_windowed; }

private:
    int m_vertexBufferLimit = 255, m_indexBufferLimit = 255;
    bool m_windowed = false;
    std::vector<std::unique_ptr<PCDisplay>> m_displays; // the newest last
    std::unique_ptr<PublishedSymbols> m_symbols;
};

DisplayManager* GetDisplayManager(); // null if none exists
PCDisplay* GetCurrentDisplay();
PCDisplay* GetLastCreatedDisplay(); // models are culled by its view port
void SetCurrentDisplay(PCDisplay* display);

} // namespace QVGL
