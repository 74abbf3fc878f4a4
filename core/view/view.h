#pragma once

#include <stdint.h>

#include "core/graphic/fastplay.h"
#include "core/view/draw_over.h"
#include "core/view/view_matrix.h"

enum VN_DisplayType : int32_t;
enum VN_DrawingMode : int32_t;
enum VN_Grafsize : int32_t;
enum VN_ViewPart : int32_t;
enum VN_WindowMode : int32_t;
struct VN_Camera;
struct VN_Canvas;
struct VN_Ctrlcam;
struct VN_DepthCue;
struct VN_ElemDict;
struct VN_Event;
struct VN_FastPlay;
struct VN_Frect;
struct VN_Ghost;
struct VN_GrafList;
struct VN_GraphicProps;
struct VN_GridDef;
struct VN_Irect;
struct VN_Memocam;
struct VN_PickProjection;
struct VN_RotoSettings;
struct VN_Ruler;
struct VN_SprdSetup;
struct VN_VantWindow;
struct VN_Vector;
struct VN_ViewClick;
struct __VN_GrafNode;
struct __VN_Grafport;
struct __VN_Menu;
struct __VN_Scrollbar;
struct __VN_StructSpdsheet;

// Views: the windows in which the scene, its f-curves, the schematic, the dope sheet or a spreadsheet are seen. The
// screen layout has four; hosts and renderers have none, and every walk over them must bear that.
//
// One place draws them, once, before the program waits for the next event, in dialogs, too. It finds out by itself what a
// command of a module has changed. Who changes something in a dialog asks for a new drawing, which comes when it waits:
//
//     VN_refreshAll(1);                                  // objects have changed
//     VN_refreshSelected(1);                             // only the selected ones
//     VN_refreshView(1, 1);                              // cameras too: with grid and axes
//     vn_refreshNow();                                   // who plays frames doesn't wait
//
// What is drawn into one view besides:
//
//     VN_windowSet(VN_DRAWING_BOTH, view);               // into both buffers, so that it is seen at once
//     VN_setGrafport(view);                              // coordinates are the world's now
//     ... draw
//     VN_unsetGrafport();
//     VN_windowUnset();
//
// Points of the world become pixels of the screen by the screenMatrix of the view's camera, as it was last drawn.

// saved and restored as one
struct VN_DepthCue {
    int32_t dcAntialias;
    int32_t dcReference;            // = 1; 0 selected models, 1 all, 2 the camera's range
    int32_t dcNear, dcFar;          // = -1; z values, -1 not computed
    float dcClipNear, dcClipFar;    // camera distances they belong to
    int32_t dcRed, dcGreen, dcBlue; // to 255
};

struct VN_Ghost {
    int32_t ghActive; // shows ghosts
    int32_t ghAfter, ghBefore;
    float ghAfterColour[3], ghBeforeColour[3];         // = 0 0 255, 255 0 0; frames after and before
    int32_t ghKeysAfter, ghKeysBefore;                 // = 2
    float ghKeysAfterColour[3], ghKeysBeforeColour[3]; // = 51 0 168, 168 0 51
    int32_t ghAllKeys;
    int32_t ghStaticCount;
    struct {
        float colour[3];
        int32_t frame;
    } ghStatic[20]; // colours 0 to 1
};

// one view of the screen layout. The layout reader makes the four of VN_template
struct __VN_Grafport {
    char *name; // title, owned
    // 1000 bottom left (log letter C), 1001 top left (A), 1002 bottom right (D), 1003 top right (B),
    // -1 not placed
    int32_t position;
    int32_t visible;
    int32_t hilite; // at most one view
    int32_t active; // 0: refreshes skip it
    int32_t zoomed; // fills the view area
    VN_Grafsize sizeMode;
    VN_Irect frame; // in the system window, title bar included
    // drawing area without title bar and shown rulers; in a dope sheet the key area;
    // VN_getWindowViewport
    VN_Irect viewport;
    VN_Irect viewportCopy; // area of the draw-over picture
    VN_Camera *camera;     // of the current slot; its view type is the kind of the view
    VN_VantWindow *slots;  // owned, nine
    VN_GridDef *grid;
    VN_Ruler *vertRuler, *horizRuler;
    VN_Ctrlcam *ctrlCam;
    VN_Memocam *memoCams;
    VN_GraphicProps *gprops; // those of the current slot
    int32_t grafList;        // index in VN_grafLists; outside 0 .. VN_nbGrafLists - 1: shows no list
    VN_PickProjection *pickProjection; // owned
    int32_t glWindow;                  // = -1; own GL window; -1: draws in VN_sysid
    int32_t bufferMode;                // = 2; 1 single-buffered, 3 and 5 double-buffered RGB, 2 closed
    __VN_Menu *cameraMenu, *displayMenu, *schematicMenu, *sprdMenu; // owned; read in this order
    int32_t prevSlot;                                               // = 6; slot shown before
    VN_DisplayType displayType;
    VN_DisplayType altDisplayType; // = 1; the middle button switches to it
    VN_RotoSettings rotoSettings;
    VN_Ghost ghost;
    VN_FastPlay fastPlay;
    VN_DepthCue depthCue;
    VN_SprdSetup *sprdSetup;       // setup that a spreadsheet view shows
    __VN_StructSpdsheet *sheet;    // owned
    __VN_Scrollbar *scrollbars[2]; // vertical, horizontal; owned
};

