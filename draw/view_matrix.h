#pragma once

#include "core/system/vector.h"

// For effects: no program here calls these functions.
//
// They compute the matrices of the drawing layer's projection and viewing calls. Angles are in TENTHS of a degree
// unless the name says Deg. A projection whose extent or opening is below 1e-6 gives the identity.

void vn_matrixGlTranslate(float x, float y, float z, float out[4][4]);
void vn_matrixGlScale(float x, float y, float z, float out[4][4]);
void vn_matrixGlRot(float angle, char axis, float out[4][4]); // 'x', 'y' or 'z'; other axes: identity
void vn_matrixGlRotDeg(float degrees, char axis, float out[4][4]);

void VN_matrixGlOrtho2(float left, float right, float bottom, float top, float out[4][4]);
void VN_matrixGlOrtho(float left, float right, float bottom, float top, float zNear, float zFar,
                      float out[4][4]);
void vn_matrixGlWindow(float left, float right, float bottom, float top, float zNear, float zFar,
                       float out[4][4]);
void VN_matrixGlPerspective(float fovy, float aspect, float zNear, float zFar, float out[4][4]);

void VN_matrixGlPolarview(float distance, float azimuth, float incidence, float twist, float out[4][4]);
void VN_matrixGlLookat(float ex, float ey, float ez, float rx, float ry, float rz, float twist,
                       float out[4][4]);

// The view of one eye, which stands `offset` aside. The views of both eyes meet at the distance `convergence`; 0: they
// stay parallel. VN_stereoPerspective sets the projection of the current window.
void VN_stereoPerspective(float fovy, float aspect, float zNear, float zFar, float convergence, float offset);
void VN_matrixStereoPerspective(float fovy, float aspect, float zNear, float zFar, float convergence,
                                float offset, float out[4][4]);

// Converts between a viewport (x1, x2, y1, y2) with its range of z, and the range -1 .. 1.
void VN_viewportToNormalized(float x, float y, float z, const float viewport[4], float zMin, float zMax,
                             VN_Vector *out);
void VN_viewportToNormalized2D(float x, float y, const float viewport[4], float *outX, float *outY);
void VN_normalizedToViewport(const VN_Vector *in, const float viewport[4], float zMin, float zMax, float *x,
                             float *y, float *z);
void VN_normalizedToViewport2D(float inX, float inY, const float viewport[4], float *x, float *y);
