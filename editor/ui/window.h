#pragma once

struct __VN_Dialog;
struct VN_Event;

// Extra windows besides the main one. Each has a function that gets its events.

// window: the GL window, which is current during the call
using VN_UiWindowFunc = void (*)(VN_Event *event, int window, void *userData);

// Returns an index in the list of windows, not a GL window; -1: not opened. width and height return the size that was
// granted
int VN_uiOpenWindow(const char *title, int x, int y, int *width, int *height, void *userData,
                    VN_UiWindowFunc callback);
void VN_uiCloseWindow(int index); // the other indexes stay valid
int VN_uiGetWindowID(int index);  // the GL window; -1: none
void vn_uiDisableRedraw();        // switches off REDRAW events for all these windows
void vn_uiEnableRedraw();

// Returns 1 if the event was passed on to the windows
int vn_uiHandleWindowEvent(__VN_Dialog *dialog, VN_Event *event, int device, int value);
