#pragma once

#include <stdint.h>

#include "core/geometry/bound.h"
#include "core/matter/camera.h"
#include "core/render/sample.h"

struct __VN_Model;
struct glb_map;
struct light;
struct tree;
struct vn_BoxTree;
struct VN_ChunkBuffer;
struct VN_ElemDict;
struct vn_FiledSpans;
struct VN_Pspoint;
struct VN_TagImage;
struct vn_TriangleRun;

// The frame being rendered. Filled once a render (VN_initialize) and once a frame (VN_update); a shadow map is a small
// render of its own, which saves it and puts it back whole. While samples are taken nobody writes it.
//
// Samples form a grid over the picture, VN_ren.sampling of them a pixel each way, with row 0 below. With adaptive
// sampling that is 1, and samples lie on the corners of pixels. With depth of field the picture is rendered with a
// margin, which spans and screen positions include, and samples don't.
struct VN_FrameState {

    // What is rendered
    VN_Camera camera;
    light *lights;    // a chain; without lights in the scene the default one
    __VN_Model *root; // a chain of wrappers (render_scene.h)
    light *defaultLight;
    glb_map *maps; // pictures of the textures

    // Where the picture lies
    int32_t xMin, xMax, yMin, yMax; // all of it, pixels
    // What is rendered, in samples; vn_initDof raises the maxima by dofSize
    float winXMin, winXMax, winYMin, winYMax;
    // What differs from the background, in pixels; only that is sampled
    int32_t colMin, colMax, lineMin, lineMax;

    // Camera space: the eye at the origin, looking down negative z
    float nearZ, farZ;      // negative
    float viewMatrix[4][4]; // scene to camera; while a model is converted model to camera
    float normalMatrix[4][4], projMatrix[4][4], invView[4][4]; // last column of the first: 0 0 0 1

    // Geometry
    vn_FiledSpans *spans;   // triangles by scanline (ray/scanlines.h): set up after vn_initDof
    float screenBound[4];   // x min, x max, y min, y max of what is visible
    vn_TriangleRun *traced; // triangles for traced rays

    // Where rays find them: vn_fileTracedTriangles makes both, VN_update clears them first
    const vn_BoxTree *boxes;
    tree *bspRoot;
    tree *outside;
    VN_Bound tracedBound, emptyBound; // of the cells; empty = minima 100000, maxima -100000

    // Eye rays go through (gridOrigin.x + column x gridStep[0], gridOrigin.y + row x gridStep[1], gridOrigin.z)
    VN_Vector gridOrigin;
    float gridStep[2];
    int32_t filterSize;  // 2 x sampling - 1
    float filter[9][11]; // Bartlett weights
    VN_RGBAZO clear;     // clear sample
    int32_t dofSize;     // samples that the largest blur covers: 2 x dofRadius + 1
    int32_t dofRadius;   // of the largest blur
    int32_t dofQuarter;  // radius of the background's blur
    float dofStep;       // what makes the blur a sample wider, in units of VN_RGBAZO::o

    // Output
    int32_t line;                       // current output line; the samplers set it, VN_Output counts it down
    uint8_t *outR, *outG, *outB, *outA; // output row
    uint8_t *fadeR, *fadeG, *fadeB, *fadeA;
    float *depthRow;
    VN_TagImage *tags;

    // How much further spans and screen positions lie than samples
    int margin() const { return camera.dofType ? dofRadius : 0; }
};

extern VN_FrameState VN_database;

// counts
struct VN_RenderStats {
    int64_t visible, bins, samples, dofBytes, outputBytes, vertices, tcoords, triangles, slices, links, nodes,
        leaves, blurBytes, texels, fbBytes, shadowWords;
};
extern VN_RenderStats VN_stats;

extern VN_ChunkBuffer *VN_renChunk;  // all that lives as long as a frame, or a render
extern int32_t vn_renNoSpecAlpha;    // each render
extern int32_t vn_previewOptEnabled; // once at start
extern int32_t VN_inAlloc;           // 1 during a big allocation; nobody reads it
extern int32_t VN_reportFrequency;   // lines between reports, at least 1; nobody sets it: 10

void vn_makeRenderArena();            // VN_renChunk, unless it is there
void vn_emptyRenderArena();           // drops all that lies in it
int VN_initialize(VN_ElemDict *dict); // set-up for one render; always 1

// Needed in this order, also without VN_initialize
void VN_initTxtCnt(VN_ElemDict *dict);
void VN_propagate(VN_ElemDict *dict); // lends materials and textures down the hierarchy until VN_renExit
void VN_setUvWrapFlags(VN_ElemDict *dict);

// gives back what was lent, in siblings and children; 1 also frees `renVrt`, `renTri`, `tcoord` that no later frame
// could keep
void VN_renExit(__VN_Model *chain, int freeCoords);
void VN_update(float time); // prepares the frame at that second
void vn_initViewport();     // extents of picture and samples
void vn_initFade();         // the background, and what distant samples fade into
void vn_initDof();          // after vn_initFade, before VN_camera
void VN_camera();           // matrices of the render camera; vn_fatal when it points nowhere
void VN_materials();        // render fields of all materials
void VN_processMaterials(VN_ElemDict *render);        // render fields of those of a render dictionary
void VN_processTextures(VN_ElemDict *dict, int load); // texture windows; load 1 also reads the pictures
void vn_lights(); // render fields and depth maps of the lights; renders, so it saves VN_database

// transformations of expanded instances, before the next
void vn_traverseExpandedInstance(__VN_Model *root);

// geometry of root, its siblings and descendants into triangles, links, spans
void vn_traverse(__VN_Model *root);

// after it. With depth of field the blur spreads what is visible by dofRadius to all sides
void vn_setBounds();

// Points from the scene into camera space, through viewMatrix, or from a model while it is converted. The result may
// take the place of the argument
void VN_rawToWorld(const VN_Vector *in, VN_Vector *out);
void VN_rawToWorldVect(const VN_Vector *in, VN_Vector *out); // normals, through normalMatrix; not unit
void vn_worldToRaw(const VN_Vector *in, VN_Vector *out);     // directions, back into the scene

// camera space to column and row of a sample; 0 0 nearer than the near plane
void VN_worldToPrsp1(const VN_Vector *point, VN_Pspoint *out);
void VN_worldToPrsp2(const VN_Vector *point, VN_Pspoint *out); // without that test

// Camera space into a light's: depth from one of its matrices, column and row of its shadow map from the other. out must
// be another vector
void vn_cameraToLight(const VN_Vector *point, const float depth[4][4], const float projection[4][4],
                      VN_Vector *out);
