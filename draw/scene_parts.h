#pragma once

#include <cmath>
#include <functional>

struct __VN_GrafNode;
struct __VN_Model;
struct light;
struct VN_Camera;
struct VN_ElemDict;
struct VN_GraphicProps;
struct VN_Vector;
struct wave_list_struct;

// The parts of drawing a scene. All functions draw into the current window with the world's matrix, and leave the
// matrix unchanged.

// Loads the camera's projection, shifted by (dx, dy) pixels, and makes it the camera of the drawing
void vn_cameraProject(VN_Camera *camera, VN_GraphicProps *props, float dx = 0, float dy = 0);

// Calls draw(model) with the model's own matrix loaded. For an instance it calls `draw` for each visible part of the
// master's hierarchy, moved to the instance
void vn_drawInPlace(__VN_Model *model, const std::function<void(__VN_Model *)> &draw);

// Draws the surface with its materials and textures, or with its matte value
void vn_modelDrawSurface(VN_ElemDict *dict, __VN_Model *model, VN_GraphicProps *props);

// Draws the model's lines, or its box, in the present colour. surfaces false: only models without a surface
void vn_modelDrawLines(__VN_Model *model, bool surfaces);
void vn_drawUnitCross(); // one unit to each side

// In the Matter module, draws the box that marks a selected surface in shaded views. Returns false if its lines mark it
bool vn_drawMarkingBox(__VN_Model *model);

// Fits the symbols of lights, cameras and nulls to the view of this camera. They are about a unit large, but smaller
// where they would fill the view, as in scenes of small models. Those of lamps and cameras grow where a unit would be a
// dot
void vn_fitSymbols(const VN_Camera &camera);

// Returns how far a symbol at this position may reach to each side: at most one unit. bone: the length of the bone
// that the symbol marks, and must not hide
float vn_symbolRoom(const VN_Vector &at, float bone = INFINITY);

// Draw lights, waves and cameras, with the cones and area outlines that the show flags ask for. The node says whether
// the object is selected; for a light it may be null
void vn_drawLight(light *source, const __VN_GrafNode *node, bool interest);
void vn_drawWave(wave_list_struct *wave);
void vn_drawCamera(VN_Camera *camera, const __VN_GrafNode &node); // or its interest, by the node's type
void vn_drawCameraVolume(VN_Camera *camera);                      // the volume that the camera sees

// Draw constraint glyphs in world space: of a chain's joint, and of a model's direction. Models without constraints
// have none
void vn_drawChainGlyph(__VN_Model *joint);
void vn_drawDirectionGlyph(__VN_Model *model);

// Draw the grid, on the world plane that the camera faces most directly, and the axes in the lower left corner
void vn_drawSceneGrid(const VN_GraphicProps &props);
void vn_drawSceneAxes(const VN_GraphicProps &props);
