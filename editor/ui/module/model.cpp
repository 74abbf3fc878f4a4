// The Model module: making and changing geometry.

#include <stdlib.h>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/dialog/dialog.h"
#include "core/editor_calls.h"
#include "core/geometry/mesh.h"
#include "core/geometry/model_command.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/module.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/deform/cluster.h"
#include "editor/deform/fitting.h"
#include "editor/deform/lattice.h"
#include "editor/deform/metaball.h"
#include "editor/effects/custom_effect.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/proportion.h"
#include "editor/geometry/solid_command.h"
#include "editor/geometry/surface_zip.h"
#include "editor/geometry/trim/trim_command.h"
#include "editor/info_dialog.h"
#include "editor/model/module.h"
#include "editor/model/point_edit.h"
#include "editor/ui/canvas.h"
#include "editor/ui/keymode/keys.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/ui/textlist.h"
#include "platform/gl/gl.h"

extern const VN_ModuleClient model;

int32_t VN_mdlMod = 0, VN_fastMeta = 1, VN_editTag = 0;

enum : int { SHOW_MENU = 150, SHOW_POINTS = 0, SHOW_LINES = 1, SHOW_TAGS = 5, SHOW_POLYGONS = 9 };

static void setMode(int mode)
{
    vn_clientSetMode(model, mode);
}

static void updateRelations()
{
    VN_updateGeometryRelation();
}

static void refreshSelected()
{
    VN_refreshSelected(1);
}

template <surfaceOpType Operation>
static void trim(VN_Event **)
{
    VN_nurbsTrimOrProj(Operation);
}

// ---- Clicks ----

enum ModelMode : int {
    DRAG_POINT = 40, // the modules share smaller numbers
    EXTRACT_CURVE,
    DRAW_CURVE,
    INSERT_POINT,
    COORDINATES,
    WEIGHT,
    WEIGHT_OF_TAGGED,
    DELETE_POINT,
    TAG_RECTANGLE,
    TAG_POINT,
    ATTACH_HOLE,
    DETACH_HOLE,
    MESH_VERTICES,
    MESH_EDGES,
    ADD_POLYGON,
    CUT,
    DRAW_FREE_SPLINE,
    DRAW_FREE_NURBS,
    DELETE_TRIM_CURVE,
    DELETE_PROJECTED_CURVE,
    DRAW_MESH,
    GO_ON_WITH_MESH,
    SELECT_POLYGONS_BY_TAGS,
    SELECT_POLYGONS_IN_RECTANGLE,
    SELECT_POLYGONS,
    SKIN
};

static int curveType = 0;
static VN_TagType tagType = VN_TAGTYPE_POINT;

static VN_ViewType kindOf(const VN_Event *event)
{
    return VN_ViewType(static_cast<const __VN_Grafport *>(event->data)->camera->viewType);
}

static bool isInScene(const VN_Event *event)
{
    const VN_ViewType kind = kindOf(event);
    return (kind >= VN_VIEW_FRONT && kind <= VN_VIEW_PERSPECTIVE) || kind == VN_VIEW_ORTHOGRAPHIC;
}

template <auto Function>
static void pointClick(VN_Event **event)
{
    if (!isInScene(*event))
        return;
    Function(*event);
    updateRelations();
}

static void dragPointClick(VN_Event **event)
{
    const bool isKey = kindOf(*event) == VN_VIEW_FCURVES;
    vn_dragPicked(*event);
    if (!isKey)
        VN_mdlStatusMessages();
}

template <int Tagged>
static void weightClick(VN_Event **event)
{
    vn_nurbsEditWeight(*event, Tagged);
    VN_mdlStatusMessages();
}

static void tagPointClick(VN_Event **event)
{
    VN_mdltag(*event, tagType);
}

// What a drawing mode shows for its time
static bool showsMore = false;
static int pointsShown, linesShown;

static void showDrawing()
{
    if (!showsMore) {
        pointsShown = VN_shwPnt;
        linesShown = VN_shwLin;
    }
    showsMore = true;
    VN_setShowFlag(SHOW_MENU, SHOW_POINTS, 1);
    VN_setShowFlag(SHOW_MENU, SHOW_LINES, 1);
}

