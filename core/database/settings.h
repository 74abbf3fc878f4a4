#pragma once

#include <stdint.h>

#include "core/system/manipulation.h"

// The user's working settings: read everywhere, changed by the preferences menu, its dialogs and the setup
// file. A value behind "=" is the one at the start.

// animation settings and the marks of a running evaluation; VN_animationInfoInit
struct VN_AnimSettings {
    int32_t imageLock;          // 1 = whole frames only
    int32_t highlightKey;       // colour the nodes that have a key now
    int32_t confirmKeyEdit;     // = 1; 0 = a transformation edits the keys at the frame
    int32_t evaluating;         // 1 while an update list is evaluated; read by models and envelopes
    int32_t simulating;         // a dynamics run steps through frames
    int32_t plotMode;           // 0, or the kind being plotted 1 to 5
    int32_t constraintUpdating; // runs; with plotMode it lets the pivot plane act
    int32_t customLock;         // skip the custom-effect hooks
    float keyTolerance;         // = 0.15 frames; a section paste sets 0 for a while
    int32_t pasteAsStored;      // = 1
    int32_t pasteDropFirst;     // count
    int32_t pasteDropBefore;    // = 1; count
    int32_t pasteKeepNext;      // = 1
    int32_t pasteDropLast;      // count
    int32_t pasteDropAfter;     // = 1; count
    float insertPadding;        // = 0.01 s
    int32_t envFirstJoint;      // 1 when VN_ENV_RND_FST_JNT is set
    int32_t fcvInterp;          // = 2; of new curves, 0 constant, 1 linear, 2 spline, 3 slope zero, 4 plateau
    int32_t dopeSnapKeys;       // = 1
    int32_t ikCnsType;          // VN_IKCnsType 0 to 2 of new chains, shown in menu 6300
    int32_t envOptim;           // 1 when VN_v3_7_ENVELOP_OPTIM is set
};

extern VN_AnimSettings VN_glbAnim;

// steps of scaling, rotation (radians), translation, each normal, slow, medium, fast = 0.01 0.002
// 0.01 0.05, for rotations too, and 0.02 0.004 0.02 0.1
extern float VN_glbIncrem[3][4];

// VN_duplicationInfoInit; read at every copy
struct VN_DuplicSettings {
    int32_t materialDup; // = 1
    int32_t materialShr;
    int32_t materialAnim;
    int32_t txt2dLclDup; // = 1
    int32_t txt2dLclShr;
    int32_t txt2dLclAnim;
    int32_t txt3dLclDup; // = 1
    int32_t txt3dLclShr;
    int32_t txt3dLclAnim;
    int32_t txt2dGlbDup; // = 1
    int32_t txt2dGlbShr; // = 1
    int32_t txt2dGlbAnim;
    int32_t txt3dGlbDup; // = 1
    int32_t txt3dGlbShr;
    int32_t txt3dGlbAnim;
    int32_t latticeDup; // = 1
    int32_t latticeAnim;
    int32_t klusterDup; // = 1
    int32_t klusterAnim;
    int32_t userDataDup; // = 1
    int32_t transfoAnim;
    int32_t shapeAnim;
    int32_t deformAnim;
    int32_t connectionTo; // = 1; 0 root, 1 new common parent, 2 the source's parent
    int32_t createNull;   // = 1; with connectionTo 2
    int32_t geometryCurr; // = 1; copy the deformed geometry
    int32_t polyMerge;    // = 1; selected polygons as connected groups

    // Duplicate from animation; not saved
    float startFrame; // = 1
    float endFrame;   // = 100
    int32_t byStep;   // = 1; 0 = by number
    float frameStep;  // = 10
    int32_t nbCopies; // = 10
};

extern VN_DuplicSettings VN_glbDuplic;

// schematic view; VN_schematicInfoInit
struct VN_SchemSettings {
    int32_t organisation; // 0 trees grow down, 1 to the right
    int32_t repartition;  // 1 = wrap rows
    int32_t relDisplay;
    // copy of the view's flags: 1 light links, 2 model links, 4 animation, 8 materials and textures
    int32_t dispFlags;
    int32_t fullLayout;   // = 1; 0 = only selected elements are placed
    int32_t sortType;     // 0 none, 1 height, 2 width
    int32_t prefixOption; // = 2; 0 never, 1 always, 2 when it differs from the scene's
    int32_t autoClean;    // sort again after a pop-up's edits
    int32_t recoverEmpties;
    int32_t boxWidth; // pixels
    int32_t boxHeight;
    float area[4];         // xmin, xmax, ymin, ymax shown
    int32_t loading;       // 1 while a scene is read
    int32_t useDefColours; // = 1
    int32_t autoScroll;
    int32_t parallelLinks;
    int32_t discardUserPos;
    int32_t update; // = 1; follow changes of the scene
};

extern VN_SchemSettings VN_glbSchem;

// Single flags. Those with a check mark are set by the functions at the end, which keep the mark in step.
extern int32_t VN_rightHand, VN_shwDircns, VN_shwCZone; // = 1
extern int32_t VN_hrchCpst; // = 1; cut and parented models keep their place
extern int32_t VN_zoomONCursor;
// What views draw, in the order of VN_ShownPart
extern int32_t VN_shwPnt, VN_shwLin, VN_shwCnt;
extern int32_t VN_shwNul; // = 1; copied into the current graph list's nullDisplay, which drawing reads
extern int32_t VN_shwNrm, VN_shwTag, VN_shwLnk, VN_shwCon;
extern int32_t VN_shwLat; // = 1
extern int32_t VN_shwPol, VN_shwEdg;
extern int32_t VN_shwSrf, VN_shwSke, VN_shwCtl; // = 1
extern int32_t VN_shwAer, VN_shwPntUns, VN_shwLinUns, VN_shwTagUns, VN_shwConUns;
// without number
extern int32_t VN_shwTxt, VN_shwSup, VN_shwPrj; // textures, support, projector lines
extern int32_t VN_shwInfl;                      // = 1; metaball influence
extern int32_t VN_shwAss;                       // envelope colours of points
extern int32_t VN_fastIntenv;                   // coarse skins while dragging

void VN_manipulationInit();            // start values of VN_glbManip
void VN_animationInfoInit();           // of VN_glbAnim
void VN_incrementInfoInit();           // of VN_glbIncrem
void VN_duplicationInfoInit(int full); // of VN_glbDuplic; 0: only the 23 copy flags
void VN_schematicInfoInit();           // of VN_glbSchem

// A setting that a menu marks is changed with its mark, in all modules. Without a screen only the settings change.
void vn_setMarked(int32_t *setting, int value);
void vn_setChainConstraint(int type); // VN_glbAnim.ikCnsType, which two entries show
void vn_markSettings();               // all marks, as the settings are
