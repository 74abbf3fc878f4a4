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

// display record of a model, owned by it (VN_modelGlist makes, VN_mdlRemoveTmesh frees)
struct VN_Tmesh {
    int32_t streamLength;
    float *stream;                       // owned, end mark counted
    int32_t curMatNumber, curMatTexture; // of the model's current material, -1 none
    int32_t matNumber, txtNumber;        // what it was built for
    int32_t glbTextures, lclTextures, lclOverGlobal, lclCurrentOnly; // settings at build time
    int32_t textureActive;
    int32_t glObject;           // = -1
    int32_t compile;            // = 1
    int32_t endMatId, endTxtId; // the compiled GL object and what it leaves bound
};

// Stream: -3, -7 or -4 (one colour, colours, normals) and the GL material; -5 and the GL texture if
// textured; for each strip its count of floats, then vertices: index of the display vertex (a
// uint32_t copied bit by bit),  if textured,  unless -3, x, y, z; -6 ends. GL numbers: default
// material 1, material i and texture t are i + 2, t + 2, video texture 1.

// VN_modelGlist for all shown models; 0 when shading is off
int VN_preprocessALL(VN_ElemDict *dict, VN_GraphicProps *props);

// builds missing triangles and strips; 0, 23 null model, 97 stopped
int VN_modelGlist(__VN_Model *model, VN_GraphicProps *props);

// 0, 9 null model; precision: patch_lod
int VN_makeTriangles(__VN_Model *model, VN_GeomType geom, int shape, int precision);
void VN_mdlRemoveTmesh(__VN_Model *model); // frees the VN_Tmesh and its GL object
void VN_cleanUpTriangle(int onlySelected); // frees triangles of the current scene's models
void VN_cleanUpGlist(int onlySelected);    // frees only their VN_Tmesh
int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props); // answers as in gprops.h

// camera null: the active one; 99 none
int VN_sceneDrawAntialias(VN_ElemDict *dict, VN_Camera *camera, VN_GraphicProps *props);
int VN_elemDraw(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int setCamera, int recurse,
                VN_GraphicProps *props);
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
