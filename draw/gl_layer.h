#pragma once

#include "core/system/vector.h"

struct __VN_Model;
struct VN_ElemDict;
struct VN_GraphicProps;

// What drawing a scene needs of the drawing layer. Constants, packed colours and workarounds of the layer stay behind
// these functions. All of them act on the current window of the calling thread.

// ---- The state of a scene ----

// Defines lights, materials and textures: all of them, or only those that are marked. Returns 0, or the answer of the
// definition that stopped (VN_DrawAnswer)
int VN_glStateInit(VN_ElemDict *dict, VN_GraphicProps *props);
int VN_glStateInitLowLevel(VN_ElemDict *dict, VN_GraphicProps *props);
void VN_resetGL(VN_ElemDict *dict, VN_GraphicProps *props); // marks all definitions, switches lighting off

void VN_glMmodeMviewing();  // call before any scene drawing
void VN_glDefineLighting(); // defines lighting model 1 from VN_defaultControl
void VN_glLighting(int on);

// ---- Clearing and buffers ----

void VN_glClear(VN_GraphicProps *props); // to fog, wire background or clearColor; with shading also the depth
// Does nothing: props->clearColor is used
void VN_glClearColor(float red, float green, float blue, float alpha);
void VN_zbuffers(int on);
int VN_glGetZbuffers();

// The average of n passes: load the first pass, add the others, then return the sum with n.
void VN_glClearAccum();
void VN_glAccumLoad(float value, int unused = 0);
void VN_glAccum(float value, int unused = 0);
void VN_glAccumReturn(float value, int n);

// ---- Views ----

void VN_glViewport(int x, int y, int width, int height); // takes origin and size, unlike viewport()
void VN_pushViewport();
void VN_popViewport();
void VN_glGetCurrentMatrix(float matrix[4][4]);

// ---- Line styles, fog and text ----

void VN_glColor4fv(const float colour[4]);
void VN_glLineStipple(int unused, int pattern, int on);
void VN_fogEnable();
void VN_fogDisable();
void VN_fogLinear(float start, float end, VN_RGBA colour); // alpha unused
void VN_txtEnvEnable();                                    // generates texture coordinates of a sphere map
void VN_txtEnvDisable();
void VN_glPrintString(const char *text, const float colour[3], int x, int y); // 0 to 1000 across the window

// ---- Geometry matte: draw the matte objects between enable and disable, then the scene, then treat the area outside
// the matte objects ----

int VN_glEnableGMatte(VN_GraphicProps *props); // 0: this window can't draw mattes
void VN_glDisableGMatte(VN_GraphicProps *props);
// Transparent, tinted red if the matte is shown; or white
void VN_glSetOutOfGMatteToFgnd(VN_GraphicProps *props);

// ---- The recorded drawing of a model, in its VN_Tmesh ----

void VN_glMakeDispList(__VN_Model *model); // records until VN_glCloseDispList, unless a recording exists
void VN_glCloseDispList(__VN_Model *model);
void VN_glCallDispList(__VN_Model *model);
void VN_glDeleteDispList(__VN_Model *model);

// Which drawing layer this is: VN_glIsGL returns 1, VN_glIsOpenGL returns 0.
int VN_glIsGL();
int VN_glIsOpenGL();
