#pragma once

#include "core/model/view.h"

struct __VN_Grafport;
struct __VN_Menu;
struct VN_Event;
struct VN_Irect;

// The screen layout: four views in two rows and two columns. One of them can fill the whole area, or span its width or
// height; what it covers is hidden. What its files tell each other; all else is in view.h.

// Views by their index in VN_template: the one beside, and the one above or below
inline int vn_viewBeside(int index)
{
    return index ^ 2;
}
inline int vn_viewAbove(int index)
{
    return index ^ 1;
}

// ---- Kinds of views ----

enum { NB_VIEW_KINDS = 9 }; // camera slots of a view, in the order of its camera menu
enum {
    VN_SLOT_PERSPECTIVE = 3,
    VN_SLOT_FCURVES = 5,
    VN_SLOT_SCHEMATIC,
    VN_SLOT_DOPESHEET,
    VN_SLOT_SPREADSHEET
};
enum { VN_ENTRY_INACTIVE = 9 }; // below the kinds in that menu

// The view's present settings go into the slot of its camera, whose index is the answer
int vn_windowSaveSlot(__VN_Grafport *view);

// Size and display of the kind that the view will be; VN_setCurrentCam makes it that
void vn_windowPrepareKind(__VN_Grafport *view, int slot);

// The perspective view shows the scene by its own camera, as it will be rendered. For the program that opens the screen
void VN_showSceneCamera();

// ---- Sizes. Nothing is drawn ----

extern VN_Irect vn_layoutFrame; // around the four views; the layout file tells

void VN_windowSizeSet(__VN_Grafport *view, VN_Grafsize size); // what was hidden for the former size returns
void vn_windowSizeBack(__VN_Grafport *view);                  // to normal; nothing when it is
VN_Irect vn_inOtherArea(const VN_Irect &frame, const VN_Irect &from,
                        const VN_Irect &to); // the same part of it
void vn_layoutFollow(
    const VN_Irect &area);   // the views keep their parts of the area that had the size of VN_template's
void vn_windowHideCovered(); // by what the views say of their sizes
void vn_windowZoomToggle(__VN_Grafport *view); // zooms, and draws the frame

// Views in windows of their own are closed while frames move, and opened again as they were
void vn_windowCloseDisplay(__VN_Grafport *view);
void vn_windowRestoreDisplay(__VN_Grafport *view);
void vn_windowCloseDisplayAll();
void vn_windowRestoreDisplayAll();
void vn_endShading(__VN_Grafport *view); // its window forgets materials, lights and textures

// ---- Drawing ----

void vn_windowFrameRedraw(__VN_Grafport *view); // at once; of a view that shows a picture
void vn_windowDrawAllInBoth();                  // all frames, into both buffers of the main window

// ---- The four views get other proportions: the user drags the corner where they meet ----

void vn_windowCustomLayout(VN_Event *event, int x, int y);

__VN_Grafport *vn_getLayoutWindow(int place);            // as layout files number them: 1, 3, 5, 7; else null

int VN_windowReadInit(const char *path); // makes the views; 0, errno when unreadable, -1 when damaged
void VN_setCurrentCam(__VN_Grafport *view, int slot); // another kind, with its camera, rulers and settings
void VN_windowZoomWin(__VN_Grafport *view);           // fills the view area; no redraw
void VN_unZoomWindowWin(__VN_Grafport *view);         // back to its place; no redraw
void VN_unZoomWindow(__VN_Grafport *view);            // and redraws the frames
void vn_resetToggleFlag();                            // forgets which displays are closed for a while
void VN_windowSetFcurveActive();                      // a view shows the f-curve editor
void VN_windowSetPerspectiveActive();                 // the upper right one is shown, in perspective
void vn_winCusLayDispMsg(); // the handle that changes their proportions, with its help
void vn_winCusLayClear();   // away with it

void VN_windowDraw(__VN_Grafport *view); // frame and title bar
void VN_windowDrawAll();                 // background and all frames, not the dialogs

void vn_windowPopupSetPos(__VN_Grafport *view, __VN_Menu *menu);              // places a view's menu
