#pragma once

struct __VN_GrafNode;
struct __VN_Model;

// Asks what a face is to become, and adds that. Null: nothing
__VN_GrafNode *vn_convertFace(__VN_Model *model);