// camera slot, one for each kind of view; all it points to is owned. Setting a view's camera means
// this one too
struct VN_VantWindow {
    VN_Camera *camera;
    VN_GridDef *grid;
    VN_Ruler *vertRuler, *horizRuler;
    VN_Ctrlcam *ctrlCam;
    VN_Memocam *memoCams; // four
    VN_GraphicProps *gprops;
    VN_Grafsize sizeMode;                       // 1 for slots 5 and 8
    VN_DisplayType displayType, altDisplayType; // = 0, 1
    // copied whole to and from the view; its pointers are the VIEW's, never freed from here
    VN_RotoSettings rotoSettings;
};

// Slot (view type): 0 front (2000), 1 top (2001), 2 right (2002), 3 perspective (2003), 4 along a
// chosen axis (2009), 5 f-curves (2004), 6 schematic (2007), 7 dope sheet (2008), 8 spreadsheet
// (2010). 2000 to 2003 and 2009 show the scene.

// In brackets the keys of the setup file
struct VN_GridDef {
    int32_t showGrid, showAxis, showRulers, showField; // (GRID_, AXIS_, RULER_, FIELD_VISIBLE)
    int32_t snap[3];                                   // x, y, z (X_, Y_, Z_AXIS_LOCK)
    float snapStep[3];                                 // (DELTA)
    float spacing[3];                                  // of the drawn grid (DISPLAY)
    int32_t magnet;                                    // 0 off, 1 to any point, 2 to tagged points (MAGNET)
    int32_t magnetType;                                // 0 to unselected nodes, 1 to all (MAGNET_TYPE)
};

struct VN_Ruler {
    __VN_Grafport *view; // not owned
    int32_t type;        // 1 horizontal, 2 vertical, 3 vertical of a dope sheet
    int32_t size;        // thickness in pixels, 50, horizontal 30, vertical 60
    float low, high;     // = -5, 5
    int32_t minTicks;    // = 5; vertical 10 (the layout file's fourth value ?)
    int32_t active;      // shown
};

struct VN_Ctrlcam {
    int32_t shown; // (CONTROLER)
    float angle;   // degrees, -180 to 180, 0 = not turned
    float step;    // = 1; degrees a click
};

struct VN_Memocam {
    int32_t used;
    int32_t visible;     // = 1
    int32_t left, right; // of its button
    VN_Vector position, interest;
    float roll, fov, angle;
    float near, far; // = 0.1, 32768 in perspective, else -32768, 32768
};

enum VN_DisplayType : int32_t {
    VN_DISPLAY_WIRE,
    VN_DISPLAY_SHADE,
    VN_DISPLAY_ROTO_W,
    VN_DISPLAY_ROTO_SH,
    VN_DISPLAY_DEPTH,
    VN_DISPLAY_GHOST,
    VN_DISPLAY_MATTE
};
enum VN_Grafsize : int32_t { VN_SIZE_NORMAL, VN_SIZE_WIDE, VN_SIZE_TALL };

// VN_windowSet: back buffer; 1, 3, 4, 5 front off, back as it is; front and back
enum VN_DrawingMode : int32_t { VN_DRAWING_BACK, VN_DRAWING_FRONT_OFF, VN_DRAWING_BOTH };

// 1, 4 single-buffered RGB; 3, 5 double-buffered RGB with depth
enum VN_WindowMode : int32_t { VN_WINDOW_SINGLE = 1, VN_WINDOW_DOUBLE = 3 };
// flags of VN_refreshSystem
enum : int32_t {
    VN_REFRESH_CLEAR = 0x01,
    VN_REFRESH_ALL = 0x02,     // unselected nodes too
    VN_REFRESH_GHOSTED = 0x04, // also selected ones
    VN_REFRESH_BOTH = 0x08,    // buffers
    VN_REFRESH_DECOR = 0x10,   // grid and axes
    VN_REFRESH_SWAP = 0x20,    // at the end
    VN_REFRESH_OVERLAY = 0x40  // only
};

