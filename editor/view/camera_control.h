#pragma once

struct __VN_Grafport;
struct VN_Ctrlcam;

// The camera control: a turntable in front, top and right views that turns their cameras

void VN_ctrlCamInit(VN_Ctrlcam *control);
void VN_ctrlCamToggle(__VN_Grafport *view, int on);
void VN_camHandDrawCtrl(__VN_Grafport *view); // draws it if it is shown
void VN_eraseTurnTable(__VN_Grafport *view);
void VN_ctrlButHandler(__VN_Grafport *view, int x, int y); // handles a press on it
