#pragma once

#include <utility>

#include "core/system/vector.h"
#include "editor/paint/session.h"

// The picture view of the paint dialog: the current clip's picture, enlarged, with what lies over it. All places are on the
// screen, as the pointer has them, or pixels of the picture, from its lower left corner.

struct vn_PaintView {
    int zoom = 1;           // 1 to 32 screen pixels for one of the picture
    int panX = 0, panY = 0; // the picture's pixel in the lower left corner, perhaps outside the picture
};
extern vn_PaintView vn_paintView;
VN_Irect vn_paintViewArea(); // empty without a dialog

std::pair<int, int> vn_paintToPicture(int x, int y); // from the screen; perhaps outside
std::pair<int, int> vn_paintToScreen(int x, int y);  // the lower left corner of a pixel

void vn_paintViewNewPicture(); // another one or of another size: grid, selection and view follow
void vn_paintViewFit();        // shows the whole picture
void vn_paintViewRedraw();
void vn_paintViewRedrawRect(const vn_PaintArea &area); // of the picture: what it covers alone
void vn_paintZoomAt(int zoom, int x, int y);           // what is at this place of the screen stays there
void vn_paintZoomTool(int button);

// ---- A drag

std::pair<int, int> vn_paintPixel(); // below the pointer, perhaps outside; shows its place

// The same by the grid, where that is asked for, and inside the picture then
std::pair<int, int> vn_paintSnapPointer();
void vn_paintShowPosition();

// ---- What lies over the picture

// From one of the last two until the first one, calls of the drawing layer go over the picture and stay in its view, in
// screen coordinates. Inverted: drawn once more, a figure is gone. They don't nest
enum vn_PaintDrawing { VN_PAINT_DRAW_PICTURE, VN_PAINT_DRAW_INVERTED, VN_PAINT_DRAW_OVERLAY };
void vn_paintDrawMode(vn_PaintDrawing mode);
void vn_paintClearPlanes(vn_PaintDrawing mode);

void vn_paintOverlaysRedraw(); // selection, crop box, grid, centre, handles: all anew

// These switch the mode for themselves, and a second time remove what they drew
void vn_paintSelectionBox();
void vn_paintRubberBox(const vn_PaintArea &area); // as wide as a pixel of the picture
void vn_paintRubberPixel(int x, int y);

// ---- The grid
bool vn_paintSnaps();   // as it is set, or turned round by a held key
void vn_paintGridFit(); // after another picture, spacing or origin
void vn_paintGridShow();
void vn_paintGridHide();
