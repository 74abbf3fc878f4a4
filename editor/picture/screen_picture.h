#pragma once

#include <stdint.h>
#include <string>

struct VN_Picture;

// Pictures in the middle of the whole screen, one after the other. The last one stays until the user presses a button
class vn_ScreenPicture
{
  public:
    vn_ScreenPicture() = default;
    ~vn_ScreenPicture();
    vn_ScreenPicture(const vn_ScreenPicture &) = delete;

    // As renders show it. One that is larger than the display is shown smaller, which the user is told
    void show(const VN_Picture &picture, int frame = -1);
    static bool isPressed(); // a button of the mouse, or the tablet's

  private:
    void draw(const VN_Picture &picture, int frame);

    bool isOpen = false;
    std::string remark; // for the last one
    int32_t formerMode = 0;
};

// Picture files there. pixelRatio 1: as wide as the display needs it
void vn_fileShow(const char *path, int pixelRatio);
void vn_sequenceShow(const char *path, int endFrame, int pixelRatio); // path: the first one of it; endFrame before it: to its end
