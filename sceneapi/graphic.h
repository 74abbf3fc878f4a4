#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct QLN_Elem;
struct QLN_Scene;
struct VN_GraphicProps;

int QLN_gpropsAlloc(VN_GraphicProps **props);                   // no void *
int QLN_gpropsDispose(VN_GraphicProps **props);                 // nulls *props
int QLN_gpropsReset(VN_GraphicProps *props);                    // defaults, stopFct null
int QLN_gpropsSetDisplayMode(VN_GraphicProps *props, int mode); // 0 wire, 1 shaded, 2 textured, 3
int QLN_gpropsSetAntialias(VN_GraphicProps *props, int on);
int QLN_gpropsSetAntialiasLevel(VN_GraphicProps *props, int level);
int QLN_gpropsSetShowIcon(VN_GraphicProps *props, int on);
int QLN_gpropsSetShowGmatte(VN_GraphicProps *props, int on);
int QLN_gpropsSetTextureModel(VN_GraphicProps *props, int selected); // 1 only on selected models

// in glbVar, so for all that share it; as the next
int QLN_gpropsSetTextureBlending(VN_GraphicProps *props, int type);
int QLN_gpropsSetSurfacePrecision(VN_GraphicProps *props, int precision);
int QLN_grStateInit(const QLN_Scene *scene, VN_GraphicProps *props);
int QLN_grStateReset(const QLN_Scene *scene, VN_GraphicProps *props);
int QLN_grClear(VN_GraphicProps *props);
int QLN_grGetDrawingMethod(int *method); // 0 IRIS GL, 1 OpenGL
int QLN_preprocessALL(const QLN_Scene *scene, VN_GraphicProps *props);

// camera null: projection as it is
int QLN_sceneDraw(const QLN_Scene *scene, const QLN_Elem *camera, VN_GraphicProps *props);

// project 1: that of the active camera
int QLN_sceneDrawDirect(const QLN_Scene *scene, int project, VN_GraphicProps *props);
int QLN_modelTouch(const QLN_Elem *el); // drops its triangles
