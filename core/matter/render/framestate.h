#pragma once

#include <stdint.h>

#include <algorithm>

#include "core/geometry/bound.h"
#include "core/matter/camera.h"
#include "core/picture/sample_colour.h"

struct __VN_Model;
struct glb_map;
struct light;
struct tree;
struct vn_BoxTree;
struct VN_ChunkBuffer;
struct vn_BinnedSpans;
struct VN_TagImage;
struct vn_TriangleRun;

// While the shutter is open, the samples of a picture are taken at several moments: each moment takes every `step`th
// sample in both directions, starting from its own column and row of the grid.
struct vn_Moment {
    int32_t number = 0, count = 1;
    int32_t step = 1, column = 0, row = 0;
    int32_t around = 0;     // margin in pixels that is sampled beyond the borders of a part of the picture
    int32_t pixelParts = 1; // with adaptive sampling: parts of a pixel's side; samples lie on their corners
};

// The frame being rendered. VN_initialize fills it once a render, VN_update once a frame. The record doesn't change
// while samples are taken. A shadow map is a small render of its own, which saves the whole record and restores it.
//
// Samples form a grid over the picture, with VN_ren.sampling samples a pixel in each direction and row 0 at the bottom.
// With adaptive sampling that number is 1, and samples lie on the corners of pixels. With depth of field the picture is
// rendered with a margin, which spans and screen positions include, but samples don't. If samples are taken at several
// moments, those of one moment form a grid of their own, and count as its pixels.
struct VN_FrameState {

    // The rendered scene
    VN_Camera camera;
    light *lights;    // a chain; in a scene without lights, the default light
    __VN_Model *root; // a chain of wrappers (render_scene.h)
    light *defaultLight;
    glb_map *maps;       // pictures of the textures
    bool isForShadowMap; // true while the shadow map of a light is rendered, before the picture
    vn_Moment moment;

    // The position of the picture
    int32_t xMin, xMax, yMin, yMax; // the whole picture, pixels
    // The rendered part, in samples; vn_initDof raises the maxima by dofSize
    float winXMin, winXMax, winYMin, winYMax;
    // The part of the picture that differs from the background, in pixels; only that part is sampled
    int32_t colMin, colMax, lineMin, lineMax;

    // Camera space: the eye is at the origin and looks along negative z
    float nearZ, farZ;      // negative
    float viewMatrix[4][4]; // scene to camera; while a model is converted, model to camera
    float normalMatrix[4][4], projMatrix[4][4], invView[4][4]; // the last column of normalMatrix is 0 0 0 1

    // Geometry
    vn_BinnedSpans *spans;  // triangles by scanline (ray/scanlines.h), made after vn_initDof
    float screenBound[4];   // x min, x max, y min, y max of visible triangles
    vn_TriangleRun *traced; // triangles that traced rays can hit

    // Acceleration structures for rays: vn_binTracedTriangles makes both, VN_update clears them first
    const vn_BoxTree *boxes;
    tree *bspRoot;
    tree *outside;
    VN_Bound tracedBound, emptyBound; // of the cells; empty = minima 100000, maxima -100000

    // Eye rays go through (gridOrigin.x + column x gridStep[0], gridOrigin.y + row x gridStep[1], gridOrigin.z). Column
    // and row count in the whole grid, also when samples are taken at several moments
    VN_Vector gridOrigin;
    float gridStep[2];
    int32_t filterSize;  // 2 x sampling - 1
    float filter[9][11]; // Bartlett weights
    VN_RGBAZO clear;     // the sample of an empty background

    // In samples of the sharp picture, also when samples are taken at several moments
    int32_t dofSize;      // width of the largest blur: 2 x dofRadius + 1
    int32_t dofRadius;    // radius of the largest blur
    int32_t dofQuarter;   // dofSize / 4; unread
    int32_t dofApart = 1; // distance between samples of the same moment
    float dofStep;        // difference in VN_RGBAZO::o that widens the blur by a sample

    // Output
    int32_t line;                       // current output line; set by the samplers, counted down by VN_Output
    uint8_t *outR, *outG, *outB, *outA; // output row
    uint8_t *fadeR, *fadeG, *fadeB, *fadeA;
    float *depthRow;
    VN_TagImage *tags;

    // The margin of spans and screen positions around the samples
    int margin() const { return camera.dofType ? std::max(dofRadius / dofApart, 1) : 0; }
};

extern VN_FrameState VN_database; // the frame being rendered

// Counts for the statistics
struct VN_RenderStats {
    int64_t visible, bins, samples, dofBytes, outputBytes, vertices, tcoords, triangles, slices, links, nodes,
        leaves, texels, fbBytes, shadowWords;
};
extern VN_RenderStats VN_stats;

extern VN_ChunkBuffer *VN_renChunk; // memory that is freed after a frame or a render
extern int32_t vn_renNoSpecAlpha;   // set for each render: whether VN_REN_NO_SPEC_ALPHA is in the environment
extern int32_t vn_previewOptEnabled; // read at start
extern int32_t VN_inAlloc;           // 1 during a large allocation; unread
extern int32_t VN_reportFrequency;   // lines between reports; always 10

void vn_makeRenderArena();  // allocates VN_renChunk if there is none
void vn_emptyRenderArena(); // frees all allocations in VN_renChunk
void vn_initViewport();     // computes the extents of picture and samples

// The rendered part of the picture, in pixels: all of it, or the sub-region of VN_ren. Fields have half the lines
struct vn_PictureArea {
    int left, low, width, height;
    int right() const { return left + width - 1; }
    int high() const { return low + height - 1; }
};
vn_PictureArea vn_renderedArea();

// The part that is still to be rendered (a resumed render already has its upper lines), with up to `margin` pixels
// around it, as far as the picture reaches
vn_PictureArea vn_areaAround(int margin);

// vn_areaAround with the margin of the current moment. If samples are taken at several moments, the area counts in the
// samples of this one
vn_PictureArea vn_sampledArea();
int vn_samplesAPixel(); // in each direction
