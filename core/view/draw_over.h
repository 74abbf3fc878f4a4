#pragma once

#include <stdint.h>

#include "core/picture/picture.h"

struct VN_Frect;
struct VN_Picture;
struct VN_PictureBuf;
struct VN_PictureRGBA;
struct VN_PictureSlot;
struct VN_RotoSettings;
struct __VN_Grafport;

// Rotoscopy: pictures of a sequence behind the drawing of a view, to match the scene with them.

struct VN_PictureBuf {
    int32_t count; // at least 1
    int32_t current;
    VN_PictureSlot *slots; // owned
};

// the picture behind a view
struct VN_RotoSettings {
    char *dovName;                      // path without ".pic" and number, owned (DO_DRAW_OVER)
    int32_t dovSequence;                // 1 numbered sequence
    int32_t dovFirst, dovLast, dovStep; // = 1, 100, 1; picture numbers; step at least 1
    int32_t dovShown;               // = -1; number now shown, -1 none; lowering it loads the picture again
    int32_t dovStart;               // = 1; scene frame of the first picture
    int32_t dovOffsetX, dovOffsetY; // lower left corner in the view's window
    float dovScale;                 // = 1; 1 / n
    float dovPanX, dovPanY;         // picture pixels
    int32_t dovFit;                 // 0 fits the view, 1 larger, 2 larger than the view area
    VN_PictureBuf dovFull;          // 5 slots
    VN_PictureBuf dovReduced;       // 10 slots
    int32_t dovRatio;               // = 1; correct by the pixel ratio; item 24 of dialog 1900
};

struct VN_PictureSlot {
    int32_t number;         // = -1; empty
    VN_PictureRGBA picture; // with pixels of its own
};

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
