#pragma once

struct __VN_Grafport;
struct VN_Vector;

// Sets the projection of a view's camera in the window into which the view is drawn.

// Calls of VN_setGrafport and vn_softSetGrafport may be nested. VN_unsetGrafport ends the latest of them
void VN_setGrafport(__VN_Grafport *view);
void vn_softSetGrafport(__VN_Grafport *view); // for a wire view, drawn into the present window
void VN_unsetGrafport();

// ---- Steps of VN_setGrafport

struct VN_Frect {
    float left, right, bottom, top;
};

void VN_prepareViewport(__VN_Grafport *view); // does nothing
void VN_setView(__VN_Grafport *view, int x1, int x2, int y1, int y2, int setViewport);
void VN_computePersProj(__VN_Grafport *view, VN_Frect *window); // extent of the view volume at the near plane
void VN_setProjectionMatrix(__VN_Grafport *view);               // keeps a pick region that was set before
void vn_matrixViewport(__VN_Grafport *view, int x1, int x2, int y1, int y2); // computes camera->screenMatrix

// ---- From the world to the screen, by a camera's screenMatrix

// Returns 0 if the point lies before or behind the view volume; x and y are then -10. Rounds toward 0
int VN_pointProjection(const VN_Vector *point, const float matrix[4][4], int *x, int *y);
