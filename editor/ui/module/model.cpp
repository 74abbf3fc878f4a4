// The Model module: making and changing geometry.

#include <stdlib.h>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/database/shown_parts.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/mesh.h"
#include "core/geometry/spline_types.h"
#include "core/geometry/trim/trim.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/dump.h"
#include "core/model/edited_models.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/tag_points.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "editor/deform/cluster_dialogs.h"
#include "editor/deform/fitting_commands.h"
#include "editor/deform/lattice_commands.h"
#include "editor/deform/metaball.h"
#include "editor/effects/custom_effect.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/extrude_command.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/proportion_dialog.h"
#include "editor/geometry/revolve_command.h"
#include "editor/geometry/trim/trim_command.h"
#include "editor/geometry/zip_command.h"
#include "editor/info_dialog.h"
#include "editor/matter/pick_command.h"
#include "editor/model/commands.h"
#include "editor/model/point_edit.h"
#include "editor/ui/canvas.h"
#include "editor/ui/file_lists.h"
#include "editor/ui/keymode/keys.h"
#include "editor/ui/menu/commands.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/module/fcurve_setters.h"
#include "editor/ui/module/shared_modes.h"
#include "editor/ui/status.h"
#include "platform/gl/gl.h"

// Connects the menu commands and mouse clicks of geometry editing with the functions that do it. A
// row of commands holds a mode number or a function, and the row of modes with that number says
// what clicks do until the mode changes. Some clicks change the mode themselves: the first point
// of a curve or mesh moves on to a mode that adds more points. A command that needs a choice
// remembered until the click, such as the kind of curve, leaves it in a static variable before it
// sets the mode. VN_modelClient passes events to vn_clientRun with vn_modelModule, which joins the
// tables.
int32_t VN_mdlMod = 0, VN_fastMeta = 1, VN_editTag = 0;

static void setMode(int mode)
{
    vn_clientSetMode(vn_modelModule, mode);
}

// Updates everything that depends on the changed models, or that drives them.
static void evaluate()
{
    // The scene is brought up to date before the texts for the current mode are shown again.
    // Commands that change geometry name this function as the third member of their row.
    VN_sceneRefresh();
    VN_mdlStatusMessages();
}

// The operation is a template argument because a row of commands holds a plain function that gets
// nothing but the event. Each value thus gives a function of its own.
template <surfaceOpType Operation>
static void trim(VN_Event **)
{
    VN_nurbsTrimOrProj(Operation);
}

// ---- Clicks ----

enum ModelMode : int {
    // Counting goes on from 50, so INSERT_POINT is 53 and SKIN is 75. The numbers overlap those of
    // other modules: 60 is ATTACH_HOLE here but COPY_MATERIAL in the Matter module. A number
    // therefore has a meaning only together with its module.
    DRAG_POINT = 50, // smaller numbers are for shared modes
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
    CONTINUE_MESH,
    SELECT_POLYGONS_BY_TAGS,
    SELECT_POLYGONS_IN_RECTANGLE,
    SELECT_POLYGONS,
    SKIN
};

// Written by drawCurve when the command is chosen and read by drawCurveClick at the first click,
// since the mode DRAW_CURVE is the same for all kinds of curve.
static int curveType = 0;
// Works in the same way between tagPoints and tagPointClick: one mode, TAG_POINT, serves points
// and whole rows of them.
static VN_TagType tagType = VN_TAGTYPE_POINT;

// The event must come from a view: its data is taken for a __VN_Grafport without a test, and the
// camera of that view is followed at once.
static VN_ViewType kindOf(const VN_Event *event)
{
    return VN_ViewType(static_cast<const __VN_Grafport *>(event->data)->camera->viewType);
}

// Only views of the scene show points. Whole models can also be picked in the schematic view
static bool isInScene(const VN_Event *event, bool picksModel = false)
{
    // The schematic view counts only if the caller picks whole models. With picksModel false, a
    // click there gives the warning and the caller must do nothing more.
    if (vn_showsScene(static_cast<const __VN_Grafport *>(event->data)) ||
        (picksModel && kindOf(event) == VN_VIEW_SCHEMATIC))
        return true;
    vn_warnUser("Click in a view of the scene, like FRONT.");
    return false;
}

