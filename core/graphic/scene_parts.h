#pragma once

#include <functional>

struct VN_Camera;
struct VN_ElemDict;
struct VN_GraphicProps;
struct __VN_Model;

// What a scene's drawing is put together from. All of it draws into the current window, in the world's matrix, and
// leaves the matrix as it was.

// Loads what the camera sees, moved by parts of a pixel, and makes it the camera of the drawing
void vn_cameraProject(VN_Camera *camera, VN_GraphicProps *props, float dx = 0, float dy = 0);

// Draws a model in its place: draw gets it with its own matrix. For an instance it gets all that its master's hierarchy
// shows, moved to where the instance stands
void vn_drawInPlace(__VN_Model *model, const std::function<void(__VN_Model *)> &draw);

// The surface in its materials and textures, or in its matte value
void vn_modelDrawSurface(VN_ElemDict *dict, __VN_Model *model, VN_GraphicProps *props);
int vn_modelHasSurface(const __VN_Model *model);

// Its lines, in the current colour. surfaces 0: only what has no surface
void vn_modelDrawLines(__VN_Model *model, int surfaces);
void vn_drawUnitCross(); // one unit to each side

// Lines that the camera looks at: whole steps on the plane that it shows best, and the axes in the lower left corner
void vn_drawSceneGrid(const VN_GraphicProps &props);
void vn_drawSceneAxes(const VN_GraphicProps &props);
