// Draws shaded views: the scene with its materials, lights and textures, in a window of its own

#include <algorithm>
#include <stdlib.h>

#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/gprops.h"
#include "core/model/view.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "draw/gl_definitions.h"
#include "draw/gl_layer.h"
#include "draw/grid_plane.h"
#include "draw/node_points.h"
#include "draw/over_picture.h"
#include "draw/scene_draw.h"
#include "draw/view_projection.h"
#include "editor/devices/video_device.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/gadgets.h"
#include "editor/view/refresh.h"
#include "editor/view/refresh/part.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// Returns whether the view's window has materials, lights and textures of its own.
static bool hasDefinitions(const __VN_Grafport *view)
{
    // A glWindow of -1 means that the view has no window of its own, so nothing can be defined
    // there.
    return view->glWindow != -1 && vn_isShaded(view);
}

void VN_rgbRefresh()
{
    // Views over a picture are left out here, while views without a window are passed on and
    // skipped by VN_rgbRefreshOne.
    for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);)
        if (vn_isShaded(view) && !vn_isOverPicture(*view))
            VN_rgbRefreshOne(view, /*swap=*/1);
}

// Defines changed materials and textures again in each window, as each has its own definitions.
static void defineChanged(VN_ElemDict *dict, __VN_Grafport *drawn)
{
    // The lists are asked for once, with the settings of the view being drawn, and then serve all
    // windows. If both counts are 0, no window is switched at all.
    int nbMaterials = 0, nbTextures = 0, *materials = nullptr, *textures = nullptr;
    VN_matGetDirtyList(dict, &nbMaterials, &materials, drawn->gprops);
    VN_txtGetDirtyList(dict, &nbTextures, &textures, drawn->gprops);
    if (nbMaterials || nbTextures)
        for (__VN_Grafport *view = nullptr; VN_windowGetNextVisible(&view);) {
            if (!hasDefinitions(view))
                continue;
            // Definitions go to the current window, so each one has to be selected before its
            // materials and textures are defined.
            gl::winset(view->glWindow);
            VN_matDefineList(dict, nbMaterials, materials, view->gprops);
            if (view->gprops->texture.active) // switching textures on defines all of them
                VN_txtDefineList(dict, nbTextures, textures, view->gprops);
        }
    // The lists belong to this method. free accepts the null pointer that remains if a list was
    // never allocated.
    free(materials);
    free(textures);
    // The loop leaves another window selected, but prepare and the drawing after it go on in the
    // window of the drawn view.
    gl::winset(drawn->glWindow);
}

// Copies into props what the drawing takes from the view, its camera and the global fog, so it has
// to run again before each drawing. Without a grid definition, the grid settings in props keep
// their earlier values.
static void copySettings(const __VN_Grafport *view, VN_GraphicProps *props)
{
    const bool isPerspective = view->camera->viewType == VN_VIEW_PERSPECTIVE;
    props->material.matte = view->displayType == VN_DISPLAY_MATTE;
    props->camera = view->camera;
    if (const VN_GridDef *grid = view->grid) {
        props->showGrid = grid->showGrid && !props->material.matte;
        props->showAxis = grid->showAxis && !props->material.matte;
        // The plane names the two axes of the grid that the camera looks at, and these pick the
        // matching two of the spacings.
        const VN_GridPlane plane = vn_gridPlane(*view->camera);
        props->gridStepU = grid->spacing[plane.u];
        props->gridStepV = grid->spacing[plane.v];
    }

    const VN_Fog &fog = VN_defaultControl.fog;
    // Fog depends on perspective: in other views it stays off even if it is switched on in the
    // global settings.
    props->fog = isPerspective && fog.fogactiv;
    props->fogStart = fog.fostrt;
    props->fogEnd = fog.fostop;
    const VN_GpropsGbl *shared = props->glbVar;
    // Fog fades into one of three colours: the fog's own if icons are off, the user's background
    // if that is switched on and props isn't for a viewer, or else the colour that the window is
    // cleared with.
    if (!props->icons)
        props->fogColor = {fog.fored, fog.fogreen, fog.foblue, 1};
    else if (shared && shared->wireBgOn && !props->inViewer)
        props->fogColor = {shared->wireBg.red, shared->wireBg.green, shared->wireBg.blue, 1};
    else
        props->fogColor = props->clearColor;
}

