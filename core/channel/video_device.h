#pragma once

struct VN_ElemDict;

// Video and film: dialogs that record pictures on disk recorders and on film or grab them from there, and the video
// board, whose live picture can be a texture in the views.

void vn_dialogRecordAbekas();
void vn_dialogGrabAbekas();
void vn_dialogRecordAccom();
void vn_dialogGrabAccom();
void vn_dialogSolitaire();                         // film recorder
int vn_elemIsSirius(VN_ElemDict *dict, int index); // 1 = the 2D texture shows live video
void vn_siriusSetMatrix();                         // video matrix into the texture matrix
void vn_siriusResetMatrix(int texture);            // acts for 1 only