// Wraps a function for points so that a click in an unsuitable view changes nothing. After an
// accepted click the geometry relations are updated whatever Function did, because its result is
// not looked at.
template <auto Function, bool PicksModel = false>
static void pointClick(VN_Event **event)
{
    if (!isInScene(*event, PicksModel))
        return;
    Function(*event);
    VN_updateGeometryRelation();
}

static void dragPointClick(VN_Event **event)
{
    // The kind of view is read before the drag, so the decision below does not depend on what
    // dragging does to the event. There is no isInScene test here, because keys in an f-curve view
    // can be dragged as well as points.
    const bool isKey = kindOf(*event) == VN_VIEW_FCURVES;
    vn_dragPicked(*event);
    if (!isKey)
        VN_mdlStatusMessages();
}

// Tagged 0 changes the weight of the picked point, and 1 that of the tagged points. The mode's
// texts are shown again once the drag is over.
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

// Drawing modes show points and lines, and restore the former settings at their end
static bool showsMore = false;
// These hold the user's settings only while showsMore is true. At other times their values are out
// of date or still zero and must not be used.
static int pointsShown, linesShown;

static void showDrawing()
{
    // Saves the settings only on the first call. Suppose points are hidden (0) and lines shown
    // (1): the first call stores 0 and 1, then switches both on. If a second call saved again, it
    // would store 1 and 1, and the points would stay visible after drawing.
    if (!showsMore) {
        pointsShown = VN_shwPnt;
        linesShown = VN_shwLin;
    }
    showsMore = true;
    vn_setPartShown(VN_SHOWN_POINTS, /*on=*/1);
    vn_setPartShown(VN_SHOWN_LINES, /*on=*/1);
}

static void drawingEnds()
{
    // The mode INSERT_POINT can also be started by the command "add point", without showDrawing.
    // Then nothing was saved, and restoring would write old values over the user's settings.
    if (!showsMore)
        return;
    showsMore = false;
    vn_setPartShown(VN_SHOWN_POINTS, pointsShown);
    vn_setPartShown(VN_SHOWN_LINES, linesShown);
}

static bool mayDraw(const VN_Event *event, const char *work)
{
    // The view is tested first, so a click that fails on both counts gives one message, not two.
    if (!isInScene(event))
        return false;
    if (vn_currentGrafList()->multiSelect)
        VN_systemNotice(work, "you must be in single selection mode.", "");
    return !vn_currentGrafList()->multiSelect;
}

// The click that makes a curve or a mesh is also its first point. Inserting mode adds the others.
static void drawCurveClick(VN_Event **event)
{
    if (!mayDraw(*event, "To draw a curve,"))
        return;
    // Comes after mayDraw, so a refused click leaves the shown parts alone.
    showDrawing();
    vn_addSpline(curveType);
    // From here on, clicks add points instead of making another curve. The row of INSERT_POINT
    // names drawingEnds but that of DRAW_CURVE does not, so the points and lines switched on above
    // are still shown after this change, and are reset when inserting ends.
    setMode(INSERT_POINT);
    vn_insertPoint(*event);
}

static void drawMeshClick(VN_Event **event)
{
    if (!mayDraw(*event, "To draw a mesh,"))
        return;
    // The mesh must exist before the point goes in. Without the change of mode after it, the next
    // click would come back here and make a second mesh.
    vn_addMesh();
    setMode(CONTINUE_MESH);
    vn_insertPoint(*event);
}

static void continueMeshClick(VN_Event **event)
{
    // Tested before the view, so the right button leads to ADD_POLYGON from any view.
    // addPolygonClick can lead back, which lets the user alternate between placing points and
    // picking vertices for a polygon.
    if ((*event)->code == gl::RIGHTMOUSE)
        return setMode(ADD_POLYGON);
    if (isInScene(*event))
        vn_insertPoint(*event);
}

// Shows the part at each click rather than when the mode starts, because commands such as "edit
// vertices" are bare mode numbers and have no function that could do it.
template <VN_ShownPart Part, auto Function>
static void showAndCall(VN_Event **event)
{
    vn_setPartShown(Part, /*on=*/1);
    vn_call<Function>(event);
}

static void addPolygonClick(VN_Event **event)
{
    vn_setPartShown(VN_SHOWN_POINTS, /*on=*/1);
    // A true result returns to CONTINUE_MESH, where clicks place points again. A false one keeps
    // ADD_POLYGON, so the next click is again for a polygon.
    const bool goesOnDrawing = VN_insertMeshPolygon(*event);
    if (goesOnDrawing)
        setMode(CONTINUE_MESH);
}