// Depth buffering is off while the picture is drawn, so that it neither hides the scene nor is
// hidden by depths, and on again for the scene itself. Call after the window was cleared and
// before the scene is drawn.
static void drawPictureBehind(__VN_Grafport *view)
{
    view->rotoSettings.dovShown = -1;
    VN_zbuffers(/*on=*/0);
    VN_overDrawDisplay(view, !VN_playBackRun);
    VN_zbuffers(/*on=*/1);
}

// The user has interrupted the drawing: leave out textures, or else change to lines.
static void showLess(__VN_Grafport *view)
{
    VN_GraphicProps *props = view->gprops;
    // Goes one step at a time. The first interruption only switches off textures and keeps the
    // view shaded; a further one finds them off and changes the view to lines.
    if (props->texture.active) {
        props->texture.active = 0;
        return;
    }
    VN_dispModeToggle(view, VN_DISPLAY_WIRE);
    VN_windowGadjet(view, VN_PART_NONE, /*frontBuffer=*/1);
}

// Sets the viewport, the aspect ratio and the screen matrix. The drawing of the scene sets the projection from the
// camera's window.
static void followCamera(__VN_Grafport *view)
{
    const VN_Irect &area = view->viewport;
    // The view is set up from an identity matrix, and the pair of push and pop gives the caller
    // its matrix back.
    gl::pushmatrix();
    gl::loadmatrix(VN_identite);
    VN_setView(view, area.xmin, area.xmax, area.ymin, area.ymax, /*setViewport=*/1);
    gl::popmatrix();
    if (view->camera->viewType != VN_VIEW_PERSPECTIVE)
        return;
    VN_Frect seen;
    VN_computePersProj(view, &seen);
    // The camera's window holds left, right, bottom and top in this order.
    const float window[] = {seen.left, seen.right, seen.bottom, seen.top};
    std::copy_n(window, 4, view->camera->window);
}

// Makes the view's window current and brings its definitions and settings up to date. The order
// matters: the window has to be selected before anything is defined in it, and the settings have
// to be copied before vn_siriusRefresh gets them. The window stays selected, so callers save the
// earlier one first.
static void prepare(__VN_Grafport *view, VN_ElemDict *dict)
{
    gl::winset(view->glWindow);
    followCamera(view);
    VN_glDefineLighting(); // with the current ambience
    defineChanged(dict, view);
    copySettings(view, view->gprops);
    vn_siriusRefresh(dict, view->gprops);
}

namespace
{
// Moves the clipping planes of a camera without perspective nearer to the scene while it is drawn. Depths are spread
// evenly between the planes, which is too coarse for small models: their parts would show through each other.
class FineDepths
{
  public:
    // Keeps the camera's planes in any case, so that the destructor can put them back even if the
    // constructor returns early and changes nothing.
    explicit FineDepths(VN_Camera *drawn)
        : camera(drawn), nearPlane(drawn->nearPlane), farPlane(drawn->farPlane)
    {
        constexpr float coarse = 8192, room = 200; // in heights of the view
        const VN_Vector sight = camera->interest - camera->position;
        const float height = camera->fov, distance = length(sight);
        VN_GrafList *list = vn_currentGrafList();
        // Only orthographic cameras with a valid height and direction are changed, and only if
        // their planes are far apart. With a height of 10, that means at least 81920.
        if (camera->mode != VN_CAMERA_ORTHOGRAPHIC || !list || !(height > 0 && distance > 0) ||
            farPlane - nearPlane < coarse * height)
            return;

        // Both depths start at the point of interest, which therefore stays between the planes
        // even if no node adds a point.
        struct Depths {
            VN_Vector from, ahead;
            float nearest, farthest;
        } depths = {camera->position, sight * (1 / distance), distance, distance};
        // The callback can't capture anything, so it gets the depths through this array of
        // pointers.
        void *data[] = {&depths};
        const auto include = [](VN_Vector *point, int, void **userData) {
            auto &[from, ahead, nearest, farthest] = *static_cast<Depths *>(*userData);
            // As ahead has length 1, this is the distance from the camera along the line of sight,
            // negative for points behind it.
            const float depth = dot(*point - from, ahead);
            nearest = std::min(nearest, depth);
            farthest = std::max(farthest, depth);
        };
        for (__VN_GrafNode *node : vn_nodes(list))
            if (node->display != VN_SHOW_HIDDEN && node->type != VN_GRAF_FCURVE)
                vn_traverseBoundsWithin(node, include, data, height);
        // The planes only move inwards. With a height of 10, planes at 1 and 100000 and a scene
        // from 80 to 130, the near plane stays at max(1, 80 - 2000) = 1, and the far plane comes
        // to min(100000, 130 + 2000) = 2130.
        camera->nearPlane = std::max(nearPlane, depths.nearest - room * height);
        camera->farPlane = std::min(farPlane, depths.farthest + room * height);
    }
    ~FineDepths()
    {
        camera->nearPlane = nearPlane;
        camera->farPlane = farPlane;
    }
    // A copy would put the planes back a second time, perhaps after somebody else has set them.
    FineDepths(const FineDepths &) = delete;

