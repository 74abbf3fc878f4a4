#pragma once

#include <functional>

struct __VN_GrafNode;
struct __VN_Model;
struct light;
struct VN_Camera;
struct VN_ElemDict;
struct VN_GraphicProps;
struct wave_list_struct;

// What a scene's drawing is put together from. All of it draws into the current window, in the world's matrix, and
// leaves the matrix as it was.

// Loads what the camera sees, moved by parts of a pixel, and makes it the camera of the drawing
void vn_cameraProject(VN_Camera *camera, VN_GraphicProps *props, float dx = 0, float dy = 0);

// Draws a model in its place: draw gets it with its own matrix. For an instance it gets all that its master's hierarchy
// shows, moved to where the instance stands
void vn_drawInPlace(__VN_Model *model, const std::function<void(__VN_Model *)> &draw);

// The surface in its materials and textures, or in its matte value
void vn_modelDrawSurface(VN_ElemDict *dict, __VN_Model *model, VN_GraphicProps *props);

// Its lines, or its box, in the current colour. surfaces 0: only what has no surface
void vn_modelDrawLines(__VN_Model *model, int surfaces);
void vn_drawUnitCross();                         // one unit to each side

// What isn't a model, with what the show flags ask for: cones, outlines of areas. The node tells whether it is selected,
// and that of a light may be null
void vn_drawLight(light *source, const __VN_GrafNode *node, int interest);
void vn_drawWave(wave_list_struct *wave);
void vn_drawCamera(VN_Camera *camera, const __VN_GrafNode &node); // or its interest, as the node's type says
void vn_drawCameraVolume(VN_Camera *camera);                      // what it can see

// Constraints, in world space: on a joint of a chain, and on what a model looks at. Nothing where there are none
void vn_drawChainGlyph(__VN_Model *joint);
void vn_drawDirectionGlyph(__VN_Model *model);

// Lines that the camera looks at: whole steps on the plane that it shows best, and the axes in the lower left corner
void vn_drawSceneGrid(const VN_GraphicProps &props);
void vn_drawSceneAxes(const VN_GraphicProps &props);
