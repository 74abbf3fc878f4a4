#pragma once

#include <stdint.h>

#include "core/system/manipulation.h"

// The user's preferences. They are read everywhere, and changed by the preferences menu, its dialogs and the setup
// file. The value behind "=" is the default.

// Animation settings, and the state of a running evaluation. VN_animationInfoInit sets the defaults
struct VN_AnimSettings {
    int32_t wholeFramesOnly;
    int32_t highlightKey;       // colours nodes that have a key at the current frame
    int32_t confirmKeyEdit;     // = 1; 0: transformations change the keys at the current frame
    int32_t evaluating;         // 1 while an update list is evaluated; read by models and envelopes
    int32_t simulating;         // 1: a dynamics run steps through frames
    int32_t plotMode;           // the kind of plot that is under way (core/anim/plot.h)
    int32_t constraintUpdating; // 1: constraints are being updated; with plotMode the pivot plane acts
    int32_t customEffectsOff;   // 1: they aren't called
    float keyTolerance;         // = 0.15 frames; 0 while a section is pasted
    int32_t pasteAsStored;      // = 1
    int32_t pasteDropFirst;     // count
    int32_t pasteDropBefore;    // = 1; count
    int32_t pasteKeepNext;      // = 1
    int32_t pasteDropLast;      // count
    int32_t pasteDropAfter;     // = 1; count
    float insertPadding;        // = 0.01 s
    int32_t envFirstJoint;      // 1: VN_ENV_RND_FST_JNT is set
    int32_t fcvInterp;          // = VN_INTERP_SPLINE; a VN_Interpolation, for new curves
    int32_t dopeSnapKeys;       // = 1
    int32_t ikCnsType;          // VN_IKCnsType of new chains, 0 to 2; shown in menu 6300
    int32_t envOptim;           // 1: VN_v3_7_ENVELOP_OPTIM is set
};

extern VN_AnimSettings VN_glbAnim;

// Step sizes for scaling, rotation (radians) and translation, each normal, slow, medium and fast. Defaults: 0.01 0.002
// 0.01 0.05 for scaling and for rotation, 0.02 0.004 0.02 0.1 for translation
extern float VN_glbIncrem[3][4];

// Settings of duplication, read by every copy. VN_duplicationInfoInit sets the defaults. For each kind of part,
// Dup copies it, and Anim also its animation; without Dup, Shr lets the copy share materials and solid textures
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
    int32_t connectionTo; // = 1; parent of the copies: 0 root, 1 new common parent, 2 the source's parent
    int32_t createNull;   // = 1; with connectionTo 2
    int32_t copyDeformed; // = 1; copies get the deformed geometry
    int32_t keepsJoined;  // = 1; selected neighbours stay connected when polygons are copied or extruded

    // Duplicate from animation; not saved in the setup file
    float startFrame; // = 1
    float endFrame;   // = 100
    int32_t byStep;   // = 1; 0: by number of copies
    float frameStep;  // = 10
    int32_t nbCopies; // = 10
};

extern VN_DuplicSettings VN_glbDuplic;

// Settings of the schematic view. VN_schematicInfoInit sets the defaults
struct VN_SchemSettings {
    int32_t growsRight; // trees grow 0: down, 1: to the right
    int32_t wrapsRows;  // 1: long rows are wrapped
    int32_t relDisplay; // shows relations of: 0 all elements, 1 selected ones, 2 selected ones in the view
    // Copy of the view's flags: 1 light links, 2 model links, 4 animation, 8 materials and textures
    int32_t dispFlags;
    int32_t fullLayout;     // = 1; 0: only selected elements are placed
    int32_t sortType;       // sorts by: 0 nothing, 1 height, 2 width
    int32_t prefixOption;   // = 2; shows prefixes: 0 never, 1 always, 2 if they differ from the scene's
    int32_t autoClean;      // sorts again after edits from a pop-up menu
    int32_t recoverEmpties; // 1: elements of kinds that the view hides take no room
    int32_t boxWidth;       // in pixels
    int32_t boxHeight;
    float area[4];         // xmin, xmax, ymin, ymax of the visible area
    int32_t loading;       // 1: a scene is being read
    int32_t useDefColours; // = 1
    int32_t autoScroll;
    int32_t parallelLinks;
    int32_t discardUserPos; // unused
    int32_t update;         // = 1; the view follows changes of the scene
};

extern VN_SchemSettings VN_glbSchem;

// Single flags
extern int32_t VN_rightHand;              // = 1; 0: the normals of all surfaces are turned round
extern int32_t VN_shwDircns, VN_shwCZone; // = 1; show direction constraints, and critical zones of chains
extern int32_t VN_hrchCpst;               // = 1; models keep their place when they are cut or get a parent
extern int32_t VN_zoomONCursor;
// What views draw, in the order of VN_ShownPart
extern int32_t VN_shwPnt, VN_shwLin, VN_shwCnt; // points, lines, centres
extern int32_t VN_shwNul; // = 1; drawing uses the copy in the current graph list, nullDisplay
extern int32_t VN_shwNrm, VN_shwTag, VN_shwLnk, VN_shwCon; // normals, tags, links, cones of spots
extern int32_t VN_shwLat;                                  // = 1
extern int32_t VN_shwPol, VN_shwEdg;
extern int32_t VN_shwSrf, VN_shwSke, VN_shwCtl; // = 1
// Modified areas; then points, lines, tags and cones of unselected objects
extern int32_t VN_shwAer, VN_shwPntUns, VN_shwLinUns, VN_shwTagUns, VN_shwConUns;
// Not in VN_ShownPart
extern int32_t VN_shwTxt, VN_shwSup, VN_shwPrj; // textures, support, projector lines
extern int32_t VN_shwInfl;                      // = 1; metaball influence
extern int32_t VN_shwAss;                       // colours points by their envelope
extern int32_t VN_fastIntenv;                   // 1: skins are coarse while the user drags

void VN_manipulationInit();            // defaults of VN_glbManip
void VN_animationInfoInit();           // defaults of VN_glbAnim
void VN_incrementInfoInit();           // defaults of VN_glbIncrem
void VN_duplicationInfoInit(int full); // defaults of VN_glbDuplic; 0: only the 23 copy flags
void VN_schematicInfoInit();           // defaults of VN_glbSchem

// Whether the setting is on that this command of a menu switches; -1: it switches none. Menus show it as a check mark
int vn_isSwitchedOn(const char *command);
