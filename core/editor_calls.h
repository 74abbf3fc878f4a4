#pragma once

struct __VN_Grafport;
struct VN_GrafList;

// All functions of the editor that the core calls. Programs without an editor link core/no_editor.cpp instead. No other
// function of the editor may be called from the core.

bool vn_isPressed(int button); // whether a button of mouse or tablet is down now

// Marks views to be drawn again; null: all active ones, whatever they show. flags: VN_REFRESH_ bits; without
// VN_REFRESH_ALL only selected nodes are drawn
void VN_refreshSystem(__VN_Grafport *view, VN_GrafList *list, int flags);
void vn_refreshAll(); // only needed after drawing over the views: see editor/view/refresh.h

// Shows what the mouse buttons do. The texts aren't copied: pass literals only
void VN_statusDisplayMouse(const char *left, const char *middle, const char *right);
