#pragma once

struct __VN_Grafport;
struct VN_Camera;
struct VN_Frect;
struct VN_Picture;
struct VN_PictureBuf;
struct VN_PictureRGBA;

// Rotoscopy: a picture, or a sequence with a picture for each frame, is shown behind the scene of a view. The settings
// are in __VN_Grafport::rotoSettings.

void VN_initRotoscopy(__VN_Grafport *view); // sets the default settings
int VN_dialogDrawOver(__VN_Grafport *view); // lets the user choose the picture; 1: changed and valid

// ---- The pictures

// Returns 1 if the picture can be opened, and fills its header. header may be null.
int VN_dovPictValid(__VN_Grafport *view, VN_Picture *header);
// Shows the current frame's picture; 0: only if it isn't shown yet
void VN_overDrawDisplay(__VN_Grafport *view, int force);
int vn_dovDoubleBuffers(__VN_Grafport *view, int on); // 1: switched; redraw with force
// Writes a scaled copy into the current slot
void VN_dovPictScale(VN_PictureBuf *buffer, VN_PictureRGBA *picture, float scale);
void vn_releaseDrawOver(__VN_Grafport *view); // frees the pictures in memory
// Frees the pictures and their slots; call this before the number of slots changes
void vn_dropDrawOverSlots(__VN_Grafport *view);

// ---- Placement of the picture

int VN_dovPictSetPos(__VN_Grafport *view);     // sets scale and fit; 0: no valid picture
void VN_dovPictureOffset(__VN_Grafport *view); // computes the offset from pan and zoom
void VN_dovOffsetReset(__VN_Grafport *view);   // resets pan, and computes the offset without it
void VN_dovSetViewport(__VN_Grafport *view);   // fits viewport and aspect ratio to the picture
void vn_doRestoreFormat(__VN_Grafport *view);  // restores the scene's picture format

// ---- The camera follows the picture

// The right button zooms out, others in
void VN_dovCrop(__VN_Grafport *view, int x1, int x2, int y1, int y2, int button);
void VN_dovViewReset(__VN_Grafport *view); // resets zoom and pan, and redraws
void vn_dovCamReset(VN_Camera *camera);    // resets zoom and pan
// Makes the camera of a front, top or right view follow the zoom and pan of the picture
void VN_dovSetCamOrtho(__VN_Grafport *view, int unused1 = 0, int unused2 = 0);

// VN_doSaveCamPos keeps the camera for its kind of view, separately with and without zoom. VN_dovGetDefaultFovCam
// returns the kept field of view without zoom of a front, top or right view; *fov is unchanged if there is none.
void VN_doSaveCamPos(__VN_Grafport *view);
void VN_dovGetDefaultFovCam(__VN_Grafport *view, float *fov);

// Converts a point in rect to coordinates from -1 to 1.
void vn_viewportToNormalized2D(float x, float y, VN_Frect rect, float *nx, float *ny);
