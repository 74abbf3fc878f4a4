#pragma once

#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct __VN_Texture3D;
struct __VN_UDF;
struct VN_Camera;

// The user's settings for a render; core/render/sequence.h starts one. A renderer works on a copy, VN_ren, and writes
// into that copy: the fields that it writes are marked `run`.

// Settings that previews have apart from renders. For a preview they replace the render's fields of the same names
struct VN_RenSwitches {
    int16_t dotxt, do2dtxt, do3dtxt, doreflct, dorefrct, doshadow, domotblr, xres, yres;
};

// Depth fading: distant samples fade into a colour, which is also the background
struct VN_Fade {
    int16_t fadactiv;
    float fdstrt;  // = 20; distance where fading begins
    float fdwstrt; // run
    float fdstop;  // = 100; distance where it is complete
    float fdwstop; // run
    float fdrate;  // run
    // The colour. While a render runs, the six fields are the background sample, read as a VN_RGBAZO; with fading off
    // it is VN_FrameState::clear
    float fdred, fdgreen, fdblue, fdalpha, fdz, fdo;
    float fdtransp;
};

// Fog in a level layer, densest in the middle
struct VN_Fog {
    int16_t fogactiv;
    float fodens;                 // = .2
    float fobase;                 // = -1; height of its lower side in the scene
    float fothick;                // = 5; not above 0: no fog
    float fostrt;                 // = 20; distances from the eye
    float fostop;                 // = 10000
    float fored, fogreen, foblue; // = .7
};

// Settings for the external ray tracer
struct VN_MentalRay {
    float mrshtspd;             // = .7; at least 0
    int32_t mrmaxsmp, mrminsmp; // = 1 -1
    int32_t mrthread;           // = 1
    int16_t mrverbos;
    int32_t mrnice;             // = 10
    int16_t mrtrace, mrshadow;  // = 1
    int32_t mrface;             // = 3; 1 front, 2 back, 3 both
    char mrprefix[1024];        // = "default"; shortened copy of the picture name, unread
    int16_t mroutfil, mroutfrm; // write a scene file instead of starting the tracer; one file for each frame
    int16_t mrcont, mrzpic, mrnormal;
    int32_t mrnotshd, mrnlnshd; // counts of mroutshd and mrlenshd
    // Output and lens (camera) shaders; the arrays belong to VN_defaultControl's record
    __VN_UDF **mroutshd, **mrlenshd;
    __VN_UDF *mratmshd;                           // atmosphere = volume shader
    int32_t mrtrcdpr, mrtrcdpt, mrshddep;         // = 1 2 2
    int32_t mrameth;                              // = 1; 0 ray classification, 1 space subdivision
    int32_t mrprimrc, mrsecrc, mrmlimrc;          // = 0 0 10; ray classification: subdivisions, memory
    int32_t mrbspdep, mrbspsiz;                   // = 40 6
    float mrgamma;                                // = 1
    int32_t mrdither;                             // unused: the setter writes the render control's dither
    int16_t mrdesat, mradapt;                     // = 0 1
    float mrcontrr, mrcontrg, mrcontrb, mrcontra; // = .1
    float mrfiltw, mrfilth;                       // = 2
    int32_t mrfiltt;                              // = 1; 1 none, 2 Gauss, 4 box, 8 triangle
    float mrrefrr, mrrefri;                       // = 1; refraction of the atmosphere; real and imaginary
    float mrtransm[3];                            // = 1; transmission; unread
    float mrfogstrt, mrfogstop, mrfograte;        // never set
    int32_t mrsubtop;                             // VN_RenderImgFormats
    char *mrlnkstr;                               // lines joined with newlines
    char *mroutnam;                               // = "out.mi"
    int16_t mrantali, mrmotblr;                   // = 1 0
    float mrlinwid;                               // = .5
    float mrcontdp;
};

enum : int { VN_TRACES_RAYS = 1 }; // something in the frame reflects, refracts or casts traced shadows

enum VN_RenderMode : int16_t { VN_RENDERS_FRAME = 1, VN_RENDERS_SEQUENCE }; // a frame is shown in the window