// NONE also: all when drawing; GRAFPORT is the drawing area, SELECT the view menu
enum VN_ViewPart : int32_t {
    VN_PART_NONE = -1,
    VN_PART_GRAFPORT,
    VN_PART_CAM_HANDLER,
    VN_PART_SELECT,
    VN_PART_ZOOM,
    VN_PART_MEMO_CAM,
    VN_PART_DISP_MODE,
    VN_PART_SETUP,
    VN_PART_LAYOUT,
    VN_PART_ONE_TO_ONE,
    VN_PART_TITLE,
    VN_PART_CPTAG,
    VN_PART_EDITFCV,
    VN_PART_EDITKEY,
    VN_PART_EDITTAG,
    VN_PART_SETKEY,
    VN_PART_SLOPE,
    VN_PART_INTERP,
    VN_PART_CON,
    VN_PART_LIN,
    VN_PART_SPL,
    VN_PART_OPEN_CLOSE,
    VN_PART_CLEAN_ALL,
    VN_PART_CLEAN,
    VN_PART_SCHEM_MODES,
    VN_PART_CUT,
    VN_PART_COPY,
    VN_PART_PASTE,
    VN_PART_CLEAR,
    VN_PART_ACTIV,
    VN_PART_DEACT,
    VN_PART_LINK,
    VN_PART_UNLINK,
    VN_PART_FCV_LIST,
    VN_PART_SL0,
    VN_PART_PLA,
    VN_PART_SWAP,
    VN_PART_SNAP,
    VN_PART_X,
    VN_PART_Y,
    VN_PART_Z,
    VN_PART_DEFCOL = 41,
    VN_PART_QUERY,
    VN_PART_SORT,
    VN_PART_COLUMNS,
    VN_PART_UPDATE,
    VN_PART_SEL,
    VN_PART_DESEL,
    VN_PART_QUERIES,
    VN_PART_SPRD_SETUP,
    VN_PART_DOPE_SETUP,
    VN_PART_CLIP
};

struct VN_ViewClick {
    VN_Event *event;
    int32_t x, y;
    __VN_Grafport *view;
    VN_ViewPart part; // on the caller's stack
};

struct VN_Frect {
    float left, right, bottom, top;
};

extern __VN_Grafport *VN_mdlPers; // the one in the upper right corner, in perspective at first

// ---- Finding views. A walk begins with null; 0 at its end, and then *view stays ----

int VN_windowGetNext(__VN_Grafport **view);
int VN_windowGetNextVisible(__VN_Grafport **view);
int VN_windowGetNextActive(__VN_Grafport **view);        // visible ones that take part in refreshes
void VN_windowGetHilite(__VN_Grafport **view);           // the one that the user has marked, or null
void VN_windowViewGetHilite(__VN_Grafport **view);       // null and a message when it doesn't show the scene
__VN_Grafport *VN_windowCamActive(int viewType);         // first active one of a VN_ViewType, or null
__VN_Grafport *vn_getLayoutWindow(int place);            // as layout files number them: 1, 3, 5, 7; else null
bool vn_showsScene(const __VN_Grafport *view);           // not f-curves, schematic, dope sheet or spreadsheet
bool vn_isShaded(const __VN_Grafport *view);             // shows surfaces
VN_GrafList *vn_viewGrafList(const __VN_Grafport *view); // what it shows, or null
int VN_getNbWindows();                                   // how many have a window of their own
int VN_windowIsActive(int displayType);                  // 1: a view has it, seen or not
int VN_isShadeViewVisible();

// ---- Drawing into one ----

void VN_windowSet(int drawingMode, __VN_Grafport *unused); // VN_DrawingMode
void VN_windowUnset();                                     // and VN_sysid becomes current
void VN_setGrafport(__VN_Grafport *view);                  // both nest
void vn_softSetGrafport(__VN_Grafport *view);              // as lines, into the present window
void VN_unsetGrafport();                                   // of either

// Its parts
void VN_setView(__VN_Grafport *view, int x1, int x2, int y1, int y2, int setViewport);
void VN_setProjectionMatrix(__VN_Grafport *view);               // multiplies a pick region set before
void VN_computePersProj(__VN_Grafport *view, VN_Frect *window); // at the near plane
void VN_prepareViewport(__VN_Grafport *view);                   // does nothing
void VN_getWindowViewport(__VN_Grafport *view); // makes view->viewport from frame, title and rulers

