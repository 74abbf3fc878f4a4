#pragma once

struct __VN_GrafNode;
struct __VN_Model;

// Asks what to convert the face to, and adds the result to the scene. Returns null if there is none
__VN_GrafNode *vn_convertFace(__VN_Model *model);
