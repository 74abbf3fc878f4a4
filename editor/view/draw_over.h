#pragma once

struct __VN_Grafport;
struct VN_Camera;
struct VN_Frect;
struct VN_Picture;
struct VN_PictureBuf;
struct VN_PictureRGBA;

// Rotoscopy: a picture, or one of a sequence for each frame, lies behind the scene in a view. Its settings are
// __VN_Grafport::rotoSettings.

void VN_initRotoscopy(__VN_Grafport *view); // their defaults
int VN_dialogDrawOver(__VN_Grafport *view); // the user chooses the picture; 1 changed and valid

// ---- The pictures

// 1 it can be opened, and its header is filled, which may be null
int VN_dovPictValid(__VN_Grafport *view, VN_Picture *header);
void VN_overDrawDisplay(__VN_Grafport *view,
                        int force); // that of the current frame; 0: only if another one is shown
int vn_dovDoubleBuffers(__VN_Grafport *view, int on); // 1 switched: redraw with force
void VN_dovPictScale(VN_PictureBuf *buffer, VN_PictureRGBA *picture,
                     float scale);            // a smaller one for the current slot
void vn_releaseDrawOver(__VN_Grafport *view); // frees those that it has read
void vn_dropDrawOver(__VN_Grafport *view);    // and their slots, whose number may change then

// ---- Where they lie

int VN_dovPictSetPos(__VN_Grafport *view);     // scale and fit; 0 no valid picture
void VN_dovPictureOffset(__VN_Grafport *view); // offset from pan and zoom
void VN_dovOffsetReset(__VN_Grafport *view);   // offset without pan
void VN_dovSetViewport(__VN_Grafport *view);   // viewport and aspect follow the picture
void vn_doRestoreFormat(__VN_Grafport *view);  // the picture format from before the picture

// ---- The camera goes with the picture

void VN_dovCrop(__VN_Grafport *view, int x1, int x2, int y1, int y2,
                int button);               // the right button zooms out, others in
void VN_dovViewReset(__VN_Grafport *view); // undoes zoom and pan, redraws
void vn_dovCamReset(VN_Camera *camera);    // undoes them, and no more
void VN_dovSetCamOrtho(__VN_Grafport *view, int unused1, int unused2); // of front, top and right views

// What an orthographic camera sees without zoom is kept for each kind of view. *fov stays where there is nothing yet
void VN_doSaveCamPos(__VN_Grafport *view);
void VN_dovGetDefaultFovCam(__VN_Grafport *view, float *fov);

// -1 to 1 across rect
void vn_viewportToNormalized2D(float x, float y, VN_Frect rect, float *nx, float *ny);
