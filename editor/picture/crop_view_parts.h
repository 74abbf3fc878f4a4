#pragma once

struct __VN_Dialog;
struct VN_CropView;
struct VN_Irect;

// What the crop dialog asks of the crop view.

void vn_cropPlace(VN_CropView *view, VN_Irect screen); // elsewhere in its window; what it shows is made anew
void vn_cropSee(VN_CropView *view,
                VN_Irect part); // in view mode ACTUAL: the part of the picture that is seen
void vn_cropShowNumbers(const VN_CropView &view, __VN_Dialog *dialog, bool isCropDialog);
bool vn_cropMoveBox(VN_CropView *view); // the user drags it as a whole; false: the pointer isn't on it
