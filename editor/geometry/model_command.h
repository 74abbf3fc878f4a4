#pragma once

struct VN_Event;

void VN_polySelection();        // polls the mouse itself
int VN_booleanPerform(VN_Event **event); // 1 = done
int VN_dialogAnimBoolean();              // 1 = relation made
int VN_dialogInfoAnimBoolean();          // 1 = confirmed
void vn_patchMerge(VN_Event *event);
void vn_convertMeta2Mesh();
void vn_roundSelection(); // menu 110, down to vn_nurbsParametrization
void vn_clipSelection();
void vn_bevelPerform();
void vn_convert();
int vn_randomizeSelection(); // 0 = refused
int vn_symmetrySelection();  // 0 = refused
void vn_cleanupSelection();
void vn_subdivideSelection();
int VN_mergePerform();    // 0 = cancelled
int vn_dialogAlignment(); // 0 = no axis, or pick cancelled
void vn_recomputeNormal();
void vn_nurbsParametrization();

void VN_dialogGetText(); // 3D text
