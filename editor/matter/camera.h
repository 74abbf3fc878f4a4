#pragma once

struct VN_Camera;
struct VN_Vector;

// Cameras of views and of the scene

void VN_setCamera(VN_Camera *camera); // settings dialog; null does nothing
void VN_pictureFormatDialog();

// ---- Moving one

// Delta in camera axes while translateMode is VN_MANIP_LCL
void VN_addCamTrans(VN_Camera *camera, const VN_Vector *delta); // its position
void VN_addCitTrans(VN_Camera *camera, const VN_Vector *delta); // its interest
void VN_addCamRot(VN_Camera *camera, const VN_Vector *angles);  // radians, about its position
void VN_camAndScnToOrigin(); // camera to the origin, scene and curves along; refused in LCL mode; no undo

// Its numbers in the panel
void VN_displayCamTrans(VN_Camera *camera);
void VN_displayCitTrans(VN_Camera *camera);
void VN_displayCamRot(VN_Camera *camera);

// ---- Back to a default: a perspective one keeps picture format and aspect, those of editors stay

void VN_initCamDefault(); // takes the defaults from the layout, once it is read
void VN_camReset(VN_Camera *camera, VN_Camera *defaults);
void VN_cameraReset();      // of all visible views; only the scene's own can be undone
void vn_camResetAllViews(); // without redrawing the scene
