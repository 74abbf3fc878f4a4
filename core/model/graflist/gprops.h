#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_LclMap;
struct VN_Camera;
struct VN_GpropsGbl;
struct VN_TxtCacheEntry;

// What is drawn of each model
enum vn_DrawMode : int32_t {
    VN_DRAW_WIRE = 0x4,
    VN_DRAW_SHADED = 0x8,
    VN_DRAW_TEXTURED = 0x10,
    VN_DRAW_NORMALS = 0x20,
    VN_DRAW_MATTE = 0x80, // with VN_DRAW_SHADED
    VN_DRAW_BY_ELEMENT = 0x1000
};

// Settings for drawing a view. Each camera slot of each view has a record
struct VN_GraphicProps {
    int32_t icons; // overlays, grid and axis on
    int32_t antialias;
    int32_t showGmatte;
    // = VN_DRAW_WIRE; vn_DrawMode bits, computed anew for each drawing
    int32_t dispType;
    int32_t anti_lev; // = 1
    int32_t optimize; // what is left out while do_optimize is set: 0 nothing, 1 textures, 2 shading
    struct {
        int32_t active, selected, video;
    } texture; // = 0, 1, 0; selected: only on selected models
    struct {
        int32_t shade, matte;
    } material;          // = 1, 0
    int32_t stereo;      // 1 upper, 2 lower half of the screen
    float eyeSeparation; // = 0.5
    VN_Camera *camera;   // not owned
    int32_t headLight;
    // May be null; the editor's is VN_stopFunction. If its result isn't 0, a long drawing ends with VN_DRAW_STOPPED
    int (*stopFct)();
    VN_GpropsGbl *glbVar;      // = &VN_GPROPS; not owned
    int32_t useHiddenForMatte; // 1 when VN_OVERLOAD_HIDDEN is set
    int32_t inViewer;
    int32_t fog;
    float fogStart;             // = 20
    float fogEnd;               // = 100
    VN_RGBA fogColor;           // alpha 1
    VN_RGBA clearColor;         // = 0, 0, 0, 0
    int32_t showGrid, showAxis; // from VN_GridDef at each refresh
    float gridStepU, gridStepV; // = 1
    int32_t txtCacheCount;
    VN_TxtCacheEntry *txtCache; // prepared pictures
    float highlightWidth;       // = 2; or VN_SHADE_HIGHLIGHT_WIDTH
    int32_t paintMode;
};

// Status codes of drawing functions
enum VN_DrawAnswer : int32_t {
    VN_DRAW_DONE = 0,
    VN_DRAW_NO_SHAPE = 9, // no model to make triangles of
    VN_DRAW_BAD_MODE = 16,
    VN_DRAW_NO_MODEL = 23,
    VN_DRAW_STOPPED = 97,
    VN_DRAW_NO_PICTURE = 98, // a texture has no picture
    VN_DRAW_NO_CAMERA = 99
};

// State shared by all records that point to it. The keys of SHADE_SETUP_GLB stand in brackets
struct VN_GpropsGbl {
    int32_t blending;           // 0 modulate, 1 decal (BLENDING)
    int32_t tiling;             // (REPEAT)
    int32_t patch_lod;          // (LOD)
    int32_t curMatId, curTxtId; // = -1; those that are bound in GL; texture 1 is the video texture
    int32_t do_optimize;        // 1 while an interactive command runs
    int32_t glbTextures;        // = 1; models' own 2D textures (TXT_DPY_GLOBAL)
    int32_t lclTextures;        // = 1; materials' textures (TXT_DPY_LOCAL)
    int32_t lclOverGlobal;      // = 1; materials' textures cover those of models (TXT_DPY_PREC)
    int32_t lclCurrentOnly;     // (TXT_DPY_LOCAL_MODE)
    __VN_LclMap *topTexture;    // a texture that is shown in place of others wherever it lies; null: none
    int32_t wireBgOn;
    VN_RGBA wireBg;              // set by VN_gpropsSetWireBackground
    const int16_t (*palette)[3]; // interface colours, 0 to 255; not owned
};
extern VN_GpropsGbl VN_GPROPS;             // shared by all views
extern const VN_GpropsGbl VN_gpropsGblDef; // the defaults
extern int32_t VN_useHiddenForMatte;       // written by VN_GpropsInit

void VN_GpropsInit(VN_GraphicProps *props);                           // sets defaults; zero `props` first
void VN_GpropsCopy(const VN_GraphicProps *from, VN_GraphicProps *to); // glbVar stays shared
void VN_gpropsDump(VN_GraphicProps *props);                           // to standard output

// Returns VN_DRAW_DONE or VN_DRAW_BAD_MODE. Of the vn_DrawMode bits only these can be chosen: WIRE, SHADED or both,
// TEXTURED, SHADED with MATTE, and BY_ELEMENT
int VN_gpropsSetDisplayMode(VN_GraphicProps *props, int mode);
void VN_gpropsSetWireBackground(int red, int green, int blue, int on); // 0 to 255; into VN_GPROPS

// Sets the interface colours in VN_GPROPS, 0 to 255; the array is borrowed. One of its colours becomes the wire
// background
void VN_gpropsSetPaletteEntries(const int16_t (*entries)[3], int on);
void VN_setPatchLod(int lod, VN_GpropsGbl *shared);

// Whether the drawing has to end, because the user or the host interrupts it
inline bool vn_drawStopped(const VN_GraphicProps *props)
{
    return props && props->stopFct && props->stopFct();
}

// VN_DisplayType of the view in which the program draws or picks, written by VN_setGrafport. Wire and the two displays
// over pictures draw into colour planes, the others in RGB
extern int32_t VN_currentDisplayType;
