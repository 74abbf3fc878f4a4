#pragma once

#include <X11/Intrinsic.h>
#include <stdint.h>

#include <vector>

// Shows a picture in a window, as large as possible. Pixels are 0xAABBGGRR, from the bottom row up.
class PictureView
{
  public:
    explicit PictureView(Widget parent);
    PictureView(const PictureView &) = delete;
    PictureView &operator=(const PictureView &) = delete;
    ~PictureView();

    void show(int width, int height, std::vector<uint32_t> pixels);
    void dim(); // darkens the picture until the next one is shown, as it is out of date

    const Widget area;

  private:
    void fit();
    void draw();

    int width = 0, height = 0;
    bool isDimmed = false;
    std::vector<uint32_t> pixels;
    XImage *fitted = nullptr; // from the top row down, in the colour format of the display
    GC context = nullptr;
};