static void drawingEnds()
{
    if (!showsMore)
        return;
    showsMore = false;
    VN_setShowFlag(SHOW_MENU, SHOW_POINTS, pointsShown);
    VN_setShowFlag(SHOW_MENU, SHOW_LINES, linesShown);
    VN_refreshSelectedBothBuffers(1);
}

static bool mayDraw(const VN_Event *event, const char *what)
{
    if (!isInScene(event))
        return false;
    if (vn_currentGrafList()->multiSelect)
        VN_systemNotice(what, "you must be in single selection mode.", "");
    return !vn_currentGrafList()->multiSelect;
}

// The click that makes a curve or a mesh is its first point, too. The others follow in the mode of inserting.
static void drawCurveClick(VN_Event **event)
{
    if (!mayDraw(*event, "To draw a spline,"))
        return;
    showDrawing();
    vn_addSpline(curveType);
    setMode(INSERT_POINT);
    vn_insertPoint(*event);
    VN_refreshAllControls();
}

static void drawMeshClick(VN_Event **event)
{
    if (!mayDraw(*event, "To draw a mesh,"))
        return;
    vn_addMesh();
    setMode(GO_ON_WITH_MESH);
    vn_insertPoint(*event);
}

static void goOnWithMeshClick(VN_Event **event)
{
    if ((*event)->code == gl::RIGHTMOUSE)
        return setMode(ADD_POLYGON);
    if (isInScene(*event))
        vn_insertPoint(*event);
}

template <int Flag, auto Function>
static void showing(VN_Event **event)
{
    VN_setShowFlag(SHOW_MENU, Flag, 1);
    vn_callCommand<Function>(event);
}

static void addPolygonClick(VN_Event **event)
{
    VN_setShowFlag(SHOW_MENU, SHOW_POINTS, 1);
    if (VN_insertMeshPolygon(*event))
        setMode(GO_ON_WITH_MESH);
}

static void skinClick(VN_Event **event)
{
    if (!isInScene(*event) && kindOf(*event) != VN_VIEW_SCHEMATIC)
        return;
    VN_graflistSetMultiSelection(vn_currentGrafList(), 1);
    if (!vn_doSkin(*event))
        vn_endMode();
    vn_showSelectionButtons();
}

// The curves picked so far make the skin.
static void skinEscaped(VN_Event *event)
{
    vn_doSkin(event);
    VN_graflistSetMultiSelection(vn_currentGrafList(), 0);
    vn_showSelectionButtons();
}

template <auto Function, int Mode>
static constexpr VN_ModuleMode polygons(const char *text)
{
    return {Mode,
            -1,
            text,
            "Select Polygon",
            "Unselect Polygon",
            "Toggle Polygon",
            showing<SHOW_POLYGONS, Function>};
}

