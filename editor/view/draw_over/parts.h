#pragma once

struct __VN_Grafport;
struct VN_Camera;

// What the files of rotoscopy tell each other

void vn_releaseDrawOver(__VN_Grafport *view); // frees the pictures that it has read
void vn_dropDrawOver(__VN_Grafport *view);    // and their slots, whose number may change then
void vn_dovCamReset(VN_Camera *camera);       // no zoom and pan
void vn_doRestoreFormat(__VN_Grafport *view); // the picture format from before the picture
