#pragma once

#include "core/view/view.h"

// What the parts of the screen layout tell each other. Its four views lie in two rows and two columns.

enum { NB_VIEW_KINDS = 9 }; // camera slots of a view, in the order of its camera menu
enum { VN_SLOT_PERSPECTIVE = 3, VN_SLOT_FCURVES = 5, VN_SLOT_SCHEMATIC = 6, VN_SLOT_SPREADSHEET = 8 };

// The view's present settings go into the slot of its camera, whose index is the answer
int vn_windowSaveSlot(__VN_Grafport *view);
