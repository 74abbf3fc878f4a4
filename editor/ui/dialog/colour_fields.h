#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct VN_RGBA;

struct vn_ColourFields {
    int labels[3], values[3], model, swatch; // items, from 1
    int alpha = 0;                           // 0: its colours have none
};

// Whoever follows the colour (refresh of the three items) hears of it once, when it is complete.
void vn_colourFieldsSet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, const VN_RGBA &colour);

// Alpha is 0 without a field of its own
VN_RGBA vn_colourFieldsGet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model);

// Into a record, which keeps an alpha that has no field and, unless somebody typed another colour, the digits that the fields
// don't show
void vn_colourFieldsTake(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, VN_RGBA *colour);

// The labels and the button say the model; the next one is taken and shown
void vn_colourFieldsName(__VN_Dialog *dialog, const vn_ColourFields &fields, int model);
void vn_colourFieldsNext(__VN_Dialog *dialog, const vn_ColourFields &fields, int32_t *model);

// The user chooses it from the palette
void vn_colourFieldsPick(__VN_Dialog *dialog, const vn_ColourFields &fields, int model);

// While it lives, dialogs open in RGB, in windows of their own, and shaded views are seen
class vn_InRgb
{
  public:
    vn_InRgb();
    vn_InRgb(const vn_InRgb &) = delete;
    ~vn_InRgb();

  private:
    const int32_t active, mode;
};

// Only in RGB: the pop-up planes have no colours to show it in
void vn_swatchDraw(__VN_Dialog *dialog, int item, const VN_RGBA &colour);
