#pragma once

struct __VN_Grafport;
struct VN_Ctrlcam;

// The turntable of front, top and right views, by which the user turns their cameras.

void VN_ctrlCamInit(VN_Ctrlcam *control);
void VN_ctrlCamToggle(__VN_Grafport *view, int on);
void VN_camHandDrawCtrl(__VN_Grafport *view); // when it is shown
void VN_eraseTurnTable(__VN_Grafport *view);
void VN_ctrlButHandler(__VN_Grafport *view, int x, int y); // a press in it
