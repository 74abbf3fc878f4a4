#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct VN_RGBA;
struct VN_StructColSliders;

// Texts of a dialog that hold a colour, by its components in the colour model that the user has chosen.
// The functions get this model as `model`, a vn_ColourModel.

struct vn_ColourFields {
    // Items, from 1. model: the button that shows the colour model
    int labels[3], values[3], model, swatch;
    int alpha = 0; // 0: the colours have no alpha
};

// Of the fields' `refresh` functions, only that of the third component is called, after all fields are set.
void vn_colourFieldsSet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, const VN_RGBA &colour);

// Without an alpha field, alpha is 0
VN_RGBA vn_colourFieldsGet(__VN_Dialog *dialog, const vn_ColourFields &fields, int model);

// Stores the colour into a record. Without an alpha field, the record's alpha stays. If the user hasn't typed another
// colour, the record stays as exact as it was, though the fields show fewer digits
void vn_colourFieldsTake(__VN_Dialog *dialog, const vn_ColourFields &fields, int model, VN_RGBA *colour);

// Shows the model in the labels and on the button. vn_colourFieldsNext switches to the next model
void vn_colourFieldsShowLabels(__VN_Dialog *dialog, const vn_ColourFields &fields, int model);
void vn_colourFieldsNext(__VN_Dialog *dialog, const vn_ColourFields &fields, int32_t *model);

VN_RGBA vn_colourOfSliders(const VN_StructColSliders *group); // as the texts of its sub-dialog say
