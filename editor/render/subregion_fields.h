#pragma once

struct __VN_Dialog;

// The sub-region of the picture to render, as dialogs show it: its edges in pixels and in percent of the picture.
// VN_defaultControl stores it as margins.

struct vn_SubregionItems {
    struct Ends {
        int left, bottom, right, top;
    } pixels, percents;
};

void vn_subregionFieldsShow(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height);

// Set the margins from the typed percentages or pixels, and update the other fields. checkOrder 1: exchanges reversed
// values.
void vn_subregionPctFieldsUpdate(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height,
                                 int checkOrder);
void vn_subregionPixFieldsUpdate(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height);

// Returns whether the item is one of the fields in pixels.
bool vn_isSubregionPixelField(const vn_SubregionItems &items, int item);