// All settings of a render. Each scene has one
struct VN_RenControl {
    int16_t abortenv;             // run; unused marker: renders are aborted by an exception
    int16_t rtflags;              // run; VN_TRACES_RAYS
    int16_t renmode;              // run; VN_RenderMode
    char rversion[32], rname[32]; // run
    int16_t output;               // = VN_RENDER_BUILT_IN; VN_RenderType
    int16_t resautoy;             // = 1; `yres` follows from `xres` and the camera
    VN_Fade fade;
    uint8_t bgcolor[4];         // run; R, G, B, A
    int16_t onfields, firstfld; // first 0 even, 1 odd
    int16_t curfield;           // run
    VN_Irect renrect;           // = 255 755 319 681
    float ratio;                // = 1
    int16_t sampling;           // = 2; 1 = off, else 2..5
    int16_t antalias;           // = 1; VN_AntiAliasing; the API's -1 = fixed with sampling 1
    int16_t maxlevel;           // = 2; most parts of a pixel's side
    float divthres;             // = .05; contrast above which pixels are divided
    float wdivthres;            // run
    int16_t fborgx, fborgy;     // run; place of the picture on the screen
    int16_t dispfb;             // = 1; shows the picture during the render
    int16_t outtofil;           // = 1
    char *rleprefx;             // = "default"; base name of the pictures
    char *prescrpt, *pstscrpt;  // = ""
    int16_t tpleaf;             // = 10; triangles a leaf
    int16_t maxtd;              // = 30; tree depth
    float emptySpace;           // run; .15
    int16_t rtdepth;            // = 1
    int16_t timestat, treestat, memstat;
    int16_t dispoff;                    // display off, report lines instead
    FILE *statfile;                     // run
    int16_t rstrtfrm, rendfrm, rfrminc; // = 1 100 1; loops count in int32_t, a step below 1 is 1
    int16_t rcurfrm;                    // run
    float ambiencr, ambiencg, ambiencb; // = .3
    int16_t dobkcull;                   // = 1
    // Several renders share a sequence: each skips the frames that another one has begun
    int16_t jump;
    int16_t motnblur;
    float rwshtspd; // = 1; time that the shutter is open, in frames
    float wshtspd;  // run; the same
    float rwminmov; // = 5; at least 1; in pixels: a smaller value blurs shorter movements, with more samples
    float wminmov;  // run; the same in samples
    // Sub-region for previews, renders; during their own previews the editors keep the first at 0
    int16_t prvsbfrm, rndsbfrm;
    int16_t prvdwsub, rnddwsub;           // = 1; render the sub-region before the rest
    float lftsfo, rgtsfo, topsfo, botsfo; // = .2; fractions of the picture; in VN_ren converted into pixels
    int16_t sfoxres, sfoyres;             // size of the sub-region in pixels
    int16_t dotabs;                       // tag files
    int16_t resume;                       // run; 1: continues an unfinished picture at `resmline`
    int32_t resmline;                     // run
    int16_t finframe;                     // pictures that an earlier render has left unfinished are continued
    int16_t zinfo;                        // depth pictures
    int32_t dither, noise;
    float noiseamt; // = 10
    VN_Fog fog;
    VN_MentalRay tracer;
    VN_RenSwitches prv;                                            // = 1 1 1 1 1 1 0 500 424
    int16_t dotxt, do2dtxt, do3dtxt, doreflct, dorefrct, doshadow; // = 1; dotxt = 2D or 3D
    int16_t domotblr;                                              // 0 in prv, so previews have none
    int16_t xres, yres;                                            // = 500 424
};

enum VN_AntiAliasing : int32_t { VN_ANTIALIAS_FIXED, VN_ANTIALIAS_ADAPTIVE, VN_ANTIALIAS_HARDWARE };

enum VN_RenderType : int32_t {
    VN_RENDER_WIRE,
    VN_RENDER_HIDDEN1, // line drawing without hidden lines
    VN_RENDER_HIDDEN2, // the same, without edges inside smooth surfaces
    VN_RENDER_DEPTH_CUE,
    VN_RENDER_BUILT_IN,
    VN_RENDER_HARDWARE,
    VN_RENDER_GHOST,
    VN_RENDER_ROTO_WIRE,
    VN_RENDER_ROTO_SHADED,
    VN_RENDER_TRACER // an external ray tracer
};
enum VN_RenderImgFormats : int32_t {
    VN_IMGFORMAT_PIC,
    VN_IMGFORMAT_RGB,
    VN_IMGFORMAT_CT16,
    VN_IMGFORMAT_QNTPAL,
    VN_IMGFORMAT_QNTNTSC,
    VN_IMGFORMAT_LIN
};

// The settings of the current scene; valid after VN_matterInit
extern VN_RenControl VN_defaultControl;
extern VN_RenControl VN_ren; // the settings of the running render
extern char *VN_picturePath; // folder for pictures whose names contain none; = null

enum VN_PreviewKind : int32_t {
    VN_PREVIEW_MATERIAL,
    VN_PREVIEW_GLOBAL_TEXTURE2D,
    VN_PREVIEW_GLOBAL_TEXTURE3D,
    VN_PREVIEW_LOCAL_TEXTURE2D,
    VN_PREVIEW_LOCAL_TEXTURE3D
};

