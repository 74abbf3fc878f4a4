#pragma once

struct __VN_Dialog;
struct VN_Event;

// Extra windows beside the main one, each with a function that gets its events.

// window: the GL window, current then
using VN_UiWindowFunc = void (*)(VN_Event *event, int window, void *userData);

// index in the list, no GL window; -1 not opened; sizes out: as granted
int VN_uiOpenWindow(const char *title, int x, int y, int *width, int *height, void *userData,
                    VN_UiWindowFunc callback);
void VN_uiCloseWindow(int index); // other indexes stay
int VN_uiGetWindowID(int index);  // GL window, -1 none
void vn_uiDisableRedraw();        // REDRAW events of all these windows off
void vn_uiEnableRedraw();

// 1 passed on to the windows
int vn_uiHandleWindowEvent(__VN_Dialog *dialog, VN_Event *event, int device, int value);
