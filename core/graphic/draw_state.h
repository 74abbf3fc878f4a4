#pragma once

#include <stdint.h>

#include "core/graphic/gl_layer.h"

enum VN_GeomType : int32_t;
struct VN_Camera;
struct VN_ElemDict;
struct VN_GraphicProps;
struct VN_Tmesh;
struct VN_Vector;
struct __VN_Elem;
struct __VN_Model;
struct light;

// Valid only during one drawing or picking pass, on the thread that draws:

// VN_DisplayType of the view being drawn; VN_setGrafport. 0, 2, 3 colour index with masks, 4, 5
// RGB, 1, 6 no overlays
extern int32_t VN_currentDisplayType;
extern VN_Camera *vn_drawingcam; // compared to tell whether a redraw is due
extern int32_t VN_pickingMode;   // write

extern int32_t VN_elementIsSelected; // of a shaded scene; VN_sceneDraw writes it

// VN_modelGlist for all shown models; 0 when shading is off
int VN_preprocessALL(VN_ElemDict *dict, VN_GraphicProps *props);

// Brings what is shown of a surface up to date (display_record.h); 0, 23 null model, 97 stopped
int VN_modelGlist(__VN_Model *model, VN_GraphicProps *props);

// Render triangles of one of its shapes. precision above 0 replaces that of patches and NURBS surfaces. 0, 9 null model
int VN_makeTriangles(__VN_Model *model, VN_GeomType geom, int shape, int precision);
void VN_mdlRemoveTmesh(__VN_Model *model); // frees the display record
void VN_cleanUpTriangle(int onlySelected); // frees triangles of the current scene's models
void VN_cleanUpGlist(int onlySelected);    // frees only their display records
int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props); // answers as in gprops.h

// camera null: the active one; 99 none
int VN_sceneDrawAntialias(VN_ElemDict *dict, VN_Camera *camera, VN_GraphicProps *props);
int VN_elemDraw(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int setCamera, int recurse,
                VN_GraphicProps *props);

// The element of a chapter that is seen nearest in a rectangle of the current window, corners included, as its camera (null:
// the active one) sees the scene; null: none
__VN_Elem *VN_elemPick(VN_ElemDict *dict, __VN_Elem *camera, int chapter, VN_GraphicProps *props, int left,
                       int right, int bottom, int top);
void VN_performanceDraw(const char *label);         // drawing speed over the scene; label may be null
void VN_lightDrawWire(light *source, int interest); // interest 1: a spot light's interest instead
void VN_setWirePass(int on);                        // scenes are shown without surfaces while on

// In the current matrix
void VN_drawCenter(); // axis marker at the current origin
void VN_drawPolyCenter();
void VN_drawNullObj(int withCentre);
void VN_drawBox(const VN_Vector *min, const VN_Vector *max);

void vn_clearAll();      // object planes of the current GL window
void VN_clearSelect();   // its selection planes
void VN_myclearSelect(); // selection planes of all active wire views

// frees `renVrt`, `renTri`, `tcoord`, `tmesh`; recurse 1 = children too
void VN_removeTriangle(__VN_Model *model, int recurse);
