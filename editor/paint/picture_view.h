#pragma once

#include <utility>

#include "core/system/vector.h"
#include "editor/paint/session.h"

// The picture view of the paint dialog: the current clip's picture, enlarged, with overlays. Positions are those of the
// pointer on the screen, or pixels of the picture counted from its lower left corner.

struct vn_PaintView {
    int zoom = 1;           // screen pixels for each pixel of the picture, 1 to 32
    int panX = 0, panY = 0; // pixel in the lower left corner; can be outside the picture
};
extern vn_PaintView vn_paintView;
VN_Irect vn_paintViewArea(); // empty without a dialog

std::pair<int, int> vn_paintToPicture(int x, int y); // can be outside the picture
std::pair<int, int> vn_paintToScreen(int x, int y);  // of the pixel's lower left corner

void vn_paintViewNewPicture(); // after the picture or its size has changed: updates grid, selection and view
void vn_paintViewFit();        // shows the whole picture
void vn_paintViewRedraw();
void vn_paintViewRedrawRect(const vn_PaintArea &area); // redraws only this part of the picture
void vn_paintZoomAt(int zoom, int x, int y);           // keeps the point at this screen position in place
void vn_paintZoomTool(int button);

// ---- The pointer

std::pair<int, int> vn_paintPixelAtPointer(); // below the pointer, perhaps outside; displays the position

// Returns the same or, if snapping is on, the nearest grid point inside the picture.
std::pair<int, int> vn_paintSnapPointer();
void vn_paintShowPosition();

// ---- Overlays

// After a call with INVERTED or OVERLAY, the drawing layer draws over the picture, clipped to its view and in screen
// coordinates, until a call with PICTURE. A shape that is drawn inverted twice disappears. Calls can't be nested.
enum vn_PaintDrawing { VN_PAINT_DRAW_PICTURE, VN_PAINT_DRAW_INVERTED, VN_PAINT_DRAW_OVERLAY };
void vn_paintDrawMode(vn_PaintDrawing mode);
void vn_paintClearPlanes(vn_PaintDrawing mode);

void vn_paintOverlaysRedraw(); // selection, crop box, grid, centre and handles

// These switch the drawing mode themselves. A second call removes the shape.
void vn_paintSelectionBox();
void vn_paintRubberBox(const vn_PaintArea &area); // its lines are a picture pixel wide
void vn_paintRubberPixel(int x, int y);

// ---- The grid
bool vn_paintSnaps();   // the setting, inverted while a key is held
void vn_paintGridFit(); // after a change of picture, spacing or origin
void vn_paintGridShow();
void vn_paintGridHide();
