#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct __VN_LclMap;
struct VN_CropView;
struct VN_Irect;

// The picture of a texture in an area of a dialog, with the box to which it is cropped. The user drags the box, or types its
// numbers.

VN_CropView *vn_cropViewMake(VN_Irect screen);
void vn_cropPlace(VN_CropView *view, VN_Irect screen); // elsewhere in its window; what it shows is made anew

// ---- What it shows

// 0 none, 1 shown or unchanged, 2 the stand-in
int vn_cropViewNewPicture(VN_CropView *view, const char *name, int force);
extern VN_Irect vn_imageDim; // bounds of the picture last loaded into any crop view

void vn_cropViewViewMode(VN_CropView *view, int mode, __VN_LclMap *texture); // draws nothing
void vn_cropSee(VN_CropView *view, VN_Irect part);                           // in view mode ACTUAL: the part that is seen
void vn_cropViewTileMode(VN_CropView *view, int mode);
void vn_cropViewTranspose(VN_CropView *view, int on);
void vn_cropViewChangeScale(VN_CropView *view, float sx, float sy); // only the signs count
void vn_cropViewDraw(VN_CropView *view, int handles);

// ---- The box

extern int32_t vn_cropColor;                  // colour index
void vn_cropViewResetCrop(VN_CropView *view); // whole picture
void vn_cropViewBoxOff(VN_CropView *view);    // it isn't seen any more

// The user drags it. *crop counts rows from the top; 0 without a picture
int vn_cropViewEventHandler(VN_CropView *view, VN_Irect *crop, __VN_Dialog *dialog, int inCropDialog);
bool vn_cropMoveBox(VN_CropView *view); // as a whole; false: the pointer isn't on it

// Box and texture take the numbers that stand in the dialog
void vn_bindCrop(VN_CropView *view, __VN_LclMap *texture, __VN_Dialog *dialog, int redraw, int inCropDialog);
void vn_cropShowNumbers(const VN_CropView &view, __VN_Dialog *dialog, bool isCropDialog);

void vn_cropDialog(VN_CropView *view, __VN_Dialog *dialog, __VN_LclMap *texture); // a large one, over that dialog
