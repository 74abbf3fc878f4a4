#pragma once

#include "core/model/view.h"

// The settings of what a view shows in a window of its own

int VN_dialogDepthcue(__VN_Grafport *view);   // 1 changed
int vn_dialogGhostFrame(__VN_Grafport *view); // 1 changed

// Dialogs that are opened while it lives show all colours.
class vn_RgbDialogs
{
  public:
    vn_RgbDialogs() : active(VN_rgbActive), mode(VN_rgbmode) { VN_rgbActive = VN_rgbmode = 1; }
    ~vn_RgbDialogs()
    {
        VN_rgbActive = active;
        VN_rgbmode = mode;
    }
    vn_RgbDialogs(const vn_RgbDialogs &) = delete;

  private:
    int32_t active, mode;
};
