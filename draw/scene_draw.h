#pragma once

#include <stdint.h>
#include <unordered_set>

struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct light;
struct VN_Camera;
struct VN_ElemDict;
struct VN_GraphicProps;

// Draws a scene into the current window. Returns VN_DrawAnswer and the numbers beside it (gprops.h).

// Prepares the surfaces of all shown models; 0: shading is off
int VN_preprocessALL(VN_ElemDict *dict, VN_GraphicProps *props);

int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props);
extern int32_t VN_elementIsSelected; // of the model being drawn; written by VN_sceneDraw

// Draws the scene several times and shows the average. camera null: the active camera
int VN_sceneDrawAntialias(VN_ElemDict *dict, VN_Camera *camera, VN_GraphicProps *props);

// The same with only these models, for redrawing a part of a picture. onlyModels null: all models
using vn_ModelNodes = std::unordered_set<const __VN_GrafNode *>;
int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props, const vn_ModelNodes *onlyModels);
int VN_sceneDrawAntialias(VN_ElemDict *dict, VN_Camera *camera, VN_GraphicProps *props,
                          const vn_ModelNodes *onlyModels);

// ---- Parts of a scene

void VN_camPerspective(VN_Camera *camera, VN_GraphicProps *props); // loads projection and viewing
int VN_elemDraw(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int setCamera, int recurse,
                VN_GraphicProps *props);
void VN_modelDraw(__VN_Model *model, int withBrothers);
void VN_lightDrawWire(light *source, int interest); // interest 1: draws a spot light's interest instead
void VN_setWirePass(int on);                        // 1: draws scenes without surfaces until called with 0
void VN_performanceDraw(const char *label);         // shows the drawing speed; label may be null

// Returns the element of a chapter that `camera` sees nearest in a rectangle of the current window, corners included;
// null: there is none. camera null: the active camera
__VN_Elem *VN_elemPick(VN_ElemDict *dict, __VN_Elem *camera, int chapter, VN_GraphicProps *props, int left,
                       int right, int bottom, int top); // for effects: no program here calls it
