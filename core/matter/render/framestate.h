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
struct vn_FiledSpans;
struct VN_TagImage;
struct vn_TriangleRun;

// While the shutter is open, the samples of a picture are taken at several moments: at each of them every `step`th one both
// ways, from a column and a row of the grid on.
struct vn_Moment {
    int32_t number = 0, count = 1;
    int32_t step = 1, column = 0, row = 0;
    int32_t around = 0;  // pixels that are looked at beyond the borders of a part
    int32_t divided = 1; // with adaptive sampling: parts of a pixel each way, on whose corners samples lie
};

// The frame being rendered. Filled once a render (VN_initialize) and once a frame (VN_update); a shadow map is a small
// render of its own, which saves it and puts it back whole. While samples are taken nobody writes it.
//
// Samples form a grid over the picture, VN_ren.sampling of them a pixel each way, with row 0 below. With adaptive
// sampling that is 1, and samples lie on the corners of pixels. With depth of field the picture is rendered with a
// margin, which spans and screen positions include, and samples don't. At one moment of several, the samples that are taken
// then are a grid of their own, and count as pixels.
struct VN_FrameState {

    // What is rendered
    VN_Camera camera;
    light *lights;    // a chain; without lights in the scene the default one
    __VN_Model *root; // a chain of wrappers (render_scene.h)
    light *defaultLight;
    glb_map *maps;       // pictures of the textures
    bool isForShadowMap; // a light looks, before the camera does
    vn_Moment moment;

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

    // Eye rays go through (gridOrigin.x + column x gridStep[0], gridOrigin.y + row x gridStep[1], gridOrigin.z), at each moment
    // by column and row of the whole grid
    VN_Vector gridOrigin;
    float gridStep[2];
    int32_t filterSize;  // 2 x sampling - 1
    float filter[9][11]; // Bartlett weights
    VN_RGBAZO clear;     // clear sample

    // In samples of the sharp picture, also at one moment of several
    int32_t dofSize;      // the largest blur covers: 2 x dofRadius + 1
    int32_t dofRadius;    // of the largest blur
    int32_t dofQuarter;   // dofSize / 4; nobody reads it
    int32_t dofApart = 1; // from one that is taken to the next
    float dofStep;        // what makes the blur a sample wider, in units of VN_RGBAZO::o

    // Output
    int32_t line;                       // current output line; the samplers set it, VN_Output counts it down
    uint8_t *outR, *outG, *outB, *outA; // output row
    uint8_t *fadeR, *fadeG, *fadeB, *fadeA;
    float *depthRow;
    VN_TagImage *tags;

    // How much further spans and screen positions lie than samples
    int margin() const { return camera.dofType ? std::max(dofRadius / dofApart, 1) : 0; }
};

extern VN_FrameState VN_database;

// counts
struct VN_RenderStats {
    int64_t visible, bins, samples, dofBytes, outputBytes, vertices, tcoords, triangles, slices, links, nodes,
        leaves, texels, fbBytes, shadowWords;
};
extern VN_RenderStats VN_stats;

extern VN_ChunkBuffer *VN_renChunk;  // all that lives as long as a frame, or a render
extern int32_t vn_renNoSpecAlpha;    // each render
extern int32_t vn_previewOptEnabled; // once at start
extern int32_t VN_inAlloc;           // 1 during a big allocation; nobody reads it
extern int32_t VN_reportFrequency;   // lines between reports, at least 1; nobody sets it: 10

void vn_makeRenderArena();  // VN_renChunk, unless it is there
void vn_emptyRenderArena(); // drops all that lies in it
void vn_initViewport();     // extents of picture and samples

// What of the picture is rendered, in pixels: all of it, or the sub-region of VN_ren. Fields have half the lines
struct vn_PictureArea {
    int left, low, width, height;
    int right() const { return left + width - 1; }
    int high() const { return low + height - 1; }
};
vn_PictureArea vn_renderedArea();

// Without the lines that are there already, and with so many pixels around them as the picture has
vn_PictureArea vn_areaAround(int margin);

// The same; at one moment of several: the samples that are taken then
vn_PictureArea vn_sampledArea();
int vn_samplesAPixel(); // each way
