#pragma once

#include <stdint.h>

#include "core/model/view/draw_over.h"
#include "core/model/view/fastplay.h"

enum VN_DisplayType : int32_t;
enum VN_Grafsize : int32_t;
struct __VN_Menu;
struct __VN_Scrollbar;
struct __VN_StructSpdsheet;
struct VN_Camera;
struct VN_Ctrlcam;
struct VN_FastPlay;
struct VN_GrafList;
struct VN_GraphicProps;
struct VN_GridDef;
struct VN_Irect;
struct VN_Memocam;
struct VN_PickProjection;
struct VN_RotoSettings;
struct VN_Ruler;
struct VN_SprdSetup;
struct VN_VantWindow;
struct VN_Vector;

// Views: the windows that show the scene, its f-curves, the schematic, the dope sheet or a spreadsheet. The screen
// layout has four. Hosts and renderers have none, so every loop over the views has to work without any.
//
// All views are drawn in one place, once, before the program waits for the user. Changes are found by comparison:
// editor/view/refresh.h tells when a command has to report one.
//
// To draw something else into one view:
//
//     VN_windowSet(VN_DRAWING_BOTH, view);               // into both buffers, so that it is seen at once
//     VN_setGrafport(view);                              // coordinates are the world's now
//     ... draw
//     VN_unsetGrafport();
//     VN_windowUnset();
//
// The screenMatrix of the view's camera converts points of the world to pixels of the screen, as they were last drawn.

// All fields are saved and restored together
struct VN_DepthCue {
    int32_t dcAntialias;
    int32_t dcReference;            // = 1; 0 selected models, 1 all, 2 the camera's range
    int32_t dcNear, dcFar;          // = -1; z values; -1: not computed yet
    float dcClipNear, dcClipFar;    // clipping distances for which dcNear and dcFar were computed
    int32_t dcRed, dcGreen, dcBlue; // 0 to 255
};

struct VN_Ghost {
    int32_t ghActive; // shows ghosts
    int32_t ghAfter, ghBefore;
    float ghAfterColour[3], ghBeforeColour[3];         // = 0 0 255, 255 0 0; frames after and before
    int32_t ghKeysAfter, ghKeysBefore;                 // = 2
    float ghKeysAfterColour[3], ghKeysBeforeColour[3]; // = 51 0 168, 168 0 51
    int32_t ghAllKeys;
    int32_t ghStaticCount;
    struct {
        float colour[3];
        int32_t frame;
    } ghStatic[20]; // colours 0 to 1
};

// One view of the screen layout. The layout reader makes the four views in VN_template
struct __VN_Grafport {
    char *name; // title, owned
    // 1000 bottom left (C in the log), 1001 top left (A), 1002 bottom right (D), 1003 top right (B), -1 not placed
    int32_t position;
    int32_t visible;
    int32_t hilite; // highlighted; at most one view is
    int32_t active; // 0: refreshes skip it
    int32_t zoomed; // fills the view area
    VN_Grafsize sizeMode;
    VN_Irect frame; // in the system window, title bar included
    // Drawing area without the title bar and visible rulers; in a dope sheet the area of the keys. Read it with
    // VN_getWindowViewport
    VN_Irect viewport;
    VN_Irect viewportCopy; // area of the picture behind the drawing
    VN_Camera *camera;     // that of the current slot; its view type is the kind of the view
    VN_VantWindow *slots;  // owned, nine
    VN_GridDef *grid;
    VN_Ruler *vertRuler, *horizRuler;
    VN_Ctrlcam *ctrlCam;
    VN_Memocam *memoCams;
    VN_GraphicProps *gprops; // those of the current slot
    int32_t grafList;        // index in VN_grafLists; outside 0 .. VN_nbGrafLists - 1: shows no list
    VN_PickProjection *pickProjection; // owned
    int32_t glWindow;                  // = -1: draws in VN_sysid; else the view's own GL window
    int32_t bufferMode;                // = 2; 1 single-buffered, 3 and 5 double-buffered RGB, 2 closed
    __VN_Menu *cameraMenu, *displayMenu, *schematicMenu, *sprdMenu; // owned; setup files keep this order
    int32_t prevSlot;                                               // = VN_SLOT_SCHEMATIC; slot shown before
    VN_DisplayType displayType;
    VN_DisplayType altDisplayType; // = 1; the middle button switches to it
    VN_RotoSettings rotoSettings;
    VN_Ghost ghost;
    VN_FastPlay fastPlay;
    VN_DepthCue depthCue;
    VN_SprdSetup *sprdSetup;       // setup that a spreadsheet view shows
    __VN_StructSpdsheet *sheet;    // owned
    __VN_Scrollbar *scrollbars[2]; // vertical, horizontal; owned
};

