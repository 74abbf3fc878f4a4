#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct __VN_LclMap;
struct VN_CropView;
struct VN_Irect;

// Shows the picture of a texture in an area of a dialog, with a box for its crop. The user drags the box or types its
// coordinates.

VN_CropView *vn_cropViewMake(VN_Irect screen);
void vn_cropViewFree(VN_CropView *view);
void vn_cropMoveTo(VN_CropView *view, VN_Irect screen); // moves it within its window, also to another size

// ---- The picture

// Returns 0 if there is no picture, 1 if it is shown or unchanged, 2 if a placeholder is shown.
int vn_cropViewNewPicture(VN_CropView *view, const char *name, int force);
extern VN_Irect vn_imageDim; // bounds of the picture last loaded into any crop view

void vn_cropViewViewMode(VN_CropView *view, int mode, __VN_LclMap *texture); // doesn't redraw
void vn_cropShowPart(VN_CropView *view, VN_Irect part); // the visible part, for mode ACTUAL
void vn_cropViewTileMode(VN_CropView *view, int mode);
void vn_cropViewTranspose(VN_CropView *view, int on);
void vn_cropViewChangeScale(VN_CropView *view, float sx, float sy); // only the signs count: < 0 mirrors
void vn_cropViewDraw(VN_CropView *view, int handles);

// ---- The crop box

extern int32_t vn_cropColor;                  // colour index
void vn_cropViewResetCrop(VN_CropView *view); // to the whole picture
void vn_cropViewBoxOff(VN_CropView *view);    // hides it

// Lets the user drag the box. *crop: the new crop, with rows counted from the top. Returns 0 if there is no picture.
int vn_cropViewEventHandler(VN_CropView *view, VN_Irect *crop, __VN_Dialog *dialog, int inCropDialog);
bool vn_cropMoveBox(VN_CropView *view); // drags the whole box; false: the pointer isn't on it

// Sets the box and the texture's crop from the numbers in the dialog.
void vn_bindCrop(VN_CropView *view, __VN_LclMap *texture, __VN_Dialog *dialog, int redraw = 0,
                 int inCropDialog = 0);
void vn_cropShowNumbers(const VN_CropView &view, __VN_Dialog *dialog, bool isCropDialog);

void vn_cropDialog(VN_CropView *view, __VN_Dialog *dialog, __VN_LclMap *texture); // a large one over `dialog`