// ---- Between the world and pixels of the screen ----

void vn_matrixViewport(__VN_Grafport *view, int x1, int x2, int y1,
                       int y2); // writes the camera's screenMatrix

// 0 in front of or behind what the camera sees, x and y are -10; truncates toward 0
int VN_pointProjection(const VN_Vector *point, const float matrix[4][4], int *x, int *y);

// 0 done, 1 failed; point in: any on the wanted plane
int VN_screenToWorld(__VN_Grafport *view, int x, int y, VN_Vector *point, float unused1, int unused2);

// The world at the edges of an orthographic view: left and right, or bottom and top, in x and y
void VN_windowLimitsHoriz(__VN_Grafport *view, VN_Vector *limits);
void VN_windowLimitsVert(__VN_Grafport *view, VN_Vector *limits);

// ---- Refresh ----

// Marks views; null: all active ones, whatever they show. VN_REFRESH_ bits, without VN_REFRESH_ALL only selected nodes. What
// else the functions below are asked for, as both buffers, comes by itself
void VN_refreshSystem(__VN_Grafport *view, VN_GrafList *list, int flags);
bool vn_refreshNow();     // draws what is marked: where frames play, and before something is drawn over it. False: nothing
void vn_refreshChanged(); // marks all when something that they show is another since the last time
void VN_refreshAll(int ghostSelected);                   // all nodes
void VN_refreshView(int full, int unused);               // with grid and axes; full 0 does nothing
void refAllWind(__VN_Grafport *view, int ghostSelected); // all nodes of one view
void VN_refreshSelected(int ghostSelected);
void VN_refreshSelectedBothBuffers(int ghostSelected); // the same
void VN_refreshAllUnderDialog(int unused);
void VN_refreshSelectedUnderDialog(int unused, int ghostSelected);
void VN_refreshFcurve(int unused); // f-curve views
void VN_refreshSelectedFcurve(int unused);
void VN_refreshDopeSheet(int unused);
void VN_refreshSchematics(int unused);
void VN_drawDopeSheet(__VN_Grafport *view, int flags);
void VN_rgbRefresh(); // shaded views
void VN_rgbRefreshOne(__VN_Grafport *view, int swap);
void VN_initShadeViewLowLevel(
    __VN_Grafport *view);                       // after lights or ambience changed; null: all active views
void VN_redrawEverything(int restoreColourMap); // the whole screen

// Nodes drawn straight into the views, without the rest. planes 0 unselected, 1 to 3 highlights; node null: the
// selected ones
void VN_foolDisplay(VN_GrafList *list, int bothBuffers, int planes, __VN_GrafNode *node);
void VN_flashSelected(int planes); // for half a second
void VN_backGrafnode(int unused, int unused2, __VN_GrafNode *node); // unselects it, and so it is drawn
void VN_backSelected(int unused, int unused2);                      // all selected ones

// Grid, field guide, rulers and axes anew; null: of every active view
void VN_drawGrid(__VN_Grafport *view, int bothBuffers);

// One of them into the view that is current
void vn_drawGrid(__VN_Grafport *view);
void vn_drawField(__VN_Grafport *view);
void vn_drawAxis(__VN_Grafport *view);

// ---- The layout ----

int VN_windowReadInit(const char *path); // makes the views; 0, errno when unreadable, -1 when damaged
void VN_setCurrentCam(__VN_Grafport *view, int slot); // another kind, with its camera, rulers and settings
void VN_windowZoomWin(__VN_Grafport *view);           // fills the view area; no redraw
void VN_unZoomWindowWin(__VN_Grafport *view);         // back to its place; no redraw
void VN_unZoomWindow(__VN_Grafport *view);            // and redraws the frames
void VN_windowResetAll();                             // plain views, before a scene or setup is read
void VN_windowRestoreAll();                           // after it: the screen follows the records
void vn_resetToggleFlag();                            // forgets which displays are closed for a while
void VN_windowSetFcurveActive();                      // a view shows the f-curve editor
void VN_windowSetPerspectiveActive();                 // the upper right one is shown, in perspective
void vn_winCusLayDispMsg(); // the handle that changes their proportions, with its help
void vn_winCusLayClear();   // away with it

void VN_windowDraw(__VN_Grafport *view); // frame and title bar
void VN_windowDrawAll();                 // background and all frames, not the dialogs

