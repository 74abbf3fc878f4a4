#pragma once

#include <stddef.h>

#include "core/system/vector.h"

struct __VN_Grafport;
struct __VN_Model;
struct VN_Camera;
struct VN_GrafList;
struct VN_Metaball;
struct VN_MetaSystem;

// 3D lines turned into 2D output without a window: matrices, a camera and a viewport as the drawing layer has
// them, and lines clipped and handed to the functions of the caller, who writes a file, a page or a cache.
//
// One drawing at a time: vn_softginit, a viewport, vn_softsetcam, lines or whole scenes, vn_softgexit.
//
// Matrices are for row vectors; each transformation acts before those given earlier. Near maps to z = +1 and
// far to -1, the other way round than in the drawing layer. Angles are in radians.

using VN_SoftStartFunc = int (*)();                // 0 = could not start
using VN_SoftPenFunc = void (*)(float x, float y); // vn_linMove, vn_linDraw fit
using VN_SoftFunc = void (*)();

// Each may be null; the matrix becomes the identity. The answer is start's, 1 without one.
int vn_softginit(VN_SoftStartFunc start, VN_SoftFunc clear, VN_SoftPenFunc move, VN_SoftPenFunc draw,
                 VN_SoftFunc exit);
void vn_softgexit(); // calls exit; all else stays until the next start
void softclear();    // calls clear

// The rectangle of the output that the view fills.
void vn_softfviewport(float left, float right, float bottom, float top);
void vn_softviewport(int left, int right, int bottom, int top);

// Projection and viewing of a camera. The view may be null; it counts for pictures behind the scene.
void vn_softsetcam(__VN_Grafport *view, VN_Camera *camera);

// These replace the matrix.
void vn_softortho(float left, float right, float bottom, float top, float zNear, float zFar);
void softwindow(float left, float right, float bottom, float top, float zNear,
                float zFar); // z as in the drawing layer
void vn_softperspective(__VN_Grafport *view, VN_Camera *camera);

void VN_softpushmatrix();
void VN_softpopmatrix();                          // the first one stays
void VN_softmultmatrix(const float matrix[4][4]); // current = matrix x current
void vn_softtranslate(float x, float y, float z);
void vn_softrotate(float angle, char axis); // 'x', 'y', 'z'; another changes nothing
void vn_softlookat(float ex, float ey, float ez, float rx, float ry, float rz, float twist);
void vn_softgetmatrix(float matrix[4][4]);
void vn_softxfpt(float point[4]); // x, y, z, w through the matrix, in place

void VN_softmove(float x, float y,
                 float z); // a point outside the view is where the next line starts all the same
void VN_softdraw(float x, float y, float z); // clipped

// For many lines between the same points: each point is transformed once, with the present matrix. Points lie
// `stride` bytes apart; a line from or to an index outside them is left out.
void vn_softpoints(const VN_Vector *points, int count, size_t stride);
void vn_softline(int from, int to);

void vn_softrefresh(VN_GrafList *list); // every shown node as wire
void vn_softdrawmodel(__VN_Model *model);
void VN_softMetaballDraw(VN_Metaball *ball);
void VN_softMetaSystemDraw(VN_MetaSystem *system);
