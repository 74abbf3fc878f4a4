#pragma once

#include <stdint.h>

enum VN_DisplayType : int32_t;
struct __VN_Grafport;
struct VN_Event;

// How a view shows the scene: as lines in the main window, or in a window of its own

// Sets the view's display, a VN_DisplayType. 0: nothing has changed
int VN_dispModeToggle(__VN_Grafport *view, int mode);

int VN_displayModeHandle(__VN_Grafport *view, VN_Event *event); // the display menu; 1: changed
int VN_displayModeSetup(__VN_Grafport *view, VN_Event *event);  // the settings of its display; 1: changed

extern int32_t VN_optionRotoscopy; // = 1: displays over pictures exist

// Returns `type`, or VN_DISPLAY_WIRE and prints a message if it is unknown
int VN_dispModeConvert(__VN_Grafport *view, VN_DisplayType type);
void VN_drawOver2ShadeDo(__VN_Grafport *view); // changes lines over a picture to surfaces over it

// ---- Views with windows of their own

// SINGLE is an RGB window with one buffer, and so is PICTURE, which has a picture behind lines. DOUBLE has two
// buffers and a depth buffer; DOUBLE2 is the same
enum VN_WindowMode : int32_t {
    VN_WINDOW_SINGLE = 1,
    VN_WINDOW_CLOSED,
    VN_WINDOW_DOUBLE,
    VN_WINDOW_PICTURE,
    VN_WINDOW_DOUBLE2
};
void VN_dispModeWindOpen(__VN_Grafport *view, int windowMode);
void VN_displayModeClose(__VN_Grafport *view); // keeps the display type
void VN_displayWindowClose(int window);
void vn_endShading(__VN_Grafport *view); // deletes the materials, lights and textures of its window
void VN_displaySetHardAliasing(__VN_Grafport *view, int on); // smooths lines
void VN_rgbActiveSet(int on);                                // 0 has no effect while a view has such a window
