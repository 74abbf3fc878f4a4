#pragma once

struct VN_Camera;
struct VN_Vector;

void VN_initCamDefault(); // takes them from the layout, once it is read

// A view's camera back to a default: a perspective one keeps picture format and aspect, those of editors stay
void VN_camReset(VN_Camera *camera, VN_Camera *defaults);
void vn_camResetAllViews(); // of all visible views, without redrawing the scene

// moves the position; delta in camera axes while translateMode is VN_MANIP_LCL
void VN_addCamTrans(VN_Camera *camera, const VN_Vector *delta);
void VN_addCitTrans(VN_Camera *camera, const VN_Vector *delta); // moves the interest, by the same axes
void VN_addCamRot(VN_Camera *camera, const VN_Vector *angles);  // radians; turns about its POSITION
void VN_displayCamTrans(VN_Camera *camera);                     // position in panel cells 6 to 8
void VN_displayCitTrans(VN_Camera *camera);                     // interest in cells 6 to 8
void VN_displayCamRot(VN_Camera *camera);                       // cells 3 to 5, degrees
void VN_cameraReset();       // resets the cameras of all visible views; only the scene's own can be undone
void VN_camAndScnToOrigin(); // camera to the origin, scene and curves along; refused in LCL mode; no undo
void VN_setCamera(VN_Camera *camera); // settings dialog; null does nothing
void VN_pictureFormatDialog();
