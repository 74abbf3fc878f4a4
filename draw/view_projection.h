#pragma once

struct __VN_Grafport;
struct VN_Frect;
struct VN_Vector;

void VN_setGrafport(__VN_Grafport *view);                  // both nest
void vn_softSetGrafport(__VN_Grafport *view);              // as lines, into the present window
void VN_unsetGrafport();                                   // of either

// Its parts
void VN_setView(__VN_Grafport *view, int x1, int x2, int y1, int y2, int setViewport);
void VN_setProjectionMatrix(__VN_Grafport *view);               // multiplies a pick region set before
void VN_computePersProj(__VN_Grafport *view, VN_Frect *window); // at the near plane
void VN_prepareViewport(__VN_Grafport *view);                   // does nothing

void vn_matrixViewport(__VN_Grafport *view, int x1, int x2, int y1,
                       int y2); // writes the camera's screenMatrix

// 0 in front of or behind what the camera sees, x and y are -10; truncates toward 0
int VN_pointProjection(const VN_Vector *point, const float matrix[4][4], int *x, int *y);
