#pragma once

#include "core/geometry/model_command/frame.h"

struct __VN_Dialog;
struct __VN_GrafNode;
struct __VN_Model;

vn_WorldBox vn_worldBox(__VN_Model *root, bool withBranch);
bool vn_askDialog(__VN_Dialog *dialog, int accept, int cancel, vn_ItemHandler handle = nullptr,
                  void *data = nullptr);

// Asks, and adds what the face becomes; null: nothing
__VN_GrafNode *vn_convertFace(__VN_Model *model);