  private:
    VN_Camera *camera;
    const float nearPlane, farPlane;
};
} // namespace

void vn_refreshShadedParts(__VN_Grafport *view, const std::vector<gl::Box> &parts,
                           const std::function<std::vector<__VN_GrafNode *>(const gl::Box &)> &nodesIn)
{
    VN_ElemDict *dict = vn_currentDict();
    const int window = gl::winget();
    prepare(view, dict);
    gl::pushviewport();
    // Declared after prepare, which sets up the view with the camera's own planes, and kept for
    // all parts, so that they share the same depths.
    const FineDepths fine(view->camera);
    for (const gl::Box &part : parts) {
        const std::vector<__VN_GrafNode *> nodes = nodesIn(part);
        const vn_ModelNodes models(nodes.begin(), nodes.end());
        // The mask confines both the clearing and the drawing to the part, so the rest of the
        // picture stays. popviewport brings back the earlier mask.
        gl::scrmask(part.left, part.right, part.bottom, part.top);
        VN_glClear(view->gprops);
        VN_sceneDrawAntialias(dict, view->camera, view->gprops, &models);
        VN_stopActivity();
    }
    gl::popviewport();
    // Swapped once after the last part, so that the parts appear together.
    gl::swapbuffers();
    gl::winset(window);
}

// In seconds, set by VN_rgbRefreshOne just before it draws the scene.
static double drawingStart = 0;

// Each drawing goes on for half a second, since an Escape that ends a mode isn't meant to stop the drawing.
int VN_stopFunction()
{
    constexpr double patience = 0.5;
    // The key is asked for only when the time is over: in a drawing begun at 10.0, a call at 10.4
    // returns false at once, and one at 10.6 depends on Escape.
    return irix::now() - drawingStart > patience && VN_isSupraModeValid(VN_KEYMODE_ESCAPEMODE);
}

// Draws one view completely, and does nothing if it lacks a window or settings or if there is no
// scene dictionary. With swap 0, the buffers aren't swapped here.
void VN_rgbRefreshOne(__VN_Grafport *view, int swap)
{
    VN_ElemDict *dict = vn_currentDict();
    if (view->glWindow == -1 || !view->gprops || !dict)
        return;

    const int window = gl::winget();
    prepare(view, dict);
    VN_glClear(view->gprops);
    if (view->displayType == VN_DISPLAY_ROTO_SH)
        drawPictureBehind(view);
    drawingStart = irix::now();
    const FineDepths fine(view->camera);
    const int stopped = VN_sceneDrawAntialias(dict, view->camera, view->gprops);
    VN_stopActivity();
    if (stopped)
        showLess(view);
    // showLess may have changed the display mode, so the window is tested again before it is used.
    if (swap && view->glWindow != -1) {
        gl::winset(view->glWindow);
        gl::swapbuffers();
    }
    gl::winset(window);
}

// Sets up the GL state of one view, or of all active ones if only is null. Views without
// definitions of their own are skipped, and the window that was current before is selected again
// at the end.
void VN_initShadeViewLowLevel(__VN_Grafport *only)
{
    const auto begin = [](__VN_Grafport *view) {
        if (!hasDefinitions(view))
            return;
        gl::winset(view->glWindow);
        VN_glStateInitLowLevel(vn_currentDict(), view->gprops);
        gl::swapbuffers();
    };
    const int window = gl::winget();
    if (only)
        begin(only);
    else
        for (__VN_Grafport *view = nullptr; VN_windowGetNextActive(&view);)
            begin(view);
    gl::winset(window);
}
