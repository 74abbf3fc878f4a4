#pragma once

#include "core/system/vector.h"

struct __VN_Model;
struct VN_ElemDict;
struct VN_GraphicProps;

// What the scene's drawing asks of the drawing layer: its constants, packed colours and tricks stay here. All
// act on the current window of the calling thread.

// ---- The state of a scene ----

// Lights, materials and textures are defined anew, or only what is marked. 0 done, else the answer of the
// definition that stopped (97, 98)
int VN_glStateInit(VN_ElemDict *dict, VN_GraphicProps *props);
int VN_glStateInitLowLevel(VN_ElemDict *dict, VN_GraphicProps *props);
void VN_resetGL(VN_ElemDict *dict, VN_GraphicProps *props); // all to be defined anew, lighting off

void VN_glMmodeMviewing();  // before any scene drawing
void VN_glDefineLighting(); // lighting model 1 from VN_defaultControl
void VN_glLighting(int on);

// ---- Clearing and buffers ----

void VN_glClear(VN_GraphicProps *props); // to fog, wire background or clear colour; with shading also depth
void VN_glClearColor(float red, float green, float blue,
                     float alpha); // does nothing: props->clearColor holds
void VN_zbuffers(int on);
int VN_glGetZbuffers();

// The average of n passes: load the first, add the others, return with their number.
void VN_glClearAccum();
void VN_glAccumLoad(float value, int unused);
void VN_glAccum(float value, int unused);
void VN_glAccumReturn(float value, int n);

// ---- Views ----

void VN_glViewport(int x, int y, int width, int height); // origin and size, unlike viewport()
void VN_pushViewport();
void VN_popViewport();
void VN_glGetCurrentMatrix(float matrix[4][4]);

// ---- Looks ----

void VN_glColor4fv(const float colour[4]);
void VN_glLineStipple(int unused, int pattern, int on);
void VN_fogEnable();
void VN_fogDisable();
void VN_fogLinear(float start, float end, VN_RGBA colour); // alpha unused
void VN_txtEnvEnable();                                    // texture coordinates of a sphere map
void VN_txtEnvDisable();
void VN_glPrintString(const char *text, const float colour[3], int x, int y); // 0 to 1000 across the window

// ---- Geometry matte: matte objects are drawn between enable and disable, then the scene, then its outside
// is treated ----

int VN_glEnableGMatte(VN_GraphicProps *props); // 0: no matte can be drawn
void VN_glDisableGMatte(VN_GraphicProps *props);
void VN_glSetOutOfGMatteToFgnd(VN_GraphicProps *props); // transparent, tinted red when shown, or white

// ---- The recorded drawing of a model, in its VN_Tmesh ----

void VN_glMakeDispList(__VN_Model *model); // records until VN_glCloseDispList, unless there is one
void VN_glCloseDispList(__VN_Model *model);
void VN_glCallDispList(__VN_Model *model);
void VN_glDeleteDispList(__VN_Model *model);

// The drawing layer's kind: the first answers 1, the second 0.
int VN_glIsGL();
int VN_glIsOpenGL();