static void skinClick(VN_Event **event)
{
    // Curves can be picked as whole models, so the schematic view is accepted too.
    if (!isInScene(*event, /*picksModel=*/true))
        return;
    // Switched on before vn_doSkin, since a skin takes several curves and single selection has
    // room for one.
    VN_graflistSetMultiSelection(vn_currentGrafList(), 1);
    // A false result ends the mode. The selection buttons are refreshed after that in either case,
    // because the selection mode was changed above.
    if (!vn_doSkin(*event))
        vn_endMode();
    vn_showSelectionButtons();
}

// Makes the skin from the curves picked so far, if there are at least two.
static void skinEscaped(VN_Event *event)
{
    // The skin is made while multiple selection is still on, as in skinClick. Going back to single
    // selection first would take that state away from vn_doSkin.
    vn_doSkin(event);
    VN_graflistSetMultiSelection(vn_currentGrafList(), 0);
    vn_showSelectionButtons();
}

// The three ways to select polygons share their button texts and differ in the function, the
// number and the title. Each click shows the polygons first, through showAndCall.
template <auto Function, int Mode>
static constexpr VN_ModuleMode polygons(const char *text)
{
    return {Mode,
            text,
            "Select Polygon",
            "Unselect Polygon",
            "Toggle Polygon",
            showAndCall<VN_SHOWN_POLYGONS, Function>};
}

// The members after the click function are optional, so a row that needs a later one fills the gap
// with nullptr: INSERT_POINT does so to reach drawingEnds, and SKIN to reach skinEscaped.
// DRAW_CURVE and INSERT_POINT have the same texts on purpose, as do DRAW_MESH and CONTINUE_MESH,
// because the change at the first click is one step of the same work to the user. Keep those pairs
// equal.
static constexpr VN_ModuleMode modes[] = {
    {DRAG_POINT, "Drag Point", "Pick Point", "Pick Point", "Pick Point", dragPointClick},
    {EXTRACT_CURVE, "Extract Curve", "Pick Curve", "Pick Curve", "End Mode", vn_call<vn_extractSpline>,
     vn_noCleanup},
    {DRAW_CURVE, "Add Point", "Add Point After", "Add Point Between", "Add Point Before", drawCurveClick},
    {INSERT_POINT, "Add Point", "Add Point After", "Add Point Between", "Add Point Before",
     pointClick<vn_insertPoint>, nullptr, drawingEnds},
    {COORDINATES, "Edit Coordinates", "Pick Point", "Pick Point", "Pick Point",
     pointClick<vn_editPointCoordinates>},
    {WEIGHT, "Pick a point and drag mouse to modify its weight.", "Slow", "Medium", "Fast", weightClick<0>},
    {WEIGHT_OF_TAGGED, "Drag mouse to modify weight of tagged points.", "Slow", "Medium", "Fast",
     weightClick<1>},
    {DELETE_POINT, "Delete Point", "Delete Point", "Delete Point", "Delete Point",
     pointClick<vn_mdlDeletePoint>},
    {TAG_RECTANGLE, "Rectangular Tag", "Tag Rectangle", "Untag Rectangle", "Toggle Tag Rectangle",
     vn_call<vn_tagRectangle>},
    {TAG_POINT, "Tag Point", "Tag Point", "Untag Point", "Toggle Tag Point", tagPointClick},
    {ATTACH_HOLE, "Attach Hole", "Define Hole", "Define Hole", "End Mode", pointClick<vn_attachHole, true>,
     vn_noCleanup},
    {DETACH_HOLE, "Detach/Delete hole", "Detach Hole", "Delete Hole", "End Mode",
     pointClick<vn_detachDeleteHole>, vn_noCleanup},
    {MESH_VERTICES, "Vertex Functions", "Add Vertex", "Add Middle Vertex", "Remove Vertex",
     showAndCall<VN_SHOWN_POINTS, VN_doAddVrtToMesh>},
    {MESH_EDGES, "Edge Functions", "Add ONE Edge", "Add LINKED Edges", "Remove Edge",
     showAndCall<VN_SHOWN_POINTS, VN_doAddEdgToMesh>},
    {ADD_POLYGON, "Add Polygon", "Pick Vertex", "Accept Current Polygon", "End Mode", addPolygonClick,
     vn_noCleanup},
    {CUT, "Cut Curve/Surface", "Cut", "Cut", "End Mode", vn_call<vn_modelCut>, vn_noCleanup},
    {DRAW_FREE_SPLINE, "Free form draw", "Draw", "Draw", "Draw", vn_call<vn_freeFormDraw>},
    {DRAW_FREE_NURBS, "Free form draw", "Draw", "Draw", "Draw", vn_call<vn_freeFormNurbsDraw>},
    {DELETE_TRIM_CURVE, "Delete Trim Curve", "Pick Trim Curve", "Pick Trim Curve", "End Mode",
     vn_call<VN_nurbsDelTrimOrProj, surfaceOpTrim>, vn_noCleanup},
    {DELETE_PROJECTED_CURVE, "Delete projection curve", "Pick Projected Curve", "Pick Projected Curve",
     "End Mode", vn_call<VN_nurbsDelTrimOrProj, surfaceOpProject>, vn_noCleanup},
    {DRAW_MESH, "Draw Mesh", "Add Point After", "Add Point Between", "Attach New Polygon", drawMeshClick,
     vn_noCleanup},
    {CONTINUE_MESH, "Draw Mesh", "Add Point After", "Add Point Between", "Attach New Polygon",
     continueMeshClick},
    polygons<VN_tagSelectPolygonMode, SELECT_POLYGONS_BY_TAGS>("Polygon Selection"),
    polygons<VN_rectSelectPolygonMode, SELECT_POLYGONS_IN_RECTANGLE>("Polygon Selection"),
    polygons<VN_polySelection, SELECT_POLYGONS>("Raycast Polygon Selection"),
    {SKIN, "Skin Mode", "Pick/Unpick curves", "Unpick subsequent curves", "Skin", skinClick, nullptr, nullptr,
     skinEscaped},
};

