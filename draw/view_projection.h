#pragma once

struct __VN_Grafport;
struct VN_Vector;

// What a view's camera sees becomes the projection of the window that is drawn into.

// Both nest: VN_unsetGrafport ends either
void VN_setGrafport(__VN_Grafport *view);
void vn_softSetGrafport(__VN_Grafport *view); // as lines, into the present window
void VN_unsetGrafport();

// ---- Its parts

struct VN_Frect {
    float left, right, bottom, top;
};

void VN_prepareViewport(__VN_Grafport *view); // does nothing
void VN_setView(__VN_Grafport *view, int x1, int x2, int y1, int y2, int setViewport);
void VN_computePersProj(__VN_Grafport *view, VN_Frect *window); // at the near plane
void VN_setProjectionMatrix(__VN_Grafport *view);               // multiplies a pick region set before
void vn_matrixViewport(__VN_Grafport *view, int x1, int x2, int y1, int y2); // the camera's screenMatrix

// ---- From the world to the screen, by a screenMatrix

// 0 in front of or behind what the camera sees, x and y are -10; truncates toward 0
int VN_pointProjection(const VN_Vector *point, const float matrix[4][4], int *x, int *y);