// A camera slot, one for each kind of view, by the index of VN_camIdConvert; it owns what its members point to. Code
// that sets the camera of a view must set it here too
struct VN_VantWindow {
    VN_Camera *camera;
    VN_GridDef *grid;
    VN_Ruler *vertRuler, *horizRuler;
    VN_Ctrlcam *ctrlCam;
    VN_Memocam *memoCams; // four
    VN_GraphicProps *gprops;
    VN_Grafsize sizeMode;                       // VN_SIZE_WIDE for f-curves and spreadsheets
    VN_DisplayType displayType, altDisplayType; // = 0, 1
    // Copied as a whole from and to the view. Its pointers belong to the VIEW and are never freed from here
    VN_RotoSettings rotoSettings;
};

// The keys of the setup file stand in brackets
struct VN_GridDef {
    int32_t showGrid, showAxis, showRulers, showField; // (GRID_, AXIS_, RULER_, FIELD_VISIBLE)
    int32_t snap[3];                                   // x, y, z (X_, Y_, Z_AXIS_LOCK)
    float snapStep[3];                                 // (DELTA)
    float spacing[3];                                  // of the drawn grid (DISPLAY)
    int32_t magnet;                                    // 0 off, 1 to any point, 2 to tagged points (MAGNET)
    int32_t magnetType;                                // 0 to unselected nodes, 1 to all (MAGNET_TYPE)
};

struct VN_Ruler {
    __VN_Grafport *view; // not owned
    int32_t type;        // 1 horizontal, 2 vertical, 3 vertical of a dope sheet
    int32_t size;        // thickness in pixels; 30 for horizontal rulers, 60 for vertical ones
    float low, high;     // = -5, 5
    int32_t minTicks;    // about how many marks; 5 for horizontal rulers, 10 for vertical ones
    int32_t active;      // shown
};

struct VN_Ctrlcam {
    int32_t shown; // (CONTROLER)
    float angle;   // degrees, -180 to 180, 0 = not turned
    float step;    // = 1; degrees a click
};

struct VN_Memocam {
    int32_t used;
    int32_t visible;     // = 1
    int32_t left, right; // of its button
    VN_Vector position, interest;
    float roll, fov, angle;
    float near, far; // = 0.1, 32768 in perspective, else -32768, 32768
};

enum VN_DisplayType : int32_t {
    VN_DISPLAY_WIRE,
    VN_DISPLAY_SHADE,
    VN_DISPLAY_ROTO_W,
    VN_DISPLAY_ROTO_SH,
    VN_DISPLAY_DEPTH,
    VN_DISPLAY_GHOST,
    VN_DISPLAY_MATTE
};
enum VN_Grafsize : int32_t { VN_SIZE_NORMAL, VN_SIZE_WIDE, VN_SIZE_TALL };
// Flags of VN_refreshSystem
enum : int32_t {
    VN_REFRESH_CLEAR = 0x01,
    VN_REFRESH_ALL = 0x02,     // also draws nodes that aren't selected
    VN_REFRESH_GHOSTED = 0x04, // draws selected nodes that are ghosted as ghosts, not as boxes
    VN_REFRESH_BOTH = 0x08,    // draws into both buffers
    VN_REFRESH_DECOR = 0x10,   // draws the grid and the axes
    VN_REFRESH_SWAP = 0x20,    // swaps the buffers at the end
    // Only the frame has changed: dope sheets just draw their overlay, and schematic views nothing
    VN_REFRESH_OVERLAY = 0x40
};

extern __VN_Grafport *VN_mdlPers; // the view in the upper right corner, which starts in perspective

// ---- Which views there are. The functions with "Next" step from null to the first view, and return 0 behind the last

int VN_windowGetNext(__VN_Grafport **view);
int VN_windowGetNextVisible(__VN_Grafport **view);
int VN_windowGetNextActive(__VN_Grafport **view);  // only visible views that take part in refreshes
void VN_windowGetHilite(__VN_Grafport **view);     // the one that the user has marked, or null
void VN_windowViewGetHilite(__VN_Grafport **view); // the same; null, with a message, if it shows no scene
__VN_Grafport *VN_windowCamActive(int viewType);   // the first active view of a VN_ViewType, or null
int VN_getNbWindows();                             // number of views with a window of their own
int VN_windowIsActive(int displayType);            // 1: a view has this display type, visible or not
int VN_isShadeViewVisible();

// ---- What a view shows

bool vn_showsScene(const __VN_Grafport *view); // false for f-curves, schematic, dope sheet and spreadsheet
bool vn_isShaded(const __VN_Grafport *view);   // draws surfaces
VN_GrafList *vn_viewGrafList(const __VN_Grafport *view); // the list that it shows, or null

// ---- Displays ----

// Whether a view or dialog has an RGB window, and whether the program draws in RGB. A dialog sets both while it runs
// and then restores the old values
extern int32_t VN_rgbActive, VN_rgbmode;
