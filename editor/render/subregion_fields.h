#pragma once

struct __VN_Dialog;

// The part of the picture that is rendered, as dialogs show it beside the margins of VN_defaultControl: where it begins and
// ends, in pixels and in percent of the picture

struct vn_SubregionItems {
    struct Ends {
        int left, bottom, right, top;
    } pixels, percents;
};

void vn_subregionFieldsShow(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height);

// What was typed into the margins, and into the other fields. checkOrder 1 exchanges reversed values
void vn_subregionPctFieldsUpdate(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height,
                                 int checkOrder);
void vn_subregionPixFieldsUpdate(__VN_Dialog *dialog, const vn_SubregionItems &items, int width, int height);

// An item of the first kind
bool vn_isSubregionPixels(const vn_SubregionItems &items, int item);
