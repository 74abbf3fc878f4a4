#pragma once

#include <stddef.h>
#include <stdint.h>

struct xcb_connection_t;

namespace gl
{

// All pixels that a display shows, the top row first. A display on the same machine reads them from shared memory;
// other displays get them sent.
class ShownPixels
{
  public:
    ShownPixels() = default;
    ~ShownPixels() { release(); }
    ShownPixels(const ShownPixels &) = delete;
    ShownPixels &operator=(const ShownPixels &) = delete;

    void resize(xcb_connection_t *display, size_t pixels);
    uint32_t *data() { return pixels; } // call finishReading() before changing them
    void finishReading();               // waits until the display has read all requested pixels

    uint32_t sharedSegment() const { return segment; } // the display's number for the memory; 0: not shared
    void noteReading();                                // call after asking the display to read the changes

    void release(); // call before disconnecting the display

  private:
    void share(int file);

    xcb_connection_t *server = nullptr;
    uint32_t *pixels = nullptr;
    size_t count = 0;
    uint32_t segment = 0;
    unsigned answer = 0; // number of the reply that comes when all is read; 0: none is awaited
};

} // namespace gl