static constexpr VN_ModuleMode modes[] = {
    {DRAG_POINT, -1, "Drag Point", "Pick Point", "Pick Point", "Pick Point", dragPointClick},
    vn_mode<vn_extractSpline>(EXTRACT_CURVE, -1, "Extract Curve", "Pick Curve", "Pick Curve", "End Mode",
                              vn_justEnd),
    {DRAW_CURVE, -1, "Add Point", "Add Point After", "Add Point Between", "Add Point Before", drawCurveClick},
    {INSERT_POINT, -1, "Add Point", "Add Point After", "Add Point Between", "Add Point Before",
     pointClick<vn_insertPoint>, nullptr, drawingEnds},
    {COORDINATES, -1, "Edit Coordinates", "Pick Point", "Pick Point", "Pick Point",
     pointClick<vn_editPointCoordinates>},
    {WEIGHT, -1, "Pick a point and drag mouse to modify its weight.", "Slow", "Medium", "Fast",
     weightClick<0>},
    {WEIGHT_OF_TAGGED, -1, "Drag mouse to modify weight of tagged points.", "Slow", "Medium", "Fast",
     weightClick<1>},
    {DELETE_POINT, -1, "Delete Point", "Delete Point", "Delete Point", "Delete Point",
     pointClick<vn_mdlDeletePoint>},
    {TAG_RECTANGLE, -1, "Rectangular Tag", "Tag Rectangle", "Untag Rectangle", "Toggle Tag Rectangle",
     vn_callCommand<vn_tagRectangle>},
    {TAG_POINT, -1, "Tag Point", "Tag Point", "Untag Point", "Toggle Tag Point", tagPointClick},
    {ATTACH_HOLE, -1, "Attach Hole", "Define Hole", "Define Hole", "End Mode", pointClick<vn_attachHole>,
     vn_justEnd},
    {DETACH_HOLE, -1, "Detach/Delete hole", "Detach Hole", "Delete Hole", "End Mode",
     pointClick<vn_detachDeleteHole>, vn_justEnd},
    {MESH_VERTICES, -1, "Vertex Functions", "Add Vertex", "Add Middle Vertex", "Remove Vertex",
     showing<SHOW_POINTS, VN_doAddVrtToMesh>},
    {MESH_EDGES, -1, "Edge Functions", "Add ONE Edge", "Add LINKED Edges", "Remove Edge",
     showing<SHOW_POINTS, VN_doAddEdgToMesh>},
    {ADD_POLYGON, -1, "Add Polygon", "Pick Vertex", "Accept Current Polygon", "End Mode", addPolygonClick,
     vn_justEnd},
    vn_mode<vn_modelCut>(CUT, -1, "Cut Curve/Surface", "Cut", "Cut", "End Mode", vn_justEnd),
    vn_mode<vn_freeFormDraw>(DRAW_FREE_SPLINE, -1, "Free form draw", "Draw", "Draw", "Draw"),
    vn_mode<vn_freeFormNurbsDraw>(DRAW_FREE_NURBS, -1, "Free form draw", "Draw", "Draw", "Draw"),
    vn_mode<VN_nurbsDelTrimOrProj, surfaceOpType(1)>(DELETE_TRIM_CURVE, -1, "Delete Trim Curve",
                                                     "Pick Trim Curve", "Pick Trim Curve", "End Mode",
                                                     vn_justEnd),
    vn_mode<VN_nurbsDelTrimOrProj, surfaceOpType(0)>(DELETE_PROJECTED_CURVE, -1, "Delete projection curve",
                                                     "Pick Projected Curve", "Pick Projected Curve",
                                                     "End Mode", vn_justEnd),
    {DRAW_MESH, -1, "Draw Mesh", "Add Point After", "Add Point Between", "Attach New Polygon", drawMeshClick,
     vn_justEnd},
    {GO_ON_WITH_MESH, -1, "Draw Mesh", "Add Point After", "Add Point Between", "Attach New Polygon",
     goOnWithMeshClick},
    polygons<VN_tagSelectPolygonMode, SELECT_POLYGONS_BY_TAGS>("Polygon Selection"),
    polygons<VN_rectSelectPolygonMode, SELECT_POLYGONS_IN_RECTANGLE>("Polygon Selection"),
    polygons<VN_polySelection, SELECT_POLYGONS>("Raycast Polygon Selection"),
    {SKIN, -1, "Skin Mode", "Pick/Unpick curves", "Unpick subsequent curves", "Skin", skinClick, nullptr,
     nullptr, skinEscaped},
};

// ---- Menus ----

static void showTags()
{
    VN_setShowFlag(SHOW_MENU, SHOW_TAGS, 1);
}

template <int Type>
static void drawCurve(VN_Event **)
{
    curveType = Type;
    setMode(DRAW_CURVE);
}

template <int Type>
static void tagPoints(VN_Event **)
{
    showTags();
    tagType = VN_TagType(Type);
    setMode(TAG_POINT);
}

static void tagRectangle(VN_Event **)
{
    showTags();
    setMode(TAG_RECTANGLE);
}

static void clearTags(VN_Event **)
{
    VN_tagClear(1);
}

static void skin(VN_Event **event)
{
    setMode(SKIN);
    vn_doSkin(*event);
}

