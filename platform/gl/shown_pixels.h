#pragma once

#include <stddef.h>
#include <stdint.h>

struct xcb_connection_t;

namespace gl
{

// What a display shows: every pixel, the top row first. A display on this machine reads them from memory that it shares with
// us; to others they are sent.
class ShownPixels
{
  public:
    ShownPixels() = default;
    ~ShownPixels() { release(); }
    ShownPixels(const ShownPixels &) = delete;
    ShownPixels &operator=(const ShownPixels &) = delete;

    void resize(xcb_connection_t *display, size_t pixels);
    uint32_t *data() { return pixels; } // to be changed after finishReading()
    void finishReading();               // waits until the display has read what it was told to

    uint32_t sharedWith() const { return segment; } // the display's number for them; 0: they have to be sent
    void noteReading();                             // it has been told to read all that changed

    void release(); // before the display is disconnected

  private:
    void share(int file);

    xcb_connection_t *server = nullptr;
    uint32_t *pixels = nullptr;
    size_t count = 0;
    uint32_t segment = 0;
    unsigned answer = 0; // comes when all is read; 0: nothing is being read
};

} // namespace gl
