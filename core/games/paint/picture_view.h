#pragma once

#include <utility>

#include "core/games/paint/session.h"

struct VN_Irect;

// The picture view of the paint dialog: the current clip's picture, enlarged, with what lies over it.

struct vn_PaintView {
    int x0, y0, x1, y1;     // in the dialog's window
    int zoom = 1;           // 1 to 32 screen pixels for one of the picture
    int panX = 0, panY = 0; // the picture's pixel in the lower left corner, perhaps outside the picture
};
extern vn_PaintView vn_paintView;

std::pair<int, int> vn_paintToPicture(int x, int y); // from the screen; perhaps outside
std::pair<int, int> vn_paintToScreen(int x, int y);  // the lower left corner of a pixel

void vn_paintViewFit(); // shows the whole picture
void vn_paintViewRedraw();
void vn_paintViewRedrawRect(const vn_PaintArea &area);
void vn_paintZoomAt(int zoom, int x, int y); // what is at this place of the screen stays there
void vn_paintZoomTool(int button);

// ---- The pointer
std::pair<int, int>
vn_paintSnapPointer(); // the pixel below it, by the grid if that is asked for; shows its place
void vn_paintShowPosition();

// ---- What lies over the picture
enum vn_PaintDrawing { VN_PAINT_DRAW_PICTURE, VN_PAINT_DRAW_INVERTED, VN_PAINT_DRAW_OVERLAY };
void vn_paintDrawMode(vn_PaintDrawing mode); // inverted: in the pop-up planes, a second time removes it
void vn_paintClearPlanes(vn_PaintDrawing mode);
void vn_paintOverlaysRedraw(); // selection, crop box, grid, centre, handles
void vn_paintGridFit();
void vn_paintGridShow();
void vn_paintGridHide();
void vn_paintSelectionBox();
void vn_paintRubberBox(const vn_PaintArea &area); // as wide as a pixel of the picture
void vn_paintRubberPixel(int x, int y);
void vn_paintDrawFastColorPickWidget(const VN_Irect &area, int x, int y);