static void clusterInfo(VN_Event **)
{
    showTags();
    __VN_GrafNode *node = nullptr;
    if (VN_graflistTypeCount(vn_currentGrafList(), VN_GRAF_MODEL, VN_GRAF_SUBMODEL, &node) == 1)
        VN_dialogClusterInfo(node);
    else
        displayStatusWarning("One model must be selected.");
}

template <int Shown>
static void showSurfaces(VN_Event **)
{
    for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (__VN_Model *system = vn_grafnodeModel(node); system && system->type == VN_MODELTYPE_META_SYSTEM) {
            static_cast<VN_MetaSystem *>(system->definition)->shown = Shown;
            vn_modelMarkChanged(system, VN_CHANGED_GEOMETRY);
        }
    VN_refreshAll(1);
}

template <int32_t *Switch>
static void toggle(VN_Event **event)
{
    *Switch = !*Switch;
    model.mark();
    if ((*event)->value == 1765)
        VN_refreshAll(1);
}

static void mark()
{
    const struct {
        int group, menu, entry, on;
    } marks[] = {{1765, 1765, 5, VN_shwInfl},
                 {1765, 1765, 6, VN_fastMeta},
                 {180, 80, 5, VN_editTag},
                 {180, 80, 6, VN_editProp}};
    for (const auto &[group, menu, entry, on] : marks)
        VN_menuStateSet(VN_MODULE_MODEL, group, menu, entry, 0, on);
}

static void readMetaballs(VN_Event **)
{
    if (char *name = VN_getFileName(".med", "", "Metaballs:")) {
        VN_readRuzaVaze(name);
        free(name);
    }
}

static void editMetaballs(VN_Event **)
{
    VN_dialogMetaballSettings(VN_getActiveMetaSystem(0));
}

// A deformation that would in the end deform its own curve or surface is taken back.
template <void (*Create)(VN_Event **, int), void (*Remove)(int), int Branch>
static void deform(VN_Event **event)
{
    Create(event, Branch);
    if (!VN_elemdictCheckCycle(&VN_RD, vn_currentDict()))
        return;
    VN_dialogRequest("Doing this operation would cause a cycle.", "The deformation was not set.", "", "Ok");
    ++VN_historyActive; // no undo brings it back
    Remove(Branch);
    --VN_historyActive;
}

