// The graphics library's root: its limits, its displays, and which of them is the current one. The renderer
// makes one for the run.
#pragma once

#include "qvgl/display/display.h"

namespace QVGL
{

class PublishedSymbols;

class DisplayManager
{
public:
    DisplayManager();  // becomes the one that GetDisplayManager gives
    ~DisplayManager(); // shuts down
    DisplayManager(const DisplayManager&) = delete;
    DisplayManager& operator=(const DisplayManager&) = delete;

    // False when the machine cannot draw; GetProblem then says why.
    bool Init(std::unique_ptr<GpuSystem> system = GPU_openSystem());
    void Shutdown();
    const std::string& GetProblem() const;

    PCDisplay* CreateDisplay(); // and makes it the current one
    void DestroyDisplay(PCDisplay* display);

    // For how many buffers room is made when a display opens. There may be more.
    void SetVertexBufferLimit(int limit) { m_vertexBufferLimit = limit; }
    void SetIndexBufferLimit(int limit) { m_indexBufferLimit = limit; }
    int GetVertexBufferLimit() const { return m_vertexBufferLimit; }
    int GetIndexBufferLimit() const { return m_indexBufferLimit; }
    int GetGlyphCapacity() const { return 1024; } // of one run of text
    void SetWindowed() { m_windowed = true; }     // what is asked of the adapter before a display is open
    bool IsWindowed() const { return m_windowed; }

private:
    int m_vertexBufferLimit = 255, m_indexBufferLimit = 255;
    bool m_windowed = false;
    std::vector<std::unique_ptr<PCDisplay>> m_displays; // the newest last
    std::unique_ptr<PublishedSymbols> m_symbols;
};

DisplayManager* GetDisplayManager(); // null before there is one
PCDisplay* GetCurrentDisplay();
PCDisplay* GetLastCreatedDisplay(); // models are culled by its view port
void SetCurrentDisplay(PCDisplay* display);

} // namespace QVGL
