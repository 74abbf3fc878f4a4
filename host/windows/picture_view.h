#pragma once

#include <X11/Intrinsic.h>
#include <stdint.h>

#include <vector>

// A picture in a window, as large as it fits. Pixels are words 0xAABBGGRR, bottom line first.
class PictureView
{
  public:
    explicit PictureView(Widget parent);
    PictureView(const PictureView &) = delete;
    PictureView &operator=(const PictureView &) = delete;
    ~PictureView();

    void show(int width, int height, std::vector<uint32_t> pixels);
    void dim(); // until the next one: it isn't what the user asked for

    const Widget area;

  private:
    void fit();
    void draw();

    int width = 0, height = 0;
    bool isDimmed = false;
    std::vector<uint32_t> pixels;
    XImage *fitted = nullptr; // top line first, in the colours of the display
    GC context = nullptr;
};