// ---- Menus ----

static void showTags()
{
    vn_setPartShown(VN_SHOWN_TAGS, /*on=*/1);
}

template <int Type>
static void drawCurve(VN_Event **)
{
    // Stored before the mode is set, so that the first click already finds the right kind.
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
    VN_tagClear(/*saveHistory=*/1);
}

static void skin(VN_Event **event)
{
    // The mode is set first, and later clicks reach vn_doSkin through skinClick. The result of the
    // call here is not used, so a false one does not end the mode as it does there.
    setMode(SKIN);
    vn_doSkin(*event);
}

static void clusterInfo(VN_Event **)
{
    showTags();
    __VN_GrafNode *node = nullptr;
    // The node is used only if the count is exactly one. With no model or with several, the
    // warning appears instead.
    if (vn_countSelectedModels(&node) == 1)
        VN_dialogClusterInfo(node);
    else
        displayStatusWarning("One model must be selected.");
}

template <int Shown>
static void showSurfaces(VN_Event **)
{
    // Goes through the nodes of the current list, selected or not. A node may have no model, so
    // that is tested first. The type must be tested before the cast, because definition can belong
    // to any kind of model.
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (__VN_Model *system = vn_modelOf(node); system && system->type == VN_MODELTYPE_META_SYSTEM) {
            static_cast<VN_MetaSystem *>(system->definition)->shown = Shown;
            // Changing shown alone does not tell the rest of the program that the model must be
            // built anew. The mark does.
            vn_modelMarkChanged(system, VN_CHANGED_GEOMETRY);
        }
}

// The switch is named by its address as a template argument, which works only for variables with
// static storage, like the globals used in commands. The check mark is refreshed at once.
template <int32_t *Switch>
static void toggle(VN_Event **)
{
    *Switch = !*Switch;
    vn_modelModule.mark();
}

static void mark()
{
    // Also covers VN_editProp, which is not switched by toggle but by vn_proportionalToggle.
    vn_markCommand("edit tagged points", VN_editTag);
    vn_markCommand("edit in proportion", VN_editProp);
    vn_markCommand("show metaball influence", VN_shwInfl);
    vn_markCommand("show metaballs fast", VN_fastMeta);
}

static void preserveVolume(VN_Event **)
{
    // The buttons read "Interrupt" only during the computation. The texts are emptied after it, or
    // they would go on promising something that no longer applies.
    VN_statusDisplayMouse("Interrupt", "Interrupt", "Interrupt");
    VN_metaSystemPreserveVolume();
    VN_statusDisplayMouse("", "", "");
}

