#pragma once

#include <stdint.h>

#include "core/dialog/colour_fields.h"

// Lets the user choose the colour from the palette
void vn_colourFieldsPick(__VN_Dialog *dialog, const vn_ColourFields &fields, int model);

// While it lives, dialogs are opened in RGB mode and in windows of their own, as if shaded views were shown
class vn_UseRgbMode
{
  public:
    vn_UseRgbMode();
    vn_UseRgbMode(const vn_UseRgbMode &) = delete;
    ~vn_UseRgbMode();

  private:
    const int32_t active, mode;
};

// Draws only in RGB mode, since the pop-up planes lack the colours
void vn_swatchDraw(__VN_Dialog *dialog, int item, const VN_RGBA &colour);
