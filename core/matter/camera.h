#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Model;
struct __VN_UserNode;
struct VN_ElemDict;
struct VN_Vector;

// What sees a scene: the scene's camera, the one of each view, and a renderer's working copy. "=" is the value after
// VN_resetCamera. Views and renderers copy it whole; such copies share name and user data with the original
struct VN_Camera {
    char *name;
    int16_t viewType;        // VN_ViewType, 0 for scene cameras (renderers set 2003)
    uint16_t schematicFlags; // the unsigned word: 1 light, 2 model, 4 motion, 8 matter
    int16_t orientMode;      // 0 aimed at the interest, else three angles
    int16_t mode;            // VN_CameraMode
    VN_Vector position;      // = 0 0 100
    VN_Vector interest;
    VN_Vector rotation; // radians: yaw (about Y), pitch (about X), roll
    float nearPlane;    // = .1
    float farPlane;     // = 32768
    int16_t autoFov;
    float fov;          // = pi/4; orthographic: visible height = 20
    int16_t pictureFit; // pan and zoom are on
    float pan[2];
    float zoom;                              // = 1
    int32_t pictureFormat;                   // = 13; 0..14, clamp before indexing the tables
    float customAspect;                      // = VN_fmtAspect
    float customWidth, customHeight;         // = 1
    float aspect;                            // = 1; width / height; views write it
    float aspectScale;                       // = 1
    int32_t dofType;                         // VN_DepthOfField; 16 bits in files
    float focalLength;                       // = 50 mm
    float focusDistance;                     // = 20 feet; VN_FCV_FOCUS_DISTANCE
    float nearFocus, farFocus, outOfFocus;   // = 15 25 40; far and out below 0 = infinite
    float nearDepth, farDepth, blurDepth;    // the same as negative z, in the renderer's copy only
    float fStop;                             // = 5.6
    float maxCoc;                            // = 20 pixels
    int16_t fileFlag;                        // file code 18, unread
    __VN_Model *positionPath, *interestPath; // borrowed
    int16_t layoutFlag;                      // = 1
    float pathValues[2];
    int16_t pathFlag2;        // unread
    float window[4];          // left, right, bottom, top at the near plane
    float screenMatrix[4][4]; // world to pixels
    int16_t projPlaneActive;
    float projPlaneDistance, projPlaneWidth, projPlaneHeight;
    float projPlaneOffset[2];
    float frustum[6]; // left, right, bottom, top, near, far
    int16_t fieldGuide;
    int16_t pixelRatioOn;    // set by nobody: 0
    __VN_UserNode *userData; // owned by the scene's camera
};

enum VN_CameraMode : int32_t { VN_CAMERA_ORTHOGRAPHIC, VN_CAMERA_PERSPECTIVE };

// Nothing blurs, as a lens would do it, or by the distances that the user gives: any other number. That blur counts in
// pixels, so a small test is more blurred than the final frame.
enum VN_DepthOfField : int32_t { VN_DOF_NONE, VN_DOF_LENS, VN_DOF_EXPLICIT };

// Kinds of views. Their indexes, as VN_camIdConvert gives them: front 0, top 1, right 2, perspective 3, orthographic 4,
// then the editors: f-curves 5, schematic 6, dope sheet 7, spreadsheet 8
enum VN_ViewType : int32_t {
    VN_VIEW_FRONT = 2000, // shows X and Y
    VN_VIEW_TOP,          // X and Z
    VN_VIEW_RIGHT,        // Z and Y
    VN_VIEW_PERSPECTIVE,
    VN_VIEW_FCURVES,
    VN_VIEW_SCHEMATIC = 2007,
    VN_VIEW_DOPESHEET,
    VN_VIEW_ORTHOGRAPHIC, // along an axis of the user's choice
    VN_VIEW_SPREADSHEET
};

// Picture formats: name and width / height. 13 "Custom aspect" and 14 "Custom size" hold what the user gave last
extern const char *const VN_fmtName[15];
extern float VN_fmtAspect[15];