static void readMetaballs(VN_Event **)
{
    // A null name means that no file was chosen, and nothing is read. Otherwise the string belongs
    // to this function, which must release it with free after reading.
    if (char *name = VN_getFileName(".med", "", "Metaballs:")) {
        VN_readRuzaVaze(name);
        free(name);
    }
}

static void editMetaballs(VN_Event **)
{
    // With create 0, opening the settings does not add a metaball system to the scene.
    VN_dialogMetaballSettings(VN_getActiveMetaSystem(/*create=*/0));
}

// Removes a deformation at once if it would finally deform its own curve or surface.
template <void (*Create)(VN_Event **, int), void (*Remove)(int), int Branch>
static void deform(VN_Event **event)
{
    // The deformation has to be made before the test, because the cycle shows only once the new
    // relation exists. Example: curve A already deforms surface B, and now B is set to deform A.
    // Each would then need the other's result first.
    Create(event, Branch);
    const bool hasCycle = VN_elemdictCheckCycle(&VN_RD, vn_currentDict());
    if (!hasCycle)
        return;
    VN_dialogRequest("Doing this operation would cause a cycle.", "The deformation was not set.", "", "Ok");
    const TemporaryValue replaying(VN_historyActive, 1); // as while a step is replayed: nothing is recorded
    // Branch is the same as for Create, so a deformation made for a whole branch is removed from
    // the whole branch. The variable replaying needs its name: an unnamed temporary would end with
    // its own statement, before this call.
    Remove(Branch);
}