static constexpr VN_ModuleCommand commands[] = {
    // Curves and surfaces
    vn_modeCommand(50, 1, DRAW_MESH),
    vn_modeCommand(50, 3, EXTRACT_CURVE),
    vn_modeCommand(50, 5, ATTACH_HOLE),
    vn_modeCommand(50, 7, CUT),
    vn_modeCommand(50, 11, DETACH_HOLE),
    vn_modeCommand(50, 14, DELETE_PROJECTED_CURVE),
    vn_modeCommand(50, 15, DELETE_TRIM_CURVE),
    {60, 0, drawCurve<0>},
    {60, 1, drawCurve<1>},
    {60, 2, drawCurve<2>},
    {60, 3, drawCurve<3>},
    {60, 4, drawCurve<4>},
    vn_modeCommand(60, 5, DRAW_FREE_SPLINE),
    vn_modeCommand(60, 6, DRAW_FREE_NURBS),
    vn_command<vn_mdlClose>(50, 2, updateRelations),
    vn_command<vn_createFace>(50, 4, updateRelations),
    vn_command<vn_dialogSplineMerge>(50, 6),
    vn_command<vn_patchMerge>(50, 8, VN_mdlStatusMessages),
    vn_command<vn_patchZip>(50, 9, VN_mdlStatusMessages),
    vn_command<vn_drafting>(50, 10, updateRelations),
    {50, 12, trim<surfaceOpType(0)>},
    {50, 13, trim<surfaceOpType(1)>},
    vn_command<vn_nurbsCrvSetup>(60, 7),
    vn_modeCommand(80, 0, DRAG_POINT),
    vn_modeCommand(80, 1, DELETE_POINT),
    vn_modeCommand(80, 2, INSERT_POINT),
    vn_modeCommand(80, 3, COORDINATES),
    {80, 5, toggle<&VN_editTag>},
    vn_command<vn_proportionalToggle>(80, 6),
    vn_command<vn_dialogProportional>(80, 7),
    vn_command<vn_extrusion>(81, 0),
    vn_command<vn_revolution>(81, 1),
    {81, 2, skin},
    vn_command<vn_fourSided>(81, 3, VN_mdlStatusMessages),
    vn_modeCommand(90, 0, WEIGHT),
    vn_modeCommand(90, 1, WEIGHT_OF_TAGGED),

    // Tags and clusters
    {100, 1, tagRectangle},
    vn_command<VN_tagAll>(100, 2, showTags),
    {100, 3, clearTags},
    vn_command<VN_tagInverse>(100, 4, showTags),
    vn_command<VN_dialogModelSetCluster>(100, 5, refreshSelected),
    {100, 6, clusterInfo},
    {105, 0, tagPoints<VN_TAGTYPE_POINT>},
    {105, 1, tagPoints<VN_TAGTYPE_U>},
    {105, 2, tagPoints<VN_TAGTYPE_V>},

    // Operations on what is selected
    vn_command<vn_roundSelection>(110, 0, VN_mdlStatusMessages),
    vn_command<vn_clipSelection>(110, 1, VN_mdlStatusMessages),
    vn_command<vn_inverseSelection>(110, 3, updateRelations),
    vn_command<vn_bevelPerform>(110, 4, VN_mdlStatusMessages),
    vn_command<vn_convert>(110, 5, updateRelations),
    vn_command<vn_randomizeSelection>(110, 6, updateRelations),
    vn_command<vn_symmetrySelection>(110, 7, VN_mdlStatusMessages),
    vn_command<vn_cleanupSelection>(110, 8, VN_mdlStatusMessages),
    vn_command<vn_subdivideSelection>(110, 9, updateRelations),
    vn_command<VN_mergePerform>(110, 10, VN_mdlStatusMessages),
    vn_command<vn_dialogAlignment>(110, 11, updateRelations),
    vn_command<VN_orderPerform>(110, 12, VN_mdlStatusMessages),
    vn_command<vn_dialogCurveControls>(110, 13, updateRelations),
    vn_command<vn_recomputeNormal>(110, 14, VN_mdlStatusMessages),
    vn_command<vn_nurbsParametrization>(110, 15, VN_mdlStatusMessages),
    vn_command<vn_freezeSelection, VN_FREEZE_ALL>(115, 0),
    vn_command<vn_freezeSelection, VN_FREEZE_SCALING>(115, 1),
    vn_command<vn_freezeSelection, VN_FREEZE_ROTATION>(115, 2),
    vn_command<vn_freezeSelection, VN_FREEZE_TRANSLATION>(115, 3),
    vn_command<vn_freezeSelection, VN_FREEZE_CONSTRUCTION>(115, 4),
    vn_command<VN_booleanPerform>(222, 0),
    vn_command<VN_dialogAnimBoolean>(222, 1),
    vn_command<VN_dialogInfoAnimBoolean>(222, 2),
    vn_modeCommand(252, 0, MESH_VERTICES),
    vn_modeCommand(252, 1, MESH_EDGES),
    vn_modeCommand(252, 2, ADD_POLYGON),
    vn_modeCommand(252, 3, SELECT_POLYGONS_BY_TAGS),
    vn_modeCommand(252, 4, SELECT_POLYGONS_IN_RECTANGLE),
    vn_modeCommand(252, 5, SELECT_POLYGONS),
    vn_command<VN_meshRefFrameCreate>(252, 6),
    vn_command<nurbsDump, 0>(540, 0),
    vn_command<nurbsDump, 1>(540, 1),
    vn_command<nurbsDump, 2>(540, 2),

    // Deformations of a model, and of a branch
    {191, 0, deform<vn_splineFittingCreate, vn_removeSplineFitting, 0>},
    vn_command<vn_deactivateSplineFitting, 0>(191, 1, VN_mdlStatusMessages),
    vn_command<vn_resetSplineFitting, 0>(191, 2, VN_mdlStatusMessages),
    vn_command<vn_freezeSplineFitting, 0>(191, 3, VN_mdlStatusMessages),
    vn_command<vn_removeSplineFitting, 0>(191, 4, VN_mdlStatusMessages),
    {192, 0, deform<vn_splineFittingCreate, vn_removeSplineFitting, 1>},
    vn_command<vn_deactivateSplineFitting, 1>(192, 1, VN_mdlStatusMessages),
    vn_command<vn_resetSplineFitting, 1>(192, 2, VN_mdlStatusMessages),
    vn_command<vn_freezeSplineFitting, 1>(192, 3, VN_mdlStatusMessages),
    vn_command<vn_removeSplineFitting, 1>(192, 4, VN_mdlStatusMessages),
    {194, 0, deform<vn_patchFittingCreate, vn_removePatchFitting, 0>},
    vn_command<vn_deactivatePatchFitting, 0>(194, 1, VN_mdlStatusMessages),
    vn_command<vn_resetPatchFitting, 0>(194, 2, VN_mdlStatusMessages),
    vn_command<vn_freezePatchFitting, 0>(194, 3, VN_mdlStatusMessages),
    vn_command<vn_removePatchFitting, 0>(194, 4, VN_mdlStatusMessages),
    {195, 0, deform<vn_patchFittingCreate, vn_removePatchFitting, 1>},
    vn_command<vn_deactivatePatchFitting, 1>(195, 1, VN_mdlStatusMessages),
    vn_command<vn_resetPatchFitting, 1>(195, 2, VN_mdlStatusMessages),
    vn_command<vn_freezePatchFitting, 1>(195, 3, VN_mdlStatusMessages),
    vn_command<vn_removePatchFitting, 1>(195, 4, VN_mdlStatusMessages),
    vn_command<vn_dialogGetLattice, 0>(224, 0),
    vn_command<vn_freezeLattice, 0>(224, 1),
    vn_command<vn_removeLattice, 0>(224, 2),
    vn_command<vn_deactivateLattice, 0>(224, 3),
    vn_command<vn_resetLattice, 0>(224, 4),
    vn_command<vn_dialogInfoLattice, 0>(224, 5),
    vn_command<vn_dialogGetLattice, 1>(225, 0),
    vn_command<vn_freezeLattice, 1>(225, 1),
    vn_command<vn_removeLattice, 1>(225, 2),
    vn_command<vn_deactivateLattice, 1>(225, 3),
    vn_command<vn_resetLattice, 1>(225, 4),
    vn_command<vn_dialogInfoLattice, 1>(225, 5),

    // Metaballs and effects
    {1765, 0, editMetaballs},
    vn_command<VN_addMetaball>(1765, 1),
    vn_command<VN_addMetaSystem>(1765, 2),
    {1765, 3, showSurfaces<1>},
    {1765, 4, showSurfaces<0>},
    {1765, 5, toggle<&VN_shwInfl>},
    {1765, 6, toggle<&VN_fastMeta>},
    vn_command<VN_metaSystemGrouping>(1765, 7),
    vn_command<VN_metaSystemSaveShape>(1765, 8),
    vn_command<VN_doPickShape>(1765, 9),
    vn_command<VN_metaSystemPreserveVolume>(1765, 10),
    vn_command<vn_convertMeta2Mesh>(1765, 11),
    {1765, 12, readMetaballs},
    vn_command<VN_cusEditParameters>(2099, 0),
    vn_command<VN_cusFreeze>(2099, 1),
    vn_command<VN_cusActivateEffect, 0>(2099, 2),
    vn_command<VN_cusActivateEffect, 1>(2099, 3),
};

const VN_ModuleClient model = {VN_MODULE_MODEL, commands, modes, &VN_mdlMod, VN_cusModelMenu, mark};

int VN_modelClient(VN_Event **event)
{
    if (const char *most = getenv("VN_MAX_NB_POL"); most && atoi(most) > 0)
        VN_nbPolMax = atoi(most);
    return vn_clientRun(model, event);
}

void VN_mdlStatusMessages()
{
    vn_clientShowMode(model);
}

FCURVE_MODE_SETTERS(mod, model)
