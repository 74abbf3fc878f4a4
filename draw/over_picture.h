#pragma once

#include "core/model/view.h"

// Whether the view's display type shows the scene over a picture, as lines or shaded.
inline bool vn_isOverPicture(const __VN_Grafport &view)
{
    return view.displayType == VN_DISPLAY_ROTO_W || view.displayType == VN_DISPLAY_ROTO_SH;
}