// The second member is a mode number or a function, and the optional third a function such as
// evaluate or showTags. In the rows for deformations, 0 stands for the model and 1 for its branch.
// The rows that create curve and surface deformations go through deform and its test for cycles,
// while their other operations call the function directly.
static constexpr VN_ModuleCommand commands[] = {
    // Curves and surfaces
    {"draw mesh", DRAW_MESH},
    {"extract curve", EXTRACT_CURVE},
    {"attach hole", ATTACH_HOLE},
    {"cut", CUT},
    {"detach hole", DETACH_HOLE},
    {"delete projected curve", DELETE_PROJECTED_CURVE},
    {"delete trim curve", DELETE_TRIM_CURVE},
    {"draw linear curve", drawCurve<VN_SPLINETYPE_LINEAR>},
    {"draw Bezier curve", drawCurve<VN_SPLINETYPE_BEZIER>},
    {"draw B-spline", drawCurve<VN_SPLINETYPE_BSPLINE>},
    {"draw cardinal curve", drawCurve<VN_SPLINETYPE_CARDINAL>},
    {"draw NURBS curve", drawCurve<VN_DRAW_NURBS>},
    {"draw free-form spline", DRAW_FREE_SPLINE},
    {"draw free-form NURBS", DRAW_FREE_NURBS},
    {"open or close", vn_onSelected<vn_mdlClose>, evaluate},
    {"create face", vn_call<vn_createFace>, evaluate},
    {"merge curves", vn_call<vn_dialogSplineMerge>},
    {"merge surfaces", vn_call<vn_patchMerge>, VN_mdlStatusMessages},
    {"zip surfaces", vn_call<vn_patchZip>, VN_mdlStatusMessages},
    {"draft", vn_call<vn_drafting>, evaluate},
    {"project curve", trim<surfaceOpProject>},
    {"trim surface", trim<surfaceOpTrim>},
    {"NURBS settings", vn_call<vn_nurbsCrvSetup>},
    {"move point", DRAG_POINT},
    {"delete point", DELETE_POINT},
    {"add point", INSERT_POINT},
    {"edit coordinates", COORDINATES},
    {"edit tagged points", toggle<&VN_editTag>},
    {"edit in proportion", vn_call<vn_proportionalToggle>},
    {"proportional settings", vn_call<vn_dialogProportional>},
    {"extrude", vn_call<vn_extrusion>},
    {"revolve", vn_call<vn_revolution>},
    {"skin", skin},
    {"make four-sided surface", vn_call<vn_fourSided>, VN_mdlStatusMessages},
    {"weigh point", WEIGHT},
    {"weigh tagged points", WEIGHT_OF_TAGGED},

    // Tags and clusters
    {"tag rectangle", tagRectangle},
    {"tag all", vn_onSelected<VN_tagAll>, showTags},
    {"clear tags", vn_onSelected<clearTags>},
    {"invert tags", vn_onSelected<VN_tagInverse>, showTags},
    {"set cluster", vn_call<VN_dialogModelSetCluster>},
    {"cluster info", clusterInfo},
    {"tag points", tagPoints<VN_TAGTYPE_POINT>},
    // A row of points along U has one V.
    {"tag points of one V", tagPoints<VN_TAGTYPE_ALONG_U>},
    {"tag points of one U", tagPoints<VN_TAGTYPE_ALONG_V>},

    // Operations on the selection
    {"round", vn_call<vn_roundSelection>, evaluate},
    {"clip", vn_call<vn_clipSelection>, evaluate},
    {"turn inside out", vn_onSelected<vn_inverseSelection>, evaluate},
    {"bevel", vn_call<vn_bevelPerform>, evaluate},
    {"convert", vn_onSelected<vn_convert>, evaluate},
    {"randomize", vn_call<vn_randomizeSelection>, evaluate},
    {"make symmetric", vn_call<vn_symmetrySelection>, evaluate},
    {"clean up", vn_onSelected<vn_cleanupSelection>, evaluate},
    {"subdivide", vn_onSelected<vn_subdivideSelection>, evaluate},
    {"merge models", vn_call<VN_mergePerform>, evaluate},
    {"align", vn_onSelected<vn_dialogAlignment>, evaluate},
    {"order", vn_onSelected<VN_orderPerform>, evaluate},
    {"curve controls", vn_call<vn_dialogCurveControls>, evaluate},
    {"recompute normals", vn_call<vn_recomputeNormal>, evaluate},
    {"parametrize NURBS", vn_call<vn_nurbsParametrization>, evaluate},
    {"freeze all", vn_call<vn_freezeSelection, VN_FREEZE_ALL>},
    {"freeze scaling", vn_call<vn_freezeSelection, VN_FREEZE_SCALING>},
    {"freeze rotation", vn_call<vn_freezeSelection, VN_FREEZE_ROTATION>},
    {"freeze translation", vn_call<vn_freezeSelection, VN_FREEZE_TRANSLATION>},
    {"freeze construction", vn_call<vn_freezeSelection, VN_FREEZE_CONSTRUCTION>},
    {"boolean", vn_call<VN_booleanPerform>},
    {"animated boolean", vn_call<VN_dialogAnimBoolean>},
    {"animated boolean info", vn_call<VN_dialogInfoAnimBoolean>},
    {"edit vertices", MESH_VERTICES},
    {"edit edges", MESH_EDGES},
    {"add polygon", ADD_POLYGON},
    {"select polygons by tags", SELECT_POLYGONS_BY_TAGS},
    {"select polygons in rectangle", SELECT_POLYGONS_IN_RECTANGLE},
    {"select polygons", SELECT_POLYGONS},
    {"create reference frame", vn_onSelected<VN_meshRefFrameCreate>},
    {"dump NURBS", vn_call<nurbsDump, VN_DUMP_NURBS>},
    {"dump mesh", vn_call<nurbsDump, VN_DUMP_MESH>},
    {"check mesh", vn_call<nurbsDump, VN_DUMP_MESH_FAULTS>},

    // Deformations of a model, and of a branch
    {"create curve deformation", deform<vn_splineFittingCreate, vn_removeSplineFitting, 0>},
    {"deactivate curve deformation", vn_call<vn_deactivateSplineFitting, 0>, VN_mdlStatusMessages},
    {"reset curve deformation", vn_call<vn_resetSplineFitting, 0>, VN_mdlStatusMessages},
    {"freeze curve deformation", vn_call<vn_freezeSplineFitting, 0>, VN_mdlStatusMessages},
    {"remove curve deformation", vn_call<vn_removeSplineFitting, 0>, VN_mdlStatusMessages},
    {"create curve deformation of branch", deform<vn_splineFittingCreate, vn_removeSplineFitting, 1>},
    {"deactivate curve deformation of branch", vn_call<vn_deactivateSplineFitting, 1>, VN_mdlStatusMessages},
    {"reset curve deformation of branch", vn_call<vn_resetSplineFitting, 1>, VN_mdlStatusMessages},
    {"freeze curve deformation of branch", vn_call<vn_freezeSplineFitting, 1>, VN_mdlStatusMessages},
    {"remove curve deformation of branch", vn_call<vn_removeSplineFitting, 1>, VN_mdlStatusMessages},
    {"create surface deformation", deform<vn_patchFittingCreate, vn_removePatchFitting, 0>},
    {"deactivate surface deformation", vn_call<vn_deactivatePatchFitting, 0>, VN_mdlStatusMessages},
    {"reset surface deformation", vn_call<vn_resetPatchFitting, 0>, VN_mdlStatusMessages},
    {"freeze surface deformation", vn_call<vn_freezePatchFitting, 0>, VN_mdlStatusMessages},
    {"remove surface deformation", vn_call<vn_removePatchFitting, 0>, VN_mdlStatusMessages},
    {"create surface deformation of branch", deform<vn_patchFittingCreate, vn_removePatchFitting, 1>},
    {"deactivate surface deformation of branch", vn_call<vn_deactivatePatchFitting, 1>, VN_mdlStatusMessages},
    {"reset surface deformation of branch", vn_call<vn_resetPatchFitting, 1>, VN_mdlStatusMessages},
    {"freeze surface deformation of branch", vn_call<vn_freezePatchFitting, 1>, VN_mdlStatusMessages},
    {"remove surface deformation of branch", vn_call<vn_removePatchFitting, 1>, VN_mdlStatusMessages},
    {"create lattice", vn_call<vn_dialogGetLattice, 0>},
    {"freeze lattice", vn_call<vn_freezeLattice, 0>},
    {"remove lattice", vn_call<vn_removeLattice, 0>},
    {"deactivate lattice", vn_call<vn_deactivateLattice, 0>},
    {"reset lattice", vn_call<vn_resetLattice, 0>},
    {"lattice info", vn_call<vn_dialogInfoLattice, 0>},
    {"create lattice of branch", vn_call<vn_dialogGetLattice, 1>},
    {"freeze lattice of branch", vn_call<vn_freezeLattice, 1>},
    {"remove lattice of branch", vn_call<vn_removeLattice, 1>},
    {"deactivate lattice of branch", vn_call<vn_deactivateLattice, 1>},
    {"reset lattice of branch", vn_call<vn_resetLattice, 1>},
    {"lattice info of branch", vn_call<vn_dialogInfoLattice, 1>},

    // Metaballs and effects
    {"metaball settings", editMetaballs},
    {"add metaball", vn_call<VN_addMetaball>},
    {"add metaball system", vn_call<VN_addMetaSystem>},
    {"show metaball surfaces", showSurfaces<1>},
    {"show metaball elements", showSurfaces<0>},
    {"show metaball influence", toggle<&VN_shwInfl>},
    {"show metaballs fast", toggle<&VN_fastMeta>},
    {"group metaballs", vn_call<VN_metaSystemGrouping>},
    {"save metaball shape", vn_call<VN_metaSystemSaveShape>},
    {"pick metaball shape", vn_call<VN_doPickShape>},
    {"preserve metaball volume", preserveVolume},
    {"convert metaballs to mesh", vn_call<vn_convertMeta2Mesh>},
    {"read metaballs", readMetaballs},
    {"effect parameters", vn_call<VN_cusEditParameters>},
    {"freeze effect", vn_call<VN_cusFreeze>},
    {"detach effect", vn_call<VN_cusActivateEffect, 0>},
    {"re-attach effect", vn_call<VN_cusActivateEffect, 1>},
};

// The tables are joined by position, so the order must follow VN_ModuleClient. The functions above
// can use the module before this line because a header declares it.
const VN_ModuleClient vn_modelModule = {VN_MODULE_MODEL, commands, modes, &VN_mdlMod, VN_cusModelMenu, mark};

int VN_modelClient(VN_Event **event)
{
    // Read again for each event, before the event is handled. Only a positive number changes the
    // limit: "5000" sets 5000, while "-3" leaves it as it was, and so does "abc", for which atoi
    // returns 0.
    if (const char *mostPolygons = getenv("VN_MAX_NB_POL"); mostPolygons && atoi(mostPolygons) > 0)
        VN_nbPolMax = atoi(mostPolygons);
    return vn_clientRun(vn_modelModule, event);
}

// Takes no arguments, so that rows of commands can name it directly as their third member.
void VN_mdlStatusMessages()
{
    vn_clientShowMode(vn_modelModule);
}

// Defines VN_modSetEditKeyMode and the others that the f-curve editor calls
FCURVE_MODE_SETTERS(mod, vn_modelModule)
