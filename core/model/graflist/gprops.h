#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_LclMap;
struct VN_Camera;
struct VN_GpropsGbl;
struct VN_TxtCacheEntry;

// how a drawing looks. One for each camera slot of each view
struct VN_GraphicProps {
    int32_t icons; // overlays, grid and axis on
    int32_t antialias;
    int32_t showGmatte;
    // = 4; bits: 4 wire, 8 shaded, 0x10 textured, 0x20 normals, 0x80 matte (with 8), 0x1000 by
    // element; derived anew at every draw
    int32_t dispType;
    int32_t anti_lev; // = 1
    int32_t optimize; // what do_optimize leaves out: 0 nothing, 1 textures, 2 shading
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
    int (*stopFct)();          // = VN_stopFunction; not 0 ends a long draw with status 97; may be null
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

// What draws answer; further ones are 9 and 23 no model, 16 bad mode, 99 no camera
enum VN_DrawAnswer : int32_t {
    VN_DRAW_DONE = 0,
    VN_DRAW_STOPPED = 97,
    VN_DRAW_NO_PICTURE = 98 // of a texture
};

// state shared by all that point to it. In brackets the keys of SHADE_SETUP_GLB
struct VN_GpropsGbl {
    int32_t blending;           // 0 modulate, 1 decal (BLENDING)
    int32_t tiling;             // (REPEAT)
    int32_t patch_lod;          // (LOD)
    int32_t curMatId, curTxtId; // = -1; bound in GL; 1 is the video texture
    int32_t do_optimize;        // 1 while an interactive command runs
    int32_t glbTextures;        // = 1; models' own 2D textures (TXT_DPY_GLOBAL)
    int32_t lclTextures;        // = 1; materials' textures (TXT_DPY_LOCAL)
    int32_t lclOverGlobal;      // = 1; (TXT_DPY_PREC)
    int32_t lclCurrentOnly;     // (TXT_DPY_LOCAL_MODE)
    __VN_LclMap *topTexture;    // null; shown wherever it lies, in place of others there
    int32_t wireBgOn;
    VN_RGBA wireBg;              // VN_gpropsSetWireBackground
    const int16_t (*palette)[3]; // interface colours, 0 to 255; not owned
};
extern VN_GpropsGbl VN_GPROPS;             // all views
extern const VN_GpropsGbl VN_gpropsGblDef; // the defaults
extern int32_t VN_useHiddenForMatte;       // written by VN_GpropsInit

void VN_GpropsInit(VN_GraphicProps *props);                           // defaults; props zeroed before
void VN_GpropsCopy(const VN_GraphicProps *from, VN_GraphicProps *to); // glbVar stays shared
void VN_gpropsDump(VN_GraphicProps *props);                           // to standard output

// 0, or 16 refused; modes 4, 8, 12, 0x10, 0x88, 0x1000
int VN_gpropsSetDisplayMode(VN_GraphicProps *props, int mode);
void VN_gpropsSetWireBackground(int red, int green, int blue, int on); // 0 to 255; into VN_GPROPS

// interface colours, 0 to 255, into VN_GPROPS; borrowed. One of them becomes the wire background
void VN_gpropsSetPaletteEntries(const int16_t (*entries)[3], int on);
void VN_setPatchLod(int lod, VN_GpropsGbl *shared);

// asks the user, or whoever else may end a long draw
inline bool vn_drawStopped(const VN_GraphicProps *props)
{
    return props && props->stopFct && props->stopFct();
}
int VN_stopFunction(); // default of stopFct: not 0 while the interrupt keys are held

// Who ends a mode with Escape isn't tired of the picture: VN_stopFunction ends a drawing once it has lasted half a second.
void vn_drawBegins();

// VN_DisplayType of the view that is being drawn or picked in, written by VN_setGrafport: wire and the two over pictures
// draw into colour planes, the others in RGB
extern int32_t VN_currentDisplayType;