// What a reset of the views puts back, by the index of VN_camIdConvert
extern VN_Camera vn_camDefaults[9];

// ---- Life ----

VN_Camera *VN_newCamera(const char *name, int mode); // new, name copied; null out of memory
VN_Camera *copyCamera(VN_Camera *camera);            // new, with its own name; user data stays the source's

// A scene's camera goes with cameraFree, then disposeCamera
void cameraFree(VN_Camera *camera);     // its name, not the record
void disposeCamera(VN_Camera **camera); // the record, not its name; nulls the pointer

// Defaults of the mode; name and view type stay. User data is forgotten, not freed
void VN_resetCamera(VN_Camera *camera, int mode);
void VN_resetCamProjPlane(VN_Camera *camera); // projection plane from focal length, field of view and aspect

// All settings and the view type; not name, paths and user data
void VN_cameraTransfer(VN_Camera *source, VN_Camera *destination);

// ---- Views and picture formats ----

int VN_camIdConvert(int viewType); // index of the view type; 0 with a message for an unknown one
int camIsActive(int viewType);     // 1: a visible view is of this type

// 1: the view type's default, copied whole: name and user data stay the default's, never free them
int VN_camGetDefaultFromId(int viewType, VN_Camera *camera);

// Takes the aspect of a picture format, not the format itself; 1: it changed
int VN_camAspSet(VN_Camera *camera, int format);
void VN_changeCameraAspect(VN_Camera *camera, int format); // takes it, and redraws the views that show it

// ---- Matrix, framing, moves ----

// Camera to world: rows right, up, backward, position. An up-vector constraint sets the roll for the next call
void VN_camMat(VN_Camera *camera, float matrix[4][4]);

// frames a box, widened in place when flat; 0 fits the view, 1 stretches to it (f-curves)
void VN_setCamView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, int keepAspect);

// Of the scene's camera
void VN_selectCamera();
void VN_selectInterest();
void VN_showCamera();
void VN_hideCamera();
void vn_arbitraryView(); // the scene's camera looks straight at the selected mesh's first selected polygon, or its first one
__VN_Elem *VN_camGetActive(VN_ElemDict *dict); // first live camera element, or null

// radians, about the interest; in all moves camera null: the active one
void VN_camOrbit(VN_ElemDict *dict, __VN_Elem *camera, float azimuth, float elevation);
void VN_camPan(VN_ElemDict *dict, __VN_Elem *camera, float dx, float dy); // view widths, view heights
void VN_camZoom(VN_ElemDict *dict, __VN_Elem *camera, int in);            // one step

// Turns the camera where it stands: its interest goes round it, in radians
void VN_camIntOrbit(VN_ElemDict *dict, __VN_Elem *camera, float azimuth, float elevation);

// A visitor's moves, in scene units: on level ground the way he looks, up, and his look to the horizon
void VN_camWalk(VN_ElemDict *dict, __VN_Elem *camera, float distance);
void VN_camElevator(VN_ElemDict *dict, __VN_Elem *camera, float height);
void VN_camResetTilt(VN_ElemDict *dict, __VN_Elem *camera);

// scene units, positive = away from the interest
void VN_camDolly(VN_ElemDict *dict, __VN_Elem *camera, float distance);

// elem null: the whole chapter; with an elem chapter is not read
void VN_camFit(VN_ElemDict *dict, __VN_Elem *camera, __VN_Elem *elem, int chapter, int selectedOnly);

// front, top, right: world coordinates; others: distances
void VN_getViewClipPlane(VN_Camera *camera, float *near, float *far);

// front, top, right: puts point at a visible depth
void VN_getVisiblePlane(VN_Camera *camera, VN_Vector *point);

// straight, in orthographic cameras along the view
float VN_vectorDistancectCam(VN_Camera *camera, const VN_Vector *point);
