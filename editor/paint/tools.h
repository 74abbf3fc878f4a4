#pragma once

#include <functional>

#include "editor/paint/session.h"

// The tools that paint in the picture view. Each works while its button is held, and makes one undo step.

// ---- Colour

// Sets the drawing colour: the palette's foreground for the left button, its background for the middle one. Returns
// false for other buttons. After a stroke, set the foreground again.
bool vn_paintCurColSet(int button);

// Updates the views after the palette or the indexed picture has changed, also by undo. isDragged: the change isn't
// final yet.
void vn_paintNotifyForegroundChanged(bool isDragged);

uint32_t vn_paintFilterColorPick(uint32_t current, uint32_t picked); // changes only the enabled channels
uint32_t vn_paintReplaceChannels(uint32_t pixel,
                                 uint32_t painted); // the same, also limited by the clip's mode
void vn_paintPickColor2D(int button);
void vn_paintPickColor3D(int button);
void vn_paintPickVertexColor(int button);

void vn_paintSetMode(vn_PaintMode mode); // asks for settings if the mode needs them
void vn_paintToRGBA();                   // from colour indexes; the picture looks the same
void vn_paintApplyEffects();
bool vn_paintDitherChoice(); // asks the user

// Reduces a picture to the colours of a palette. Returns false if the user stops it.
bool vn_paintReduce(const vn_PaintPicture &picture, const vn_Palette &palette, bool dithers,
                    vn_IndexedPicture *reduced);

// ---- Painting, in the open step of the clip's history: see history.h

// Returns the pixels that tools may change: the selection, or the whole picture.
vn_PaintArea vn_paintAllowedArea();

// Blends the drawing colour into a pixel, as far as the current stroke hasn't covered it, and saves the pixel for undo.
// The pixel must be within vn_paintAllowedArea(). coverage: 0 to 1
void vn_paintPlotPixel(int x, int y, float coverage);

// Visits the pixels of a line. withFirst false: leaves out the first one.
void vn_paintLineWalk(int x0, int y0, int x1, int y1, bool withFirst,
                      const std::function<void(int, int)> &visit);

// Paints one dab of the brush at a pixel. Returns false if nothing has changed.
using vn_PaintDab = bool (*)(int x, int y);
bool vn_paintPenDab(int x, int y);
bool vn_paintLuminanceDab(int x, int y);
bool vn_paintSprayDab(int x, int y);
bool vn_paintBlurDab(int x, int y);
bool vn_paintSmearDab(int x, int y);
void vn_paintStartSmear();                   // call it before the first dab
void vn_paintLuminanceWeights(bool darkens); // call it before the first dab

// ---- Strokes
void vn_paintPenStroke(); // also for luminance
void vn_paintSprayStroke();
void vn_paintBlurStroke();
void vn_paintSmearStroke();
void vn_paintReadBrushSize(); // reads it from the dialog
void vn_paintBrushPreview();  // draws the brush in the dialog, at the typed size

// ---- Shapes, fills, paste
void vn_paintLineTool();
void vn_paintEllipseTool();
void vn_paintRectangleTool();
void vn_paintSelectRectangle();
void vn_paintFillEllipse(int x, int y, int radiusX, int radiusY); // these three paint in the open undo step
void vn_paintOutlineEllipse(int x, int y, int radiusX, int radiusY);
void vn_paintOutlineRectangle(const vn_PaintArea &box);
void vn_paintFloodFill(int x, int y, bool toBackground); // paints in the open undo step
void vn_paintFloodFillTool(bool toBackground);
void vn_paintLineFillTool(bool isRow, bool toBackground);
void vn_paintPasteTool(int button);

// ---- The whole picture, or the selection
void vn_paintRotateCommand(bool counterClockwise);
void vn_paintMirrorCommand(bool leftRight);
void vn_paintOffsetHalfCommand();