// The object that an editor previews; the pointers are borrowed
struct VN_PreviewStructure {
    int32_t kind; // VN_PreviewKind
    __VN_Model *model;
    __VN_Material *material;
    __VN_LclMap *texture2D;
    __VN_Texture3D *texture3D;
};
extern VN_PreviewStructure VN_prevStruct;

extern int32_t VN_previewSelectionCall; // 1: the preview shows the selection only

enum VN_IncrustCorner : int32_t {
    VN_INCRUST_TOP_LEFT,
    VN_INCRUST_TOP_RIGHT,
    VN_INCRUST_BOTTOM_LEFT,
    VN_INCRUST_BOTTOM_RIGHT
};
enum VN_IncrustPaint : int32_t {
    VN_INCRUST_WHITE,
    VN_INCRUST_BLACK,
    VN_INCRUST_WHITE_ON_BLACK,
    VN_INCRUST_BLACK_ON_WHITE
};

// A text that is drawn into the pictures
struct VN_Incrust {
    int32_t enabled;
    int32_t corner;      // = bottom right; VN_IncrustCorner
    char *text;          // = "Hello World!"
    uint16_t font[1664]; // 13 rows a character, row 0 lowest, 7 high bits
    int32_t paint;       // VN_IncrustPaint
};
extern VN_Incrust VN_incrust;

// ---- A record of settings

// Set the defaults. A new, zeroed record needs all four; the last three are for its `fade`, `fog` and `tracer`
void VN_renControlInit(VN_RenControl *control);
void VN_fadeInit(VN_Fade *fade);
void VN_fogInit(VN_Fog *fog);
void VN_mentalRayInit(VN_MentalRay *tracer);
void VN_renControlFreeTexts(VN_RenControl *control);

// ---- Checked setters: 0 accepted, 4 refused. Values out of range are replaced by the nearest valid ones

int VN_validRenControlOutput(VN_RenControl *control, int type); // SETS a VN_RenderType; adapts `antalias`

// VN_ANTIALIAS_HARDWARE is only for VN_RENDER_DEPTH_CUE and VN_RENDER_GHOST, which accept no other mode
int VN_validRenControlAAlias(VN_RenControl *control, int mode);
int VN_validRenControlSampling(VN_RenControl *control, int sampling); // 2..5

// These recompute `yres`. Without a camera they return 4, but still store the value.
int VN_validRenControlXRes(VN_RenControl *control, int width); // at least 1
int VN_validRenControlAutoY(VN_RenControl *control, int on);
int VN_validRenControlOnFields(VN_RenControl *control, int on);
int VN_validRenControlRatio(VN_RenControl *control, float ratio);

// At least 1. Refused if the height is automatic and there is no camera
int VN_validRenControlYRes(VN_RenControl *control, int height);
int VN_validRenControlFirstField(VN_RenControl *control, int field);
int VN_validRenControlTPLeaf(VN_RenControl *control, int count);        // at least 1
int VN_validRenControlMaxTD(VN_RenControl *control, int depth);         // at least 1
int VN_validRenControlRTDepth(VN_RenControl *control, int depth);       // at least 1
int VN_validRenControlRawMinMove(VN_RenControl *control, float pixels); // at least 1
// Sets `dotxt`, after `do2dtxt` or `do3dtxt` was stored
int VN_validRenControlDoTxt(VN_RenControl *control);

// Call it after a margin has changed; it computes `sfoxres` if horizontal is 1, else `sfoyres`
int VN_validRenControlSfoRes(VN_RenControl *control, int horizontal);
int VN_validRenControlPosColor(float *component, float value);           // at least 0
int VN_validRenControlMRShutterSpeed(VN_MentalRay *tracer, float speed); // at least 0

// At least 0; sets the filter's width if `width` is 1, else its height
int VN_validRenControlMRFilterSize(VN_MentalRay *tracer, float size, int width);

// ---- The camera, and the names of pictures

// Returns the camera to render with; may be null. Without a screen it is the scene's, else that of the highlighted view
// or of the perspective view; if there is neither, the scene's, with a message if verbose is 1
VN_Camera *VN_getRenderCamera(int verbose);
int VN_perspectiveNotBView(); // 1 if a visible view other than the fourth has a perspective camera

enum vn_PictureNumber : int { VN_NAME_OF_FRAME, VN_NAME_OF_FIELD }; // for `withField`
enum vn_PictureSuffix : int { VN_WITHOUT_SUFFIX, VN_WITH_SUFFIX };  // for `withSuffix`

// Returns a new path; null out of memory
char *VN_buildPicFileName(const char *base, int frame, int withField, int field, int withSuffix);
char *VN_getRenderImgSuffix(int format); // a new text for a VN_RenderImgFormats; null for other numbers
