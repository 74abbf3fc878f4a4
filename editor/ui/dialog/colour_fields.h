#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct VN_RGBA;

struct vn_ColourFields {
    int labels[3], values[3], model, swatch; // items, from 1
    int alpha = 0;                           // 0: the colours have no alpha
};

// A `refresh` function of the three items is called only once, after all of them are set.
void vn_colourFieldsSet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, const VN_RGBA &colour);

// Without an alpha field, alpha is 0
VN_RGBA vn_colourFieldsGet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model);

// Stores the colour into a record. Without an alpha field, the record's alpha stays. If the user hasn't typed another
// colour, the record stays as exact as it was, though the fields show fewer digits
void vn_colourFieldsTake(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, VN_RGBA *colour);

// Shows the model in the labels and on the button. vn_colourFieldsNext switches to the next model
void vn_colourFieldsName(__VN_Dialog *dialog, const vn_ColourFields &fields, int model);
void vn_colourFieldsNext(__VN_Dialog *dialog, const vn_ColourFields &fields, int32_t *model);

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
