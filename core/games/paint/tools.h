#pragma once

#include <utility>

#include "core/games/paint/session.h"

// The tools that paint in the picture view. Each works while its button is held, and is one step to undo.

// ---- Colour
bool vn_paintCurColSet(int button); // the one that the button stands for; false: it stands for none
void vn_paintNotifyForegroundChanged(bool isDragged);                // the palette's foreground
uint32_t vn_paintFilterColorPick(uint32_t current, uint32_t picked); // of the channels that may change
void vn_paintPickColor2D(int button);
void vn_paintPickColor3D(int button);
void vn_paintPickVertexColor(int button);
void vn_paintSetMode(vn_PaintMode mode); // asks what it needs to know
void vn_paintToRGBA();                   // from colour indexes, which go
void vn_paintEffects();

// Blends the drawing colour into a pixel, as far as the stroke hasn't covered it. coverage: 0 to 1
void vn_paintPlotPixel(int x, int y, float coverage);

// The pixels that tools may change: the selection, or the whole picture
vn_PaintArea vn_paintAllowed();

// ---- Strokes
void vn_paintPenStroke(); // luminance, too
void vn_paintSprayStroke();
void vn_paintBlurStroke();
void vn_paintSmearStroke();
void vn_paintBrushPreview();

// One dab at a pixel of the picture, for strokes in the 3D view. False: it changed nothing
using vn_PaintDab = bool (*)(int x, int y);
bool vn_paintPenDab(int x, int y);
bool vn_paintLuminanceDab(int x, int y);
bool vn_paintSprayDab(int x, int y);
bool vn_paintBlurDab(int x, int y);
void vn_paintLuminanceWeights(bool darkens);

// ---- Shapes, fills, paste
void vn_paintLineTool();
void vn_paintEllipseTool();
void vn_paintRectangleTool();
void vn_paintSelectRectangle();
void vn_paintFloodFill(int x, int y, bool toBackground); // no step of its own
void vn_paintFloodFillTool(bool toBackground);
void vn_paintLineFillTool(bool isRow, bool toBackground);
void vn_paintPasteTool(int button);

// ---- The whole picture or the selection
void vn_paintRotateCommand(bool counterClockwise);
void vn_paintMirrorCommand(bool leftRight);
void vn_paintOffsetHalfCommand();
