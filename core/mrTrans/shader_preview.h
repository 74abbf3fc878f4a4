#pragma once

#include <atomic>
#include <stdint.h>

#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/system/thread.h"

enum VN_ShdbNodeKind : int32_t;
struct VN_CustomDialog;
struct VN_CustomShaderPreviewArgs;
struct VN_ElemDict;
struct VN_PictureRGBA;
struct VN_ProcData;
struct VN_Vector;
struct VN_pView;
struct __VN_Elem;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Texture3D;
struct __VN_UDF;
struct _shdb_node;
struct vn_PreviewLight;
struct vn_PreviewPicture;
struct vn_ShdbRender;
struct vn_shdbThreadParms;

// The shader ball: a small scene that the external ray tracer's library renders again and again while the parameters of
// a shader are changed in its dialog.

// overwritten before each event
struct VN_CustomShaderPreviewArgs {
    __VN_Material material; // its name is the ball's material in the text
    __VN_LclMap texture2D;
    __VN_Texture3D texture3D;
    // pictures in memory ; nobody fills it. The statement prints the picture's address: all 64 bits
    vn_PreviewPicture *pictures;
};
extern VN_CustomShaderPreviewArgs VN_customPreviewArgs;

struct vn_PreviewPicture {
    VN_PictureRGBA *picture;
    vn_PreviewPicture *next;
};

// defaults by vn_shdbInitScene, then the previewer text
struct VN_pView {
    int32_t imageFd;                        // = -1; write end of the image pipe
    float focal, shutter, aperture, aspect; // = 50, 0, 35, 1
    int32_t minSamples, maxSamples;         // = -2, -1
    int32_t xres, yres;                     // = 128, 128
    int32_t shadows;                        // = 1
    int32_t windowX, windowY;               // = 300, 300
    int32_t frameCounter, verbose;
    float ballZ, ballSize; // = -12, 3.2
    int32_t plane;
    float planeZ, planeWidth, planeHeight; // = -20, -1, -1
    const char *planeMaterial;             // "_mtl_1"
    int32_t checker;
    float ambient[4], diffuse[4], specular[4]; // = .1 .1 .1 0; .6 .6 .6 0; .7 .7 .7 0
    float reflect, shiny, transp;              // = 0, 50, 0
    float square1[4], square2[4], line[4];     // = .4 .4 .4 0; .4 0 .4 0; 0 .4 0 0
    float size1, size2;                        // = .1, .2
    float checkerDiffuse[4];                   // = .5 .5 .5 0
    int32_t cut;
    int32_t cutMode; // = 2; 0 Z, 1 distance, 2 point
    float cutZ, cutDist;
    VN_Vector cutNormal, cutPoint; // = 1 1 1; .5 .5 -12
    vn_PreviewLight *lights;       // one global default light
};

struct vn_PreviewLight {
    const char *name; // "_shaderball_light_1"
    VN_Vector origin; // = 20 0 5
    float color[4];   // = 1 1 1 0
    int32_t shadow;   // = 1
    vn_PreviewLight *next;
};

// one for the display thread, one for the translation, both global, zeroed before use
struct vn_shdbThreadParms {
    int32_t status; // tracer status
    int32_t thread;
    VN_ProcData procData;
    int32_t fd;   // = -1; image pipe's read end, or scene pipe's write end
    int32_t mode; // 1 whole scene, 2 update
    std::atomic<int32_t> stop;
    int32_t catchFaults;

    // not owned
    __VN_UDF *instance;
    VN_pView *view;
    VN_ElemDict *previewDict;
    __VN_Elem *ball;

    int32_t window; // = -1
    int32_t windowX, windowY, width, height;
    uint8_t *receive; // one record's pixels
    uint32_t *image;  // width x height, row 0 at the bottom
    int32_t lastRow;
};

// of the render thread
struct vn_ShdbRender {
    int32_t sceneFd;            // read end of the scene pipe
    void (*start)(int sceneFd); // the library's
};

// previewer text as a tree, freed by vn_shdbFreeAllNodes
struct _shdb_node {
    int32_t kind;
    union {
        float f;
        int32_t i;
    } value[4];
    _shdb_node *nextAttribute, *nextSection;
};

// shared by the preview's threads
extern std::atomic<int32_t> vn_bRenderActive, vn_bCanInterrupt, vn_bHaveData;
// 1 to 6 sections, the rest attributes
enum VN_ShdbNodeKind : int32_t {
    VN_SHDB_SPHERE = 1,
    VN_SHDB_PLANE,
    VN_SHDB_CUTPLANE,
    VN_SHDB_LIGHT,
    VN_SHDB_WINDOW,
    VN_SHDB_RENDER,
    VN_SHDB_POS,
    VN_SHDB_SIZE,
    VN_SHDB_ZPOS,
    VN_SHDB_NORMAL,
    VN_SHDB_POINT,
    VN_SHDB_DIST,
    VN_SHDB_COLOR,
    VN_SHDB_SHADOW,
    VN_SHDB_MATERIAL,
    VN_SHDB_TRANSP,
    VN_SHDB_AMBIENT,
    VN_SHDB_DIFFUSE,
    VN_SHDB_SPECULAR,
    VN_SHDB_SHINY,
    VN_SHDB_REFLECT,
    VN_SHDB_CHECKER = 23,
    VN_SHDB_LINE,
    VN_SHDB_SQUARE1,
    VN_SHDB_SQUARE2,
    VN_SHDB_SIZE_SQUARE1,
    VN_SHDB_SIZE_SQUARE2,
    VN_SHDB_MIN_SAMPLES,
    VN_SHDB_MAX_SAMPLES,
    VN_SHDB_FRAMECOUNTER,
    VN_SHDB_VERBOSE
};

// sets the shader-ball preview up, renders nothing yet
void VN_shdbInitialize(VN_CustomDialog *dialog, __VN_UDF *instance);
void VN_shdbCtrlParmsChanged(__VN_UDF *instance); // starts it, or restarts the render
int VN_shdbUIActive();                            // 1 while it runs
int VN_shdbUINeedRefresh();                       // draws new pixels; 1 when there were any
void VN_shdbUIDoPopup();                          // raises its window
void VN_shdbTerminate();                          // ends it; harmless when off
