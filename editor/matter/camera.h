#pragma once

struct VN_Camera;
struct VN_Vector;

// Cameras of views and of the scene

void VN_setCamera(VN_Camera *camera); // dialog for the settings; null: does nothing
void VN_pictureFormatDialog();

// ---- Movements

// delta: in the axes of the camera while translateMode is VN_MANIP_LCL
void VN_addCamTrans(VN_Camera *camera, const VN_Vector *delta); // moves its position
void VN_addCitTrans(VN_Camera *camera, const VN_Vector *delta); // moves its interest
void VN_addCamRot(VN_Camera *camera, const VN_Vector *angles);  // radians; rotates about its position
void VN_camAndScnToOrigin(); // the camera, and the scene with its curves; refused while translateMode is VN_MANIP_LCL

// Show numbers of the camera in the panel
void VN_displayCamTrans(VN_Camera *camera); // position
void VN_displayCitTrans(VN_Camera *camera); // interest
void VN_displayCamRot(VN_Camera *camera);   // rotation

// ---- Reset to defaults. Perspective cameras keep the picture format and aspect; cameras of editors don't change

void VN_initCamDefault(); // stores the defaults from the layout, once it is read
void vn_camRefreshViews(VN_Camera *camera); // fits the views that use this camera to its aspect ratio
void VN_camReset(VN_Camera *camera, VN_Camera *defaults);
void VN_cameraReset();      // resets all visible views; undo only restores the scene's own camera
void vn_camResetAllViews(); // without redrawing the scene
