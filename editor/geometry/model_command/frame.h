#pragma once

#include "core/geometry/model_command/frame.h"

struct __VN_Dialog;
struct __VN_GrafNode;
struct __VN_Model;
struct VN_Vector;

// Of the control points in the world; joints and models without geometry are where they stand
struct vn_WorldBox {
    VN_Vector min, max;
};

vn_WorldBox vn_worldBox(__VN_Model *root, bool withBranch);
// Until the user leaves the dialog; false: cancelled. Its items can still be read then. handle(dialog, item) may be null
using vn_ItemHandler = void (*)(__VN_Dialog *dialog, int item, void *data);

bool vn_askDialog(__VN_Dialog *dialog, int accept, int cancel, vn_ItemHandler handle = nullptr,
                  void *data = nullptr);

// Asks, and adds what the face becomes; null: nothing
__VN_GrafNode *vn_convertFace(__VN_Model *model);