// NONE: the whole title bar, else that gadget is lit until the button is released
void VN_windowGadjet(__VN_Grafport *view, VN_ViewPart hilitePart, int frontBuffer);
void vn_windowGadjetAll(int frontBuffer);

// ---- The mouse ----

// What lies under a press does its work. event->code in: the button; out: what is to be redrawn, or the press itself,
// for the running module
void VN_viewSelect(VN_Canvas *unused, VN_Event *event, int x, int y);
void vn_viewSelectHandle(VN_Event *event, int x, int y, VN_ViewPart part,
                         __VN_Grafport *view);                                // a known part
void VN_viewGrafportSelect(VN_Canvas *unused, VN_Event *event, int x, int y); // VIEW event, or type 0
void vn_windowPopupSetPos(__VN_Grafport *view, __VN_Menu *menu);              // places a view's menu

void VN_screenRectangleGet(__VN_Grafport *view, int *x1, int *x2, int *y1,
                           int *y2);  // dragged; x1 <= x2, y1 <= y2
void VN_mdlrectzoom(VN_Event *event); // to the rectangle that the user drags in event->data

// ---- Cameras ----

// Frames the selected nodes, or all. The view below the pointer; allViews: `view`, or with null every one
void VN_autozoom(VN_GrafList *list, __VN_Grafport *view, int schematic, int allNodes, int allViews);
void VN_orthoCamSetInterest(__VN_Grafport *view, VN_ViewPart axis); // along X, Y or Z of the selected model

// The turntable of front, top and right views
void VN_ctrlCamInit(VN_Ctrlcam *control);
void VN_ctrlCamToggle(__VN_Grafport *view, int on);
void VN_camHandDrawCtrl(__VN_Grafport *view); // when it is shown
void VN_eraseTurnTable(__VN_Grafport *view);
void VN_ctrlButHandler(__VN_Grafport *view, int x, int y); // a press in it

// The four cameras that a view remembers. Left button recalls, middle stores, right forgets
void VN_memoCamInit(VN_VantWindow *slot);
void VN_memoCamDraw(__VN_Grafport *view, int x, int unused, int rightMargin);
int VN_memoCamHandle(__VN_Grafport *view, int button, int x); // 1 a button of theirs was hit
void vn_memoCamSet(VN_Memocam *memo, __VN_Grafport *view, int button);

// ---- Displays ----

// A view or dialog has an RGB window; dialogs draw in RGB. Dialogs set them for their run and put the old value back
extern int32_t VN_rgbActive, VN_rgbmode;
extern int32_t VN_optionRotoscopy; // = 1
extern int32_t vn_psPrevFlag;      // write every refreshed frame as PostScript

int VN_dispModeToggle(__VN_Grafport *view, int mode); // to a VN_DisplayType; 1 changed, 0 inactive or refused
int VN_dispModeConvert(__VN_Grafport *view,
                       VN_DisplayType type); // the same number; WIRE and a message for others
int VN_displayModeHandle(__VN_Grafport *view, VN_Event *event); // the display menu; 1 changed
int VN_displayModeSetup(__VN_Grafport *view, VN_Event *event);  // the settings of its display; 1 changed
void VN_drawOver2ShadeDo(__VN_Grafport *view);                  // ROTO_W becomes ROTO_SH
void VN_dispModeWindOpen(__VN_Grafport *view, int windowMode);  // VN_WindowMode
void VN_displayModeClose(__VN_Grafport *view);                  // its window; the display stays
void VN_displayWindowClose(int window);
void VN_displaySetHardAliasing(__VN_Grafport *view, int on); // smooth lines
void VN_rgbActiveSet(int on);                                // 0 only when no view has a window of its own
void VN_depthcueValidateNearFar(__VN_Grafport *view);        // after the camera's clipping planes moved
void VN_ghostSetDefault(__VN_Grafport *view);
void vn_ghostRelease(__VN_Grafport *view); // out of GHOST: frees its frames

// ---- Rulers ----

void VN_rulerDraw(VN_Ruler *ruler);
void VN_rulerSetActive(VN_Ruler *ruler, int active); // shows it and fits the view
int VN_rulerVertDopeSetView(__VN_Grafport *view);    // 1: the caller pops matrix and viewport; 0: no room
void vn_rulerTransfer(const VN_Ruler *from, VN_Ruler *to); // all fields, view pointer too

// ---- The scene viewer (scene_viewer.h) ----

VN_ElemDict *VN_viewerGetScene();     // that it shows, or null
void VN_viewerUpdateScene(int frame); // evaluates and redraws it
