#pragma once

#include <functional>

#include "editor/paint/session.h"

// The tools that paint in the picture view. Each works while its button is held, and is one step to undo.

// ---- Colour

// The tools draw with the palette's foreground for the left button, its background for the middle one; false: the button
// stands for none. After a stroke: back to the foreground
bool vn_paintCurColSet(int button);

// The palette or the picture in its colours is another, also after undo: the views follow. Dragged: it goes on
void vn_paintNotifyForegroundChanged(bool isDragged);

uint32_t vn_paintFilterColorPick(uint32_t current, uint32_t picked); // of the channels that may change
uint32_t vn_paintChanged(uint32_t pixel, uint32_t painted);          // the same in the clip's mode
void vn_paintPickColor2D(int button);
void vn_paintPickColor3D(int button);
void vn_paintPickVertexColor(int button);

void vn_paintSetMode(vn_PaintMode mode); // asks what it needs to know
void vn_paintToRGBA();                   // from colour indexes, which go; it looks the same
void vn_paintEffects();
bool vn_paintDitherChoice(); // asks the user

// In the colours of a palette; false: the user stopped it
bool vn_paintReduce(const vn_PaintPicture &picture, const vn_Palette &palette, bool dithers,
                    vn_IndexedPicture *reduced);

// ---- Painting, in the open step of the clip's history: see history.h

// The pixels that tools may change: the selection, or the whole picture
vn_PaintArea vn_paintAllowed();

// Blends the drawing colour into a pixel that is allowed, as far as the stroke hasn't covered it. It keeps what was there.
// coverage: 0 to 1
void vn_paintPlotPixel(int x, int y, float coverage);

// Without the first point, unless it is asked for
void vn_paintLineWalk(int x0, int y0, int x1, int y1, bool withFirst,
                      const std::function<void(int, int)> &visit);

// One dab of the brush at a pixel of the picture. False: it changed nothing
using vn_PaintDab = bool (*)(int x, int y);
bool vn_paintPenDab(int x, int y);
bool vn_paintLuminanceDab(int x, int y);
bool vn_paintSprayDab(int x, int y);
bool vn_paintBlurDab(int x, int y);
bool vn_paintSmearDab(int x, int y);
void vn_paintStartSmear();                   // before its first dab
void vn_paintLuminanceWeights(bool darkens); // before its first dab

// ---- Strokes
void vn_paintPenStroke(); // luminance, too
void vn_paintSprayStroke();
void vn_paintBlurStroke();
void vn_paintSmearStroke();
void vn_paintTakeBrushSize(); // that was typed
void vn_paintBrushPreview();  // shows it, too

// ---- Shapes, fills, paste
void vn_paintLineTool();
void vn_paintEllipseTool();
void vn_paintRectangleTool();
void vn_paintSelectRectangle();
void vn_paintFillEllipse(int x, int y, int radiusX, int radiusY); // these three paint in an open step
void vn_paintOutlineEllipse(int x, int y, int radiusX, int radiusY);
void vn_paintOutlineRectangle(const vn_PaintArea &box);
void vn_paintFloodFill(int x, int y, bool toBackground); // no step of its own
void vn_paintFloodFillTool(bool toBackground);
void vn_paintLineFillTool(bool isRow, bool toBackground);
void vn_paintPasteTool(int button);

// ---- The whole picture or the selection
void vn_paintRotateCommand(bool counterClockwise);
void vn_paintMirrorCommand(bool leftRight);
void vn_paintOffsetHalfCommand();
