#pragma once

#include <stddef.h>

#include "core/system/vector.h"

struct __VN_Grafport;
struct __VN_Model;
struct VN_Camera;
struct VN_GrafList;
struct VN_Metaball;
struct VN_MetaSystem;

// Converts 3D lines into 2D output without a window. There are matrices, a camera and a viewport like in the drawing
// layer. Lines are clipped and passed to functions of the caller, which write a file, a page or a cache.
//
// There is one drawing at a time: vn_softginit, a viewport, vn_softsetcam, lines or whole scenes, vn_softgexit.
//
// Matrices are for row vectors; each transformation is applied before those given earlier. Near maps to z = +1 and far
// to -1, the other way round than in the drawing layer. Angles are in radians.

using VN_SoftStartFunc = int (*)();                // 0 = could not start
using VN_SoftPenFunc = void (*)(float x, float y); // like vn_linMove and vn_linDraw
using VN_SoftFunc = void (*)();

// Sets the output functions, each of which may be null, and the identity matrix. Returns the result of `start`, 1
// without it.
int vn_softginit(VN_SoftStartFunc start = nullptr, VN_SoftFunc clear = nullptr, VN_SoftPenFunc move = nullptr,
                 VN_SoftPenFunc draw = nullptr, VN_SoftFunc exit = nullptr);
void vn_softgexit(); // calls exit; the settings are kept until the next start
void softclear();    // calls clear

// Sets the rectangle of the output that the view fills.
void vn_softfviewport(float left, float right, float bottom, float top);
void vn_softviewport(int left, int right, int bottom, int top);

// Sets the projection and viewing matrix of a camera. The view may be null; it matters only for pictures behind the
// scene.
void vn_softsetcam(__VN_Grafport *view, VN_Camera *camera);

// These replace the current matrix.
void vn_softortho(float left, float right, float bottom, float top, float zNear, float zFar);
// zNear and zFar are those of the drawing layer
void softwindow(float left, float right, float bottom, float top, float zNear, float zFar);
void vn_softperspective(__VN_Grafport *view, VN_Camera *camera);

void VN_softpushmatrix();
void VN_softpopmatrix();                          // keeps the first matrix
void VN_softmultmatrix(const float matrix[4][4]); // current = matrix x current
void vn_softtranslate(float x, float y, float z);
void vn_softrotate(float angle, char axis); // 'x', 'y' or 'z'; other characters are ignored
void vn_softlookat(float ex, float ey, float ez, float rx, float ry, float rz, float twist);
void vn_softgetmatrix(float matrix[4][4]);
void vn_softxfpt(float point[4]); // transforms x, y, z, w by the current matrix, in place

void VN_softmove(float x, float y, float z); // the next line starts here, even if this is outside the view
void VN_softdraw(float x, float y, float z); // clips the line to the view

// For many lines between the same points: vn_softpoints transforms each point once, by the current matrix. Points are
// `stride` bytes apart; vn_softline ignores lines with an invalid index.
void vn_softpoints(const VN_Vector *points, int count, size_t stride);
void vn_softline(int from, int to);

void vn_softrefresh(VN_GrafList *list); // draws all visible nodes as wireframe
void vn_softdrawmodel(__VN_Model *model);
void VN_softMetaballDraw(VN_Metaball *ball);
void VN_softMetaSystemDraw(VN_MetaSystem *system);
