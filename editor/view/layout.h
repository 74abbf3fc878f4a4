#pragma once

#include "core/system/vector.h"

enum VN_Grafsize : int32_t;
struct __VN_Grafport;
struct __VN_Menu;
struct VN_Event;

// The screen layout: four views in two rows and two columns. One of them can fill the whole area, or span its width or
// height; what it covers is hidden.

int VN_windowReadInit(const char *path); // makes the views; 0, errno when unreadable, -1 when damaged
extern VN_Irect vn_layoutFrame;          // around the four views; the layout file tells

__VN_Grafport *vn_getLayoutWindow(int place); // as layout files number them: 1, 3, 5, 7; else null

// Views by their index in VN_template: the one beside, and the one above or below
inline int vn_viewBeside(int index)
{
    return index ^ 2;
}
inline int vn_viewAbove(int index)
{
    return index ^ 1;
}

// ---- Kinds of views

enum { NB_VIEW_KINDS = 9 }; // camera slots of a view, in the order of its camera menu
enum {
    VN_SLOT_PERSPECTIVE = 3,
    VN_SLOT_FCURVES = 5,
    VN_SLOT_SCHEMATIC,
    VN_SLOT_DOPESHEET,
    VN_SLOT_SPREADSHEET
};
enum { VN_ENTRY_INACTIVE = 9 }; // below the kinds in that menu

void VN_setCurrentCam(__VN_Grafport *view, int slot); // another kind, with its camera, rulers and settings

// The view's present settings go into the slot of its camera, whose index is the answer
int vn_windowSaveSlot(__VN_Grafport *view);
void vn_windowPrepareKind(__VN_Grafport *view,
                          int slot); // size and display of the kind that the view will be

void VN_windowSetFcurveActive();      // a view shows the f-curve editor
void VN_windowSetPerspectiveActive(); // the upper right one is shown, in perspective

// The perspective view shows the scene by its own camera, as it will be rendered. For the program that opens the screen
void VN_showSceneCamera();

// ---- Sizes. Only where it is said something is drawn

void VN_windowSizeSet(__VN_Grafport *view, VN_Grafsize size); // what was hidden for the former size returns
void vn_windowSizeBack(__VN_Grafport *view);                  // to normal; nothing when it is
// The camera in that slot has its field of view for the size that the view says: it was read, or shows the same larger
void vn_windowScaleHolds(const __VN_Grafport *view, int slot);
void vn_windowHideCovered();                                  // by what the views say of their sizes

void VN_windowZoomWin(__VN_Grafport *view);    // fills the view area
void VN_unZoomWindowWin(__VN_Grafport *view);  // back to its place
void VN_unZoomWindow(__VN_Grafport *view);     // draws the frames, too
void vn_windowZoomToggle(__VN_Grafport *view); // one or the other, and draws the frame

VN_Irect vn_inOtherArea(const VN_Irect &frame, const VN_Irect &from,
                        const VN_Irect &to); // the same part of it

// The views keep their parts of the area that had the size of VN_template's
void vn_layoutFollow(const VN_Irect &area);

// The user drags the corner where the four views meet
void vn_windowCustomLayout(VN_Event *event, int x, int y);
void vn_winCusLayDispMsg(); // the handle for that, with its help
void vn_winCusLayClear();   // away with it

// Views in windows of their own are closed while frames move, and opened again as they were
void vn_windowCloseDisplay(__VN_Grafport *view);
void vn_windowRestoreDisplay(__VN_Grafport *view);
void vn_windowCloseDisplayAll();
void vn_windowRestoreDisplayAll();
void vn_resetToggleFlag(); // forgets which are closed

// ---- Drawing

void VN_windowDraw(__VN_Grafport *view);        // frame and title bar
void VN_windowDrawAll();                        // background and all frames, not the dialogs
void vn_windowFrameRedraw(__VN_Grafport *view); // at once; of a view that shows a picture
void vn_windowDrawAllInBoth();                  // all frames, into both buffers of the main window
void vn_windowPopupSetPos(__VN_Grafport *view, __VN_Menu *menu); // places a view's menu
