#pragma once

#include <stdint.h>
#include <string>

struct VN_Picture;

// Shows pictures in the middle of the screen, one after the other. The last one stays until the user presses a button.
class vn_ScreenPicture
{
  public:
    vn_ScreenPicture() = default;
    ~vn_ScreenPicture();
    vn_ScreenPicture(const vn_ScreenPicture &) = delete;

    // Shows the picture as renders do. Pictures larger than the display are reduced, and a note tells the user.
    void show(const VN_Picture &picture, int frame = -1);
    static bool isPressed(); // a button of the mouse or the tablet

  private:
    void draw(const VN_Picture &picture, int frame);

    bool isOpen = false;
    std::string remark; // for the last picture
    int32_t formerMode = 0;
};

// Show picture files this way. pixelRatio 1: scales pictures whose pixels aren't square.
void vn_fileShow(const char *path, int pixelRatio);
// path: the first picture. endFrame: if it is lower than the number of that picture, shows the sequence to its end.
void vn_sequenceShow(const char *path, int endFrame, int pixelRatio);
