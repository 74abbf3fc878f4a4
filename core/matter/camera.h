#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Model;
struct __VN_UserNode;
struct VN_ElemDict;
struct VN_Vector;

// A camera: the scene's, that of a view, or a renderer's working copy. "=" gives the value after VN_resetCamera. Views
// and renderers copy the whole record; such copies share name and user data with the original
struct VN_Camera {
    char *name;
    int16_t viewType; // VN_ViewType; 0 for cameras of the scene, VN_VIEW_PERSPECTIVE for a renderer's copy
    uint16_t schematicFlags; // VN_SCHEM_SHOW_ bits: what a schematic view shows
    int16_t orientMode;      // 0: the camera looks at `interest`; else `rotation` turns it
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
    float zoom; // = 1
    // = VN_FORMAT_CUSTOM_ASPECT; index of VN_fmtName, but damaged files may hold any number
    int32_t pictureFormat;
    float customAspect;                      // = VN_fmtAspect
    float customWidth, customHeight;         // = 1
    float aspect;                            // = 1; width / height; views write it
    float aspectScale;                       // = 1
    int32_t dofType;                         // VN_DepthOfField; 16 bits in files
    float focalLength;                       // = 50 mm
    float focusDistance;                     // = 20 feet; VN_FCV_FOCUS_DISTANCE
    float nearFocus, farFocus, outOfFocus;   // = 15 25 40; farFocus and outOfFocus below 0: infinite
    float nearDepth, farDepth, blurDepth;    // the same distances as negative z, in the renderer's copy only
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
    int16_t pixelRatioOn;    // always 0
    __VN_UserNode *userData; // owned by the scene's camera
};

enum VN_CameraMode : int32_t { VN_CAMERA_ORTHOGRAPHIC, VN_CAMERA_PERSPECTIVE };

// Depth of field: none, computed from the lens, or by the distances that the user gives; any other number counts as the
// last one. With VN_DOF_EXPLICIT the largest blur is a number of pixels, so a small test is more blurred than the final
// frame.
enum VN_DepthOfField : int32_t { VN_DOF_NONE, VN_DOF_LENS, VN_DOF_EXPLICIT };

// Kinds of views. VN_camIdConvert gives their indexes: front 0, top 1, right 2, perspective 3, orthographic 4, then the
// editors: f-curves 5, schematic 6, dope sheet 7, spreadsheet 8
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

// Picture formats: name and width / height. The last two hold the values that the user gave last
enum { VN_FORMAT_CUSTOM_ASPECT = 13, VN_FORMAT_CUSTOM_SIZE, VN_NB_FORMATS };
extern const char *const VN_fmtName[VN_NB_FORMATS];
extern float VN_fmtAspect[VN_NB_FORMATS];

// The cameras that a reset of the views restores, by the index of VN_camIdConvert
extern VN_Camera vn_camDefaults[9];

// ---- Life ----

VN_Camera *VN_newCamera(const char *name, int mode); // new, name copied; null out of memory
VN_Camera *copyCamera(VN_Camera *camera);            // new, with its own name; user data stays the source's

// To free a scene's camera call cameraFree, then disposeCamera
void cameraFree(VN_Camera *camera);     // frees the name, not the record
void disposeCamera(VN_Camera **camera); // frees the record, not its name; nulls the pointer

// Sets the defaults of the mode; name and view type stay. The pointer to user data is cleared, the data aren't freed
void VN_resetCamera(VN_Camera *camera, int mode);
void VN_resetCamProjPlane(VN_Camera *camera); // computes it from focal length, field of view and aspect

// Copies all settings and the view type, but not name, paths and user data
void VN_cameraTransfer(VN_Camera *source, VN_Camera *destination);

// ---- Views and picture formats ----

int VN_camIdConvert(int viewType); // index of the view type; 0 with a message for an unknown one
int camIsActive(int viewType);     // 1: a visible view is of this type

// Copies the default camera of a view type and returns 1. Name and user data still belong to the default: never free
// them
int VN_camGetDefaultFromId(int viewType, VN_Camera *camera);

// Gives the camera the aspect of a picture format, but doesn't store the format's number. Returns 1 if the aspect
// changed
int VN_camAspSet(VN_Camera *camera, int format);

// VN_camAspSet by the name that effects know; views follow the camera by themselves
void VN_changeCameraAspect(VN_Camera *camera, int format);

// ---- Matrix, framing, moves ----

// Camera to world: rows right, up, backward, position. An up-vector constraint sets the roll for the next call
void VN_camMat(VN_Camera *camera, float matrix[4][4]);

// Moves the camera so that a view shows a whole box; a flat box is widened in place. stretches 1: the box fills the
// view in both directions, as in the view of f-curves; 0: it keeps its proportions
void VN_setCamView(VN_Camera *camera, VN_Vector *min, VN_Vector *max, int stretches);

// These work on the scene's camera
void VN_selectCamera();
void VN_selectInterest();
void VN_showCamera(); // shows it and its interest in the views
void VN_hideCamera();
void vn_arbitraryView(); // faces the selected mesh's first selected polygon, or its first polygon
__VN_Elem *VN_camGetActive(VN_ElemDict *dict); // first live camera element, or null

// Turns the camera about its interest, in radians. In all moves a null camera stands for the active one
void VN_camOrbit(VN_ElemDict *dict, __VN_Elem *camera, float azimuth, float elevation);
void VN_camPan(VN_ElemDict *dict, __VN_Elem *camera, float dx, float dy); // view widths, view heights
void VN_camZoom(VN_ElemDict *dict, __VN_Elem *camera, int in);            // one step

// Turns the camera where it stands: its interest moves round it, in radians
void VN_camIntOrbit(VN_ElemDict *dict, __VN_Elem *camera, float azimuth, float elevation);

// Moves as on a walk, in scene units: forward on level ground, up, and back to a level view
void VN_camWalk(VN_ElemDict *dict, __VN_Elem *camera, float distance);
void VN_camElevator(VN_ElemDict *dict, __VN_Elem *camera, float height);
void VN_camResetTilt(VN_ElemDict *dict, __VN_Elem *camera);

// Moves the camera along its view, in scene units; positive = away from the interest
void VN_camDolly(VN_ElemDict *dict, __VN_Elem *camera, float distance);

// Moves the camera so that it shows an element; elem null: all elements of the chapter. selectedOnly leaves out
// elements that aren't selected
void VN_camFit(VN_ElemDict *dict, __VN_Elem *camera, __VN_Elem *elem, int chapter, int selectedOnly);

// The clipping planes of a view: world coordinates in front, top and right views, distances in others
void VN_getViewClipPlane(VN_Camera *camera, float *near, float *far);

// In front, top and right views: moves the point to a visible depth
void VN_getVisiblePlane(VN_Camera *camera, VN_Vector *point);

// The distance of a point from the camera; for orthographic cameras, measured along the view
float VN_vectorDistancectCam(VN_Camera *camera, const VN_Vector *point);
