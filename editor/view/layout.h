#pragma once

#include "core/system/vector.h"

enum VN_Grafsize : int32_t;
struct __VN_Grafport;
struct __VN_Menu;
struct VN_Event;

// The screen layout: four views in two rows and two columns. A view can be enlarged to the whole area, or to its width
// or height. The views that it covers are hidden.

int VN_windowReadInit(const char *path); // makes the views; returns 0, errno or -1: damaged file
extern VN_Irect vn_layoutFrame;          // around the four views, from the layout file

void VN_windowResetAll();   // resets the views before a scene or setup is read
void VN_windowRestoreAll(); // shows the views as the records say, after a scene or setup was read

__VN_Grafport *vn_getLayoutWindow(int index); // by its number in layout files: 1, 3, 5 or 7; else null

// Indices in VN_template of the view beside a view, and of the view above or below it
inline int vn_viewBeside(int index)
{
    return index ^ 2;
}
inline int vn_viewAbove(int index)
{
    return index ^ 1;
}

// ---- Kinds of views

enum { NB_VIEW_KINDS = 9 }; // a view has a camera slot for each, in the order of its camera menu
enum {
    VN_SLOT_PERSPECTIVE = 3,
    VN_SLOT_FCURVES = 5,
    VN_SLOT_SCHEMATIC,
    VN_SLOT_DOPESHEET,
    VN_SLOT_SPREADSHEET
};
enum { VN_ENTRY_INACTIVE = 9 }; // the entry below the kinds in the camera menu

void VN_setCurrentCam(__VN_Grafport *view, int slot); // changes the view's kind, camera, rulers and settings

// Saves the view's settings in the slot of its present camera, and returns the slot's index.
int vn_windowSaveSlot(__VN_Grafport *view);
// Sets size and display before the kind changes
void vn_windowPrepareKind(__VN_Grafport *view, int slot);

void VN_windowSetFcurveActive();      // makes sure that a view shows the f-curve editor
void VN_windowSetPerspectiveActive(); // shows the upper right view, in perspective

// Shows the scene through its own camera, as it will be rendered, in the perspective view. Call once the screen is
// open.
void VN_showSceneCamera();

// ---- Sizes. Nothing is drawn unless a comment says so

void VN_windowSizeSet(__VN_Grafport *view, VN_Grafsize size); // shows the views that the former size hid
void vn_windowRestoreSize(__VN_Grafport *view);               // back to normal size
// Stores the view's present height as the one for which the camera in a slot has its field of view. Call after the
// camera was read, or after a change of height that is to change the scale.
void vn_windowNoteHeight(const __VN_Grafport *view, int slot);
void vn_windowHideCovered(); // hides the views that enlarged views cover

void VN_windowZoomWin(__VN_Grafport *view);    // enlarges the view to the whole area
void VN_unZoomWindowWin(__VN_Grafport *view);  // back to its former place
void VN_unZoomWindow(__VN_Grafport *view);     // the same, and draws the frames
void vn_windowZoomToggle(__VN_Grafport *view); // enlarges the view, and draws the frames

// Returns the part of the area `to` that corresponds to `frame` in the area `from`
VN_Irect vn_inOtherArea(const VN_Irect &frame, const VN_Irect &from, const VN_Irect &to);

// Fits the views to a new area. Each keeps its share of the old one, VN_template.viewArea.
void vn_layoutFollow(const VN_Irect &area);

// Lets the user drag the corner where the four views meet.
void vn_windowCustomLayout(VN_Event *event, int x, int y);
void vn_winCusLayDispMsg(); // shows the handle and its help
void vn_winCusLayClear();   // removes the handle

// Closes the windows that views have of their own while their frames move, and opens them again afterwards.
void vn_windowCloseDisplay(__VN_Grafport *view);
void vn_windowRestoreDisplay(__VN_Grafport *view);
void vn_windowCloseDisplayAll();
void vn_windowRestoreDisplayAll();
void vn_resetToggleFlag(); // forgets which windows are closed

// ---- Drawing

void VN_windowDraw(__VN_Grafport *view);        // frame and title bar
void VN_windowDrawAll();                        // background and all frames, without dialogs
void vn_windowFrameRedraw(__VN_Grafport *view); // the frame of a view over a picture, at once
void vn_windowDrawAllInBoth();                  // all frames, into both buffers of the main window
void vn_windowPopupSetPos(__VN_Grafport *view, __VN_Menu *menu); // places a view's menu
