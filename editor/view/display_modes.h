#pragma once

#include <stdint.h>

enum VN_DisplayType : int32_t;
struct __VN_Grafport;
struct VN_Event;

// How a view shows the scene: as lines in the main window, or in a window of its own.

int VN_displayModeHandle(__VN_Grafport *view, VN_Event *event); // the display menu; 1 changed
int VN_displayModeSetup(__VN_Grafport *view, VN_Event *event);  // the settings of its display; 1 changed

extern int32_t VN_optionRotoscopy;                                // = 1; displays over pictures are there
int VN_dispModeConvert(__VN_Grafport *view, VN_DisplayType type); // it; no such type: WIRE and a message
void VN_drawOver2ShadeDo(__VN_Grafport *view); // lines over a picture become surfaces over it

// ---- Windows of their own

// Single-buffered RGB, also 4; double-buffered with depth, also 5
enum VN_WindowMode : int32_t { VN_WINDOW_SINGLE = 1, VN_WINDOW_DOUBLE = 3 };
void VN_dispModeWindOpen(__VN_Grafport *view, int windowMode);
void VN_displayModeClose(__VN_Grafport *view); // the display stays
void VN_displayWindowClose(int window);
void vn_endShading(__VN_Grafport *view); // its window forgets materials, lights and textures
void VN_displaySetHardAliasing(__VN_Grafport *view, int on); // smooth lines
void VN_rgbActiveSet(int on);                                // 0 only when no view has such a window
