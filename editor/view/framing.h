#pragma once

struct VN_Camera;
struct VN_GrafList;
struct VN_Vector;

// frames the nodes' points; a flat box is widened in place
void VN_setCamPerspView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, VN_GrafList *list, int allNodes);

// frames the box; list may be null
void VN_setCamOrthoView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, VN_GrafList *list, int allNodes);
