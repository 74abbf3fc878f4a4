#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/geometry/bound.h"
#include "core/matter/camera.h"
#include "core/render/sample.h"
#include "core/system/vector.h"

struct VN_Bound;
struct VN_Camera;
struct VN_ChunkBuffer;
struct VN_ElemDict;
struct VN_FrameState;
struct VN_Pspoint;
struct VN_RGBAZO;
struct VN_RenderStats;
struct VN_TagImage;
struct VN_Vector;
struct __VN_Model;
struct glb_map;
struct light;
struct link;
struct slice;
struct tn;
struct tree;

// Filled once a render and once a frame; shadow maps save and restore it whole
struct VN_FrameState {
    VN_Camera camera;  // render camera
    void *grafData[2]; // passed through VN_image, unread
    light *lights;     // render list
    __VN_Model *root;  // the wrapper chain that the render sequence builds
    light *defaultLight;
    glb_map *maps;
    int32_t xMin, xMax, yMin, yMax;           // picture, pixels
    float winXMin, winXMax, winYMin, winYMax; // window in samples
    float yOffset;                            // .5 on fields
    float top, bottom;
    int32_t winTop, winBottom; // lines
    int32_t colMin, colMax, lineMin, lineMax;
    int32_t sColMin, sColMax, sLineMin, sLineMax; // what is seen, in pixels and samples
    float nearZ, farZ;                            // negative
    float viewMatrix[4][4]; // scene to camera; while a model is converted model to camera
    float normalMatrix[4][4], projMatrix[4][4], invView[4][4]; // last column of the first: 0 0 0 1
    slice **bins;                                              // by scanline
    slice **xBuckets;                                          // by column
    VN_Bound tracedBound, emptyBound;                          // empty = minima 100000, maxima -100000
    float screenBound[4]; // x min, x max, y min, y max of what is visible
    struct link *links;
    int32_t nbLinks;
    tree *bspRoot, *outside;
    int32_t column, row; // current sample
    VN_RGBAZO *scan;     // sample scanline
    VN_Vector gridOrigin;
    float gridStep[2];
    int32_t filterSize;         // 2 x sampling - 1
    float filter[9][11];        // Bartlett weights
    int32_t rowLength;          // accumulation row
    VN_RGBAZO clear;            // clear sample
    int32_t dofSize, dofRadius; // size n and radius r of the blur table
    int32_t dofQuarter;         // n / 4, the default radius
    float dofStep;              // its "focus scale" is camera.blurDepth, its switch camera.dofType
    VN_RGBAZO **dofRing;
    float ***dofKernels;                // r + 2 kernels of n x n
    int32_t line;                       // current output line
    uint8_t *outR, *outG, *outB, *outA; // output row
    uint8_t *fadeR, *fadeG, *fadeB, *fadeA;
    uint8_t *fbR, *fbG, *fbB;
    float *depthRow;
    VN_TagImage *tags;
};

extern VN_FrameState VN_database;

// counts
struct VN_RenderStats {
    int64_t visible, bins, samples, dofBytes, outputBytes, vertices, tcoords, triangles, slices, links, nodes,
        leaves, blurBytes, texels, fbBytes, shadowWords;
};
extern VN_RenderStats VN_stats;

extern VN_ChunkBuffer *VN_renChunk; // 200 slots of 5,000,000 bytes, allocated on demand
extern void (*VN_yBinSort)(tn *);
extern char VN_renMessage[1024];     // last message, empty at the start of a render
extern int32_t vn_renNoSpecAlpha;    // each render
extern int32_t vn_previewOptEnabled; // once at start
extern int32_t VN_inAlloc;           // 1 during a big allocation; nobody reads it
extern int32_t VN_reportFrequency;   // lines between reports, at least 1; nobody sets it: 10

int VN_initialize(VN_ElemDict *dict);  // set-up for one render; always 1
void VN_initTxtCnt(VN_ElemDict *dict); // this and the next two in this order, also without VN_initialize
void VN_propagate(VN_ElemDict *dict);  // lends materials and textures down the hierarchy until VN_renExit
void VN_setUvWrapFlags(VN_ElemDict *dict);

// gives back what was lent, in siblings and children; 1 also frees `renVrt`, `renTri`, `tcoord`
void VN_renExit(__VN_Model *chain, int freeCoords);
void VN_update(float time); // prepares the frame at that second
void vn_initViewport();     // extents of picture and samples
void vn_initFade();
void vn_initDof();   // after vn_initFade, before VN_camera
void VN_camera();    // matrices of the render camera; vn_fatal when it points nowhere
void VN_materials(); // render fields of all materials
void VN_processMaterials(VN_ElemDict *render);        // the same for a render dictionary
void VN_processTextures(VN_ElemDict *dict, int load); // texture windows; load 1 also reads the pictures
void vn_lights(); // render fields and depth maps of the lights; renders, so it saves VN_database

// transformations of expanded instances, before the next
void vn_traverseExpandedInstance(__VN_Model *root);

// geometry of root, its siblings and descendants into triangles, links, slices
void vn_traverse(__VN_Model *root);
void vn_setBounds(); // after it

// point, model to camera space; in may be out, here and below
void VN_rawToWorld(const VN_Vector *in, VN_Vector *out);
void VN_rawToWorldVect(const VN_Vector *in, VN_Vector *out); // normal, not unit

// camera space to picture; 0 0 nearer than the near plane
void VN_worldToPrsp1(const VN_Vector *point, VN_Pspoint *out);
void VN_worldToPrsp2(const VN_Vector *point, VN_Pspoint *out); // without that test

// shows both texts joined, throws out of the render: never returns; callers outside a render must
// catch it
void vn_fatal(const char *text1, const char *text2, int seconds);
int VN_abortion(); // 1 when the user asks to stop; 0 without a screen
