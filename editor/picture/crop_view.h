#pragma once

#include <stdint.h>

struct __VN_Dialog;
struct __VN_LclMap;
struct VN_CropView;
struct VN_Irect;

extern VN_Irect vn_imageDim; // bounds of the picture last loaded into any crop view
extern int32_t vn_cropColor; // colour index of the crop box
VN_CropView *vn_cropViewMake(VN_Irect screen);

// 0 none, 1 shown or unchanged, 2 the stand-in
int vn_cropViewNewPicture(VN_CropView *view, const char *name, int force);
void vn_cropViewResetCrop(VN_CropView *view);                       // whole picture
void vn_cropViewChangeScale(VN_CropView *view, float sx, float sy); // only the signs count
void vn_cropViewTranspose(VN_CropView *view, int on);
void vn_cropViewTileMode(VN_CropView *view, int mode);
void vn_cropViewViewMode(VN_CropView *view, int mode, __VN_LclMap *texture); // draws nothing
void vn_cropViewBoxOff(VN_CropView *view);
void vn_cropViewDraw(VN_CropView *view, int handles);

// crop rows from the TOP; 0 without a picture
int vn_cropViewEventHandler(VN_CropView *view, VN_Irect *crop, __VN_Dialog *dialog, int inCropDialog);

void vn_cropDialog(VN_CropView *view, __VN_Dialog *dialog, __VN_LclMap *texture);

void vn_bindCrop(VN_CropView *view, __VN_LclMap *texture, __VN_Dialog *dialog, int redraw, int inCropDialog);
