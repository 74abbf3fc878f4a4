#pragma once

#include "draw/view_projection.h"

struct __VN_Grafport;
struct VN_Picture;
struct VN_PictureBuf;
struct VN_PictureRGBA;

void VN_initRotoscopy(__VN_Grafport *view); // defaults of rotoSettings
int VN_dialogDrawOver(__VN_Grafport *view); // the user chooses the picture; 1 changed and valid

// 1 can be opened, header filled; header may be null; loads nothing
int VN_dovPictValid(__VN_Grafport *view, VN_Picture *header);
int VN_dovPictSetPos(__VN_Grafport *view);     // scale and fit; 0 no valid picture
void VN_dovPictureOffset(__VN_Grafport *view); // offset from pan and zoom
void VN_dovOffsetReset(__VN_Grafport *view);   // offset without pan
void VN_dovSetViewport(__VN_Grafport *view);   // viewport and aspect follow the picture
void VN_dovViewReset(__VN_Grafport *view);     // undoes zoom and pan, redraws

// the current frame's picture; 0: only if another is shown
void VN_overDrawDisplay(__VN_Grafport *view, int force);
int vn_dovDoubleBuffers(__VN_Grafport *view, int on); // 1 switched: redraw with force

// a reduced copy into the current slot
void VN_dovPictScale(VN_PictureBuf *buffer, VN_PictureRGBA *picture, float scale);

// 101 zooms out, others in
void VN_dovCrop(__VN_Grafport *view, int x1, int x2, int y1, int y2, int button);

// orthographic camera follows the picture
void VN_dovSetCamOrtho(__VN_Grafport *view, int unused1, int unused2);

// saved for front, top, right; else unchanged: set it before
void VN_dovGetDefaultFovCam(__VN_Grafport *view, float *fov);
void VN_doSaveCamPos(__VN_Grafport *view); // copy of the camera, by view type and pan-zoom switch

// -1 to 1 across rect
void vn_viewportToNormalized2D(float x, float y, VN_Frect rect, float *nx, float *ny);
