#pragma once

#include <stdint.h>

#include "core/model/view.h"

struct __VN_Grafport;
struct VN_Ctrlcam;
struct VN_ElemDict;
struct VN_Event;
struct VN_GrafList;
struct VN_Memocam;
struct VN_Ruler;
struct VN_VantWindow;
struct VN_Vector;

// VN_windowSet: back buffer; 1, 3, 4, 5 front off, back as it is; front and back
enum VN_DrawingMode : int32_t { VN_DRAWING_BACK, VN_DRAWING_FRONT_OFF, VN_DRAWING_BOTH };

// 1, 4 single-buffered RGB; 3, 5 double-buffered RGB with depth
enum VN_WindowMode : int32_t { VN_WINDOW_SINGLE = 1, VN_WINDOW_DOUBLE = 3 };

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

bool vn_isShaded(const __VN_Grafport *view);             // shows surfaces
VN_GrafList *vn_viewGrafList(const __VN_Grafport *view); // what it shows, or null
int VN_getNbWindows();                                   // how many have a window of their own
int VN_windowIsActive(int displayType);                  // 1: a view has it, seen or not
int VN_isShadeViewVisible();

void VN_windowSet(int drawingMode, __VN_Grafport *unused); // VN_DrawingMode
void VN_windowUnset();                                     // and VN_sysid becomes current
void VN_getWindowViewport(__VN_Grafport *view); // makes view->viewport from frame, title and rulers

// 0 done, 1 failed; point in: any on the wanted plane
int VN_screenToWorld(__VN_Grafport *view, int x, int y, VN_Vector *point, float unused1, int unused2);

// The world at the edges of an orthographic view: left and right, or bottom and top, in x and y
void VN_windowLimitsHoriz(__VN_Grafport *view, VN_Vector *limits);
void VN_windowLimitsVert(__VN_Grafport *view, VN_Vector *limits);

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

extern int32_t VN_optionRotoscopy; // = 1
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

// ---- Rulers ----

void VN_rulerDraw(VN_Ruler *ruler);
void VN_rulerSetActive(VN_Ruler *ruler, int active); // shows it and fits the view
int VN_rulerVertDopeSetView(__VN_Grafport *view);    // 1: the caller pops matrix and viewport; 0: no room
void vn_rulerTransfer(const VN_Ruler *from, VN_Ruler *to); // all fields, view pointer too

// ---- The scene viewer (scene_viewer.h) ----

VN_ElemDict *VN_viewerGetScene();     // that it shows, or null
void VN_viewerUpdateScene(int frame); // evaluates and redraws it
