#pragma once

#include <stddef.h>
#include <stdint.h>

#include <vector>

namespace irix
{

// Live pictures from a camera or a video board (/dev/video0 ...)
class VideoInput
{
  public:
    VideoInput() = default;
    ~VideoInput() { close(); }
    VideoInput(const VideoInput &) = delete;
    VideoInput &operator=(const VideoInput &) = delete;

    bool open(const char *path); // false: see errno
    void close();
    bool isOpen() const { return descriptor != -1; }

    int width() const { return columns; }
    int height() const { return rows; }

    // Gets the newest picture, top row first, as red | green << 8 | blue << 16 | alpha << 24. Never waits. Returns
    // false if there is no new one since the last call, or if the board is gone, which also closes it
    bool take(std::vector<uint32_t> *pixels);

  private:
    bool start();

    struct Buffer {
        uint8_t *bytes;
        size_t size;
    };

    int descriptor = -1;
    int columns = 0, rows = 0, lineBytes = 0;
    std::vector<Buffer> buffers; // shared with the driver, which fills them in turn
};

} // namespace irix
