#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Grafport;
struct VN_Group;

// The screen page of a module: the module selector, two panels with groups of controls, views, and the status area. It
// is read from a file and lives as long as the process. VN_template, which holds the view layout, has the same type.

struct VN_Canvas {
    int32_t number;         // = -1; index in VN_appcol; stored in quick keys
    char *name;             // owned: the first line of the file, shown in the module selector
    VN_Irect titleZone;     // module selector
    int32_t transformOn;    // 1: scale, rotate or translate is on
    int32_t transformGroup; // 1 scale, 2 rotate, 3 translate
    int32_t axes[3];        // X, Y, Z: 1 if the axis is on
    VN_Irect panelZone1, panelZone2;
    int32_t groupCount1, groupCount2;
    VN_Group *groups1, *groups2; // owned
    int32_t nbViews;
    __VN_Grafport *views; // owned; only VN_template has views
    VN_Irect viewArea;
    VN_Irect zoomSaved; // frame of the zoomed view before it was zoomed
    VN_Irect statusZone;
    int32_t currentWindow; // = -1; the GL window that gets the input
    VN_Irect defined[5];   // the zones as the file defines them, in the order of the file
};

extern VN_Canvas VN_template; // the screen layout with all views; without a screen, it stays zeroed
